// Names of devices, as they appear in file names, lists and dialogs.
#pragma once

#include <string>

#include "engine/source/source_list.h"

namespace qm {

struct DeviceNameParts {
    bool number = false;  // "3: "
    bool bus = false;     // "0:3: ", only together with the number
    bool vendor = false;
};
// At most 255 bytes. The result may hold any character that a file name holds.
std::string FormatDeviceName(const SourceListEntry& device, DeviceNameParts parts);

// Replaces vendor and product by the names under which people know the device, where the built-in
// table has it.
void ReadDeviceNameTable(SourceListEntry& device);

}  // namespace qm
