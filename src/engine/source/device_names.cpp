#include "engine/source/device_names.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <sstream>
#include <vector>

#include "engine/base/text/text_cut.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr size_t kLongestName = 255;

std::string WithoutTrailingBlanks(std::string text) {
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

// Vendor and product as the device gives them, then maker and model as people know them. A device
// that answers one long name has its first eight characters as the vendor.
using DeviceRow = std::array<std::string, 4>;

std::vector<DeviceRow> LoadDeviceRows() {
    std::vector<DeviceRow> rows;
    std::ifstream file(ResourceFolder() + "/devices/device_names.txt");
    for (std::string line; std::getline(file, line);) {
        std::istringstream fields(line);
        DeviceRow row;
        for (std::string& field : row) std::getline(fields, field, '\t');
        if (!row[3].empty()) rows.push_back(row);
    }
    return rows;
}

}  // namespace

std::string FormatDeviceName(const SourceListEntry& device, DeviceNameParts parts) {
    std::string name;
    if (parts.number) {
        if (parts.bus) name += std::to_string(device.bus) + ":";
        name += std::to_string(device.index) + ": ";
    }
    if (parts.vendor) name += WithoutTrailingBlanks(device.vendor.Text()) + " ";
    name += WithoutTrailingBlanks(device.product.Text());
    return CutText(name, kLongestName);
}

void ReadDeviceNameTable(SourceListEntry& device) {
    static const std::vector<DeviceRow> rows = LoadDeviceRows();
    const std::string vendor = WithoutTrailingBlanks(device.vendor.Text());
    const std::string product = WithoutTrailingBlanks(device.product.Text());
    const auto found = std::ranges::find_if(
        rows, [&](const DeviceRow& row) { return row[0] == vendor && row[1] == product; });
    if (found == rows.end()) return;
    device.vendor = (*found)[2];
    device.product = (*found)[3];
}

}  // namespace qm
