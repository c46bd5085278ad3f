#include "engine/pipeline/source_rows.h"

#include <algorithm>

#include "engine/base/threads/guarded_work.h"
#include "engine/formats/image_reader.h"

namespace qm {
namespace {

constexpr size_t kBlockBytes = 1 << 20;
constexpr size_t kBlocksAhead = 4;

}  // namespace

SourceRows::SourceRows(std::unique_ptr<ImageReader> reader, const RECT& area,
                       std::vector<int> channels)
    : m_reader(std::move(reader)), m_area(area), m_channels(std::move(channels)) {
    m_thread = std::thread([this] {
        RunGuarded("SourceRows", [this] { ReadAll(); });
        const std::lock_guard guard(m_lock);
        m_isDone = true;
        m_changed.notify_all();
    });
}

SourceRows::~SourceRows() {
    {
        const std::lock_guard guard(m_lock);
        m_isCancelled = true;
    }
    m_changed.notify_all();
    m_thread.join();
}

std::unique_ptr<RowBlock> SourceRows::Next(ImageError& error) {
    std::unique_lock lock(m_lock);
    m_changed.wait(lock, [this] { return !m_ready.empty() || m_isDone; });
    if (m_ready.empty()) {
        error = m_error;
        return nullptr;
    }
    std::unique_ptr<RowBlock> block = std::move(m_ready.front());
    m_ready.pop_front();
    lock.unlock();
    m_changed.notify_all();
    return block;
}

void SourceRows::Recycle(std::unique_ptr<RowBlock> block) {
    const std::lock_guard guard(m_lock);
    m_spare.push_back(std::move(block));
}

void SourceRows::ReadAll() {
    const int32_t width = m_area.right - m_area.left;
    const int32_t planes = static_cast<int32_t>(m_channels.size());
    const size_t rowBytes = size_t{1} * width * planes * m_reader->SampleBytes();
    const int32_t rowsTogether =
        std::max<int32_t>(1, static_cast<int32_t>(kBlockBytes / std::max<size_t>(rowBytes, 1)));
    ImageError error = kNoImageError;
    for (int32_t row = m_area.top; row < m_area.bottom && error == kNoImageError;) {
        std::unique_ptr<RowBlock> block;
        {
            std::unique_lock lock(m_lock);
            m_changed.wait(lock, [this] { return m_ready.size() < kBlocksAhead || m_isCancelled; });
            if (m_isCancelled) break;
            if (!m_spare.empty()) {
                block = std::move(m_spare.back());
                m_spare.pop_back();
            }
        }
        if (!block) block = std::make_unique<RowBlock>();
        block->Reset(width, std::min(rowsTogether, m_area.bottom - row), planes,
                     m_reader->SampleBytes());
        error = ReadBlock(row, *block);
        row += block->Count();
        const std::lock_guard guard(m_lock);
        if (block->Count() > 0) m_ready.push_back(std::move(block));
        m_error = error;
        m_changed.notify_all();
    }
    m_reader->EndRows();
}

ImageError SourceRows::ReadBlock(int32_t firstRow, RowBlock& block) {
    const size_t planeBytes = size_t{1} * block.Width() * block.SampleBytes();
    uint8_t* plane = block.Data();
    for (int32_t row = 0; row < block.Count(); ++row) {
        for (const int channel : m_channels) {
            int32_t delivered = block.Width();
            const ImageError error = m_reader->ReadRowChannel(
                firstRow + row + 1, m_area.left, channel, {plane, planeBytes}, delivered);
            if (error != kNoImageError) {
                block.Shorten(row);
                return error;
            }
            plane += planeBytes;
        }
    }
    return kNoImageError;
}

}  // namespace qm
