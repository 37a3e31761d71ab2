// The host's callback: what a window tells it, and the data that it brings in return.
#include "api/elements/host_behavior.h"
#include "api/elements/node_call.h"
#include "api/request_table.h"
#include "api/window_call.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "graphics/cursor.h"
#include "view/host_callback.h"

using api::called_window;
using html::request;
using html::view;

namespace {

class fx_view_callback final : public tool::resource_x<fx_view_callback, html::host_callback> {
public:
    fx_view_callback(view& v, fenlow_callback callback, void* parameter)
        : parameter(parameter), window_(v.get_native_handle()), callback_(callback) {}

    bool load_data(view&, request&) override;
    void data_loaded(view&, request&) override;
    void text_input_changed(view&, bool accepts_text) override {
        tell(fenlow_text_input{FENLOW_TEXT_INPUT, window_, accepts_text ? "\1" : ""});
    }
    void invalidated(view&, gool::rect r) override {
        tell(fenlow_invalidated{FENLOW_INVALIDATED, window_, {r.left, r.top, r.right, r.bottom}});
    }
    void cursor_changed(view&, const gool::cursor& c) override {
        tell(fenlow_cursor{FENLOW_CURSOR, window_, c.kind, c.name.is_empty() ? nullptr : c.name.c_str()});
    }
    tool::handle<html::ctl> make_behavior(view&, html::element& e, const tool::string& name) override {
        fenlow_attach_behavior asked{
            FENLOW_ATTACH_BEHAVIOR, window_of(e.view()), api::of_host(&e), name.c_str(), nullptr, nullptr};
        tell(asked);
        return asked.procedure ? new api::ext_ctl(name, asked.procedure, asked.tag) : nullptr;
    }
    void posted(uintptr_t first, intptr_t second) { tell(fenlow_posted{FENLOW_POSTED, window_, first, second}); }

    void* const parameter;
    // The one that the host is being asked for, which FenlowDataReady answers.
    tool::handle<request> offered;

private:
    void finalize() override { tell(fenlow_notification{FENLOW_CALLBACK_RELEASED, window_}); }

    // It also hears of the windows that its own one has opened.
    fenlow_window window_of(const view* asking) const {
        const fenlow_window own = asking ? asking->get_native_handle() : nullptr;
        return own ? own : window_;
    }

    template <class Record>
    uint32_t tell(Record&& record) {
        const tool::handle<fx_view_callback> keep(this);  // the host may set another one meanwhile
        return callback_(reinterpret_cast<fenlow_notification*>(&record), parameter);
    }

    const fenlow_window window_;
    const fenlow_callback callback_;
};

fenlow_element* of_host(const tool::weak_handle<html::element>& e) {
    return reinterpret_cast<fenlow_element*>(e.get());
}

tool::ustring address_for_host(const request& r) { return tool::url::unescape_wide(r.url); }

bool fx_view_callback::load_data(view& asking, request& r) {
    const tool::handle<request> before = std::exchange(offered, &r);
    const api::request_table::shown known(r);
    const tool::ustring url = address_for_host(r);
    fenlow_load_data asked{FENLOW_LOAD_DATA, window_of(&asking), url.c_str(),          nullptr,         0,
                           uint32_t(r.type), known.name(),       of_host(r.initiator), of_host(r.cause)};
    const uint32_t answer = tell(asked);
    offered = before;

    if (r.get_progress() != request::progress::pending) return true;
    if (answer == FENLOW_TAKEN) return api::request_table::hand_over(r, false), true;
    tool::bytes data(asked.data, asked.data ? asked.data_size : 0);
    api::request_table::with_answer(known.name(), [&](request&, api::host_answer& a) {
        if (a.data.is_empty()) a.data = tool::array<tool::byte>(data);
        data = a.data;
    });
    if (!data.is_empty()) return api::request_table::complete(known.name(), 200, true);
    if (answer == FENLOW_DELAYED) return api::request_table::hand_over(r, true), true;
    if (answer != FENLOW_REFUSE) return false;
    r.quiet = r.type != request::data_type::html;  // without a page, people see nothing
    r.abort();
    return true;
}

void fx_view_callback::data_loaded(view&, request& r) {
    const api::request_table::shown known(r);
    const tool::ustring url = address_for_host(r);
    const tool::bytes data = r.data_bytes();
    tell(fenlow_data_loaded{FENLOW_DATA_LOADED, window_, url.c_str(), data.data(), uint32_t(data.size()),
                            uint32_t(r.type), uint32_t(r.status), known.name()});
}

fx_view_callback* callback_of(const view& v) { return static_cast<fx_view_callback*>(html::host_of(v).get()); }

// The one that is asked for what the window needs.
fx_view_callback* callback_around(view& v) {
    for (tool::handle<view> at = &v; at; at = at->parent_view()) {
        if (fx_view_callback* found = callback_of(*at); found && found->offered) return found;
    }
    return nullptr;
}

request::data_type type_by_name(tool::chars url) {
    for (const char* picture : {"*.png", "*.gif", "*.jpg", "*.jpeg"}) {
        if (url.like(picture)) return request::data_type::image;
    }
    if (url.like("*.css")) return request::data_type::style;
    return url.like("*.js") || url.like("*.wdx") ? request::data_type::script : request::data_type::html;
}

tool::array<tool::byte> copy_of(const void* data, uint32_t size) {
    return tool::array<tool::byte>(tool::bytes(static_cast<const tool::byte*>(data), size));
}

}  // namespace

void FenlowSetCallbackImp(fenlow_window window, fenlow_callback callback, void* parameter) {
    if (!callback) return;
    auto set = [](view& v, fenlow_callback callback, void* parameter) {
        html::set_host(v, new fx_view_callback(v, callback, parameter));
        return true;
    };
    called_window(window).call(set, callback, parameter);
}

void* FenlowGetCallbackParamImp(fenlow_window window) {
    auto get = [](view& v) { return callback_of(v) ? callback_of(v)->parameter : nullptr; };
    return called_window(window).call(get).value_or(nullptr);
}

uintptr_t FenlowPostCallbackImp(fenlow_window window, uintptr_t first, intptr_t second, uint32_t) {
    auto tell = [](view& v, uintptr_t first, intptr_t second) {
        if (callback_of(v)) callback_of(v)->posted(first, second);
        return true;
    };
    called_window(window).post(tell, first, second);
    return 0;
}

fenlow_bool FenlowDataReadyImp(fenlow_window window, const char16_t*, const void* data, uint32_t size) {
    if (!data || !size) return false;
    auto take = [](view& v, tool::bytes data) {
        const tool::handle<fx_view_callback> asked = callback_around(v);
        if (!asked) return false;
        auto* name = reinterpret_cast<fenlow_request*>(asked->offered.get());
        return api::request_table::with_answer(
            name, [&](request&, api::host_answer& a) { a.data = tool::array<tool::byte>(data); });
    };
    return called_window(window).call(take, tool::bytes(static_cast<const tool::byte*>(data), size)).value_or(false);
}

fenlow_bool FenlowDataReadyAsyncImp(fenlow_window window, const char16_t* url, const void* data, uint32_t size,
                                    fenlow_request* name) {
    const called_window called(window);
    if (!called) return false;
    namespace table = api::request_table;
    if (name && table::find(name)) {
        table::with_answer(name, [&](request&, api::host_answer& a) { a.data = copy_of(data, data ? size : 0); });
        table::complete(name, 200, true);
        table::release_reference(name);
        return true;
    }
    if (!data || !size || !url) return false;
    const tool::string address = tool::utf8::from_wchars(url);
    tool::handle<request> unasked = new request(address, type_by_name(address));
    unasked->data = copy_of(data, size);
    auto deliver = [](view& v, request* r) {
        r->attach_to_view(v);
        r->page = v.root();
        r->succeeded();
        return true;
    };
    called.post(deliver, unasked.get());
    return true;
}
