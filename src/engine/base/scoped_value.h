// Gives a variable another value for a while, also when what happens meanwhile ends by an
// exception: "is open", "is busy".
#pragma once

#include <utility>

namespace qm {

template <class Value>
class ScopedValue {
 public:
    ScopedValue(Value& variable, Value value)
        : m_variable(variable), m_before(std::exchange(variable, std::move(value))) {}
    ~ScopedValue() { m_variable = std::move(m_before); }
    ScopedValue(const ScopedValue&) = delete;
    ScopedValue& operator=(const ScopedValue&) = delete;

 private:
    Value& m_variable;
    Value m_before;
};

}  // namespace qm
