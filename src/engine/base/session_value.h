// The session of a person stands in globals. Each of them is named once, beside its definition:
//     FrameList gFrameList;
//     const SessionValue kFrameListValue(gFrameList);
// So work with another picture can put all of them aside, and nobody has to know them by heart.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <type_traits>
#include <utility>

namespace qm {

class SessionPart {
 public:
    // A new value takes the place of the person's, which is answered.
    virtual std::shared_ptr<void> PutAside() const = 0;
    virtual void Lend(const void* own) const = 0;
    virtual void BringBack(void* own) const = 0;
    virtual void Reset() const = 0;

 protected:
    explicit SessionPart(const void* value);
    ~SessionPart() = default;
};

// What work with another picture finds: the person's value, or a new one.
enum class WhileLent { kSame, kNew };

// One for each global, which lives as long as the program. `make` answers the value that it has at
// the start of the program.
template <class Value>
class SessionValue final : public SessionPart {
 public:
    using Make = std::type_identity_t<Value (*)()>;  // lambdas don't tell their `Value`
    explicit SessionValue(
        Value& value, WhileLent lent = WhileLent::kSame, Make make = [] { return Value(); })
        : SessionPart(&value), m_value(value), m_lent(lent), m_make(make) {}

    // Moved, since tools hold on to frames.
    std::shared_ptr<void> PutAside() const override {
        const auto own = std::make_shared<Value>(m_make());
        std::swap(*own, m_value);
        return own;
    }
    void Lend(const void* own) const override {
        if constexpr (std::is_copy_assignable_v<Value>) {
            if (m_lent == WhileLent::kSame) m_value = *static_cast<const Value*>(own);
        }
    }
    void BringBack(void* own) const override { m_value = std::move(*static_cast<Value*>(own)); }
    void Reset() const override { m_value = m_make(); }

 private:
    Value& m_value;
    WhileLent m_lent;
    Make m_make;
};

// Puts the whole session aside and brings it back as it was when it ends, also when there is no
// memory for that. They may lie inside each other.
class SessionAside {
 public:
    SessionAside();
    ~SessionAside();
    SessionAside(const SessionAside&) = delete;
    SessionAside& operator=(const SessionAside&) = delete;

    // What the person has in one of the globals.
    template <class Value>
    Value& Own(const Value& global) const {
        return *static_cast<Value*>(m_values.at(&global).get());
    }

 private:
    void BringBack();

    std::map<const void*, std::shared_ptr<void>> m_values;
};

// Shows what lies aside of a global, for each `SessionAside` that there is.
void VisitSessionsAside(const std::function<void(const SessionAside&)>& visit);
bool IsSessionLent();

// As when the program starts.
void ResetSession();

}  // namespace qm
