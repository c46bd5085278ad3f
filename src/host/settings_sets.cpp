/*
 * Reads a stored record into a scratch copy, carries over what the frame must keep, and overwrites
 * the frame last, so a refused record leaves it whole.
 */
#include "host/settings_sets.h"

#include "frames/frame_list.h"
#include "frames/frame_settings.h"

namespace qm {

bool LoadSettingsSet(const ResourceFile& store, int32_t id, FrameSettings& frame,
                     bool keepGeometry) {
    FrameSettings set;
    if (!ReadResourceRecord(store, kSettingsSetType, id, set) ||
        set.version != kFrameSettingsVersion)
        return false;
    // Copied before the assignment below, which would replace the frame's own name.
    set.hasOwnName = frame.hasOwnName;
    set.outputName = frame.outputName;
    if (keepGeometry) {
        set.frameRect = frame.frameRect;
        set.unrotatedRect = frame.unrotatedRect;
        set.rotationBaseRect = frame.rotationBaseRect;
        set.fineRotation = frame.fineRotation;
    }
    RepairGreyBalance(set);
    frame = set;
    return true;
}

}  // namespace qm
