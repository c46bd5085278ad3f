#include "engine/batch/save_frames.h"

#include <algorithm>
#include <optional>

#include "engine/base/alerts.h"
#include "engine/base/error_log.h"
#include "engine/base/files/folders.h"
#include "engine/batch/companion_files.h"
#include "engine/batch/output_names.h"
#include "engine/formats/file_tags.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/output_resources.h"
#include "engine/frames/frame_list.h"
#include "engine/image/progress.h"
#include "engine/pipeline/path_resources.h"
#include "engine/session/frame_output.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/settings/session_stores.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kStartFailed = 176;
constexpr int kTypeNotAvailable = 60301;
constexpr int kNoPlaceChosen = 60302;
constexpr int kSavingFile = 16027;

int GetProgressText(OutputType type) {
    return gGeneralSettings.saveFileBatch ? GetOutputTypeInfo(type).batchText : kSavingFile;
}

// Texts and paths. False when the source's file couldn't be read.
bool ReadSourceResources(const ImageJob& job, std::vector<uint8_t>& resources) {
    const std::unique_ptr<ImageReader> reader = OpenImageForTags(job.source.path);
    if (!reader) return false;
    if (const std::optional<ImageResource> all = reader->GetImageResource(0)) {
        resources = CollectImageResources([&](int id) {
            return id == kResourceIptc ? FindImageResource(all->data, id)
                                       : SourceReadPathResource(job, all->data, id);
        });
    }
    return !reader->HasReadError();
}

// Answers whether the image has the colours that the source's tags tell of.
bool KeepsColorSpace(const ImageJob& job) {
    if (job.source.cameraColor) return false;
    return IsUnprocessed(job.frame) || (!job.assignedTransform && !job.settings.internalNegative &&
                                        job.settings.cmsInputToInternal == kPlainInput &&
                                        job.settings.cmsInternalToOutput == kRgbOutput);
}

// False when the source's file couldn't be read.
bool LoadSourceTags(const ImageJob& job, TiffDirectory& tags) {
    int result = LoadFileTags(tags, job.source.path);
    if (result == kTagsReadError) return false;
    // Cameras whose raw files have no tags write them into the small picture beside it.
    const bool isBeside = job.source.isCameraRaw && result != kTagsDone;
    if (const auto companion = isBeside ? FindCompanion(job.source.path) : std::nullopt) {
        tags = {};
        result = LoadFileTags(tags, *companion);
    }
    if (result == kTagsUnknownFile) {
        const std::unique_ptr<ImageReader> reader = OpenImageForTags(job.source.path);
        auto exif = reader ? reader->GetImageResource(kResourceExif) : std::nullopt;
        if (!reader || reader->HasReadError()) return false;
        if (exif) tags.Read(MakeMemorySource(std::move(exif->data)));
    }
    if (!KeepsColorSpace(job)) tags.RemoveTag(kTagColorSpace);
    return result != kTagsReadError;
}

// Nothing when the source's file couldn't be read: the result would lack what it says.
std::optional<WriteRequest> MakeRequest(FrameOutput& output, const std::string& path,
                                        const FormatOptions& options) {
    const ImageJob& job = output.Job();
    WriteRequest request;
    request.path = path;
    request.sourcePath = job.source.path;
    request.turn = output.Turn();
    request.xResolution = request.yResolution = job.frame.inputResolution;
    request.profile = output.Profile();
    if (!TakeSourceTexts(job, request)) return std::nullopt;
    request.infrared = output.Infrared();
    request.note = MakeNote(job, output.Gamma());
    request.jpeg = options.jpeg;
    return request;
}

WriteResult TryToWriteFrame(const FrameSettings& frame, OutputType type, const std::string& path,
                            int index, int count, const std::optional<FormatOptions>& options,
                            bool isNew) {
    const auto fail = [&](const std::string& problem) {
        return WriteResult{WriteResult::kFailed, problem + "\n" + path};
    };
    const OutputTypeInfo& info = GetOutputTypeInfo(type);
    if (!info.IsWritten()) return fail(LoadString(kTypeNotAvailable));
    const std::unique_ptr<ImageWriter> file = CreateImageWriter(info.writer);
    FrameOutput output(frame, index, count);
    SetProgressDetail(GetColorModeStringId(output.Image().Format()));
    if (const std::string problem = output.Start(); !problem.empty()) {
        if (IsProgressAborted()) return {WriteResult::kStopped, {}};
        // The file to be named is the one with the problem.
        const std::string& source = output.Job().source.path;
        return {WriteResult::kFailed, LoadString(kStartFailed) + "\n" + problem + "\n" +
                                          (GetFileStatus(source) ? path : source)};
    }
    const FormatOptions format = options ? *options : LoadFormatOptions(gPreferenceFile);
    std::optional<WriteRequest> request = MakeRequest(output, path, format);
    if (!request)
        return {WriteResult::kFailed,
                GetImageErrorReason(kReadInterrupted) + "\n" + output.Job().source.path};
    request->isNew = isNew;
    request->isDcs = type == OutputType::Dcs;
    if (request->isDcs && format.dcs.isMultiFile) request->platePaths = GetPlatePaths(path);
    return file->Write(output.Image(), *request);
}

}  // namespace

bool TakeSourceTexts(const ImageJob& job, WriteRequest& request) {
    return LoadSourceTags(job, request.tags) && ReadSourceResources(job, request.resources);
}

TiffNote MakeNote(const ImageJob& job, double gamma) {
    return {
        .gamma = gamma,
        .deviceModel = SourceGetDeviceModel(),
        .isUnprocessed = IsUnprocessed(job.frame),
        .sourceResolution = job.frame.inputResolution * job.frame.scaleX / 100.0,
    };
}

WriteResult WriteFrame(const FrameSettings& frame, OutputType type, const std::string& path,
                       int index, int count, const std::optional<FormatOptions>& options,
                       bool isNew) {
    try {
        return TryToWriteFrame(frame, type, path, index, count, options, isNew);
    } catch (const std::exception& error) {  // measuring needs memory before the writer does
        return {WriteResult::kFailed, TextOfException(error) + "\n" + path};
    }
}

std::string JoinProblems(const std::vector<std::string>& problems) {
    constexpr size_t kMostFiles = 12;
    std::string text, lastReason;
    for (size_t i = 0; i < std::min(problems.size(), kMostFiles); ++i) {
        const size_t end = std::min(problems[i].rfind('\n'), problems[i].size());
        const std::string reason = problems[i].substr(0, end);
        if (i > 0 && problems[i] == problems[i - 1]) continue;
        if (reason != lastReason) text += (text.empty() ? "" : "\n\n") + reason;
        text += problems[i].substr(end);
        lastReason = reason;
    }
    return problems.size() > kMostFiles ? text + "\n\u2026" : text;
}

SaveSummary SaveImage() {
    SaveSummary summary;
    const std::optional<std::string> place = ReadOutputLocation();
    if (!place) {
        summary.failures = 1;
        ShowError(kNoPlaceChosen);
        return summary;
    }
    // Windows may change the list while the progress shows.
    const FrameList frames =
        gGeneralSettings.saveFileBatch ? gFrameList : FrameList{CurrentFrame()};
    const int count = static_cast<int>(frames.size());
    const auto type = static_cast<OutputType>(gGeneralSettings.saveFileFileFormat);

    std::optional<ProgressScope> progress(std::in_place, GetProgressText(type));
    const std::vector<std::string> paths = MakeBatchFileNames(
        *place, GetOutputTypeInfo(type).writer, frames, gGeneralSettings, HasPlateFiles(type));
    // The person was just asked about those that are there.
    std::vector<bool> areNew;
    for (const std::string& path : paths) areNew.push_back(IsMissing(path));
    std::vector<std::string> problems;
    int index = 0, lastWritten = 0;
    for (const FrameSettings& frame : frames) {
        const bool isNew = areNew[index];
        const std::string& path = paths[index++];
        const WriteResult result = WriteFrame(frame, type, path, index, count, {}, isNew);
        if (result.outcome == WriteResult::kWritten) {
            summary.paths.push_back(path);
            lastWritten = index;
        }
        summary.isStopped = result.outcome == WriteResult::kStopped;
        if (summary.isStopped) break;
        if (result.outcome == WriteResult::kFailed) {
            ++summary.failures;
            GetErrorLog().WriteErrorLog("Writing of a frame failed: " + result.problem);
            problems.push_back(result.problem);
        }
    }
    progress.reset();
    if (!summary.paths.empty()) TheSessionView().PicturesSaved(summary.paths);
    const bool hasCounted = !gGeneralSettings.saveFileBatch && !CurrentFrame().hasOwnName;
    if (!summary.IsComplete() && hasCounted) TakeBackUnnamedSave();
    if (!problems.empty()) ShowError(JoinProblems(problems));

    ResetBatchCounter();
    if (gGeneralSettings.saveFileBatch) {
        // The next batch goes on from here, unless the person wants each to begin anew.
        WritableGeneralSettings().saveFileSaveFileExtID += static_cast<uint16_t>(lastWritten);
        SaveGeneralPreferences(HostPreferenceContext());
    }
    if (gGeneralSettings.generalReopenQM) RequestAcquireAgain();
    return summary;
}

}  // namespace qm
