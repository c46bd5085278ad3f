#include "settings/session_stores.h"

namespace qm {

ResourceFile gPreferenceFile;
ResourceFile gSessionFile;

}  // namespace qm
