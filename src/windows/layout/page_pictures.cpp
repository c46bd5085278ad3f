/*
 * Reads the pictures of a layout in the background and keeps them as bitmaps by path. `Want` notes
 * each missing file's mark and sends requests to a worker, which loads and converts them with a
 * fixed copy of the colours. The result is posted to the window's tasks, where `Take` makes the
 * bitmap and reports it, so the maps are changed on that thread alone. `SetColors` and
 * `ForgetChanged` only discard; a later `Want` has to ask again.
 */
#include "windows/layout/page_pictures.h"

#include <set>

#include "engine/color/bitmap_color_converter.h"
#include "engine/color/standard_profiles.h"

namespace qm {
namespace {

constexpr int kSide = 512;  // pixels

// The caller owns the bitmap. `Take` puts it into an Entry, which doesn't free it by itself.
HBITMAP MakeBitmap(const PackedDib& dib) {
    const int width = GetDibWidth(dib), height = GetDibHeight(dib);
    const HBITMAP bitmap = CreateBitmap(width, height);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, bitmap);
    SetDIBitsToDevice(dc, 0, 0, width, height, 0, 0, &dib.Header(), GetDibBits(dib));
    DeleteDC(dc);
    return bitmap;
}

// There and back again: what the printer can't print is lost on the way.
void ShowPrinterColors(PackedDib& dib, const ColorProfile& source, const PictureColors& colors) {
    BitmapColorConverter converter;
    converter.SetSourceProfile(source);
    converter.SetDestinationFile(colors.printerProfile);
    converter.SetForwardIntent(colors.intent);
    converter.SetProofedProcess(colors.processProfile, colors.processIntent);
    // If the profiles can't be combined, the picture keeps its own colours.
    if (!converter.Build()) return;
    const Rows<uint8_t> rows = GetDibRows(dib);
    // Source and destination are the same rows. The result is in the source's colours again, so
    // LoadInColors can go on to the monitor with the same profile.
    converter.ConvertRows(rows, rows);
}

LoadedThumbnail LoadInColors(const std::string& path, int side, const PictureColors& colors) {
    FileThumbnail file = GetThumbnailForFile(path, {side, side});
    if (file.picture) {
        // The file's own profile comes first, then the chosen default, then sRGB, so that the
        // conversions below have one to start from.
        ColorProfile profile = file.colors;
        if (!profile.IsValid()) profile.SetFile(colors.defaultProfile);
        if (!profile.IsValid()) profile = GetStandardProfile(StandardSpace::kSrgb);
        if (!colors.printerProfile.empty()) ShowPrinterColors(file.picture, profile, colors);
        ConvertDibToMonitor(file.picture, profile, kRelativeColorimetric);
    }
    return MakeLoaded(std::move(file));
}

}  // namespace

PagePictures::PagePictures(std::shared_ptr<WindowTasks> tasks, std::function<void()> arrived)
    : m_arrived(std::move(arrived)), m_tasks(std::move(tasks)) {}

PagePictures::~PagePictures() {
    m_worker = nullptr;
    Clear();
}

// Null stands for both unread and failed; HasFailed tells them apart. The bitmap still belongs to
// this class and may be deleted by `ForgetChanged`, `SetColors` or the destructor, so callers
// shouldn't keep it.
HBITMAP PagePictures::Find(const std::string& path) const {
    const auto found = m_entries.find(path);
    return found == m_entries.end() ? HBITMAP() : found->second.bitmap;
}

bool PagePictures::HasFailed(const std::string& path) const {
    const auto found = m_entries.find(path);
    return found != m_entries.end() && found->second.hasFailed;
}

void PagePictures::Want(const PageLayout& layout) {
    std::vector<ThumbnailRequest> requests;
    std::set<std::string> asked;
    // Two rounds put the pictures of the current page at the front of the requests.
    for (const bool isCurrent : {true, false}) {
        for (const LayoutFrame& frame : layout.frames) {
            if (!frame.IsPicture() || (frame.page == layout.currentPage) != isCurrent) continue;
            // Failed pictures have entries too, so they aren't read over and over. A picture in
            // three frames is requested once.
            if (m_entries.contains(frame.picturePath) || !asked.insert(frame.picturePath).second)
                continue;
            // An earlier mark stays when the picture is still awaited. If the file changes from A
            // to B meanwhile, the entry gets A, and ForgetChanged notices the difference.
            m_wanted.try_emplace(frame.picturePath, GetFileMark(frame.picturePath));
            requests.push_back({frame.picturePath, "", kSide, ThumbnailPass::kFull});
        }
    }
    if (requests.empty()) return;
    if (!m_worker) {
        const std::shared_ptr<const PictureColors> colors = m_colors;
        m_worker = std::make_unique<ThumbnailWorker>(
            [colors](const std::string& path, int side, ThumbnailPass) {
                return LoadInColors(path, side, *colors);
            },
            [this, colors, tasks = m_tasks](const ThumbnailRequest& request,
                                            LoadedThumbnail thumbnail) {
                // The task shares ownership of the picture and the colours, which keeps both alive
                // until it runs.
                tasks->Post([this, colors, path = request.path, picture = thumbnail.picture] {
                    Take(path, *colors, picture.get());
                });
            });
    }
    m_worker->Want(std::move(requests));
}

void PagePictures::Take(const std::string& path, const PictureColors& colors,
                        const PackedDib* picture) {
    if (colors != *m_colors) return;  // made before the colours were changed
    const auto wanted = m_wanted.extract(path);
    if (wanted.empty()) return;  // it was read twice, and is there
    // A new entry has a null bitmap, which DeleteObject just refuses; an existing one is freed
    // before its handle is overwritten.
    Entry& entry = m_entries[path];
    DeleteObject(entry.bitmap);
    entry = {picture ? MakeBitmap(*picture) : HBITMAP(), picture == nullptr, wanted.mapped()};
    m_arrived();
}

void PagePictures::SetColors(const PictureColors& colors) {
    if (colors == *m_colors) return;
    // The worker holds the old colours, so it must go; the next `Want` makes one with the new
    // ones.
    m_worker = nullptr;
    m_colors = std::make_shared<PictureColors>(colors);
    Clear();
}

bool PagePictures::HaveFilesChanged() {
    std::map<std::string, FileMark> files;
    for (const auto& [path, entry] : m_entries) files.emplace(path, entry.file);
    return m_watch.HaveChanged(files);
}

bool PagePictures::ForgetChanged() {
    // The handle is freed in the condition itself, because erasing an entry doesn't free it.
    return std::erase_if(m_entries, [](const auto& entry) {
               const bool hasChanged = GetFileMark(entry.first) != entry.second.file;
               if (hasChanged) DeleteObject(entry.second.bitmap);
               return hasChanged;
           }) > 0;
}

void PagePictures::Clear() {
    for (const auto& [path, entry] : m_entries) DeleteObject(entry.bitmap);
    m_entries.clear();
    // With its path gone from here, a result still on its way is dropped by `Take`.
    m_wanted.clear();
}

}  // namespace qm
