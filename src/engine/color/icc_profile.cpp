/*
 * Turns the bytes of an ICC profile into a header and a list of elements, and back. Parse copies
 * the input once and lets each element point into that copy, while SetElement gives a new element
 * a block of its own; the shared pointers keep either alive. Serialize writes the header fields in
 * the order in which Parse reads them, so a change to one needs the same change in the other.
 * GetDescription decodes one element on demand, from either of two text formats.
 */
#include "engine/color/icc_profile.h"

#include <algorithm>
#include <bit>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

constexpr size_t kHeaderSize = 128;
// Signature, offset and size, 4 bytes each.
constexpr size_t kTagSize = 12;
constexpr uint32_t kMostElements = 100;  // real profiles have 20; the library takes no more either
constexpr uint32_t kProfileMark = IccSignature("acsp");

// Text in 16-bit units, as newer profiles keep it.
std::string ConvertUtf16(std::span<const uint8_t> bytes) {
    FieldReader reader(bytes, std::endian::big);
    std::string text;
    // A single byte left over at the end is ignored.
    while (reader.Left() >= 2) {
        uint32_t code = reader.Read<uint16_t>();
        // A code above 0xFFFF comes as two units that carry 10 bits each. 0xD83D and 0xDE00 give
        // 0x10000 + (0x3D << 10) + 0x200 = 0x1F600.
        if (code >= 0xD800 && code < 0xDC00 && reader.Left() >= 2) {
            const uint32_t second = reader.Read<uint16_t>();
            code = 0x10000 + ((code - 0xD800) << 10) + (second & 0x3FF);
        }
        if (code == 0) break;
        if (code < 0x80) {
            text += static_cast<char>(code);
            continue;
        }
        // The number of bytes that follow the first in UTF-8, each with 6 bits of the code. 0x20AC
        // has two of them and becomes E2 82 AC.
        const int rest = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
        constexpr int kFirstByte[] = {0, 0xC0, 0xE0, 0xF0};
        text += static_cast<char>(kFirstByte[rest] | code >> 6 * rest);
        for (int i = rest - 1; i >= 0; --i) {
            text += static_cast<char>(0x80 | (code >> 6 * i & 0x3F));
        }
    }
    return text;
}

}  // namespace

std::shared_ptr<const IccProfile> IccProfile::Parse(std::span<const uint8_t> bytes) {
    FieldReader reader(bytes, std::endian::big);
    auto profile = std::make_shared<IccProfile>();
    IccHeader& header = profile->header;
    reader.Skip(4);  // the size; files have been seen with a wrong one
    header.preferredCmm = reader.Read<uint32_t>();
    header.version = reader.Read<uint32_t>();
    header.deviceClass = reader.Read<uint32_t>();
    header.colorSpace = reader.Read<uint32_t>();
    header.connectionSpace = reader.Read<uint32_t>();
    for (uint16_t& field : header.date) field = reader.Read<uint16_t>();
    if (reader.Read<uint32_t>() != kProfileMark) return nullptr;
    header.platform = reader.Read<uint32_t>();
    header.flags = reader.Read<uint32_t>();
    header.manufacturer = reader.Read<uint32_t>();
    header.model = reader.Read<uint32_t>();
    for (uint32_t& field : header.attributes) field = reader.Read<uint32_t>();
    header.renderingIntent = reader.Read<uint32_t>();
    for (int32_t& field : header.illuminant) field = reader.Read<int32_t>();
    header.creator = reader.Read<uint32_t>();

    // The fields above end at byte 84. The 44 bytes from there to the end of the header aren't
    // kept, and Serialize writes zeros for them.
    reader.Seek(kHeaderSize);
    const uint32_t count = reader.Read<uint32_t>();
    if (reader.Failed() || count > kMostElements) return nullptr;
    // The profile owns this copy, so the caller may drop its bytes after the call.
    const auto block = std::make_shared<const std::vector<uint8_t>>(bytes.begin(), bytes.end());
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t signature = reader.Read<uint32_t>();
        const uint32_t offset = reader.Read<uint32_t>();
        const uint32_t size = reader.Read<uint32_t>();
        // Not tested as offset + size, because that sum can wrap in 32 bits: 16 + 0xFFFFFFF8 gives
        // 8. The first test keeps the subtraction in the second from going below zero.
        if (offset > bytes.size() || size > bytes.size() - offset) return nullptr;
        profile->SetElement({signature, std::span(*block).subspan(offset, size), block});
    }
    // Catches a table of elements that the end of the bytes cuts off.
    return reader.Failed() ? nullptr : profile;
}

// The span points into the block of the element, so it ends with the profile or when SetElement
// replaces that element. Adding others doesn't move the bytes.
std::span<const uint8_t> IccProfile::GetElement(uint32_t signature) const {
    const auto element = std::ranges::find(m_elements, signature, &Element::signature);
    return element != m_elements.end() ? element->bytes : std::span<const uint8_t>();
}

void IccProfile::SetElement(uint32_t signature, std::vector<uint8_t> bytes) {
    const auto block = std::make_shared<const std::vector<uint8_t>>(std::move(bytes));
    SetElement({signature, *block, block});
}

void IccProfile::SetElement(Element element) {
    // A signature occurs at most once in the list. A new element takes the place of the old one,
    // so the order that Serialize writes stays the same; if a file has a signature twice, the
    // later entry wins.
    const auto old = std::ranges::find(m_elements, element.signature, &Element::signature);
    if (old != m_elements.end()) {
        *old = std::move(element);
    } else {
        m_elements.push_back(std::move(element));
    }
}

std::string IccProfile::GetDescription() const {
    const std::span<const uint8_t> element = GetElement(IccSignature("desc"));
    FieldReader reader(element, std::endian::big);
    const uint32_t type = reader.Read<uint32_t>();
    reader.Skip(4);
    const uint32_t count = reader.Read<uint32_t>();
    if (type == IccSignature("desc")) {
        // The stored count may be larger than the element, hence the limit. The text ends at its
        // first zero, so the closing one isn't returned.
        const auto text = reader.ReadBytes(std::min<size_t>(count, reader.Left()));
        return {text.begin(), std::ranges::find(text, 0)};
    }
    if (type == IccSignature("mluc") && count > 0) {
        reader.Skip(8);  // size of the records, language and country of the first
        const uint32_t length = reader.Read<uint32_t>();
        // The offset counts from the start of the element, which is also where this reader starts,
        // so nothing is added to it. The length stands before it in the record and must be read
        // first.
        reader.Seek(reader.Read<uint32_t>());
        return ConvertUtf16(reader.ReadBytes(std::min<size_t>(length, reader.Left())));
    }
    return {};
}

std::vector<uint8_t> IccProfile::Serialize() const {
    constexpr auto kBig = std::endian::big;
    std::vector<uint8_t> bytes;
    AppendField(bytes, uint32_t{0}, kBig);  // the size, set at the end
    AppendField(bytes, header.preferredCmm, kBig);
    AppendField(bytes, header.version, kBig);
    AppendField(bytes, header.deviceClass, kBig);
    AppendField(bytes, header.colorSpace, kBig);
    AppendField(bytes, header.connectionSpace, kBig);
    for (const uint16_t field : header.date) AppendField(bytes, field, kBig);
    AppendField(bytes, kProfileMark, kBig);
    AppendField(bytes, header.platform, kBig);
    AppendField(bytes, header.flags, kBig);
    AppendField(bytes, header.manufacturer, kBig);
    AppendField(bytes, header.model, kBig);
    for (const uint32_t field : header.attributes) AppendField(bytes, field, kBig);
    AppendField(bytes, header.renderingIntent, kBig);
    for (const int32_t field : header.illuminant) AppendField(bytes, field, kBig);
    AppendField(bytes, header.creator, kBig);
    bytes.resize(kHeaderSize);

    AppendField(bytes, static_cast<uint32_t>(m_elements.size()), kBig);
    // Room for the whole table is made before any data is appended, so the end of the bytes is the
    // true offset of the next element. With two elements the table runs from 132 to 156 and the
    // first data starts at 156.
    size_t tag = bytes.size();
    bytes.resize(tag + m_elements.size() * kTagSize);
    for (const Element& element : m_elements) {
        WriteField(std::span(bytes), tag, element.signature, kBig);
        // Must come before AppendBytes, while the end is still the start of this element. The span
        // is made anew for each write because appending can move the vector.
        WriteField(std::span(bytes), tag + 4, static_cast<uint32_t>(bytes.size()), kBig);
        WriteField(std::span(bytes), tag + 8, static_cast<uint32_t>(element.bytes.size()), kBig);
        tag += kTagSize;
        AppendBytes(bytes, element.bytes);
        // Fills up to a multiple of 4, which the size in the table leaves out: 5 bytes at 156 end
        // at 161, and the next element starts at 164.
        bytes.resize((bytes.size() + 3) / 4 * 4);
    }
    WriteField(std::span(bytes), 0, static_cast<uint32_t>(bytes.size()), kBig);
    return bytes;
}

void ReplaceCameraClass(std::span<uint8_t> profile) {
    // The size, the preferred CMM and the version come first, 4 bytes each.
    constexpr size_t kClassOffset = 12;
    if (ReadField<uint32_t>(profile, kClassOffset, std::endian::big) == kCameraClass)
        WriteField(profile, kClassOffset, kInputClass, std::endian::big);
}

}  // namespace qm
