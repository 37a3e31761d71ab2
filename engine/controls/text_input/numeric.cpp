#include "controls/text_input/numeric.h"

#include "controls/basic/buttons.h"
#include "foundation/text_format.h"
#include "graphics/font.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "view/events/event_way.h"
#include "view/input/key_codes.h"
#include "view/view.h"

#include <algorithm>
#include <cmath>

namespace html::behavior {

namespace {

enum change_reason : int { by_wheel = 0, by_arrow = 1, by_button = 2 };

element* find_caption(const element& e) {
    element* child = e.first_element();
    while (child && child->tag != tag::caption) child = child->next_element();
    return child;
}

template <class Ask>
bool ask_caption(const element& e, Ask&& ask) {
    const tool::handle<element> caption = find_caption(e);
    return caption && any_behavior(caption->behaviors(), [&](ctl& c) { return ask(c, *caption); });
}

int to_int(double n) { return int(std::clamp(std::round(n), double(INT_MIN), double(INT_MAX))); }

}  // namespace

// ---- Numbers

tool::value numeric_ctl::normalized(tool::value v) const {
    if (v.is_string()) v = tool::value::parse(v.get_chars());
    if (!v.is_number()) return v.is_string() && v.get_chars().is_empty() ? tool::value() : v;
    const double n = v.get_double();
    constexpr double no_fraction = 0.00001;
    if (is_whole() ? *is_whole() : std::abs(n - std::round(n)) <= no_fraction && std::abs(n) <= INT_MAX)
        return to_int(n);
    return n;
}

tool::value numeric_ctl::read_setting(const element& e, int attribute) const {
    tool::ustring text;
    return e.resolve_attribute(attribute, text) ? normalized(tool::value(text)) : tool::value();
}

numeric_ctl::range numeric_ctl::read_range(const element& e) const {
    auto read = [&](int attribute) {
        const tool::value limit = read_setting(e, attribute);
        return limit.is_number() ? std::optional(limit.get_double()) : std::nullopt;
    };
    return {read(attr::min), read(attr::max)};
}

tool::ustring numeric_ctl::text_of(const tool::value& v) const {
    if (!v.is_number()) return {};
    return digits_behind_ && !is_whole().value_or(false) ? tool::wformat("%.*f", digits_behind_, v.get_double())
                                                         : v.to_string();
}

// ---- The caption and its buttons

bool numeric_ctl::attached(view& v, element& e) {
    tool::ustring step;
    for (int attribute : {int(attr::step), int(attr::min), int(attr::max), int(attr::value)}) {
        tool::ustring text;
        tool::wchars before, behind;
        if (!e.resolve_attribute(attribute, text) || !text.to_slice().split_at(u'.', before, behind)) continue;
        digits_before_ = std::max(digits_before_, int(before.length()));
        digits_behind_ = std::max(digits_behind_, int(behind.length()));
    }
    value_ = read_setting(e, attr::value);
    if (!value_.is_number()) value_ = {};
    build(v, e, text_of(value_));
    validate(v, e);
    return true;
}

void numeric_ctl::build(view& v, element& e, const tool::ustring& text) {
    tool::ustring step;
    const bool has_buttons = e.resolve_attribute(attr::step, step) && !step.is_empty();
    if (find_caption(e) && e.element_count() == (has_buttons ? 3 : 1)) return;
    e.clear(&v);
    auto add = [&](int tag, const char16_t* class_name) {
        const tool::handle<element> part = new element(tag);
        if (class_name) part->set_attribute(attr::class_, class_name);
        e.append_child(part, &v);
        part->set_stored_state(element_state::synthetic | element_state::no_tab_stop, true);
        return part;
    };
    const tool::handle<element> caption = add(tag::caption, nullptr);
    caption->append_child(new html::text(text));
    if (is_whole().value_or(false)) {
        tool::ustring min, max;
        e.resolve_attribute(attr::min, min), e.resolve_attribute(attr::max, max);
        if (const int longest = std::max(min.length(), max.length()))
            caption->set_attribute(attr::maxlength, tool::wformat("%d", longest));
    }
    if (has_buttons) add(tag::button, u"plus"), add(tag::button, u"minus");
}

void numeric_ctl::show(view& v, element& e, const tool::value& number) {
    value_ = normalized(number);
    if (const tool::handle<element> caption = find_caption(e)) caption->set_value(&v, tool::value(text_of(value_)));
}

tool::value numeric_ctl::shown_value(view& v, element& e) const {
    const tool::handle<element> caption = find_caption(e);
    tool::value text;
    return caption && caption->get_value(&v, text) ? normalized(text) : tool::value();
}

// An empty field is neither wrong nor right.
void numeric_ctl::validate(view& v, element& e) {
    value_ = shown_value(v, e);
    const range limits = read_range(e);
    const bool is_empty = value_.is_undefined(), is_number = value_.is_number();
    const double n = value_.get_double();
    const bool is_wrong = !is_empty && (!is_number || n < limits.min.value_or(n) || n > limits.max.value_or(n));
    auto set = [&](uint64_t state, bool on) { on ? e.set_state(&v, state) : e.clear_state(&v, state); };
    set(element_state::empty, is_empty);
    set(element_state::invalid, is_wrong);
}

bool numeric_ctl::get_value(view& v, element& e, tool::value& out) {
    const tool::value shown = shown_value(v, e);
    out = shown.is_number() ? shown : tool::value();
    return true;
}

bool numeric_ctl::set_value(view& v, element& e, const tool::value& value) {
    show(v, e, value);
    validate(v, e);
    return true;
}

bool numeric_ctl::step(view& v, element& e, bool up, int reason) {
    const tool::handle<ctl> keep(this);
    const tool::value given = read_setting(e, attr::step);
    const double by = given.is_number() ? given.get_double() : 1;  // also without buttons
    const tool::value before = shown_value(v, e);
    const range limits = read_range(e);
    double next = (before.is_number() ? before.get_double() : 0) + (up ? by : -by);
    // Where the limits contradict each other, the one that was passed holds.
    if (limits.min && next < *limits.min)
        next = *limits.min;
    else if (limits.max && next > *limits.max)
        next = *limits.max;
    event_behavior changing(&e, &e, behavior_code::changing);
    changing.data = normalized(tool::value(next));
    v.send_event(changing);
    show(v, e, changing.data);
    validate(v, e);
    if (!(value_ == before)) v.post_event(event_behavior(&e, &e, behavior_code::change, reason));
    return true;
}

bool numeric_ctl::intrinsic_width(view& v, element& e, int& width) {
    const tool::handle<element> caption = find_caption(e);
    if (!caption) return false;
    const int digits = digits_before_ + digits_behind_;
    constexpr int few = 3, least = 4;
    const int zero = int(std::lround(v.get_font(caption->used_style(v)).get_zero_width()));
    width = (digits >= few ? digits + 2 : least) * zero + layout::get_horizontal_outer_extras(v, *caption);
    if (element* button = caption->next_element()) width += layout::get_outer_min_width(v, *button);
    return true;
}

// ---- What the user does

bool numeric_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (what.is_sinking() || !what.target || what.target == &e || what.target->parent() != &e) return false;
    const tool::handle<element> part = what.target;
    if (part->tag == tag::caption) {
        if (what.code() == behavior_code::changing) {
            event_behavior changing(&e, &e, behavior_code::changing, what.cause);
            changing.data = what.data;
            const bool is_handled = v.send_event(changing);
            what.data = changing.data;
            return is_handled;
        }
        if (what.code() != behavior_code::change) return false;
        validate(v, e);
        v.post_event(event_behavior(&e, &e, behavior_code::change, what.cause));
        return true;
    }
    if (what.code() != behavior_code::press || e.is_read_only()) return false;
    return step(v, e, part->has_class(u"plus"), by_button);
}

bool numeric_ctl::handle_command(view& v, element& e, event_command& c) {
    const tool::handle<element> caption = find_caption(e);
    if (c.is_sinking() || c.target != &e || !caption) return false;
    event_command passed(c);
    passed.target = caption;
    const bool is_handled = caption->handle_event(v, passed);
    c.data = passed.data;
    return is_handled;
}

bool numeric_ctl::handle_focus(view& v, element& e, event_focus& f) {
    const tool::handle<element> caption = find_caption(e);
    if (f.is_sinking() || f.target != &e || !caption) return false;
    const bool gets = f.code() == focus_code::got;
    if (!gets && f.code() != focus_code::lost) return false;
    if (gets) caption->set_state(&v, element_state::current);
    event_focus passed(caption, f.other, f.code(), f.cause);
    caption->handle_event(v, passed);
    f.takes_text = passed.takes_text;
    if (!gets) caption->clear_state(&v, element_state::current);
    return false;
}

// The arrows count before the caption, which has the focus as a rule, moves its caret by them.
bool numeric_ctl::handle_key(view& v, element& e, event_key& k) {
    const bool is_arrow = k.code() == event_key::down && (k.key_code == key::up || k.key_code == key::down);
    const bool is_own = k.target && k.target->is_descendant_of(e, true);  // and not that of a menu
    if (k.is_sinking()) return is_arrow && is_own && !e.is_read_only() && step(v, e, k.key_code == key::up, by_arrow);
    const tool::handle<element> caption = find_caption(e);
    if (k.is_handled() || k.target != &e || !caption) return false;
    event_key passed(k);
    passed.target = caption;
    return caption->handle_event(v, passed);
}

bool numeric_ctl::handle_mouse(view& v, element& e, event_mouse& m) {
    const element* focus = v.focus_element();
    const bool is_used = focus && is_inside_in_view(*focus, e) && !e.is_read_only();
    if (m.code_word != mouse_code::wheel || !is_used || !m.wheel_deltas().y) return false;
    return step(v, e, m.wheel_deltas().y > 0, by_wheel);
}

bool numeric_ctl::accepts_text_input(view& v, element& e) {
    return ask_caption(e, [&](ctl& c, element& caption) { return c.accepts_text_input(v, caption); });
}

bool numeric_ctl::get_caret_rect(view& v, element& e, gool::rect& out) {
    if (!ask_caption(e, [&](ctl& c, element& caption) { return c.get_caret_rect(v, caption, out); })) return false;
    out = out.translated(find_caption(e)->position_in_view(v) - e.position_in_view(v));
    return true;
}

tool::ustring numeric_ctl::text_before_caret(view& v, element& e, int most) {
    tool::ustring text;
    ask_caption(e, [&](ctl& c, element& caption) { return text = c.text_before_caret(v, caption, most), true; });
    return text;
}
tool::ustring numeric_ctl::text_after_caret(view& v, element& e, int most) {
    tool::ustring text;
    ask_caption(e, [&](ctl& c, element& caption) { return text = c.text_after_caret(v, caption, most), true; });
    return text;
}
tool::ustring numeric_ctl::selected_text(view& v, element& e) {
    tool::ustring text;
    ask_caption(e, [&](ctl& c, element& caption) { return text = c.selected_text(v, caption), true; });
    return text;
}
bool numeric_ctl::is_caret_before_selection(view& v, element& e) {
    return ask_caption(e, [&](ctl& c, element& caption) { return c.is_caret_before_selection(v, caption); });
}
bool numeric_ctl::delete_around_caret(view& v, element& e, int before, int after) {
    return ask_caption(e, [&](ctl& c, element& caption) { return c.delete_around_caret(v, caption, before, after); });
}
bool numeric_ctl::set_selection_range(view& v, element& e, int start, int end) {
    return ask_caption(e, [&](ctl& c, element& caption) { return c.set_selection_range(v, caption, start, end); });
}

}  // namespace html::behavior
