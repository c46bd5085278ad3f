// What somebody needs to know who helps a person with the program: a text file with facts about
// this computer, the settings of the session, and what an inspection program finds if there is one.
// A new log begins with every session with windows.
#pragma once

#include <chrono>
#include <cstdint>
#include <string>

#include "engine/frames/frame_list.h"
#include "platform/base/files.h"

namespace qm {

class SupportLog {
 public:
    // "QM_LogFile.txt" in the folder. Where another run of the program writes it, that goes on and
    // nothing is written here. Neither is where the disk doesn't take it; the person is told once.
    explicit SupportLog(const std::string& folder);
    bool IsOpen() const { return static_cast<bool>(m_file); }

    // `host` is its code; the disks are listed for those who ask.
    void WriteSupportLog(uint32_t host, bool listsVolumes);
    void WriteCompanionVersion(int version);
    // The preferences as they are now, and these frames.
    void WriteSettings(const FrameList& frames);
    void CloseSupportLog();

 private:
    void Write(const std::string& text) const;

    FileHandle m_file;
};

// The output of a program, at most a megabyte of it. One that doesn't end in time is stopped.
std::string RunGadget(const std::string& path,
                      std::chrono::milliseconds patience = std::chrono::seconds(10));

}  // namespace qm
