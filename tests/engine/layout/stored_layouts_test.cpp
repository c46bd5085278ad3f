/*
 * Checks that layouts survive being stored, both as records in a resource file and as an XML
 * document, and that damaged input is refused or read without harm. The round trips start from
 * MakeSampleLayout and compare with ExpectSameLayout, which allows for the rounding of the files.
 * The export tests go further: an export copies its pictures next to the document, and later
 * exports into the same folder must not lose copies that something still uses. They read the file
 * contents back, since a path alone would not show that a copy holds the wrong picture.
 */
#include <gtest/gtest.h>
#include <sys/mount.h>

#include <algorithm>
#include <random>
#include <set>

#include "engine/base/files/atomic_file.h"
#include "engine/layout/layout_document.h"
#include "engine/layout/layout_records.h"
#include "sample_layout.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// Files keep hundredths of a millimetre and of a degree.
void ExpectSameLayout(const PageLayout& layout, const PageLayout& expected) {
    ASSERT_EQ(layout.frames.size(), expected.frames.size());
    // Each rounded value is first checked against its own tolerance and then replaced by the
    // expected one. After that the plain comparisons of frames and layouts cover everything else,
    // including fields that are not listed here.
    PageLayout rounded = layout;
    for (size_t i = 0; i < layout.frames.size(); ++i) {
        LayoutFrame& frame = rounded.frames[i];
        const LayoutFrame& other = expected.frames[i];
        // Rounding to hundredths is off by at most 0.005. The picture's rectangle gets a wider
        // tolerance than the frame's.
        EXPECT_NEAR(frame.pageRectMm.x, other.pageRectMm.x, 0.006);
        EXPECT_NEAR(frame.pageRectMm.height, other.pageRectMm.height, 0.006);
        EXPECT_NEAR(frame.pictureRectMm.x, other.pictureRectMm.x, 0.02);
        EXPECT_NEAR(frame.pictureRectMm.width, other.pictureRectMm.width, 0.03);
        EXPECT_NEAR(frame.angle, other.angle, 0.006);
        frame.pageRectMm = other.pageRectMm;
        frame.pictureRectMm = other.pictureRectMm;
        frame.angle = other.angle;
        EXPECT_EQ(frame.outerText, other.outerText) << i;
        EXPECT_EQ(frame.innerText, other.innerText) << i;
        EXPECT_EQ(frame, other) << i;
    }
    EXPECT_EQ(rounded, expected);
}

TEST(StoredLayouts, ReopenAsTheyWereLeft) {
    const test::TempFolder folder;
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store.prf")));
    EXPECT_FALSE(LoadStoredLayout(store));
    PageLayout layout = test::MakeSampleLayout("/pictures/");
    // A path may be longer than its field.
    layout.frames[0].picturePath = "/" + std::string(200, 'a') + "/" + std::string(200, 'b');
    layout.frames[0].timeTaken = "2026:12:27 08:00:01";
    // Uses all 64 bits with the highest one set, so a conversion through a signed or a shorter
    // number would show.
    layout.frames[0].pixelSample = 0xFEDCBA9876543210;
    ASSERT_TRUE(StoreLayout(store, layout));
    const auto loaded = LoadStoredLayout(store);
    ASSERT_TRUE(loaded);
    ExpectSameLayout(*loaded, layout);
    // 22.34, 30, 80 and 50 have no more than two decimals, so here no rounding is accepted at all.
    EXPECT_EQ(loaded->frames[0].pageRectMm, layout.frames[0].pageRectMm);

    // Another version of the program left it open.
    const auto view = *ViewResource(store, kLayoutType, 130);
    // A copy, because the view refers to the stored bytes and AddResource replaces that record.
    // Flipping one bit of the first byte must not change what is loaded.
    std::vector record(view.begin(), view.end());
    record[0] ^= 1;
    AddResource(store, kLayoutType, 130, record, "");
    EXPECT_TRUE(LoadStoredLayout(store) == loaded);

    LayoutPrefs prefs;
    // Nothing has been saved yet, so this shows the default, which is inches when the second
    // argument is false.
    EXPECT_EQ(LoadLayoutPrefs(store, false).unit, LayoutUnit::kInch);
    prefs.size = {SizeMode::kExactSize, 18, 13, 240};
    prefs.defaultTextStyle = {.pointSize = 11, .bold = true, .faceName = "Żółw"};
    prefs.documentPath = "/layouts/wall.xml";
    // The second number does not fit into 32 bits.
    prefs.documentFile = {12'345, int64_t{1} << 60};
    prefs.isSaved = true;
    prefs.slotFitting.cropsToFill = true;
    prefs.minimumBorder = {7, 7};
    prefs.listKind = ImageListKind::kTemplates;
    ASSERT_TRUE(SaveLayoutPrefs(store, prefs));
    EXPECT_EQ(LoadLayoutPrefs(store, false), prefs);
}

TEST(StoredLayouts, DamagedRecordsAreSurvived) {
    const test::TempFolder folder;
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store.prf")));
    ASSERT_TRUE(StoreLayout(store, test::MakeSampleLayout("/pictures/")));
    const auto read = [&](int32_t id) {
        const auto view = *ViewResource(store, kLayoutType, id);
        return std::vector(view.begin(), view.end());
    };
    const auto pages = read(130), guides = read(133);
    // A fixed seed makes each run damage the same bits, so a failure can be repeated.
    std::mt19937 random(32);
    ResourceBatch batch(store);  // keeps the changes off the disk
    for (int round = 0; round < 400; ++round) {
        // Each round starts from the undamaged records, so the damage doesn't add up until nothing
        // is readable.
        auto brokenPages = pages, brokenGuides = guides;
        for (int i = 0; i < 30; ++i) {
            // The beginning of the record and of a frame hold the numbers.
            const size_t from = i % 2 ? 256 : 270 + 34968 * (random() % 4);
            brokenPages[from + random() % 1300] ^= static_cast<uint8_t>(1 << random() % 8);
            brokenGuides[random() % guides.size()] ^= static_cast<uint8_t>(1 << random() % 8);
        }
        // Cutting has to come after the flips, as they index the record at its full length.
        if (round % 8 == 0) brokenPages.resize(random() % pages.size());
        AddResource(store, kLayoutType, 130, brokenPages, "");
        AddResource(store, kLayoutType, 133, brokenGuides, "");
        // Either outcome is fine, as long as the call returns. A layout that does come back must
        // be usable: it has at least one page, and its grid can be turned into lines without
        // running away.
        if (const auto layout = LoadStoredLayout(store)) {
            EXPECT_GE(layout->pageCount, 1);
            GetGridLines(layout->grid, {5, 5, 200, 287}, 0.2);
        }
    }
}

TEST(LayoutDocument, KeepsEverything) {
    const test::TempFolder folder;
    const std::string path = folder.File("layout.xml");
    PageLayout layout = test::MakeSampleLayout("/pictures/");
    layout.frames[0].timeTaken = "2026:12:27 08:00:01";
    layout.frames[0].pixelSample = 0xFEDCBA9876543210;
    ASSERT_EQ(SaveLayoutDocument(layout, path), PrefResult::Done);
    const auto loaded = LoadLayoutDocument(path);
    ASSERT_TRUE(loaded);
    ExpectSameLayout(*loaded, layout);

    PrefDocument first, second;
    // Writing the loaded layout again must give the same text. This also finds differences that
    // the tolerances of ExpectSameLayout let pass.
    ASSERT_EQ(writePageLayoutDocument(first, layout), PrefResult::Done);
    ASSERT_EQ(writePageLayoutDocument(second, *loaded), PrefResult::Done);
    // All but the lines that say when it was written.
    const std::string text = first.Format(), again = second.Format();
    const size_t start = text.find("<PrintDialog>");
    // Both texts are compared from the same offset, so what stands before it must be equally long
    // in both. Reaching both ends means that neither text has anything extra; otherwise the
    // message shows the first 99 characters that differ.
    const auto [a, b] =
        std::mismatch(text.begin() + start, text.end(), again.begin() + start, again.end());
    EXPECT_TRUE(a == text.end() && b == again.end())
        << std::string(a, std::min(a + 99, text.end()));

    // A picture that its document only marks as turned.
    std::string turned = text;
    // Replaces the first FALSE after the first orientation's Rotate tag by three quarter turns.
    // The first picture stands at 180 degrees, so 270 more give 450, which is 90.
    turned.replace(
        turned.find("FALSE", turned.find("<Rotate>", turned.find("<Picture_Orientation>"))), 5,
        "3.00");
    second.Parse(turned);
    EXPECT_EQ(readPageLayoutDocument(second, "/")->frames[0].angle,
              NormalizeAngle(layout.frames[0].angle + 270));
}

TEST(LayoutDocument, RefusesWhatIsNoWholeLayout) {
    PrefDocument document;
    ASSERT_EQ(writePageLayoutDocument(document, test::MakeSampleLayout("/pictures/")),
              PrefResult::Done);
    const std::string text = document.Format();
    const auto read = [&](const std::string& content) {
        // The same document object is parsed over and over, so nothing of an earlier content may
        // remain in it; the empty text right after the whole one shows that.
        document.Parse(content);
        return readPageLayoutDocument(document, "/").has_value();
    };
    EXPECT_TRUE(read(text));
    EXPECT_FALSE(read(""));
    EXPECT_FALSE(read("<Template>\n</Template>"));
    // A text cut off anywhere before the closing tag must be refused as a whole. A layout that
    // lacks its last frames would otherwise look complete.
    for (size_t length = 0; length < text.rfind("</PrintDialog>"); length += 97)
        EXPECT_FALSE(read(text.substr(0, length))) << length;
    std::mt19937 random(2104);
    for (int round = 0; round < 500; ++round) {
        std::string broken = text;
        // Flips one of the lower seven bits of up to 20 bytes. The result is not checked, since
        // some damage leaves a readable layout; the call just has to come back.
        for (int i = 0; i < 20; ++i)
            broken[random() % broken.size()] ^= static_cast<char>(1 << random() % 7);
        read(broken);
    }

    PageLayout full;
    // More guides than a document takes. Writing has to report that instead of dropping some of
    // them.
    full.guides.resize(2000);
    EXPECT_EQ(writePageLayoutDocument(document, full), PrefResult::Full);
}

TEST(LayoutDocument, AnExportTakesItsPicturesAlong) {
    const test::TempFolder folder;
    const std::string source = folder.File("source/"), target = folder.File("target/");
    std::filesystem::create_directory(source);
    std::filesystem::create_directory(target);
    const auto write = [](const std::string& path, std::string_view text) {
        SaveFileAtomically(path, text);
    };
    const auto read = [](const std::string& path) {
        // An unreadable file gives "missing", so a comparison fails with a clear text instead of
        // ending the test.
        const auto bytes = ReadWholeFile(path);
        return bytes ? std::string(bytes->begin(), bytes->end()) : "missing";
    };
    write(source + "a.tiff", "A");
    write(source + "b.jpeg", "B");
    PageLayout layout;
    // a.tiff is used twice, and both frames are expected to share one copy.
    for (const char* name : {"a.tiff", "b.jpeg", "a.tiff"})
        AppendFrame(layout, MakePictureFrame({source + name, {3, 2}, 300, {}}, {}));
    ASSERT_TRUE(ExportLayout(layout, target + "wall.xml").missing.empty());

    // With the folder renamed and the sources deleted, the pictures can only be found if the
    // document refers to them relative to itself.
    std::filesystem::rename(target, folder.File("moved"));
    std::filesystem::remove_all(source);
    const std::string moved = folder.File("moved/");
    auto loaded = LoadLayoutDocument(moved + "wall.xml");
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->frames[0].picturePath, moved + "PictureExport_00000000.tiff");
    EXPECT_EQ(loaded->frames[2].picturePath, loaded->frames[0].picturePath);
    EXPECT_EQ(read(loaded->frames[1].picturePath), "B");
    // Captions name the picture, also when the copy was exported again.
    ASSERT_TRUE(ExportLayout(*loaded, folder.File("again.xml")).missing.empty());
    const auto again = LoadLayoutDocument(folder.File("again.xml"));
    ASSERT_TRUE(again);
    // The second export read its pictures from the copies, yet the name to show is still that of
    // the first source and not PictureExport_00000000.tiff.
    EXPECT_EQ(again->frames[0].displayPath, source + "a.tiff");

    // Who cancels has changed nothing.
    write(folder.File("new.tiff"), "New");
    PageLayout longer = *loaded;
    AppendFrame(longer, MakePictureFrame({folder.File("new.tiff"), {3, 2}, 300, {}}, {}));
    const auto files = [&] {
        return std::distance(std::filesystem::directory_iterator(moved), {});
    };
    const auto before = files();
    const std::string old = read(moved + "wall.xml");
    int64_t size = 0;
    // Returning false cancels the export. The total is kept to see how much would have been
    // copied: just the 3 bytes of "New", as the other pictures lie in the target folder already.
    const auto cancel = [&](int64_t, int64_t total) {
        size = total;
        return false;
    };
    EXPECT_TRUE(ExportLayout(longer, moved + "wall.xml", cancel).wasCancelled);
    EXPECT_EQ(size, 3) << "the others are there already";
    // No copy may be left behind, and the old document must still be there unchanged.
    EXPECT_EQ(files(), before);
    EXPECT_EQ(read(moved + "wall.xml"), old);

    // Exported again into its own folder in another order, no picture takes the place of another.
    write(moved + "PictureExport_00000000.jpeg", "C");
    loaded->frames[2].picturePath = moved + "PictureExport_00000000.jpeg";
    // The frames now show B, A and C, and the files with A and C differ only in their extension.
    // If the export numbered its copies anew and wrote them one after the other, it could
    // overwrite a file that a later frame still has to be read from.
    std::swap(loaded->frames[0], loaded->frames[1]);
    ASSERT_TRUE(ExportLayout(*loaded, moved + "wall.xml").missing.empty());
    loaded = LoadLayoutDocument(moved + "wall.xml");
    std::string contents;
    for (const LayoutFrame& frame : loaded->frames) contents += read(frame.picturePath);
    EXPECT_EQ(contents, "BAC");

    loaded->frames[0].picturePath = "/nowhere/x.jpg";
    // A picture that cannot be found doesn't stop the export; its path is reported instead.
    EXPECT_EQ(ExportLayout(*loaded, moved + "other.xml").missing,
              std::vector<std::string>{"/nowhere/x.jpg"});

    // Another layout goes into the same folder, twice: each keeps its pictures.
    write(folder.File("d.tiff"), "D");
    PageLayout other;
    AppendFrame(other, MakePictureFrame({folder.File("d.tiff"), {3, 2}, 300, {}}, {}));
    std::set<std::string> copies;
    // Exporting the same layout twice must lead to the same file name both times. The set holds
    // one path then.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(ExportLayout(other, moved + "new.xml").missing.empty());
        copies.insert(LoadLayoutDocument(moved + "new.xml")->frames[0].picturePath);
    }
    EXPECT_EQ(copies.size(), 1u) << "old copies pile up";
    contents.clear();
    for (const char* name : {"wall.xml", "new.xml"}) {
        loaded = LoadLayoutDocument(moved + name);
        for (const LayoutFrame& frame : loaded->frames) contents += read(frame.picturePath);
    }
    // B, A and C come from wall.xml, which the exports of new.xml have left alone, and D from
    // new.xml.
    EXPECT_EQ(contents, "BACD");
    // Names in a document don't lead out of its folder.
    PrefDocument document;
    // %2F is an encoded slash, so the name reads ../x.jpg and would leave the folder. The frame is
    // kept, but with an empty path.
    document.Parse(
        "<PrintDialog><PictureExport>TRUE</PictureExport><Print_Page>1<Frame_on_Page>1"
        "<Frame_Position><Position_H>9</Position_H><Position_V>9</"
        "Position_V>"
        "</Frame_Position><Frame_Picture><Picture_Name>..%2Fx.jpg</Picture_Name></Frame_Picture>"
        "</Frame_on_Page></Print_Page></PrintDialog>");
    const auto foreign = readPageLayoutDocument(document, moved);
    ASSERT_TRUE(foreign && foreign->frames.size() == 1);
    EXPECT_EQ(foreign->frames[0].picturePath, "");
}

// The copies in an export may be the only ones that are left of its pictures.
class ReplacedExport : public testing::Test {
 protected:
    ReplacedExport() {
        std::filesystem::create_directory(m_folder.File("export"));
        // The content is one repeated letter, so the first byte identifies a picture. The sizes
        // matter in the test with the full disk.
        Write("a.tiff", 'A', 40'000);
        Write("b.tiff", 'B', 40'000);
    }
    void Write(const std::string& name, char content, size_t size) {
        SaveFileAtomically(m_folder.File(name), std::string(size, content));
    }
    // Names are relative to the test's folder, so "a.tiff" lies beside the export folder and not
    // in it. The files don't have to exist, which the test with a removed picture uses.
    PageLayout LayoutOf(const std::vector<std::string>& names) const {
        PageLayout layout;
        for (const std::string& name : names)
            AppendFrame(layout, MakePictureFrame({m_folder.File(name), {3, 2}, 300, {}}, {}));
        return layout;
    }
    // The first letter of each picture that the export shows.
    std::string Shown() const {
        std::string letters;
        const std::optional<PageLayout> layout = LoadLayoutDocument(m_document);
        // A document that cannot be loaded counts as having no frames and gives an empty string.
        // The loop runs over a copy of the frames that lives until it ends.
        for (const LayoutFrame& frame : layout ? layout->frames : std::vector<LayoutFrame>())
            letters += Letter(frame.picturePath);
        return letters;
    }
    // A file that is missing or empty gives '-', so such a frame still takes up its position in
    // Shown.
    static char Letter(const std::string& path) {
        const auto bytes = ReadWholeFile(path);
        return bytes && !bytes->empty() ? static_cast<char>(bytes->front()) : '-';
    }

    // Has to be declared before m_document, whose initial value asks this folder for a path;
    // members are initialised in the order of their declaration.
    const test::TempFolder m_folder;
    const std::string m_document = m_folder.File("export/wall.xml");
};

TEST_F(ReplacedExport, StaysWholeWhenTheDiskIsFull) {
    const std::string disk = m_folder.File("export");
    // A small file system of its own is mounted over the export folder. That needs privileges, and
    // without them the test is skipped.
    if (mount("tmpfs", disk.c_str(), "tmpfs", 0, "size=200k") != 0) GTEST_SKIP();
    // EXPECT and not ASSERT from here on: an ASSERT would leave the test at once and the folder
    // mounted.
    EXPECT_EQ(ExportLayout(LayoutOf({"a.tiff", "b.tiff"}), m_document).document, PrefResult::Done);
    Write("c.tiff", 'C', 40'000);
    Write("d.tiff", 'D', 150'000);
    // The new pictures take 190,000 bytes and the old copies still hold 80,000, more than the 200k
    // together. The export must fail, and it must not have removed the old pictures to make room.
    EXPECT_NE(ExportLayout(LayoutOf({"c.tiff", "d.tiff"}), m_document).document, PrefResult::Done);
    EXPECT_EQ(Shown(), "AB");
    // Detaches the mount even if something still uses it. It must be gone before the temporary
    // folder is cleaned up.
    umount2(disk.c_str(), MNT_DETACH);
}

TEST_F(ReplacedExport, KeepsTheCopyOfAPictureThatIsAway) {
    const PageLayout layout = LayoutOf({"a.tiff", "b.tiff"});
    ASSERT_EQ(ExportLayout(layout, m_document).document, PrefResult::Done);
    const std::string copy = LoadLayoutDocument(m_document)->frames[0].picturePath;
    std::filesystem::remove(m_folder.File("a.tiff"));
    // The source of A is gone, so its copy from the first export may be the last one and has to
    // stay on the disk. The new document shows no picture for that frame, hence "-B".
    EXPECT_EQ(ExportLayout(layout, m_document).missing,
              std::vector<std::string>{m_folder.File("a.tiff")});
    EXPECT_EQ(Letter(copy), 'A');
    EXPECT_EQ(Shown(), "-B");
}

TEST_F(ReplacedExport, LeavesThePicturesOfAnExportThatWasMadeFromIt) {
    ASSERT_EQ(ExportLayout(LayoutOf({"a.tiff", "b.tiff"}), m_document).document, PrefResult::Done);
    const std::string second = m_folder.File("export/second.xml");
    // The second document lies in the same folder and is made from the first one's copies, so both
    // may refer to the same files.
    ASSERT_EQ(ExportLayout(*LoadLayoutDocument(m_document), second).document, PrefResult::Done);
    Write("c.tiff", 'C', 40'000);
    // The first document no longer needs A and B. Whether their copies can go depends on the other
    // documents in the folder, too, and second.xml still shows A.
    ASSERT_EQ(ExportLayout(LayoutOf({"c.tiff"}), m_document).document, PrefResult::Done);
    EXPECT_EQ(Shown(), "C");
    EXPECT_EQ(Letter(LoadLayoutDocument(second)->frames[0].picturePath), 'A');
}

TEST_F(ReplacedExport, KeepsThePictureOfADeletedFrameForUndo) {
    ASSERT_EQ(ExportLayout(LayoutOf({"a.tiff", "b.tiff"}), m_document).document, PrefResult::Done);
    PageLayout open = *LoadLayoutDocument(m_document);
    const std::string deleted = open.frames[1].picturePath;
    // Only the open layout loses the frame. The document on the disk still names its picture, and
    // an undo could bring the frame back with this very path.
    open.frames.pop_back();
    Write("c.tiff", 'C', 40'000);
    AppendFrame(open, MakePictureFrame({m_folder.File("c.tiff"), {3, 2}, 300, {}}, {}));
    ASSERT_EQ(ExportLayout(open, m_document).document, PrefResult::Done);
    EXPECT_EQ(Shown(), "AC");
    // After the export no frame of the document shows B, but its file must still be readable under
    // the old path.
    EXPECT_EQ(Letter(deleted), 'B');
}

}  // namespace
}  // namespace qm
