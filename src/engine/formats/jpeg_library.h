// What every user of the JPEG library needs around it: errors that come back instead of ending the
// program, input from a `ByteSource`, output into a `JpegOutput`. Only source files that work with
// the library itself include this; the types below belong to the copy of the library that they
// include.
#pragma once

// jpeglib.h uses FILE and size_t without declaring them.
#include <algorithm>
#include <cstdio>
// clang-format off
#include <jpeglib.h>
#include <jerror.h>
// clang-format on

#include <array>
#include <csetjmp>
#include <cstdint>
#include <memory>
#include <span>
#include <utility>

#include "engine/base/bytes/written_size.h"
#include "engine/formats/byte_source.h"
#include "engine/formats/jpeg_codec.h"

namespace qm {
namespace {

class JpegErrors : public jpeg_error_mgr {
 public:
    JpegErrors() {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr object) {
            std::longjmp(static_cast<JpegErrors*>(object->err)->m_jump, 1);
        };
        output_message = [](j_common_ptr) {};
        emit_message = [](j_common_ptr object, int level) {
            auto* errors = static_cast<JpegErrors*>(object->err);
            if (level >= 0) return;
            ++errors->num_warnings;
            // Where the data ends too early the library goes on with grey; whoever asks for rows
            // must know. Only a restart mark brings the picture back.
            if (errors->msg_code != JWRN_HIT_MARKER || !object->is_decompressor) return;
            const auto* info = reinterpret_cast<j_decompress_ptr>(object);
            const bool isEnd = info->unread_marker == JPEG_EOI;
            if (!isEnd && info->restart_interval != 0) return;
            errors->isIncomplete = true;
            // Data that lasts to the end of the picture, but not for all rows, was misread from
            // somewhere on.
            errors->isMisread = isEnd && !errors->isCutOff;
        };
    }

    // Runs calls of the library and answers whether all went well. An error leaves them by a jump,
    // so `calls` must not create anything that has a destructor.
    template <class Calls>
    bool Run(const Calls& calls) {
        if (setjmp(m_jump) != 0) return false;
        calls();
        return true;
    }

    ImageError Result() const {
        switch (msg_code) {
            case JERR_OUT_OF_MEMORY:
            case JERR_NO_BACKING_STORE:
                return kReadNoMemory;
            case JERR_BAD_PRECISION:
                return kReadBadDepth;
            default:
                return kReadBadData;
        }
    }

    bool isIncomplete = false;
    bool isCutOff = false;   // the data has no end of its own
    bool isMisread = false;  // nobody knows from where on

 private:
    std::jmp_buf m_jump;
};

class JpegSource : public jpeg_source_mgr {
 public:
    JpegSource(std::shared_ptr<const ByteSource> source, int64_t start)
        : jpeg_source_mgr{}, m_source(std::move(source)), m_position(start) {
        init_source = [](j_decompress_ptr) {};
        term_source = [](j_decompress_ptr) {};
        resync_to_restart = jpeg_resync_to_restart;
        fill_input_buffer = [](j_decompress_ptr object) -> boolean {
            auto* source = static_cast<JpegSource*>(object->src);
            const size_t count = source->ReadWritten();
            source->m_position += static_cast<int64_t>(count);
            source->next_input_byte = source->m_buffer.data();
            source->bytes_in_buffer = count;
            if (count == 0) {
                static_cast<JpegErrors*>(object->err)->isCutOff = true;
                static constexpr JOCTET kEnd[] = {0xFF, JPEG_EOI};
                source->next_input_byte = kEnd;
                source->bytes_in_buffer = sizeof kEnd;
            }
            return TRUE;
        };
        skip_input_data = [](j_decompress_ptr object, long count) {
            auto* source = static_cast<JpegSource*>(object->src);
            if (count <= 0) return;
            const auto buffered = std::min(static_cast<size_t>(count), source->bytes_in_buffer);
            source->next_input_byte += buffered;
            source->bytes_in_buffer -= buffered;
            source->m_position += count - static_cast<long>(buffered);
        };
    }
    // Behind what the library has taken so far.
    int64_t Position() const { return m_position - static_cast<int64_t>(bytes_in_buffer); }

 private:
    // The library would take the zeros of a copy that was broken off for a part of the picture.
    size_t ReadWritten() {
        const size_t count = m_source->ReadAt(m_position, m_buffer);
        if (count == 0 || m_buffer[count - 1] != 0) return count;
        const int64_t end = FindWrittenSize(m_source->Size(), [&](int64_t from, int64_t to) {
            std::array<uint8_t, 4096> block;
            const auto part = std::span(block).first(static_cast<size_t>(to - from));
            return m_source->ReadExactly(from, part) && std::ranges::count(part, 0) == to - from;
        });
        return static_cast<size_t>(
            std::clamp<int64_t>(end - m_position, 0, static_cast<int64_t>(count)));
    }

    std::shared_ptr<const ByteSource> m_source;
    int64_t m_position;
    std::array<uint8_t, 65536> m_buffer;
};

class JpegDestination : public jpeg_destination_mgr {
 public:
    explicit JpegDestination(JpegOutput output)
        : jpeg_destination_mgr{}, m_output(std::move(output)) {
        init_destination = [](j_compress_ptr object) {
            static_cast<JpegDestination*>(object->dest)->Reset();
        };
        empty_output_buffer = [](j_compress_ptr object) -> boolean {
            auto* destination = static_cast<JpegDestination*>(object->dest);
            if (!destination->Send(destination->m_buffer)) ERREXIT(object, JERR_FILE_WRITE);
            destination->Reset();
            return TRUE;
        };
        term_destination = [](j_compress_ptr object) {
            auto* destination = static_cast<JpegDestination*>(object->dest);
            const size_t used = destination->m_buffer.size() - destination->free_in_buffer;
            if (!destination->Send(std::span(destination->m_buffer).first(used)))
                ERREXIT(object, JERR_FILE_WRITE);
        };
    }

 private:
    void Reset() {
        next_output_byte = m_buffer.data();
        free_in_buffer = m_buffer.size();
    }
    bool Send(std::span<const uint8_t> bytes) {
        try {
            return m_output(bytes);
        } catch (...) {  // must not pass through the library
            return false;
        }
    }

    JpegOutput m_output;
    std::array<uint8_t, 65536> m_buffer;
};

// Pictures have about 10 scans; thousands in a small file would keep the library busy for hours.
class JpegScanLimit : public jpeg_progress_mgr {
 public:
    JpegScanLimit() : jpeg_progress_mgr{} {
        progress_monitor = [](j_common_ptr object) {
            constexpr int kMaxScans = 100;
            const auto* info = reinterpret_cast<j_decompress_ptr>(object);
            if (info->input_scan_number > kMaxScans) ERREXIT(object, JERR_BAD_PROGRESSION);
        };
    }
};

// A picture of many scans needs all its coefficients in memory. The limit follows the size of the
// file, so that a small damaged one can't ask for everything.
inline long JpegMemoryLimit(int64_t fileSize) {
    return static_cast<long>(std::max(int64_t{512} << 20, fileSize * 200));
}

}  // namespace
}  // namespace qm
