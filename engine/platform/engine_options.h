// What a host decides for the whole process, before there are windows. Those of the network are in
// net/network_options.h.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct engine_options {
    // What scripts may use beyond their page.
    enum feature : unsigned { files = 1, sockets = 2, native_libraries = 4, system_information = 8 };
    unsigned script_features = 0;

    bool debug_mode = false;
    bool scales_sizes = true;  // by the resolution
    bool answers_accessibility = false;

    int screen_resolution = 96;  // for what no window shows
    int window_resolution = 0;   // in the place of what the monitors have
    bool full_screen = false;    // for the main window

    std::vector<std::string> arguments;  // of the program, as the host has passed them on
};

engine_options& options();

// FENLOW_DPI=144 and FENLOW_FULL_SCREEN=yes, by which the user decides.
void read_environment();
// Those of the program that the engine knows: --dpi=144, --full-screen.
void read_argument(std::string_view);

}  // namespace platform
