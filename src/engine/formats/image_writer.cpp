#include "engine/formats/image_writer.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <future>

#include "engine/base/alerts.h"
#include "engine/formats/eps_writer.h"
#include "engine/formats/jpeg_writer.h"
#include "engine/formats/output_file.h"
#include "engine/formats/pdf_writer.h"
#include "engine/formats/raw_image_writer.h"
#include "engine/formats/tiff_writer.h"
#include "engine/image/image_info.h"
#include "engine/image/oriented_rows.h"
#include "engine/image/progress.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int64_t kBytesAtOnce = 1 << 20;

// One block on its way into the file.
struct Block {
    RowBlock rows;
    std::vector<uint8_t> packed;
};

template <class Sample>
void PackSamples(Block& block) {
    const Rows<const Sample> rows = std::as_const(block.rows).As<Sample>();
    CopyRows(rows, InterleavedRows(reinterpret_cast<Sample*>(block.packed.data()), rows.width,
                                   rows.count, rows.planes));
}

PackedRows PackRows(Block& block) {
    const size_t size = block.rows.RowBytes() * static_cast<size_t>(block.rows.Count());
    if (block.rows.Planes() == 1) return {{block.rows.Data(), size}, block.rows.Count()};
    if (block.packed.size() < size) block.packed.resize(size);
    if (block.rows.SampleBytes() == 2) {
        PackSamples<uint16_t>(block);
    } else {
        PackSamples<uint8_t>(block);
    }
    return {{block.packed.data(), size}, block.rows.Count()};
}

// Where the file itself is sound, the image library gave up.
std::string ProblemText(const OutputFile& file) {
    return LoadString(file.Problem() != kNoWriteProblem ? file.Problem() : kWriteErrorProblem);
}

}  // namespace

bool ImageWriter::Commit(OutputFile& file) { return file.Commit(); }

// Windows stay alive meanwhile.
bool ImageWriter::CommitFile(OutputFile& file, const RowsTurn& turn) {
    std::future<bool> done = std::async(std::launch::async, [&] { return Commit(file); });
    while (done.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready) {
        StepProgress(1, 1, turn.itemIndex, turn.itemCount, 1, true);
    }
    return done.get();
}

std::string ImageWriter::WriteAllRows(TurnedRows& image, OutputFile& file) {
    const FinalImageFormat& format = image.Format();
    const int64_t rowBytes =
        std::max<int64_t>(1, int64_t{format.width} * format.Planes() * format.bits / 8);
    const auto count = static_cast<int32_t>(std::max<int64_t>(16, kBytesAtOnce / rowBytes));
    Block blocks[2];
    std::future<bool> writing;
    for (int i = 0;; i ^= 1) {
        Block& block = blocks[i];
        std::string problem = image.Read(count, block.rows);
        if (writing.valid() && !writing.get()) return ProblemText(file);
        if (!problem.empty() || block.rows.Count() == 0) return problem;
        writing = std::async(std::launch::async, [&] { return WriteRows(PackRows(block), file); });
    }
}

WriteResult ImageWriter::Write(FinishedRows& rows, const WriteRequest& request) {
    const auto fail = [&](const std::string& problem, bool isDiskFull = false) {
        return WriteResult{WriteResult::kFailed, problem + "\n" + request.path, isDiskFull};
    };
    const auto failOf = [&](const OutputFile& file) {
        return fail(ProblemText(file), file.Problem() == kDiskFullProblem);
    };
    try {
        RowsTurn turn = request.turn;
        if (!StraightensFrames()) turn.fineRotation = 0;
        TurnedRows image(rows, turn);
        const FinalImageFormat& format = image.Format();
        int problem = FindObstacle(format, request);
        if (std::max(format.width, format.height) > kLargestOutputSide)
            problem = kImageTooWideProblem;
        // Its rows are still being read. Only files that answer can be compared.
        const auto isSource = [&](const std::string& path) {
            return path == request.sourcePath || AreSameFile(path, request.sourcePath);
        };
        if (isSource(request.path) || std::ranges::any_of(request.platePaths, isSource))
            problem = kOpenPictureProblem;
        if (request.isNew && GetFileStatus(request.path)) problem = kFileAppearedProblem;
        if (problem != kNoWriteProblem)
            return fail(LoadString(problem), problem == kDiskFullProblem);

        OutputFile file(request.path);
        if (file.Problem() != kNoWriteProblem || !Begin(image, request, file)) return failOf(file);
        if (const std::string text = WriteAllRows(image, file); !text.empty())
            return fail(text, file.Problem() == kDiskFullProblem);
        if (IsProgressAborted()) return {WriteResult::kStopped, {}};
        const bool isFinished = Finish(image, request, file);
        if (IsProgressAborted()) return {WriteResult::kStopped, {}};
        if (!isFinished || !CommitFile(file, request.turn)) return failOf(file);
        return {WriteResult::kWritten, {}};
    } catch (const std::exception& error) {  // no memory, or no thread
        return fail(TextOfException(error));
    }
}

std::unique_ptr<ImageWriter> CreateImageWriter(WriterKind kind) {
    switch (kind) {
        case WriterKind::Tiff:
            return std::make_unique<TiffWriter>();
        case WriterKind::Jpeg:
            return std::make_unique<JpegWriter>();
        case WriterKind::Eps:
            return std::make_unique<EpsWriter>();
        case WriterKind::Pdf:
            return std::make_unique<PdfWriter>();
        case WriterKind::Raw:
            return std::make_unique<RawImageWriter>();
    }
    return nullptr;
}

}  // namespace qm
