#include "engine/support/support_log.h"

#include <fcntl.h>
#include <mntent.h>
#include <poll.h>
#include <spawn.h>
#include <sys/utsname.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <set>
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/bytes/four_char_code.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/product_version.h"
#include "engine/base/text/text_table.h"
#include "engine/base/threads/cpu_features.h"
#include "engine/support/settings_report.h"
#include "platform/base/string_table.h"

extern char** environ;

namespace qm {
namespace {

constexpr std::string_view kLineEnd = "\r\n";

template <class... Values>
std::string Format(const char* format, Values... values) {
    char text[256];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

// As people write codes of four characters.
std::string CodeText(uint32_t code) {
    std::string text = "'";
    for (int shift = 0; shift < 32; shift += 8) {
        const auto c = static_cast<char>(code >> shift);
        text += c >= ' ' && c <= '~' ? c : '?';
    }
    return text + "'";
}

std::string DescribeHost(uint32_t code) {
    if (code == MakeFourCharCode("QMAp")) return "QM_Launcher";
    if (code == MakeFourCharCode("VIVo")) return "QM_Launcher for Hotfolder";
    return CodeText(code);
}

std::string DescribeFreeSpace(int64_t bytes) {
    const double megabytes = static_cast<double>(bytes) / 1'048'576;
    if (megabytes > 1024) return Format(" (%4.2f GB free)", megabytes / 1024);
    if (megabytes > 1) return Format(" (%4.f MB free)", megabytes);
    return Format(" (%4.f KB free)", megabytes * 1024);
}

// Disks and network folders, without what the system mounts for itself.
std::string ListVolumes() {
    std::string lines;
    std::set<std::string> known;
    FILE* const mounts = setmntent("/proc/self/mounts", "r");
    if (!mounts) return lines;
    while (const mntent* const mount = getmntent(mounts)) {
        const std::string device = mount->mnt_fsname;
        const bool isDisk = device.starts_with("/dev/") || device.find(':') != device.npos;
        if (!isDisk || !known.insert(device).second) continue;
        if (const auto space = GetFreeDiskSpace(mount->mnt_dir)) {
            lines += "Volume       : " + std::string(mount->mnt_dir) + DescribeFreeSpace(*space);
            lines += kLineEnd;
        }
    }
    endmntent(mounts);
    return lines;
}

std::string DescribeSystem() {
    std::string name;
    std::ifstream release("/etc/os-release");
    for (std::string line; std::getline(release, line);) {
        constexpr std::string_view kKey = "PRETTY_NAME=";
        if (!line.starts_with(kKey)) continue;
        name = line.substr(kKey.size());
        if (name.size() >= 2 && name.front() == '"') name = name.substr(1, name.size() - 2);
    }
    utsname system{};
    if (uname(&system) != 0) return name;
    return name + " (" + system.sysname + " " + system.release + ", " + system.machine + ")";
}

std::string DescribeMemory() {
    const double bytes =
        static_cast<double>(sysconf(_SC_PHYS_PAGES)) * static_cast<double>(sysconf(_SC_PAGESIZE));
    return Format("%3.f MB RAM", bytes / 1'048'576);
}

std::string ListPermissions() {
    std::string lines;
    for (std::string path = GetModulePath(); path.size() > 1; path = RemovePathFileName(path)) {
        const char* const state = access(path.c_str(), F_OK) != 0   ? "????"
                                  : access(path.c_str(), W_OK) != 0 ? "LOCKED"
                                                                    : "unlocked";
        lines += "Permissions  : <" + ExtractPathFileName(path) + ">: " + state;
        lines += kLineEnd;
    }
    return lines;
}

}  // namespace

std::string RunGadget(const std::string& path, std::chrono::milliseconds patience) {
    constexpr size_t kMostOutput = 1 << 20;
    int pipes[2];
    if (pipe2(pipes, O_CLOEXEC) != 0) return "Gadget: Pipe Creation Failed\r\n";
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (const int output : {STDOUT_FILENO, STDERR_FILENO})
        posix_spawn_file_actions_adddup2(&actions, pipes[1], output);
    std::string name = path;
    char* const arguments[] = {name.data(), nullptr};
    pid_t child = 0;
    const int error = posix_spawn(&child, path.c_str(), &actions, nullptr, arguments, environ);
    posix_spawn_file_actions_destroy(&actions);
    close(pipes[1]);
    std::string output;
    const auto end = std::chrono::steady_clock::now() + patience;
    while (error == 0 && output.size() < kMostOutput) {
        const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(
            end - std::chrono::steady_clock::now());
        pollfd waiting{pipes[0], POLLIN, 0};
        if (left.count() <= 0 || poll(&waiting, 1, static_cast<int>(left.count())) <= 0) break;
        char bytes[4096];
        const ssize_t count = read(pipes[0], bytes, sizeof bytes);
        if (count <= 0) break;
        output.append(bytes, static_cast<size_t>(count));
    }
    close(pipes[0]);
    if (error != 0) return "Gadget: Process Creation Failed\r\n";
    kill(child, SIGKILL);  // does nothing to one that has ended
    waitpid(child, nullptr, 0);
    return output;
}

SupportLog::SupportLog(const std::string& folder) {
    constexpr int kNoLog = 5000;  // texts
    const std::string path = folder + "QM_LogFile.txt";
    if (!folder.empty()) m_file = OpenFileExclusively(path, FileAccess::CreateEmpty);
    const bool isInUse = !m_file && !folder.empty() && access(path.c_str(), W_OK) == 0;
    static bool isTold = false;
    if (!m_file && !isInUse && !folder.empty() && !std::exchange(isTold, true))
        ShowError(TextWithWriteObstacle(kNoLog, path));
}

void SupportLog::Write(const std::string& text) const {
    if (m_file) WriteFileBytes(m_file, text.data(), text.size());
}

void SupportLog::WriteSupportLog(uint32_t host, bool listsVolumes) {
    if (!m_file) return;
    std::string text;
    const auto line = [&text](std::string_view words = {}) { text.append(words).append(kLineEnd); };
    line("*** Quillomere LOGFILE ***");
    line();
    for (const int paragraph : {5005, 5006, 5007}) {
        for (const std::string& words : SplitText(LoadString(paragraph), '\n')) line(words);
    }
    line();
    line();
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    line("Date and time: " + Format("%d.%d.%d  %d:%d:%d", local.tm_mday, local.tm_mon + 1,
                                    local.tm_year + 1900, local.tm_hour, local.tm_min,
                                    local.tm_sec));
    line("Platform     : PC");
    line("Plugin       : PhotoShop");
    // As the number of a code is usually written: its first character highest.
    const uint32_t number = __builtin_bswap32(host);
    line("Host         : " + Format("0x%x", number) + " (" + DescribeHost(host) + ")");
    line();
    line("Path         : " + GetModulePath());
    line();
    text += ListPermissions();
    line();
    if (listsVolumes) {
        text += ListVolumes();
        line();
    }
    line("Version      : " + GetVersionString());
    line();
    line("System       : " + DescribeSystem());
    line("Memory       : " + DescribeMemory());
    line();
    line();
    const std::string gadget = GetModuleFolder() + "Tools/Gadget";
    line(access(gadget.c_str(), X_OK) == 0 ? RunGadget(gadget) : "Gadget: Inspect Failed");
    line();
    const std::string rule(73, '-');
    line(rule);
    line("Supported CPU features:");
    line(rule);
    const CpuFeatures features = DetectCpuFeatures();
    const auto feature = [&](const char* name, bool isThere) {
        line("\t" + std::string(name) + "\t\t" + (isThere ? "yes" : "no"));
    };
    feature("MMX", features.mmx);
    feature("SSE", features.sse);
    feature("SSE2", features.sse2);
    feature("3DNOW!", features.threeDNow);
    line();
    Write(text);
}

void SupportLog::WriteCompanionVersion(int version) {
    constexpr int kExpected = 2;
    Write(Format("\r\nqmsvc version: %d (QM: %d)\r\n\r\n", version, kExpected));
}

void SupportLog::WriteSettings(const FrameList& frames) {
    if (!m_file) return;
    std::string report;
    WriteOptionsReport(report, 0);
    int number = 0;
    for (const FrameSettings& frame : frames) WriteSettingsReport(report, frame, ++number, 0);
    Write(report);
}

void SupportLog::CloseSupportLog() {
    Write("\r\n*** END ***\r\n");
    m_file.Close();
}

}  // namespace qm
