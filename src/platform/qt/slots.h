// The table behind each kind of handle: slots with generations. A handle of something that was
// destroyed is never valid again, even when its slot is used for something new.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/handles.h"

namespace qm {

// Hands out numbers for shared values and turns the numbers back into them. A number holds the
// slot's index in its low 24 bits and the slot's generation above them; Find, Share and Remove
// check both in SlotOf. Add takes an index from m_free, growing the table first if none is left,
// and Remove empties the slot and puts its index back.
template <class HandleType, class Value>
class Slots {
 public:
    HandleType Add(std::shared_ptr<Value> value) {
        if (m_free.empty()) {
            m_free.push_back(m_slots.size());
            m_slots.emplace_back();
        }
        const size_t index = m_free.back();
        m_free.pop_back();
        Slot& slot = m_slots[index];
        // Counting before use makes the first generation 1, so no handle is 0. Slot 0 gives 1 <<
        // 24 = 16777216 at first and 33554432 when used again; the old number then fails in
        // SlotOf.
        ++slot.generation;
        slot.value = std::move(value);
        return HandleType::FromParam(slot.generation << kIndexBits | static_cast<intptr_t>(index));
    }

    // Points to the value itself and not into m_slots, so growth of the table doesn't move it.
    Value* Find(HandleType handle) const {
        const Slot* slot = SlotOf(handle);
        return slot ? slot->value.get() : nullptr;
    }
    // Keeps the value alive while the caller works with it.
    std::shared_ptr<Value> Share(HandleType handle) const {
        const Slot* slot = SlotOf(handle);
        return slot ? slot->value : nullptr;
    }

    bool Remove(HandleType handle) {
        Slot* slot = const_cast<Slot*>(SlotOf(handle));
        if (!slot) return false;
        slot->value.reset();
        m_free.push_back(static_cast<size_t>(slot - m_slots.data()));
        return true;
    }

    int Count() const { return static_cast<int>(m_slots.size() - m_free.size()); }

    std::vector<HandleType> All() const {
        std::vector<HandleType> all;
        for (size_t i = 0; i < m_slots.size(); ++i) {
            if (m_slots[i].value) {
                all.push_back(HandleType::FromParam(m_slots[i].generation << kIndexBits |
                                                    static_cast<intptr_t>(i)));
            }
        }
        return all;
    }

 private:
    static constexpr int kIndexBits = 24;
    struct Slot {
        intptr_t generation = 0;
        std::shared_ptr<Value> value;
    };

    const Slot* SlotOf(HandleType handle) const {
        const intptr_t param = handle.Param();
        const auto index = static_cast<size_t>(param & ((1 << kIndexBits) - 1));
        if (param <= 0 || index >= m_slots.size()) return nullptr;
        const Slot& slot = m_slots[index];
        // An emptied slot keeps its generation until the next Add, so the value has to be checked
        // too.
        return slot.value && slot.generation == param >> kIndexBits ? &slot : nullptr;
    }

    std::vector<Slot> m_slots;
    std::vector<size_t> m_free;
};

}  // namespace qm
