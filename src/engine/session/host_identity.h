// Which host runs this session. Preferences, batches and windows differ between a host editor and
// the program's own launchers.
#pragma once

#include <cstdint>

#include "engine/session/general_preferences.h"

namespace qm {

struct AcquireRecord;

// Set at the beginning of a session and cleared before every step.
struct HostFlags {
    bool isLauncher = false;  // one of the next two
    bool isLightTableLauncher = false;
    bool isHotFolderLauncher = false;
    bool opensLightTable = false;      // the preferences ask for it
    bool lightTableWasOpened = false;  // that wish was fulfilled
};
extern const HostFlags& gHostFlags;
HostFlags& WritableHostFlags();

// For launchers whose user has named a picture: the next session shows it, whatever the preferences
// say about the light table.
void ShowPictureAtStart();
bool TakePictureAtStart();

// The record of the step that runs now; null between steps.
AcquireRecord* CurrentHostRecord();
void SetCurrentHostRecord(AcquireRecord* record);

uint32_t GetHostSignature();  // 0 between steps
bool IsHostPicturePublisher();
bool IsHostHotFolderLauncher();
bool IsHostLightTableLauncher();
// One of the program's own hosts, for which it writes the files itself.
bool IsOwnHostApplication();

// What the preferences depend on in this session.
PreferenceContext HostPreferenceContext();

// For the main window and the save driver: asks the host to begin another acquisition after this
// one, whatever its result.
void RequestAcquireAgain();
// Answers whether it was asked for since the last call.
bool TakeAcquireAgainRequest();

}  // namespace qm
