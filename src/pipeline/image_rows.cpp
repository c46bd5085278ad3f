/*
 * Rows are pulled in strips through a chain that keeps its place between calls. `Start` opens the
 * file and sets up the steps, and it must succeed before `Read`. `Read` asks `ReadQuiet`, which
 * asks `ReadScaled`, which feeds source rows to a resampler. Samples of 8 bits get their tones
 * from tables before scaling, while 16-bit samples may pass a tone chain after it; grey that is
 * made from colour is mixed last. The constructor settles which channels are read, and the later
 * steps rely on its changed copy of the job.
 */
#include "pipeline/image_rows.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "base/parallel.h"
#include "formats/image_reader.h"
#include "formats/reader_colors.h"
#include "selective/grey_conversion.h"
#include "tone/final_tone.h"
#include "tone/gradation_tables.h"
#include "tone/table_math.h"

namespace qm {
namespace {

// The filters from red on are one more than the index of their channel, so `filter - 1` finds the
// plane.
enum ColorFilter { kWhiteFilter = 0, kRedFilter = 1, kGreenFilter = 2, kBlueFilter = 3 };

constexpr int64_t kReaderBufferBytes = 100'000;
// Encoded pictures are taken to have this gamma; a frame's tables change it to the one in force.
constexpr double kEncodedGamma = 2.2;

// Maps linear levels to encoded bytes: with 256 entries, entry 64 is 255 * (64 / 255)^(1 / 2.2),
// rounded to 136. The length must be at least 2, since `length - 1` divides.
std::vector<uint8_t> BuildEncodedGammaTable(size_t length) {
    std::vector<uint8_t> table(length);
    for (size_t i = 0; i < length; ++i) {
        const double level = static_cast<double>(i) / static_cast<double>(length - 1);
        table[i] = static_cast<uint8_t>(std::lround(255 * std::pow(level, 1 / kEncodedGamma)));
    }
    return table;
}

// A table of more than 256 entries can't pass, because a byte never equals an index above 255.
bool IsIdentity(const std::vector<uint8_t>& table) {
    for (size_t i = 0; i < table.size(); ++i) {
        if (table[i] != i) return false;
    }
    return true;
}

}  // namespace

// `m_isGrey` and `m_outputBits` come from the job as it was given. They go on telling what `Read`
// delivers after the frame in `m_job` has been changed to tell what is read.
ImageRows::ImageRows(const ImageJob& job)
    : m_job(job), m_isGrey(!job.IsColor()), m_outputBits(job.frame.bitsPerChannel) {
    const GeneralSettings& settings = job.settings;
    const bool isNegative = settings.internalNegative != 0;
    const int filter = settings.specialColourFilter;
    const bool isPreview = job.purpose == ImagePurpose::Preview;
    FrameSettings& frame = m_job.frame;
    // Grey is mixed from three channels when no single filter is chosen, and for negatives and
    // final camera raw images whatever the filter is. Images of 1 bit stay out of this and read
    // one channel.
    m_greyFromColor =
        m_isGrey && m_outputBits >= 8 &&
        (filter == kWhiteFilter || isNegative || (job.source.isCameraRaw && !isPreview));
    if (m_greyFromColor) {
        // The channels are read as colour but belong to a grey image, so each gets the master
        // curve. With curves of their own they would shift against each other before they are
        // mixed.
        for (int channel = kRedTone; channel <= kBlueTone; ++channel) {
            frame.toneBlocks[channel] = frame.toneBlocks[kMasterTone];
        }
        frame.imageKind = kColorImageKind;
    }
    // A negative's colours are turned by its film curves, which know no input profile.
    if (isNegative) m_job.settings.cmsInputToInternal = 1;

    if (m_job.IsColor()) {
        m_channels = {0, 1, 2};
    } else if (filter == kWhiteFilter) {
        m_channels = {1};  // line art: green holds most of the lightness
    } else {
        m_channels = {filter - 1};
    }
}

ImageRows::~ImageRows() = default;

// Answers null with `error` set on failure. No reader at all counts as a deleted file, a reader
// that isn't open as one that can't be opened, and a failure to read the header or to start the
// rows as a file error.
std::unique_ptr<ImageReader> ImageRows::OpenReader(int& error) const {
    auto reader = OpenImageFile(m_job.source.path, 0, m_job.source.useReducedImage);
    error = !reader ? kImageFileDeleted : !reader->IsOpen() ? kCannotOpenImageFile : kNoImageError;
    if (error != kNoImageError) return nullptr;
    auto colors = std::make_shared<ReaderColors>(
        MakeReaderColors(m_job.settings, DescribeTonePicture(m_job.source)));
    // The road matches the colours itself, after scaling.
    colors->matchLater = true;
    reader->SetColors(std::move(colors));
    reader->AllowDeepSamples();
    reader->AllowCmyk();
    // The tone chain takes 16-bit samples even when the frame wants 8 bits. `Start` therefore has
    // to settle `m_deepTones` before it calls this method.
    reader->SetOutputBits(m_deepTones || m_job.frame.bitsPerChannel == 16 ? 16 : 8);
    ImageFileInfo info;
    if (reader->ReadImageInfo(&info) != kReadDone || reader->StartRows(kReaderBufferBytes) != 0) {
        error = kImageFileError;
        return nullptr;
    }
    return reader;
}

int ImageRows::Start() {
    const JobSource& source = m_job.source;
    FrameSettings& frame = m_job.frame;
    const int mode = m_job.settings.cmsInputToInternal;
    const bool keepsSamples = frame.hdrOutput != 0 || m_job.purpose == ImagePurpose::Preview;
    // When three channels are read, also for a later grey, modes 1 to 4 lead to the tone chain. A
    // single channel takes it for 16-bit output, except for HDR output and previews, whose samples
    // go on without it.
    if (source.isDeep &&
        (m_job.IsColor() ? mode >= 1 && mode <= 4 : frame.bitsPerChannel == 16 && !keepsSamples)) {
        FinalToneInput input;
        input.picture = DescribeTonePicture(source);
        input.pictureTransform = m_job.assignedTransform;
        m_deepTones = PrepareFinalTone(m_job, input);
    }

    int error = kNoImageError;
    std::unique_ptr<ImageReader> reader = OpenReader(error);
    if (!reader) return error;
    const int sampleBytes = reader->SampleBytes();
    // This needs the opened reader, whose channel curves go into the tables, and must come before
    // the reader is moved into `m_source` below.
    if (sampleBytes == 1) {
        BuildSourceTables(*reader, MakeToneContext(m_job.settings, DescribeTonePicture(source)));
    }

    ResampleSizes sizes;
    sizes.planes = static_cast<int32_t>(m_channels.size());
    sizes.sourceWidth = source.area.right - source.area.left;
    sizes.sourceHeight = source.area.bottom - source.area.top;
    sizes.outputWidth = m_job.outputWidth;
    sizes.outputHeight = m_job.outputHeight;
    const bool isPreview = m_job.purpose == ImagePurpose::Preview;
    sizes.useKernels = m_job.settings.generalInterpolation != 0 && !isPreview;
    sizes.widthTolerance = isPreview ? 0 : 8;
    // One of the two resamplers is made, and `ReadScaled` later tells the type of the samples by
    // which one exists.
    if (sampleBytes == 2) {
        m_resampler16.emplace(sizes);
    } else {
        m_resampler8.emplace(sizes);
    }
    if (source.isCameraRaw && !isPreview && sampleBytes == 2 && m_channels.size() == 3) {
        m_noiseReduction.emplace(NoiseReductionSettings::FromJob(m_job));
        // Without a stage `ReadQuiet` hands on the scaled rows directly, so neutral settings cost
        // neither a window nor rows read ahead.
        if (m_noiseReduction->IsNeutral()) {
            m_noiseReduction.reset();
        } else {
            m_noiseWindow.emplace(m_noiseReduction->ContextRows(), m_job.outputHeight);
        }
    }
    m_source = std::make_unique<SourceRows>(std::move(reader), source.area, m_channels);
    return kNoImageError;
}

// Tone curves of pictures that are read with 8 bits. They act on the samples of the file, before
// these are scaled.
void ImageRows::BuildSourceTables(ImageReader& reader, const ToneContext& context) {
    const FrameSettings& frame = m_job.frame;
    for (size_t plane = 0; plane < m_channels.size(); ++plane) {
        // Colour planes 0, 1 and 2 use tone blocks 1, 2 and 3; a single plane uses block 0,
        // whichever channel of the file it comes from.
        const int channel = m_job.IsColor() ? static_cast<int>(plane) + 1 : 0;
        const ToneChannelBlock& block = frame.toneBlocks[channel];
        if (m_job.source.isDeep) {
            // The tables of a deep picture have an entry for each 16-bit level and go to the
            // reader, which delivers bytes. `m_tables` stays empty then, so that tones aren't
            // applied twice.
            const int curveChannel = m_job.source.info.info.channels == 3 ? m_channels[plane] : 0;
            const ChannelCurve& curve = reader.GetChannelCurve(curveChannel);
            std::vector<uint8_t> table =
                BuildByteToneTable(block, frame, channel, 65536, context.negative,
                                   m_job.settings.generalGamma48Bit, context);
            if (curve.bits == 16) {
                std::vector<uint8_t> composed(table.size());
                ComposeByteWithInverse16(composed, table, curve.values, 65536);
                table = std::move(composed);
            }
            reader.SetChannelTable(std::move(table), m_channels[plane]);
        } else {
            const std::vector<uint8_t> tones =
                BuildByteToneTable(block, frame, channel, 256, context.negative, 1.0, context);
            std::vector<uint8_t> table(256);
            ComposeWithInverse(table, tones, BuildEncodedGammaTable(256));
            // An empty table means that nothing has to be done. It is still added, because
            // `m_tables` is indexed by plane.
            if (IsIdentity(table)) table.clear();
            m_tables.push_back(std::move(table));
        }
    }
}

// Changes the rows in place. For 16-bit samples there are no tables, so the loop doesn't run and
// the view as bytes isn't used.
void ImageRows::ApplySourceTables(RowBlock& block) const {
    const Rows<uint8_t> rows = block.As<uint8_t>();
    for (size_t plane = 0; plane < m_tables.size(); ++plane) {
        const std::vector<uint8_t>& table = m_tables[plane];
        if (table.empty()) continue;
        ParallelRows(
            rows.count,
            [&](int64_t first, int64_t last) {
                for (int64_t y = first; y < last; ++y) {
                    uint8_t* const row =
                        rows.Row(static_cast<int32_t>(y), static_cast<int32_t>(plane));
                    for (int32_t x = 0; x < rows.width; ++x) row[x] = table[row[x]];
                }
            },
            16);
    }
}

// Cuts the count at the end of the image: with 100 rows of output and 96 scaled, a request for 16
// gives 4.
int ImageRows::ReadScaled(int32_t count, RowBlock& rows) {
    count = std::min(count, m_job.outputHeight - m_rowsScaled);
    const auto read = [&](auto& resampler, auto sample) {
        using Sample = decltype(sample);
        // The resampler tells how many source rows the wanted output needs in total, counted from
        // the top. Rows left from an earlier call count too, so a call may read no new block at
        // all.
        while (resampler.AddedRows() < resampler.SourceRowsFor(m_rowsScaled + count)) {
            std::unique_ptr<RowBlock> block = m_source->Next();
            if (!block) return static_cast<int>(kImageFileError);
            ApplySourceTables(*block);
            resampler.AddRows(std::as_const(*block).As<Sample>());
            m_source->Recycle(std::move(block));
        }
        rows.Reset(m_job.outputWidth, count, static_cast<int32_t>(m_channels.size()),
                   sizeof(Sample));
        resampler.TakeRows(rows.As<Sample>());
        m_rowsScaled += count;
        return static_cast<int>(kNoImageError);
    };
    return m_resampler16 ? read(*m_resampler16, uint16_t{}) : read(*m_resampler8, uint8_t{});
}

// Noise reduction looks at rows around the one it works on, so scaling runs ahead of what is
// delivered. That is why `m_rowsScaled` and `m_rowsRead` are counted apart.
int ImageRows::ReadQuiet(int32_t count, RowBlock& rows) {
    if (!m_noiseReduction) return ReadScaled(count, rows);
    while (m_noiseWindow->ReadyRows() < count) {
        // `rows` serves as the scratch block for filling the window, and is set up anew for the
        // result below.
        if (const int error = ReadScaled(count, rows); error != kNoImageError) return error;
        m_noiseWindow->Add(rows);
    }
    RowBlock& all = m_noiseWindow->All();
    rows.Reset(all.Width(), count, all.Planes(), all.SampleBytes());
    m_noiseReduction->Apply(all.As<uint16_t>(), m_noiseWindow->NextRow(), rows.As<uint16_t>());
    m_noiseWindow->Advance(count);
    return kNoImageError;
}

int ImageRows::Read(int32_t count, RowBlock& rows) {
    count = std::min(count, m_job.outputHeight - m_rowsRead);
    if (count <= 0) {
        rows.Reset(m_job.outputWidth, 0, Planes(), SampleBytes());
        return kNoImageError;
    }
    // Tones may change the size of a sample and grey changes the number of planes, so both need a
    // source apart from the target. Otherwise the rows are read straight into the caller's block.
    const bool needsCopy = m_deepTones || m_greyFromColor;
    RowBlock& scaled = needsCopy ? m_scaled : rows;
    if (const int error = ReadQuiet(count, scaled); error != kNoImageError) return error;
    m_rowsRead += count;

    if (m_deepTones) {
        RowBlock toned;
        RowBlock& target = m_greyFromColor ? toned : rows;
        target.Reset(scaled.Width(), count, scaled.Planes(), SampleBytes());
        // The parts run in parallel and may fail independently. Each can only clear the flag, so
        // one failure is enough to reject the strip.
        std::atomic<bool> isDone = true;
        ParallelRows(count, [&](int64_t first, int64_t last) {
            const auto number = static_cast<int32_t>(last - first);
            const auto top = static_cast<int32_t>(first);
            const Rows<const uint16_t> in = scaled.As<uint16_t>().Part(top, number);
            const bool isPartDone =
                SampleBytes() == 2 ? m_deepTones->Apply(in, target.As<uint16_t>().Part(top, number))
                                   : m_deepTones->Apply(in, target.As<uint8_t>().Part(top, number));
            if (!isPartDone) isDone = false;
        });
        if (!isDone) return kImageConversionFailed;
        // `MakeGrey` reads from `m_scaled`, so the toned colours have to take the place of the
        // untoned ones.
        if (m_greyFromColor) std::swap(m_scaled, toned);
    }
    if (m_greyFromColor) MakeGrey(m_scaled, rows);
    return kNoImageError;
}

void ImageRows::MakeGrey(const RowBlock& color, RowBlock& grey) const {
    grey.Reset(color.Width(), color.Count(), 1, color.SampleBytes());
    static const GreyConversion kMeanOfChannels(GreyConversionSettings{.mode = 0});
    const GreyConversion& conversion =
        m_job.greyConversion ? *m_job.greyConversion : kMeanOfChannels;
    const int filter = m_job.settings.specialColourFilter;
    const auto convert = [&](auto sample) {
        using Sample = decltype(sample);
        const Rows<const Sample> in = color.As<Sample>();
        const Rows<Sample> out = grey.As<Sample>();
        // An inactive conversion leaves the choice to the filter: filter 2 copies plane 1
        // unchanged. The white filter names no single plane, so the conversion runs in any case.
        if (!conversion.IsActive() && filter != kWhiteFilter) {
            for (int32_t row = 0; row < in.count; ++row) {
                std::copy_n(in.Row(row, filter - 1), in.width, out.Row(row));
            }
        } else {
            ParallelRows(in.count, [&](int64_t first, int64_t last) {
                const auto number = static_cast<int32_t>(last - first);
                const auto top = static_cast<int32_t>(first);
                conversion.Apply(in.Part(top, number), out.Part(top, number));
            });
        }
    };
    color.SampleBytes() == 2 ? convert(uint16_t{}) : convert(uint8_t{});
}

}  // namespace qm
