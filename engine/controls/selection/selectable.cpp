/*
 * Lets people select, copy and drag out what an element shows, and move a caret through it by
 * mouse, keys and commands. A key becomes a command name and passes through exec_command, while
 * presses and moves of the mouse are turned into positions directly; both ways end in select,
 * which stores the two ends in the selection model, lights the caret and posts events. Between
 * mouse events, pressed_ remembers what the press began, so a move, a drag request or a release
 * can tell what to do. Positions may outlive their text, so commands and mouse events first drop a
 * selection whose nodes are gone. The element may be detached during a call, and element_ is then
 * null, which is why it is tested again after some calls.
 */
#include "controls/selection/selectable.h"

#include "controls/selection/navigation_commands.h"
#include "dom/markup_writer.h"
#include "dom/range_writer.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "layout/paint/element_painting.h"
#include "layout/text/caret_geometry.h"
#include "platform/application.h"
#include "platform/exchange/html_clipboard.h"
#include "platform/exchange/own_copies.h"
#include "platform/exchange/system_clipboard.h"
#include "style/computed_style.h"
#include "view/document_events.h"
#include "view/events/event_way.h"
#include "view/input/mouse.h"
#include "view/input/mouse_buttons.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// The identity of the fading timer; on_timer answers false to others, so a derived control can
// tell its own timers apart.
constexpr int caret_timer = 0;

}  // namespace

bool html_selection_ctl::attached(view&, element& e) { return element_ = &e, true; }

// The ends go together with the element, as they point into its nodes. The point of the last caret
// stays.
void html_selection_ctl::detached(view*, element&) {
    element_ = nullptr;
    caret = anchor = {};
}

// Takes the tail of everything before the selection: of 10 characters with most = 4 it gives 6 to
// 10, and of 3 characters all of them, as the start is held at 0.
tool::ustring html_selection_ctl::text_before_caret(view& v, element& e, int most) {
    const tool::ustring all = range_text(v, e.start_position(), ordered_range().start);
    return tool::ustring(all.to_slice().sub_range(std::max(0, all.length() - most), all.length()));
}

// Of the whole text: a part that begins at the end of a line would lack the break there.
static tool::ustring text_between(view& v, element& e, const bookmark& from, const bookmark& to) {
    // Both texts begin at the start of the element, and the shorter one is cut off the longer:
    // with 5 characters before `from` and 9 before `to`, the result is 5 to 9. The minimum gives
    // an empty text if the first comes out longer.
    const tool::ustring all = range_text(v, e.start_position(), to), before = range_text(v, e.start_position(), from);
    return tool::ustring(all.to_slice().sub_range(std::min(before.length(), all.length()), all.length()));
}

tool::ustring html_selection_ctl::selected_text(view& v, element& e) {
    return text_between(v, e, ordered_range().start, ordered_range().end);
}

// Counts from the later end of the selection, wherever the caret is, so text before, selected text
// and text after join without overlapping.
tool::ustring html_selection_ctl::text_after_caret(view& v, element& e, int most) {
    const tool::ustring all = text_between(v, e, ordered_range().end, e.end_position());
    return tool::ustring(all.to_slice().sub_range(0, std::min(all.length(), most)));
}

namespace {

// Gathers text nodes in document order, which the search in find_place relies on. An invisible
// element is passed over with all it holds. Text made of spaces only is left out, but a text node
// with no characters is kept, since a caret can have its place there.
void collect_texts(view& v, const element& e, tool::array<tool::handle<node>>& texts) {
    for (const tool::handle<node>& child : e.children()) {
        const element* inner = child->as_element();
        if (inner && inner->is_visible(v)) collect_texts(v, *inner, texts);
        if (child->is_text() && (!child->is_space() || child->chars().is_empty())) texts.push(child);
    }
}

// Where so many characters stand before it.
bookmark find_place(view& v, element& e, int offset) {
    tool::array<tool::handle<node>> texts;
    collect_texts(v, e, texts);
    auto is_behind = [&](const tool::handle<node>& n, int at) {
        // Measured with range_text, as the other methods here do, so offsets count the line breaks
        // it writes between blocks too. Each test writes the text anew from the start, hence the
        // two binary searches instead of a walk.
        return range_text(v, e.start_position(), {n.get(), at}).length() > offset;
    };
    // Finds the first text that begins behind the offset; the one before it holds the place. Where
    // two texts meet, the later one is taken: with "abc" and "def" side by side, offset 3 gives
    // place 0 in "def".
    const auto next = std::partition_point(texts.begin(), texts.end(), [&](const auto& n) { return !is_behind(n, 0); });
    // No text at all, or a negative offset: the bookmark is invalid, and set_selection_range then
    // leaves the selection as it was.
    if (next == texts.begin()) return {};
    const tool::handle<node>& holder = *(next - 1);
    int first = 0, last = holder->chars().length();
    while (first < last) {
        // Rounded up, or the loop would stand still at first = 1, last = 2. For offset 4 in "abc"
        // and "def" the holder is "def": place 2 has 5 characters before it, so last becomes 1;
        // place 1 has 4, so first becomes 1 and the search ends. An offset beyond the text ends at
        // the last place of the last text.
        const int middle = (first + last + 1) / 2;
        is_behind(holder, middle) ? last = middle - 1 : first = middle;
    }
    return {holder.get(), first};
}

}  // namespace

bool html_selection_ctl::set_selection_range(view& v, element& e, int start, int end) {
    // Equal offsets share one search. The caret goes to `end` and the anchor to `start`.
    const bookmark from = find_place(v, e, start), to = end == start ? from : find_place(v, e, end);
    return from.is_valid() && to.is_valid() && select(v, to, from);
}

bool html_selection_ctl::a11y_focus_item(view&, element& e, tool::handle<element>& item) {
    // Without a caret, the item the caller passed in is judged as it is. The element itself
    // doesn't count as an item, only what lies below it.
    if (caret.is_valid()) item = caret.node->text_block();
    return item && item != &e && item->is_descendant_of(e);
}

// ---- What an editor's changes see

element* html_selection_ctl::block_of_node(view& v, node& n) {
    element* own = n.as_element();
    // A block container stands for itself, anything else for the block around it. Blocks that
    // don't lie below the root are replaced by the root, so an editor's changes don't reach out of
    // its element.
    element *block = own && own->is_block_container(v) ? own : n.closest_block(v), *all = root();
    return block && all && block->is_descendant_of(*all) ? block : all;
}

element* html_selection_ctl::block_of_position(view& v, const bookmark& at) {
    return at.is_valid() ? block_of_node(v, *at.node) : root();
}

bool html_selection_ctl::move_position(view& v, bookmark& at, caret_move how, gool::point goal) {
    return element_ && root()->move_position(v, at, how, goal);
}

// ---- The selection

bool html_selection_ctl::select(view& v, const bookmark& to, const bookmark& from) {
    if (!element_) return false;
    // Holds the control until the end of the call, should something called below detach it.
    const tool::handle<ctl> keep(this);
    select_unmoved(v, to, from);
    if (caret.is_valid() && !stays_) {
        // Only elements can be brought into view, so for a caret in a text its parent is named,
        // with the rectangle of the caret itself.
        element* around = caret.node->as_element() ? caret.node->as_element() : caret.node->parent();
        v.bring_into_view(*around, html::get_caret_rect(v, caret));
    }
    return true;
}

void html_selection_ctl::select_unmoved(view& v, const bookmark& to, const bookmark& from) {
    set_selection(v, to, from);
    // set_selection only forgets the kind. Asking for it here moves the selected state to the
    // right cells or element at once, not when somebody next happens to ask.
    kind(v);
    if (caret.is_valid()) show_caret(v, true);
    // Posted even if both ends are where they were, unlike selection_change, which set_selection
    // posts for real changes only.
    v.post_event(event_behavior(element_, element_, behavior_code::state_change));
}

// Near the last one, whose text may be gone, or else at the first thing that is seen: people go on reading there.
bookmark html_selection_ctl::find_place_in_sight(view& v) {
    const gool::rect seen = get_seen_box(v, *element_);
    // caret_point outlives its caret: set_caret leaves it when the new place is invalid. So it can
    // still tell where people were, provided that the spot is in sight.
    const bool had_one = caret_point != gool::point() && seen.contains(caret_point);
    const bool shows_start = seen.is_empty() || seen.top == element_->get_border_box(v, origin::view).top;
    // Once the element is scrolled, its beginning is out of sight, so the top left corner of the
    // visible part serves instead.
    if (had_one || !shows_start)
        return element_->position_at(v, element_->view_to_local(v, had_one ? caret_point : seen.origin()));
    bookmark first = root()->start_position();
    // An invalid answer is allowed; handle_focus tests it before selecting.
    return move_position(v, first, caret_move::start, {}) ? first : bookmark();
}

void html_selection_ctl::select_all(view& v) {
    bookmark first = root()->start_position(), last = root()->end_position();
    // The bare ends of the element may be no places for a caret; these moves lead to the first and
    // the last one. The caret is then put at the end, and stays_ keeps select from scrolling
    // there.
    move_position(v, first, caret_move::start, {});
    move_position(v, last, caret_move::end, {});
    const tool::auto_state stays(stays_, true);
    select(v, last, first);
}

// Only elements end there, or only begin: between the last item of a list and what comes behind the list, say.
static bool holds_nothing(const bookmark_range& range) {
    const auto is_edge = [](bookmark from, const bookmark& to, bool at_end) {
        // Climbs out of each node that the position is already at the edge of. From the end of the
        // text in the last item, it goes behind the text, behind the item and behind the list; if
        // the other end is met there, no content lies between.
        while (from.node && from.node != to.node && from.node->parent() &&
               (at_end ? from.node->is_at_end(from) : from.node->is_at_start(from)))
            from = from.node->position_in_parent(at_end);
        return from.normalized() == to.normalized();
    };
    // Tried from both sides, because either end may be the one nested deeper.
    return is_edge(range.start, range.end, true) || is_edge(range.end, range.start, false);
}

// For other programs, as text and as markup. Null when nothing is selected.
tool::handle<clipboard::data> html_selection_ctl::selected_data(view& v) {
    const selection_kind what = kind(v);
    // Relies on the order of selection_kind: what comes before range selects nothing. Cells and
    // whole elements count even when they are empty, so only a range is tested for content.
    if (what < selection_kind::range || (what == selection_kind::range && holds_nothing(ordered_range())))
        return nullptr;
    const tool::handle<clipboard::data> data = new clipboard::data;
    // The base must be named: the selected_text of this class, with two parameters, hides the one
    // meant here.
    data->add_item(new clipboard::text_item(selection_model::selected_text(v)));
    tool::string markup = clipboard::cf_html_from_selection(*this);
    // Selected cells may be a block out of a table, which one stretch from anchor to caret can't
    // express, so their markup is written cell by cell and replaces the one above.
    if (what == selection_kind::cells) {
        ustring_stream cells;
        write_cells(cells, selected_elements());
        markup = clipboard::cf_html_from_fragment(tool::utf8::from_wchars(cells.characters), element_->base_url());
    }
    if (!markup.is_empty()) data->add_item(new clipboard::html_item(markup));
    return data;
}

bool html_selection_ctl::copy(view& v) {
    const tool::handle<clipboard::data> data = selected_data(v);
    // The copy is noted only once the clipboard has taken it, so a failed one leaves no note
    // behind.
    if (!data || !clipboard::put(*data)) return false;
    clipboard::note_own_copy(clipboard::copied_by::clipboard, *data, *root());
    return true;
}

// The part of the page that shows the selection follows the mouse.
bool html_selection_ctl::drag_selection(view& v) {
    const tool::handle<ctl> keep(this);
    const tool::handle<clipboard::data> data = selected_data(v);
    const gool::rect area =
        v.mouse().drags.shown_of(get_range_box(v, caret, anchor).intersect(element_->get_border_box(v, origin::view)));
    // Cleared before any return: a drag that can't start isn't asked for again, and the release
    // that follows doesn't collapse the selection.
    pressed_ = pressed::none;
    if (!data || area.is_empty()) return false;
    const tool::handle<gool::bitmap> picture = new gool::bitmap(area.size(), true);
    // Shifted so that the corner of the area falls on the corner of the picture: with the element
    // at (100, 50) and the area at (120, 80), it is drawn at (-20, -30).
    if (auto g = v.application().create_graphics_for_image(*picture, gool::color(0, 0, 0, 0)))
        v.render(*g, *element_, element_->position_in_view(v) - area.origin());
    // Goes in as the effects that are allowed and is read afterwards as the one that took place.
    int effects = drag_effects();
    v.release_capture(*element_);
    // Lasts to the end of the function, so is_dragged is still true inside dragged_away.
    tool::auto_state dragging(is_dragged_, true);
    clipboard::note_own_copy(clipboard::copied_by::mouse, *data, *root());
    const bool is_done = v.mouse().drags.start(*picture, *data, effects, v.mouse().pressed_at() - area.origin());
    clipboard::forget_own_copy(clipboard::copied_by::mouse);
    if (!is_done) return false;
    // The drop may have detached the element, and then there is nothing left to take away.
    if (effects == drag_effect::move && element_) dragged_away(v);
    return true;
}

int html_selection_ctl::drag_effects() const { return drag_effect::copy; }

// Of selected cells, each shows it itself.
int html_selection_ctl::highlight() const {
    constexpr int without_focus = 216;
    // Several cells carry the selected state, which kind gives them, so there is no common
    // highlight to paint over them.
    if (!is_range() || cells().has_many()) return 0;
    return element_->stored_state().has(element_state::focus) ? 255 : without_focus;
}

bool html_selection_ctl::draw_content(view& v, element& e, gool::graphics& g, gool::point at) {
    // Painting the content may lead back here for the same element. The second call answers false,
    // which ends the circle.
    if (is_drawing_) return false;
    tool::auto_state drawing(is_drawing_, true);
    // Painting finds the selection through the view, and only while this element is being drawn.
    tool::auto_state<selection_ctx*> current(v.current_selection, this);
    paint_content(v, e, g, at);
    return true;
}

// ---- The caret: it shows where one is, and fades away

void html_selection_ctl::draw_caret(view& v, gool::graphics& g, const caret_info& c) {
    if (!caret_fade_ || is_range()) return;
    const style& s = element_->used_style(v);
    const color_v& color =
        s.text_selection_caret_color.is_defined() ? s.text_selection_caret_color : s.text_selection_background_color;
    g.fill_rect(color.to_color().with_alpha(uint8_t(caret_fade_)).to_argb(), c.rect());
}

void html_selection_ctl::show_caret(view& v, bool on) {
    constexpr int step_ms = 20;
    // Each call starts again from full strength: 255 in steps of 5 takes 51 ticks of 20 ms, about
    // a second. select_unmoved calls it for each new place, so the caret is bright while it moves.
    caret_fade_ = on ? 255 : 0;
    element_->set_timer(on ? step_ms : 0, caret_timer);
    refresh_between(v, caret, caret);
}

bool html_selection_ctl::on_timer(view& v, element&, int id) {
    if (id != caret_timer) return false;
    constexpr int step = 5;
    caret_fade_ = std::max(0, caret_fade_ - step);
    refresh_between(v, caret, caret);
    // Turns false when the caret has faded to 0, as there is nothing more to do then.
    return caret_fade_;
}

// ---- Events

bool html_selection_ctl::handle_focus(view& v, element& e, event_focus& f) {
    if (f.is_sinking() || f.target != &e) return false;
    if (f.code() == focus_code::lost) show_caret(v, false);
    // Focus by the mouse is left out, because the press that brought it sets the caret itself.
    if (f.code() == focus_code::got && f.cause != focus_cause::mouse && !caret.is_valid()) {
        // Unmoved, so that coming in by the keyboard doesn't scroll the page. The place is checked
        // first, as the point asked for may lie on nothing of this element.
        if (const bookmark to = find_place_in_sight(v); to.is_inside(*root())) select_unmoved(v, to);
    }
    v.refresh_element(e);
    return false;
}

// A selection ends with its text. While people are selecting, it goes on from where they began, also when that is gone.
void html_selection_ctl::content_removed(element& around, int from) {
    // Otherwise the ends stay in the removed nodes, and end_lost_selection finds them there and
    // drops both.
    if (pressed_ == pressed::selecting) selection_model::content_removed(around, from);
}

// What was selected may be gone.
bool html_selection_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (what.is_sinking() || what.code() != behavior_code::content_change) return false;
    // content_removed has changed the ends directly, without set_selection, so the event and the
    // repainting are made up for here, once for however many removals came before.
    if (std::exchange(has_lost_end, false)) {
        kind(v);
        v.post_event(event_behavior(&e, &e, behavior_code::selection_change), true);
        v.refresh_element(e);
    }
    end_lost_selection(v, e);
    return false;
}

void html_selection_ctl::end_lost_selection(view& v, element& e) {
    if (!was_taken_out(caret, e) && !was_taken_out(anchor, e)) return;
    set_selection(v, {});
    // The whole element, since the old ends are no longer in the layout and refresh_between does
    // nothing for invalid ones.
    v.refresh_element(e);
}

bool html_selection_ctl::handle_key(view& v, element& e, event_key& k) {
    if (k.code_word != event_key::down || !caret.is_valid() || !k.target || !is_inside_in_view(*k.target, e))
        return false;
    const char16_t* command = find_navigation_command(k);
    // The state of the shift key travels as the value of the command, and handle_command reads it
    // as `extend`.
    return command && exec_command(v, e, e, command, tool::value(bool(k.key_modifiers & key_modifier::shift)));
}

bool html_selection_ctl::handle_command(view& v, element& e, event_command& c) {
    if (c.is_sinking() || c.is_handled()) return false;
    end_lost_selection(v, e);
    // A check changes nothing: it only puts the state into c.data, where 0 means available.
    const bool asks = c.code() == event_command::check;
    if (c.command == u"edit:copy") {
        if (!asks) return copy(v);
        c.data = is_range() ? 0 : command_state::disabled;
        return true;
    }
    if (c.command == u"edit:selectall") {
        if (!asks) return select_all(v), true;
        c.data = e.is_empty() ? command_state::disabled : 0;
        return true;
    }
    if (!is_navigation_command(c.command)) return false;
    if (asks) return caret.is_valid();
    const bool extend = c.data.get_bool();
    // Kept now, because select overwrites caret_point.
    const gool::point goal = caret_point;
    bookmark to;
    if (!follow_navigation_command(v, *this, c.command, extend, goal, to)) return false;
    select(v, to, extend ? anchor : bookmark());
    // The column survives short lines: going down from x = 200 to a line that ends at 80 puts the
    // caret at 80, but the next move still aims at 200.
    if (keeps_column(c.command)) caret_point.x = goal.x;
    // Also the room above the first line, or below the last one.
    const bool is_start = c.command == u"navigate:start", is_end = c.command == u"navigate:end";
    if ((is_start || is_end) && element_ && element_->used_style(v).is_scrollable_y()) {
        const int y = is_start ? 0 : get_scroll_info(v, *element_).content.bottom;
        set_scroll_position(v, *element_, {get_scroll_position(*element_).x, y});
    }
    return true;
}

// ---- The mouse

namespace {

// Pictures and controls are selected whole.
bool select_whole(view& v, selection_model& selection, const tool::handle<element>& e) {
    // With the anchor before the element and the caret behind it, find_kind sees a whole element.
    // False tells the caller that nothing was selected, so it can place a caret instead.
    return e && e->is_atomic() && e->tag != tag::br && e->is_descendant_of(*selection.root_element()) &&
           selection.select(v, e->end_position(), e->start_position());
}

}  // namespace

void html_selection_ctl::press(view& v, const event_mouse& m) {
    const bool extends = m.key_modifiers & key_modifier::shift, whole_line = m.key_modifiers & key_modifier::ctrl;
    const bookmark at = element_->position_at(v, m.local);
    if (!at.is_inside(*root())) return;
    const bool pastes = m.buttons == middle_button && accepts_text_input(v, *element_);
    if (tool::ustring text; pastes && clipboard::get_marked_text(element_->get_document(), text)) {
        // The caret goes to the pointer first, because the command inserts at the selection. That
        // may detach the element, hence the test on the next line.
        select(v, at);
        if (element_) exec_command(v, *element_, *element_, u"edit:insert-text", text);
        return;
    }
    if (!(m.buttons & main_button)) {
        // A press of another button inside the selection leaves it alone, so that what follows can
        // still act on it.
        if (!is_position_selected(v, at) && !select_whole(v, *this, m.target))
            select(v, at, extends ? anchor : bookmark());
        return;
    }
    // The moves and the release then arrive even if the pointer leaves the element.
    v.set_capture(element_);
    const int presses = v.mouse().press_count();
    // Two presses take a word, or a line with Ctrl; three or more take a paragraph. pressed_ isn't
    // set here, so moving the mouse afterwards doesn't disturb what was taken.
    if (presses > 1) {
        const bool is_paragraph = presses > 2;
        bookmark from = at, to = at;
        move_position(v, from,
                      is_paragraph ? caret_move::paragraph_start
                      : whole_line ? caret_move::line_start
                                   : caret_move::word_start,
                      {});
        move_position(v, to,
                      is_paragraph ? caret_move::paragraph_end
                      : whole_line ? caret_move::line_end
                                   : caret_move::word_end,
                      {});
        select(v, to, from);
        clipboard::mark_text(selection_model::selected_text(v));
    } else if (is_range() && !extends && is_position_selected(v, at)) {
        // The selection is kept for now, as this may become a drag. If none comes, release puts
        // the caret here.
        pressed_ = pressed::on_selection;
    } else {
        pressed_ = pressed::selecting;
        select(v, at, extends ? anchor : bookmark());
    }
}

void html_selection_ctl::release(view& v, const event_mouse& m) {
    const pressed was = std::exchange(pressed_, pressed::none);
    const bookmark at = element_->position_at(v, m.local);
    // No drag was made of it, so it was a plain click. A click that selected no text may pick the
    // picture or control under it, and a finished range becomes the marked text that the middle
    // button pastes.
    if (was == pressed::on_selection)
        select(v, at);
    else if (was == pressed::selecting && is_collapsed())
        select_whole(v, *this, m.target);
    else if (was == pressed::selecting)
        clipboard::mark_text(selection_model::selected_text(v));
}

bool html_selection_ctl::handle_mouse(view& v, element& e, event_mouse& m) {
    const bool is_main = m.buttons & main_button;
    const tool::handle<ctl> keep(this);
    // Only for the press and the release; while the mouse moves, select may scroll, so a selection
    // can grow beyond what is in sight.
    const tool::auto_state stays(stays_, m.code_word == mouse_code::down || m.code_word == mouse_code::up);
    end_lost_selection(v, e);  // the page's scripts have heard of it first
    switch (m.code_word) {
        case mouse_code::down:
            v.set_focus(&e, focus_cause::mouse);
            // Setting the focus runs handlers, which may have detached the element.
            if (element_) press(v, m);
            return true;
        case mouse_code::move:
        case mouse_code::tick: {
            if (!is_main || pressed_ != pressed::selecting) return false;
            const bookmark at = e.position_at(v, m.local);
            if (at.is_inside(*root())) select(v, at, anchor);
            return true;
        }
        // The request counts as handled even if the drag didn't start or was given up.
        case mouse_code::drag_request: return pressed_ == pressed::on_selection && (drag_selection(v), true);
        case mouse_code::up:
            if (is_main && pressed_ != pressed::none) release(v, m);
            return false;
        default: return false;
    }
}

}  // namespace html::behavior
