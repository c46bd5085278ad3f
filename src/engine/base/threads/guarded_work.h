// For the work of threads and destructors: an exception that leaves them ends the whole program,
// with all that isn't saved. A damaged picture or too little memory must not do that.
#pragma once

#include <exception>
#include <string>

#include "engine/base/error_log.h"

namespace qm {

// False after an exception, which the error log then names.
template <class Work>
bool RunGuarded(const char* name, Work&& work) {
    try {
        work();
        return true;
    } catch (const std::exception& problem) {
        GetErrorLog().WriteErrorLog(std::string(name) + ": " + problem.what() + " failed");
        return false;
    }
}

}  // namespace qm
