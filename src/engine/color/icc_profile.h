// `IccProfile` is an ICC profile in memory: its header and its elements as raw bytes. Everything
// that inspects or writes profiles works on it; colour conversions are made by `IcmTransform`.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace qm {

// A signature of four characters as the number that stands for it in a profile.
constexpr uint32_t IccSignature(const char (&text)[5]) {
    return uint32_t{uint8_t(text[0])} << 24 | uint32_t{uint8_t(text[1])} << 16 |
           uint32_t{uint8_t(text[2])} << 8 | uint32_t{uint8_t(text[3])};
}

constexpr uint32_t kInputClass = IccSignature("scnr");
constexpr uint32_t kCameraClass = IccSignature("nkpf");  // input profiles of one maker's cameras
constexpr uint32_t kDisplayClass = IccSignature("mntr");
constexpr uint32_t kOutputClass = IccSignature("prtr");
constexpr uint32_t kColorSpaceClass = IccSignature("spac");
constexpr uint32_t kRgbSpace = IccSignature("RGB ");
constexpr uint32_t kCmykSpace = IccSignature("CMYK");
constexpr uint32_t kGreySpace = IccSignature("GRAY");
constexpr uint32_t kLabSpace = IccSignature("Lab ");
constexpr uint32_t kXyzSpace = IccSignature("XYZ ");

struct IccHeader {
    uint32_t preferredCmm = 0;
    uint32_t version = 0x02100000;
    uint32_t deviceClass = 0;
    uint32_t colorSpace = 0;
    uint32_t connectionSpace = 0;
    std::array<uint16_t, 6> date{};  // year, month, day, hours, minutes, seconds
    uint32_t platform = 0;
    uint32_t flags = 0;
    uint32_t manufacturer = 0;
    uint32_t model = 0;
    std::array<uint32_t, 2> attributes{};
    uint32_t renderingIntent = 0;
    std::array<int32_t, 3> illuminant{63188, 65536, 54059};  // X, Y, Z of D50 in 16.16
    uint32_t creator = 0;
};

class IccProfile {
 public:
    // Null when the bytes aren't a profile: no signature, or elements that lie outside.
    static std::shared_ptr<const IccProfile> Parse(std::span<const uint8_t> bytes);

    IccHeader header;

    // The bytes of an element, empty when the profile doesn't have it.
    std::span<const uint8_t> GetElement(uint32_t signature) const;
    void SetElement(uint32_t signature, std::vector<uint8_t> bytes);

    // The text of the description, without its translations; empty when there is none.
    std::string GetDescription() const;

    std::vector<uint8_t> Serialize() const;

 private:
    struct Element {
        uint32_t signature;
        std::span<const uint8_t> bytes;  // in `block`
        // Elements of a file share one block: they may lie over each other there.
        std::shared_ptr<const std::vector<uint8_t>> block;
    };
    void SetElement(Element element);

    std::vector<Element> m_elements;
};

// Makes an ordinary input profile of a camera profile: other programs know only those. The bytes
// are those of a whole profile.
void ReplaceCameraClass(std::span<uint8_t> profile);

}  // namespace qm
