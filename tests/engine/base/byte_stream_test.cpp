/*
 * Checks that streams over a file and over memory behave alike: seeking, numbers in both byte
 * orders and numbers written as text. `WithBothStreams` runs the same checks on both kinds.
 * Further tests cover writing to memory and telling the kind of a file from its first bytes.
 */
#include "engine/base/bytes/byte_stream.h"

#include <gtest/gtest.h>

#include <fstream>
#include <functional>

#include "support/temp_folder.h"

namespace qm {
namespace {

void Write(const std::string& path, const std::string& bytes) { std::ofstream(path) << bytes; }

// The same expectations for a file and for a block in memory.
void WithBothStreams(const std::string& bytes, const std::function<void(ByteStream&)>& check) {
    const test::TempFolder folder;
    Write(folder.File("bytes"), bytes);
    FileStream file;
    ASSERT_TRUE(file.Open(folder.File("bytes"), "rb"));
    check(file);
    MemoryStream memory;
    ASSERT_TRUE(memory.Open(folder.File("bytes")));
    check(memory);
}

TEST(ByteStream, SeekStaysOnTheBytes) {
    WithBothStreams(std::string(100, 'x'), [](ByteStream& stream) {
        // Of 100 bytes the last has position 99, and a seek to the end stops on it, not behind it.
        EXPECT_EQ(stream.Seek(0, SeekFrom::End), 99);
        EXPECT_EQ(stream.Seek(5, SeekFrom::Start), 5);
        // 5 - 10 is held at 0, and 200 in the next step but one at 99.
        EXPECT_EQ(stream.Seek(-10, SeekFrom::Current), 0);
        EXPECT_EQ(stream.Seek(200, SeekFrom::Start), 99);
        // Counted from the size, 100 - 10, not from the 99 where a seek to the end stops.
        EXPECT_EQ(stream.Seek(-10, SeekFrom::End), 90);
        char buffer[100];
        EXPECT_EQ(stream.Read(buffer, 100), 10);
        // At the end a read gives 0, which looks the same as a zero byte; `IsAtEnd` tells them
        // apart.
        EXPECT_EQ(stream.ReadByte(), 0);
        EXPECT_TRUE(stream.IsAtEnd());
    });
}

TEST(ByteStream, NumbersInBothByteOrders) {
    WithBothStreams("MM\x12\x34\x56\x78", [](ByteStream& stream) {
        stream.Seek(2, SeekFrom::Start);
        // Little-endian until the order is detected: 12 34 gives 0x3412.
        EXPECT_EQ(stream.ReadWord(), 0x3412);
        // Finds "MM" at the start, switches to big-endian and returns to position 4.
        EXPECT_TRUE(stream.DetectByteOrder());
        EXPECT_EQ(stream.Tell(), 4);
        EXPECT_EQ(stream.ReadWord(), 0x5678);
        stream.Seek(2, SeekFrom::Start);
        EXPECT_EQ(stream.ReadLong(), 0x12345678u);
        stream.Seek(2, SeekFrom::Start);
        // An order given with the call overrides the detected one.
        EXPECT_EQ(stream.ReadLong(std::endian::little), 0x78563412u);
        EXPECT_EQ(stream.ReadLong(), 0u);
    });
}

TEST(ByteStream, ReadsNumbersWrittenAsText) {
    WithBothStreams("12\n -7 x 5", [](ByteStream& stream) {
        EXPECT_EQ(stream.ReadInt(), 12);
        EXPECT_EQ(stream.ReadInt(), -7);
        // Fails without consuming the x, which the next `ReadByte` gets; otherwise the 5 behind it
        // could not be reached.
        EXPECT_EQ(stream.ReadInt(), std::nullopt);
        EXPECT_EQ(stream.ReadByte(), 'x');
        EXPECT_EQ(stream.ReadInt(), 5);
        EXPECT_EQ(stream.ReadInt(), std::nullopt);
    });
}

TEST(ByteStream, WritingGoesOnBehindTheLastByte) {
    MemoryStream stream;
    stream.Write("0123456789", 10);
    stream.Write("0123456789", 10);
    EXPECT_EQ(stream.GetSize(), 20);
    // After writing, the end is behind the last byte, 20 and not 19, so that x is appended instead
    // of replacing the 9.
    EXPECT_EQ(stream.Seek(0, SeekFrom::End), 20);
    stream.Write("x", 1);
    stream.Seek(1, SeekFrom::Start);
    // Inside the content a write replaces: the 1 becomes y and the size stays 21.
    stream.Write("y", 1);
    EXPECT_EQ(std::string(stream.Bytes().begin(), stream.Bytes().end()), "0y234567890123456789x");
}

TEST(DetectFileKind, LooksAtTheFirstBytes) {
    using namespace std::string_literals;
    // The `s` literals keep the zero bytes, at which a plain C string would end. A Photo CD needs
    // 32 bytes of 0xff; 31 of them are not enough, with or without another byte behind.
    const std::pair<std::string, FileSignature> cases[] = {
        {"II\x2a\0"s, FileSignature::Tiff},
        {"II\x1a\0"s, FileSignature::CameraCiff},
        {"MM\0\x1a"s, FileSignature::CameraCiff},
        {"\xff\xd8\xff\xe0"s, FileSignature::Jpeg},
        {std::string(32, '\xff'), FileSignature::PhotoCd},
        {std::string(31, '\xff') + '\0', FileSignature::Unknown},
        {std::string(31, '\xff'), FileSignature::Unknown},
        {"", FileSignature::Unknown},
    };
    const test::TempFolder folder;
    for (const auto& [bytes, kind] : cases) {
        Write(folder.File("a"), bytes);
        EXPECT_EQ(DetectFileKind(folder.File("a")), kind);
    }
    EXPECT_EQ(DetectFileKind(folder.File("missing")), FileSignature::Unknown);
}

}  // namespace
}  // namespace qm
