/*
 * Checks the stored form of a job: EncodeJob turns a job into bytes, and DecodeJob must bring back
 * the same job from them. MakeJob supplies a job with two entries whose fields are filled, so that
 * a lost or shifted field shows in the comparison. Older versions are imitated by rewriting the
 * bytes of the current one, and what they lack must come from the defaults. Cut and altered bytes
 * are then fed to the same functions, which have to return without a crash.
 */
#include "engine/batch/jobs/job_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "engine/base/text/text_cut.h"

namespace qm {
namespace {

// The first four bytes hold the version, which ReadsOlderVersions overwrites. The count of entries
// lies in the last four bytes of the header, at 4 + 644 = 648.
constexpr size_t kHeaderSize = 4 + 648;
constexpr size_t kEntrySize = 4 + 8484;

// The values matter to the tests below: frameDetection is 2 because jobs before version 7 come
// back with 1, and the input profile differs from the one in the defaults.
JobEntry MakeEntry(JobEntryKind kind, const std::string& path) {
    JobEntry entry;
    entry.kind = kind;
    entry.path = path;
    entry.Frame().version = kFrameSettingsVersion;
    entry.Frame().fineRotation = 0.5f;
    entry.Frame().scaleX = 50;
    entry.settings.extras.adjusts = 1;
    entry.settings.findsFrame = 1;
    entry.settings.rotation = 3;
    entry.settings.frameDetection = 2;
    StoreText(entry.settings.previewCopy, "2026 QMprev");
    StoreText(entry.settings.colors.inputProfile, "/profiles/film.icc");
    entry.develop[3] = 5000;
    return entry;
}

StoredJob MakeJob() {
    // The source is padded with two blanks to eight characters, and ReadJobSource must give them
    // back.
    StoredJob job{"TARNIK  ", {"/out/Holiday", OutputType::Jpeg, {}}, {}};
    job.output.options.counterOffset = 12;
    job.output.options.format[2] = 77;
    job.entries = {MakeEntry(JobEntryKind::kFile, "/pictures/a.jpg"),
                   MakeEntry(JobEntryKind::kDroppedFile, "/pictures/b.tif")};
    PackedDib dib = CreateDib({50, 30});
    FillDib(dib, RGB(10, 20, 30));
    job.entries[1].thumbnail = std::make_shared<PackedDib>(std::move(dib));
    job.entries[1].file = "Holiday0012";
    job.entries[1].hasFormerName = true;
    return job;
}

TEST(JobFile, BringsBackWhatItStored) {
    const StoredJob job = MakeJob();
    const std::vector<uint8_t> bytes = EncodeJob(job);
    // 652 for the header, 8488 for the entry without a thumbnail, and 8484 + 6000 for the one with
    // 50 x 30 pixels of four bytes: 23624 in all.
    EXPECT_EQ(bytes.size(), kHeaderSize + kEntrySize + kEntrySize - 4 + 50 * 30 * 4);
    EXPECT_EQ(ReadJobSource(bytes), "TARNIK  ");

    const auto read = DecodeJob(bytes, {});
    ASSERT_TRUE(read);
    EXPECT_EQ(read->output, job.output);
    ASSERT_EQ(read->entries.size(), 2);
    for (size_t i = 0; i < 2; ++i) {
        EXPECT_EQ(read->entries[i].kind, job.entries[i].kind);
        EXPECT_EQ(read->entries[i].path, job.entries[i].path);
        EXPECT_EQ(read->entries[i].settings, job.entries[i].settings);
        EXPECT_EQ(read->entries[i].develop, job.entries[i].develop);
        EXPECT_EQ(read->entries[i].file, job.entries[i].file);
        EXPECT_EQ(read->entries[i].hasFormerName, job.entries[i].hasFormerName);
    }
    EXPECT_FALSE(read->entries[0].thumbnail);
    ASSERT_TRUE(read->entries[1].thumbnail);
    // The bits begin with blue, so the first byte of RGB(10, 20, 30) is 30.
    EXPECT_EQ(GetDibBits(*read->entries[1].thumbnail)[0], 30);
}

TEST(JobFile, ReadsOlderVersions) {
    JobDefaults defaults;
    defaults.output = {"/elsewhere", OutputType::Tiff, {}};
    StoreText(defaults.colors.inputProfile, "/profiles/now.icc");
    const auto readAs = [&](int32_t version) {
        StoredJob written = MakeJob();
        written.entries.front().settings.fileNumber = 4;
        std::vector<uint8_t> bytes = EncodeJob(written);
        // The first 388 bytes stay, the count moves from 648 to 388, and what lies between is
        // dropped. The header shrinks from 652 to 392 bytes, and the entries follow it unchanged.
        if (version < 5) {
            // Their header has two names, the path and the count.
            std::vector<uint8_t> old(4 + 388);
            std::copy_n(bytes.begin(), 4 + 384, old.begin());
            std::copy_n(bytes.begin() + 4 + 644, 4, old.begin() + 4 + 384);
            old.insert(old.end(), bytes.begin() + kHeaderSize, bytes.end());
            bytes = old;
        }
        std::memcpy(bytes.data(), &version, sizeof(version));
        return DecodeJob(bytes, defaults);
    };
    const std::string stored = "/profiles/film.icc", now = "/profiles/now.icc";
    // Each step back loses a field: version 6 has no frameDetection of its own, 5 takes the type
    // of the output from the defaults, and 3 also the input profile.
    const struct {
        int32_t version;
        OutputType type;
        std::string profile;
        int frameDetection;
    } cases[] = {{7, OutputType::Jpeg, stored, 2},
                 {6, OutputType::Jpeg, stored, 1},
                 {5, OutputType::Tiff, stored, 1},
                 {4, OutputType::Tiff, stored, 1},
                 {3, OutputType::Tiff, now, 1}};
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.version);
        const auto job = readAs(expected.version);
        ASSERT_TRUE(job);
        // The path comes from the file in each version, although the defaults name another one.
        EXPECT_EQ(job->output.path, "/out/Holiday");
        EXPECT_EQ(job->output.type, expected.type);
        const JobEntrySettings& settings = job->entries.front().settings;
        EXPECT_EQ(LoadText(settings.colors.inputProfile), expected.profile);
        EXPECT_EQ(settings.frameDetection, expected.frameDetection);
        EXPECT_EQ(settings.findsFrame, 1);
        EXPECT_EQ(settings.fileNumber, expected.version == 7 ? 4 : 0);
    }
    EXPECT_FALSE(readAs(0));
    EXPECT_FALSE(readAs(8));
}

// Files may be damaged, and any program can fill the clipboard.
TEST(JobFile, SurvivesDamage) {
    const std::vector<uint8_t> file = EncodeJob(MakeJob());
    const std::vector<uint8_t> block = EncodeEntries(MakeJob());
    // Each length up to 1500 covers the header and the beginning of the first entry; after that,
    // steps of 97 keep the test short. A job that lacks even its last byte must be refused.
    for (size_t size = 0; size < file.size(); size += size < 1500 ? 1 : 97) {
        EXPECT_FALSE(DecodeJob(std::span(file).first(size), {})) << size;
        // The block of entries may be shorter than the file, and first() must not be asked for
        // more than there is.
        DecodeEntries(std::span(block).first(std::min(size, block.size())));
        ReadJobSource(std::span(file).first(size));
    }
    for (size_t at = 0; at < file.size(); at += at < 2000 ? 1 : 13) {
        // The lowest bit, the highest one and all of them: a slightly wrong number, a negative or
        // huge one, and a wholly different one.
        for (const uint8_t flip : {0x01, 0x80, 0xFF}) {
            std::vector<uint8_t> damaged = file;
            damaged[at] ^= flip;
            const auto job = DecodeJob(damaged, {});
            // Damage may still give a readable job. Encoding it again shows that no field has been
            // taken over that the writer can't handle.
            if (job) EncodeJob(*job);
        }
    }
}

}  // namespace
}  // namespace qm
