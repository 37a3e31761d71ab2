#include "script/script_view.h"

#include "dom/element_values.h"
#include "dom/event_demand.h"
#include "net/request.h"
#include "script/components/component_updates.h"
#include "script/components/element_patch.h"
#include "script/components/reactor_behavior.h"
#include "script/components/signals.h"
#include "script/context_parts.h"
#include "script/dom/element_hooks.h"
#include "script/dom/wrapper_cache.h"
#include "script/engine/page_jobs.h"
#include "script/events/event_delivery.h"
#include "script/foreign_page.h"
#include "script/graphics/canvas_element.h"
#include "script/script_startup.h"
#include "script/value_conversion.h"
#include "script/webgl/webgl_element.h"
#include "view/awaited_files.h"
#include "view/events/event_way.h"
#include "view/framed_view.h"
#include "view/page_rights.h"
#include "view/posted_work.h"
#include "view/print_view.h"
#include "view/request_rights.h"

#include <algorithm>

namespace qjs {

// What is printed runs its scripts, too, and so do pages with a view of their own.
[[maybe_unused]] static const bool has_views =
    (html::make_paper = html::make_printed_view<xview>, html::make_view_for = html::make_framed_view<xview>, true);

xview::xview(html::application* application) : resource_x(application) {
    [[maybe_unused]] static const bool known =
        (html::behavior::register_reactor(), register_canvas(), register_webgl(), true);
    runtime_.emplace();
    script_groups = ~0u;  // what nobody listens to ends early in offer_to_script
}

void xview::finalize() {
    html::view::finalize();  // closes the page
    deferred_.clear();
    window_listeners_ = listener_list();
    for (hvalue* held : {&window_object, &parameters, &first_content, &close_result}) held->clear();
    runtime_.reset();
}

bool xview::was_opened_for(const html::document* page) const {
    const html::request* load = page ? page->document_request.get() : nullptr;
    return load && load->url == address_opened && html::is_answered_as_asked(*load);
}

// Markup for the whole page is patched into it, any other element becomes its content.
void xview::show_first_content(html::document& page) {
    const hvalue content = std::exchange(first_content, {});
    if (!content.is_defined() || !context::of(page)) return;
    const xcontext c = home_of(*context::of(page), content.get());
    if (!c.engine()) return;
    const bool is_page = virtual_node(c, content.get()).tag_name(c) == "html";
    patch(c, page, is_page ? content.get() : new_list(c, {content}).get());
}

// What the built-in page of a question shows was written in the page that asks: addresses in it count from there.
static void take_base_of_asker(html::document& page) {
    const html::request* load = page.url().scheme == "fenlow" ? page.document_request.get() : nullptr;
    const tool::handle<html::element> asked_by = load ? load->cause.get() : nullptr;
    if (const html::document* from = asked_by ? asked_by->get_document() : nullptr; from && from != &page)
        page.set_base_url(from->resolution_url().source);
}

bool xview::handle_behavior_event(html::view&, html::element& target, html::event_behavior& e) {
    // Scripts send events of the same names to any element.
    const tool::handle<html::document> page = e.is_sinking() ? nullptr : tool::as<html::document>(&target);
    if (page && e.code() == html::behavior_code::document_parsed) {
        if (page == root()) take_base_of_asker(*page), show_first_content(*page);
        run_page_scripts(*this, *page);
    }
    // A debugger hears of all that the page loads and says.
    if (page && e.code() == html::behavior_code::document_created && page->is_debug_mode()) context::of(*page);
    const bool is_handled = offer_to_window(e);
    const bool is_ending = page && !page->stored_state().has(html::element_state::ready);
    if (is_ending && e.code() == html::behavior_code::document_close) page_closes(*page);
    return is_handled;
}

// ---- Events

// The scripts of its page, or of the one around it where that has none: others may listen there.
static context* find_listening(const html::element& e) {
    html::document* page = e.get_document();
    if (context* own = page ? context::existing(*page) : nullptr) return own;
    const auto* keeper = static_cast<const node_keeper*>(html::script_links::current);
    if (!page || !keeper || !keeper->listeners_of(e) || !html::is_trusted(page)) return nullptr;
    // The frame may have left the page around it.
    const html::element* frame = page->parent();
    for (const html::document* outer; frame && (outer = frame->get_document()); frame = outer->parent()) {
        if (context* around = context::existing(*outer)) return around;
    }
    return context::of(*page);
}

// A tree with check marks says only which of its options has changed.
static bool tells_of_itself(const html::element& e, const html::event& what) {
    return what.target == &e || (html::is_option(*what.target) && e.find_behavior("tree-checkmarks"));
}

static bool offer_to_page(context& scripts, html::element& e, html::event& what) {
    what.current_target = &e;
    if (what.group() == html::event_group::behavior && !what.is_sinking()) {
        if (what.code() == component_update && what.target == &e) return render_again(scripts, e), true;
        if (what.code() == html::behavior_code::change && tells_of_itself(e, what)) value_changed(scripts, e);
    }
    return deliver_to_element(scripts, e, what);
}

// In the page of a stranger, others may listen, too. Neither knows of the other.
bool xview::offer_to_script(html::element& e, html::event& what) {
    const auto* keeper = static_cast<const node_keeper*>(html::script_links::current);
    if (runtime::is_ending() || !keeper) return false;
    const tool::handle<context> own = find_listening(e);
    std::vector<tool::handle<context>> others;
    if (!own || !own->is_trusted()) others = keeper->find_outside(e);
    if ((!own || own->is_closed()) && others.empty()) return false;
    const tool::handle<html::element> keep(&e);
    const bool is_alone = what.target == &e && !what.is_sinking() && !what.bubbles();
    if (is_alone && offer_to_capturers(e, what)) return true;
    bool is_taken = own && !own->is_closed() && offer_to_page(*own, e, what);
    for (const tool::handle<context>& c : others)
        is_taken |= !c->is_closed() && may_hear_there(*c, what) && offer_to_page(*c, e, what);
    return is_taken;
}

// What doesn't bubble passes by nobody else, but who captures hears of it.
bool xview::offer_to_capturers(html::element& target, html::event& what) {
    const runtime* scripts = runtime::existing();
    if (!scripts || !scripts->interest.captures(what)) return false;
    std::vector<tool::handle<html::element>> way;
    for (html::element* e = &target; e; e = html::event_parent(*e)) way.emplace_back(e);
    what.code_word |= html::event::sinking;
    std::for_each(way.rbegin(), way.rend(), [&](const auto& e) { offer_to_script(*e, what); });
    what.code_word &= ~unsigned(html::event::sinking);
    return what.is_handled();
}

void xview::style_changed(html::element& e, const html::style& before) {
    if (!style_bound_scripts::concern(e.used_style(), before) || !e.get_document()) return;
    if (context* page = context::existing(*e.get_document())) return page->parts().style_bound.style_changed(*page, e);
    // The first script of its page. Not now, when boxes are made.
    post([keep = tool::handle<html::element>(&e)] {
        context* page = keep->get_document() ? context::of(*keep->get_document()) : nullptr;
        if (page) page->parts().style_bound.style_changed(*page, *keep);
    });
}

void xview::on_size_changing(html::element& e, bool is_width, int size) {
    context* page =
        e.has_flag(html::wants_size_changing) && e.get_document() ? context::existing(*e.get_document()) : nullptr;
    if (!page || page->is_closed()) return;
    const gool::pointf dips = pixels_to_dips(float(size), float(size));
    call_size_changing(*page, e, is_width, is_width ? dips.x : dips.y);
}

bool xview::handle_mouse(html::view&, html::element&, html::event_mouse& e) { return offer_to_window(e); }
bool xview::handle_key(html::view&, html::element&, html::event_key& e) { return offer_to_window(e); }
bool xview::handle_focus(html::view&, html::element&, html::event_focus& e) { return offer_to_window(e); }
bool xview::handle_command(html::view&, html::element&, html::event_command& e) { return offer_to_window(e); }
bool xview::handle_gesture(html::view&, html::element&, html::event_gesture& e) { return offer_to_window(e); }
bool xview::handle_exchange(html::view&, html::element&, html::event& e) { return offer_to_window(e); }

xview::dispatch_scope::dispatch_scope(xview& v) : view_(&v) {
    if (v.dispatch_depth_ > 32) throw om::range_error("cyclic event");
    ++v.dispatch_depth_;
}

// ---- What waits for the end of scripts

void xview::defer(tool::handle<tool::functor> action) {
    if (!deferred_.contains(action)) deferred_.push(std::move(action));
}

void xview::leave_scripts() {
    if (--script_depth_) return;
    for (const tool::handle<tool::functor>& action : std::exchange(deferred_, {})) action->invoke();
}

// ---- What promises have left to do

void xview::post_script_jobs() { post_function(tool::delegate(this, &xview::run_script_jobs), true); }

// Those of its own pages. Answers whether there are more.
static bool run_jobs_of(runtime& r, const html::view& v) {
    const auto is_of_view = [](JSContext* c, void* data) -> int { return context::of(c).view() == data; };
    for (int most = 1000; script_bring_job_forward(r.engine(), is_of_view, const_cast<html::view*>(&v)); --most) {
        if (!most) return true;
        r.run_jobs(1);
    }
    return false;
}

void xview::run_script_jobs() {
    script_call_scope scope(this, dropped_nodes::may_end);
    bool has_more = false;
    for (runtime* r : runtime::all()) {
        if (html::is_awaited(*this) ? run_jobs_of(*r, *this) : r->run_jobs())
            has_more = true;
        else if (r->has_jobs())
            r->run_jobs_soon();  // once the script has ended that waits for this view
    }
    if (has_more) post_script_jobs();
}

}  // namespace qjs
