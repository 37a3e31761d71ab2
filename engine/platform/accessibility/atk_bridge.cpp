/*
 * Shows this program's windows to assistive technology through ATK, once the session bus says that
 * it is enabled. reader_watch asks for the status and listens for changes; take handles both,
 * calls start and reports a changed screen reader flag. The body of start runs once and either
 * extends the root object that ATK already has or makes one, whose children are then the windows.
 * Keys reach ATK's listeners through offer_key only where the root is our own.
 */
#include "platform/accessibility/atk_bridge.h"

#include "dom/document.h"
#include "platform/accessibility/page_news.h"
#include "platform/dbus/glib.h"
#include "platform/system_services.h"
#include "platform/wing/key_watcher.h"

#include <errno.h>

#include <map>

namespace atk {

namespace {

// ---- Windows

// The program itself. In one that has such an object already, our windows come after its own.
decltype(AtkObjectClass::get_n_children) others_count = nullptr;
decltype(AtkObjectClass::ref_child) others_child = nullptr;
AtkObject* program = nullptr;
page_news* news = nullptr;

int count_windows(AtkObject* o) { return int(windows().size()) + (others_count ? others_count(o) : 0); }

// With 2 foreign children, index 1 goes to others_child, and index 3 becomes 1, our second window.
// The caller owns the reference that is returned.
AtkObject* ref_window(AtkObject* o, int index) {
    if (others_count) {
        const int before = others_count(o);
        if (index < before) return others_child(o, index);
        index -= before;
    }
    const auto all = windows();
    if (index < 0 || size_t(index) >= all.size()) return nullptr;
    return static_cast<AtkObject*>(functions().g_object_ref(page_object::of(*all[size_t(index)]->root())));
}

void add_windows(AtkObjectClass& c) { c.get_n_children = count_windows, c.ref_child = ref_window; }

AtkObject* make_program() {
    const GTypeInfo info{.class_size = sizeof(AtkObjectClass),
                         .class_init =
                             [](void* made, void*) {
                                 auto& c = *static_cast<AtkObjectClass*>(made);
                                 add_windows(c);
                                 c.get_name = [](AtkObject*) -> const char* { return program_invocation_short_name; };
                                 c.get_role = [](AtkObject*) { return ATK_ROLE_APPLICATION; };
                                 c.get_parent = [](AtkObject*) -> AtkObject* { return nullptr; };
                             },
                         .instance_size = sizeof(AtkObject)};
    const GType type =
        functions().g_type_register_static(functions().atk_object_get_type(), "FenlowProgram", &info, GTypeFlags(0));
    return static_cast<AtkObject*>(functions().g_object_new(type, nullptr));
}

// ---- Keys

struct key_listener {
    AtkKeySnoopFunc function;
    void* data;
};
// Never freed, so the map is still there while static objects are destroyed at exit.
std::map<unsigned, key_listener>& key_listeners() {
    static auto* all = new std::map<unsigned, key_listener>;
    return *all;
}

// Numbers start at 1, and that of a removed listener isn't given out again at the next call.
unsigned add_key_listener(AtkKeySnoopFunc function, void* data) {
    static unsigned last = 0;
    key_listeners()[++last] = {function, data};
    return last;
}
void remove_key_listener(unsigned id) { key_listeners().erase(id); }

bool offer_key(const wing::watched_key& k) {
    // Owns the characters that the event points to, so it has to outlive the calls below.
    std::string text = k.text.c_str();
    AtkKeyEventStruct e{.type = k.down ? ATK_KEY_EVENT_PRESS : ATK_KEY_EVENT_RELEASE,
                        .state = k.modifiers,
                        .keyval = k.symbol,
                        .length = int(text.size()),
                        .string = text.data(),
                        .keycode = uint16_t(k.scan_code),
                        .timestamp = k.time};
    bool is_taken = false;
    // Goes through a copy, as a listener may add or remove some while it is called. `|=` doesn't
    // stop early: the others hear of a key that one has taken.
    for (const auto& [id, listener] : std::map(key_listeners())) is_taken |= listener.function(&e, listener.data) != 0;
    return is_taken;
}

// ---- News

// Nobody gets what is told before the registry has said who listens: the bridge drops it. It asks for our signals then.
decltype(AtkUtilClass::add_global_event_listener) add_signal_listener = nullptr;

unsigned begin_with_first(GSignalEmissionHook listener, const char* signal) {
    news->begin();
    return add_signal_listener(listener, signal);
}

void start() {
    // A static's initializer runs once, so a failure to load isn't tried again either.
    static const bool is_started = [] {
        if (!functions().are_there()) return false;
        auto& util = *static_cast<AtkUtilClass*>(functions().g_type_class_ref(functions().atk_util_get_type()));
        // The assignment is meant: a root that exists already shows that something else in the
        // process has set up ATK.
        const bool is_bridged = (program = functions().atk_get_root());
        if (is_bridged) {
            auto& c = *reinterpret_cast<AtkObjectClass*>(program->parent.g_type_instance.g_class);
            // Saved before add_windows replaces them; afterwards count_windows would find itself
            // here and call itself without end.
            others_count = c.get_n_children, others_child = c.ref_child;
            add_windows(c);
        } else {
            program = make_program();
            util.get_root = [] { return program; };
            util.get_toolkit_name = []() -> const char* { return "Fenlow"; };
            util.get_toolkit_version = []() -> const char* { return "1"; };
            util.add_key_event_listener = add_key_listener;
            util.remove_key_event_listener = remove_key_listener;
            wing::key_watcher = offer_key;
        }
        html::accessibility::listener::current = news = new page_news(program);  // as long as the process
        // Comes after `news` is set, which begin_with_first uses, and before the bridge starts, so
        // that its first registration passes through there.
        add_signal_listener = std::exchange(util.add_global_event_listener, begin_with_first);
        if (is_bridged)
            news->begin();
        else
            functions().atk_bridge_adaptor_init(nullptr, nullptr);
        return true;
    }();
    (void)is_started;
}

}  // namespace

reader_watch::reader_watch(std::function<void()> changed)
    : bus_(dbus::bus::open(dbus::bus::session)), changed_(std::move(changed)) {
    if (bus_->has_failed()) return;
    const dbus::address status{"org.a11y.Bus", "/org/a11y/bus", "org.freedesktop.DBus.Properties"};
    // Listens before it asks, so no change falls between the two. The signal's second argument
    // holds the changed properties.
    bus_->listen(status, [this](const tool::string& signal, dbus::message news) {
        if (signal == "PropertiesChanged") take(news[1]);
    });
    // The answer may come late; `this` is touched only while the bus still exists.
    bus_->call(status, "GetAll", dbus::message(dbus::glib().g_variant_new("(s)", "org.a11y.Status")),
               [this, alive = tool::weak_handle<dbus::bus>(bus_.get())](dbus::message answer) {
                   if (alive.get()) take(answer[0]);
               });
}

// Each entry is a pair of name and value. A property that isn't mentioned keeps its state.
void reader_watch::take(const dbus::message& properties) {
    platform::desktop_look look = platform::get_desktop_look();
    for (size_t i = 0; i < properties.size(); ++i) {
        const tool::string name = properties[i][0].to_string();
        const bool is_on = properties[i][1].to_bool();
        // There is no way back: when IsEnabled turns false, what has been started stays.
        if (name == "IsEnabled" && is_on) start();
        if (name == "ScreenReaderEnabled") look.has_screen_reader = is_on;
    }
    if (look == platform::get_desktop_look()) return;
    platform::set_desktop_look(look);
    changed_();
}

}  // namespace atk
