// What the engine asks of the operating system beyond files and sockets. Tests use the fixed services,
// so that their results are the same on every machine.
#pragma once

#include "foundation/array.h"
#include "foundation/color.h"
#include "foundation/text.h"
#include "graphics/geometry.h"

#include <optional>

namespace platform {

// What the host interface calls a system by. Linux goes by the number of the first with today's windows: transparent,
// blurred, and with frames of their own.
inline constexpr int system_version = 336;

enum class folder {
    home,
    documents,
    downloads,
    desktop,
    music,
    pictures,
    video,
    app_data,
    temporary,
    program,  // where the running program's file lies
    applications,
    root
};
// As scripts and hosts call them: "home", "appData", "DOWNLOADS"…
std::optional<folder> folder_by_name(tool::chars);

struct system_font {
    tool::ustring family;
    float size = 9;  // points
    int weight = 400;
    bool italic = false;
};

// What the user has chosen for the whole desktop. Known from a moment after the first window on. From any thread.
struct desktop_look {
    bool is_dark = false, has_high_contrast = false, has_screen_reader = false;
    bool moves = true;  // menus, and whatever else shows its way
    std::optional<gool::color> accent;
    friend bool operator==(const desktop_look&, const desktop_look&) = default;
};
desktop_look get_desktop_look();
void set_desktop_look(const desktop_look&);

// Colours of the desktop by the host interface's numbering (0 scroll bar … 30 menu bar).
class system_services {
public:
    virtual ~system_services() = default;

    virtual gool::size screen_resolution() const = 0;  // pixels per inch
    virtual gool::size screen_size() const = 0;
    virtual bool scales_by_resolution() const = 0;
    virtual gool::color system_color(int index) const = 0;
    // The metric of a length keyword (see style/length.h), in pixels; 10 for those it doesn't know.
    virtual int system_metric(int length_keyword) const = 0;
    virtual bool uses_light_theme() const = 0;
    virtual int double_click_ms() const { return 500; }  // within which presses belong together

    virtual system_font default_font() const = 0;
    virtual tool::ustring user_language() const = 0;  // as in "en-US"
    virtual tool::ustring system_language() const = 0;

    virtual double monotonic_ms() const = 0;
    virtual int64_t unix_time_ms() const = 0;
    virtual int utc_offset_minutes(int64_t unix_ms) const = 0;  // that was valid at this time

    virtual tool::ustring folder_path(folder) const = 0;
    // With the program that the desktop has for a file or an address; false when it can't be started.
    virtual bool open(const tool::string& address) = 0;
    virtual void beep() {}  // something isn't possible
};

// The services in use: the desktop's, until others are set.
system_services& system();
void set_system(system_services*);

// 96 pixels per inch, the classic desktop's colours and metrics, UTC, and a clock that stands until it is moved.
class fixed_services : public system_services {
public:
    gool::size screen_resolution() const override { return {96, 96}; }
    gool::size screen_size() const override { return {1920, 1080}; }
    bool scales_by_resolution() const override { return true; }
    gool::color system_color(int index) const override;
    int system_metric(int length_keyword) const override;
    bool uses_light_theme() const override { return true; }
    system_font default_font() const override { return {u"DejaVu Sans", 9, 400, false}; }
    tool::ustring user_language() const override { return u"en-US"; }
    tool::ustring system_language() const override { return u"en-US"; }
    double monotonic_ms() const override { return now_ms; }
    int64_t unix_time_ms() const override { return 1'700'000'000'000 + int64_t(now_ms); }
    int utc_offset_minutes(int64_t) const override { return 0; }
    tool::ustring folder_path(folder) const override;
    bool open(const tool::string& address) override { return opened = address, true; }
    void beep() override { ++beeps; }

    int double_click_ms() const override { return click_ms; }

    double now_ms = 0;
    int click_ms = 500;
    tool::string opened;  // the last address
    int beeps = 0;
};

}  // namespace platform
