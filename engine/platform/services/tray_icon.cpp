/*
 * Puts an icon into the desktop's panel over a D-Bus connection of its own. The constructor
 * exports an object that panels read, and introduce() registers it with the watcher, either from
 * show() or when the watcher's name gets a new owner. show() stores picture and tip first; then it
 * registers and waits briefly, or, once registered, emits signals upon which the panel reads the
 * properties again through get(). Clicks come back as method calls and end in the view. is_asked_
 * is set while an answer is due, is_taken_ once it was good.
 */
#include "platform/services/tray_icon.h"

#include "foundation/dispatch.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "platform/dbus/glib.h"
#include "platform/desktop/icon_picture.h"
#include "platform/system_services.h"

#include <cerrno>

namespace xwing {

namespace {

constexpr const char *path = "/StatusNotifierItem", *interface = "org.kde.StatusNotifierItem",
                     *watcher = "org.kde.StatusNotifierWatcher", *watcher_path = "/StatusNotifierWatcher";

// The types declared here are those that get() has to return. IconName has no case of its own
// there and comes out as an empty text; the picture travels as IconPixmap.
constexpr const char* description =
    "<node><interface name='org.kde.StatusNotifierItem'>"
    "<property name='Category' type='s' access='read'/><property name='Id' type='s' access='read'/>"
    "<property name='Title' type='s' access='read'/><property name='Status' type='s' access='read'/>"
    "<property name='IconName' type='s' access='read'/><property name='IconPixmap' type='a(iiay)' access='read'/>"
    "<property name='ToolTip' type='(sa(iiay)ss)' access='read'/>"
    "<property name='ItemIsMenu' type='b' access='read'/>"
    "<method name='Activate'><arg type='i' direction='in'/><arg type='i' direction='in'/></method>"
    "<method name='ContextMenu'><arg type='i' direction='in'/><arg type='i' direction='in'/></method>"
    "<method name='SecondaryActivate'><arg type='i' direction='in'/><arg type='i' direction='in'/></method>"
    "<signal name='NewIcon'/><signal name='NewToolTip'/><signal name='NewTitle'/></interface></node>";

// Alpha first, then red.
GVariant* pixmap_of(const wing::picture& p) {
    // An empty array says nothing about its elements, so the type has to be written out.
    if (p.pixels.is_empty()) return dbus::glib().g_variant_new_parsed("@a(iiay) []");
    tool::array<tool::byte> words;
    for (int i = 0; i + 3 < p.pixels.size(); i += 4) {
        // The fourth byte goes first: 10 20 30 255 becomes 255 10 20 30.
        for (int channel : {3, 0, 1, 2}) words.push(p.pixels[i + channel]);
    }
    // GLib copies the bytes, so words may go when the function returns.
    GVariant* bytes =
        dbus::glib().g_variant_new_fixed_array(G_VARIANT_TYPE_BYTE, words.data(), size_t(words.size()), 1);
    return dbus::glib().g_variant_new_parsed("[(%i, %i, %@ay)]", p.size.width, p.size.height, bytes);
}

}  // namespace

tray_icon::tray_icon(html::view& v) : view_(v), bus_(dbus::bus::open(dbus::bus::session)) {
    bus_->once_connected([this] {
        bus_->serve({.path = path,
                     .interfaces = description,
                     .on_call =
                         [this](const tool::string& method, const dbus::message& arguments) {
                             if (method == "Activate") on_click(arguments, 1);
                             if (method == "ContextMenu") on_click(arguments, 2);
                         },
                     .get = [this](const tool::string& property) { return get(property); }});
    });
    // A panel has come, or come back.
    bus_->listen({"org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus"},
                 [this](const tool::string& signal, const dbus::message& arguments) {
                     // The arguments are the name, its old owner and its new one.
                     if (signal != "NameOwnerChanged" || arguments[0].to_string() != watcher) return;
                     // Whether the watcher has left or was replaced, the earlier registration is
                     // void. An empty new owner means that it has left, and then there is nobody
                     // to register with.
                     is_taken_ = false;
                     if (!arguments[2].to_string().is_empty()) introduce();
                 });
}

tray_icon::~tray_icon() = default;

bool tray_icon::show(gool::image* image, const tool::ustring& tip) {
    constexpr int size = 64, longest_tip = 127;
    if (image) picture_ = icon_picture(*image, {size, size});
    if (!tip.is_empty()) tip_ = tool::valid_utf8(tool::utf8::from_wchars(tip.to_slice().sub_range(0, longest_tip)));
    if (!is_taken_) {
        // Panels answer at once. One that doesn't, or a bus that hangs, doesn't hold up the window.
        constexpr int patience = 200;
        // An unanswered request is neither repeated nor waited for again. The new picture and tip
        // are stored already, for the panel to read once it answers.
        if (is_asked_) return false;
        introduce();
        // When the patience runs out, is_asked_ stays set; a late answer still sets is_taken_.
        bus_->wait_until([this] { return !is_asked_; }, patience);
        return is_taken_;
    }
    // The signals carry no values; they tell the panel to ask for the properties anew.
    for (const char* changed : {"NewIcon", "NewToolTip", "NewTitle"}) bus_->emit(path, interface, changed);
    return true;
}

void tray_icon::introduce() {
    is_asked_ = true;
    bus_->once_connected([this] {
        const auto on_answer = [this, keep = tool::weak_handle<dbus::bus>(bus_)](const dbus::message& answer) {
            // Has to come before any use of a member, as the answer may arrive after the
            // destructor has run.
            if (!keep.lock()) return;  // the icon has gone, too
            is_asked_ = false;
            is_taken_ = bool(answer);
        };
        // Only the connection's name is sent, and the panel looks for the object at the customary
        // path. Two icons on one connection couldn't be told apart.
        bus_->call({watcher, watcher_path, watcher}, "RegisterStatusNotifierItem",
                   dbus::message(dbus::glib().g_variant_new("(s)", bus_->own_name().c_str())), on_answer);
    });
}

void tray_icon::on_click(const dbus::message& place, unsigned buttons) {
    const gool::point at{place[0].to_int(), place[1].to_int()};
    const int64_t now = tool::async::clock_ms();
    // exchange stores this click and hands back the one before: with 500 ms allowed, clicks at
    // 1000 and 1300 are 300 apart and make a pair.
    const bool is_second = now - std::exchange(last_click_, now) < platform::system().double_click_ms();
    view_.on_tray_icon_click(at, buttons, html::mouse_code::click);
    if (!is_second) return;
    view_.on_tray_icon_click(at, buttons, html::mouse_code::double_click);
    // Ends the pair, so that a third click at 1400 is measured from 0 and not from 1300.
    last_click_ = 0;
}

GVariant* tray_icon::get(const tool::string& property) const {
    const auto text = [](const char* s) { return dbus::glib().g_variant_new("s", s); };
    if (property == "Category") return text("ApplicationStatus");
    // Without a tip, the title falls through to the program's name below.
    if (property == "Title" && !tip_.is_empty()) return text(tip_.c_str());
    if (property == "Id" || property == "Title") return text(program_invocation_short_name);
    if (property == "Status") return text("Active");
    if (property == "IconPixmap") return pixmap_of(picture_);
    if (property == "ToolTip") return dbus::glib().g_variant_new_parsed("('', @a(iiay) [], %s, '')", tip_.c_str());
    if (property == "ItemIsMenu") return dbus::glib().g_variant_new("b", false);
    return text("");
}

}  // namespace xwing
