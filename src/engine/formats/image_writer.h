// Writes finished images as picture files. `CreateImageWriter` gives the writer for a type of file;
// all of them take the same request, write beside the final name, and put the file into its place
// when it is complete. Saving, batches, hot folders and printing to files end here.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/base/geometry/double_rect.h"
#include "engine/formats/jpeg_options.h"
#include "engine/formats/output_types.h"
#include "engine/formats/tiff_directory.h"
#include "engine/image/turned_rows.h"

namespace qm {

class OutputFile;

// What our own TIFF files and deep JPEG files say about how they were made; our readers use it.
struct TiffNote {
    double gamma = 1;  // of the pixels
    int deviceModel = 0;
    bool isUnprocessed = false;   // delivered as the source gave it
    double sourceResolution = 0;  // dots per inch at which the original was read
};

// Where a raw image comes from, for programs that work on with it.
struct RawImageNote {
    DoubleRect frame;  // inches
    float scaleX = 100;
    float scaleY = 100;
    int16_t outputResolution = 0;
    int16_t inputResolution = 0;
    double qFactor = 0;
    // Exposure, kelvin, tint, brightness and contrast of a camera raw file; else zeros.
    std::array<int32_t, 5> development{};
};

struct WriteRequest {
    std::string path;        // of the new file; replaces one that stands there
    bool isNew = false;      // but none does, as far as the person knows
    std::string sourcePath;  // the open picture, which is never replaced; may be empty
    RowsTurn turn;

    int xResolution = 72;  // dots per inch, of the image as it is delivered
    int yResolution = 72;
    std::vector<uint8_t> profile;    // describes the finished pixels; empty: none is embedded
    TiffDirectory tags;              // of the source file
    std::vector<uint8_t> resources;  // paths and caption, see CollectImageResources

    // TIFF: the infrared channel of the scan, of the size of the image and turned with it. Null:
    // none is written.
    FinishedRows* infrared = nullptr;

    TiffNote note;
    bool writesReducedImage = true;  // TIFF: a second, small image for quick views
    JpegOptions jpeg;

    bool isDcs = false;  // EPS: a plate for each ink in place of one picture
    // DCS: the files of cyan, magenta, yellow and black; empty: all stand in one file.
    std::vector<std::string> platePaths;

    // Raw images: what stands in their head; without it they have none.
    std::optional<RawImageNote> rawNote;
};

struct WriteResult {
    enum Outcome { kWritten, kStopped, kFailed };
    Outcome outcome = kFailed;
    std::string problem;  // a text for the person, naming the file; empty unless it failed
    bool isDiskFull = false;
};

// Rows from top to bottom, the samples of each pixel side by side. Writers may change them.
struct PackedRows {
    std::span<uint8_t> bytes;
    int32_t count = 0;
};

// Writes one file. The kinds of files differ in the steps below.
class ImageWriter {
 public:
    virtual ~ImageWriter() = default;

    // Reads all rows and writes the file. Whatever happens, no unfinished file remains, and an old
    // one stays whole unless the new one is complete.
    WriteResult Write(FinishedRows& rows, const WriteRequest& request);

 protected:
    // False for files that show frames as they stand in the source, although they stand askew.
    virtual bool StraightensFrames() const { return true; }
    // Why this image can't be written, as the number of a text; 0 when it can.
    virtual int FindObstacle(const FinalImageFormat& format, const WriteRequest& request) const = 0;
    // False ends the writing. `WriteRows` runs on another thread while the next rows are read.
    virtual bool Begin(const TurnedRows& image, const WriteRequest& request, OutputFile& file) = 0;
    virtual bool WriteRows(const PackedRows& rows, OutputFile& file) = 0;
    virtual bool Finish(const TurnedRows& image, const WriteRequest& request, OutputFile& file) = 0;
    // Puts the complete file into its place. Runs on another thread: a slow disk needs long.
    virtual bool Commit(OutputFile& file);

 private:
    std::string WriteAllRows(TurnedRows& image, OutputFile& file);
    bool CommitFile(OutputFile& file, const RowsTurn& turn);
};

std::unique_ptr<ImageWriter> CreateImageWriter(WriterKind kind);

}  // namespace qm
