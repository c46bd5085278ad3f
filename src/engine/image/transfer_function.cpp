#include "engine/image/transfer_function.h"

#include <algorithm>

namespace qm {

bool SourceReadTransferFunction(std::span<const uint16_t> values, const ImageInfo& info,
                                std::span<uint16_t> table, int32_t range, int channel) {
    if (values.empty() || table.empty() || info.bitsPerSample < 1 || info.bitsPerSample > 16)
        return false;
    const size_t length = size_t{1} << info.bitsPerSample;
    const auto channels = static_cast<size_t>(std::max<int16_t>(info.channels, 1));
    if (values.size() != length && values.size() != length * channels) return false;
    const size_t curves = values.size() / length;
    const size_t chosen = std::min(static_cast<size_t>(std::max(channel, 0)), curves - 1);
    const std::span curve = values.subspan(chosen * length, length);

    const double scale = range == 65536 ? 1 : (range - 1) / 65535.0;
    const double step = table.size() > 1 ? double(length - 1) / double(table.size() - 1) : 0;
    for (size_t i = 0; i < table.size(); ++i) {
        const double place = static_cast<double>(i) * step;
        const size_t before = std::min(static_cast<size_t>(place), length - 1);
        const size_t after = std::min(before + 1, length - 1);
        const double part = place - static_cast<double>(before);
        table[i] = static_cast<uint16_t>(
            (curve[before] + part * (double(curve[after]) - curve[before])) * scale + 0.5);
    }
    return true;
}

}  // namespace qm
