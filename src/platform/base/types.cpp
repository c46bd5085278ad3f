#include "platform/base/types.h"
