#include "engine/support/settings_report.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <string_view>
#include <vector>

#include "engine/base/files/atomic_file.h"
#include "engine/base/text/number_text.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/embed_profile.h"
#include "engine/color/profile_folders.h"
#include "engine/color/proof_profile.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/settings_sets.h"
#include "engine/session/densitometer.h"
#include "engine/session/host_identity.h"
#include "engine/session/option_sets.h"
#include "engine/settings/auto_contrast.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/session_job.h"
#include "engine/tone/auto_levels.h"
#include "engine/tone/color_balance.h"
#include "engine/tone/gradation_tables.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr std::string_view kLineEnd = "\r\n";
constexpr size_t kLabelWidth = 30, kValueWidth = 8;
constexpr int kSectionIndent = 4;
constexpr int kYes = 1510, kNo = 1511;  // texts

bool BeginsCharacter(char byte) { return (byte & 0xC0) != 0x80; }
size_t CountCharacters(std::string_view text) {
    return static_cast<size_t>(std::ranges::count_if(text, BeginsCharacter));
}

// With blanks in front, as long as that takes.
std::string AlignRight(std::string_view text, size_t width) {
    const size_t length = CountCharacters(text);
    return std::string(width > length ? width - length : 0, ' ') + std::string(text);
}

std::string CutLabel(std::string_view text) {
    size_t characters = 0, bytes = 0;
    while (bytes < text.size() && (characters < kLabelWidth || !BeginsCharacter(text[bytes]))) {
        if (BeginsCharacter(text[bytes++])) ++characters;
    }
    return std::string(text.substr(0, bytes));
}

std::string Number(int64_t value, size_t width = kValueWidth) {
    return AlignRight(std::to_string(value), width);
}
std::string Decimal(double value, int decimals = 2) {
    return AlignRight(FormatDecimal(value, decimals), kValueWidth);
}
std::string Percent(int64_t value) { return Number(value, kValueWidth - 1) + "%"; }
std::string Text(std::string_view text) { return AlignRight(text, kValueWidth); }
std::string YesNo(bool isSet) { return Text(LoadString(isSet ? kYes : kNo)); }
std::string NameOr(std::string_view name) { return Text(name.empty() ? "---" : name); }

// One of several texts, by the value that stands for it.
struct Choice {
    int value;
    int textId;
};
std::string Chosen(int value, std::span<const Choice> choices) {
    const auto found = std::ranges::find(choices, value, &Choice::value);
    return Text(found == choices.end() ? "???" : LoadString(found->textId));
}
std::string Chosen(int value, std::initializer_list<Choice> choices) {
    return Chosen(value, std::span(choices.begin(), choices.size()));
}

class Section {
 public:
    Section(std::string& report, int indent)
        : m_report(report), m_indent(std::max(indent, 0) + kSectionIndent, ' ') {}

    void EmptyLine() { Add("", ""); }
    void Heading(const std::string& text) {
        Add(text, "");
        Add(std::string(CountCharacters(text), '-'), "");
    }
    void Line(int labelId, std::string_view value) {
        Add(AlignRight(CutLabel(LoadString(labelId)), kLabelWidth), ": " + std::string(value));
    }
    // A line of its own kind, which continues the values of the one before.
    void Continue(std::string_view values) {
        Add(std::string(kLabelWidth + kSectionIndent + 1, ' '), values);
    }
    void TextLine(std::string_view label, std::string_view value) {
        Add(AlignRight(label, kLabelWidth), ": " + std::string(value));
    }
    void Label(int labelId) { Add(AlignRight(CutLabel(LoadString(labelId)), kLabelWidth), ":"); }
    void SubHeading(int labelId) {
        Label(labelId);
        const size_t length = CountCharacters(CutLabel(LoadString(labelId)));
        Add(AlignRight(std::string(length, '-'), kLabelWidth), "");
    }

 private:
    void Add(std::string_view first, std::string_view second) {
        m_report.append(m_indent).append(first).append(second).append(kLineEnd);
    }

    std::string& m_report;
    std::string m_indent;
};

// --- Options --------------------------------------------------------------------------------

void WriteGeneral(Section& section, const GeneralSettings& s) {
    section.SubHeading(2701);
    section.Line(2702, Chosen(s.generalColourModelRGB, {{0, 827}, {1, 826}}));
    section.Line(2703,
                 Chosen(s.generalMeasureUnits, {{0, 800}, {1, 801}, {2, 656}, {3, 657}, {4, 658}}));
    section.Line(2704, Chosen(s.generalDensioRadius, {{0, 807}, {1, 808}, {2, 809}}));
    const auto nameOf = [](FourCharCode type, int32_t id) {
        return NameOr(GetResourceName(gPreferenceFile, type, id).value_or(""));
    };
    section.Line(2705, nameOf(kSettingsSetType, s.internalDefaultSettingRsrcId));
    section.Line(2762, nameOf(kOptionSetType, s.internalSaveOptRsrcId));
    section.Line(2706, Chosen(s.generalInterpolation, {{0, 836}, {1, 837}}));
    section.Line(2769, Number(s.generalLargePrescan, kValueWidth - 1) + "x");
    section.Line(2773, Chosen(s.generalPreviewLight, {{1, 565}, {2, 566}, {3, 567}}));
    section.Line(2708, Text(LoadText(s.generalScratchDisk)));
    section.Line(2709, Decimal(MakeSessionToneContext(CurrentFrame()).gamma));
    section.Line(2710, YesNo(s.generalGammaForHDR));
    section.Line(2711, Decimal(s.generalGamma48Bit));
    section.Line(2712, Decimal(s.generalQFactor, 1));
    section.Line(2767, YesNo(s.generalReopenQM));
    section.Line(2763, YesNo(s.generalOpenKWTStart));
    if (IsOwnHostApplication()) section.Line(2768, YesNo(s.generalLaunchViewer));
    section.Line(2714, YesNo(!s.generalNoRealtime));
    section.EmptyLine();
}

void WriteAuto(Section& section, const GeneralSettings& s) {
    const AutoLevelsInput usual;
    // In the numbers of the dialog for these factors.
    const auto factor = [](float session, float stored) {
        return Number(std::lround(session * 10 + stored));
    };
    section.SubHeading(2715);
    section.Line(2716, Number(s.autoThresholdWhite));
    section.Line(2718, YesNo(s.autoUseLevelThrWhite));
    section.Line(2717, Number(s.autoThresholdBlack));
    section.Line(2719, YesNo(s.autoUseLevelThrBlack));
    section.Line(2720, Percent(s.autoLight));
    section.Line(2721, Percent(100 - s.autoShadow));
    section.Line(2722, Percent(s.autoColourCaseRemove));
    section.Line(2723, factor(usual.lightBaseFactor, s.autoMiddleFactorLight));
    section.Line(2724, factor(usual.shadowBaseFactor, s.autoMiddleFactorShadow));
    section.Line(2770, YesNo(s.autoAdjustOnOpen));
    section.Line(2725, YesNo(GetAutoContrastForOriginal()));
    section.Line(2726, YesNo(s.autoWithADF));
    section.Line(2778, YesNo(s.autoFrameWithADF));
    section.Line(2727, Percent(s.autoMidKepFixedVal));
    section.Line(2728, YesNo(s.autoMidKepFixedUse));
    section.EmptyLine();
}

std::string NameOfProfile(std::span<const char> path, const ProfileFilter& filter) {
    const auto profiles = ListProfilesInColorDirectory(filter);
    const auto found = std::ranges::find(profiles, LoadText(path), &InstalledProfile::path);
    return NameOr(found == profiles.end() ? "" : found->name);
}

void WriteColors(Section& section, const GeneralSettings& s) {
    const EmbedProfileContext context = MakeEmbedProfileContext(CurrentFrame());
    const ProfileFilter scanner{kInputClass, kRgbSpace};
    section.SubHeading(2729);
    section.Label(2730);
    section.Line(2731, Chosen(s.cmsInputToInternal, {{kPlainInput, 812},
                                                     {kProfileInput, 813},
                                                     {kCalibratedInput, 825},
                                                     {kEmbeddedInput, 835}}));
    section.Line(2732, Chosen(s.cmsInternalToMonitor, {{0, 830}, {1, 831}, {2, 832}}));
    section.Line(
        2733,
        Chosen(s.cmsInternalToOutput,
               {{kRgbOutput, 814}, {kProfileOutput, 815}, {kLabOutput, 817}, {kProofOutput, 818}}));
    section.Label(2734);
    section.Line(2735, NameOfProfile(s.cmsProfileScanR, scanner));
    section.Line(2736, NameOfProfile(s.cmsProfileScanT, scanner));
    section.Line(2737, NameOfProfile(s.cmsProfileInternal, {kDisplayClass, kRgbSpace}));
    section.Line(2738, NameOfProfile(s.cmsProfilePrinter, {kOutputClass, std::nullopt}));
    section.Line(2739, Chosen(s.cmsRenderingIntent, {{0, 838}, {1, 839}, {2, 840}, {3, 841}}));
    section.Label(2742);
    section.Line(2741, NameOr(context.embedded.GetDescription()));
    section.Line(2742, YesNo(s.cmsEmbedProfile));
    section.Line(2743, NameOr(AssignEmbedProfile(s, context).GetDescription()));
    section.Line(2744, Text(LoadText(s.cmsIndividualProfile)));
    const auto proof = GetProfileDisplayName(LoadText(s.cmsPlugPlayCMYK));
    section.Line(2745, Text(proof ? proof->name : "???"));
    section.EmptyLine();
}

void WriteSpecial(Section& section, const GeneralSettings& s) {
    constexpr int kNoDither = 806;  // the text for files, which bring no patterns of a device
    section.SubHeading(2747);
    section.Line(2748, Text(LoadString(kNoDither)));
    section.Line(2749, LoadString(802 + std::min<int>(s.specialColourFilter, 3)));
    section.Line(2758, "R:" + std::to_string(s.specialLampLighnessRed) +
                           " G:" + std::to_string(s.specialLampLighnessGreen) +
                           " B:" + std::to_string(s.specialLampLighnessBlue) +
                           " M:" + std::to_string(s.specialLampLighnessMain));
    section.Line(2766, YesNo(s.specialPrescanMonochrome));
    section.Line(2756, YesNo(s.specialFastPrescan));
    section.Line(2757, YesNo(s.specialFastScan));
    section.Line(2761, YesNo(s.specialSuperfineScan));
    section.Line(2777, YesNo(s.specialUseHiReQQ));
    section.Line(2752, YesNo(s.specialLimitGammaslope));
    section.Line(2753, YesNo(s.specialFastADFScan));
    section.Line(2754, YesNo(s.specialAutoOnADF));
    section.EmptyLine();
    constexpr int kModes[2][2] = {{1, 2}, {41, 42}};  // texts: to the host or to files, one or all
    section.Line(2759, Text(LoadString(kModes[s.saveFileToFile != 0][s.saveFileBatch != 0])));
}

// --- Frames ---------------------------------------------------------------------------------

int FindOutputColors(const FrameSettings& frame) {
    constexpr int kLineArt = 16100, kGrey = 16101, kRgb = 16102, kInks = 16103, kLab = 16104;
    if (frame.imageKind != kColorImageKind) return frame.bitsPerChannel == 1 ? kLineArt : kGrey;
    if (gGeneralSettings.cmsInternalToOutput == kLabOutput) return kLab;
    return HasInkOutput(gGeneralSettings) ? kInks : kRgb;
}

void WriteSize(Section& section, const FrameSettings& frame) {
    const DoubleRect& place = frame.frameRect;
    section.Line(1521, Number(frame.version));
    section.Line(1522, Number(frame.outputResolution));
    section.Line(1523, Decimal(frame.qFactor));
    section.Line(1524, Number(frame.inputResolution));
    section.Line(1525, Decimal(place.x));
    section.Line(1526, Decimal(place.y));
    section.Line(1527, Decimal(place.width));
    section.Line(1528, Decimal(place.height));
    section.Line(1529, Decimal(frame.scaleX));
    section.Line(1530, Decimal(frame.scaleY));
    section.Line(1527, Decimal(frame.scaleX * place.width / 100));
    section.Line(1528, Decimal(frame.scaleY * place.height / 100));
    section.Line(1531, Number(frame.bitsPerChannel));
    section.Line(1533, LoadText(frame.maskName));
    section.Line(1534, frame.hasOwnName ? LoadText(frame.outputName) : "");
    section.Line(1535, Text(LoadString(FindOutputColors(frame))));
}

void WriteSharpening(Section& section, const FrameSettings& frame) {
    constexpr int kSharpenModes[] = {1, 3, 4, 5, 6, 9, 10, 11, 12}, kDescreenModes[] = {2, 3};
    constexpr std::string_view kMatrices[] = {"3x3", "5x5", "7x7"};
    const auto isOneOf = [&](std::span<const int> modes) {
        return std::ranges::find(modes, frame.sharpenMode) != modes.end();
    };
    if (isOneOf(kSharpenModes)) {
        section.Line(1536, Number(frame.usmIntensity));
        section.Line(1537, Number(frame.usmThreshold));
        section.Line(1567, Number(frame.usmOversharpen));
        section.Line(1538, Number(frame.usmSharpenUpTo));
        section.Line(1539, Number(frame.usmLightContour));
        section.Line(1540, Number(frame.usmDarkContour));
        section.Line(1541, Text(kMatrices[std::min<int>(frame.usmMatrix, 2)]));
        section.Line(1542, YesNo(frame.usmShadowsSoft));
    } else {
        section.Line(1543, YesNo(false));
    }
    std::string descreening = YesNo(isOneOf(kDescreenModes));
    if (isOneOf(kDescreenModes)) {
        constexpr int kRuling = 1545;
        descreening +=
            " (" + LoadString(kRuling) + ": " + std::to_string(frame.screenFrequency) + ")";
    }
    section.Line(1544, descreening);
}

void WriteTurning(Section& section, const FrameSettings& frame) {
    section.Line(1546, YesNo(frame.mirrorH));
    section.Line(1547, YesNo(frame.mirrorV));
    section.Line(1548,
                 YesNo(frame.rotation) + " (" + std::to_string((frame.rotation & 3) * 90) + "°)");
    section.Line(1549, YesNo(frame.invert));
    section.Line(1550, YesNo(frame.lockPixelDimension));
}

void WriteSelectiveColors(Section& section, const FrameSettings& frame) {
    constexpr int kLabel = 1551;
    constexpr size_t kRows = 6;
    const std::span<const int16_t> table =
        frame.selectiveKind == kSixColors      ? std::span<const int16_t>(frame.sixColorTable)
        : frame.selectiveKind == kTwelveColors ? std::span<const int16_t>(frame.twelveColorTable)
                                               : std::span<const int16_t>();
    if (frame.selectiveKind == kNoSelectiveColors) section.Line(kLabel, Text("---"));
    for (size_t row = 0; row < kRows && !table.empty(); ++row) {
        std::string values;
        for (size_t i = row; i < table.size(); i += kRows) values += " " + Number(table[i], 4);
        if (row == 0) {
            section.Line(kLabel, "   " + values);
        } else {
            section.Continue(values);
        }
    }
}

// Values of channels stand side by side, colours first.
constexpr size_t kColumns[] = {kRedTone, kGreenTone, kBlueTone, kMasterTone};

template <class Value>
std::string Columns(const FrameSettings& frame, const Value& value) {
    std::string line;
    for (const size_t channel : kColumns) line += value(frame.toneBlocks[channel], channel);
    return line;
}

std::string Pair(int first, int second) { return Number(first, 4) + "/" + Number(second, 3); }

std::string ColumnNames(const FrameSettings& frame) {
    constexpr int kNames[] = {3016, 3000, 3001, 3002};  // texts, from the master on
    return Columns(frame, [&](auto&, size_t channel) { return Text(LoadString(kNames[channel])); });
}

// The seven points of each channel, as levels and in percent.
template <class Output>
void WritePoints(Section& section, const FrameSettings& frame, const Output& output) {
    constexpr int kPercents[] = {0, 12, 25, 50, 75, 87, 100};
    for (size_t point = 0; point < std::size(kPercents); ++point) {
        const auto pairs = [&](auto shown) {
            return Columns(frame, [&](const ToneChannelBlock& block, size_t channel) {
                return Pair(shown(int16_t(block.inputs[point])), shown(output(channel, point)));
            });
        };
        section.TextLine(std::to_string(kPercents[point]) + " % (X/Y)",
                         pairs([](int value) { return value; }) + "  (" +
                             pairs([](int value) { return value * 100 / 255; }) + "  )");
    }
}

void WriteToneReport(Section& section, const FrameSettings& frame) {
    using Block = ToneChannelBlock;
    section.Line(1552, Number(frame.toneBlocks[kMasterTone].curveVersion));
    section.Line(1553, ColumnNames(frame));
    WritePoints(section, frame, [&](size_t channel, size_t point) {
        return int16_t(frame.toneBlocks[channel].outputs[point]);
    });
    const auto pairs = [&](int label, int16_t Block::*first, int16_t Block::*second) {
        section.Line(label, Columns(frame, [&](const Block& block, size_t) {
                         return Pair(block.*first, block.*second);
                     }));
    };
    pairs(1554, &Block::compressionShadow, &Block::compressionHighlight);
    pairs(1555, &Block::highlightPoint, &Block::shadowPoint);
    pairs(1556, &Block::minimumOutput, &Block::maximumOutput);
    const auto values = [&](int label, int16_t Block::*value) {
        section.Line(label, Columns(frame, [&](const Block& block, size_t) {
                         return Number(block.*value);
                     }));
    };
    values(1557, &Block::shadowContrast);
    values(1558, &Block::middle);
    values(1559, &Block::highlightContrast);
    values(1560, &Block::contrast);
    values(1561, &Block::brightness);
    section.Line(1562, Columns(frame, [](const Block& block, size_t) {
                     return YesNo(block.logarithmicMiddle);
                 }));

    std::array<std::vector<uint8_t>, 4> tables;
    const ToneContext context = MakeSessionToneContext(frame);
    for (size_t channel = 0; channel < tables.size(); ++channel) {
        tables[channel] = BuildChannelGradationTable(frame, static_cast<int>(channel), context);
    }
    for (size_t i = 0; i < frame.toneBlocks[0].greyBalance.size(); ++i) {
        section.Line(1563, Columns(frame, [&](const Block& block, size_t) {
                         return Number(block.greyBalance[i].source);
                     }));
        section.Line(1564, Columns(frame, [&](const Block& block, size_t channel) {
                         const int place =
                             std::clamp<int>(block.greyBalance[i].destination, 0, 255);
                         return Number(tables[channel][place]);
                     }));
    }
}

// The curves as they are without the colour balance.
void WriteGlobalCorrectionReport(Section& section, FrameSettings frame) {
    section.Line(1565, " ");
    section.Line(1566, ColumnNames(frame));
    BeginColorBalance(frame);
    ResetColorBalance(frame);
    WritePoints(section, frame, [&](size_t channel, size_t point) {
        return int16_t(frame.toneBlocks[channel].outputs[point]);
    });
}

}  // namespace

void WriteOptionsReport(std::string& report, int indent) {
    constexpr int kHeading = 2700;
    Section section(report, indent);
    section.EmptyLine();
    section.Heading(LoadString(kHeading));
    section.EmptyLine();
    WriteGeneral(section, gGeneralSettings);
    WriteAuto(section, gGeneralSettings);
    WriteColors(section, gGeneralSettings);
    WriteSpecial(section, gGeneralSettings);
}

void WriteSettingsReport(std::string& report, const FrameSettings& frame, int number, int indent) {
    constexpr int kHeading = 1520;
    Section section(report, indent);
    report += kLineEnd;
    section.Heading(LoadString(kHeading) + " (" + std::to_string(number) + ")");
    WriteSize(section, frame);
    WriteSharpening(section, frame);
    WriteTurning(section, frame);
    WriteSelectiveColors(section, frame);
    WriteToneReport(section, frame);
    WriteGlobalCorrectionReport(section, frame);
}

bool WriteSettingsReportFile(const std::string& path) {
    std::string report;
    WriteOptionsReport(report, 0);
    int number = 0;
    for (const FrameSettings& frame : gFrameList) WriteSettingsReport(report, frame, ++number, 0);
    return SaveFileAtomically(path, report);
}

}  // namespace qm
