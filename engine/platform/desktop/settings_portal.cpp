#include "platform/desktop/settings_portal.h"

#include "platform/dbus/glib.h"

#include <cmath>

namespace xwing {

namespace {

constexpr const char* appearance = "org.freedesktop.appearance";

std::optional<gool::color> read_color(const dbus::message& value) {
    uint8_t channels[3];
    for (size_t i = 0; i < 3; ++i) {
        const double level = value[i].to_double();
        if (!(level >= 0 && level <= 1)) return {};  // by which the desktop says that there is none
        channels[i] = uint8_t(std::lround(level * 255));
    }
    return value.size() == 3 ? std::optional(gool::color(channels[0], channels[1], channels[2])) : std::nullopt;
}

void take(platform::desktop_look& look, const tool::string& key, const dbus::message& value) {
    constexpr int prefers_dark = 1, high = 1;
    if (key == "color-scheme") look.is_dark = value.to_int() == prefers_dark;
    if (key == "contrast") look.has_high_contrast = value.to_int() == high;
    if (key == "accent-color") look.accent = read_color(value);
}

}  // namespace

settings_portal::settings_portal(std::function<void()> changed)
    : bus_(dbus::bus::open(dbus::bus::session)), changed_(std::move(changed)) {
    if (bus_->has_failed()) return;
    const dbus::address portal{"org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
                               "org.freedesktop.portal.Settings"};
    bus_->listen(portal, [this](const tool::string& signal, dbus::message changed) {
        if (signal != "SettingChanged" || changed[0].to_string() != appearance) return;
        platform::desktop_look look = platform::get_desktop_look();
        take(look, changed[1].to_string(), changed[2]);
        publish(look);
    });
    const char* const wanted[] = {appearance, nullptr};
    bus_->call(portal, "ReadAll", dbus::message(dbus::glib().g_variant_new("(^as)", wanted)),
               [this, alive = tool::weak_handle<dbus::bus>(bus_.get())](dbus::message answer) {
                   if (!alive.get()) return;
                   platform::desktop_look look;
                   const dbus::message settings = answer[0][0][1];  // of the only group
                   for (size_t i = 0; i < settings.size(); ++i) take(look, settings[i][0].to_string(), settings[i][1]);
                   publish(look);
               });
}

void settings_portal::publish(const platform::desktop_look& look) {
    if (look == platform::get_desktop_look()) return;
    platform::set_desktop_look(look);
    changed_();
}

}  // namespace xwing
