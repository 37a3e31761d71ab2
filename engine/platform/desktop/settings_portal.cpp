/*
 * Reads the desktop's looks from the settings portal on the session bus and passes them on to the
 * platform. The constructor listens for single changes and asks once for all settings; both ways
 * run through take, which sorts a value into choices, and publish, which stores them. The callback
 * is called only when publish finds something new.
 */
#include "platform/desktop/settings_portal.h"

#include "platform/dbus/glib.h"
#include "platform/file_icons.h"
#include "platform/system_services.h"

#include <cmath>

namespace xwing {

namespace {

constexpr const char *appearance = "org.freedesktop.appearance", *interface = "org.gnome.desktop.interface",
                     *assistance = "org.gnome.desktop.a11y.interface";

// Channels from 0 to 1 become 0 to 255: 0.5 is 127.5, rounded to 128. The comparison is negated so
// that NaN is refused too.
std::optional<gool::color> read_color(const dbus::message& value) {
    uint8_t channels[3];
    for (size_t i = 0; i < 3; ++i) {
        const double level = value[i].to_double();
        if (!(level >= 0 && level <= 1)) return {};  // by which the desktop says that there is none
        channels[i] = uint8_t(std::lround(level * 255));
    }
    return value.size() == 3 ? std::optional(gool::color(channels[0], channels[1], channels[2])) : std::nullopt;
}

// The icon theme starts as the present one, so that an answer without it changes nothing.
struct choices {
    platform::desktop_look look;
    tool::string icon_theme = platform::get_icon_theme();
};

// Groups and keys that aren't named here are ignored.
void take(choices& all, const tool::string& group, const tool::string& key, const dbus::message& value) {
    constexpr int prefers_dark = 1, high = 1;
    if (group == interface && key == "icon-theme" && !value.to_string().is_empty()) all.icon_theme = value.to_string();
    if (group == interface && key == "enable-animations") all.look.moves = value.to_bool();
    // Older portals tell it only here.
    if (group == assistance && key == "high-contrast") all.look.has_high_contrast = value.to_bool();
    if (group != appearance) return;
    if (key == "color-scheme") all.look.is_dark = value.to_int() == prefers_dark;
    if (key == "contrast") all.look.has_high_contrast = value.to_int() == high;
    if (key == "accent-color") all.look.accent = read_color(value);
}

// Whether anything is new.
bool publish(const choices& all) {
    if (all.look == platform::get_desktop_look() && all.icon_theme == platform::get_icon_theme()) return false;
    platform::set_desktop_look(all.look);
    platform::set_icon_theme(all.icon_theme);
    return true;
}

}  // namespace

settings_portal::settings_portal(std::function<void()> changed)
    : bus_(dbus::bus::open(dbus::bus::session)), changed_(std::move(changed)) {
    // No listener and no question then, and changed_ is never called.
    if (bus_->has_failed()) return;
    const dbus::address portal{"org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
                               "org.freedesktop.portal.Settings"};
    // Listening starts before the question, so that no change falls between the two.
    bus_->listen(portal, [this](const tool::string& signal, dbus::message changed) {
        if (signal != "SettingChanged") return;
        // Starts from the present look, since the signal carries one setting and the others have
        // to stay.
        choices all{platform::get_desktop_look()};
        take(all, changed[0].to_string(), changed[1].to_string(), changed[2]);
        if (publish(all)) changed_();
    });
    const char* const wanted[] = {appearance, interface, assistance, nullptr};
    // The "^as" format takes an array of strings that ends with a null pointer.
    bus_->call(portal, "ReadAll", dbus::message(dbus::glib().g_variant_new("(^as)", wanted)),
               [this, alive = tool::weak_handle<dbus::bus>(bus_.get())](dbus::message answer) {
                   // The answer comes later; members are touched only if the bus is still there.
                   if (!alive.get()) return;
                   // A full answer starts from the defaults. Only the screen reader is carried
                   // over, as take doesn't set it.
                   choices all{{.has_screen_reader = platform::get_desktop_look().has_screen_reader}};
                   const dbus::message groups = answer[0];
                   for (size_t i = 0; i < groups.size(); ++i) {
                       const dbus::message settings = groups[i][1];
                       for (size_t k = 0; k < settings.size(); ++k)
                           take(all, groups[i][0].to_string(), settings[k][0].to_string(), settings[k][1]);
                   }
                   if (publish(all)) changed_();
               });
}

}  // namespace xwing
