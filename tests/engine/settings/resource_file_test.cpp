/*
 * Checks the resource store, a file with a directory of fixed size followed by named records that
 * are found by type and id. Small helpers build such files byte by byte, so the tests can compare
 * what ResourceFile writes with the expected bytes and can also feed it damaged or foreign
 * content. Other tests go through the functions for ids, names, string lists, copies and batches,
 * and through the rules for locking and for read-only access. The last one sets limits on the time
 * that many writes and reads may take.
 */
#include "engine/settings/resource_file.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "engine/settings/resource_content.h"
#include "support/data_home.h"
#include "support/processor_time.h"
#include "support/small_files.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// The directory has 1000 slots of 20 bytes each; the data of the records begins right behind it.
constexpr size_t kDirectorySize = 20000;

const FourCharCode kType = MakeFourCharCode("Test");
const FourCharCode kOther = MakeFourCharCode("Othr");

std::span<const uint8_t> Bytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// The marker keeps a missing record apart from an empty one, which gives an empty string.
std::string Data(const ResourceFile& file, FourCharCode type, int32_t id) {
    const auto data = ViewResource(file, type, id);
    return data ? std::string(data->begin(), data->end()) : "(missing)";
}

std::string Content(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void SetContent(const std::string& path, const std::string& content) {
    // The stream is a temporary, so the file is flushed and closed at the end of the statement,
    // before a test opens it.
    std::ofstream(path, std::ios::binary) << content;
}

// One slot of the directory, byte by byte.
std::string Slot(std::string_view type, char id, int offset, char length) {
    // Five fields of four bytes, lowest byte first: in use, type, id, offset, length. The length
    // counts the 64 bytes of the name too.
    std::string slot = {1, 0, 0, 0};
    slot += type;
    slot += {id, 0, 0, 0};
    // Two bytes are enough for the offsets used here. 20000 becomes 32 and 78, as 78 * 256 + 32 =
    // 20000.
    slot += {static_cast<char>(offset & 255), static_cast<char>(offset >> 8), 0, 0};
    slot += {length, 0, 0, 0};
    return slot;
}

std::string FreeSlots(int count) {
    std::string slots;
    // A free slot is not all zeros: its type reads as four question marks.
    for (int i = 0; i < count; ++i) slots += std::string(4, '\0') + "????" + std::string(12, '\0');
    return slots;
}

std::string Record(std::string name, const std::string& data) {
    // The name field always takes 64 bytes; resize fills the rest with zeros.
    name.resize(64);
    return name + data;
}

// Record 7 was removed from the first slot and its place taken by the record that was added last.
const std::string kStore =
    Slot("Test", 9, 20000 + 64 + 5 + 64 + 2, 64 + 3) + Slot("Othr", 7, 20000, 64 + 5) +
    Slot("Test", 8, 20000 + 64 + 5, 64 + 2) + FreeSlots(997) + Record("first", "12345") +
    Record("second", "ab") + Record("third", "xyz");

// Removing the record in the first slot moves the later data up but leaves the later slots where
// they are. The record added next therefore gets the first slot, while its data goes to the end,
// at 20000 + 69 + 66 = 20135.
TEST(ResourceFile, KeepsTheLayoutOfTheFile) {
    const test::TempFolder folder;
    const std::string path = folder.File("test.prf");
    ResourceFile file;
    ASSERT_TRUE(file.Open(path));
    // Opening a path where there is no file creates an empty store at once.
    EXPECT_EQ(Content(path), FreeSlots(1000));
    EXPECT_TRUE(AddResource(file, kOther, 1, Bytes("gone"), "gone"));
    EXPECT_TRUE(AddResource(file, kOther, 7, Bytes("12345"), "first"));
    EXPECT_TRUE(AddResource(file, kType, 8, Bytes("ab"), "second"));
    EXPECT_TRUE(RemoveResource(file, kOther, 1));
    EXPECT_TRUE(AddResource(file, kType, 9, Bytes("xyz"), "third"));
    EXPECT_EQ(Content(path), kStore);

    file.Close();
    ASSERT_TRUE(file.OpenReadOnly(path));
    EXPECT_EQ(Data(file, kOther, 7), "12345");
    // Indexes count from 1 within a type and follow the slots, not the ids: record 9 is in the
    // first slot, record 8 in the third.
    EXPECT_EQ(GetResourceIdByIndex(file, kType, 1), 9);
    EXPECT_EQ(GetResourceNameByIndex(file, kType, 2), "second");
    EXPECT_EQ(GetResourceSize(file, kType, 9), 3u);
    // A store opened for reading refuses the change as a whole, so the record must not appear in
    // memory either.
    EXPECT_FALSE(AddResource(file, kType, 10, Bytes("new"), ""));
    EXPECT_EQ(Data(file, kType, 10), "(missing)");
}

TEST(ResourceFile, ReplacingGivesTheNewRecordTheFirstFreeSlotAndTheEndOfTheFile) {
    const test::TempFolder folder;
    SetContent(folder.File("test.prf"), kStore);
    ResourceFile file;
    ASSERT_TRUE(file.Open(folder.File("test.prf")));
    EXPECT_TRUE(AddResource(file, kType, 8, Bytes("new"), "second"));
    const std::string content = Content(folder.File("test.prf"));
    // Byte 40 is where the third slot begins, which the old record 8 has just left. Its 66 bytes
    // of data are gone, so the third record moves up to 20069 and the new one follows at 20069 +
    // 67 = 20136.
    EXPECT_EQ(content.substr(40, 20), Slot("Test", 8, 20000 + 64 + 5 + 64 + 3, 64 + 3));
    EXPECT_EQ(content.substr(kDirectorySize),
              Record("first", "12345") + Record("third", "xyz") + Record("second", "new"));
}

TEST(ResourceFile, FindsIdsAndNames) {
    const test::TempFolder folder;
    ResourceFile file;
    // A store that isn't open gives 127, one less than the first id handed out in an empty store.
    EXPECT_EQ(NextResourceId(file, kType), 127);
    EXPECT_EQ(CountResources(file, kType), 0);
    ASSERT_TRUE(file.Open(folder.File("test.prf")));
    EXPECT_EQ(NextResourceId(file, kType), 128);
    for (const int32_t id : {-5, 5, 200, 128, 130, 16000, 16003}) {
        EXPECT_TRUE(AddResource(file, kType, id, {}, "record " + std::to_string(id)));
    }
    EXPECT_EQ(NextResourceId(file, kType), 16004);
    // No id in use is above 20000, so the given start decides.
    EXPECT_EQ(NextResourceIdFrom(file, kType, 20000), 20001);
    EXPECT_EQ(FindFreeResourceId(file, kType, 128, 131), 129);
    EXPECT_EQ(FindFreeResourceId(file, kType, 5, 5), std::nullopt);
    // Id 6 is free and still not offered, because the end of the range is not part of it.
    EXPECT_EQ(FindFreeResourceId(file, kType, 5, 6), std::nullopt);
    EXPECT_EQ(FindResourceByName(file, kType, "record 128"), 128);
    EXPECT_EQ(FindResourceByName(file, kType, "Record 128"), std::nullopt);
    // These are prefixes as well: the first rules out record 200, the second record -5. Of the
    // others, 5 was added first.
    const std::string excluded[] = {"record 2", "record -"};
    EXPECT_EQ(FindResourceByNamePrefix(file, kType, "record"), -5);
    EXPECT_EQ(FindResourceByNamePrefix(file, kType, "record", excluded), 5);

    // The highest id there is must not make the next one run over.
    EXPECT_TRUE(AddResource(file, kType, INT32_MAX, {}, ""));
    EXPECT_EQ(NextResourceId(file, kType), 127);

    // Both ends belong to the range here: 130, 200 and 16000 go, while -5, 5, 128, 16003 and
    // INT32_MAX stay.
    EXPECT_TRUE(RemoveResourceRange(file, kType, 129, 16000));
    EXPECT_EQ(CountResources(file, kType), 5);
    // Two zeros stand for all records of the type, not for id 0.
    EXPECT_TRUE(RemoveResourceRange(file, kType, 0, 0));
    EXPECT_EQ(CountResources(file, kType), 0);
}

TEST(ResourceFile, ReadsOnlyWhatFits) {
    const test::TempFolder folder;
    SetContent(folder.File("test.prf"), kStore);
    ResourceFile file;
    ASSERT_TRUE(file.OpenReadOnly(folder.File("test.prf")));
    std::array<uint8_t, 8> buffer = {9, 9, 9, 9, 9, 9, 9, 9};
    // The record has five bytes. A buffer that is too small is left untouched rather than filled
    // in part.
    EXPECT_FALSE(ReadResource(file, kOther, 7, std::span(buffer).first(4)));
    EXPECT_EQ(buffer[0], 9);
    EXPECT_TRUE(ReadResource(file, kOther, 7, buffer));
    // A larger buffer is accepted, and the bytes behind the record keep their values.
    EXPECT_EQ(buffer, (std::array<uint8_t, 8>{'1', '2', '3', '4', '5', 9, 9, 9}));
    uint32_t number = 0;
    EXPECT_FALSE(ReadResourceRecord(file, kOther, 7, number));
}

TEST(ResourceFile, CutsNamesBetweenCharacters) {
    const test::TempFolder folder;
    ResourceFile file;
    ASSERT_TRUE(file.Open(folder.File("test.prf")));
    EXPECT_TRUE(AddResource(file, kType, 1, {}, std::string(70, 'n')));
    // The last letter takes two bytes in UTF-8. Only 63 bytes of a name are kept, which would cut
    // the letter in half, so it is left out altogether.
    EXPECT_TRUE(AddResource(file, kType, 2, {}, std::string(62, 'n') + "\u00e4"));
    EXPECT_EQ(GetResourceName(file, kType, 1), std::string(63, 'n'));
    EXPECT_EQ(GetResourceName(file, kType, 2), std::string(62, 'n'));
}

// Hot folders know presets by their ids.
TEST(ResourceFile, ReplacesWhatHasTheNameAndKeepsItsId) {
    const test::TempFolder folder;
    ResourceFile store;
    store.Open(folder.File("store"));
    // Longer than a stored name can be. The search has to use the shortened form, or the second
    // save would add another record instead of replacing the first.
    const std::string name(70, 'x');
    constexpr uint8_t kOld[] = {1}, kNew[] = {2};
    const auto id = SaveNamedResource(store, kType, kOld, name);
    SaveNamedResource(store, kType, kOld, "another");
    EXPECT_EQ(SaveNamedResource(store, kType, kNew, name), id);
    EXPECT_EQ(CountResources(store, kType), 2);
    EXPECT_EQ(ViewResource(store, kType, *id)->front(), kNew[0]);
}

TEST(ResourceFile, BatchIsOneStep) {
    const test::TempFolder folder;
    const std::string path = folder.File("test.prf");
    SetContent(path, kStore);
    ResourceFile file;
    ASSERT_TRUE(file.Open(path));
    {
        // Within a batch the changes show through the file object at once, while the file on disk
        // stays as it was. Leaving the scope without Commit takes all of them back.
        ResourceBatch batch(file);
        EXPECT_TRUE(RemoveResource(file, kOther, 7));
        EXPECT_TRUE(AddResource(file, kType, 8, Bytes("new"), ""));
        EXPECT_EQ(Data(file, kType, 8), "new");
        EXPECT_EQ(Content(path), kStore);
    }
    EXPECT_EQ(Data(file, kType, 8), "ab");
    EXPECT_EQ(Data(file, kOther, 7), "12345");
    {
        ResourceBatch batch(file);
        EXPECT_TRUE(RemoveResource(file, kOther, 7));
        EXPECT_TRUE(batch.Commit());
    }
    // Opened again so that the checks see what Commit wrote to disk, not what is in memory.
    file.Close();
    ASSERT_TRUE(file.OpenReadOnly(path));
    EXPECT_EQ(Data(file, kOther, 7), "(missing)");
    EXPECT_EQ(Data(file, kType, 9), "xyz");
}

TEST(ResourceFile, FullStoreRefusesNewRecordsAndTakesReplacements) {
    const test::TempFolder folder;
    ResourceFile file;
    ASSERT_TRUE(file.Open(folder.File("test.prf")));
    // Each change outside a batch puts a new file in place; the batch spares the test a thousand
    // of them. It is never committed, as only the state in memory matters here.
    ResourceBatch batch(file);
    for (int id = 0; id < 1000; ++id) ASSERT_TRUE(AddResource(file, kType, id, {}, ""));
    EXPECT_FALSE(AddResource(file, kType, 1000, Bytes("new"), ""));
    // The record that is replaced gives up its slot first, so this works although no slot is free.
    EXPECT_TRUE(AddResource(file, kType, 500, Bytes("new"), ""));
    EXPECT_EQ(Data(file, kType, 500), "new");
    EXPECT_EQ(CountResources(file, kType), 1000);
}

TEST(ResourceFile, IsOpenOnlyOnce) {
    const test::TempFolder folder;
    ResourceFile file;
    ResourceFile second;
    ASSERT_TRUE(file.Open(folder.File("test.prf")));
    EXPECT_FALSE(second.Open(folder.File("test.prf")));
    // Each change puts a new file in place, which must be locked as well.
    EXPECT_TRUE(AddResource(file, kType, 1, Bytes("a"), ""));
    EXPECT_FALSE(second.Open(folder.File("test.prf")));
    file.Close();
    EXPECT_TRUE(second.Open(folder.File("test.prf")));
}

TEST(ResourceFile, CopiesBetweenStores) {
    const test::TempFolder folder;
    SetContent(folder.File("source.prf"), kStore);
    ResourceFile source;
    ResourceFile destination;
    ASSERT_TRUE(source.OpenReadOnly(folder.File("source.prf")));
    ASSERT_TRUE(destination.Open(folder.File("destination.prf")));
    EXPECT_TRUE(AddResource(destination, kType, 9, Bytes("old"), ""));
    // A last id of 0 means just the first one, so record 8 is not copied.
    EXPECT_TRUE(CopyResourceIdRange(source, destination, kType, 9, 0));
    EXPECT_EQ(Data(destination, kType, 9), "xyz");
    EXPECT_EQ(Data(destination, kType, 8), "(missing)");
    // Copying a whole type hands out new ids from 128 on, in the order of the slots, and leaves
    // record 9 of the destination alone.
    EXPECT_EQ(CopyResourcesOfType(source, destination, kType), 2);
    EXPECT_EQ(Data(destination, kType, 128), "xyz");
    EXPECT_EQ(GetResourceName(destination, kType, 129), "second");
}

TEST(ResourceFile, KeepsStringLists) {
    const test::TempFolder folder;
    ResourceFile file;
    ASSERT_TRUE(file.Open(folder.File("test.prf")));
    const FourCharCode listType = MakeFourCharCode("STR#");
    const std::vector<std::string> list = {"one", "", "three"};
    EXPECT_TRUE(WriteStringList(file, 128, list, "numbers"));
    // The list starts with a two-byte count, lowest byte first, and each text ends with a zero: 2
    // + 4 + 1 + 6 = 13 bytes.
    EXPECT_EQ(Data(file, listType, 128), std::string("\3\0one\0\0three\0", 13));
    std::string name;
    EXPECT_EQ(ReadStringList(file, 128, &name), list);
    EXPECT_EQ(name, "numbers");
    // Items count from 1, so 3 is the last one and 4 gives nothing.
    EXPECT_EQ(GetStringListItem(file, 128, 3), "three");
    EXPECT_EQ(GetStringListItem(file, 128, 4), std::nullopt);
    // The text is split at the semicolon, which leaves the closing bracket in the second item.
    EXPECT_TRUE(StringListFromStringTable(file, 1732, 130));  // "All Profiles (*.icc;*.icm)"
    EXPECT_EQ(GetStringListItem(file, 130, 2), "*.icm)");

    EXPECT_TRUE(WriteStringList(file, 129, std::vector<std::string>{"two", "one"}, ""));
    // The result replaces list 129 and takes the name of 128. Read from the back, it is list 128
    // followed by what only 129 had; the text in both, "one", is kept once.
    EXPECT_TRUE(MergeStringLists(file, 128, file, 129));
    EXPECT_EQ(ReadStringList(file, 129, &name),
              (std::vector<std::string>{"two", "three", "", "one"}));
    EXPECT_EQ(name, "numbers");

    // The count promises more than there is, and the last text has no end.
    EXPECT_TRUE(AddResource(file, listType, 130, Bytes(std::string_view("\x7F\0a\0bc", 6)), ""));
    EXPECT_EQ(ReadStringList(file, 130), (std::vector<std::string>{"a", "bc"}));
}

TEST(ResourceFile, RefusesForeignFiles) {
    const test::DataHome home;
    const test::TempFolder folder;
    const std::string path = folder.File("foreign.prf");
    std::string noise(30000, '\0');
    // A fixed seed gives the same noise in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (char& c : noise) c = static_cast<char>(random());
    // One content is shorter than a directory, the other two are long enough but have no valid
    // slots.
    for (const std::string& content : {std::string("short"), std::string(30000, 'a'), noise}) {
        SetContent(path, content);
        ResourceFile file;
        EXPECT_FALSE(file.OpenReadOnly(path));
        EXPECT_EQ(Content(path), content);

        // As a store of our own it counts as empty, and its content stays until there is a copy.
        EXPECT_TRUE(file.Open(path));
        EXPECT_EQ(CountResources(file, kType), 0);
        EXPECT_EQ(Content(path), content);
        {
            // Limited to this scope: the change must fail while the copy of the old content can't
            // be written, and succeed afterwards.
            const test::SmallFiles fullDisk(4);
            EXPECT_FALSE(AddResource(file, kType, 1, Bytes("new"), ""));
        }
        EXPECT_FALSE(std::filesystem::exists(path + ".damaged")) << "half a copy";
        EXPECT_TRUE(AddResource(file, kType, 1, Bytes("new"), ""));
        EXPECT_EQ(Content(path + ".damaged"), content);
        // The next round uses the same path and expects no copy there at first.
        std::filesystem::remove(path + ".damaged");
    }
    ResourceFile file;
    EXPECT_FALSE(file.OpenReadOnly(folder.File("missing.prf")));
    EXPECT_FALSE(file.OpenReadOnly(folder.Path().string()));
}

TEST(ResourceFile, TellsWhatCannotBeReadFromDamage) {
    const test::TempFolder folder;
    const std::string path = folder.File("store.prf");
    SetContent(path, kStore);
    ResourceContent content;
    EXPECT_EQ(content.Decode(OpenFile(path, FileAccess::Read)), ResourceContent::Soundness::Sound);
    // Reading from a descriptor opened for writing only fails for any user, even for root, whom
    // file permissions would not stop.
    EXPECT_EQ(content.Decode(FileHandle(open(path.c_str(), O_WRONLY))),
              ResourceContent::Soundness::Unreadable);
    EXPECT_EQ(content.Decode(FileHandle()), ResourceContent::Soundness::Unreadable);
    SetContent(path, "short");
    EXPECT_EQ(content.Decode(OpenFile(path, FileAccess::Read)),
              ResourceContent::Soundness::NotAStore);
}

TEST(ResourceFile, ReadsDamagedStoresAsFarAsTheyAreSound) {
    const test::TempFolder folder;
    const std::string path = folder.File("damaged.prf");
    ResourceFile file;

    // The missing byte belongs to record 9, whose data is last in the file. The two records before
    // it must still be readable.
    SetContent(path, kStore.substr(0, kStore.size() - 1));
    ASSERT_TRUE(file.OpenReadOnly(path));
    EXPECT_EQ(Data(file, kOther, 7), "12345");
    EXPECT_EQ(Data(file, kType, 8), "ab");
    EXPECT_EQ(Data(file, kType, 9), "(missing)");

    // Bits flip in the slots in use and in the records.
    std::mt19937 random(2);
    for (int round = 0; round < 2000; ++round) {
        std::string content = kStore;
        // Odd rounds hit the three slots in use, 3 * 20 = 60 bytes. Even rounds hit the records,
        // 69 + 66 + 67 = 202 bytes.
        const size_t place = round % 2 ? random() % 60 : kDirectorySize + random() % 202;
        content[place] = static_cast<char>(content[place] ^ 1 << random() % 8);
        SetContent(path, content);
        ASSERT_TRUE(file.OpenReadOnly(path));
        const int sound = (Data(file, kOther, 7) == "12345") + (Data(file, kType, 8) == "ab") +
                          (Data(file, kType, 9) == "xyz");
        // A length that grew can make another record look like an overlap.
        EXPECT_GE(sound, 1) << place;
        // Opening for reading must not repair anything on disk.
        EXPECT_EQ(Content(path), content);
    }
}

#ifdef __SANITIZE_ADDRESS__
// AddressSanitizer slows the code down a lot, hence the wider limit.
constexpr double kTimeLimit = 10;  // seconds
#else
constexpr double kTimeLimit = 1;
#endif

TEST(ResourceFile, IsFast) {
    const test::TempFolder folder;
    ResourceFile file;
    ASSERT_TRUE(file.Open(folder.File("test.prf")));
    const auto measure = [](const char* what, auto work) {
        const double start = test::ProcessorSeconds();
        work();
        const double seconds = test::ProcessorSeconds() - start;
        std::printf("%s: %.3f s\n", what, seconds);
        EXPECT_LT(seconds, kTimeLimit);
    };
    const std::vector<uint8_t> frame(5536, 1);
    measure("2,000 records in one batch", [&] {
        ResourceBatch batch(file);
        // The ids repeat after 1000, as many as there are slots, so the second half measures
        // replacing.
        for (int i = 0; i < 2000; ++i) AddResource(file, kType, i % 1000, frame, "frame");
        EXPECT_TRUE(batch.Commit());
    });
    measure("100,000 reads", [&] {
        std::vector<uint8_t> buffer(5536);
        for (int i = 0; i < 100000; ++i) {
            ASSERT_TRUE(ReadResource(file, kType, i % 1000, buffer));
        }
    });
}

}  // namespace
}  // namespace qm
