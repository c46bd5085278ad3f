#include "pipeline/image_job.h"
