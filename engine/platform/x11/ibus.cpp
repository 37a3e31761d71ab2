#include "platform/x11/ibus.h"

#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "platform/dbus/bus.h"
#include "platform/dbus/glib.h"

#include <filesystem>
#include <fstream>

namespace x11 {
namespace {

constexpr unsigned released = 1u << 30;  // among the modifiers of a key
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
    const char* config = getenv("XDG_CONFIG_HOME");
    const std::string folder = config && *config ? config : tool::get_user_folder().c_str() + std::string("/.config");
    std::ifstream file(folder + "/ibus/bus/" + machine + "-" + host + "-" + number);
    constexpr std::string_view key = "IBUS_ADDRESS=";
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with(key)) return line.substr(key.size());
    }
    return {};
}

class ibus final : public composer {
public:
    ibus(input_method& m, const tool::string& address) : method_(m), bus_(dbus::bus::open(address)) {
        bus_->call({service, "/org/freedesktop/IBus", service}, "CreateInputContext",
                   dbus::message(dbus::glib().g_variant_new("(s)", "fenlow")),
                   [this, alive = tool::weak_handle<lifetime>(&lifetime_)](dbus::message answer) {
                       if (alive.get()) begin(answer[0].to_string());
                   });
    }

    void focus(bool on) override {
        focused_ = on;
        call(on ? "FocusIn" : "FocusOut");
    }
    void reset() override { call("Reset"); }
    void place(const gool::rect& caret) override {
        call("SetCursorLocation",
             dbus::glib().g_variant_new("(iiii)", caret.left, caret.top, caret.width(), caret.height()));
    }

    void process(KeySym symbol, const key_stroke& k, std::function<void(bool)> taken) override {
        if (context_.is_empty() || bus_->has_failed()) return taken(false);
        GVariant* arguments = dbus::glib().g_variant_new("(uuu)", unsigned(symbol), unsigned(k.scan_code - 8),
                                                         k.modifiers | (k.down ? 0 : released));
        bus_->call(context(), "ProcessKeyEvent", dbus::message(arguments),
                   [taken = std::move(taken), alive = tool::weak_handle<lifetime>(&lifetime_)](dbus::message answer) {
                       if (alive.get()) taken(answer[0].to_bool());
                   });
    }

private:
    struct lifetime : tool::weakable {};

    dbus::address context() const { return {service, context_, context_interface}; }

    void call(const char* method, GVariant* arguments = nullptr) {
        if (context_.is_empty()) return;
        bus_->call(context(), method, dbus::message(arguments));
    }

    void begin(const tool::string& context_path) {
        context_ = context_path;
        if (context_.is_empty()) return;
        bus_->listen(context(),
                     [this](const tool::string& signal, dbus::message arguments) { on_signal(signal, arguments); });
        constexpr unsigned composed_text = 1, focus = 8;
        call("SetCapabilities", dbus::glib().g_variant_new("(u)", composed_text | focus));
        if (focused_) call("FocusIn");
    }

    // Texts are records: their name, attachments, the text, and how it looks.
    void on_signal(const tool::string& signal, const dbus::message& arguments) {
        if (signal == "ForwardKeyEvent") {
            const unsigned state = unsigned(arguments[2].to_int());
            method_.forward({arguments[1].to_int() + 8, state & 0xFF, 0, !(state & released)});
            return;
        }
        const tool::ustring text = tool::utf8::to_wide_string(tool::chars(arguments[0][2].to_string()));
        if (signal == "CommitText") method_.commit(text);
        if (signal == "UpdatePreeditText" || signal == "UpdatePreeditTextWithMode")
            method_.show(arguments[2].to_bool() ? text : tool::ustring(), arguments[1].to_int());
        if (signal == "HidePreeditText") method_.show({}, -1);
    }

    input_method& method_;
    const tool::handle<dbus::bus> bus_;
    tool::string context_;
    bool focused_ = false;
    lifetime lifetime_;
};

}  // namespace

std::unique_ptr<composer> connect_ibus(input_method& m) {
    const tool::string address = find_address();
    if (address.is_empty() || !dbus::glib().are_there()) return nullptr;
    return std::make_unique<ibus>(m, address);
}

}  // namespace x11
