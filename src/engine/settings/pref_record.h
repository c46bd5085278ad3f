// Ties the fields of a record to the elements of a preference document, so that one table both
// writes and reads a record. The documents of this room are such tables.
#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/base/text/text_cut.h"
#include "engine/settings/pref_document.h"

namespace qm {

// Forms in which a value is written, beside the number types. A flag may hold a small number, too.
struct Flag {};
struct Text {};

// What a stored number out of its range becomes.
enum OutOfRange : uint8_t { kElseNearest, kElseDefault, kElseKept };

// What a number can be, for the repair of stored records and for whoever lets people choose it.
struct PrefRange {
    double smallest;
    double largest;
    OutOfRange others = kElseNearest;
};

template <class Record>
struct PrefKey {
    std::string_view name;
    int count;  // elements of this name, one for each member of an array
    void (*write)(const Record&, int index, PrefNode&);
    void (*read)(const PrefNode&, int index, Record&);
    // Of numbers that have a range.
    PrefRange range = {};
    const void* (*field)(const Record&) = nullptr;
    void (*repair)(const PrefRange&, Record&) = nullptr;
};

template <class Member>
struct MemberOf;
template <class RecordType, class FieldType>
struct MemberOf<FieldType RecordType::*> {
    using Record = RecordType;
    using Field = FieldType;
};

template <auto Member, class Form>
constexpr auto Key(std::string_view name) {
    using Record = typename MemberOf<decltype(Member)>::Record;
    using Field = typename MemberOf<decltype(Member)>::Field;
    constexpr bool kIsText = std::is_same_v<Form, Text>;
    constexpr bool kIsArray = std::is_array_v<Field> && !kIsText;
    return PrefKey<Record>{
        name, kIsArray ? static_cast<int>(std::extent_v<Field>) : 1,
        [](const Record& record, [[maybe_unused]] int index, PrefNode& node) {
            const auto& field = record.*Member;
            if constexpr (std::is_same_v<Field, std::string>) {
                node.SetText(field);
            } else if constexpr (kIsText) {
                node.SetText(LoadText(field));
            } else if constexpr (std::is_same_v<Form, Flag>) {
                node.SetBool(field);
            } else if constexpr (std::is_same_v<Form, float>) {
                node.SetNumber(field);
            } else if constexpr (kIsArray) {
                node.SetNumber(static_cast<double>(static_cast<Form>(field[index])));
            } else {
                node.SetNumber(static_cast<double>(static_cast<Form>(field)));
            }
        },
        [](const PrefNode& node, [[maybe_unused]] int index, Record& record) {
            auto& field = record.*Member;
            if constexpr (std::is_same_v<Field, std::string>) {
                if (node.HasValue()) field = node.Text();
            } else if constexpr (kIsText) {
                if (node.HasValue()) StoreText(field, node.Text());
            } else if constexpr (kIsArray) {
                field[index] = node.Number<std::remove_extent_t<Field>>().value_or(field[index]);
            } else {
                field = node.Number<Field>().value_or(field);
            }
        }};
}

// The default is the one that the record gives the member.
template <auto Member, class Form>
constexpr auto Key(std::string_view name, PrefRange range) {
    using Record = typename MemberOf<decltype(Member)>::Record;
    using Field = typename MemberOf<decltype(Member)>::Field;
    PrefKey<Record> key = Key<Member, Form>(name);
    key.range = range;
    key.field = [](const Record& record) -> const void* { return &(record.*Member); };
    key.repair = [](const PrefRange& range, Record& record) {
        Field& value = record.*Member;
        const bool isInside = value >= range.smallest && value <= range.largest;
        if (isInside || range.others == kElseKept) return;
        if (range.others == kElseDefault) {
            value = Record().*Member;
        } else {  // what is no number becomes the smallest one
            value = static_cast<Field>(value > range.largest ? range.largest : range.smallest);
        }
    };
    return key;
}

// The record decides which keys fit; an array of them converts.
template <class Record>
using PrefKeys = std::type_identity_t<std::span<const PrefKey<Record>>>;

// Appends one element for each key, in their order.
template <class Record>
PrefResult WritePrefRecord(PrefKeys<Record> keys, const Record& record, PrefNode& parent) {
    for (const PrefKey<Record>& key : keys) {
        for (int i = 0; i < key.count; ++i) {
            const PrefResult result =
                addPrefChild(parent, key.name, i > 0 ? Repeats::kAllowed : Repeats::kRefused);
            if (result != PrefResult::Done) return result;
            key.write(record, i, parent.Last());
        }
    }
    return PrefResult::Done;
}

// Elements of the keys read so far.
using PrefKeyCounts = std::map<std::string_view, int>;

// Takes one element into the record if a key has its name. Of a single value that stands there
// twice the last one counts; surplus elements of an array are passed over.
template <class Record>
void ReadPrefElement(PrefKeys<Record> keys, const PrefNode& node, Record& record,
                     PrefKeyCounts& counts) {
    const auto key = std::ranges::find(keys, node.Name(), &PrefKey<Record>::name);
    if (key == keys.end()) return;
    const int index = key->count > 1 ? counts[key->name]++ : 0;
    if (index < key->count) key->read(node, index, record);
}

template <class Record>
void ReadPrefRecord(PrefKeys<Record> keys, const PrefNode& parent, Record& record) {
    PrefKeyCounts counts;
    for (const PrefNode& node : parent.Children()) ReadPrefElement(keys, node, record, counts);
}

template <class Record>
void RepairPrefRecord(PrefKeys<Record> keys, Record& record) {
    for (const PrefKey<Record>& key : keys) {
        if (key.repair) key.repair(key.range, record);
    }
}

}  // namespace qm
