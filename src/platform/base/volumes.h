// Disks that come and go: memory cards, sticks and others that people plug in and take out again,
// as the desktop mounts them, and disks that the system should have mounted. The light table offers
// to import pictures from the former and writes nothing of its own there.
#pragma once

#include <string>
#include <vector>

namespace qm {

// Their folders with a closing "/", by name.
std::vector<std::string> ListRemovableVolumes();
bool IsOnRemovableVolume(const std::string& path);

// A disk that the system knows (/etc/fstab), such as one of the network, isn't mounted, and the
// path leads into the empty folder that stands in its place. What is written there is hidden as
// soon as the disk is back, so the functions of `engine/base/files/` that make, copy and move files
// and folders refuse it.
bool IsDiskAway(const std::string& path);

// Then a file that moves from one to the other isn't copied. False when either is missing.
bool AreOnOneDisk(const std::string& a, const std::string& b);

namespace test {
// These folders are the removable volumes from now on, in place of the real ones.
void UseRemovableVolumes(std::vector<std::string> folders);
// In place of those in /etc/fstab, without a closing "/".
void UseExpectedDisks(std::vector<std::string> folders);
}  // namespace test

}  // namespace qm
