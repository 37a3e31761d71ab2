// The file dialogs that a desktop offers to all programs.
#include "foundation/dispatch.h"
#include "foundation/encodings.h"
#include "foundation/file_names.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/url.h"
#include "platform/dbus/bus.h"
#include "platform/dbus/glib.h"
#include "platform/desktop/window_host.h"
#include "platform/services/file_dialogs.h"

namespace xwing {

namespace {

constexpr const char *portal = "org.freedesktop.portal.Desktop", *portal_path = "/org/freedesktop/portal/desktop";

// GVariant strings must be valid UTF-8, which a UTF-16 text with a lone surrogate wouldn't give by
// plain conversion.
tool::string text_of(const tool::ustring& text) { return tool::valid_utf8(tool::utf8::from_wchars(text)); }

// Each builder must reach end(), which releases what it holds. The value that comes back is
// floating: the container or tuple it is put into takes it over, so nothing here unrefs it.
struct variant_builder {
    explicit variant_builder(const char* type) {
        dbus::glib().g_variant_builder_init(&builder, reinterpret_cast<const GVariantType*>(type));
    }
    void add(const char* name, GVariant* value) { dbus::glib().g_variant_builder_add(&builder, "{sv}", name, value); }
    GVariant* end() { return dbus::glib().g_variant_builder_end(&builder); }
    GVariantBuilder builder;
};

// With letters in either case, as "*.[jJ][pP][gG]".
tool::string any_case(const tool::string& pattern) {
    std::string either;
    for (const char c : pattern.view()) {
        // Setting bit 32 makes an ASCII letter lower-case, clearing it makes it upper-case. Bytes
        // of longer UTF-8 sequences fall outside a to z and pass unchanged.
        const bool is_letter = (c | 32) >= 'a' && (c | 32) <= 'z';
        either += is_letter ? std::string{'[', char(c | 32), char(c & ~32), ']'} : std::string(1, c);
    }
    return either;
}

GVariant* filters_of(const file_dialog& d) {
    const auto& glib = dbus::glib();
    // Unsigned because the "u" in the format reads a 32-bit unsigned value from the variable
    // arguments.
    constexpr unsigned glob = 0;
    variant_builder all("a(sa(us))");
    for (const file_dialog::file_type& t : d.file_types()) {
        variant_builder patterns("a(us)");
        for (const tool::string& p : t.patterns)
            glib.g_variant_builder_add(&patterns.builder, "(us)", glob, any_case(p).c_str());
        // The "@" takes the finished array as it is, so one entry is ("Pictures", [(0,
        // "*.[jJ][pP][gG]")]).
        glib.g_variant_builder_add(&all.builder, "(s@a(us))", t.description.c_str(), patterns.end());
    }
    return all.end();
}

GVariant* options_of(const file_dialog& d, const tool::string& token) {
    const auto& glib = dbus::glib();
    variant_builder options("a{sv}");
    // Must be the token at the end of the request path that ask_dialog_portal listens on, or the
    // answer goes elsewhere.
    options.add("handle_token", glib.g_variant_new("s", token.c_str()));
    options.add("modal", glib.g_variant_new("b", true));
    if (d.takes_several()) options.add("multiple", glib.g_variant_new("b", true));
    if (d.is_for_folders()) options.add("directory", glib.g_variant_new("b", true));
    if (!d.is_for_folders() && !d.file_types().is_empty()) options.add("filters", filters_of(d));
    if (!d.folder().is_empty())
        options.add("current_folder", glib.g_variant_new("^ay", tool::file_name_of_text(d.folder()).c_str()));
    if (d.wanted == file_dialog::purpose::save && !d.name().is_empty())
        options.add("current_name", glib.g_variant_new("s", text_of(d.name()).c_str()));
    return options.end();
}

}  // namespace

// Nothing means that the portal can't be used, and choose_files then shows its own dialog. An
// empty array is an answer, as after cancelling, and must not bring up a second dialog.
std::optional<tool::array<tool::ustring>> ask_dialog_portal(window_host& owner, const file_dialog& d) {
    if (!owner.window()) return {};
    constexpr int patience = 2000;  // milliseconds, in which people wonder whether anything happens
    // One limit for connecting and for the call together: if connecting takes 500 ms, the call has
    // 1500 left.
    const int64_t end = tool::async::clock_ms() + patience;
    const tool::handle<dbus::bus> bus = dbus::bus::open(dbus::bus::session);
    owner.wait([&] { return bus->is_connected() || bus->has_failed(); }, end);
    // The owner went away during the wait, so there is nothing left to show another dialog for.
    if (!owner.window()) return tool::array<tool::ustring>();
    if (!bus->is_connected()) return {};

    // The answer comes to an object whose path is known beforehand, or it could come too early.
    static int count = 0;
    const tool::string token = tool::format("fenlow%d", ++count);
    // The portal derives the path from the caller's bus name: ":1.42" becomes "1_42", and the path
    // ends in "/request/1_42/fenlow1". The name is known only once the bus is connected.
    tool::string sender(bus->own_name().to_slice().skip(1));
    sender.replace_char('.', '_');
    const dbus::address request{portal, tool::string(portal_path) + "/request/" + sender + "/" + token,
                                "org.freedesktop.portal.Request"};
    struct dialog {
        tool::array<tool::ustring> chosen;
        bool is_done = false, is_refused = false;
    };
    const auto shown = std::make_shared<dialog>();  // answers may still come when nobody waits any more
    bus->listen(request, [shown](const tool::string& signal, const dbus::message& response) {
        if (signal != "Response") return;
        shown->is_done = true;
        constexpr int succeeded = 0;
        const dbus::message results = response[1];
        // With another code than 0, as when the user cancels, the loop doesn't run and the list
        // stays empty.
        for (size_t i = 0; response[0].to_int() == succeeded && i < results.size(); ++i) {
            if (results[i][0].to_string() != "uris") continue;
            const dbus::message addresses = results[i][1];
            for (size_t n = 0; n < addresses.size(); ++n)
                shown->chosen.push(tool::url::file_url_to_path(addresses[n].to_string()));
        }
    });
    const char* method = d.wanted == file_dialog::purpose::save ? "SaveFile" : "OpenFile";
    const tool::string parent = tool::format("x11:%lx", (unsigned long)owner.window()->drawable());
    GVariant* arguments =
        dbus::glib().g_variant_new("(ss@a{sv})", parent.c_str(), text_of(d.caption).c_str(), options_of(d, token));
    // The reply to the call itself only tells whether the request was accepted; the choice comes
    // later, as the Response signal. That is why the time limit applies to this reply and not to
    // the user.
    bus->call(
        {portal, portal_path, "org.freedesktop.portal.FileChooser"}, method, dbus::message(arguments),
        [shown](const dbus::message& answer) { shown->is_refused = !answer; },
        int(std::max<int64_t>(1, end - tool::async::clock_ms())));
    // No limit here: people may take as long as they like over the dialog.
    owner.wait([&] { return shown->is_done || shown->is_refused; });
    if (shown->is_refused) return {};
    // The wait ended without answer or refusal, so the desktop's dialog is told to go; chosen is
    // still empty.
    if (!shown->is_done) bus->call_now(request, "Close");
    return shown->chosen;
}

}  // namespace xwing
