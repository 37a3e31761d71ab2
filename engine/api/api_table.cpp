/*
 * Fills the tables through which hosts call the engine, at compile time. The lists of functions
 * are included twice, and FENLOW_FUNCTION means something else each time: first it declares a
 * function, then it stores its address in the slot of the same name. FenlowAPI hands the main
 * table to the host.
 */
#include "api/api_table.h"

#include "foundation/standard_streams.h"

// Weak, so that a function which nobody has defined yet is null.
#define FENLOW_EMPTY(slot) static_assert(true)
#define FENLOW_FUNCTION(slot, result, name, arguments) extern "C" __attribute__((weak)) result name##Imp arguments
#define FENLOW_TABLE_FUNCTION FENLOW_FUNCTION
#include "api/fenlow_drawing.h"
#include "api/fenlow_functions.h"
#undef FENLOW_FUNCTION
#define FENLOW_FUNCTION(slot, result, name, arguments) extern "C" __attribute__((weak)) result name arguments
#include "api/fenlow_requests.h"
#undef FENLOW_FUNCTION

namespace api {

#define FENLOW_FUNCTION(slot, result, name, arguments) table.name = name##Imp

constinit const api_table functions = [] {
    api_table table{};
    table.version = 10;
#include "api/fenlow_functions.h"
    return table;
}();

constinit const graphics_api_table drawing_functions = [] {
    graphics_api_table table{};
#include "api/fenlow_drawing.h"
    return table;
}();

#undef FENLOW_FUNCTION
#define FENLOW_FUNCTION(slot, result, name, arguments) table.name = ::name

constinit const request_api_table request_functions = [] {
    request_api_table table{};
#include "api/fenlow_requests.h"
    return table;
}();

}  // namespace api

extern "C" const api_table* FenlowAPI() {
    // A static local, so the streams are held once, at the first call, even if several threads
    // make it.
    [[maybe_unused]] static const bool held = (tool::hold_standard_streams(), true);
    return &api::functions;
}
