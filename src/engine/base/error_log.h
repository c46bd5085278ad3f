// The text file in which failed operations leave their trace, for users to send to support. Every
// room writes to it from the place where it catches the failure.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace qm {

class ErrorLog {
 public:
    // Appends one entry with the local time. By custom the message names module and step and ends
    // with "failed". Any thread may call this; an entry that can't be written is lost in silence.
    void WriteErrorLog(std::string_view message) noexcept;
};

ErrorLog& GetErrorLog();
// For people who want to read it.
std::optional<std::string> GetErrorLogPath();

}  // namespace qm
