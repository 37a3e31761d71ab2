// Members of Window that say how it looks on the desktop, and what its user may do with it.
#include "foundation/text_convert.h"
#include "graphics/bitmap.h"
#include "platform/application.h"
#include "script/dom/wrapper_cache.h"
#include "script/window/window_members.h"
#include "view/window/window_words.h"

namespace qjs {

namespace {

using html::iwindow;

// ---- The frame

constexpr const tool::keyword_table& frames = html::window_words::frame;

// A code that the table has no word for reads as the standard frame, so a script gets a word that
// it can set again.
keyword_in<frames> frame_type(xview& v) {
    const int type = v.get_frame_type();
    return {frames.name_of(type).empty() ? int(iwindow::standard) : type};
}
// An unknown word leaves the frame as it is, without an error.
void set_frame_type(xview& v, keyword_in<frames> type) {
    if (!type.is_unknown()) v.set_frame_type(type.code);
}

// ---- What lies behind it. A value shares its bits with several words.

constexpr const tool::keyword_table& backdrops = html::window_words::backdrop;

// Reads back backdrop_wish, what the script has asked for, and not what the window shows. Unset
// gives an empty text, while a wish of 0 gives "none"; the two must stay apart.
tool::ustring backdrop_text(xview& v) {
    if (!v.backdrop_wish) return {};
    if (*v.backdrop_wish == xview::inherited_backdrop) return u"inherit";
    if (!*v.backdrop_wish) return u"none";
    tool::ustring words;
    for (const tool::keyword& word : backdrops.pairs) {
        // One common bit is enough for a word to be listed, so the answer may hold more words than
        // were set. A word whose code is 0 can't match here, which is why "none" is answered
        // above.
        if (!(word.code & *v.backdrop_wish)) continue;
        if (!words.is_empty()) words += u' ';
        words += tool::ustring(word.name);
    }
    return words;
}

// Words add up from left to right, and one with code 0 wipes out what came before it. Unknown
// words are passed over, but a text without a single known one, such as an empty text, throws and
// leaves the old wish in place.
void set_backdrop(xview& v, tool::wchars text) {
    std::optional<int> wish;
    while (!text.is_empty()) {
        const tool::wchars word = text.chop(u' ');
        const tool::keyword* known = backdrops.find(word);
        if (word == u"inherit")
            wish = xview::inherited_backdrop;
        else if (known)
            wish = known->code ? wish.value_or(0) | known->code : 0;
    }
    if (!wish) throw om::type_error("invalid blurbehind value");
    v.backdrop_wish = wish;
    // The inherited mark is kept in backdrop_wish only, for backdrop_text to find; the view itself
    // is given 0 for it.
    v.set_backdrop(*wish == xview::inherited_backdrop ? 0 : *wish);
}

// ---- Title and icon

tool::string caption(xview& v) {
    // Read from the native window, though set through the host; a view without a native window has
    // an empty caption.
    const wing::window* w = native_window(v);
    return w ? w->title() : tool::string();
}
void set_caption(xview& v, tool::string text) {
    if (xwing::window_host* host = xwing::window_host::of(v)) host->set_caption(std::move(text));
}

// Null, too, for one that scripts have no class for.
JSValue icon(const xcontext& c, xview& v) {
    return v.icon && holds<gool::image>->own_class ? wrap(c, v.icon) : JS_NULL;
}
void set_icon(xview& v, JSValueConst image) {
    // Anything that isn't an image gives null here and so takes the icon away. The view keeps it
    // even when there is no host to show it.
    v.icon = find_native<gool::image>(native_in(image));
    if (xwing::window_host* host = xwing::window_host::of(v)) host->set_icon(v.icon.get());
}

// ---- What its user may do

template <bool (iwindow::*Is)() const>
bool flag(xview& v) {
    return (v.*Is)();
}
template <bool (iwindow::*Set)(bool)>
void set_flag(xview& v, bool on) {
    (v.*Set)(on);
}

// False, too, for a view without a native window.
template <bool wing::window_attributes::* Attribute>
bool attribute(xview& v) {
    const wing::window* w = native_window(v);
    return w && w->attributes().*Attribute;
}
template <bool wing::window_attributes::* Attribute>
void set_attribute(xview& v, bool on) {
    wing::window* w = native_window(v);
    if (!w) return;
    // The attributes are written as a whole, so the present ones are copied first and one of them
    // is changed. Starting from an empty set would reset the others.
    wing::window_attributes wanted = w->attributes();
    wanted.*Attribute = on;
    w->set_attributes(wanted);
}

bool is_enabled(xview& v) { return v.is_enabled(); }
void set_enabled(xview& v, bool on) { v.set_enabled(on); }
bool animations_enabled(xview& v) { return v.animations_enabled(); }
void set_animations_enabled(xview& v, bool on) { v.set_animations_enabled(on); }

// Any mode but "info" and "alert" asks for none. The answer says only whether there is a native
// window to ask.
bool request_attention(xview& v, tool::string mode) {
    using attention = wing::window::attention;
    wing::window* w = native_window(v);
    if (w)
        w->request_attention(mode == "info"    ? attention::wanted
                             : mode == "alert" ? attention::urgent
                                               : attention::none);
    return w;
}

// Around the opaque pixels; rows that are alike go together.
tool::handle<gool::path> outline_of(const gool::bitmap& picture) {
    const tool::handle<gool::path> outline = html::application::instance().create_path();
    const auto [width, height] = picture.get_size();
    // The top bit of a pixel alone decides, so half-transparent edges fall to one side or the
    // other.
    auto is_opaque = [](uint32_t pixel) { return pixel >> 31 != 0; };
    // Each round takes a band of rows, from top up to but not including bottom. As bottom starts
    // at top + 1, every band has at least one row and the loop moves on.
    for (int top = 0, bottom = 0; top < height; top = bottom) {
        const uint32_t *const row = picture.row(top), *const end = row + width;
        for (bottom = top + 1; bottom < height; ++bottom) {
            // Only the top bits are compared, and always with the first row of the band;
            // differences of colour don't split it.
            if (!std::equal(row, end, picture.row(bottom), [](uint32_t a, uint32_t b) { return a >> 31 == b >> 31; }))
                break;
        }
        // One rectangle for each run of opaque pixels. In a row of five where pixels 1, 2 and 4
        // are opaque, left and right are 1 and 3, then 4 and 5. A band with none adds nothing.
        for (const uint32_t* left = std::find_if(row, end, is_opaque); left != end;) {
            const uint32_t* right = std::find_if_not(left, end, is_opaque);
            outline->add_rect({float(left - row), float(top), float(right - row), float(bottom)});
            left = std::find_if(right, end, is_opaque);
        }
    }
    return outline;
}

// That of an element, which it follows, or of a picture; with the next update.
bool shape(xview& v, JSValueConst source) {
    const native_link link = native_in(source);
    // Called for a picture as well, with null, so that the window no longer follows the element of
    // an earlier call.
    v.set_shape_source(find_native<html::element>(link));
    auto* image = find_native<gool::image>(link);
    const tool::handle<gool::bitmap> picture = image ? image->get_bitmap(nullptr, image->get_size()) : nullptr;
    if (!picture || !native_window(v)) return false;
    // The outline is computed now, so later changes of the picture don't count. The handle keeps
    // the view until the posted call runs, and the native window is looked up again there because
    // it may be gone by then.
    v.post([view = tool::handle<xview>(&v), outline = outline_of(*picture)] {
        if (wing::window* w = native_window(*view)) w->set_shape(*outline);
    });
    return true;
}

// {image, text}, or a word. No panel tells where the icon is.
JSValue tray_icon(call& c, xview& v, JSValueConst what) {
    xwing::window_host* host = xwing::window_host::of(v);
    if (!host) return JS_NULL;
    if (JS_IsString(what)) {
        // "remove" is the one word understood; another string gives null and leaves the icon
        // alone.
        if (to_string(c.context, what) != "remove") return JS_NULL;
        host->remove_tray_icon();
        return JS_TRUE;
    }
    const auto text = option(c, what, "text", tool::ustring());
    gool::image* image =
        JS_IsObject(what) ? find_native<gool::image>(native_in(c.context.get(what, "image").get())) : nullptr;
    // With neither an image nor a text there is nothing to show. Null means that nothing was
    // tried, false that the host didn't set the icon.
    if (!image && text.is_empty()) return JS_NULL;
    return host->set_tray_icon(image, text) ? JS_TRUE : JS_FALSE;
}

constexpr uint8_t shown = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

// declare_window_class puts these on the prototype only for trusted contexts; in others the names
// don't exist on Window at all.
constinit const auto rows =
    members(accessor<attribute<&wing::window_attributes::mouse_passthrough>,
                     set_attribute<&wing::window_attributes::mouse_passthrough>>("isMousePassthrough", shown),
            accessor<animations_enabled, set_animations_enabled>("animationsEnabled", shown),
            accessor<backdrop_text, set_backdrop>("blurBehind", shown),
            accessor<frame_type, set_frame_type>("frameType", shown), accessor<icon, set_icon>("icon", shown),
            accessor<caption, set_caption>("caption", shown),
            accessor<flag<&iwindow::is_resizable>, set_flag<&iwindow::set_resizable>>("isResizable", shown),
            accessor<flag<&iwindow::is_maximizable>, set_flag<&iwindow::set_maximizable>>("isMaximizable", shown),
            accessor<flag<&iwindow::is_minimizable>, set_flag<&iwindow::set_minimizable>>("isMinimizable", shown),
            accessor<attribute<&wing::window_attributes::floating>, set_attribute<&wing::window_attributes::floating>>(
                "isTopmost", shown),
            accessor<is_enabled, set_enabled>("isEnabled", shown), method<shape>("shape", 1),
            method<tray_icon>("trayIcon", 2), method<request_attention>("requestAttention", 1));

}  // namespace

constinit const member_rows window_appearance_members = rows;

}  // namespace qjs
