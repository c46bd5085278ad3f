#include "windows/batch/jobs/job_output_choice.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/batch/file_name_template.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/naming_rows.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/session_stores.h"
#include "platform/resources.h"
#include "windows/batch/output_settings_dialog.h"
#include "windows/kit/notices/alert_dialogs.h"

namespace qm {
namespace {

enum Text {
    kNamePreview = 1636,
    kBaseline = 1637,
    kOptimized = 1638,
    kProgressive = 1639,
    kQuality = 1640,
    kAlbum = 7036,
    kPathTooLong = 60330,
    kGiveNewNames = 62933,
    kSeveralFiles = 62414,
    kSingleFile = 62415,
};

std::string DescribeType(const JobOutput& output) {
    std::string text(GetOutputTypeInfo(output.type).name);
    if (output.type == OutputType::Jpeg) {
        const JpegOptions jpeg = GetJobFormat(output, {}).jpeg;
        const int form = jpeg.isBaseline ? kBaseline : jpeg.isOptimized ? kOptimized : kProgressive;
        text += ", " + LoadString(form) + ", " + LoadString(kQuality) + ":" +
                std::to_string(jpeg.quality);
    }
    if (output.type == OutputType::Dcs) {
        const bool isMultiFile = GetJobFormat(output, {}).dcs.isMultiFile;
        text += ", " + LoadString(isMultiFile ? kSeveralFiles : kSingleFile);
    }
    return text;
}

void ChangeOutput(const JobOutput& output, Job& job) {
    const JobOutput before = std::exchange(job.output, output);
    const auto rows = [](const JobOutput& choice) {
        return SplitNameIntoRows(SplitPath(AppendBaseNameIfFolder(choice.path)).name);
    };
    const BatchNaming& naming = output.options;
    const bool hasOtherNames = naming != before.options || rows(output) != rows(before);
    job.isModified |= output != before;
    for (JobEntry& entry : job.entries) entry.hasFormerName |= hasOtherNames && !entry.file.empty();
}

}  // namespace

JobOutputTexts DescribeJobOutput(const Job& job) {
    const std::string folder =
        IsFolder(job.output.path) ? job.output.path : RemovePathFileName(job.output.path);
    const auto album = GetAlbumNameOfFolder(folder);
    return {album ? LoadString(kAlbum) + ": " + *album : folder,
            LoadString(kNamePreview) + " " + PreviewJobFileName(job), DescribeType(job.output)};
}

bool ChooseJobOutput(HWND owner, Job& job) {
    const std::vector<OutputTypeEntry> types =
        BuildOutputTypeFilter(true, {}, FrameSettings(), {}, gGeneralSettings);
    const auto present = std::ranges::find(types, job.output.type, &OutputTypeEntry::type);
    BatchNamingOptions naming{job.output.options};
    const std::string path = AppendBaseNameIfFolder(job.output.path);
    naming.name = SplitPath(path).name;
    naming.filterIndex = present == types.end() ? 1 : static_cast<int>(present - types.begin()) + 1;
    FormatOptions format = GetJobFormat(job.output, LoadFormatOptions(gPreferenceFile));
    const auto outputFor = [&](const BatchNamingOptions& chosen) {
        JobOutput output{.path = chosen.name,
                         .type = types[chosen.filterIndex - 1].type,
                         .options = {chosen, job.output.options.format}};
        SetJobFormat(format, output);
        return output;
    };
    const auto makeExample = [&](const BatchNamingOptions& chosen) {
        Job changed = job;
        ChangeOutput(outputFor(chosen), changed);
        return PreviewJobFileName(changed);
    };
    if (!RunSaveDialog(owner, types, SplitPath(path).folder, makeExample, naming, format))
        return false;
    if (naming.name.size() > kLongestJobPath) {
        ShowWarning(kPathTooLong);
        return false;
    }
    const JobOutput output = outputFor(naming);
    SaveJobOutputSettings(output);
    const bool keepsFiles = KeepsFiles(job.output, output);
    ChangeOutput(output, job);
    // What has run already would be missing among the new files.
    if (!keepsFiles) ResetEntries(owner, ChooseAllEntries(job), job);
    return true;
}

void ResetEntries(HWND owner, const EntryChoice& entries, Job& job) {
    const auto hasFormerName = [&](size_t place) { return job.entries[place].hasFormerName; };
    const bool isRenamed =
        std::ranges::any_of(entries, hasFormerName) && Confirm(owner, kGiveNewNames);
    for (const size_t place : entries) {
        JobEntry& entry = job.entries[place];
        job.isModified |= isRenamed || entry.Status() != JobStatus::kWaiting;
        if (isRenamed) entry.ForgetFile();
        entry.settings.status = JobStatus::kWaiting;
    }
}

}  // namespace qm
