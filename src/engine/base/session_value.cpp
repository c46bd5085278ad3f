#include "engine/base/session_value.h"

#include <vector>

namespace qm {
namespace {

// By the address of their value. Globals of other files enter it while the program starts.
std::map<const void*, const SessionPart*>& Parts() {
    static std::map<const void*, const SessionPart*> parts;
    return parts;
}

std::vector<const SessionAside*> gAside;

}  // namespace

SessionPart::SessionPart(const void* value) { Parts()[value] = this; }

SessionAside::SessionAside() {
    try {
        for (const auto& [value, part] : Parts()) {
            std::shared_ptr<void>& own = m_values[value];
            own = part->PutAside();
            part->Lend(own.get());
        }
        gAside.push_back(this);
    } catch (...) {
        BringBack();
        throw;
    }
}

SessionAside::~SessionAside() {
    gAside.pop_back();
    BringBack();
}

void SessionAside::BringBack() {
    for (const auto& [value, own] : m_values) {
        if (own) Parts().at(value)->BringBack(own.get());
    }
}

void VisitSessionsAside(const std::function<void(const SessionAside&)>& visit) {
    for (const SessionAside* session : gAside) visit(*session);
}

bool IsSessionLent() { return !gAside.empty(); }

void ResetSession() {
    for (const auto& [value, part] : Parts()) part->Reset();
}

}  // namespace qm
