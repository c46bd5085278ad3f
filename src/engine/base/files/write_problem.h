// Why files can't be written, as people are told. Writers of images remember it while they write;
// messages which say that something wasn't saved or copied ask for it afterwards.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace qm {

// Texts.
enum WriteProblem : int {
    kNoWriteProblem = 0,
    kDiskFullProblem = 216,
    kImageTooWideProblem = 217,
    kNotWritableProblem = 60201,
    kFolderMissingProblem = 60202,
    kWriteErrorProblem = 60203,
    kOpenPictureProblem = 60204,
    kImageTooLargeProblem = 60205,
    kNoDeepJpegProblem = 60206,
    kReadOnlyDiskProblem = 60210,
    kDiskAwayProblem = 60212,
    kFileAppearedProblem = 62495,
};
WriteProblem ProblemOfSystemError(int error);

// What stands in the way of a new file of that size in the folder; empty when nothing does any
// more. With a size of 0 a full disk is none.
std::string DescribeWriteObstacle(const std::string& folder, int64_t bytes);
// The text, and below it why nothing can be stored at `path`, if that is still so.
std::string TextWithWriteObstacle(const std::string& text, const std::string& path);
std::string TextWithWriteObstacle(int textId, const std::string& path);
// Why the files can't be brought into the folder; empty when nothing stands in their way any more.
std::string DescribeCopyObstacle(const std::vector<std::string>& files, const std::string& folder,
                                 bool isMove = false);

}  // namespace qm
