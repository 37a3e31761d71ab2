// A view takes a document, and lets go of it.
#include "dom/early_files.h"
#include "dom/element_walker.h"
#include "dom/markup.h"
#include "dom/replaced_parts.h"
#include "foundation/encodings.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "layout/svg/svg_root.h"
#include "net/request.h"
#include "view/document_events.h"
#include "view/events/event_way.h"
#include "view/file_types.h"
#include "view/focus/focus.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/saved_pages.h"
#include "view/strangers_work.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

namespace {

// Without its sheets and scripts, a page would look and work otherwise than it is meant.
bool is_needed_to_show(const request& r) {
    return r.type == request::data_type::style || r.type == request::data_type::script;
}

}  // namespace

bool view::load_url(tool::chars url, document* on_behalf_of) {
    if (parts_->is_page_leaving) return false;
    tool::handle<request> r = new request(url, request::data_type::html);
    r->cause = on_behalf_of;
    if (!issue_request(r)) return true;  // from the network: the document comes with an update
    bool found = r->get_progress() == request::progress::succeeded;
    if (found) r->set_consumed();
    request_completed(*r);
    return found && load_document(*r);
}

bool view::load_markup(tool::bytes markup, tool::chars base_url) {
    if (parts_->is_page_leaving) return false;
    tool::handle<request> r = new request(base_url, request::data_type::html);
    r->data = tool::array<tool::byte>(markup);
    r->is_markup_given = true;
    if (!is_page_in_use()) return load_document(*r);
    r->attach_to_view(*this);
    r->succeeded();  // it comes with an update
    return true;
}

void view::send_document_event(document& page, int code, int reason) {
    event_behavior e(&page, &page, code, reason);
    e.data = tool::value::make_utf8(page.url().source);
    send_event(e);
}

tool::handle<document> make_document(request& r) {
    const tool::string url = r.get_final_url();
    const bool is_markup = is_page(r);
    if (!is_markup) make_page_of_file(r);
    const tool::handle<document> page = is_svg_markup(r.data_bytes(), {url, r.encoding})
                                            ? tool::handle<document>(new svg_document(url))
                                            : tool::handle<document>(new document(url));
    page->document_request = &r;
    page->scripts_enabled = is_markup;
    const tool::handle<page_rights> rights = new page_rights(origin_of_page(r));
    rights->is_in_sandbox |= is_markup && is_saved_mail(r.data_bytes());
    rights->runs_scripts = allows_scripts(r);
    // What the page shows of it is asked for once more, and as it was the first time.
    if (!is_markup && !may_carry_cookies(r, url, r.method)) rights->origin.server = nobodys_server;
    page->rights = rights;
    // A mail has the address of the page that shows it, and isn't the user who has logged in there.
    if (tool::url own(url); r.is_markup_given && !rights->is_trusted() && !own.password.is_empty()) {
        own.user = own.password = {};
        page->set_url(own.compose());
    }
    return page;
}

// Where people log in, other servers lead them back to the program: that is the page which the host has asked for, or
// was led to by its server, whoever leads there.
static void note_own_address(std::set<std::string>& own, document& page, const request& r) {
    page_rights& rights = rights_of(page);
    page_origin& origin = rights.origin;
    const tool::string server = page.url().compose_origin();
    const auto name = [](const tool::string& address) { return std::string(tool::url(address).compose().view()); };
    const std::string here = name(page.url().source);
    // Who is known there is led back at once, by the program's own link.
    const bool is_led =
        r.is_visit && r.redirect_count && r.asked_by && r.asked_by->is_trusted && r.asked_by->server == server;
    if (is_led && !r.is_of_given_text && !is_disowned(r) && !is_saved_mail(r.data_bytes()) && own.contains(here))
        origin.server = server, rights.is_in_sandbox = false;
    if (!r.is_visit || origin.server != server) return;
    if (!r.asked_by) own.insert({name(r.url), origin.is_trusted ? here : name(r.url)});
    const bool is_posted = !(r.method == "GET") && !r.redirect_count;  // the page may hold what somebody has sent along
    origin.is_trusted |= !is_posted && own.contains(here);
}

bool view::load_document(request& r) {
    const tool::handle<request> keep(&r);
    const tool::handle<document> page = make_document(r);  // while it is known who has led there
    note_own_address(parts_->own_addresses, *page, r);
    // Paper is laid out for another page, and has no more rights than that.
    const element* owner = shown_for();
    if (const document* around = owner ? owner->get_document() : nullptr) {
        page_rights& rights = rights_of(*page);
        rights.is_in_sandbox |= is_in_sandbox(around);
        rights.runs_scripts &= runs_scripts(*around);
    }
    return show_document(page, r);
}

bool view::show_document(tool::handle<document> page, request& r) {
    const tool::handle<request> keep(&r);
    view_update_guard guard(*this);
    const bool had_document = root();
    if (!unload_document(false) || is_closing()) return false;

    parts_->viewport_dependent = false;
    parts_->root = page;
    page->scripts_enabled &= !is_picture;
    page->debug_mode = is_debug();
    return read_document(*page, r, had_document);
}

bool view::read_document(document& page, request& r, bool is_next, marked_selection* selection) {
    page.attach_view(this);
    if (!is_trusted(&page)) page.written_by.made_in = authorship::page::apart;
    if (&page != root()) {
        parts_->framed_pages.remove_if([](const auto& one) { return !one.get(); });
        parts_->framed_pages.push(&page);
    }
    send_document_event(page, behavior_code::document_created);
    if (!selection) page.early().ask_for_included(r.data_bytes(), {page.url().source, r.encoding});
    if (selection || !page.early().is_waiting()) return read_markup(page, r, is_next, selection);
    wait_with(page, is_next, &r);
    return true;
}

bool view::read_markup(document& page, request& r, bool is_next, marked_selection* selection) {
    const markup_source source{.url = page.url().source, .encoding = r.encoding, .is_of_page = page.scripts_enabled};
    {
        const work_on_page work(&page);
        parse_markup(page, r.data_bytes(), source, this, selection);
    }
    page.read_ready_sheets();
    if (!awaits_files(page)) return finish_document(page, is_next);
    wait_with(page, is_next);
    return true;
}

// Everything else goes on meanwhile.
void view::wait_with(document& page, bool is_next, tool::handle<request> markup) {
    constexpr int longest_wait_ms = 60'000;
    parts_->waiting_pages.push({&page, is_next, tool::async::clock_ms() + longest_wait_ms, std::move(markup)});
    const auto give_up = [this] { post_function(tool::delegate(this, &view::finish_waiting_documents), true); };
    new tool::async::timer(parts_->dispatch.get(), give_up, longest_wait_ms);
    parts_->posted->finish_page = [this](const document* only) {
        const tool::auto_state finished(parts_->being_finished, only);
        finish_waiting_documents();
    };
}

bool view::awaits_files(const document& page) const {
    return page.has_unread_sheets() || std::any_of(parts_->posted->loading.begin(), parts_->posted->loading.end(),
                                                   [&](const tool::weak_handle<request>& one) {
                                                       const request* r = one.get();
                                                       return r && r->page == &page && is_needed_to_show(*r) &&
                                                              r->get_progress() == request::progress::pending;
                                                   });
}

bool view::is_waiting(const document& page) const {
    return std::any_of(parts_->waiting_pages.begin(), parts_->waiting_pages.end(),
                       [&](const auto& waiting) { return waiting.page == &page; });
}

void view::forget_waiting(const document& page) {
    parts_->waiting_pages.remove_if([&](const auto& waiting) { return waiting.page == &page; });
}

// Late sheets still count; late scripts don't.
void view::abort_scripts(const document& of) {
    for (const tool::weak_handle<request>& one : tool::array(parts_->posted->loading)) {
        const tool::handle<request> r = one.lock();
        if (r && r->page == &of && r->type == request::data_type::script) r->abort(408);
    }
}

void view::finish_waiting_documents() {
    view_update_guard guard(*this);
    for (int i = 0; i < parts_->waiting_pages.size();) {
        const auto next = parts_->waiting_pages[i];
        if (parts_->being_finished && next.page != parts_->being_finished) {
            ++i;
            continue;
        }
        if (tool::async::clock_ms() >= next.patience_ends) {
            next.page->early().abort();
            abort_scripts(*next.page);
        } else if (next.markup ? next.page->early().is_waiting() : awaits_files(*next.page)) {
            ++i;
            continue;
        }
        const auto ready = parts_->waiting_pages.remove(i);
        if (ready.markup && ready.page->view() == this) {
            read_markup(*ready.page, *ready.markup, ready.is_next);
        } else if (ready.page->view() == this) {
            ready.page->reset_subtree_style();  // somebody may have measured it meanwhile
            finish_document(*ready.page, ready.is_next);
        }
        i = 0;  // handlers may have changed the list
    }
}

namespace {

// Of the markup, only its beginning is still asked for (doctype_of), unless somebody else holds the request.
void forget_markup(const document& page) {
    request* r = page.document_request.get();
    if (!r || r->ref_count() != 1) return;
    const tool::string beginning = "\xEF\xBB\xBF" + tool::utf8::from_wchars(doctype_of(page));
    r->data = tool::array<tool::byte>(tool::bytes_of(beginning));
}

}  // namespace

bool view::finish_document(document& page, bool is_next) {
    send_document_event(page, behavior_code::document_parsed);
    // Sheets that are at hand count for the first layout already.
    {
        const tool::auto_state asks(parts_->being_finished, &page);
        deliver_arrived();
    }
    if (page.load_state == document::progress::unloaded) return false;  // a handler has loaded another one
    // Else it says itself how its window is to show.
    if (&page == root() && !page.has_attribute(attr::window_state)) show_window_state();
    page.restyle_for_sheets();  // now, so that what leaves during the first layout doesn't bring it about
    page.reset_subtree_style();
    flush_updates();
    if (page.load_state == document::progress::unloaded) return false;

    page.set_stored_state(element_state::ready, true);
    event_behavior ready(&page, &page, behavior_code::document_ready, is_next);
    ready.data = tool::value::make_utf8(page.url().source);
    post_event(ready);
    constexpr int first_document = 1, next_document = 3;
    element* whom = &page == root() ? nullptr : &page;
    post_event(event_behavior(whom, whom, behavior_code::content_change, is_next ? next_document : first_document));
    page.load_state = document::progress::loaded;
    post([page = tool::handle<document>(&page)] { forget_markup(*page); });  // once its loader has let go of it
    page.report_load_if_complete();
    const bool is_in_active_window = &page == root() && focus().is_active() && !view_around();
    if (is_in_active_window) focus().on_activate(true);
    const put_off_by its_author(&page);
    if (element* anchor = find_anchor(page, page.url().anchor)) go_to_anchor(*anchor);
    invalidate();
    return true;
}

bool view::set_element_html(element& e, tool::bytes markup, tool::chars base_url, markup_place place,
                            tool::chars encoding) {
    if (is_closing()) return false;
    current_view_scope scope(*this);
    markup_source source{base_url.is_empty() ? e.base_url() : tool::string(base_url), encoding};
    insert_markup(e, place, markup, source, *this);
    return true;
}

namespace {

// The pages in its frames, but not in theirs.
tool::array<tool::handle<document>> pages_within(document& page) {
    tool::array<tool::handle<document>> inner;
    element_walker walk(page);
    while (element* e = walk.next()) {
        if (!e->is_document()) continue;
        inner.push(e->get_document());
        walk.skip_content();
    }
    return inner;
}

tool::array<tool::handle<view>> views_within(const view& v, const document& page) {
    tool::array<tool::handle<view>> inner = v.framed_views();
    inner.remove_if([&](const tool::handle<view>& one) { return one->frame()->get_document() != &page; });
    return inner;
}

// They end before it does.
void end_frames(view& v, document& page) {
    for (const tool::handle<view>& one : views_within(v, page)) one->close();
    for (const tool::handle<document>& one : pages_within(page)) v.end_document(*one);
}

}  // namespace

bool view::unload_document(bool force) {
    tool::handle<document> page = parts_->root;
    if (!page) return true;
    tool::handle<view> keep(this);
    current_view_scope scope(*this);
    run_posted_work();
    if (root() != page.get()) return true;
    if (!force && !may_close(*page)) return false;
    if (root() != page.get()) return true;
    const tool::auto_state leaving(parts_->is_page_leaving, true);
    end_frames(*this, *page);
    send_document_event(*page, behavior_code::document_before_unload);
    finish_all_animations();  // their ends are told while there is somebody to hear it
    run_posted_work();
    if (root() != page.get()) return true;
    abort_requests();
    parts_->posted->clear();
    forget_waiting(*page);
    page->set_stored_state(element_state::ready, false);
    send_document_event(*page, behavior_code::document_close);

    parts_->popups.clear();
    parts_->root = nullptr;
    parts_->updates = {};
    const replaced_parts styles;
    page->unbind(this);
    return true;
}

// From the inside out. A stranger hears of it, too, but can't hold the pages around it.
bool view::may_close(document& page, int reason) {
    current_view_scope scope(*this);
    const tool::handle<document> keep(&page);
    if (!parts_->framed_pages.is_empty()) {
        for (const tool::handle<document>& one : pages_within(page)) {
            if (one->view() == this && !may_close(*one, reason)) return false;
        }
    }
    for (const tool::handle<view>& one : views_within(*this, page)) {
        if (one->root()) one->may_close(*one->root(), reason);
    }
    if (focus_element() && is_inside_in_view(*focus_element(), page)) focus().finish_typing();
    event_behavior question(&page, &page, behavior_code::document_close_request, reason);
    if (&page == root()) question.data = close_value();
    send_event(question);
    return !question.is_default_prevented();
}

void view::end_document(document& page) {
    if (std::exchange(page.is_leaving, true)) return;
    end_frames(*this, page);
    forget_waiting(page);
    send_document_event(page, behavior_code::document_before_unload);
    abort_requests(&page);
    page.set_stored_state(element_state::ready, false);
    send_document_event(page, behavior_code::document_close);
}

}  // namespace html
