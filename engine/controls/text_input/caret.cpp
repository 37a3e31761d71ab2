// The caret of a field: how it looks, and how keys move it.
#include "controls/shared/keys.h"
#include "controls/text_input/text_input.h"
#include "graphics/drawing_interface.h"
#include "layout/text/caret_geometry.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html::behavior {

// ---- Its look

bool text_input::has_focus() const { return focus_holder(*element_).stored_state().has(element_state::focus); }
bool text_input::has_menu() const { return focus_holder(*element_).stored_state().has(element_state::owns_popup); }

// Not in a field that was left, but while its menu is open.
int text_input::highlight() const {
    // An open menu can hold the focus itself, yet what it acts on should stay visible.
    const bool is_used = has_focus() || has_menu();
    return is_range() && is_used ? 255 : 0;
}

void text_input::draw_caret(view& v, gool::graphics& g, const caret_info& c) {
    if (caret_.is_shown()) g.fill_rect(caret_color(v, *element_).to_argb(), c.rect());
}

void text_input::show_caret(view& v) {
    // The hidden state is left to handle_focus, for when the focus goes.
    caret_.show(v, is_editable() ? blinking_caret::state::on : blinking_caret::state::off);
}

bool text_input::on_timer(view& v, element&, int id) {
    if (id == spelling_timer) check_spelling_now(v);
    // The answer is false for every id but the caret's own, for which caret_ decides.
    return id == blinking_caret::timer && caret_.on_timer(v);
}

bool text_input::handle_focus(view& v, element& e, event_focus& f) {
    if (f.is_sinking() || f.target != &e) return false;
    if (f.code() == focus_code::lost) {
        caret_.show(v, blinking_caret::state::hidden);
        // Without another element that takes the focus, or with the menu open, the field stays
        // scrolled where it was.
        const bool goes_on = f.other && !has_menu();
        if (goes_on) show_beginning(v);
    } else if (f.code() == focus_code::got) {
        f.takes_text = uses_input_method();
        const bool by_key = f.cause == focus_cause::next_key || f.cause == focus_cause::previous_key;
        // Coming by key into a single line selects all of it. Otherwise a caret that is already
        // there stays, and only a missing one is put at the start.
        if (by_key && !is_multiline())
            select_range(v, 0, int(text().length())), show_beginning(v);
        else if (!caret.is_valid())
            select_range(v, 0, 0);
        show_caret(v);
    } else {
        return false;
    }
    v.refresh_element(e);  // the selection looks different without the focus
    return false;
}

// ---- Its way

bool text_input::select(view& v, const bookmark& to, const bookmark& from) {
    // Closes the step in the history before the caret moves; show_selection alone leaves the
    // history as it is.
    history_.end_step();
    return show_selection(v, to, from);
}

// Places beside the value, such as before a hint that the page shows in its stead, are its ends.
bool text_input::show_selection(view& v, const bookmark& to, const bookmark& from) {
    // An invalid place is let through and means no selection, but one outside of this element is
    // refused before anything changes.
    if (!element_ || (to.is_valid() && !to.is_inside(*element_))) return false;
    const node* own = &value_node();
    // A place in another node is turned into a position in the value and back, which gives a place
    // that belongs to the value.
    auto place_of = [&](const bookmark& at) { return !at.is_valid() || at.node == own ? at : place(position(at)); };
    set_selection(v, place_of(to), place_of(from));
    if (!caret.is_valid()) return true;
    scroll_to_caret(v);
    // The selection can also be set while the focus is elsewhere, and then no caret is to appear.
    if (has_focus()) show_caret(v);
    return true;
}

void text_input::scroll_to_caret(view& v) {
    const gool::rect before = html::get_caret_rect(v, caret);
    if (before.is_empty()) return;
    v.bring_into_view(*element_, before);
    // Measured again, because scrolling may have moved the caret. The point kept for moves up and
    // down is its left edge at half its height: from top 10 and bottom 30 comes 20.
    const gool::rect now = html::get_caret_rect(v, caret);
    caret_point = {now.left, (now.top + now.bottom) / 2};
}

// People who go through a form read where each line begins, and not where somebody has written last.
void text_input::show_beginning(view& v) {
    if (!is_multiline()) set_scroll_position(v, *element_, {});
}

bool text_input::move(view& v, caret_move how, bool extend) {
    bookmark to = caret;
    // Copied, since select overwrites caret_point by way of scroll_to_caret.
    const gool::point goal = caret_point;
    if (!to.is_valid() || !element_->move_position(v, to, how, goal)) return false;
    if (!select(v, to, extend ? anchor : bookmark())) return false;
    // Keeps the column across short lines: from x 200 down to a line that ends at 50, the caret
    // stands at 50, but the next move aims at 200 again. This relies on the order of caret_move,
    // where the vertical moves lie between up and page_down.
    if (how >= caret_move::up && how <= caret_move::page_down) caret_point.x = goal.x;
    return true;
}

// The end of a word is where the next one is looked for. What nobody can read is one word.
bookmark text_input::next_word(view& v, bool forwards) const {
    if (is_secret()) return place(forwards ? int(text().length()) : 0);
    bookmark to = caret;
    // One step first, so that a caret already at the end of a word gets on to the next. An invalid
    // result tells the caller that there is no way to go.
    if (!to.is_valid() || !element_->move_position(v, to, forwards ? caret_move::next : caret_move::previous, {}))
        return {};
    element_->move_position(v, to, forwards ? caret_move::word_end : caret_move::word_start, {});
    return to;
}

bool text_input::handle_key(view& v, element&, event_key& k) {
    if (k.code_word == event_key::down || k.code_word == event_key::up) {
        if (const char16_t* side = direction_keys_.follow(v, *element_, k)) {
            // The history has to read the old direction before the attribute is overwritten.
            history_.add_turn(element_->get_attribute(attr::dir), side);
            element_->set_attribute(attr::dir, side, &v);
        }
    }
    switch (k.code_word) {
        case event_key::down: return handle_key_down(v, k);
        case event_key::composition_update: return compose(v, k);
        case event_key::character: break;
        default: return false;
    }
    constexpr int rubout = 127;
    // Taken without inserting anything, so that this code doesn't end up in the text.
    if (k.key_code == rubout) return true;
    // Ctrl isn't among the modifiers that are refused here, so a printable character that comes
    // with it is inserted.
    if (k.key_code < ' ' || !is_editable() || k.key_modifiers & (key_modifier::left_alt | key_modifier::meta))
        return false;
    check_spelling_after(char32_t(k.key_code));
    insert(v, typed_character(k), edit_reason::inserted);
    return true;
}

bool text_input::handle_key_down(view& v, const event_key& k) {
    const bool ctrl = k.key_modifiers & key_modifier::ctrl, extend = k.key_modifiers & key_modifier::shift;
    if (k.key_modifiers & key_modifier::left_alt) return false;
    // The range test needs the codes of the arrows, home, end and the page keys to lie together. A
    // composition ends before the caret leaves it.
    if (k.key_code >= key::right && k.key_code <= key::end) v.keyboard().end_composition();
    const bool is_rtl = element_->used_style(v).direction == direction::rtl;
    // Without shift, the empty bookmark gives up the old anchor; with it, the selection grows from
    // there.
    auto go = [&](const bookmark& to) { return to.is_valid() && select(v, to, extend ? anchor : bookmark()); };
    auto step = [&](bool to_right) {
        // Right means forwards in text from left to right, and backwards in text from right to
        // left.
        const bool forwards = to_right != is_rtl;
        if (ctrl) return go(next_word(v, forwards));
        // An arrow without shift first collapses a selection to its edge on that side, and doesn't
        // go a character further.
        if (is_range() && !extend) return go(place(forwards ? selection_end() : selection_start()));
        return move(v, forwards ? caret_move::next : caret_move::previous, extend);
    };
    switch (k.key_code) {
        case key::enter:
        case key::keypad_enter:
            // In a single line, or with a shortcut, enter isn't taken, so others can still handle
            // it.
            return is_multiline() && is_editable() && !v.keyboard().is_shortcut(k) &&
                   (insert(v, u"\n", edit_reason::inserted), true);
        // A standalone field takes the key even when the caret can't move; otherwise false leaves
        // it to what is around the field.
        case key::right: return step(true) || is_standalone();
        case key::left: return step(false) || is_standalone();
        case key::down: return move(v, caret_move::down, extend) || is_standalone();
        case key::up: return move(v, caret_move::up, extend) || is_standalone();
        // A single line leaves them to the list or page around it.
        case key::page_down: return is_multiline() && (move(v, caret_move::page_down, extend) || is_standalone());
        case key::page_up: return is_multiline() && (move(v, caret_move::page_up, extend) || is_standalone());
        // With ctrl the whole text counts, without it only the line in which the caret stands.
        case key::home: return (ctrl ? go(place(0)) : move(v, caret_move::line_start, extend)) || is_standalone();
        case key::end:
            return (ctrl ? go(place(int(text().length()))) : move(v, caret_move::line_end, extend)) || is_standalone();
        default: return false;
    }
}

}  // namespace html::behavior
