// The tables that hosts get. A function is in its slot, and exported, as soon as it is defined.
#pragma once

#include "api/fenlow.h"

namespace api {

extern const api_table functions;
extern const graphics_api_table drawing_functions;
extern const request_api_table request_functions;

}  // namespace api

// These two are in the table only.
#define FENLOW_HIDDEN __attribute__((visibility("hidden")))
extern "C" FENLOW_HIDDEN intptr_t WindowProcEntryImp(fenlow_window, uint32_t, uintptr_t, intptr_t, fenlow_bool*);
extern "C" FENLOW_HIDDEN void* GLGetProcAddressImp(const char* name);
#undef FENLOW_HIDDEN
