/*
 * Turns the state of the desktop, the monitor and a view into the values that style sheets ask
 * for. One function fills a dictionary of media variables, another picks the colour behind a page
 * whose window has a backdrop, and a third gives the sizes of window parts. They keep nothing
 * between calls, so their answers hold for the moment of asking and must be fetched again after a
 * change of theme or monitor. The backdrop numbers are shared by the media variables and the tint,
 * and both look at the low byte alone.
 */
#include "platform/desktop/appearance.h"

#include "platform/application.h"
#include "platform/system_services.h"
#include "platform/wing/wing.h"
#include "style/color_value.h"
#include "style/length.h"

namespace xwing {

namespace {

// These numbers arrive from outside as plain integers, so their values must stay: the first four
// count from 0 to 3, and ultra_dark follows 17 as 18.
enum backdrop : int { none, light, dark, as_the_system, ultra_light = 17, ultra_dark };

// Bits above the low byte are ignored: 0x102 is 2 and gives "dark". No backdrop gives false rather
// than a name, and an unknown number gives an empty value.
tool::value backdrop_name(int flags) {
    switch (flags & 0xFF) {
        case none: return false;
        case light: return u"light";
        case dark: return u"dark";
        case as_the_system: return platform::system().uses_light_theme() ? u"light" : u"dark";
        case ultra_light: return u"ultra-light";
        case ultra_dark: return u"ultra-dark";
        default: return {};
    }
}

}  // namespace

void add_window_media_vars(const html::view& v, xskia::backend_kind back_end, media_vars& vars) {
    const platform::desktop_look look = platform::get_desktop_look();
    const wing::platform_table& desktop = *wing::get_platform_table();
    // The "screen" is the monitor's work area, so the device sizes and ratios below leave out what
    // the desktop reserves for itself.
    const gool::size ppi = v.pixels_per_inch(), screen = v.application().monitor_work_area(v).size();
    // Sizes come in as device pixels and are stored as px lengths in dips, so that style sheets
    // compare them with their own units.
    auto set_size = [&](const char16_t* width, const char16_t* height, gool::size pixels) {
        const gool::pointf dips = v.pixels_to_dips(float(pixels.width), float(pixels.height));
        vars.set(width, tool::value::make_length(int(html::length_unit::px), dips.x));
        vars.set(height, tool::value::make_length(int(html::length_unit::px), dips.y));
    };
    // An empty area has the ratio 0 instead of a division by zero; a view without a native window
    // has such a client size.
    auto ratio = [](gool::size s) { return s.height ? double(s.width) / s.height : 0; };
    const gool::size client = v.client_size();
    set_size(u"width", u"height", client);
    set_size(u"min-width", u"min-height", {});
    set_size(u"max-width", u"max-height", screen);
    set_size(u"device-width", u"device-height", screen);
    vars.set(u"aspect-ratio", ratio(client));
    vars.set(u"device-aspect-ratio", ratio(screen));
    vars.set(u"monitors", int(wing::get_monitors().size()));

    // An inch is 2.54 cm. Multiplying first keeps the precision until the final cut: 96 * 100 /
    // 254 gives 37.
    auto per_cm = [](int per_inch) { return per_inch * 100 / 254; };
    const int lowest = std::min(ppi.width, ppi.height), highest = std::max(ppi.width, ppi.height);
    // A single resolution is told only if both axes agree. With 96 by 120, these two stay unset
    // here and only the minimum and maximum below are written.
    if (lowest == highest) {
        vars.set(u"resolution", lowest);
        vars.set(u"resolution-dpcm", per_cm(lowest));
    }
    vars.set(u"min-resolution", lowest);
    vars.set(u"max-resolution", highest);
    vars.set(u"min-resolution-dpcm", per_cm(lowest));
    vars.set(u"max-resolution-dpcm", per_cm(highest));

    for (const char16_t* name : {u"color", u"color-index"}) vars.set(name, 0);
    vars.set(u"graphics-layer", int(back_end));
    vars.set(u"ui-ambience", look.is_dark ? u"dark" : u"light");
    vars.set(u"blur-behind", backdrop_name(v.get_backdrop()));
    // Orientation is that of the work area, not of the window, and a square one is neither
    // portrait nor landscape.
    const struct {
        const char16_t* name;
        bool is_so;
    } facts[] = {{u"orientation-portrait", screen.width < screen.height},
                 {u"orientation-landscape", screen.height < screen.width},
                 {u"high-contrast", look.has_high_contrast},
                 {u"contrast-screen", look.has_high_contrast},
                 {u"has-pen", false},
                 {u"has-mouse", true},
                 {u"has-mouse-wheel", true},
                 {u"screen-reader", look.has_screen_reader},
                 {u"slow-machine", false},
                 {u"dropdown-animation-supported", look.moves},
                 {u"menu-animation-supported", look.moves},
                 {u"tooltip-animation-supported", look.moves},
                 {u"composition-supported", desktop.can_be_transparent()},
                 {u"ui-blurbehind", desktop.can_be_transparent()},
                 {u"ui-accented-window-decoration", false},
                 {u"on-glass", v.is_transparent()},
                 {u"fenlow-window-decorations", !desktop.has_frames()},
                 {u"supports-filters", true},
                 {u"supports-printing", false}};
    for (const auto& fact : facts) vars.set(fact.name, fact.is_so);
}

// No backdrop and unknown numbers give no colour at all, which callers must tell apart from a
// transparent one.
std::optional<gool::color> backdrop_tint(int backdrop) {
    constexpr int accent = 38;
    auto tint = [&]() -> std::optional<gool::color> {
        switch (backdrop & 0xFF) {
            case light: return gool::color(0xE5, 0xE5, 0xE5, 200);
            case dark: return gool::color(0x24, 0x24, 0x24, 232);
            case ultra_light: return gool::color(255, 255, 255, 179);
            case ultra_dark: return gool::color(0, 0, 0, 179);
            // Keeps the hue of the system's accent colour but fixes the rest: little saturation,
            // and a lightness near white or near black to suit the theme.
            case as_the_system: {
                gool::hsl pale(platform::system().system_color(accent));
                pale.saturation = 0.2f;
                pale.lightness = platform::system().uses_light_theme() ? 0.9f : 0.1f;
                return pale.to_color().with_alpha(244);
            }
            default: return {};
        }
    }();
    // Where windows can't be transparent nothing could shine through, so the tint becomes opaque:
    // an alpha of 200 turns into 255.
    return tint && !wing::get_platform_table()->can_be_transparent() ? tint->with_alpha(255) : tint;
}

// Sizes are written down for 96 pixels per inch and scaled at the end, multiplying before
// dividing. The fraction is cut off: a scroll bar of 17 at 144 per inch is 17 * 144 / 96 = 25.
int window_metric(int length_keyword, int frame_type, int pixels_per_inch) {
    constexpr int edge = 2, frame = 4, padded_border = 4, caption = 23, button_width = 36, button_height = 22,
                  small_icon = 16, scroll_bar = 17, standard = 96;
    // Relies on the order of the frame types: solid_with_shadow and whatever is numbered above it
    // count as having their own frame.
    const bool has_own_frame = frame_type >= html::iwindow::solid_with_shadow;
    const int metric = [&] {
        using enum html::length_keyword;
        switch (html::length_keyword(length_keyword)) {
            case system_scrollbar_height:
            case system_scrollbar_width: return scroll_bar;
            case system_small_icon_height:
            case system_small_icon_width: return 2 * edge + small_icon;
            case system_border_width: return 1;
            case system_3d_border_width: return edge;
            // 23 with a frame of its own, else 2 * 2 + 4 + 23 = 31, since edge and frame are added
            // to the caption.
            case window_caption_height: return has_own_frame ? caption : 2 * edge + frame + caption;
            case window_button_height: return 2 * edge + button_height;
            case window_button_width: return 2 * edge + button_width;
            case window_frame_width: return has_own_frame ? padded_border + frame : edge;
            // Other keywords get a size too, so a caller can't learn from the result that one was
            // unknown.
            default: return 10;
        }
    }();
    return metric * pixels_per_inch / standard;
}

}  // namespace xwing
