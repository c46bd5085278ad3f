#include "engine/base/error_log.h"

#include <fcntl.h>

#include <cstdio>
#include <ctime>
#include <exception>
#include <string>

#include "engine/base/files/app_folders.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// "Thu Sep  8 14:05:09 2011", in English whatever the locale.
std::string LocalTimeText() {
    constexpr const char* kDays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                       "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    const time_t now = time(nullptr);
    tm local = {};
    localtime_r(&now, &local);
    char text[64];
    std::snprintf(text, sizeof text, "%s %s%3d %02d:%02d:%02d %d", kDays[local.tm_wday],
                  kMonths[local.tm_mon], local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec,
                  1900 + local.tm_year);
    return text;
}

}  // namespace

void ErrorLog::WriteErrorLog(std::string_view message) noexcept {
    try {
        const std::string time = LocalTimeText();
        const std::optional<std::string> path = GetErrorLogPath();
        if (!path) return;
        std::string entry = "\r\nFailure date and time: " + time + "\r\n\r\n";
        entry += message;
        entry += "\r\n";
        const FileHandle file(open(path->c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0666));
        // One write for the whole entry, so that those of several threads don't mix.
        if (file) WriteFileBytes(file, entry.data(), entry.size());
    } catch (const std::exception&) {
        // The caller is already handling a failure; this one must not hide it.
    }
}

std::optional<std::string> GetErrorLogPath() {
    std::optional<std::string> path = GetMakerDataFolder();
    if (path) *path += "QM_ErrorLog.txt";
    return path;
}

ErrorLog& GetErrorLog() {
    static ErrorLog log;
    return log;
}

}  // namespace qm
