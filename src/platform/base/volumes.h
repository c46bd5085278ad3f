// Memory cards, sticks and other disks that people plug in and take out again, as the desktop
// mounts them. The light table offers to import their pictures and writes nothing of its own there.
#pragma once

#include <string>
#include <vector>

namespace qm {

// Their folders with a closing "/", by name.
std::vector<std::string> ListRemovableVolumes();
bool IsOnRemovableVolume(const std::string& path);

namespace test {
// These folders are the removable volumes from now on, in place of the real ones.
void UseRemovableVolumes(std::vector<std::string> folders);
}  // namespace test

}  // namespace qm
