// Shows a page in a window, seen or not, whose scripts have a hand at mouse and keyboard: what `use` is told happens in
// the next round of the loop, as if somebody did it. Ends with the window, or when nothing is printed any more.
//   ninja -C build/dev used_page && build/dev/bin/used_page PAGE.html
//
//   use("move", x, y)   use("press" | "release", button)   use("wheel", notches)   use("key" | "hold" | "let", code)
//   use("drop", x, y)   what was copied   use("size", width, height)   use("compose", character)   use("write",
//   character) use("menu" | "leave" | "focus" | "close" | "settings") use("read")   all that a screen reader asks of
//   the page   use("activate")   what it finds below the mouse
//
// `host("delete", element, other, number)` does it as the program around the page does, by `host_deeds`.
// `unlike(element)` tells of a letter in it that is blue and not selected, or the other way round; "" when there is
// none. `membersOf(input.edit)` lists what a control's object offers: methods as "name()".
#include "api/fenlow.h"
#include "benchmarks/fuzz/selected_letters.h"
#include "foundation/dispatch.h"
#include "foundation/native_function.h"
#include "foundation/process_names.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "platform/desktop/engine_window.h"
#include "platform/engine_options.h"
#include "platform/exchange/exchange_data.h"
#include "platform/wing/keys.h"
#include "platform/wing/wing.h"
#include "script/script_runtime.h"
#include "script/script_view.h"
#include "view/accessibility/names.h"
#include "view/accessibility/navigation.h"
#include "view/accessibility/roles.h"
#include "view/accessibility/states.h"
#include "view/window_params.h"

#include <cstdio>
#include <filesystem>

namespace {

namespace native = wing::native;

struct printer final : html::debug_output {
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        std::fputs(tool::utf8::from_wchars(text).c_str(), stdout);
        std::fflush(stdout);
        is_silent = false;
    }
    bool is_silent = false;
};

// The newest window at this place of the screen.
wing::window* window_at(gool::point at) {
    wing::window* found = nullptr;
    for (const auto& w : wing::all_windows()) {
        if (w->state() > wing::window_state::hidden && gool::rect::at(w->position(), w->size()).contains(at))
            found = w.get();
    }
    return found;
}

// The one with the keyboard, or else the newest: who asks something isn't to wait for ever.
wing::window* focused_window() {
    for (const auto& w : wing::all_windows()) {
        if (w->is_focused()) return w.get();
    }
    return wing::all_windows().empty() ? nullptr : wing::all_windows().back().get();
}

void read(html::view& v, html::element& e) {
    using namespace html::accessibility;
    role_of(v, e), states_of(v, e), name_of(v, e), value_of(v, e), description_of(v, e);
    for (const tool::handle<html::node>& child : children_of(v, e)) {
        if (html::element* inner = child->as_element()) read(v, *inner);
    }
}

struct user {
    tool::weak_handle<html::view> page;
    gool::point pointer;
    tool::weak_handle<wing::window> below;

    void move(gool::point to) {
        pointer = to;
        const tool::handle<wing::window> before = below.lock(), now = window_at(to);
        below = now.get();
        if (before && before != now) handle_native_event(*before, native::pointer_left{});
        if (now) handle_native_event(*now, native::pointer_moved{double(place(*now).x), double(place(*now).y)});
    }
    gool::point place(const wing::window& w) const { return pointer - w.position(); }

    void press(wing::window& w, int key, bool down) {
        const int code = wing::get_platform_table()->scan_code(key);
        const bool writes = key >= ' ' && key < 127 && !(wing::held_modifiers() & wing::left_control);
        handle_native_event(w, native::key{key, code, down, writes ? char32_t(key) : 0});
        if (down && writes) handle_native_event(w, native::character{char32_t(key)});
    }

    // As people do who hear the page.
    void listen(bool activates) {
        const tool::handle<html::view> v = page.lock();
        const tool::handle<html::element> root = v ? v->root() : nullptr;
        if (!root) return;
        if (!activates) return read(*v, *root);
        const tool::handle<html::element> found = html::accessibility::hit_test(*v, *root, pointer);
        if (found) html::accessibility::press(*v, *found);
    }

    void do_it(const tool::ustring& what, int a, int b) {
        if (what == u"move") return move({a, b});
        if (what == u"read" || what == u"activate") return listen(what == u"activate");
        const tool::handle<wing::window> hovered = below.lock(), focused = focused_window();
        const auto button = wing::mouse_button(a & 7);
        if (what == u"press" && !hovered) {
            for (const auto& w : std::vector(wing::all_windows())) handle_native_event(*w, native::pressed_elsewhere{});
        } else if (what == u"press" || what == u"release") {
            if (hovered) handle_native_event(*hovered, native::button{button, what == u"press"});
        } else if (what == u"wheel") {
            if (hovered) handle_native_event(*hovered, native::wheel{0, double(a)});
        } else if (what == u"leave") {
            if (hovered) handle_native_event(*hovered, native::pointer_left{});
        } else if (what == u"menu") {
            if (hovered)
                handle_native_event(*hovered,
                                    native::context_menu{double(place(*hovered).x), double(place(*hovered).y)});
        } else if (what == u"focus") {
            if (focused) handle_native_event(*focused, native::focus_changed{false});
            if (hovered && hovered != focused) handle_native_event(*hovered, native::focus_changed{true});
        } else if (what == u"drop") {
            move({a, b});
            const tool::handle<wing::window> w = below.lock();
            const tool::handle<wing::exchange_data> copied = wing::get_platform_table()->get_clipboard();
            for (const auto step : {wing::exchange_step::enter, wing::exchange_step::over, wing::exchange_step::drop}) {
                if (w && copied)
                    handle_native_event(*w,
                                        native::exchange{step, double(place(*w).x), double(place(*w).y), copied.get()});
            }
        } else if (!focused) {
            return;
        } else if (what == u"key") {
            press(*focused, a, true);
            press(*focused, a, false);
        } else if (what == u"write") {  // by a key that other keyboards have
            handle_native_event(*focused, native::key{0, 0, true, char32_t(a)});
            handle_native_event(*focused, native::character{char32_t(a)});
            handle_native_event(*focused, native::key{0, 0, false, char32_t(a)});
        } else if (what == u"hold" || what == u"let") {
            press(*focused, a, what == u"hold");
        } else if (what == u"compose") {
            const char16_t text[] = {char16_t(a), 0};
            for (const auto step : {wing::composition_step::started, wing::composition_step::changed,
                                    wing::composition_step::committed, wing::composition_step::ended})
                handle_native_event(*focused, native::composition{step, text, 1});
        } else if (what == u"size") {
            handle_native_event(*focused, native::resized{{a, b}});
        } else if (what == u"close") {
            handle_native_event(*focused, native::close_requested{0, true});
        } else if (what == u"settings") {
            handle_native_event(*focused, native::settings_changed{});
        }
    }
};

tool::value members_of(tool::slice<tool::value> given) {
    fom_asset_t* object = given.size() ? given[0].get_asset() : nullptr;
    const fom_passport_t* passport = object ? object->isa->get_passport(object) : nullptr;
    tool::array<tool::value> names;
    auto add = [&](uint64_t name, const char* kind) {
        names.push(tool::value::make_utf8(tool::process_name_text(int(name) - 1) + kind));
    };
    for (uint32_t i = 0; passport && i < passport->method_count; ++i) add(passport->methods[i].name, "()");
    for (uint32_t i = 0; passport && i < passport->property_count; ++i) add(passport->properties[i].name, "");
    return tool::value::make_array(names);
}

tool::value unlike(tool::slice<tool::value> given) {
    const tool::handle<html::element> e = given.size() ? tool::as<html::element>(given[0].get_resource()) : nullptr;
    html::view* const v = e ? e->view() : nullptr;
    if (!v || !fuzz::selection_of(*e)) return {};
    v->update();
    const tool::handle<gool::bitmap> shown = fuzz::paint(*v, {800, 600});
    return tool::value::make_utf8(fuzz::find_unlike_letter(*v, *e, *shown).c_str());
}

const api_table& api = *FenlowAPI();

struct {
    const char16_t* name;
    void (*call)(fenlow_element* e, fenlow_element* other, int number);
} const host_deeds[] = {
    {u"text", [](auto* e, auto*, int) { api.FenlowSetElementText(e, u"a", 1); }},
    {u"html", [](auto* e, auto*, int) { api.FenlowSetElementHtml(e, "<b>a</b><input>", 15, 0); }},
    {u"type", [](auto* e, auto*, int) { api.FenlowSetAttributeByName(e, "type", u"checkbox"); }},
    {u"style", [](auto* e, auto*, int) { api.FenlowSetStyleAttribute(e, "display", u"none"); }},
    {u"bare", [](auto* e, auto*, int) { api.FenlowClearAttributes(e); }},
    {u"update", [](auto* e, auto*, int) { api.FenlowUpdateElement(e, true); }},
    {u"scroll", [](auto* e, auto*, int) { api.FenlowScrollToView(e, 0); }},
    {u"capture", [](auto* e, auto*, int) { api.FenlowSetCapture(e); }},
    {u"popup", [](auto* e, auto* other, int) { api.FenlowShowPopup(e, other, 2); }},
    {u"hide", [](auto* e, auto*, int) { api.FenlowHidePopup(e); }},
    {u"insert", [](auto* e, auto* other, int) { api.FenlowInsertElement(e, other, 0); }},
    {u"swap", [](auto* e, auto* other, int) { api.FenlowSwapElements(e, other); }},
    {u"detach", [](auto* e, auto*, int) { api.FenlowDetachElement(e); }},
    {u"delete", [](auto* e, auto*, int) { api.FenlowDeleteElement(e); }},
    {u"empty",
     [](auto* e, auto*, int) {
         const auto drop = [](fenlow_element* found, void*) -> fenlow_bool {
             api.FenlowDeleteElement(found);
             return false;
         };
         api.FenlowSelectElements(e, "*", drop, nullptr);
     }},
    {u"focus", [](auto* e, auto*, int) { api.FenlowSetElementState(e, FENLOW_STATE_FOCUS, 0, false); }},
    {u"timer", [](auto* e, auto*, int) { api.FenlowSetTimer(e, 5, 1); }},
    {u"click", [](auto* e, auto* other, int) { api.FenlowSendEvent(e, 0, other, 0, nullptr); }},
    {u"fire",
     [](auto* e, auto* other, int code) {
         fenlow_behavior_event event{};
         event.code = uint32_t(code), event.target = e, event.source = other;
         api.FenlowFireEvent(&event, 0, nullptr);
     }},
    {u"data", [](auto* e, auto* other, int) { api.FenlowRequestElementData(e, u"data:text/html,a", 0, other); }},
};

tool::value host(tool::slice<tool::value> given) {
    fenlow_element *e = nullptr, *other = nullptr;
    auto read = [&](size_t i, fenlow_element*& out) {
        if (given.size() > i) api.FenlowElementUnwrap(reinterpret_cast<const fenlow_value*>(&given[i]), &out);
    };
    read(1, e), read(2, other);
    for (const auto& deed : host_deeds) {
        if (given.size() && given[0].get_string() == deed.name)
            deed.call(e, other, given.size() > 3 ? given[3].get_int() : 0);
    }
    return {};
}

void declare(const char16_t* name, std::function<tool::value(tool::slice<tool::value>)> function) {
    qjs::runtime::variables.set(name, tool::value::make_resource(new tool::native_function(std::move(function))));
}

}  // namespace

int main(int count, char** words) {
    if (count != 2) return std::fprintf(stderr, "used_page PAGE.html\n"), 2;
    platform::options().script_features = platform::engine_options::files;  // for "@storage"
    printer output;
    html::set_process_debug_output(&output);

    user somebody;
    auto use = [&somebody](tool::slice<tool::value> given) {
        const auto number = [&](size_t i) {
            return given.size() > i ? std::clamp(given[i].get_int(), -5000, 5000) : 0;
        };
        if (given.size())
            tool::async::dispatch::current()->post([&somebody, what = given[0].get_string(), a = number(1),
                                                    b = number(2)] { somebody.do_it(what, a, b); });
        return tool::value();
    };
    declare(u"use", use);
    declare(u"membersOf", members_of);
    declare(u"unlike", unlike);
    declare(u"host", host);

    xwing::application& program = xwing::application::instance();
    tool::handle<tool::async::timer> watch;
    const std::function<void()> look = [&] {
        if (std::exchange(output.is_silent, true)) return program.quit();
        watch = new tool::async::timer(tool::async::dispatch::current().get(), look, 5000);
    };
    look();

    const tool::handle<xwing::view<qjs::xview>> view = new xwing::view<qjs::xview>;
    somebody.page = view.get();
    if (!view->host().open({.is_main = true, .x = 0, .y = 0, .width = 800, .height = 600, .is_client_area = true}))
        return 1;
    const auto path = std::filesystem::absolute(words[1]).string();
    view->issue_request(new html::request(tool::url::path_to_file_url(tool::utf8::to_wide_string(tool::chars(path))),
                                          html::request::data_type::html),
                        true);
    view->host().show();
    program.run();
    wing::terminate();
    html::set_process_debug_output(nullptr);
}
