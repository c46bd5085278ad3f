/*
 * Checks how GeneralSettings are turned into a tree of named text elements and back. The tests
 * write settings into a PrefDocument, format it as text, parse that text into another document and
 * read it into fresh settings, so that a loss in either direction shows as a difference. Handmade
 * texts then show what the reader does with unknown, misplaced, empty or overlong input. The last
 * test needs no document: it runs the range repair over the default settings.
 */
#include "engine/settings/preferences_document.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <vector>

namespace qm {
namespace {

// The creation time is cut out because two documents written one after the other may differ in it;
// the line break stays. Without that comment in the text, find gives npos and erase throws
// std::out_of_range, so the test can't pass by accident.
std::string WithoutTime(const PrefDocument& document) {
    std::string text = document.Format();
    const size_t line = text.find("<!-- File created");
    return text.erase(line, text.find('\n', line) - line);
}

// The first element of that name anywhere in the tree.
const PrefNode* FindBelow(const PrefNode& node, std::string_view name) {
    // Direct children win over deeper ones; after them each branch is searched to its end. The
    // result points into the tree and lasts no longer than the tree does.
    if (const PrefNode* child = node.Find(name)) return child;
    for (const PrefNode& child : node.Children()) {
        if (const PrefNode* found = FindBelow(child, name)) return found;
    }
    return nullptr;
}

TEST(PreferencesDocument, WritesKeysInTheirForms) {
    GeneralSettings settings;
    settings.autoAutoFrameInset = 10;
    settings.specialTovekGainCali[0] = 'g';
    // Written as an unsigned 32-bit number, so -1 has to come out as 4294967295.00.
    settings.internalFrameColor = -1;
    // Written as a signed 16-bit number: 65534 - 65536 = -2.
    settings.autoShadow = 65534;
    PrefDocument document;
    ASSERT_EQ(writePreferences(document, settings), PrefResult::Done);
    const std::pair<const char*, const char*> cases[] = {
        {"General_Gamma_R", "2.20"},
        {"General_Colour_Model_RGB", "TRUE"},
        {"Auto_AutoFrame_Inset", "10.00"},
        {"Auto_ColourCase_Remove", "100.00"},
        {"Auto_Shadow", "-2.00"},
        {"Special_NegAuto_Highlight", "0.00016"},
        {"Special_Max_CacheSize", "1000.00"},
        {"Internal_frameColor", "4294967295.00"},
        {"Special_Tovek_Gain_Cali", "g"},
        {"CMS_Profile_Scan_R", ""},
    };
    for (const auto& [key, text] : cases) {
        const PrefNode* node = FindBelow(document.root, key);
        ASSERT_TRUE(node) << key;
        EXPECT_EQ(node->Text(), text) << key;
    }
    const PrefNode& options = document.root.Last();
    EXPECT_EQ(options.Name(), "Prefs_Options");
    std::vector<size_t> sizes;
    for (const PrefNode& group : options.Children()) sizes.push_back(group.Children().size());
    // 24 + 26 + 32 + 9 + 11 + 11 + 18 + 38 keys, of which seven have 2, 2, 9, 6, 36, 72 and 4
    // elements.
    EXPECT_EQ(sizes, (std::vector<size_t>{24, 26, 32 + 124, 9, 11, 11, 18, 38}));
}

TEST(PreferencesDocument, ComesBackAsItWas) {
    // Every byte that a key stands for differs from its default; no text is without an end.
    GeneralSettings settings;
    settings.generalQFactor = 1.25;
    settings.internalRange[1] = 200;
    // The values run from -128 to 35 * 7 - 128 = 117, so both signs occur and int8_t is not
    // exceeded. The next loop does the same for int16_t, from -32000 to 31900.
    for (int i = 0; i < 36; ++i) settings.internalCM6Matrix[i] = static_cast<int8_t>(i * 7 - 128);
    for (int i = 0; i < 72; ++i)
        settings.internalCM12Matrix[i] = static_cast<int16_t>(i * 900 - 32000);
    settings.autoThresholdWhite = 254;
    settings.specialColourFilter = 2;
    settings.internalCMYKPreviewGMColor = 0xFEDCBA98;
    settings.specialNegAutoHighlight = 0.0002f;
    settings.saveFileFileFormat = -5;
    // Characters that mean something in markup, and a letter outside ASCII, must survive
    // formatting and parsing.
    std::strcpy(settings.cmsProfilePrinter, "/usr/share/color/a<b>&{1},\u00e4.icc");
    std::memset(settings.specialAlbumFolder, 'a', 255);

    PrefDocument first;
    PrefDocument second;
    writePreferences(first, settings);
    PrefDocument loaded;
    loaded.Parse(first.Format());
    GeneralSettings copy;
    readPreferences(loaded, copy);
    // Comparing bytes also covers fields that have no key: they agree because both objects start
    // from the defaults.
    EXPECT_EQ(std::memcmp(&copy, &settings, sizeof(copy)), 0);
    writePreferences(second, copy);
    EXPECT_EQ(WithoutTime(second), WithoutTime(first));
}

TEST(PreferencesDocument, ReadsWhatItKnowsAndKeepsTheRest) {
    const auto read = [](const std::string& text) {
        PrefDocument document;
        document.Parse(text);
        GeneralSettings settings;
        // Set beforehand so that a key that was skipped can be told from one that was read.
        settings.generalGammaT = 1.5;
        readPreferences(document, settings);
        return settings;
    };
    const auto options = [](const std::string& text) {
        return "<Preferences><Prefs_Options>" + text + "</Prefs_Options></Preferences>";
    };
    // The root has the wrong name, so even a well-formed key below it is ignored.
    EXPECT_EQ(read("<Other><Prefs_Options><Opt_General><General_Gamma_T>1</General_Gamma_T>"
                   "</Opt_General></Prefs_Options></Other>")
                  .generalGammaT,
              1.5);

    std::string matrix;
    for (int i = 0; i < 10; ++i) {
        matrix += "<Internal_Matrix>" + std::to_string(-i) + "</Internal_Matrix>";
    }
    GeneralSettings settings = read(
        options("<Opt_Internal>" + matrix +
                "</Opt_Internal><Opt_Other><General_Gamma_R>1</General_Gamma_R>"
                "</Opt_Other><Opt_General><Unknown>1</Unknown><General_Gamma_T></General_Gamma_T>"
                "<General_Scratch_Disk>" +
                std::string(300, 's') + "</General_Scratch_Disk></Opt_General>"));
    // Ten elements were given, 0 to -9. The ninth is the last that has a place; the tenth must not
    // turn up in another field.
    EXPECT_EQ(settings.internalMatrix[8], -8);
    EXPECT_EQ(settings.internalSaturation[0], 0);
    // The key stood in an unknown group, so the default stays. The empty element below likewise
    // leaves 1.5 alone.
    EXPECT_EQ(settings.generalGammaR, 2.2);
    EXPECT_EQ(settings.generalGammaT, 1.5);
    EXPECT_EQ(std::strlen(settings.generalScratchDisk), 255u);
}

// Nobody should find other values at the second start than at the first.
TEST(PreferencesDocument, DefaultsAreInTheirRanges) {
    GeneralSettings settings;
    settings.internalRedEyeMaskMode = 3;  // what the default, none of the modes, becomes
    const GeneralSettings before = settings;
    RepairSettingRanges(settings);
    EXPECT_EQ(std::memcmp(&settings, &before, sizeof settings), 0);
}

}  // namespace
}  // namespace qm
