/*
 * Shows and edits a text made of fixed literals and groups to type in, where each group has a span
 * of its own. The state is in mask_: keys, wheel, clipboard and scripts change its groups, show()
 * writes them into the spans, and tell() does that and sends the change event. Literals are text
 * nodes, so one index serves for mask_.groups, for the child elements and for current_. Moving to
 * another group goes through make_current(), which settles the group that is left. Events run
 * listeners that may set another mask, move on or remove the field, so state is read again after
 * them.
 */
#include "controls/text_input/masked_input.h"

#include "controls/shared/control_codes.h"
#include "controls/shared/keys.h"
#include "foundation/text_convert.h"
#include "foundation/typed_text.h"
#include "platform/exchange/system_clipboard.h"
#include "platform/system_services.h"
#include "view/accessibility/notices.h"
#include "view/document_events.h"
#include "view/focus/focus.h"
#include "view/input/key_codes.h"
#include "view/input/mouse_buttons.h"
#include "view/scrolling/wheel.h"
#include "view/view.h"

#include <algorithm>

namespace html::behavior {

namespace {

int mask_attribute() {
    static const int id = attr::id_of_name("mask");
    return id;
}

}  // namespace

masked_edit_ctl::masked_edit_ctl()
    : ctl(event_group::mouse | event_group::key | event_group::focus | event_group::command | method_calls |
          attribute_change) {}

bool masked_edit_ctl::is_editable(const element& e) { return !e.is_disabled() && !e.is_read_only(); }

char16_t masked_edit_ctl::placeholder(const element& e) const {
    // Only the first unit of the attribute counts: "--" gives a hyphen. Without the attribute,
    // blanks fill the places.
    const tool::ustring& wanted = e.get_attribute(attr::placeholder);
    return wanted.is_empty() ? u' ' : wanted[0];
}

// ---- What it shows

bool masked_edit_ctl::attached(view& v, element& e) {
    // The order matters: the text is spread over the groups of the mask, and build() then reads
    // both.
    mask_ = edit_mask(e.get_attribute(mask_attribute()).to_slice());
    mask_.set_text(e.get_attribute(attr::value), placeholder(e));
    build(v, e);
    return true;
}

// Neither branch sends a change event for the value: set_value() only shows it.
void masked_edit_ctl::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute == mask_attribute()) set_mask(v, e, e.get_attribute(attribute));
    if (attribute == attr::value) set_value(v, e, e.get_attribute(attribute));
}

// The mask "##:##" becomes a span, the text ":" and a span, so that group 1 is child element 1
// although it is part 2.
void masked_edit_ctl::build(view& v, element& e) {
    tool::array<tool::handle<node>> parts;
    for (const edit_mask::part& part : mask_.parts) {
        if (part.group < 0) {
            parts.push(new html::text(part.literal));
            continue;
        }
        const tool::handle<element> group = new element(tag::span);
        const tool::ustring& class_name = mask_.groups[part.group].class_name;
        if (!class_name.is_empty()) group->set_attribute(attr::class_, class_name);
        parts.push(group);
    }
    e.clear(&v);
    e.insert_children_at(0, parts, &v);
    // Set directly and not by make_current(), which would settle a group of the new mask by an
    // index that belonged to the old one. show() needs it done before.
    current_ = none;
    show(v, e);
}

void masked_edit_ctl::show(view& v, element& e) {
    int i = 0;
    for (tool::handle<element> span = e.first_element(); span && i < mask_.groups.size();
         span = span->next_element(), ++i) {
        const tool::ustring text = mask_.groups[i].shown(i == current_, placeholder(e));
        // A span whose text is already right is left alone, so typing in one group doesn't touch
        // the nodes of the others.
        if (span->get_text_content() != text) span->set_text(text, &v);
    }
}

// Counts parts, not groups. Each group is shown as if it weren't current, so the text doesn't
// depend on where the user is.
tool::ustring masked_edit_ctl::text(const element& e, int first_part, int end) const {
    tool::ustring all;
    for (int i = first_part; i < end; ++i) {
        const edit_mask::part& part = mask_.parts[i];
        all = all + (part.group < 0 ? part.literal : mask_.groups[part.group].shown(false, placeholder(e)));
    }
    return all;
}

// Turns the index of a group into that of its part: in "##:##" group 1 is part 2. The test for
// none is needed because literals have −1 as their group too, and the first literal would match.
int masked_edit_ctl::current_part() const {
    int i = 0;
    while (i < mask_.parts.size() && (current_ == none || mask_.parts[i].group != current_)) ++i;
    return i;
}

tool::ustring masked_edit_ctl::text_before_caret(view&, element& e, int) { return text(e, 0, current_part()); }

tool::ustring masked_edit_ctl::selected_text(view&, element& e) {
    // With no current group this is the number of parts, so the range is empty and the whole text
    // counts as before the caret.
    const int at = current_part();
    return text(e, at, std::min(at + 1, mask_.parts.size()));
}

tool::ustring masked_edit_ctl::text_after_caret(view&, element& e, int) {
    return text(e, std::min(current_part() + 1, mask_.parts.size()), mask_.parts.size());
}

// Who leaves a group gets what fits of it; whether it does, its state tells. A script may have emptied the field.
void masked_edit_ctl::make_current(view& v, element& e, int index) {
    // A mask without groups clamps everything to −1, which is none. An index behind the last group
    // means the last one.
    index = std::clamp(index, int(none), mask_.groups.size() - 1);
    if (index == current_) return;
    if (mask_group* left = current_group()) {
        left->settle();
        const bool is_valid = left->is_valid();
        if (const tool::handle<element> span = e.element_at(current_)) {
            span->clear_state(&v, element_state::current);
            is_valid ? span->clear_state(&v, element_state::invalid) : span->set_state(&v, element_state::invalid);
        }
    }
    current_ = index;
    // Cleared on every move; go_on() sets it again afterwards. names_parts_ lasts while the user
    // goes through later groups and ends at the first one or at none.
    was_led_here_ = false;
    names_parts_ &= index > 0;
    if (const tool::handle<element> span = e.element_at(current_)) span->set_state(&v, element_state::current);
    show(v, e);
    accessibility::tell(&v, e, accessibility::notice::text_selection);
    // The reason carries the index of the new group, −1 for none.
    v.post_event(event_behavior(&e, &e, behavior_code::state_change, current_));
}

// ---- The value

bool masked_edit_ctl::get_value(view&, element& e, tool::value& value) {
    // With a mask from a script the value is what get_values() gives for the groups. Otherwise it
    // is the text, and undefined as long as some of it isn't valid or there is no mask.
    if (mask_value_.is_defined())
        value = mask_.get_values();
    else
        value = !mask_.parts.is_empty() && mask_.is_valid() ? tool::value(text(e)) : tool::value();
    return true;
}

bool masked_edit_ctl::set_value(view& v, element& e, const tool::value& value) {
    // Tried on a copy. An array with one value for each group is set group by group; when the size
    // is wrong or one value doesn't fit, the whole value is read as text instead. No change event
    // is sent: a caller that needs one calls tell(), as step() does.
    edit_mask fresh = mask_;
    bool fits = value.is_array() && value.size() == fresh.groups.size();
    for (int i = 0; fits && i < fresh.groups.size(); ++i) fits = fresh.groups[i].set_value(value.get_element(i));
    if (!fits) fresh.set_text(value.is_defined() ? value.to_string() : tool::ustring(), placeholder(e));
    mask_ = std::move(fresh);
    show(v, e);
    return true;
}

// At once: the focus may go on with the same key, and whoever hears of that reads the value.
void masked_edit_ctl::tell(view& v, element& e, int reason) {
    show(v, e);
    event_behavior changed(&e, &e, behavior_code::change, reason);
    v.send_event(changed);
}

// Somebody may put another text in the place of this one.
bool masked_edit_ctl::ask(view& v, element& e, int reason, tool::ustring& text) {
    event_behavior changing(&e, &e, behavior_code::changing, reason);
    changing.data = text;
    if (v.send_event(changing)) text = changing.data.to_string();
    // False when the field has left this view or a listener has prevented the change; the caller
    // then leaves the mask as it is.
    return e.view() == &v && !changing.is_default_prevented();
}

void masked_edit_ctl::clear(view& v, element& e, int reason) {
    for (mask_group& group : mask_.groups) group.set_text({});
    tell(v, e, reason);
}

// ---- The keyboard

// What stands behind a group ends it, and so does any sign behind a number. People also write the sign where the last
// digit has led them on already, and a blank behind it: "24. 12.".
bool masked_edit_ctl::take_sign(view& v, element& e) {
    const mask_group& group = *current_group();
    // In "24. 12." the 4 fills the first group and leads on, so the full stop and the blank arrive
    // in an empty second group and are swallowed. A number keeps the flag and swallows any count
    // of such signs; other groups swallow one.
    if (was_led_here_ && !group.is_being_typed()) {
        was_led_here_ = group.is_number();
        return true;
    }
    // A sign can't end a group in which nothing stands. take_character() then treats it like any
    // other character.
    if (group.is_empty()) return false;
    if (current_ + 1 < mask_.groups.size())
        go_on(v, e);
    else
        finish_typing(v, e);
    return true;
}

void masked_edit_ctl::go_on(view& v, element& e) {
    // The flag is set after the move, because make_current() clears it.
    make_current(v, e, current_ + 1);
    was_led_here_ = true;
}

void masked_edit_ctl::finish_typing(view& v, element& e) {
    mask_group* group = current_group();
    // Does nothing once the group is settled, so a second call sends no second event.
    if (!group || !group->is_being_typed()) return;
    group->settle();
    tell(v, e, typed);
}

bool masked_edit_ctl::take_character(view& v, element& e, char16_t c) {
    if (mask_.groups.is_empty()) return false;
    const tool::handle<ctl> keep(this);
    if (current_ == none) make_current(v, e, 0);
    if (current_ == none) return true;  // who heard of it has led the focus on
    // Noted before the sign is judged, so separators and refused signs are in it as well.
    if (was_clicked_) typed_after_click_ += c;
    const int behind = current_part() + 1;
    // Only the first sign of the literal behind the group counts: a comma is enough for ", ". The
    // plain form is compared, so variants of the sign do as well.
    const bool is_literal = behind < mask_.parts.size() && mask_.parts[behind].group < 0 &&
                            mask_.parts[behind].literal[0] == tool::plain_sign(c);
    if ((is_literal || current_group()->ends_with(c)) && take_sign(v, e)) {
        constexpr char16_t first_ideograph = 0x4E00;
        // In 2026年1月5日 the sign 年 is 0x5E74, above 0x4E00. The last group then doesn't lead the
        // focus away when it is full, as 日 is still to be typed.
        names_parts_ |= c >= first_ideograph;
        return true;
    }
    if (!current_group()->accepts(c)) return platform::system().beep(), false;
    tool::ustring text(size_t(1), c);
    const int index = current_;
    // A listener may have set a mask with fewer groups, so the index is tested before it is used.
    // The key counts as taken even when the text was turned down.
    if (!ask(v, e, typed, text) || index >= mask_.groups.size()) return true;
    mask_group& group = mask_.groups[index];
    for (char16_t one : text.to_slice()) group.type(one);
    // Worked out before tell(), whose listeners may replace the mask and with it the group. A
    // choice doesn't lead on by itself, as more letters may still change it.
    const bool goes_on = group.what != mask_group::kind::choice && !group.is_being_typed();
    tell(v, e, typed);
    if (!goes_on || current_ != index || e.view() != &v) return true;
    if (index + 1 < mask_.groups.size())
        go_on(v, e);
    else if (!names_parts_ && !was_clicked_)
        v.focus().lead_on();
    return true;
}

// The page may know better what comes next.
bool masked_edit_ctl::step(view& v, element& e, int steps) {
    if (current_ == none && is_editable(e)) make_current(v, e, 0);  // people have clicked beside the groups
    mask_group* group = current_group();
    if (!group || !is_editable(e)) return false;
    // The steps are in the upper 16 bits and the group in the lower: −1 in group 2 gives
    // 0xFFFF0002.
    event_behavior offer(&e, &e, control_code::group_stepping, int(unsigned(steps) << 16 | unsigned(current_)));
    get_value(v, e, offer.data);
    const int index = current_;
    // A listener that takes the offer leaves the new value in its data. The group is made current
    // again, since the listener may have moved on or set another mask.
    if (v.send_event(offer)) {
        set_value(v, e, offer.data);
        make_current(v, e, index);
        tell(v, e, stepped_by_others);
        return true;
    }
    group = current_group();  // whoever was asked may have set another mask
    if (!group || !group->step(steps)) return false;
    tell(v, e, typed);
    return true;
}

bool masked_edit_ctl::press(view& v, element& e, const event_key& k) {
    const int count = mask_.groups.size();
    // Keys with modifiers become none and end in the default, so they are left to others.
    switch (has_modifiers(k) ? key::none : k.key_code) {
        // From none, right goes to the first group and left to the last. At either end the key is
        // still taken but nothing moves.
        case key::right: make_current(v, e, std::min(current_ + 1, count - 1)); return true;
        case key::left: make_current(v, e, current_ == none ? count - 1 : std::max(current_ - 1, 0)); return true;
        case key::up: return step(v, e, 1);
        case key::down: return step(v, e, -1);
        case key::home: return step(v, e, -2);
        case key::end: return step(v, e, 2);
        case key::backspace: {
            if (!is_editable(e)) return false;
            mask_group* group = current_group();
            if (!group) return clear(v, e, cleared), true;
            group->erase_last();
            // The way back is decided before tell(), while the group is sure to exist. From "12"
            // the first backspace leaves "1", the second empties the group and goes to the one
            // before, whose text stays.
            if (const bool goes_back = group->is_empty() && current_ > 0; tell(v, e, erased), goes_back)
                make_current(v, e, current_ - 1);
            return true;
        }
        case key::del:
            // Empties all groups, not just the current one.
            if (is_editable(e)) clear(v, e, cleared);
            return true;
        default: return false;
    }
}

bool masked_edit_ctl::handle_key(view& v, element& e, event_key& k) {
    if (k.code_word == event_key::down) {
        const bool is_pressed = press(v, e, k);
        if (is_pressed) note_click(false);
        return is_pressed;
    }
    constexpr int first_character = 32, del = 127;
    // Control characters aren't text. Codes above 0xFFFF are turned away below, since a group
    // takes single units and the cast would make 0xF600 of 0x1F600.
    const bool is_text = k.code_word == event_key::character && k.key_code >= first_character && k.key_code != del;
    return is_text && k.key_code <= 0xFFFF && is_editable(e) && take_character(v, e, char16_t(k.key_code));
}

void masked_edit_ctl::note_click(bool is_on_later_group) {
    was_clicked_ = is_on_later_group;
    typed_after_click_ = {};
}

bool masked_edit_ctl::handle_focus(view& v, element& e, event_focus& f) {
    if (f.is_sinking()) return false;
    const bool is_lost = f.code() == focus_code::lost;
    // Focus by mouse is left to handle_mouse(), which knows the group that was clicked. By any
    // other way the user begins at the first group.
    if (!is_lost && (f.code() != focus_code::got || f.cause == focus_cause::mouse)) return false;
    make_current(v, e, is_lost ? none : 0);
    note_click(false);
    return false;
}

// ---- The mouse

int masked_edit_ctl::group_under(const element& e, const element* target) const {
    while (target && target->parent() != &e) target = target->parent();
    // A click on the field itself, beside its children, climbs past it to the top and gives none.
    return target ? target->get_element_index() : int(none);
}

bool masked_edit_ctl::handle_mouse(view& v, element& e, event_mouse& m) {
    if (m.code_word == mouse_code::wheel) {
        if (!has_wheel(v, e) || !is_editable(e)) return false;
        return step(v, e, m.wheel_deltas().y < 0 ? -1 : 1);
    }
    if (!(m.buttons & main_button)) return false;
    switch (m.code_word) {
        case mouse_code::down:
            v.set_focus(&e, focus_cause::mouse);
            // Where there is nothing to change, people begin at the beginning.
            make_current(v, e, mask_.is_empty() ? 0 : group_under(e, m.target.get()));
            // Asks where the move has ended and not what was hit: in an empty field that is group
            // 0, which doesn't count as a later group.
            note_click(current_ > 0);
            return true;
        // None stands for the whole text, as after edit:selectall; backspace then clears every
        // group.
        case mouse_code::double_click: make_current(v, e, none); return true;
        default: return false;
    }
}

// ---- Copy and paste

void masked_edit_ctl::paste(view& v, element& e) {
    tool::ustring text;
    if (!is_editable(e) || !clipboard::get_text(text) || !ask(v, e, pasted, text)) return;
    // Copied after ask(), whose listeners may have set another mask. When nothing fits, the field
    // keeps its old text and no change is told.
    edit_mask fresh = mask_;
    fresh.set_text(text, placeholder(e));
    if (fresh.is_empty()) return platform::system().beep();  // nothing of it fits
    mask_ = std::move(fresh);
    tell(v, e, pasted);
}

bool masked_edit_ctl::handle_command(view& v, element& e, event_command& c) {
    if (c.is_sinking() || c.is_handled()) return false;
    const bool cuts = c.command == u"edit:cut", copies = c.command == u"edit:copy", pastes = c.command == u"edit:paste";
    const bool selects = c.command == u"edit:selectall";
    if (!cuts && !copies && !pastes && !selects) return false;
    // Cut needs an editable field with text, copy only the text, paste only an editable field;
    // selecting is possible at any time.
    const bool changes = cuts || pastes, can = (!changes || is_editable(e)) && (pastes || selects || !mask_.is_empty());
    // A check only answers whether the command is possible and changes nothing.
    if (c.code() == event_command::check) return c.data = can ? 0 : command_state::disabled, true;
    if (!can) return false;
    if (selects) make_current(v, e, none);
    // Copies the whole text whichever group is current, and before the cut empties it.
    if (cuts || copies) clipboard::put_text(text(e));
    if (cuts) clear(v, e, cleared);
    if (pastes) paste(v, e);
    return true;
}

}  // namespace html::behavior
