/*
 * Writes EPS files and both kinds of DCS: four plates inside one file, or a master with four files
 * of plates. Begin opens the plates, WriteRows only collects the rows in a spool, and Finish
 * writes everything, because the preview stands in front and each plate needs the whole picture
 * again. m_postScript notes where the PostScript starts, so that its length can be filled in at
 * the end. Whether m_plates[0] exists decides between the two kinds of DCS in Finish and in
 * Commit.
 */
#include "engine/formats/eps_writer.h"

#include <algorithm>
#include <filesystem>
#include <limits>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/color/lab_converter.h"
#include "engine/formats/image_resources.h"
#include "engine/formats/output_file.h"
#include "engine/formats/output_resources.h"
#include "engine/formats/simple_tiff.h"
#include "engine/image/oriented_rows.h"
#include "engine/image/progress.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr int kDcsNotPossible = 1632;  // texts
constexpr int kEpsNotPossible = 1633;
constexpr int64_t kExtraBytes = 2'000'000;  // preview, header and thumbnail
constexpr int32_t kRowsTogether = 64;
constexpr double kDisplayGamma = 2.2;

// One row of inks as printers of one colour show it.
void MakeGreyRow(const uint8_t* inks, int32_t width, uint8_t* grey) {
    const uint8_t* cyan = inks;
    const uint8_t* magenta = cyan + width;
    const uint8_t* yellow = magenta + width;
    const uint8_t* black = yellow + width;
    for (int32_t x = 0; x < width; ++x) {
        grey[x] = static_cast<uint8_t>(255 - (cyan[x] >> 2) - (magenta[x] >> 1) - (yellow[x] >> 3) -
                                       (black[x] >> 3));
    }
}

// For the preview, which no program takes for more than a hint of the picture.
void ConvertInksToRgb(const Rows<const uint8_t>& inks, const Rows<uint8_t>& rgb) {
    for (int32_t y = 0; y < rgb.count; ++y) {
        for (int32_t x = 0; x < rgb.width; ++x) {
            // Plane 3 is black and dims the other three. Cyan 55 with black 155 gives a red of 200
            // * 100 / 255 = 78.
            const int light = 255 - inks.At(x, y, 3);
            for (int32_t plane = 0; plane < 3; ++plane)
                rgb.At(x, y, plane) =
                    static_cast<uint8_t>((255 - inks.At(x, y, plane)) * light / 255);
        }
    }
}

void AppendResolution(std::vector<uint8_t>& records, int resolution) {
    ImageResource resource;
    for (int i = 0; i < 2; ++i) {
        // The resolution is a fixed-point number with 16 bits behind the point, so 300 is stored
        // as 01 2C 00 00. Both entries of the record get the same value.
        AppendField(resource.data, static_cast<uint32_t>(resolution) << 16, std::endian::big);
        AppendField(resource.data, uint16_t{1}, std::endian::big);
        AppendField(resource.data, uint16_t{1}, std::endian::big);
    }
    AppendImageResource(records, kResourceResolution, resource);
}

// An empty text counts as a failure, since that is what a missing template yields; otherwise a
// file without its program could pass as written.
bool WriteText(OutputFile& file, std::string_view text) {
    return !text.empty() &&
           file.Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

}  // namespace

int EpsWriter::FindObstacle(const FinalImageFormat& format, const WriteRequest& request) const {
    if (format.bits != 8 || format.kind == PixelKind::LineArt) return kEpsNotPossible;
    if (request.isDcs && format.kind != PixelKind::Cmyk) return kDcsNotPossible;
    // CMYK counts five planes because a composite adds a grey row to each row of inks. For DCS,
    // which has no grey, the estimate is a little too high.
    const int64_t samples = int64_t{format.width} * format.height *
                            (format.kind == PixelKind::Cmyk ? 5 : format.Planes());
    // Resources and profile are written as text.
    const int64_t size =
        samples + kExtraBytes +
        3 * static_cast<int64_t>(request.profile.size() + request.resources.size());
    // The head of the file stores positions and lengths in 32 bits. CMYK of 20000 x 20000 takes 2
    // billion bytes and fits, while 30000 x 30000 would need 4.5 billion.
    if (size > std::numeric_limits<uint32_t>::max()) return kImageTooLargeProblem;
    const std::filesystem::path folder = std::filesystem::path(request.path).parent_path();
    const auto free = GetFreeDiskSpace(folder.empty() ? "." : folder.string());
    // When the free space can't be found out, writing is allowed and a full disk shows up later.
    return free && *free < size ? kDiskFullProblem : kNoWriteProblem;
}

bool EpsWriter::Begin(const TurnedRows& image, const WriteRequest& request, OutputFile& file) {
    m_format = image.Format();
    m_resolution = request.xResolution;
    m_itemIndex = request.turn.itemIndex;
    m_itemCount = request.turn.itemCount;
    // Each plate goes through all rows once more, so a DCS file counts four passes for the
    // progress.
    m_passes = request.isDcs ? kProcessInks : 1;
    m_rows = SpooledRows::Create(m_format.width, m_format.height, m_format.Planes(), 1,
                                 request.turn.temporaryFolder, request.turn.memoryBudget);
    if (!m_rows) return false;
    // There must be either no paths or all four: later steps look at m_plates[0] alone and then
    // use every plate.
    for (size_t ink = 0; ink < request.platePaths.size() && ink < m_plates.size(); ++ink) {
        m_plateFiles[ink] = ExtractPathFileName(request.platePaths[ink]);
        m_plates[ink] = std::make_unique<OutputFile>(request.platePaths[ink]);
        if (!file.Join(*m_plates[ink])) return false;
    }
    return true;
}

// The file stays untouched here, as its preview needs the last row too. Samples arrive interleaved
// and are spooled plane by plane within each row, the order in which they are written later.
bool EpsWriter::WriteRows(const PackedRows& rows, OutputFile&) {
    // Tested before anything is copied, so surplus rows can't run past the end of the spool.
    if (m_rowsDone + rows.count > m_format.height) return false;
    CopyRows(Rows<const uint8_t>(
                 InterleavedRows(rows.bytes.data(), m_format.width, rows.count, m_format.Planes())),
             m_rows->Strip<uint8_t>(m_rowsDone, rows.count));
    m_rowsDone += rows.count;
    return true;
}

// True means go on, the reverse of StepProgress. With 1000 rows, row 64 of the second plate is
// step 1064 of 4000.
bool EpsWriter::StepPasses(int32_t row) {
    return !StepProgress(int64_t{m_pass} * m_format.height + row,
                         int64_t{m_passes} * m_format.height, m_itemIndex, m_itemCount);
}

bool EpsWriter::Finish(const TurnedRows& image, const WriteRequest& request, OutputFile& file) {
    // The description below only points into this vector, so it has to be complete before that and
    // must live until the last header is written.
    std::vector<uint8_t> resources = BuildThumbnailResource(image.Shown());
    // A copy, because the request is constant and RenewSourceTags changes the tags.
    TiffDirectory tags = request.tags;
    RenewSourceTags(tags);
    AppendBytes(resources, CompleteImageResources(request.resources, tags));
    AppendResolution(resources, request.xResolution);
    const EpsDescription description{
        .fileName = ExtractPathFileName(request.path),
        .width = m_format.width,
        .height = m_format.height,
        .kind = m_format.kind,
        .xResolution = request.xResolution,
        .yResolution = request.yResolution,
        .resources = resources,
        .profile = request.profile,
    };
    if (!WritePreview(file)) return false;
    const bool isWritten = !request.isDcs ? WriteComposite(description, file)
                           : m_plates[0]  ? WriteMultiDcs(description, file)
                                          : WriteSingleDcs(description, file);
    if (!isWritten) return false;
    // Four bytes of signature and the four of the PostScript's position come first. WritePreview
    // leaves zero in this field, as the length is known only now; in a single DCS file it includes
    // the plates.
    constexpr int64_t kLengthField = 8;
    std::vector<uint8_t> length;
    AppendField(length, static_cast<uint32_t>(file.Size() - m_postScript));
    return file.WriteAt(kLengthField, length);
}

// The binary head of the file, and the picture for programs that can't draw PostScript.
bool EpsWriter::WritePreview(OutputFile& file) {
    // Four bytes of signature, six fields of four and the two of the checksum.
    constexpr uint32_t kHeadSize = 30;
    const SIZE size = GetEpsPreviewSize({m_format.width, m_format.height}, m_resolution);
    const Rows<const uint8_t> all = m_rows->All<uint8_t>();
    RowBlock chosen;
    chosen.Reset(size.cx, size.cy, m_format.Planes(), 1);
    const Rows<uint8_t> from = chosen.As<uint8_t>();
    for (int32_t y = 0; y < size.cy; ++y) {
        // Takes the nearest row above instead of a mean: from 1000 rows to 250, row 10 shows row
        // 40. The last row stays below the count, and the product needs 64 bits. Picking comes
        // before the conversion, so only the pixels shown are converted.
        const auto sourceY = static_cast<int32_t>(int64_t{y} * all.count / size.cy);
        for (int32_t plane = 0; plane < all.planes; ++plane) {
            for (int32_t x = 0; x < size.cx; ++x) {
                const auto sourceX = static_cast<int32_t>(int64_t{x} * all.width / size.cx);
                from.At(x, y, plane) = all.At(sourceX, sourceY, plane);
            }
        }
    }

    // Grey stays grey; every other kind is shown as RGB.
    const bool isGrey = m_format.kind == PixelKind::Grey;
    const WrittenPixels pixels{size.cx, size.cy, isGrey ? PixelKind::Grey : PixelKind::Rgb};
    std::vector<uint8_t> samples(pixels.Bytes());
    const Rows<uint8_t> shown = InterleavedRows(samples.data(), size.cx, size.cy, pixels.Planes());
    if (m_format.kind == PixelKind::Cmyk) {
        ConvertInksToRgb(from, shown);
    } else if (m_format.kind == PixelKind::Lab) {
        const WorkingSpace display{.primaries = {{{0.64f, 0.33f}, {0.3f, 0.6f}, {0.15f, 0.06f}}}};
        LabConverter(display, kDisplayGamma).ConvertLab8ToRgb8(from, shown);
    } else {
        CopyRows(Rows<const uint8_t>(from), shown);
    }

    const std::vector<uint8_t> tiff = BuildSimpleTiffHeader(pixels, {});
    const auto tiffSize = static_cast<uint32_t>(tiff.size() + samples.size());
    // The PostScript follows right behind the preview. WriteSingleDcs also counts its places from
    // the start of the file, this head included.
    m_postScript = kHeadSize + int64_t{tiffSize};
    std::vector<uint8_t> head = {0xC5, 0xD0, 0xD3, 0xC6};
    // Position and length of the PostScript, of a metafile, which there is none of, and of the
    // TIFF.
    for (const uint32_t value :
         {static_cast<uint32_t>(m_postScript), 0u, 0u, 0u, kHeadSize, tiffSize})
        AppendField(head, value);
    AppendField(head, uint16_t{0xFFFF});  // no checksum
    return file.Write(head) && file.Write(tiff) && file.Write(samples);
}

bool EpsWriter::WriteComposite(const EpsDescription& image, OutputFile& file) {
    if (!WriteText(file, BuildEpsfHeader(image))) return false;
    const int32_t width = m_format.width;
    const bool addsGrey = m_format.kind == PixelKind::Cmyk;
    // The distance between two spooled rows is taken as the bytes of all planes in one. With 100
    // pixels of CMYK that is 400, and the grey makes 500, in line with the five planes that
    // DataBytes announces in the header.
    const size_t samples = m_rows->RowData(1) - m_rows->RowData(0);
    const size_t rowBytes = samples + (addsGrey ? static_cast<size_t>(width) : 0);
    std::vector<uint8_t> block(rowBytes * kRowsTogether);
    for (int32_t first = 0; first < m_format.height; first += kRowsTogether) {
        // The last block may be shorter: 100 rows are written as 64 and 36. Only the filled part
        // of the buffer goes out.
        const int32_t count = std::min(kRowsTogether, m_format.height - first);
        for (int32_t row = 0; row < count; ++row) {
            uint8_t* out = block.data() + rowBytes * static_cast<size_t>(row);
            std::copy_n(m_rows->RowData(first + row), samples, out);
            if (addsGrey) MakeGreyRow(out, width, out + samples);
        }
        const std::span written(block.data(), rowBytes * static_cast<size_t>(count));
        if (!file.Write(written) || !StepPasses(first)) return false;
    }
    return WriteText(file, kEpsTrailer);
}

bool EpsWriter::WritePlate(int ink, OutputFile& file) {
    const Rows<const uint8_t> all = m_rows->All<uint8_t>();
    const auto width = static_cast<size_t>(m_format.width);
    std::vector<uint8_t> block(width * kRowsTogether);
    for (int32_t first = 0; first < m_format.height; first += kRowsTogether) {
        const int32_t count = std::min(kRowsTogether, m_format.height - first);
        for (int32_t row = 0; row < count; ++row) {
            const uint8_t* inks = all.Row(first + row, ink);
            // Plates hold light instead of ink, so each sample is turned round: full ink, 255,
            // becomes 0.
            std::transform(inks, inks + width, block.begin() + row * m_format.width,
                           [](uint8_t sample) { return static_cast<uint8_t>(~sample); });
        }
        if (!file.Write({block.data(), width * static_cast<size_t>(count)}) || !StepPasses(first))
            return false;
    }
    // Only after the last row, since StepPasses adds the rows of the current plate to the passes
    // that are done.
    ++m_pass;
    return WriteText(file, kEpsTrailer);
}

// The master names the place of each plate before any of them is written, so all sizes are worked
// out first and must match what the loop at the end writes.
bool EpsWriter::WriteSingleDcs(const EpsDescription& image, OutputFile& file) {
    std::array<PlatePlace, kProcessInks> places{};
    std::array<std::string, kProcessInks> headers;
    // Built with zero places just for its length, which doesn't depend on the numbers.
    int64_t position =
        file.Size() + static_cast<int64_t>(BuildDcs2MasterHeader(image, places).size());
    for (size_t ink = 0; ink < places.size(); ++ink) {
        headers[ink] =
            BuildPlateHeader(image, GetPlateTitle(image.fileName, static_cast<int>(ink)));
        // Header, samples and trailer. With a header of 900 bytes and 100 x 50 pixels this is 900
        // + 35 + 5000 = 5935; a plate at 58030 is then followed by one at 63965.
        const int64_t size =
            static_cast<int64_t>(headers[ink].size() + kEpsTrailer.size()) + image.PlaneBytes();
        places[ink] = {position, size};
        position += size;
    }
    if (!WriteText(file, BuildDcs2MasterHeader(image, places))) return false;
    for (int ink = 0; ink < kProcessInks; ++ink) {
        // The headers kept from above are written, not built anew, so their lengths are those that
        // were counted.
        if (!WriteText(file, headers[ink]) || !WritePlate(ink, file)) return false;
    }
    return true;
}

bool EpsWriter::WriteMultiDcs(const EpsDescription& image, OutputFile& file) {
    // The master gets names without folders, as Begin has cut them, so the plates are expected
    // beside it.
    if (!WriteText(file, BuildDcs1MasterHeader(image, m_plateFiles))) return false;
    for (int ink = 0; ink < kProcessInks; ++ink) {
        const auto index = static_cast<size_t>(ink);
        OutputFile& plate = *m_plates[index];
        const bool isWritten = WriteText(plate, BuildPlateHeader(image, m_plateFiles[index])) &&
                               WritePlate(ink, plate);
        // Join is called even when the plate has failed, so that `file` hears of it before the
        // return.
        if (!file.Join(plate) || !isWritten) return false;
    }
    return true;
}

// The master comes last, so that it never names plates of an older picture.
bool EpsWriter::Commit(OutputFile& file) {
    if (!m_plates[0]) return file.Commit();
    // All files are synced before the first one is committed, so a failure up to there leaves none
    // of them in place. After any failure the rest is skipped, and the master isn't committed.
    bool isDone = file.Sync();
    for (const auto& plate : m_plates) isDone = isDone && plate->Sync() && file.Join(*plate);
    for (const auto& plate : m_plates) isDone = isDone && plate->Commit() && file.Join(*plate);
    return isDone && file.Commit();
}

}  // namespace qm
