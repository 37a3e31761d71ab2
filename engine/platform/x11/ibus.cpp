#include "platform/x11/ibus.h"

#include "foundation/dispatch.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "foundation/text_lines.h"
#include "platform/dbus/bus.h"
#include "platform/dbus/glib.h"

#include <filesystem>
#include <fstream>

namespace x11 {
namespace {

constexpr unsigned released = 1u << 30;  // among the modifiers of a key
constexpr int first_scan_code = 8;       // of the X server; ibus counts from 0
constexpr const char *service = "org.freedesktop.IBus", *context_interface = "org.freedesktop.IBus.InputContext";

// Told by the environment, or by a file named after the machine and the display.
tool::string find_address() {
    if (const char* told = getenv("IBUS_ADDRESS")) return told;
    std::string machine, display = getenv("DISPLAY") ? getenv("DISPLAY") : "";
    for (const char* file : {"/var/lib/dbus/machine-id", "/etc/machine-id"}) {
        if (machine.empty()) std::getline(std::ifstream(file) >> std::ws, machine);
    }
    const size_t colon = display.find(':');
    if (colon == display.npos) return {};
    const std::string host = colon ? display.substr(0, colon) : "unix",
                      number = display.substr(colon + 1, display.find('.', colon) - colon - 1);
    const std::string settings = tool::get_user_folder("XDG_CONFIG_HOME", ".config").c_str();
    std::ifstream file(settings + "/ibus/bus/" + machine + "-" + host + "-" + number);
    constexpr std::string_view key = "IBUS_ADDRESS=";
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with(key)) return line.substr(key.size());
    }
    return {};
}

class ibus final : public composer {
public:
    ibus(input_method& m, const tool::string& address, bool is_doubted)
        : method_(m), bus_(dbus::bus::open(address)), is_silent_(is_doubted) {
        bus_->call({service, "/org/freedesktop/IBus", service, false}, "CreateInputContext",
                   dbus::message(dbus::glib().g_variant_new("(s)", "fenlow")),
                   [this, alive = tool::weak_handle<lifetime>(&lifetime_)](dbus::message answer) {
                       if (alive.get()) begin(answer[0].to_string());
                   });
        // When it starts again, a bus that others use, too, stays.
        bus_->listen({"org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus"},
                     [this](const tool::string& signal, dbus::message arguments) {
                         has_ended_ |= signal == "NameOwnerChanged" && arguments[0].to_string() == service &&
                                       !arguments[1].to_string().is_empty();
                     });
    }

    void focus(bool on) override {
        focused_ = on;
        call(on ? "FocusIn" : "FocusOut");
    }
    // It asks the engine, which says later what it makes of that. A key that nobody has hit comes back behind it.
    void reset(std::function<void()> done) override {
        call("Reset");
        constexpr KeySym nothing = 0xFFFFFF;
        ask(nothing, {.scan_code = first_scan_code, .down = false}, [done = std::move(done)](bool) { done(); });
    }
    void wait(const std::function<bool()>& until, int most_ms) override { bus_->wait_until(until, most_ms); }
    bool has_ended() const override { return has_ended_ || bus_->has_failed(); }
    bool is_silent() const override { return is_silent_; }
    void place(const gool::rect& caret) override {
        call("SetCursorLocation",
             dbus::glib().g_variant_new("(iiii)", caret.left, caret.top, caret.width(), caret.height()));
    }

    void process(KeySym symbol, const key_stroke& k, std::function<void(bool)> taken) override {
        if (is_silent_) return taken(false);
        if (context_.is_empty() && !has_ended())
            early_.push_back([=, this] { ask(symbol, k, taken); });
        else
            ask(symbol, k, std::move(taken));
    }

private:
    struct lifetime : tool::weakable {};

    // It may have to read its words first. When it has taken too long, the bus answers.
    void ask(KeySym symbol, const key_stroke& k, std::function<void(bool)> taken) {
        if (context_.is_empty() || has_ended()) return taken(false);
        GVariant* arguments = dbus::glib().g_variant_new(
            "(uuu)", unsigned(symbol), unsigned(k.scan_code - first_scan_code), k.modifiers | (k.down ? 0 : released));
        bus_->call(context(), "ProcessKeyEvent", dbus::message(arguments),
                   [this, is_press = k.down, since = tool::async::clock_ms(), taken = std::move(taken),
                    alive = tool::weak_handle<lifetime>(&lifetime_)](dbus::message answer) {
                       if (!alive.get()) return;
                       tell_refused();
                       if (!alive.get()) return;
                       constexpr int long_ms = 1000;
                       has_ended_ = has_ended_ || !answer.size();
                       is_silent_ = !answer.size() && (is_silent_ || tool::async::clock_ms() - since > long_ms);
                       const bool is_taken = answer[0].to_bool();
                       if (is_taken || !is_press || !is_composing_) return taken(is_taken);
                       refused_ = taken;
                       hear_rest([this, id = ++last_refused_] {
                           if (id == last_refused_) tell_refused();
                       });
                   });
    }

    // Others speak as ibus, too. While they start again, nobody is to start ibus in their place.
    dbus::address context() const { return {service, context_, context_interface, false}; }

    void call(const char* method, GVariant* arguments = nullptr) {
        if (context_.is_empty()) return;
        bus_->call(context(), method, dbus::message(arguments));
    }

    // Some say first that a key isn't theirs, and then which word ends with it. That has come with their next answer.
    void tell_refused() {
        if (const auto taken = std::exchange(refused_, nullptr)) taken(false);
    }

    // Calls back when all has arrived that it has sent so far.
    void hear_rest(std::function<void()> then) {
        bus_->call({service, "/org/freedesktop/IBus", "org.freedesktop.DBus.Peer", false}, "Ping", {},
                   [then = std::move(then), alive = tool::weak_handle<lifetime>(&lifetime_)](dbus::message) {
                       if (alive.get()) then();
                   });
    }

    void begin(const tool::string& context_path) {
        context_ = context_path;
        has_ended_ = has_ended_ || context_.is_empty();
        if (!has_ended_) introduce();
        for (const auto& key : std::exchange(early_, {})) key();
    }

    void introduce() {
        bus_->listen(context(),
                     [this](const tool::string& signal, dbus::message arguments) { on_signal(signal, arguments); });
        constexpr unsigned composed_text = 1, focus = 8;
        call("SetCapabilities", dbus::glib().g_variant_new("(u)", composed_text | focus));
        if (focused_) call("FocusIn");
        if (is_silent_) reset([] {});
    }

    // Texts are records: their name, attachments, the text, and how it looks.
    void on_signal(const tool::string& signal, const dbus::message& arguments) {
        if (has_ended_) return;  // the keys that it was slow about have been written as they are
        if (signal == "ForwardKeyEvent") {
            const unsigned state = unsigned(arguments[2].to_int());
            method_.forward({arguments[1].to_int() + first_scan_code, state & 0xFF, 0, !(state & released)});
            return;
        }
        const dbus::message record = arguments[0];
        const tool::ustring text = tool::utf8::to_wide_string(tool::chars(record[2].to_string()));
        if (signal == "CommitText") return method_.commit(text);
        const bool shows = signal == "UpdatePreeditText" || signal == "UpdatePreeditTextWithMode";
        if (!shows && signal != "HidePreeditText") return;
        is_composing_ = shows && arguments[2].to_bool() && !text.is_empty();
        if (is_composing_)
            method_.show(text, place_in(text, arguments[1].to_int()), find_converted(text, record[3][2]));
        else
            method_.show({}, -1);
    }

    // It counts characters, and not the halves of which some are made.
    static int place_in(const tool::ustring& text, int characters) {
        int at = 0;
        for (; characters > 0 && at < text.length(); ++at) characters -= !tool::is_high_surrogate(text[size_t(at)]);
        return characters > 0 ? -1 : at;
    }

    // Each engine has its own way to make that part stand out from the rest.
    static wing::text_part find_converted(const tool::ustring& text, const dbus::message& looks) {
        constexpr int underline = 1, background = 3, doubled = 2;
        wing::text_part found{text.length(), 0};
        for (size_t i = 0; i < looks.size(); ++i) {
            const dbus::message look = looks[i];
            const int kind = look[2].to_int();
            if (kind != background && !(kind == underline && look[3].to_int() == doubled)) continue;
            found.from = std::min(found.from, std::max(0, place_in(text, look[4].to_int())));
            found.to = std::max(found.to, place_in(text, look[5].to_int()));
        }
        return found.from < found.to ? found : wing::text_part();
    }

    input_method& method_;
    const tool::handle<dbus::bus> bus_;
    tool::string context_;
    bool focused_ = false, is_composing_ = false, has_ended_ = false, is_silent_;
    std::vector<std::function<void()>> early_;  // keys that were hit before it was there
    std::function<void(bool)> refused_;         // of the key for which they may still say it
    int last_refused_ = 0;
    lifetime lifetime_;
};

}  // namespace

std::unique_ptr<composer> connect_ibus(input_method& m, bool is_doubted) {
    const tool::string address = find_address();
    if (address.is_empty() || !dbus::glib().are_there()) return nullptr;
    return std::make_unique<ibus>(m, address, is_doubted);
}

}  // namespace x11
