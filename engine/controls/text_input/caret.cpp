// The caret of a field: how it looks, and how keys move it.
#include "controls/text_input/text_input.h"
#include "graphics/drawing_interface.h"
#include "layout/text/caret_geometry.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/input/key_codes.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// Of a caret on a background.
gool::color contrasting_color(gool::color c) {
    const int brightness = (28 * c.red() + 151 * c.green() + 77 * c.blue()) >> 8;
    constexpr int dark = 64, middle = 128, light = 196;
    if (brightness < dark || brightness > light)
        return {uint8_t(255 - c.red()), uint8_t(255 - c.green()), uint8_t(255 - c.blue())};
    return brightness >= middle ? gool::color(0, 0, 0) : gool::color(255, 255, 255);
}

gool::color caret_color(const style& s) {
    if (s.text_selection_caret_color.is_defined()) return s.text_selection_caret_color.to_color();
    const gool::color background = s.background_color.to_color();
    return background.alpha() ? contrasting_color(background) : s.color.to_color();
}

}  // namespace

// ---- Its look

// A part of a larger control is the current one of it, and has the keys with it.
bool text_input::has_focus() const {
    const element_state state = element_->stored_state();
    return state.has(element_state::focus) || (state.has(element_state::current) && element_->parent() &&
                                               element_->parent()->stored_state().has(element_state::focus));
}

int text_input::highlight() const {
    constexpr int without_focus = 127;
    return !is_range() ? 0 : has_focus() ? 255 : without_focus;
}

void text_input::draw_caret(view& v, gool::graphics& g, const caret_info& c) {
    const bool is_shown = drop_caret.is_valid() || (caret_state_ == caret_state::on && is_collapsed());
    if (is_shown) g.fill_rect(caret_color(element_->used_style(v)).to_argb(), c.rect());
}

void text_input::show_caret(view& v, bool on) {
    caret_state_ = !on ? caret_state::hidden : is_editable() ? caret_state::on : caret_state::off;
    constexpr int blink_ms = 500;
    element_->set_timer(caret_state_ == caret_state::on ? blink_ms : 0, caret_timer);
    refresh_between(v, caret, caret);
}

void text_input::blink(view& v) {
    caret_state_ = caret_state_ == caret_state::on ? caret_state::off : caret_state::on;
    if (is_collapsed()) refresh_between(v, caret, caret);
}

bool text_input::on_timer(view& v, element&, int id) {
    if (id == spelling_timer) check_spelling_now(v);
    if (id != caret_timer || caret_state_ == caret_state::hidden) return false;
    blink(v);
    return true;
}

bool text_input::handle_focus(view& v, element& e, event_focus& f) {
    if (f.is_sinking() || f.target != &e) return false;
    if (f.code() == focus_code::lost) {
        keep_composition(v);
        if (element_) show_caret(v, false);
    } else if (f.code() == focus_code::got) {
        f.takes_text = uses_input_method();
        const bool by_key = f.cause == focus_cause::next_key || f.cause == focus_cause::previous_key;
        if (by_key && !is_multiline())
            select_range(v, 0, int(text().length()));
        else if (!caret.is_valid())
            select_range(v, 0, 0);
        show_caret(v, true);
    } else {
        return false;
    }
    v.refresh_element(e);  // the selection looks different without the focus
    return false;
}

// ---- Its way

// Places beside the value, such as before a hint that the page shows in its stead, are its ends.
bool text_input::select(view& v, const bookmark& to, const bookmark& from) {
    if (!element_ || (to.is_valid() && !to.is_inside(*element_))) return false;
    const node* own = &value_node();
    auto place_of = [&](const bookmark& at) { return !at.is_valid() || at.node == own ? at : place(position(at)); };
    set_selection(v, place_of(to), place_of(from));
    if (!caret.is_valid()) return true;
    scroll_to_caret(v);
    if (has_focus()) show_caret(v, true);
    return true;
}

void text_input::scroll_to_caret(view& v) {
    const gool::rect before = html::get_caret_rect(v, caret);
    if (before.is_empty()) return;
    v.bring_into_view(*element_, before);
    const gool::rect now = html::get_caret_rect(v, caret);
    caret_point = {now.left, (now.top + now.bottom) / 2};
}

bool text_input::move(view& v, caret_move how, bool extend) {
    bookmark to = caret;
    const gool::point goal = caret_point;
    if (!to.is_valid() || !element_->move_position(v, to, how, goal)) return false;
    if (!select(v, to, extend ? anchor : bookmark())) return false;
    if (how >= caret_move::up && how <= caret_move::page_down) caret_point.x = goal.x;
    return true;
}

// The end of a word is where the next one is looked for.
bookmark text_input::next_word(view& v, bool forwards) const {
    bookmark to = caret;
    if (!to.is_valid() || !element_->move_position(v, to, forwards ? caret_move::next : caret_move::previous, {}))
        return {};
    element_->move_position(v, to, forwards ? caret_move::word_end : caret_move::word_start, {});
    return to;
}

// Ctrl with the left or the right Shift key alone has writing begin on that side, once both are released.
void text_input::follow_direction_keys(view& v, const event_key& k) {
    const bool is_shift = k.key_code == key::left_shift || k.key_code == key::right_shift;
    const bool is_ctrl = k.key_code == key::left_control || k.key_code == key::right_control;
    if (k.code() == event_key::down) {
        constexpr unsigned right_shift_held = 2;
        const bool is_right = is_shift ? k.key_code == key::right_shift : k.key_modifiers & right_shift_held;
        const bool are_both =
            is_shift ? k.key_modifiers & key_modifier::ctrl : is_ctrl && k.key_modifiers & key_modifier::shift;
        wanted_direction_ = !are_both ? nullptr : is_right ? u"rtl" : u"ltr";
        direction_keys_held_ = 2;
    } else if (wanted_direction_ && (is_shift || is_ctrl) && !--direction_keys_held_) {
        element_->set_attribute(attr::dir, std::exchange(wanted_direction_, nullptr), &v);
    }
}

bool text_input::handle_key(view& v, element&, event_key& k) {
    if (k.code_word == event_key::down || k.code_word == event_key::up) follow_direction_keys(v, k);
    switch (k.code_word) {
        case event_key::down: return handle_key_down(v, k);
        case event_key::up: return true;
        case event_key::composition_update:
        case event_key::composition_end: return compose(v, k);
        case event_key::character: break;
        default: return false;
    }
    constexpr int rubout = 127;
    if (k.key_code == rubout) return true;
    if (k.key_code < ' ' || !is_editable() || k.key_modifiers & (key_modifier::left_alt | key_modifier::meta))
        return false;
    check_spelling_after(char32_t(k.key_code));
    constexpr int last_of_one_unit = 0xFFFF;
    const char16_t pair[] = {char16_t(0xD7C0 + (k.key_code >> 10)), char16_t(0xDC00 + (k.key_code & 0x3FF))};
    const char16_t one = char16_t(k.key_code);
    insert(v, k.key_code > last_of_one_unit ? tool::wchars(pair, 2) : tool::wchars(&one, 1), edit_reason::inserted);
    return true;
}

bool text_input::handle_key_down(view& v, const event_key& k) {
    const bool ctrl = k.key_modifiers & key_modifier::ctrl, extend = k.key_modifiers & key_modifier::shift;
    if (k.key_modifiers & key_modifier::left_alt) return false;
    const bool is_rtl = element_->used_style(v).direction == direction::rtl;
    auto go = [&](const bookmark& to) { return to.is_valid() && select(v, to, extend ? anchor : bookmark()); };
    auto step = [&](bool to_right) {
        const bool forwards = to_right != is_rtl;
        if (ctrl) return go(next_word(v, forwards));
        if (is_range() && !extend) return go(place(forwards ? selection_end() : selection_start()));
        return move(v, forwards ? caret_move::next : caret_move::previous, extend);
    };
    switch (k.key_code) {
        case key::enter:
        case key::keypad_enter:
            return is_multiline() && is_editable() && (insert(v, u"\n", edit_reason::inserted), true);
        case key::right: return step(true) || is_standalone();
        case key::left: return step(false) || is_standalone();
        case key::down: return move(v, caret_move::down, extend) || is_standalone();
        case key::up: return move(v, caret_move::up, extend) || is_standalone();
        case key::page_down: return move(v, caret_move::page_down, extend) || is_standalone();
        case key::page_up: return move(v, caret_move::page_up, extend) || is_standalone();
        case key::home: return (ctrl ? go(place(0)) : move(v, caret_move::line_start, extend)) || is_standalone();
        case key::end:
            return (ctrl ? go(place(int(text().length()))) : move(v, caret_move::line_end, extend)) || is_standalone();
        default: return false;
    }
}

}  // namespace html::behavior
