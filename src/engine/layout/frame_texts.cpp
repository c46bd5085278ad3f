#include "engine/layout/frame_texts.h"

#include <algorithm>
#include <ctime>
#include <functional>
#include <optional>
#include <utility>

#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/formats/exif_text.h"

namespace qm {
namespace {

constexpr int kCurrentDate = 3164, kFileName = 3167, kFilePath = 3168;

constexpr TextField kFields[] = {
    {FieldKind::kFile, kFileName, "<%fileName>"},
    {FieldKind::kFile, kFilePath, "<%filePath>"},
    {FieldKind::kFile, kCurrentDate, "<%currDate>"},
    {FieldKind::kCamera, 8088, "<%make>"},
    {FieldKind::kCamera, 8089, "<%model>"},
    {FieldKind::kCamera, 8008, "<%resX>"},
    {FieldKind::kCamera, 8009, "<%resY>"},
    {FieldKind::kCamera, 8010, "<%resUnit>"},
    {FieldKind::kCamera, 8099, "<%softw>"},
    {FieldKind::kCamera, 8100, "<%fileChgDT>"},
    {FieldKind::kCamera, 8012, "<%artist>"},
    {FieldKind::kCamera, 8018, "<%oecf>"},
    {FieldKind::kCamera, 8034, "<%makerNote>"},
    {FieldKind::kCamera, 8039, "<%flashPixVer>"},
    {FieldKind::kCamera, 8041, "<%pixelDimX>"},
    {FieldKind::kCamera, 8042, "<%pixelDimY>"},
    {FieldKind::kCamera, 8045, "<%flashEnergy>"},
    {FieldKind::kImage, 8002, "<%width>"},
    {FieldKind::kImage, 8003, "<%height>"},
    {FieldKind::kImage, 8004, "<%bps>"},
    {FieldKind::kImage, 8005, "<%compr>"},
    {FieldKind::kImage, 8124, "<%phInt>"},
    {FieldKind::kImage, 8006, "<%descr>"},
    {FieldKind::kImage, 8007, "<%spp>"},
    {FieldKind::kImage, 8011, "<%docName>"},
    {FieldKind::kImage, 8013, "<%expTime>"},
    {FieldKind::kImage, 8014, "<%fNum>"},
    {FieldKind::kImage, 8015, "<%expProg>"},
    {FieldKind::kImage, 8016, "<%specSens>"},
    {FieldKind::kImage, 8017, "<%iso>"},
    {FieldKind::kImage, 8019, "<%exifVer>"},
    {FieldKind::kImage, 8020, "<%orgDT>"},
    {FieldKind::kImage, 8021, "<%digDT>"},
    {FieldKind::kImage, 8022, "<%compConf>"},
    {FieldKind::kImage, 8023, "<%comprBpp>"},
    {FieldKind::kImage, 8024, "<%shutterSpeed>"},
    {FieldKind::kImage, 8025, "<%apertVal>"},
    {FieldKind::kImage, 8026, "<%brightVal>"},
    {FieldKind::kImage, 8027, "<%expBias>"},
    {FieldKind::kImage, 8028, "<%maxApert>"},
    {FieldKind::kImage, 8029, "<%subjDist>"},
    {FieldKind::kImage, 8030, "<%meterMode>"},
    {FieldKind::kImage, 8031, "<%lightSrc>"},
    {FieldKind::kImage, 8032, "<%flash>"},
    {FieldKind::kImage, 8033, "<%focalLen>"},
    {FieldKind::kImage, 8035, "<%usrCmt>"},
    {FieldKind::kImage, 8036, "<%subSecTime>"},
    {FieldKind::kImage, 8037, "<%subSecTimeOrg>"},
    {FieldKind::kImage, 8038, "<%subSecTimeDig>"},
    {FieldKind::kImage, 8040, "<%colorSpace>"},
    {FieldKind::kImage, 8043, "<%relSndFile>"},
    {FieldKind::kImage, 8044, "<%interopIfd>"},
    {FieldKind::kImage, 8046, "<%spatFreqResp>"},
    {FieldKind::kImage, 8047, "<%focPlaneResX>"},
    {FieldKind::kImage, 8048, "<%focPlaneResY>"},
    {FieldKind::kImage, 8049, "<%focPlaneResUnit>"},
    {FieldKind::kImage, 8050, "<%subjLoc>"},
    {FieldKind::kImage, 8051, "<%expInd>"},
    {FieldKind::kImage, 8052, "<%sensMeth>"},
    {FieldKind::kImage, 8053, "<%fileSrc>"},
    {FieldKind::kImage, 8054, "<%sceneType>"},
    {FieldKind::kImage, 8055, "<%cfPattern>"},
    {FieldKind::kGps, 8056, "<%gpsVer>"},
    {FieldKind::kGps, 8057, "<%gpsLatRef>"},
    {FieldKind::kGps, 8058, "<%gpsLat>"},
    {FieldKind::kGps, 8059, "<%gpsLonRef>"},
    {FieldKind::kGps, 8060, "<%gpsLon>"},
    {FieldKind::kGps, 8061, "<%gpsAltRef>"},
    {FieldKind::kGps, 8062, "<%gpsAlt>"},
    {FieldKind::kGps, 8063, "<%gpsTimeStamp>"},
    {FieldKind::kGps, 8064, "<%gpsSat>"},
    {FieldKind::kGps, 8065, "<%gpsStat>"},
    {FieldKind::kGps, 8066, "<%gpsMeasMode>"},
    {FieldKind::kGps, 8067, "<%gpsDop>"},
    {FieldKind::kGps, 8068, "<%gpsSpeedRef>"},
    {FieldKind::kGps, 8069, "<%gpsSpeed>"},
    {FieldKind::kGps, 8070, "<%gpsTrackRef>"},
    {FieldKind::kGps, 8071, "<%gpsTrack>"},
    {FieldKind::kGps, 8072, "<%gpsImgDirRef>"},
    {FieldKind::kGps, 8073, "<%gpsImgDir>"},
    {FieldKind::kGps, 8074, "<%gpsMapDat>"},
    {FieldKind::kGps, 8075, "<%gpsDstLatRef>"},
    {FieldKind::kGps, 8076, "<%gpsDstLat>"},
    {FieldKind::kGps, 8077, "<%gpsDstLonRef>"},
    {FieldKind::kGps, 8078, "<%gpsDstLon>"},
    {FieldKind::kGps, 8079, "<%gpsDstBearRef>"},
    {FieldKind::kGps, 8080, "<%gpsDstBear>"},
    {FieldKind::kGps, 8081, "<%gpsDstDistRef>"},
    {FieldKind::kGps, 8082, "<%gpsDstDist>"},
};

std::string TodayText() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    char text[16] = {};
    if (!localtime_r(&now, &local) || !std::strftime(text, sizeof(text), "%d.%m.%Y", &local))
        return {};
    return text;
}

ImageTagMap ReadTagsFromImage(const std::string& path) {
    const auto reader = path.empty() ? nullptr : OpenImageForTags(path);
    if (!reader) return {};
    std::vector<ImageTagRequest> tags = ExifTagRequests();
    reader->GetTags(tags);
    ImageTagMap map;
    for (size_t i = 0; i < tags.size(); ++i) {
        if (!tags[i].value.data.empty())
            map[ExifTagRows()[i].labelId] = FormatExifTagText(tags[i]).value;
    }
    return map;
}

// Answers for one picture. Its file is read when the first tag is asked for.
class FieldValues {
 public:
    // `path` may be an older one, whose name the text shows.
    FieldValues(const std::string& path, const std::string& file) : m_path(path), m_file(file) {}
    std::string Get(const TextField& field) {
        if (field.labelId == kCurrentDate) return TodayText();
        if (field.labelId == kFileName) return ExtractPathFileName(m_path);
        if (field.labelId == kFilePath) return m_path;
        if (!m_tags) m_tags = ReadTagsFromImage(m_file);
        const auto value = m_tags->find(field.labelId);
        return value == m_tags->end() ? std::string() : value->second;
    }

 private:
    const std::string& m_path;
    const std::string& m_file;
    std::optional<ImageTagMap> m_tags;
};

// Replaces a part of the text of several runs, which may be empty. The new text gets the format
// where the part begins.
void ReplaceInRuns(std::vector<RichRun>& runs, size_t start, size_t end, std::string_view text) {
    size_t runStart = 0;
    for (RichRun& run : runs) {
        const size_t runEnd = runStart + run.text.size();
        const size_t from = std::clamp(start, runStart, runEnd);
        const size_t to = std::clamp(end, runStart, runEnd);
        const bool isInsertedHere = start == end && from == start;
        if (from < to || isInsertedHere)
            run.text.replace(from - runStart, to - from, std::exchange(text, {}));
        runStart = runEnd;
    }
}

// The field of a token with its brackets, in capitals or not; null when there is none.
const TextField* FindTextField(std::string_view token) {
    const auto field = std::ranges::find_if(kFields, [&](const TextField& candidate) {
        return EqualsIgnoringCase(candidate.token, token);
    });
    return field == std::end(kFields) ? nullptr : field;
}

void ExpandParagraph(RichParagraph& paragraph, FieldValues& values) {
    std::string text;
    for (const RichRun& run : paragraph.runs) text += run.text;
    // From the end, so that the places before it stay.
    for (size_t end = text.rfind('>'); end != std::string::npos;) {
        const size_t start = text.rfind('<', end);
        if (start == std::string::npos) return;
        const TextField* const field = FindTextField(text.substr(start, end + 1 - start));
        if (field) ReplaceInRuns(paragraph.runs, start, end + 1, values.Get(*field));
        const size_t next = field ? start : end;
        end = next == 0 ? std::string::npos : text.rfind('>', next - 1);
    }
}

// A field of a typed text, and where its value stands in the shown one.
struct ShownField {
    std::string_view token;
    size_t start = 0;
    size_t end = 0;
};

// The first field of a text and where it stands; null when there is none.
const TextField* FindFirstField(std::string_view text, size_t& start, size_t& end) {
    for (end = text.find('>'); end != std::string_view::npos; end = text.find('>', end)) {
        start = text.rfind('<', end);
        ++end;
        const TextField* const field = start == std::string_view::npos
                                           ? nullptr
                                           : FindTextField(text.substr(start, end - start));
        if (field) return field;
    }
    return nullptr;
}

// Walks through both texts together. Nothing when they don't belong together.
std::vector<ShownField> FindShownFields(std::string_view typed, std::string_view shown,
                                        FieldValues& values) {
    std::vector<ShownField> fields;
    size_t at = 0;
    while (true) {
        size_t start = 0, end = 0;
        const TextField* const field = FindFirstField(typed, start, end);
        const std::string_view before = typed.substr(0, field ? start : typed.size());
        if (shown.substr(at, before.size()) != before) return {};
        at += before.size();
        if (!field) return at == shown.size() ? fields : std::vector<ShownField>();
        const std::string_view token = typed.substr(start, end - start);
        typed.remove_prefix(end);
        const std::string value = values.Get(*field);
        size_t valueEnd = at + value.size();
        if (shown.substr(at, value.size()) != value) {
            // It was another day, or the file has changed: up to the words that follow.
            const std::string_view next = typed.substr(0, typed.find('<'));
            if (next.empty() && !typed.empty()) return {};
            valueEnd = next.empty() ? shown.size() : shown.find(next, at);
            if (valueEnd == std::string_view::npos) return {};
        }
        fields.push_back({token, at, valueEnd});
        at = valueEnd;
    }
}

size_t CountBytes(const RichText& text) {
    size_t bytes = 0;
    for (const RichParagraph& paragraph : text.paragraphs) {
        for (const RichRun& run : paragraph.runs) bytes += run.text.size();
        ++bytes;
    }
    return bytes;
}

// The beginning of a text, with whole characters.
RichText Beginning(const RichText& text, size_t bytes) {
    RichText result;
    for (const RichParagraph& paragraph : text.paragraphs) {
        RichParagraph& copy = result.paragraphs.emplace_back();
        copy.align = paragraph.align;
        for (const RichRun& run : paragraph.runs) {
            copy.runs.push_back({CutText(run.text, bytes), run.format});
            if (bytes <= run.text.size()) return result;
            bytes -= run.text.size();
        }
        if (bytes <= 1) break;
        --bytes;
    }
    return result;
}

// Puts something else in the place of each field's value. A text that wasn't made of `typed` stays
// as it is.
RichText ReplaceValues(
    const RichText& text, std::string_view typed, FieldValues values,
    const std::function<std::string_view(std::string_view token, std::string_view value)>& other) {
    RichText result = text;
    const std::string shown = PlainText(text);
    std::vector<ShownField> fields = FindShownFields(typed, shown, values);
    // From the end, so that the places before it stay.
    size_t start = shown.size();
    for (auto paragraph = result.paragraphs.rbegin(); paragraph != result.paragraphs.rend();
         ++paragraph) {
        for (const RichRun& run : paragraph->runs) start -= run.text.size();
        for (; !fields.empty() && fields.back().start >= start; fields.pop_back()) {
            const ShownField& field = fields.back();
            const std::string_view value =
                std::string_view(shown).substr(field.start, field.end - field.start);
            ReplaceInRuns(paragraph->runs, field.start - start, field.end - start,
                          other(field.token, value));
        }
        if (start > 0) --start;  // the end of the paragraph before
    }
    return result;
}

}  // namespace

bool CutRichText(RichText& text) {
    if (WriteRtf(text).size() <= kMaxFrameText) return false;
    size_t fits = 0;
    for (size_t tooLong = CountBytes(text); tooLong - fits > 1;) {
        const size_t middle = fits + (tooLong - fits) / 2;
        (WriteRtf(Beginning(text, middle)).size() <= kMaxFrameText ? fits : tooLong) = middle;
    }
    text = Beginning(text, fits);
    return true;
}

std::span<const TextField> TextFields() { return kFields; }

RichText ExpandPlaceholders(const RichText& text, const std::string& picturePath,
                            const std::string& knownAs) {
    RichText result = text;
    FieldValues values(knownAs.empty() ? picturePath : knownAs, picturePath);
    for (RichParagraph& paragraph : result.paragraphs) ExpandParagraph(paragraph, values);
    return result;
}

RichText RestorePlaceholders(const RichText& text, std::string_view typed,
                             const std::string& picturePath, const std::string& knownAs) {
    return ReplaceValues(text, typed,
                         FieldValues(knownAs.empty() ? picturePath : knownAs, picturePath),
                         [](std::string_view token, std::string_view) { return token; });
}

RichText FollowRenamedPicture(const RichText& text, std::string_view typed,
                              const std::string& oldPath, const std::string& newPath) {
    const std::string name = ExtractPathFileName(newPath);
    return ReplaceValues(
        text, typed, FieldValues(oldPath, newPath),
        [&](std::string_view token, std::string_view value) -> std::string_view {
            const int field = FindTextField(token)->labelId;
            return field == kFileName ? name : field == kFilePath ? newPath : value;
        });
}

}  // namespace qm
