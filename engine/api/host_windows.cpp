// Windows that the engine makes for a host, and the loop in which they live.
#include "api/api_table.h"
#include "api/host_addresses.h"
#include "api/window_call.h"
#include "foundation/text_convert.h"
#include "foundation/thread_stack.h"
#include "net/resource_loader.h"
#include "platform/desktop/engine_window.h"
#include "platform/engine_options.h"
#include "platform/wing/wing.h"
#include "script/program.h"
#include "script/script_view.h"
#include "script/window/authority_question.h"
#include "view/window_params.h"

using window_view = xwing::view<qjs::xview>;

namespace {

window_view* find_engine_window(fenlow_window window) {
    return tool::as<window_view>(html::window_registry::locate_window(window).here.get());
}

fenlow_window create(uint32_t flags, const fenlow_rect* frame, fenlow_window parent) {
    if (!tool::has_stack_for_pages()) return nullptr;
    html::window_params params;
    params.kind = flags & FENLOW_POPUP_WINDOW ? html::window_kind::popup : html::window_kind::frame;
    params.parent = find_engine_window(parent);
    if (flags & FENLOW_DEBUG_WINDOW) params.debug = true;
    params.is_main = flags & FENLOW_MAIN_WINDOW;
    if (frame && frame->left < frame->right && frame->top < frame->bottom) {
        params.x = frame->left, params.width = frame->right - frame->left;
        params.y = frame->top, params.height = frame->bottom - frame->top;
    }
    const tool::handle<window_view> v = new window_view;
    if (!v->host().open(params)) return nullptr;
    qjs::ask_about_authorities();
    v->host().show();
    return v->get_native_handle();
}

// Without the pointers of the host, who may have stopped waiting.
struct window_command {
    uint32_t code;
    uintptr_t first, second;
    std::optional<gool::point> place;
    std::optional<gool::size> size;
};
struct window_answer {
    intptr_t result;
    gool::point place;
    gool::size size;
};

bool set_state(xwing::window_host& w, uintptr_t state, bool at_once) {
    if (!state) return at_once ? w.close(true) : (w.request_close(), true);
    return state <= FENLOW_FULL_SCREEN && w.set_state(html::iwindow::state(state));
}

constexpr auto run_command = [](html::view& v, const window_command& c) -> window_answer {
    constexpr int unknown_command = -1, unknown_window = -2;
    auto* engine_window = tool::as<window_view>(&v);
    if (!engine_window || !engine_window->host().window()) return {unknown_window};
    const tool::handle<xwing::window_host> host = &engine_window->host();
    switch (c.code) {
        case FENLOW_SET_STATE: return {set_state(*host, c.first, c.second)};
        case FENLOW_GET_STATE: return {intptr_t(v.get_window_state())};
        case FENLOW_ACTIVATE: return host->activate(), window_answer{true};
        case FENLOW_SET_PLACE: return host->move(c.place, c.size, true), window_answer{0};
        case FENLOW_GET_PLACE: return {0, host->window()->position(), host->window()->size()};
        default: return {unknown_command};
    }
};

// The loader stays: the windows that the script opens ask it, too.
int run_script(const char16_t* address, fenlow_resource_loader loader) {
    if (!address) return 0;
    const auto ask = [loader](const tool::string& url) {
        const uint8_t* bytes = nullptr;
        uint32_t size = 0;
        if (loader) loader(tool::utf8::to_wide_string(url).c_str(), &bytes, &size);
        return tool::array<tool::byte>(tool::bytes(bytes, bytes ? size : 0));
    };
    html::set_resource_source(ask);
    qjs::ask_about_authorities();
    // A file imports others from beside it, whatever folder it was named from.
    const tool::string name = tool::utf8::from_wchars(tool::wchars(address));
    return qjs::run_program(ask(name).is_empty() ? api::as_url(address) : name);
}

}  // namespace

fenlow_window FenlowCreateWindowImp(uint32_t flags, const fenlow_rect* frame, void*, void*, fenlow_window parent) {
    return api::do_now(create, flags, frame, parent).value_or(nullptr);
}

// Their events come to us by a connection of our own.
intptr_t WindowProcEntryImp(fenlow_window window, uint32_t message, uintptr_t, intptr_t, fenlow_bool* handled) {
    constexpr uint32_t show_page = 1;
    if (handled) *handled = false;
    const bool is_known = find_engine_window(window);
    if (message != show_page) return is_known ? 0 : -1;
    const tool::handle<window_view> v = is_known ? nullptr : new window_view;
    return v && v->host().adopt(wing::native_id(window)) ? 0 : -1;
}

intptr_t FenlowWindowExecImp(fenlow_window window, uint32_t command, uintptr_t first, uintptr_t second) {
    const api::called_window called(window);
    if (!called) return -2;
    window_command wanted{command, first, second, {}, {}};
    if (command == FENLOW_SET_PLACE) {
        if (const auto* at = reinterpret_cast<const fenlow_point*>(first)) wanted.place = {at->x, at->y};
        if (const auto* size = reinterpret_cast<const fenlow_size*>(second)) wanted.size = {size->width, size->height};
    }
    const std::optional<window_answer> answer = called.call(run_command, wanted);
    if (!answer) return 0;
    if (command == FENLOW_GET_PLACE && !answer->result) {
        if (auto* at = reinterpret_cast<fenlow_point*>(first)) *at = {answer->place.x, answer->place.y};
        if (auto* size = reinterpret_cast<fenlow_size*>(second)) *size = {answer->size.width, answer->size.height};
    }
    return answer->result;
}

fenlow_bool FenlowUpdateWindowImp(fenlow_window window) {
    auto update = [](html::view& v) { return v.update_now(), true; };
    return api::called_window(window).call(update).value_or(false);
}

intptr_t FenlowExecImp(uint32_t command, uintptr_t first, uintptr_t second) {
    xwing::application& app = xwing::application::instance();
    constexpr int a_moment = 4;  // milliseconds
    switch (command) {
        case FENLOW_QUIT: return app.quit(int(first)), 0;
        case FENLOW_RUN: return app.run();
        case FENLOW_START:
            for (uintptr_t i = 0; i < first; ++i)
                platform::read_argument(
                    tool::utf8::from_wchars(reinterpret_cast<const char16_t* const*>(second)[i]).view());
            return true;
        case FENLOW_RUN_SCRIPT:
            return run_script(reinterpret_cast<const char16_t*>(first),
                              reinterpret_cast<fenlow_resource_loader>(second));
        case FENLOW_STEP: return app.run_once(tool::async::clock_ms() + a_moment), app.is_needed();
        case FENLOW_POLL: return app.run_once(tool::async::clock_ms()), app.is_needed();
        case FENLOW_DESCRIPTOR: return wing::event_descriptor();
        default: return 0;
    }
}
