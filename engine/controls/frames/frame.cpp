#include "controls/frames/frame.h"

#include "dom/edited_text.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "net/request.h"
#include "style/animation/animation.h"
#include "view/awaited_files.h"
#include "view/document_events.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/framed_view.h"
#include "view/page_rights.h"
#include "view/posted_work.h"
#include "view/request_rights.h"
#include "view/saved_pages.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html::behavior {

frame_ctl* frame_ctl::of(const element& e) {
    for (ctl* one = e.behaviors(); one; one = one->next.get()) {
        if (auto* frame = tool::as<frame_ctl>(one)) return frame;
    }
    return nullptr;
}

// ---- What it loads

static const int srcdoc = attr::id_of_name("srcdoc");

bool frame_ctl::attached(view& v, element& e) {
    if (!e.get_document()) return false;
    if (e.has_attribute(attr::src) || e.has_attribute(srcdoc)) load_source_soon(v, e);
    return true;
}

void frame_ctl::on_attribute_change(view& v, element& e, int attribute) {
    // As long as there is a `srcdoc`, that counts. It would come again, perhaps without its sandbox.
    const bool is_meant = attribute == srcdoc || (attribute == attr::src && !e.has_attribute(srcdoc));
    if (is_meant) load_source_soon(v, e);
}

// Whoever sets them may say only then that the page is a stranger's, by `sandbox`. Until all is said, the last page
// that was asked for doesn't come either: the new attributes aren't meant for it.
void frame_ctl::load_source_soon(view& v, element& e) {
    awaited_ = {};
    last_asked_ = {};
    if (std::exchange(loads_soon_, true)) return;
    auto load = [self = tool::handle<frame_ctl>(this), &v, e = tool::handle<element>(&e)] {
        if (std::exchange(self->loads_soon_, false) && !self->has_left && e->view() == &v) self->load_source(v, *e);
    };
    v.posted().long_work.push_back(new tool::function_functor(load));
    v.wake();
}

// What is edited shows no pages: they would become a part of it.
void frame_ctl::load_source(view& v, element& e) {
    if (e.view() != &v || !e.is_connected() || is_edited_markup(e) || !e.get_document()->scripts_enabled) return;
    if (e.has_attribute(srcdoc)) {
        std::string markup = "\xEF\xBB\xBF";  // in UTF-8
        const tool::string text = tool::utf8::from_wchars(e.get_attribute(srcdoc));
        markup += text.to_slice().view();
        show_markup(v, e, tool::bytes(reinterpret_cast<const tool::byte*>(markup.data()), markup.size()),
                    text.view().starts_with(mark_of_texts) ? "about:srcdoc" : e.base_url(), is_from_anybody(e, srcdoc));
        return;
    }
    const tool::string address = e.get_url_attribute(attr::src);
    if (!address.is_empty()) load_into(v, e, address, nullptr, is_from_anybody(e, attr::src));
}

// What the page asks for as "parent:x.css" lies beside the page around it. Where that is, strangers learn only if they
// get it.
bool frame_ctl::on_request(view&, element& e, request& r) {
    constexpr tool::chars around("parent:");
    const document* page = page_of(e);
    if (page && r.page == page && r.url.to_slice().starts_with(around)) {
        const tool::string asked = r.url;
        r.url = tool::url::combine(e.base_url(), asked.to_slice().skip(around.length()));
        if (!may_load(r))
            r.url = asked;
        else if (r.type == request::data_type::image)  // the page knows it by that name
            r.add_callback([asked](request& arrived) { return arrived.url = asked, false; });
    }
    if (!awaited_.note(e, r)) return false;
    loads_soon_ = false;
    last_asked_ = &r;
    return false;
}

bool frame_ctl::on_data_arrived(view& v, element& e, request& r) {
    const awaited_page::arrival what = awaited_.take(e, r);
    if (last_asked_ == &r && what != awaited_page::arrival::of_others) {
        const bool is_there =
            what == awaited_page::arrival::to_be_shown && r.get_progress() == request::progress::succeeded;
        const bool is_followed = r.cause.get() && !v.is_print_view();  // by somebody who sees what it shows
        missing_ = is_there || is_followed ? tool::string() : r.url;
        last_asked_ = {};
    }
    return what == awaited_page::arrival::to_be_shown ? show(v, e, &r, awaited_.asked_in())
                                                      : what == awaited_page::arrival::too_late;
}

bool frame_ctl::show(view& v, element& e, tool::handle<request> r, sandbox asked_in) {
    e.start_effect_transition(v, [self = tool::handle<frame_ctl>(this), r, asked_in](view& v, element& e) {
        page_settings settings = self->settings_;
        settings.asked_in = asked_in;
        show_page(v, e, *r, settings);
        return true;
    });
    return !r->data.is_empty();
}

bool frame_ctl::show_markup(view& v, element& e, tool::bytes markup, const tool::string& address, bool is_anybodys) {
    const tool::handle<request> r = new request(address, request::data_type::html);
    r->data = tool::array<tool::byte>(markup);
    r->is_markup_given = true;
    r->is_of_given_text = is_anybodys;
    awaited_ = {};
    last_asked_ = {};
    missing_ = {};
    loads_soon_ = false;
    return show(v, e, r);
}

tool::string frame_ctl::await_page(view& v, element& e) {
    const tool::handle<element> keep(&e);
    if (std::exchange(loads_soon_, false)) load_source(v, e);
    if (const tool::handle<request> r = last_asked_.lock(); r && !await(v, r)) return r->url;
    const tool::handle<document> page = e.view() == &v ? page_of(e) : nullptr;
    if (page && page->view() && !await(*page->view(), *page)) return page->url().source;
    return missing_;
}

bool frame_ctl::get_value(view&, element& e, tool::value& value) {
    const document* page = directed_page_of(e);
    value = page ? tool::value::make_utf8(page->url().source, tool::value::url) : tool::value();
    return true;
}

void frame_ctl::load(view& v, element& e, const tool::value& value, bool is_anybodys) {
    if (value.is_string())
        load_into(v, e, tool::url::combine(e.base_url(), value.to_string_utf8()), nullptr, is_anybodys);
    else if (const tool::bytes markup = value.get_bytes(); !markup.is_empty())
        show_markup(v, e, markup, e.get_document()->url().source, is_anybodys);
}

// The bytes of a host are a page of its own; those of scripts may have come from anywhere.
bool frame_ctl::set_value(view& v, element& e, const tool::value& value) {
    load(v, e, value, !value.is(tool::value::kind::bytes));
    return true;
}

// ---- Where its links lead

bool frame_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (!page_of(e)) return false;
    if (what.code_word == behavior_code::navigate) return navigate(v, e, what);
    if (what.code_word != behavior_code::unload_frame || what.target != &e) return false;
    unload_page(v, e);
    return true;
}

// The innermost frame around the link goes there, unless the link means another one.
bool frame_ctl::navigate(view& v, element& e, event_behavior& what) {
    const tool::string address = what.data.get_item(u"url").to_string_utf8();
    const tool::ustring target = what.data.get_item(u"target").to_string();
    const tool::handle<document> page = page_of(e);
    const element* const from = what.target == &e ? what.source() : what.target.get();
    const bool is_own = !from || from->get_document() == page.get();
    const bool is_strangers = view_in(e), opens_window = target == u"_blank" && !is_strangers;
    if (from && from->tag == tag::form) return false;  // it sends itself, unless somebody has answered
    // Only links name a target. Else it is asked about a frame in its page, which goes there if nobody minds.
    if (!is_own && what.data.get_item(u"target").is_undefined()) return false;
    if (address.is_empty() || address == "#" || opens_window) return false;
    const bool leads_on = target == u"_top" || (target == u"_parent" && is_own);
    if (leads_on && !is_strangers) return false;
    if (leads_to_desktop(target) && !v.frame()) return open_outside(*page, what.source(), address);

    const tool::url url(address);
    if (is_own && !url.anchor.is_empty() &&
        (url.is_anchor_only() || url.compose(false, true) == page->url().compose(false, true))) {
        const tool::handle<element> anchor = find_anchor(*page, url.anchor, what.source());
        if (!anchor) return true;
        event_behavior leaving(page, &e, behavior_code::keep_document, 1);
        v.send_event(leaving);
        if (view* shown_in = anchor->view()) shown_in->go_to_anchor(*anchor);
        return true;
    }
    return load_linked(v, e, address, *page, what.source());
}

// ---- What it has shown before

shown_page frame_ctl::what_is_shown(view& v, element& e) {
    shown_page now{page_of(e), view_in(e), {}, {}};
    if (!now.page) return now;
    now.scroll_position = get_scroll_position(*now.page);
    element* const focus = v.focus().chosen();
    if (now.own_view && focus == &e)
        now.focus = now.own_view->focus().chosen() ? now.own_view->focus().chosen() : now.page.get();
    else if (focus && is_inside_in_view(*focus, *now.page))
        now.focus = focus;
    return now;
}

shown_page frame_ctl::exchange(view& v, element& e, const shown_page& next) {
    const shown_page before = what_is_shown(v, e);
    view_update_guard guard(v);
    if (next.page != before.page) {
        if (before.page) take_out(v, e, *before.page);
        e.clear(&v);  // what it shows instead of a page
        if (next.own_view)
            put_view_into(e, next.own_view);
        else if (next.page)
            e.hold_page(next.page, &v);
        v.flush_updates();
    }
    view& shown_in = next.own_view ? *next.own_view : v;
    if (next.page) shown_in.scroll_to(*next.page, next.scroll_position, false);
    // Who went back may write elsewhere by now, and go on there after a look at another window.
    const bool may_write = v.focus().takes_text() || v.window().focus().is_away();
    if (may_write && !before.focus.lock()) return before;
    const tool::handle<element> focus = next.focus.lock();
    if (focus && focus->view() == &shown_in)
        shown_in.focus().give_back(*focus);
    else if (!next.own_view || before.focus.lock())
        v.set_focus(next.page && !next.own_view ? next.page.get() : &e);
    return before;
}

}  // namespace html::behavior
