#include "engine/preview/preview_frame.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <list>
#include <memory>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/base/math/table_math.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/color_transform_set.h"
#include "engine/frames/cloning_record.h"
#include "engine/image/progress.h"
#include "engine/pipeline/dust_pass.h"
#include "engine/pipeline/final_image.h"
#include "engine/pipeline/retouch_pass.h"
#include "engine/preview/outside_pictures.h"
#include "engine/retouch/cloning/clone_painter.h"
#include "engine/source/resolution_steps.h"
#include "engine/source/session_job.h"
#include "engine/tone/channel_tables.h"
#include "engine/tone/contrast_optimisation.h"
#include "engine/tone/final_tone.h"
#include "engine/tone/gradation_tables.h"

namespace qm {
namespace {

constexpr int32_t kRowsTogether = 16;  // few enough for the processor's own memory

// Room that the next rendering uses again: to get so much memory anew takes longer than all the
// corrections. A rendering within another gets room of its own.
class KeptRows {
 public:
    KeptRows() { std::swap(rows, Kept()); }
    ~KeptRows() { std::swap(rows, Kept()); }
    KeptRows(const KeptRows&) = delete;
    KeptRows& operator=(const KeptRows&) = delete;

    RowBlock rows;

 private:
    static RowBlock& Kept() {
        static thread_local RowBlock kept;
        return kept;
    }
};

// The whole preview as a job, so that masks and places count from its first pixel. Cloned pixels
// still count from the frame.
ImageJob MakeFrameJob(const PreviewPicture& picture, const FrameSettings& settings) {
    FrameSettings frame = settings;
    frame.frameRect = picture.area;
    ForgetCloning(frame);
    ImageJob job =
        MakeImageJob(frame, ImagePurpose::Output, SIZE{picture.Width(), picture.Height()});
    if (std::optional<Cloning> cloning = LoadCloning(settings))
        job.cloning = std::make_shared<const Cloning>(std::move(*cloning));
    return job;
}

// A frame without corrections over the whole preview; `film` may be null.
FrameSettings MakePlainFrame(const PreviewPicture& picture, const FrameSettings* film) {
    FrameSettings frame;
    frame.frameRect = picture.area;
    frame.imageKind = kColorImageKind;
    frame.bitsPerChannel = 8;
    if (film) {
        frame.filmMask = film->filmMask;
        frame.filmMaskByHand = film->filmMaskByHand;
        frame.filmProfileId = film->filmProfileId;
        frame.filmProfilePosition = film->filmProfilePosition;
        frame.filmFamilyCode = film->filmFamilyCode;
        frame.filmColorCastRemoval = film->filmColorCastRemoval;
        frame.filmChannelFactors = film->filmChannelFactors;
    }
    return frame;
}

// For pictures of 8 bits the film curve is a part of the gradation, and comes behind the base.
ImageJob MakeBaseJob(const PreviewPicture& picture, const FrameSettings& plain) {
    ImageJob job = MakeFrameJob(picture, plain);
    if (!picture.IsDeep()) job.film = nullptr;
    return job;
}

// Sharpening is seen as it will be where a pixel of the preview is one of the output; on a smaller
// preview it would look much too strong.
SharpenStage MakeSharpenStage(const ImageJob& job, const FrameSettings& frame) {
    constexpr double kSlack = 0.99;
    const bool isFullSize = job.wholeSize.cx >= kSlack * GetOutputScale(frame).x * job.wholeInches;
    if (!isFullSize || frame.bitsPerChannel == 1) return SharpenStage({});
    const SharpenSettings settings = SharpenSettings::FromJob(job);
    // Lab images keep their grain.
    const bool isLab = GetFinalImageFormat(job).kind == PixelKind::Lab;
    return SharpenStage(isLab && IsGrainMode(settings.mode) ? SharpenSettings{} : settings);
}

template <class Sample>
void ToBytes(const Rows<const Sample>& in, const Rows<uint8_t>& out) {
    const auto count = static_cast<size_t>(in.width);
    for (int32_t y = 0; y < in.count; ++y) {
        for (int32_t plane = 0; plane < in.planes; ++plane) {
            const Sample* const from = in.Row(y, plane);
            uint8_t* const to = out.Row(y, plane);
            if constexpr (sizeof(Sample) == 1) {
                std::copy_n(from, count, to);
            } else {
                for (size_t x = 0; x < count; ++x)
                    to[x] = static_cast<uint8_t>((from[x] + 128) / 257);
            }
        }
    }
}

// Calls `step(firstRow, rows)` for parts of so many rows on all processors. False when one of them
// answered false.
template <class Step>
bool ForRows(int32_t count, const Step& step) {
    std::atomic<bool> isDone = true;
    ParallelRows(
        count,
        [&](int64_t first, int64_t last) {
            for (auto row = static_cast<int32_t>(first); row < last; row += kRowsTogether) {
                const int32_t rows = std::min(kRowsTogether, static_cast<int32_t>(last) - row);
                if (!step(row, rows)) isDone = false;
            }
        },
        kRowsTogether);
    return isDone;
}

bool RenderTones(const PreviewPicture& picture, const InputTones& tones,
                 const Rows<uint8_t>& pixels, int32_t firstRow) {
    const auto render = [&]<class Sample>(const Rows<const Sample>& rows) {
        return ForRows(pixels.count, [&](int32_t row, int32_t count) {
            std::vector<uint8_t> samples(size_t{1} * picture.Width() * count * tones.Planes());
            const Rows<uint8_t> work =
                PlanarRows(samples.data(), picture.Width(), count, tones.Planes());
            const bool isDone = tones.ApplyAll(rows.Part(firstRow + row, count), work);
            PackPreviewRows(work, pixels.Part(row, count));
            return isDone;
        });
    };
    return picture.IsDeep() ? render(picture.rows.As<uint16_t>())
                            : render(picture.rows.As<uint8_t>());
}

}  // namespace

PreviewFrame::PreviewFrame(const PreviewPicture& picture, const FrameSettings& frame)
    : m_picture(picture),
      m_frame(frame),
      m_job(MakeFrameJob(picture, frame)),
      m_sharpen(SharpenSettings{}) {
    if (IsUnprocessed(m_job.frame)) return;
    m_tones.emplace(m_job);
    m_corrections.emplace(m_job);
    m_sharpen = MakeSharpenStage(m_job, frame);
}

void PreviewFrame::Descreen(const DescreenSettings& settings, SIZE size) {
    m_descreening = settings;
    m_descreenedSize = size;
}

bool PreviewFrame::RemoveScreenFrom(RowBlock& rows) const {
    const QuietProgress quiet;
    const std::string& folder = m_job.temporaryFolder;
    auto scan =
        SpooledRows::Create(rows.Width(), rows.Count(), rows.Planes(), rows.SampleBytes(), folder);
    if (!scan) return false;
    std::memcpy(scan->RowData(0), rows.Data(), rows.RowBytes() * static_cast<size_t>(rows.Count()));
    const DescreenedImage image =
        RemoveScreen(std::move(*scan), m_descreenedSize, *m_descreening, folder);
    if (!image.rows) return false;
    rows.Reset(image.rows->Width(), image.rows->Count(), rows.Planes(), rows.SampleBytes());
    std::memcpy(rows.Data(), image.rows->RowData(0),
                rows.RowBytes() * static_cast<size_t>(rows.Count()));
    return true;
}

RECT PreviewFrame::AddCloneSources(const RECT& area) const {
    if (!HasClonedPixels(m_job) || m_descreening) return area;
    RECT frame =
        PlaceCloning(m_frame.frameRect, m_picture.area, {m_picture.Width(), m_picture.Height()})
            .frame;
    ClipRect(frame, {0, 0, m_picture.Width(), m_picture.Height()});
    return JoinRects(area, frame);
}

template <class Work>
void PreviewFrame::ApplyStoredCloning(const RECT& area, RowBlock& work) const {
    const DoubleRect& all = m_picture.area;
    const double inchesX = all.width / m_picture.Width();
    const double inchesY = all.height / m_picture.Height();
    const DoubleRect shown{all.x + area.left * inchesX, all.y + area.top * inchesY,
                           GetRectWidth(area) * inchesX, GetRectHeight(area) * inchesY};
    const SIZE size{work.Width(), work.Count()};
    const ClonePlace place = PlaceCloning(m_frame.frameRect, shown, size);
    const std::vector<CloneStroke>& strokes = m_job.cloning->strokes;

    std::vector<ClonePiece<Work>> pieces{{work.As<Work>(), {0, 0}}};
    std::list<RowBlock> outside;
    FrameSettings plain = m_frame;
    ForgetCloning(plain);
    for (const RECT& source : FindOutsideSources(place, strokes, {0, 0, size.cx, size.cy})) {
        const double scaleX = shown.width / size.cx;
        const double scaleY = shown.height / size.cy;
        const auto picture =
            FindOutsidePicture({shown.x + source.left * scaleX, shown.y + source.top * scaleY,
                                GetRectWidth(source) * scaleX, GetRectHeight(source) * scaleY},
                               {GetRectWidth(source), GetRectHeight(source)});
        if (!picture) continue;
        const PreviewFrame frame(*picture, plain);
        const RECT whole{0, 0, picture->Width(), picture->Height()};
        RowBlock& rows = outside.emplace_back();
        bool isDone = false;
        if (picture->IsDeep()) {
            isDone = frame.RenderTones<Work>(picture->rows.As<uint16_t>(), whole, true, rows);
        } else if constexpr (sizeof(Work) == 1) {  // others aren't delivered with more
            isDone = frame.RenderTones<Work>(picture->rows.As<uint8_t>(), whole, true, rows);
        }
        if (isDone) pieces.push_back({rows.As<Work>(), {source.left, source.top}});
    }
    PaintStrokes<Work>(pieces, place, strokes);
}

bool PreviewFrame::Render(const RECT& area, RowBlock& pixels) const {
    if (const RECT more = AddCloneSources(area); more != area) {
        RowBlock all;
        if (!Render(more, all)) return false;
        pixels.Reset(GetRectWidth(area), GetRectHeight(area), all.Planes(), 1);
        const Rows<uint8_t> part =
            CutRows(all.As<uint8_t>(), {area.left - more.left, area.top - more.top,
                                        area.right - more.left, area.bottom - more.top});
        ToBytes<uint8_t>(part, pixels.As<uint8_t>());
        return true;
    }
    const RowBlock& rows = m_picture.rows;
    if (!m_picture.IsDeep()) return RenderRows<uint8_t>(rows.As<uint8_t>(), area, pixels);
    return m_job.frame.bitsPerChannel == 16
               ? RenderRows<uint16_t>(rows.As<uint16_t>(), area, pixels)
               : RenderRows<uint8_t>(rows.As<uint16_t>(), area, pixels);
}

template <class Work, class Sample>
bool PreviewFrame::RenderTones(const Rows<const Sample>& picture, const RECT& area, bool withColors,
                               RowBlock& work) const {
    const Rows<const Sample> in = CutRows(picture, area);
    work.Reset(in.width, in.count, m_tones->Planes(), sizeof(Work));
    return ForRows(in.count, [&](int32_t row, int32_t count) {
        const Rows<Work> rows = work.As<Work>().Part(row, count);
        if (!m_tones->ApplyAll(in.Part(row, count), rows) ||
            !m_corrections->ApplyBeforeSharpening(rows)) {
            return false;
        }
        if (withColors) {
            m_corrections->ApplyAfterSharpening(
                rows,
                PixelPlace{m_job.frameArea.left + area.left, m_job.frameArea.top + area.top + row});
        }
        return true;
    });
}

template <class Work, class Sample>
bool PreviewFrame::RenderRows(const Rows<const Sample>& picture, const RECT& area,
                              RowBlock& pixels) const {
    if (!HasCorrections()) return false;
    const Rows<const Sample> in = CutRows(picture, area);
    KeptRows kept;
    RowBlock& work = kept.rows;
    const auto makeRoom = [&] { pixels.Reset(work.Width(), work.Count(), work.Planes(), 1); };
    const auto tone = [&](int32_t row, int32_t count) {
        return m_tones->ApplyAll(in.Part(row, count), work.As<Work>().Part(row, count));
    };
    const auto begin = [&](int32_t row, int32_t count) {
        return m_corrections->ApplyBeforeSharpening(work.As<Work>().Part(row, count));
    };
    const auto correct = [&](int32_t row, int32_t count) {
        m_corrections->ApplyAfterSharpening(
            work.As<Work>().Part(row, count),
            PixelPlace{m_job.frameArea.left + area.left, m_job.frameArea.top + area.top + row});
        return true;
    };
    const auto finish = [&](int32_t row, int32_t count) {
        const Rows<uint8_t> finished = pixels.As<uint8_t>().Part(row, count);
        ToBytes<Work>(work.As<Work>().Part(row, count), finished);
        return finished.planes == 3 || FinishGrey(finished);
    };

    // The order of the final image: sharpening comes before the selective corrections, but what
    // needs the whole image comes when all colours are corrected, and sharpening then.
    const bool needsContrast =
        m_job.frame.contrastOptimisationOn != 0 && m_job.frame.bitsPerChannel >= 8;
    // Dust itself isn't removed here.
    const bool sharpensLast = !m_sharpen.IsNeutral() && NeedsDustPass(m_job);
    const bool needsAll = needsContrast || m_descreening.has_value() || HasClonedPixels(m_job) ||
                          HasRedEyes(m_job) || sharpensLast;
    if (!needsAll && m_sharpen.IsNeutral()) {
        work.Reset(in.width, in.count, m_tones->Planes(), sizeof(Work));
        makeRoom();
        return ForRows(in.count, [&](int32_t row, int32_t count) {
            return tone(row, count) && begin(row, count) && correct(row, count) &&
                   finish(row, count);
        });
    }
    if (!RenderTones<Work>(picture, area, needsAll, work)) return false;
    if (m_descreening && !RemoveScreenFrom(work)) return false;
    if (HasClonedPixels(m_job)) ApplyStoredCloning<Work>(area, work);
    if (needsContrast) ApplyPreviewContrast(work.As<Work>(), GetContrastSettings(m_job.frame));
    if (HasRedEyes(m_job)) {
        RemoveRedEyes(m_job, work.As<Work>(),
                      {m_job.frameArea.left + area.left, m_job.frameArea.top + area.top});
    }
    if (!m_sharpen.IsNeutral()) {
        RowBlock sharp;
        sharp.Reset(work.Width(), work.Count(), work.Planes(), sizeof(Work));
        m_sharpen.Apply<Work>(work.As<Work>(), 0, sharp.As<Work>());
        std::swap(work, sharp);
    }
    makeRoom();
    return ForRows(work.Count(), [&](int32_t row, int32_t count) {
        return (needsAll || correct(row, count)) && finish(row, count);
    });
}

// Line art has two tones; grey is seen through its profile.
bool PreviewFrame::FinishGrey(const Rows<uint8_t>& rows) const {
    if (m_job.frame.bitsPerChannel == 1) {
        for (int32_t y = 0; y < rows.count; ++y) {
            uint8_t* const row = rows.Row(y);
            for (int32_t x = 0; x < rows.width; ++x) row[x] = row[x] < 128 ? 0 : 255;
        }
        return true;
    }
    if (!m_job.transforms || !m_job.transforms->greyToWorking) return true;
    Rows<uint8_t> allPlanes = rows;
    allPlanes.planes = 3;
    allPlanes.planeStep = 0;
    return TranslateGrey8ToRgb8(*m_job.transforms->greyToWorking, rows, allPlanes);
}

COLORREF PreviewFrame::Evaluate(COLORREF color, std::optional<POINT> place) {
    if (!HasCorrections()) return color;
    std::array<uint8_t, 3> samples{static_cast<uint8_t>(GetRValue(color)),
                                   static_cast<uint8_t>(GetGValue(color)),
                                   static_cast<uint8_t>(GetBValue(color))};
    const Rows<uint8_t> pixel = PlanarRows(samples.data(), 1, 1, 3);
    Rows<uint8_t> result = pixel;
    result.planes = m_tones->Planes();
    if (m_gradation.empty()) BuildGradation();
    ApplyChannelTables<uint8_t, uint8_t>(m_gradation, pixel, pixel);
    if (!m_job.IsColor()) m_tones->Convert<uint8_t, uint8_t>(pixel, result);
    std::optional<PixelPlace> at;
    if (place) at = {m_job.frameArea.left + place->x, m_job.frameArea.top + place->y};
    m_corrections->ApplyBeforeSharpening(result);
    m_corrections->ApplyAfterSharpening(result, at);
    if (at && HasRedEyes(m_job)) RemoveRedEyes(m_job, result, *at);
    if (result.planes == 1) {
        FinishGrey(result);
        samples[1] = samples[2] = samples[0];
    }
    return RGB(samples[0], samples[1], samples[2]);
}

void PreviewFrame::BuildGradation() {
    ToneContext context = MakeToneContext(m_job);
    // The base has the gamma in force already, and a negative is turned there.
    context.inputProfileInEffect = true;
    context.inputToInternal = kPlainInput;
    const FrameSettings& frame = m_tones->ToneFrame();
    for (int plane = 0; plane < 3; ++plane) {
        const int channel = frame.imageKind == kColorImageKind ? plane + 1 : 0;
        m_gradation.push_back(
            BuildByteToneTable(frame.toneBlocks[channel], frame, channel, context,
                               {.length = 256, .useFilm = false, .gammaDivisor = context.gamma}));
        if (frame.invert && frame.bitsPerChannel == 1) InvertBytes(m_gradation.back());
    }
}

bool RenderPreviewBase(const PreviewPicture& picture, const FrameSettings* film,
                       const Rows<uint8_t>& pixels, int32_t firstRow) {
    const InputTones tones(MakeBaseJob(picture, MakePlainFrame(picture, film)));
    return RenderTones(picture, tones, pixels, firstRow);
}

PackedDib RenderOneColorBase(const PreviewPicture& picture, const FrameSettings& frame) {
    if (frame.imageKind == kColorImageKind) return {};
    FrameSettings plain = MakePlainFrame(picture, &frame);
    plain.imageKind = frame.imageKind;
    if (frame.bitsPerChannel == 1) plain.bitsPerChannel = 1;
    InputTones tones(MakeBaseJob(picture, plain));
    if (!tones.TakesOneColor()) return {};
    tones.SkipGreyMatching();
    PackedDib dib = CreateDib({picture.Width(), picture.Height()});
    if (!dib || !RenderTones(picture, tones, GetDibRows(dib), 0)) return {};
    return dib;
}

bool RenderPlainPreview(const PreviewPicture& picture, const FrameSettings* film,
                        const Rows<uint8_t>& pixels, int32_t firstRow) {
    // Deep pictures get their colours together with their tones.
    if (!picture.IsDeep()) {
        RowBlock plain;
        const RECT area{0, firstRow, picture.Width(), firstRow + pixels.count};
        if (PreviewFrame(picture, MakePlainFrame(picture, film)).Render(area, plain)) {
            PackPreviewRows(std::as_const(plain).As<uint8_t>(), pixels);
            return true;
        }
    }
    return RenderPreviewBase(picture, film, pixels, firstRow);
}

PackedDib RenderPreviewPicture(const PreviewPicture& picture, const FrameSettings& frame) {
    PackedDib dib = CreateDib({picture.Width(), picture.Height()});
    if (!dib) return dib;
    RowBlock pixels;
    if (PreviewFrame(picture, frame).Render(GetDibRect(dib), pixels)) {
        PackPreviewRows(std::as_const(pixels).As<uint8_t>(), GetDibRows(dib));
    } else {
        RenderPreviewBase(picture, &frame, GetDibRows(dib));
    }
    return dib;
}

}  // namespace qm
