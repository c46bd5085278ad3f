#include "engine/layout/layout_document.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>

#include "engine/base/files/file_names.h"
#include "engine/base/text/number_text.h"
#include "engine/layout/frames_on_page.h"
#include "engine/settings/pref_record.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr std::string_view kRootName = "PrintDialog";
constexpr std::string_view kExportName = "PictureExport";
constexpr std::string_view kCurrentPageName = "Active_Frame";
constexpr std::string_view kPageName = "Print_Page";
constexpr std::string_view kFrameName = "Frame_on_Page";
constexpr std::string_view kPositionName = "Frame_Position";
constexpr std::string_view kBorderName = "ImageFrame";
constexpr std::string_view kTextName = "Frame_Text";
constexpr std::string_view kInnerTextName = "Frame_InnerText";
constexpr std::string_view kTextStringName = "Text_String";
constexpr std::string_view kFontName = "Text_Font";
constexpr std::string_view kForcedHeightName = "Force_lfHeight";
constexpr std::string_view kTextOrientationName = "Text_Orientierung";
constexpr std::string_view kOverflowName = "Text_HeightWarning";
constexpr std::string_view kPictureName = "Frame_Picture";
constexpr std::string_view kPictureRectName = "Picture_Thumb_Pos";
constexpr std::string_view kFrameRectName = "Picture_Frame_Pos";
constexpr std::string_view kPathName = "Picture_Name";
constexpr std::string_view kDisplayPathName = "Picture_SaveName";
constexpr std::string_view kTimeTakenName = "Picture_TimeTaken";
constexpr std::string_view kPixelSampleName = "Picture_PixelSample";
constexpr std::string_view kOrientationName = "Picture_Orientation";
constexpr std::string_view kClickedOrientationName = "Picture_Clicked_Orientation";
constexpr std::string_view kQuarterTurnsName = "Rotate";
constexpr std::string_view kGuidesName = "Guides";
constexpr std::string_view kGuideName = "Guide_Data";
constexpr int32_t kGuidesVersion = 3;
constexpr double kPerMm = 100;  // the two rectangles of a picture are whole hundredths

constexpr PrefKey<LayoutFrame> kLabelKeys[] = {
    Key<&LayoutFrame::frameLabel, Text>("PD_OriginID"),
    Key<&LayoutFrame::isSelectable, Flag>("Is_Selectable"),
    Key<&LayoutFrame::isSelected, Flag>("Is_Selected"),
    Key<&LayoutFrame::isHighlighted, Flag>("Is_Selected_Temp"),
};
constexpr PrefKey<DoubleRect> kPositionKeys[] = {
    Key<&DoubleRect::x, double>("Position_X"),
    Key<&DoubleRect::y, double>("Position_Y"),
    Key<&DoubleRect::width, double>("Position_H"),
    Key<&DoubleRect::height, double>("Position_V"),
};
constexpr PrefKey<LayoutFrame> kCropKeys[] = {
    Key<&LayoutFrame::croppingMode, Flag>("Frame_CropMode"),
};
constexpr PrefKey<ImageFrame> kBorderKeys[] = {
    Key<&ImageFrame::on, Flag>("ImageFrame_Used"),
    Key<&ImageFrame::size, uint32_t>("ImageFrame_Size"),
    Key<&ImageFrame::distance, int32_t>("ImageFrame_Distance"),
    Key<&ImageFrame::red, uint16_t>("ImageFrame_ColorR"),
    Key<&ImageFrame::green, uint16_t>("ImageFrame_ColorG"),
    Key<&ImageFrame::blue, uint16_t>("ImageFrame_ColorB"),
};
constexpr PrefKey<LayoutFrame> kTextFrameKeys[] = {
    Key<&LayoutFrame::isTextFrame, Flag>("isFreeText"),
};
constexpr PrefKey<FrameTextBlock> kTextKeys[] = {
    Key<&FrameTextBlock::position, int32_t>("Text_Placement"),
    Key<&FrameTextBlock::alignment, int32_t>("Text_Alignment"),
};
constexpr PrefKey<TextStyle> kFontKeys[] = {
    Key<&TextStyle::pointSize, int16_t>("FontSize"),
};
constexpr PrefKey<TextStyle> kFontLookKeys[] = {
    Key<&TextStyle::underline, Flag>("FontUnderline"),
    Key<&TextStyle::strikeout, Flag>("FontStrikeout"),
    Key<&TextStyle::faceName, Text>("FontName"),
    Key<&TextStyle::color, uint32_t>("FontColor"),
};
constexpr std::string_view kFontStyleName = "FontStyle";
constexpr PrefKey<FrameTextBlock> kTextOrientationKeys[] = {
    Key<&FrameTextBlock::isMirroredH, Flag>("Flip_H"),
    Key<&FrameTextBlock::isMirroredV, Flag>("Flip_V"),
    Key<&FrameTextBlock::quarterTurns, int16_t>("Rotate"),
};
constexpr PrefKey<FrameTextBlock> kPlainTextKeys[] = {
    Key<&FrameTextBlock::plainText, Text>("Text_Plain"),
};
constexpr PrefKey<LayoutFrame> kLayerKeys[] = {
    Key<&LayoutFrame::isTemplateFrame, Flag>("isTemplateThumb"),
    Key<&LayoutFrame::layerNumber, uint32_t>("Unique_Id"),
    Key<&LayoutFrame::linkedLayer, uint32_t>("Template_Partner_Id"),
    // Of texts and places of templates; pictures have theirs with their orientation.
    Key<&LayoutFrame::angle, double>("Frame_Angle"),
};
constexpr PrefKey<RECT> kRectKeys[] = {
    Key<&RECT::left, int32_t>("Position_Left"),
    Key<&RECT::top, int32_t>("Position_Top"),
    Key<&RECT::right, int32_t>("Position_Right"),
    Key<&RECT::bottom, int32_t>("Position_Bottom"),
};
constexpr PrefKey<SIZE> kPixelsKeys[] = {
    Key<&SIZE::cx, int32_t>("Picture_Width"),
    Key<&SIZE::cy, int32_t>("Picture_Height"),
};
constexpr PrefKey<LayoutFrame> kMirrorKeys[] = {
    Key<&LayoutFrame::isMirroredH, Flag>("Flip_H"),
    Key<&LayoutFrame::isMirroredV, Flag>("Flip_V"),
};
constexpr PrefKey<LayoutFrame> kAngleKeys[] = {
    Key<&LayoutFrame::angle, double>("Angle"),
};
constexpr PrefKey<GridSettings> kGridKeys[] = {
    Key<&GridSettings::isShown, Flag>("Grids_Active"),
    Key<&GridSettings::mode, int32_t>("Grid_Type"),
    Key<&GridSettings::unit, int32_t>("Grid_Units"),
    Key<&GridSettings::offsetX, double>("Grid_OffsetX"),
    Key<&GridSettings::offsetY, double>("Grid_OffsetY"),
    Key<&GridSettings::spacingX, double>("Grid_ValueX"),
    Key<&GridSettings::spacingY, double>("Grid_ValueY"),
};
constexpr std::string_view kGridColorNames[] = {"Grid_Color_R", "Grid_Color_G", "Grid_Color_B"};
constexpr PrefKey<PageLayout> kSwitchKeys[] = {
    Key<&PageLayout::textBoxesShown, Flag>("TextBoxes_Active"),
    Key<&PageLayout::templatesShown, Flag>("Templates_Active"),
    Key<&PageLayout::guidesShown, Flag>("Guides_Active"),
};
constexpr PrefKey<PageGuide> kGuideKeys[] = {
    Key<&PageGuide::isHorizontal, Flag>("IsHorizontal"),
    Key<&PageGuide::page, int16_t>("PageId"),
    Key<&PageGuide::position, double>("PosInMM"),
};

// --- Writing --------------------------------------------------------------------------------

// Adds elements below one node and remembers whether all found room.
class NodeWriter {
 public:
    NodeWriter(PrefNode& node, PrefResult& result) : m_node(node), m_result(result) {}

    template <class Record>
    void Fields(PrefKeys<Record> keys, const Record& record) {
        Take(WritePrefRecord(keys, record, m_node));
    }
    void Number(std::string_view name, double value) {
        Take(addPrefChildNumber(m_node, name, value));
    }
    void Bool(std::string_view name, uint8_t value) { Take(addPrefChildBool(m_node, name, value)); }
    void Text(std::string_view name, std::string_view text) {
        Take(addPrefChildString(m_node, name, text));
    }
    // An element with elements of its own; those of one name may stand there several times.
    NodeWriter Node(std::string_view name) {
        Take(addPrefChild(m_node, name, Repeats::kAllowed));
        return {m_result == PrefResult::Done ? m_node.Last() : m_node, m_result};
    }
    NodeWriter NumberedNode(std::string_view name, int number) {
        Take(addPrefChildNumber(m_node, name, number, Repeats::kAllowed));
        return {m_result == PrefResult::Done ? m_node.Last() : m_node, m_result};
    }

 private:
    void Take(PrefResult result) {
        if (m_result == PrefResult::Done) m_result = result;
    }
    PrefNode& m_node;
    PrefResult& m_result;
};

RECT ToHundredths(const DoubleRect& rect) {
    const auto whole = [](double mm) { return static_cast<int32_t>(std::lround(mm * kPerMm)); };
    return {whole(rect.x), whole(rect.y), whole(rect.x + rect.width), whole(rect.y + rect.height)};
}

void WriteText(NodeWriter node, const FrameTextBlock& block, bool showOverflowMark) {
    if (!block.IsEmpty()) node.Text(kTextStringName, WriteRtf(block.text));
    node.Fields(kTextKeys, block);
    NodeWriter font = node.Node(kFontName);
    font.Number("FontVersion", 1);
    font.Fields(kFontKeys, block.style);
    font.Number(kFontStyleName, StyleBits(block.style));
    font.Fields(kFontLookKeys, block.style);
    if (block.style.forcedHeight != 0) font.Number(kForcedHeightName, block.style.forcedHeight);
    node.Node(kTextOrientationName).Fields(kTextOrientationKeys, block);
    node.Bool(kOverflowName, showOverflowMark);
    if (!block.plainText.empty()) node.Fields(kPlainTextKeys, block);
}

void WritePicture(NodeWriter node, const LayoutFrame& frame, const PictureCopies* copies) {
    node.Node(kPictureRectName).Fields(kRectKeys, ToHundredths(frame.pictureRectMm));
    node.Node(kFrameRectName).Fields(kRectKeys, ToHundredths(frame.pageRectMm));
    if (!frame.IsPicture()) return;
    node.Number("Picture_PreferSaveSpec", 0);
    node.Number("Picture_DoubleFileFlag", 0);
    node.Number("Picture_LoadPrioity", 0);
    node.Number("Picture_NeedLoadThumbnail", 1);
    node.Number("Picture_Mark_Type", 0);
    node.Number("Picture_isReadable", 1);
    node.Number("Picture_Scale_External", 1);
    if (!frame.picturePath.empty()) {
        const auto copy =
            copies ? copies->find(frame.picturePath) : PictureCopies::const_iterator();
        const bool isBeside = copies && copy != copies->end();
        node.Text(kPathName, isBeside ? ExtractPathFileName(copy->second) : frame.picturePath);
        const bool isCopied = isBeside && copy->second != frame.picturePath;
        const bool isFirstCopy = isCopied && frame.displayPath.empty();
        const std::string& display = isFirstCopy ? frame.picturePath : frame.displayPath;
        if (!display.empty()) node.Text(kDisplayPathName, display);
        if (!frame.timeTaken.empty()) node.Text(kTimeTakenName, frame.timeTaken);
        if (frame.pixelSample != 0)
            node.Text(kPixelSampleName, std::to_string(std::bit_cast<int64_t>(frame.pixelSample)));
    }
    NodeWriter orientation = node.Node(kOrientationName);
    orientation.Fields(kMirrorKeys, frame);
    orientation.Bool(kQuarterTurnsName, 0);
    orientation.Fields(kAngleKeys, frame);
    NodeWriter clicked = node.Node(kClickedOrientationName);
    clicked.Fields(kMirrorKeys, frame);
    clicked.Number(kQuarterTurnsName, frame.uprightTurns);
    node.Fields(kPixelsKeys, frame.pictureSize);
}

void WriteFrame(NodeWriter node, const LayoutFrame& frame, const PictureCopies* copies) {
    node.Fields(kLabelKeys, frame);
    node.Node(kPositionName).Fields(kPositionKeys, frame.pageRectMm);
    node.Fields(kCropKeys, frame);
    for (const ImageFrame& border : frame.borders)
        node.Node(kBorderName).Fields(kBorderKeys, border);
    node.Fields(kTextFrameKeys, frame);
    WriteText(node.Node(kTextName), frame.outerText, frame.showOverflowMark);
    if (frame.innerText != FrameTextBlock())
        WriteText(node.Node(kInnerTextName), frame.innerText, frame.showOverflowMark);
    node.Fields(kLayerKeys, frame);
    WritePicture(node.Node(kPictureName), frame, copies);
}

void WriteGuides(NodeWriter node, const PageLayout& layout) {
    node.Number("Guides_VersionId", kGuidesVersion);
    node.Fields(kGridKeys, layout.grid);
    for (int i = 0; i < 3; ++i)
        node.Bool(kGridColorNames[i], static_cast<uint8_t>(layout.grid.color >> (8 * i)));
    node.Fields(kSwitchKeys, layout);
    node.Number("Guides_Count", static_cast<double>(layout.guides.size()));
    for (const PageGuide& guide : layout.guides) {
        NodeWriter data = node.Node(kGuideName);
        data.Bool("Used", 1);
        data.Fields(kGuideKeys, guide);
    }
}

// --- Reading --------------------------------------------------------------------------------

template <class Record>
Record ReadChild(PrefKeys<Record> keys, const PrefNode& parent, std::string_view name) {
    Record record{};
    if (const PrefNode* const node = parent.Find(name)) ReadPrefRecord(keys, *node, record);
    return record;
}

template <class Number>
Number ReadNumber(const PrefNode& parent, std::string_view name, Number otherwise) {
    const PrefNode* const node = parent.Find(name);
    return node ? node->Number<Number>().value_or(otherwise) : otherwise;
}

DoubleRect FromHundredths(const RECT& rect) {
    return {rect.left / kPerMm, rect.top / kPerMm, (double{1} * rect.right - rect.left) / kPerMm,
            (double{1} * rect.bottom - rect.top) / kPerMm};
}

void ReadText(const PrefNode& node, FrameTextBlock& block) {
    ReadPrefRecord(kTextKeys, node, block);
    ReadPrefRecord(kPlainTextKeys, node, block);
    block.position = static_cast<TextPosition>(std::clamp(static_cast<int>(block.position), 1, 4));
    block.alignment =
        static_cast<TextAlignment>(std::clamp(static_cast<int>(block.alignment), 1, 3));
    if (const PrefNode* const font = node.Find(kFontName)) {
        ReadPrefRecord(kFontKeys, *font, block.style);
        ReadPrefRecord(kFontLookKeys, *font, block.style);
        block.style.pointSize = std::clamp(block.style.pointSize, 1, 1000);
        SetStyleBits(block.style, ReadNumber<int32_t>(*font, kFontStyleName, 0));
        block.style.forcedHeight = ReadNumber<int16_t>(*font, kForcedHeightName, 0);
    }
    if (const PrefNode* const orientation = node.Find(kTextOrientationName)) {
        ReadPrefRecord(kTextOrientationKeys, *orientation, block);
        block.quarterTurns &= 3;
    }
    const PrefNode* const rtf = node.Find(kTextStringName);
    if (!rtf) return;
    if (auto text = ParseRtf(rtf->Text())) block.text = std::move(*text);
}

void ReadPicture(const PrefNode& node, const std::string& exportFolder, LayoutFrame& frame) {
    frame.pictureRectMm = RestorePictureRect(
        frame.pageRectMm, FromHundredths(ReadChild<RECT>(kRectKeys, node, kFrameRectName)),
        FromHundredths(ReadChild<RECT>(kRectKeys, node, kPictureRectName)));
    ReadPrefRecord(kPixelsKeys, node, frame.pictureSize);
    if (const PrefNode* const display = node.Find(kDisplayPathName))
        frame.displayPath = display->Text();
    if (const PrefNode* const path = node.Find(kPathName)) {
        if (exportFolder.empty())
            frame.picturePath = path->Text();
        else if (IsPlainFileName(path->Text()))
            frame.picturePath = exportFolder + path->Text();
    }
    if (const PrefNode* const taken = node.Find(kTimeTakenName)) frame.timeTaken = taken->Text();
    if (const PrefNode* const sample = node.Find(kPixelSampleName))
        frame.pixelSample = std::bit_cast<uint64_t>(ParseInteger(sample->Text()).value_or(0));
    if (const PrefNode* const orientation = node.Find(kOrientationName)) {
        ReadPrefRecord(kMirrorKeys, *orientation, frame);
        ReadPrefRecord(kAngleKeys, *orientation, frame);
        frame.angle += 90 * (ReadNumber<int>(*orientation, kQuarterTurnsName, 0) & 3);
    }
    if (const PrefNode* const clicked = node.Find(kClickedOrientationName))
        frame.uprightTurns = ReadNumber<int>(*clicked, kQuarterTurnsName, 0) & 3;
}

LayoutFrame ReadFrame(const PrefNode& node, const std::string& exportFolder) {
    LayoutFrame frame;
    for (const auto keys :
         {PrefKeys<LayoutFrame>(kLabelKeys), PrefKeys<LayoutFrame>(kCropKeys),
          PrefKeys<LayoutFrame>(kTextFrameKeys), PrefKeys<LayoutFrame>(kLayerKeys)})
        ReadPrefRecord(keys, node, frame);
    frame.pageRectMm = ReadChild<DoubleRect>(kPositionKeys, node, kPositionName);
    size_t border = 0;
    for (const PrefNode& child : node.Children()) {
        if (child.Name() == kBorderName && border < frame.borders.size())
            ReadPrefRecord(kBorderKeys, child, frame.borders[border++]);
    }
    if (const PrefNode* const text = node.Find(kTextName)) {
        ReadText(*text, frame.outerText);
        frame.showOverflowMark = ReadNumber<int>(*text, kOverflowName, 1) != 0;
    }
    if (const PrefNode* const text = node.Find(kInnerTextName)) ReadText(*text, frame.innerText);
    if (const PrefNode* const picture = node.Find(kPictureName))
        ReadPicture(*picture, exportFolder, frame);
    return frame;
}

void ReadGuides(const PrefNode& node, PageLayout& layout) {
    ReadPrefRecord(kGridKeys, node, layout.grid);
    ReadPrefRecord(kSwitchKeys, node, layout);
    layout.grid.color = 0;
    for (int i = 0; i < 3; ++i)
        layout.grid.color |= static_cast<COLORREF>(ReadNumber<uint8_t>(node, kGridColorNames[i], 0))
                             << (8 * i);
    for (const PrefNode& child : node.Children()) {
        if (child.Name() != kGuideName || ReadNumber<int>(child, "Used", 0) == 0) continue;
        PageGuide guide;
        ReadPrefRecord(kGuideKeys, child, guide);
        layout.guides.push_back(guide);
    }
}

// --- Exporting ------------------------------------------------------------------------------

struct PictureCopy {
    std::string source;
    std::string target;
};

// The copies take their places when all of them are there, so that who cancels or has no room for
// them still has the older export whole.
void CopyPictures(const std::vector<PictureCopy>& pictures, const CopyProgress& progress,
                  LayoutExport& result) {
    const auto sizeOf = [](const PictureCopy& picture) {
        const std::optional<FileStatus> status = GetFileStatus(picture.source);
        return status ? status->size : 0;
    };
    const auto newFile = [](const PictureCopy& picture) { return picture.target + ".part"; };
    const auto isDiskFull = [&](const PictureCopy& picture) {
        const auto room = GetFreeDiskSpace(SplitPath(picture.target).folder);
        return room && *room < sizeOf(picture);
    };
    int64_t total = 0, done = 0;
    bool isStopped = false;
    for (const PictureCopy& picture : pictures) total += sizeOf(picture);
    for (const PictureCopy& picture : pictures) {
        const auto report = [&](int64_t bytes, int64_t) {
            result.wasCancelled = progress && !progress(done + bytes, total);
            return !result.wasCancelled;
        };
        const bool isCopied = CopyFileReportingProgress(picture.source, newFile(picture), report);
        if (!isCopied && !result.wasCancelled && isDiskFull(picture))
            result.document = PrefResult::NotWritten;
        isStopped = result.wasCancelled || result.document != PrefResult::Done;
        if (isStopped) break;
        done += sizeOf(picture);
    }
    for (const PictureCopy& picture : pictures) {
        const std::string copy = newFile(picture);
        if (!isStopped && std::rename(copy.c_str(), picture.target.c_str()) == 0) continue;
        std::remove(copy.c_str());
        if (!isStopped) result.missing.push_back(picture.source);
    }
}

}  // namespace

PrefResult writePageLayoutDocument(PrefDocument& document, const PageLayout& layout,
                                   const PictureCopies* copies) {
    PrefResult result = PrefResult::Done;
    document.root = PrefNode(kRootName);
    NodeWriter root(document.root, result);
    root.Bool(kExportName, copies != nullptr);
    root.Number(kCurrentPageName, layout.currentPage);
    for (int page = 1; page <= layout.pageCount; ++page) {
        NodeWriter node = root.NumberedNode(kPageName, page);
        int number = 0;
        for (const LayoutFrame& frame : layout.frames) {
            if (frame.page == page)
                WriteFrame(node.NumberedNode(kFrameName, ++number), frame, copies);
        }
    }
    WriteGuides(root.Node(kGuidesName), layout);
    return result;
}

std::optional<PageLayout> readPageLayoutDocument(const PrefDocument& document,
                                                 const std::string& folder) {
    const PrefNode& root = document.root;
    if (root.Name() != kRootName || !document.IsWhole()) return std::nullopt;
    const bool isExport = ReadNumber<int>(root, kExportName, 0) != 0;
    PageLayout layout;
    layout.pageCount = 0;
    for (const PrefNode& node : root.Children()) {
        if (node.Name() == kGuidesName) ReadGuides(node, layout);
        if (node.Name() != kPageName) continue;
        ++layout.pageCount;
        for (const PrefNode& child : node.Children()) {
            if (child.Name() != kFrameName || child.Children().empty()) continue;
            layout.frames.push_back(ReadFrame(child, isExport ? folder : std::string()));
            layout.frames.back().page = layout.pageCount;
        }
    }
    layout.currentPage = ReadNumber<int>(root, kCurrentPageName, 1);
    MakeSound(layout);
    return layout;
}

PrefResult SaveLayoutDocument(const PageLayout& layout, const std::string& path) {
    PrefDocument document;
    const PrefResult result = writePageLayoutDocument(document, layout);
    return result == PrefResult::Done ? document.SaveAs(path) : result;
}

std::optional<PageLayout> LoadLayoutDocument(const std::string& path) {
    PrefDocument document;
    if (document.LoadFile(path) != PrefResult::Done) return std::nullopt;
    return readPageLayoutDocument(document, SplitPath(path).folder);
}

bool IsExportedLayout(const std::string& path) {
    PrefDocument document;
    return document.LoadFile(path) == PrefResult::Done && document.root.Name() == kRootName &&
           ReadNumber<int>(document.root, kExportName, 0) != 0;
}

LayoutExport ExportLayout(const PageLayout& layout, const std::string& path,
                          const CopyProgress& progress) {
    LayoutExport result;
    const std::string folder = SplitPath(path).folder;
    PictureCopies copies;
    const auto isShown = [&](const std::string& file) {
        return std::ranges::any_of(layout.frames, [&](const LayoutFrame& frame) {
            return !frame.picturePath.empty() && AreSameFile(frame.picturePath, file);
        });
    };
    const std::optional<PageLayout> replaced =
        IsExportedLayout(path) ? LoadLayoutDocument(path) : std::nullopt;
    const auto isOfReplaced = [&](const std::string& file) {
        return replaced && !file.empty() &&
               std::ranges::find(replaced->frames, file, &LayoutFrame::picturePath) !=
                   replaced->frames.end();
    };
    // Copies of the document that this one replaces may go, unless the layout comes from there:
    // undo brings back its deleted frames. Those of other documents in the folder stay.
    const bool comesFromReplaced = std::ranges::any_of(
        layout.frames, [&](const LayoutFrame& frame) { return isOfReplaced(frame.picturePath); });
    const auto mustStay = [&](const std::string& file) {
        return GetFileStatus(file) && (comesFromReplaced || !isOfReplaced(file));
    };
    std::vector<PictureCopy> newCopies;
    const auto isTaken = [&](const std::string& file) {
        return isShown(file) || mustStay(file) ||
               std::ranges::any_of(copies, [&](const auto& copy) { return copy.second == file; });
    };
    for (int page = 1; page <= layout.pageCount; ++page) {
        int index = -1;
        for (const uint32_t number : FramesOnPage(layout, page)) {
            const LayoutFrame& frame = *layout.FindFrame(number);
            ++index;
            const std::string& source = frame.picturePath;
            if (!frame.IsPicture() || source.empty() || copies.contains(source)) continue;
            if (isOfReplaced(source) && GetFileStatus(source)) {
                copies[source] = source;
                continue;
            }
            char name[40];
            std::snprintf(name, sizeof(name), "PictureExport_%04d%04d", page - 1, index);
            std::string target = folder + name + SplitPath(source).extension;
            if (isTaken(target)) target = MakeUniqueFileName(target, isTaken);
            newCopies.push_back({source, target});
            copies[source] = target;
        }
    }
    CopyPictures(newCopies, progress, result);
    if (result.wasCancelled || result.document != PrefResult::Done) return result;
    // What still has the name of a missing picture is another one, of the older export.
    for (const std::string& source : result.missing) {
        if (!GetFileStatus(copies[source])) continue;
        copies[source] = MakeUniqueFileName(copies[source], [&](const std::string& file) {
            return GetFileStatus(file) || isTaken(file);
        });
    }
    PrefDocument document;
    result.document = writePageLayoutDocument(document, layout, &copies);
    if (result.document == PrefResult::Done) result.document = document.SaveAs(path);
    return result;
}

}  // namespace qm
