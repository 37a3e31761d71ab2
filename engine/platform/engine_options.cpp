#include "platform/engine_options.h"

#include "style/evaluation_context.h"

namespace platform {

engine_options& options() {
    static engine_options& of_process = *new engine_options;  // threads may outlive the program's main function
    return of_process;
}

}  // namespace platform

namespace html {

bool context::has_feature(unsigned mask) const { return platform::options().script_features & mask; }

}  // namespace html
