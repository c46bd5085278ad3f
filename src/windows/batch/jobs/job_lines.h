// How the entries of a job look in its list: picture, signs and four lines of text.
#pragma once

#include <string>

#include "engine/batch/jobs/job_entry.h"
#include "platform/controls.h"
#include "platform/gdi.h"

namespace qm {

// In device pixels.
int GetJobLineHeight(HWND list);
void DrawJobListItem(const DRAWITEMSTRUCT& draw, const JobEntry& entry, bool isEdited);

// Of the finished image: width, height and scale as it stands; without compression.
std::string DescribeEntrySize(const JobEntry& entry);
double GetEntryMegabytes(const JobEntry& entry);

}  // namespace qm
