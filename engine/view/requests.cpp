// The way of a request: asked for by somebody in the page, answered by whoever can, delivered once.
#include "net/request.h"

#include "css/css_parser.h"
#include "dom/element_walker.h"
#include "dom/writers.h"
#include "net/resource_loader.h"
#include "view/direct_loading.h"
#include "view/host_callback.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/strangers_work.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

namespace {

// What an element shows itself; it waits for it visibly.
bool is_content(const request& r) { return r.type == request::data_type::html || r.type == request::data_type::data; }

// What archives have is no question for the host. True when a host has answered the request, or is going to.
bool ask_hosts(view& first, request& r) {
    for (tool::handle<view> v = &first; v; v = v->parent_view()) {
        if (tool::bytes item; v->find_in_archives(r.url, item)) return false;
        const tool::handle<host_callback> host = host_of(*v);
        if (host && host->load_data(first, r)) return true;
    }
    return false;
}

// To the scripts of whoever asks, and of the window. Those of a page decide also about what is printed for it, and
// about what its frames show.
void offer(view& v, element* asked_by, request& r) {
    const auto is_pending = [&] { return r.get_progress() == request::progress::pending; };
    r.is_offered = true;
    if (asked_by && is_pending()) v.offer_request_to_script(asked_by, r);
    for (tool::handle<view> one = &v; one; one = one->shown_for() ? one->shown_for()->view() : nullptr) {
        if (one->root() && is_pending()) one->offer_request_to_script(nullptr, r);
    }
    r.is_offered = false;
}

// On the request's own loop: nothing else of the view goes on meanwhile.
void wait_for(request& r) {
    const patient_wait patience(r.is_strangers());
    const int64_t deadline = patience.deadline();
    while (r.get_progress() == request::progress::pending) {
        const int64_t left = deadline - tool::async::clock_ms();
        if (left <= 0) break;
        r.loop->wait(int(left));
        r.loop->pump();
    }
    r.loop->close();
    if (r.get_progress() == request::progress::pending) r.abort(408);
}

}  // namespace

// Players know many more kinds of addresses: those of cameras, and of the screen. Nobody means what the program has
// open.
static bool may_name_anything(const element& e, const request& r) {
    const auto is_theirs = [](const element& one) { return is_from_anybody(one); };
    const bool is_own = !r.asked_by || (r.asked_by->is_trusted && r.asked_by->server.is_empty());
    return is_own && tool::url(r.url).scheme != "fd" && !is_theirs(e) && !find_below(e, is_theirs);
}

bool may_load_directly(view& v, element& e, const tool::string& address, request::data_type type) {
    const tool::url wanted(address);
    const bool is_line = address.view().find('\n') == std::string_view::npos;  // else no other way would ask for it
    const bool is_usual = (wanted.is_remote() && wanted.scheme != "ftp" && is_line) || wanted.is_local_file();
    const tool::handle<request> asked = new request(address, type);
    asked->attach_to_view(v);
    asked->initiator = &e;
    note_asker(*asked);
    offer(v, &e, *asked);
    const bool is_same = asked->get_progress() == request::progress::pending && asked->get_final_url() == address;
    if (!is_same || e.view() != &v) return false;  // scripts have answered, or led it elsewhere
    if (!(is_usual || may_name_anything(e, *asked)) || !may_load(*asked) || ask_hosts(v, *asked)) return false;
    // Nobody hears whom the server lets read it, nor where it leads the player: the film may be another one's.
    const bool is_readable = may_read(*asked) && !(wanted.is_remote() && asked->is_strangers());
    if (type == request::data_type::media && !is_readable) keep_pixels_from(*e.get_document());
    return true;
}

bool view::issue_request(tool::handle<request> r, bool synchronous) {
    // What a link leads to may be for the frame around its page.
    view* receiver = frame() && r->initiator.get() ? r->initiator.get()->view() : nullptr;
    if (receiver && receiver != this) return receiver->issue_request(r, synchronous);
    r->attach_to_view(*this);
    if (synchronous) r->loop = new tool::async::dispatch;
    element* asked_by = r->initiator.get();
    document* page = asked_by ? asked_by->get_document() : root();
    r->page = page;
    const element* cause = r->cause.get();
    r->is_of_given_text |= (cause && is_from_anybody(*cause)) || (asked_by && is_of_other_page(*asked_by));
    note_asker(*r);
    const bool is_hidden = frame() || is_print_view() || (r->is_consumed() && r->is_strangers());  // as a menu that lies elsewhere
    r->is_visit = r->type == request::data_type::html && !is_hidden && (!asked_by || asked_by == root());
    const element* named_by = cause ? cause : asked_by;
    if (r->type == request::data_type::style && named_by && is_from_anybody(*named_by))
        r->import_chain.push(sheet_source::anybodys_text);
    // Somebody's text could name a hundred such servers.
    r->is_anybodys = r->is_strangers() || (named_by && is_quoted(*named_by)) ||
                     r->import_chain.contains(sheet_source::anybodys_text);
    r->asks_user = !r->is_anybodys || (r->is_visit && !is_strangers_doing());
    const document* wanted_by = named_by ? named_by->get_document() : page;
    r->is_framed_by_others = wanted_by && is_framed_by_others(*wanted_by);
    if (page) page->request_issued(*r);
    if (!synchronous && is_page_in_use()) {
        parts_->updates.requests.push(std::move(r));
        return false;
    }
    const bool is_complete = start_request(r);
    if (!synchronous) return is_complete;
    wait_for(*r);
    request_completed(*r);
    return true;
}

// Behaviors are asked first. Answers whether it is complete.
bool view::start_request(tool::handle<request> r) {
    tool::handle<view> keep(this);
    tool::handle<document> page = r->page.get();
    tool::handle<element> asked_by = r->initiator.get();
    if (element* receiver = asked_by ? asked_by.get() : page.get()) receiver->offer_request(*this, *r);
    if (view* around = view_around()) frame()->offer_request(*around, *r);
    offer(*this, asked_by.get(), *r);
    if (r->get_progress() == request::progress::pending) {
        const bool is_inline = r->url.to_slice().starts_with("data:");
        if ((is_picture && !is_inline) || !may_load(*r))
            r->failed(request::withheld);
        else if (!ask_hosts(*this, *r))
            load_resource(*r);
    }
    if (r->get_progress() != request::progress::pending) return true;
    if (r->loop) return false;
    if (asked_by && asked_by != page && is_content(*r))
        asked_by->set_state(this, element_state::busy | element_state::incomplete);
    parts_->posted->loading.remove_if([](const tool::weak_handle<request>& other) { return !other.get(); });
    parts_->posted->loading.push(r);
    return false;
}

void view::load_resource(request& r) {
    const document* page = r.page.get();
    if (!page) page = root();
    tool::bytes item;
    const bool is_windows = find_in_archives(r.url, item);
    const document* owner = page && !is_windows ? page->find_in_archives(r.url, item) : nullptr;
    // What a stranger has put at an address is for his page. The next one comes from where it lies, whoever leads
    // there.
    if (owner && !is_trusted(owner) && (r.is_visit || !r.is_strangers())) owner = nullptr;
    if (is_windows || owner) {
        // A stranger chooses the address of its archive: no server has said what lies there.
        r.is_markup_given |= owner && !is_trusted(owner);
        r.data = tool::array<tool::byte>(item);
        return item.is_empty() ? r.failed(404) : r.succeeded();
    }
    view* above = parent_view();
    above ? above->load_resource(r) : html::load_resource(r);
}

// The caller holds the request, so that whoever gets its data knows whether others have it.
void view::request_completed(request& r) {
    if (!r.begin_delivery() || is_closing()) return;
    tool::handle<view> keep(this);
    current_view_scope scope(*this);
    tool::handle<element> asked_by = r.initiator.get();
    tool::handle<document> page = r.page.get();
    const work_on_page work(page.get());
    if (r.is_anybodys && !strangers_work::keep(size_t(r.data.capacity()))) r.withhold(request::too_long);
    const bool is_shown = r.type == request::data_type::image || r.type == request::data_type::media;
    if (page && is_shown && !may_read(r)) keep_pixels_from(*page);
    bool ok = r.get_progress() == request::progress::succeeded;
    if (ok) mount_archive_response(r);
    if (const tool::handle<host_callback> told = host_of(window())) told->data_loaded(window(), r);

    if (asked_by && is_content(r))
        asked_by->clear_state(this,
                              element_state::busy | (r.data.is_empty() ? 0 : uint64_t(element_state::incomplete)));
    if (asked_by) offer_response_to_script(asked_by.get(), r);
    offer_response_to_script(nullptr, r);
    bool taken = r.invoke_callbacks() || r.is_consumed();
    // Nobody gets the answer once the element has gone, or shows in another window.
    const bool has_left = r.initiator.is_assigned() && (!asked_by || asked_by->view() != this);
    // A page that the view itself shows, or nobody, asks for the next page. Servers have pages for what they don't
    // have.
    bool is_next_page = r.type == request::data_type::html && !has_left && (!asked_by || asked_by == root());
    if (!taken && is_next_page && (ok || !r.data.is_empty()))
        load_document(r);
    else if (!taken && asked_by && !has_left)
        asked_by->data_arrived(*this, r);
    else if (!taken && page && page->load_state != document::progress::unloaded && r.type == request::data_type::image)
        page->data_arrived(*this, r);  // others may wait for it, too
    if (!ok && !r.quiet)
        debug_printf(debug_subsystem::markup, debug_severity::ignored, "failed to load \"%s\" file, error=%d%s\n",
                     tool::url(r.url).to_printable(), r.status,
                     r.status == request::withheld ? ": it isn't for this page, or not called what it should be" : "");
    if (page) page->request_finished(r);
    if (!parts_->waiting_pages.is_empty()) post_function(tool::delegate(this, &view::finish_waiting_documents), true);
}

// Fonts are for other views too.
void view::abort_requests(const document* of) {
    for (const auto& loading : tool::array(parts_->posted->loading)) {
        tool::handle<request> r = loading.lock();
        if (r && r->type != request::data_type::font && (!of || r->page == of)) r->abort();
    }
}

// Also what the first ones ask for, such as the sheets that a sheet imports.
void view::deliver_arrived() {
    constexpr int deepest = 32;
    for (int round = 0; round < deepest; ++round) {
        const posted_work::queue<request> arrived = parts_->posted->take_arrived(parts_->being_finished);
        if (arrived.empty()) return;
        for (const tool::handle<request>& r : arrived) request_completed(*r);
    }
}

}  // namespace html
