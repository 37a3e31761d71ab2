/* What promises have left to do, in another order than they came. */
#pragma once

#include <quickjs.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The first job whose context is wanted becomes the next one that runs. 0 when there is none. */
int script_bring_job_forward(JSRuntime*, int (*is_wanted)(JSContext*, void* data), void* data);

#ifdef __cplusplus
}
#endif
