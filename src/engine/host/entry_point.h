// The one function that hosts call. It lives in the engine, so a host that loads the module (with
// the windows) and a program without a display find the same one.
#pragma once

#include "engine/session/acquire_record.h"

// Carries out a step. `data` points to a place that holds null before the first step; the module
// puts a block there, made with `malloc`, which the host frees after the last one. `result` gets a
// `HostResult`.
extern "C" __attribute__((visibility("default"))) void ENTRYPOINT(int16_t step,
                                                                  qm::AcquireRecord* record,
                                                                  qm::HostDataBlock** data,
                                                                  int16_t* result);
