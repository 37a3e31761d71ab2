#include "platform/engine_options.h"

#include "style/evaluation_context.h"
#include "view/page_rights.h"

#include <cstdlib>
#include <string>

namespace platform {

engine_options& options() {
    static engine_options& of_process = *new engine_options;  // threads may outlive the program's main function
    return of_process;
}

void read_environment() {
    const char* resolution = std::getenv("FENLOW_DPI");
    if (const int ppi = resolution ? std::atoi(resolution) : 0; ppi > 0)
        options().window_resolution = options().screen_resolution = ppi;
    const char* full_screen = std::getenv("FENLOW_FULL_SCREEN");
    for (std::string_view yes : {"on", "true", "yes"}) options().full_screen |= full_screen && full_screen == yes;
}

void read_argument(std::string_view argument) {
    options().arguments.emplace_back(argument);
    constexpr std::string_view dpi = "--dpi=";
    if (argument == "--full-screen" || argument == "--fullscreen") options().full_screen = true;
    if (!argument.starts_with(dpi)) return;
    const int ppi = std::atoi(std::string(argument.substr(dpi.size())).c_str());
    options().screen_resolution = ppi > 0 ? ppi : 96;
}

}  // namespace platform

namespace html {

bool context::has_feature(unsigned mask) const { return may_use(document(), mask); }

}  // namespace html
