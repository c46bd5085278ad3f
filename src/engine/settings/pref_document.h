// Settings as small XML documents: a tree of named elements with values, its writer and a forgiving
// reader. The general preferences, print settings, templates and several lists are kept this way;
// each owner builds the tree from his record and reads it back.
#pragma once

#include <cstdint>
#include <list>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

namespace qm {

class ResourceFile;

enum class PrefResult : int32_t {
    Done = 0,
    NoValue = 129,
    NoName = 130,
    Full = 132,
    NameTaken = 140,
    NotReadable = 512,
    Empty = 513,
    NotWritten = 514,
};

// Of a name among the children of one node.
enum class Repeats { kRefused, kAllowed };

class PrefNode {
 public:
    static constexpr size_t kMaximumChildren = 1280;

    explicit PrefNode(std::string_view name = {}) : m_name(name) {}

    const std::string& Name() const { return m_name; }
    const std::list<PrefNode>& Children() const { return m_children; }
    // The first child of that name, or null.
    const PrefNode* Find(std::string_view name) const;
    // The child that was added last.
    PrefNode& Last() { return m_children.back(); }

    bool HasValue() const { return m_hasValue; }
    // Empty without a value.
    const std::string& Text() const { return m_text; }
    // Nothing without a value. Whole numbers lose their fraction and keep their low bits, so that
    // -2 is 254 in an unsigned byte.
    template <class T>
    std::optional<T> Number() const {
        if (!m_hasValue) return std::nullopt;
        if constexpr (std::is_integral_v<T>)
            return static_cast<T>(WholeNumber());
        else
            return static_cast<T>(m_number);
    }

    void SetText(std::string_view text);
    // 1 and 0 are written as words, any other value as a number.
    void SetBool(uint8_t value);
    // Written with two decimals, and with more where these would turn a small value into 0.
    void SetNumber(double value);
    void SetNumber(float value);

 private:
    friend PrefResult addPrefChild(PrefNode&, std::string_view, Repeats);
    int64_t WholeNumber() const;

    std::string m_name;
    std::string m_text;
    double m_number = 0;
    bool m_hasValue = false;
    std::list<PrefNode> m_children;
};

// Appends a child, which is then `parent.Last()`.
PrefResult addPrefChild(PrefNode& parent, std::string_view name,
                        Repeats repeats = Repeats::kRefused);
// The same with a value.
PrefResult addPrefChildString(PrefNode& parent, std::string_view name, std::string_view text);
PrefResult addPrefChildBool(PrefNode& parent, std::string_view name, uint8_t value);
template <class T>
requires std::is_arithmetic_v<T> PrefResult addPrefChildNumber(
    PrefNode& parent, std::string_view name, T value, Repeats repeats = Repeats::kRefused) {
    const PrefResult result = addPrefChild(parent, name, repeats);
    if (result != PrefResult::Done) return result;
    if constexpr (std::is_same_v<T, float>)
        parent.Last().SetNumber(value);
    else
        parent.Last().SetNumber(static_cast<double>(value));
    return result;
}

// The document's root element is a public value: owners replace it before saving and walk it after
// loading.
class PrefDocument {
 public:
    PrefNode root;

    // The old file stays whole when saving fails.
    PrefResult SaveAs(const std::string& path) const;
    // With the extension ".xml" in place of one of three letters.
    PrefResult Save(const std::string& path) const;
    // `Done` also for damaged documents: the tree then holds what came before the damage.
    PrefResult LoadFile(const std::string& path);

    std::string Format() const;
    void Parse(std::string_view text);
    // Whether the document that was read last went on to the end of its root element.
    bool IsWhole() const { return m_isWhole; }

 private:
    bool m_isWhole = false;
};

// Documents that belong to a store lie beside it and are named after it: "QMApp.prf" has
// "QMApp_DFLT.xpf". Empty, and not readable or written, while the store is closed.
std::string makePreferenceFileName(const ResourceFile& store, std::string_view name);
PrefResult loadNamedPrefDocument(const ResourceFile& store, std::string_view name,
                                 PrefDocument& document);
PrefResult saveNamedPrefDocument(const ResourceFile& store, std::string_view name,
                                 const PrefDocument& document);
// Those of stores that are only copies stand in memory, until this is called.
void ForgetDocumentsOfCopies();

// "%2F" for "/" and so on, for the twelve characters that would disturb a document.
std::string escapePrefValue(std::string_view text);
std::string unescapePrefValue(std::string_view text);

}  // namespace qm
