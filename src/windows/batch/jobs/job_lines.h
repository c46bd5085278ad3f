// How the entries of a job look in its list: picture, signs and four lines of text.
#pragma once

#include "engine/batch/jobs/job_entry.h"
#include "platform/controls.h"
#include "platform/gdi.h"

namespace qm {

// In device pixels.
int GetJobLineHeight(HWND list);
void DrawJobListItem(const DRAWITEMSTRUCT& draw, const JobEntry& entry, bool isEdited);

// Of the finished image, without compression.
double GetEntryMegabytes(const JobEntry& entry);

}  // namespace qm
