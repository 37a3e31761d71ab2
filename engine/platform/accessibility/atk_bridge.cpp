#include "platform/accessibility/atk_bridge.h"

#include "dom/document.h"
#include "foundation/thread_calls.h"
#include "platform/accessibility/page_objects.h"
#include "platform/dbus/glib.h"
#include "platform/wing/key_watcher.h"
#include "view/accessibility/live_regions.h"
#include "view/accessibility/names.h"
#include "view/accessibility/navigation.h"
#include "view/accessibility/notices.h"
#include "view/focus/focus.h"
#include "view/window_registry.h"

#include <errno.h>

#include <algorithm>
#include <map>

namespace atk {

namespace {

using namespace html::accessibility;
using html::element;

// ---- Windows

std::vector<tool::handle<html::view>> windows() {
    std::vector<tool::handle<html::view>> all = html::window_registry::views_of_this_thread();
    std::erase_if(all, [](const tool::handle<html::view>& v) { return !v->root() || v->is_out_of_sight(); });
    return all;
}

// The program itself. In one that has such an object already, our windows come after its own.
decltype(AtkObjectClass::get_n_children) others_count = nullptr;
decltype(AtkObjectClass::ref_child) others_child = nullptr;
AtkObject* program = nullptr;

int count_windows(AtkObject* o) { return int(windows().size()) + (others_count ? others_count(o) : 0); }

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
std::map<unsigned, key_listener>& key_listeners() {
    static auto* all = new std::map<unsigned, key_listener>;
    return *all;
}

unsigned add_key_listener(AtkKeySnoopFunc function, void* data) {
    static unsigned last = 0;
    key_listeners()[++last] = {function, data};
    return last;
}
void remove_key_listener(unsigned id) { key_listeners().erase(id); }

bool offer_key(const wing::watched_key& k) {
    std::string text = k.text.c_str();
    AtkKeyEventStruct e{.type = k.down ? ATK_KEY_EVENT_PRESS : ATK_KEY_EVENT_RELEASE,
                        .state = k.modifiers,
                        .keyval = k.symbol,
                        .length = int(text.size()),
                        .string = text.data(),
                        .keycode = uint16_t(k.scan_code),
                        .timestamp = k.time};
    bool is_taken = false;
    for (const auto& [id, listener] : std::map(key_listeners())) is_taken |= listener.function(&e, listener.data) != 0;
    return is_taken;
}

// ---- News

// Readers have no other way for a text that stands nowhere: they read out what a passing message is called.
void read_out(AtkObject* window, const std::string& text) {
    static GType type = [] {
        const GTypeInfo info{.class_size = sizeof(AtkObjectClass),
                             .class_init =
                                 [](void* made, void*) {
                                     auto& c = *static_cast<AtkObjectClass*>(made);
                                     c.get_role = [](AtkObject*) { return ATK_ROLE_NOTIFICATION; };
                                 },
                             .instance_size = sizeof(AtkObject)};
        return functions().g_type_register_static(functions().atk_object_get_type(), "FenlowMessage", &info,
                                                  GTypeFlags(0));
    }();
    auto* message = static_cast<AtkObject*>(functions().g_object_new(type, nullptr));
    functions().atk_object_set_name(message, text.c_str());
    functions().atk_object_set_parent(message, window);
    const int last = functions().atk_object_get_n_accessible_children(window);
    functions().g_signal_emit_by_name(window, "children-changed::add", last, message);
    functions().atk_object_notify_state_change(message, ATK_STATE_SHOWING, true);
    functions().g_signal_emit_by_name(window, "children-changed::remove", last, message);
    functions().g_object_unref(message);
}

class bridge final : public listener {
public:
    bridge() { current = this; }

    void on_notice(html::view& v, element& e, notice what) override {
        // Nobody sees the page, or it lives on another thread than ATK's objects.
        if (!v.get_native_handle() || tool::async::thread_calls::own_number() != thread_) return;
        switch (what) {
            case notice::window: regions_.take_news(v, e); return tell_window(e);
            case notice::focus: return tell_focus(v, e);
            case notice::content: return tell_content(v, e);
            case notice::settled: regions_.forget_gone(); return page_object::forget_gone();
            case notice::popup_opened:
            case notice::popup_closed:
                page_object::content_changed();
                with(parent_of(v, e), &page_object::tell_content);
                if (element* focus = v.focus_element()) tell_focus(v, *focus);
                return;
            case notice::state: return with(listed_at(v, &e), &page_object::tell_state);
            case notice::value: return with(listed_at(v, &e), &page_object::tell_text);
            case notice::text_selection: return with(listed_at(v, &e), &page_object::tell_selection);
            case notice::name: return tell_property(e, "accessible-name");
            case notice::description: return tell_property(e, "accessible-description");
        }
    }

private:
    const uint16_t thread_ = tool::async::thread_calls::own_number();
    live_regions regions_;

    // What nobody has seen yet changes for nobody.
    static void with(element* e, void (page_object::*tell)()) {
        if (page_object* o = e ? page_object::find(*e) : nullptr) (o->*tell)();
    }
    static void tell_property(element& e, const char* name) {
        if (page_object* o = page_object::find(e))
            functions().g_object_notify(reinterpret_cast<GObject*>(o->self), name);
    }

    static void tell_window(element& page) {
        AtkObject* window = page_object::of(page);
        const bool is_active = page.view()->focus().is_active();
        functions().g_signal_emit_by_name(window, is_active ? "activate" : "deactivate");
        functions().atk_object_notify_state_change(window, ATK_STATE_ACTIVE, is_active);
        if (element* focus = is_active ? page.view()->focus_element() : nullptr) tell_focus(*page.view(), *focus);
    }

    // Lists and menus have an item in mind, also a drop-down that is closed.
    static void tell_focus(html::view& v, element& e) {
        element* focus = v.focus_element();
        if (e.is_visible_up_to(v)) return page_object::tell_focus(listed_at(v, focused_in(v, e)));
        page_object::tell_focus(listed_at(v, focus));
        if (focus && focus != &e)
            functions().g_signal_emit_by_name(page_object::of(*focus), "active-descendant-changed", page_object::of(e));
    }

    void tell_content(html::view& v, element& e) {
        page_object::content_changed();
        with(&e, &page_object::tell_content);
        const tool::ustring news = regions_.take_news(v, e);
        if (!news.is_empty()) read_out(page_object::of(*v.root()), to_utf8(news));
    }
};

void start() {
    static const bool is_started = [] {
        if (!functions().are_there()) return false;
        auto& util = *static_cast<AtkUtilClass*>(functions().g_type_class_ref(functions().atk_util_get_type()));
        if ((program = functions().atk_get_root())) {
            auto& c = *reinterpret_cast<AtkObjectClass*>(program->parent.g_type_instance.g_class);
            others_count = c.get_n_children, others_child = c.ref_child;
            add_windows(c);
        } else {
            program = make_program();
            util.get_root = [] { return program; };
            util.get_toolkit_name = []() -> const char* { return "Fenlow"; };
            util.get_toolkit_version = []() -> const char* { return "1"; };
            util.add_key_event_listener = add_key_listener;
            util.remove_key_event_listener = remove_key_listener;
            functions().atk_bridge_adaptor_init(nullptr, nullptr);
            wing::key_watcher = offer_key;
        }
        static bridge only;
        for (const tool::handle<html::view>& v : windows()) {
            functions().g_signal_emit_by_name(program, "children-changed::add", 0, page_object::of(*v->root()));
            only.on_notice(*v, *v->root(), v->focus().is_active() ? notice::window : notice::content);
        }
        return true;
    }();
    (void)is_started;
}

}  // namespace

reader_watch::reader_watch() : bus_(dbus::bus::open(dbus::bus::session)) {
    if (bus_->has_failed()) return;
    const dbus::address status{"org.a11y.Bus", "/org/a11y/bus", "org.freedesktop.DBus.Properties"};
    bus_->listen(status, [](const tool::string& signal, dbus::message changed) {
        if (signal != "PropertiesChanged") return;
        for (size_t i = 0; i < changed[1].size(); ++i) {
            if (changed[1][i][0].to_string() == "IsEnabled" && changed[1][i][1].to_bool()) start();
        }
    });
    bus_->call(status, "Get", dbus::message(dbus::glib().g_variant_new("(ss)", "org.a11y.Status", "IsEnabled")),
               [](dbus::message answer) {
                   if (answer[0].to_bool()) start();
               });
}

}  // namespace atk
