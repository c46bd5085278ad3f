// An environment variable that a test sets or removes, for itself and the programs that it starts.
// It has its old value again when this ends.
#pragma once

#include <cstdlib>
#include <optional>
#include <string>

namespace qm::test {

class Variable {
 public:
    Variable(std::string name, const std::optional<std::string>& value) : m_name(std::move(name)) {
        if (const char* const old = std::getenv(m_name.c_str())) m_old = old;
        Set(value);
    }
    ~Variable() { Set(m_old); }
    Variable(const Variable&) = delete;
    Variable& operator=(const Variable&) = delete;

 private:
    void Set(const std::optional<std::string>& value) const {
        if (value) {
            setenv(m_name.c_str(), value->c_str(), 1);
        } else {
            unsetenv(m_name.c_str());
        }
    }

    std::string m_name;
    std::optional<std::string> m_old;
};

}  // namespace qm::test
