// What has changed is gathered here, and mended in one commit.
#include "dom/element_extras.h"
#include "dom/replaced_parts.h"
#include "dom/standstill.h"
#include "foundation/large_pages.h"
#include "foundation/scope.h"
#include "layout/changed_items.h"
#include "layout/flows/column_sheets.h"
#include "layout/paint/list_markers.h"
#include "layout/positioned_elements.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "style/counters.h"
#include "style/style_bag.h"
#include "view/accessibility/notices.h"
#include "view/awaited_files.h"
#include "view/events/event_way.h"
#include "view/framed_view.h"
#include "view/page_rights.h"
#include "view/print_view.h"
#include "view/scrolling/hanging_content.h"
#include "view/scrolling/kept_places.h"
#include "view/strangers_work.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

// ---- What has changed

// Scripts work with their own view, and change what is printed or framed as well: that is laid out in another one.
static view* find_other_view(const view& v, const element& e) {
    view* own = print_view::count || around_frame::count ? e.view() : nullptr;
    return own != &v ? own : nullptr;
}

void view::request_restyle(element& e) {
    e.reset_style();
    request_restyle_below(e);
}

void view::request_restyle_below(element& e) {
    if (view* other = find_other_view(*this, e)) return other->request_restyle_below(e);
    auto& waiting = parts_->updates.restyle;
    if (waiting.is_empty() && is_print_view()) wake();  // nobody else looks after it
    if (waiting.is_empty() || !(waiting.back() == &e)) waiting.push(&e);
}

// Layout and painting keep what they work on: a request that comes up meanwhile, as when a behavior meets its element,
// waits for the next update.
bool view::is_put_off(element& e, void (view::*request)(element&)) {
    const bool is_painting = parts_->current_graphics;
    if (!parts_->laying_out && !is_painting) return false;
    parts_->updates.after_layout.push({&e, request});
    if (is_painting) wake();
    return true;
}

namespace {

// Whatever stands in it.
bool is_sized_by_behavior(view& v, element& e) {
    int size = 0;
    return any_behavior(e.behaviors(),
                        [&](ctl& c) { return c.intrinsic_width(v, e, size) && c.intrinsic_height(v, e, size); });
}

// Behaviors measure by the styles that their elements have, so nobody asks them before all is laid out.
bool has_moved_boxes(view& v, pending_updates& updates) {
    const bool moves_boxes = std::exchange(updates.moves_boxes, false);
    const auto fields = std::exchange(updates.fields, {});
    return moves_boxes || fields.is_empty() || std::any_of(fields.begin(), fields.end(), [&](const auto& field) {
               const tool::handle<element> e = field.first.lock();
               return !e || !e->has_box() || e->layout().margin_box() != field.second || !is_sized_by_behavior(v, *e);
           });
}

}  // namespace

// Of the element and those around it, from one of them on: up to where nobody has another size, or to a text that may
// keep its own.
static void outdate_boxes(view& v, pending_updates& updates, element& e, element& from, bool may_keep_size) {
    for (element* at = &from; at; at = at->layout_parent()) {
        const bool was_valid = at->is_layout_valid(), had_layout = at->has_layout();
        const bool may_keep = may_keep_size && (at != &e || other_content::is_in(e));
        const bool is_noted = may_keep && !updates.texts.is_empty() && updates.texts.back().is(*at);
        std::optional<changed_text> text;
        if (may_keep && had_layout && was_valid) text = changed_text::find(v, *at);
        if (had_layout) at->invalidate_layout();
        // Popups are laid out apart from their page.
        if (at->is_shown_as_popup()) return v.repaint_element(*at);
        if (is_noted) return;
        if (!had_layout) continue;
        // Whoever made this one invalid has asked for all above it.
        if (at != &e && !was_valid) return;
        if (text) {
            updates.texts.push(std::move(*text));
            return;
        }
        if (at != &e && layout::is_layout_boundary(*at)) {
            v.repaint_element(*at);
            updates.relayout.push(at);
            return;
        }
    }
}

void view::request_relayout(element& e) {
    if (view* other = find_other_view(*this, e)) return other->request_relayout(e);
    if (is_put_off(e, &view::request_relayout)) return;
    if (e.has_box() && e.behaviors())
        parts_->updates.fields.push({&e, e.layout().margin_box()});
    else
        parts_->updates.moves_boxes = true;
    element* columns = layout::find_columns_around(e);
    if (columns) columns->drop_layout(this);
    refresh_element(e);
    outdate_boxes(*this, parts_->updates, e, e, !columns);
}

void view::request_full_relayout(element& e) {
    if (view* other = find_other_view(*this, e)) return other->request_full_relayout(e);
    if (is_put_off(e, &view::request_full_relayout)) return;
    request_relayout(e);
    if (e.has_layout() || changed_items::of(e)) e.drop_layout(this);
    layout::drop_boxes_around(*this, e);
}

void view::request_repaint(element& e) {
    if (view* other = find_other_view(*this, e)) return other->request_repaint(e);
    if (is_put_off(e, &view::request_repaint)) return;
    if (layout::find_columns_around(e)) return request_relayout(e);
    if (!e.is_connected()) return;
    const bool shows_content_only = e.used_style().display == display::contents;
    if (e.has_box() || !(e.is_inline_level(*this) || shows_content_only)) return refresh_element(e);
    // It is painted as a part of its container's text, or of the blocks that were made for its own.
    element* container = e.layout_container();
    if (container && (!shows_content_only || container->is_text_block())) return request_text_repaint(*container);
    for (const tool::handle<node>& n : e.children()) {
        element* block = n->owner();
        if (block && block->is_text_block()) request_text_repaint(*block);
    }
}

// The text is made anew when it is painted. Floats, and what is positioned in it, would be placed once more, which only
// those around it can do.
void view::request_text_repaint(element& block) {
    if (view* other = find_other_view(*this, block)) return other->request_text_repaint(block);
    if (is_put_off(block, &view::request_text_repaint)) return;
    const tool::handle<element> keep(&block);
    refresh_element(block);
    if (!block.has_box()) return block.drop_layout(this);
    if (!block.is_text_block()) return request_full_relayout(block);
    layout_record& l = block.layout();
    const text_flow* text = l.text.get();
    const bool places_others =
        text && (!text->positioned.is_empty() ||
                 (text->paragraph && std::ranges::any_of(text->paragraph->objects(), &inline_object::floats)));
    if (places_others) return request_full_relayout(block);
    // Its sizes stay, or those around it would count as asked for when it has to be laid out.
    l.drop_text();
    l.marker.reset();
    l.forget_paint_box();
}

void view::mark_content_changed(element& e, int reason) {
    if (view* other = find_other_view(*this, e)) return other->mark_content_changed(e, reason);
    accessibility::tell(this, e, accessibility::notice::content);
    content_change& change = parts_->updates.content[e.uid()];
    if (!change.reasons) {
        change.element = &e;
        wake();
    }
    change.reasons |= reason & 0xF;
}

// ---- Mending it

void view::lay_out(document& page) {
    tool::auto_state guard(laying_out(), true);
    const work_on_page work(&page);
    bool has_other_lines = false;
    for (const changed_text& text : std::exchange(parts_->updates.texts, {})) {
        const tool::handle<element> block = text.block();
        if (!block) continue;
        if (text.lay_out(*this)) {
            refresh_element(*block);
            has_other_lines = true;
        } else if (element* container = block->layout_parent()) {
            if (block->has_box()) block->layout().placed = {};
            outdate_boxes(*this, parts_->updates, *block, *container, false);
        }
    }
    for (const auto& waiting : std::exchange(parts_->updates.relayout, {})) {
        tool::handle<element> e = waiting.lock();
        if (!e || !e->is_connected() || e->is_layout_valid()) continue;
        e->relayout(*this);
    }
    const bool was_valid = page.is_layout_valid();
    if (!was_valid) {
        page.layout_to_size(*this, client_size().width, client_size().height);
        tool::return_unfilled_pages();
    }
    const bool has_moved = has_moved_boxes(*this, parts_->updates) && !was_valid;
    if (!has_moved && !has_other_lines) return;
    if (has_moved) invalidate();
    // Something else may lie below it now. What hides under the mouse would come and go for ever.
    if (!std::exchange(parts_->updates.follows_mouse, false)) recheck_mouse();
}

bool& view::laying_out() { return parts_->laying_out; }

bool view::is_page_in_use() const { return parts_->committing || parts_->current_graphics; }

// What behaviors have asked for meanwhile: layout and painting hold on to the elements that they work on.
void view::page_is_free() {
    if (is_page_in_use()) return;
    if (is_closing()) return tear_down();
    for (const tool::handle<request>& r : std::exchange(parts_->updates.requests, {})) start_request(r);
}

void view::mend_changes() {
    if (is_page_in_use() || !root()) return;
    tool::handle<view> keep(this);
    current_view_scope scope(*this);
    {
        tool::auto_state guard(parts_->committing, true);
        const replaced_parts replaced;
        const standstill now;
        mend_styles_and_boxes();
    }
    page_is_free();
}

void view::resolve_waiting_styles() {
    const work_on_page work(root());
    for (const auto& waiting : std::exchange(parts_->updates.restyle, {})) {
        tool::handle<element> e = waiting.lock();
        if (!e || !e->is_connected()) continue;
        // Below an element that never had a style, nothing shows yet.
        if (element* above = e->style_parent(); !above || above->had_style()) e->resolve_subtree_styles(*this);
    }
}

// Styles first, then boxes. Either may ask for more, as behaviors do when they meet their element.
void view::mend_styles_and_boxes() {
    pending_updates& updates = parts_->updates;
    constexpr int most_rounds = 8;
    for (int round = 0; round < most_rounds && root(); ++round) {
        tool::handle<document> page = root();
        const bool is_unchanged = page->is_layout_valid() && updates.is_empty();
        if (print_view* printer = is_print_view() && !is_unchanged ? print_view::of(window()) : nullptr)
            ++printer->changes;
        updates.moves_boxes |= !updates.restyle.is_empty();
        resolve_waiting_styles();
        layout::restack_noted(*this);
        for (const late_request& late : std::exchange(updates.after_layout, {})) {
            if (tool::handle<element> e = late.element.lock()) (this->*late.again)(*e);
        }
        const auto is_counted = [&page] { return page->extras_if_any() && page->extras_if_any()->has_counted_content; };
        const bool was_counted = is_counted();
        if (was_counted) {
            tool::array<tool::handle<element>> popups;
            for (const tool::handle<popup>& one : parts_->popups.shown()) popups.push(one->root);
            fill_counted_content(*this, *page, popups);
        }
        lay_out(*page);
        if (root() == page) parts_->popups.lay_out();
        constexpr int rounds_for_bars = 3;
        const bool has_other_content = include_hanging_content(*this, round < rounds_for_bars);
        tell_changing_sizes();
        // Layout is the first to ask for many styles: they may have brought the first counters and quotes.
        const bool is_done = updates.is_empty() && was_counted == is_counted() && !has_other_content;
        if (is_done && page->is_layout_valid()) break;
    }
}

void view::flush_updates() {
    tool::handle<view> keep(this);
    view* around = is_page_in_use() ? nullptr : view_around();
    if (around && !around->parts_->settles_framed) around->flush_updates();  // which says how large this one is
    mend_changes();
    if (is_page_in_use()) return;
    measure_waiting_transitions();
    start_waiting_effects();
    parts_->focus.leave_unusable();
    parts_->popups.close_hidden();
    if (!parts_->framed.is_empty()) settle_framed();
}

void view::settle() {
    tool::handle<view> keep(this);
    flush_updates();
    if (!is_closing()) keep_places(*this);
}

view_update_guard::view_update_guard(view& v, commit when) : view_(&v), scope_(v), commit_(when) {
    ++v.parts_->open_guards;
}

view_update_guard::~view_update_guard() {
    const bool is_outermost = !--view_->parts_->open_guards;
    if (commit_ == commit::never || (commit_ == commit::if_outermost && !is_outermost)) return;
    view_->flush_updates();
    if (is_outermost) view_->let_mouse_follow();
}

// Who is left by the mouse may change in a way that brings it back, for ever.
void view::let_mouse_follow() {
    constexpr int most_rounds = 4;
    for (int round = 0; round < most_rounds && std::exchange(parts_->updates.recheck_mouse, false); ++round) {
        parts_->updates.follows_mouse = true;
        ++parts_->open_guards;  // what is changed meanwhile is mended here
        mouse().refresh(true);
        --parts_->open_guards;
        flush_updates();
        parts_->updates.follows_mouse = false;
    }
}

// ---- The steps of an update

// Each element between a change and the nearest ancestor of all changes is told itself, the deepest first; that
// ancestor sends the event to everybody.
void view::report_content_changes() {
    auto changes = std::exchange(parts_->updates.content, {});
    // The last page of a frame still knows the view, but not the frame any more.
    const auto is_shown = [&](const element* e) {
        return e && e->view() == this && root() && is_inside_in_view(*e, *root());
    };
    element* top = nullptr;
    for (const auto& change : changes) {
        element* e = change.value.element.get();
        if (!is_shown(e)) continue;
        if (!top || is_inside_in_view(*top, *e))
            top = e;
        else if (!is_inside_in_view(*e, *top))
            top = common_event_parent(top, e);
    }
    if (!top) return;
    struct total {
        tool::handle<element> e;
        int reasons, depth;  // below that ancestor
    };
    tool::dictionary<int, total> totals;
    int all_reasons = 0;
    for (const auto& change : changes) {
        tool::handle<element> e = change.value.element.lock();
        if (!is_shown(e.get())) continue;
        all_reasons |= change.value.reasons;
        int depth = 0;
        for (const element* at = e.get(); at && at != top; at = event_parent(*at)) ++depth;
        for (; e && e != top; e = event_parent(*e), --depth) {
            total& t = totals[e->uid()];
            t = {e, t.reasons | change.value.reasons, depth};
        }
    }
    tool::array<total> ordered;
    for (const auto& item : totals) ordered.push(item.value);
    std::sort(ordered.begin(), ordered.end(), [](const total& a, const total& b) { return a.depth > b.depth; });
    tool::handle<element> keep(top);
    for (const total& t : ordered) {
        event_behavior changed(t.e, t.e, behavior_code::content_change, t.reasons);
        t.e->handle_event(*this, changed);
    }
    event_behavior changed(top, top, behavior_code::content_change, all_reasons);
    send_event(changed);
}

// A handler that keeps posting can't hold the thread: what is left waits for the next update.
void view::run_posted_work() {
    report_content_changes();
    constexpr int most_rounds = 32;
    posted_work::batch& work = parts_->posted->now;
    for (int round = 0; round < most_rounds && parts_->posted->start_round(); ++round) {
        while (!work.arrived.empty()) request_completed(*posted_work::take_first(work.arrived));
        while (!work.events.empty() && !is_closing()) {
            const tool::handle<event_behavior> e = posted_work::take_first(work.events);
            document* const sender = e->source() ? e->source()->get_document() : nullptr;  // it may name nobody
            const put_off_by its_author(!e->is_made ? nullptr : sender ? sender : root());
            if (!e->is_for_target_only)
                send_event(*e);
            else if (e->code() == behavior_code::change && e->target && e->target->is_focusable(*this))
                set_focus(e->target.get());
        }
        const work_on_page framed(view_around() ? root() : nullptr);
        while (!work.calls.empty() && !is_closing()) posted_work::take_first(work.calls)->invoke();
        if (is_closing()) work = {};
    }
}

bool view::has_ready_work() const {
    const bool has_own_work = !parts_->posted->is_empty() || !parts_->updates.content.is_empty();
    return has_own_work || (!is_awaited(*this) && parts_->dispatch->has_ready_work());
}

bool view::update() {
    if (is_closing()) return false;
    tool::handle<view> keep(this);
    run_step();
    if (!is_closing()) keep_places(*this);
    return !is_closing() && has_ready_work();
}

void view::run_step() {
    view_update_guard guard(*this, view_update_guard::commit::always);
    constexpr int most_rounds = 8, most_ms = 10;
    const int64_t start = tool::async::clock_ms();
    // The first round always pumps: whoever woke the thread has to be answered, or it never sleeps again. Scripts that
    // are always late leave time for pictures and people.
    for (int round = 0; round < most_rounds && (!round || tool::async::clock_ms() < start + most_ms); ++round) {
        run_posted_work();
        if (is_closing()) return;
        if (!is_awaited(*this)) parts_->thread_dispatch->pump();
        if (is_closing()) return;
        if (posted_work::queue<tool::functor>& left = parts_->posted->long_work; !left.empty())
            posted_work::take_first(left)->invoke();
        if (is_closing()) return;
        if (!has_ready_work()) break;
    }
    for (const tool::handle<view>& inner : framed_views()) {
        if (inner->has_ready_work()) inner->update();
    }
    advance_animations();
}

bool view_timers::on_timer(const tool::async::timer_def_t& timer) {
    tool::handle<view> v = static_cast<view*>(timer.owner.get());
    return v && v->on_timer(timer.id1);
}

void view::start_timer(int milliseconds, int id) { parts_->dispatch->start_timer(milliseconds, id, 0, 0, this); }
void view::stop_timer(int id) { parts_->dispatch->stop_timer(id, 0, 0, this); }

int view::next_due_ms() const {
    if (has_ready_work()) return 0;
    const int due = parts_->dispatch->next_due_ms();
    const bool is_unseen = window().is_out_of_sight() && popups().shown().is_empty();
    const bool waits_for_screen = is_unseen || parts_->animations.is_frame_requested;
    const auto sooner = [](int a, int b) { return a < 0 ? b : b < 0 ? a : std::min(a, b); };
    int next = sooner(due, waits_for_screen ? -1 : parts_->animations.next_due_ms(frame_time()));
    for (const tool::handle<view>& inner : framed_views()) next = sooner(next, inner->next_due_ms());
    return next;
}

}  // namespace html
