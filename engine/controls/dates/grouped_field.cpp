/*
 * Runs a field whose value is typed or stepped in groups inside a caption child. Keys, commands
 * and focus events reach the field, which offers them to the caption's behaviors; follow_caption()
 * then has the subclass read the groups back and tells the page if there is news. In the other
 * direction the subclass writes its value with set_groups(). Pasted or spoken text goes as a whole
 * to take_text(). Two memories go with this: before_ holds the groups that one undo brings back,
 * told_text_ the wrong text that was last reported.
 */
#include "controls/dates/grouped_field.h"

#include "controls/basic/buttons.h"
#include "controls/shared/control_codes.h"
#include "controls/text_input/masked_input.h"
#include "platform/exchange/system_clipboard.h"
#include "platform/system_services.h"
#include "style/restyle_scope.h"
#include "view/document_events.h"
#include "view/events/event_way.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/scrolling/wheel.h"
#include "view/view.h"

namespace html::behavior {

namespace {

method_call call_by_name(const char16_t* name, tool::value argument) {
    method_call call;
    call.id = by_name;
    call.name = name;
    call.arguments.push(std::move(argument));
    return call;
}

}  // namespace

// ---- Its parts

element* grouped_field::find_child(const element& e, int tag, tool::wchars class_name) const {
    // Looks at direct children, in document order. An empty class_name leaves the tag as the sole
    // test, and without a match the result is null.
    element* child = e.first_element();
    while (child && (child->tag != tag || (!class_name.is_empty() && !child->has_class(class_name))))
        child = child->next_element();
    return child;
}

element& grouped_field::add_part(view& v, element& e, int tag, const char16_t* class_name) const {
    const tool::handle<element> part = new element(tag);
    if (class_name) part->set_attribute(attr::class_, class_name);
    // Marked before it is appended, so the part is known as synthetic from the moment it is in the
    // tree.
    part->set_stored_state(element_state::synthetic, true);
    e.append_child(part, &v);
    return *part;
}

// Runs at attachment and again when the language changes, so it takes up a caption that is already
// there. The order matters: the mask needs what read_language() found, make_groups() needs
// caption_, and show() writes into the groups that the mask has made.
void grouped_field::build(view& v, element& e) {
    read_language(e);
    caption_ = find_child(e, tag::caption);
    if (!caption_) caption_ = &add_part(v, e, tag::caption);
    make_buttons(v, e);
    make_groups(v, e);
    show(v, e);
}

void grouped_field::make_groups(view& v, element& e) {
    caption_->used_style(v);  // brings its behavior
    method_call mask = call_by_name(u"mask", make_mask(e));
    caption_->call_behavior_method(v, mask);
}

// Looked up at each call, because the caption can lose its behavior. Null then, and also before
// there is a caption; callers have to check.
masked_edit_ctl* grouped_field::groups() const {
    return caption_ ? dynamic_cast<masked_edit_ctl*>(caption_->find_behavior("masked-edit")) : nullptr;
}

bool grouped_field::attached(view& v, element& e) {
    clock_ = control_clock(e);
    build(v, e);
    // Comes after build(), since the value is written into groups that must exist by then.
    if (e.has_attribute(attr::value)) set_value(v, e, e.get_attribute(attr::value));
    return true;
}

void grouped_field::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute == attr::value) set_value(v, e, e.get_attribute(attribute));
}

void grouped_field::on_language_changed(view& v, element& e) {
    build(v, e);
    v.request_full_relayout(e);
}

tool::value grouped_field::get_groups(view& v) const {
    tool::value groups;
    if (caption_) caption_->get_value(&v, groups);
    return groups;
}

void grouped_field::set_groups(view& v, const tool::value& groups) {
    // Groups written by code start afresh: if the user then leaves the same wrong text as before,
    // it is told again.
    told_text_ = {};
    // A caption that a script has taken out of the field loses its behavior while that writes into it.
    const tool::handle<element> caption = caption_;
    // The handle holds the behavior until set_value() returns. Without a behavior nothing is
    // written.
    if (const tool::handle<masked_edit_ctl> typed = this->groups()) typed->set_value(v, *caption, groups);
}

// Restyles when the field turns from empty to filled or back, not at each key. was_empty_ starts
// as true, so the first text counts as such a turn.
void grouped_field::follow_groups(view& v, element& e, bool is_invalid) {
    const bool is_empty = e.is_empty();
    if (std::exchange(was_empty_, is_empty) != is_empty) restyle_scope::content_changed(v, e);
    if (is_invalid != e.has_state(element_state::invalid))
        is_invalid ? e.set_state(&v, element_state::invalid) : e.clear_state(&v, element_state::invalid);
}

// Describes one number group for the mask. make_group(u"time-minute", 0, 59, true) gives an
// integer of width 2 from 0 to 59, with "leading-zero" set; without zeros that key is left out.
tool::value grouped_field::make_group(const char16_t* class_name, int least, int most, bool has_zeros) {
    tool::value group;
    group.set_item(u"type", u"integer");
    group.set_item(u"class", class_name);
    group.set_item(u"width", 2);
    group.set_item(u"min", least);
    group.set_item(u"max", most);
    if (has_zeros) group.set_item(u"leading-zero", true);
    return group;
}

// ---- What stands in it, as people read it

tool::ustring grouped_field::read_caption(const std::function<tool::ustring(ctl&)>& ask) const {
    tool::ustring text;
    // The lambda stores the answer and returns whether it has text, so the first behavior with
    // something to say ends the search.
    if (caption_) any_behavior(caption_->behaviors(), [&](ctl& c) { return text = ask(c), !text.is_empty(); });
    return text;
}

bool grouped_field::get_value_text(view& v, element&, tool::ustring& out) {
    out = read_caption([&](ctl& c) {
        tool::ustring text;
        // The comma drops the bool of the call: what counts for read_caption() is whether text
        // came back.
        return c.get_value_text(v, *caption_, text), text;
    });
    return true;
}

bool grouped_field::a11y_focus_item(view&, element&, tool::handle<element>& item) {
    if (caption_) item = caption_->select_first(u"span:current");
    return bool(item);
}

tool::ustring grouped_field::text_before_caret(view& v, element&, int most) {
    return read_caption([&](ctl& c) { return c.text_before_caret(v, *caption_, most); });
}
tool::ustring grouped_field::text_after_caret(view& v, element&, int most) {
    return read_caption([&](ctl& c) { return c.text_after_caret(v, *caption_, most); });
}
tool::ustring grouped_field::selected_text(view& v, element&) {
    return read_caption([&](ctl& c) { return c.selected_text(v, *caption_); });
}

// ---- What the caption gets of the field's events

template <class Event>
bool grouped_field::offer(view& v, bool (event_handler::*handle)(view&, element&, Event&), Event& e) const {
    // The handle keeps the caption alive while its behaviors handle the event, even if it is taken
    // out of the field meanwhile. They get the caption as their element, not the field.
    const tool::handle<element> caption = caption_;
    return caption && any_behavior(caption->behaviors(), [&](ctl& c) { return (c.*handle)(v, *caption, e); });
}

void grouped_field::select_group(view& v, tool::wchars class_name) {
    const element* group = caption_ ? caption_->first_element() : nullptr;
    // Compares the start of the whole class attribute, so the group's name has to come first in
    // it. An empty name fits the first child, which press_in_caption() relies on.
    while (group && !group->get_attribute(attr::class_).to_slice().starts_with(class_name))
        group = group->next_element();
    if (!group) return;
    method_call select = call_by_name(u"selectGroup", group->get_element_index());
    caption_->call_behavior_method(v, select);
}

// Buttons and wheel step a group by the same path as an arrow key. A group has to be current for
// that, so the first one is chosen if none is. This goes around change_by(), so before_ stays as
// it is.
void grouped_field::press_in_caption(view& v, int key_code) {
    if (!caption_) return;
    if (!caption_->select_first(u"span:current")) select_group(v, {});
    event_key press(caption_, event_key::down, key_code, 0);
    offer(v, &event_handler::handle_key, press);
}

// Nobody hears of a year that is being typed, or of a minute. What stands there when somebody asks is the value.
void grouped_field::follow_caption(view& v, element& e) {
    // Handling the event may have taken the field out of this view; then there is nothing left to
    // read or tell.
    if (e.view() != &v) return;
    read(v, e);
    const masked_edit_ctl* typed = groups();
    // The value is read at each change, but has_news() isn't asked during typing. Asking uses the
    // news up, and the page would miss the change.
    if (!typed || !typed->is_being_typed()) tell_news(v, e, by_keyboard);
}

void grouped_field::tell_news(view& v, element& e, int reason) {
    if (!has_news()) return;
    event_behavior changed(&e, &e, behavior_code::change, reason);
    v.send_event(changed);
}

// 31.02., or half a date, is in the record all the same: whoever saves at "change" would lose it.
void grouped_field::tell_what_is_no_value(view& v, element& e) {
    tool::ustring text;
    if (!has_left && !e.is_empty() && e.has_state(element_state::invalid)) get_value_text(v, e, text);
    // told_text_ is replaced even if nothing is sent. The same wrong text is thus told once,
    // however often the focus leaves, but again after the field was valid or empty in between.
    if (std::exchange(told_text_, text) == text || text.is_empty()) return;
    event_behavior changed(&e, &e, behavior_code::change, by_keyboard);
    v.send_event(changed);
}

// Whole values that go at once come back by "undo".
template <class Step>
bool grouped_field::change_by(view& v, element& e, Step&& step) {
    // Copied before step() alters the groups. It is kept for undo if the step emptied a field that
    // had text: clearing 14:30 stores those groups, while typing another digit leaves before_
    // alone.
    const tool::value before = get_groups(v);
    const bool had_text = !e.is_empty(), is_handled = step();
    if (is_handled) follow_caption(v, e);
    if (is_handled && had_text && e.is_empty()) before_ = before;
    return is_handled;
}

bool grouped_field::handle_key(view& v, element& e, event_key& k) {
    if (k.is_sinking() || k.is_handled() || k.is_default_prevented()) return false;
    // Whoever writes by speaking says all of it at once.
    const composed_word word = v.keyboard().word();
    const bool is_written = word == composed_word::is_done || word == composed_word::is_left;
    // Finished words skip the groups and go through take_from_outside(). The event counts as
    // handled even if the text is refused with a beep.
    if (k.code_word == event_key::composition_update && is_written)
        return take_from_outside(v, e, k.composition_text), true;
    return change_by(v, e, [&] { return offer(v, &event_handler::handle_key, k); });
}

// The whole of a value, in whatever order, or nothing for this field.
void grouped_field::take_from_outside(view& v, element& e, tool::wchars text) {
    // Read first, because take_text() overwrites the groups. before_ changes on success alone, so
    // a refused text doesn't cost the user an earlier undo.
    const tool::value before = get_groups(v);
    if (accepts_text_input(v, e) && take_text(v, e, text))
        before_ = before;
    else
        platform::system().beep();
}

void grouped_field::paste(view& v, element& e) {
    tool::ustring text;
    clipboard::get_text(text);
    take_from_outside(v, e, text);
}

void grouped_field::undo(view& v, element& e) {
    // The exchange empties before_, so a second undo finds nothing and the command is disabled.
    set_groups(v, std::exchange(before_, {}));
    follow_caption(v, e);
}

bool grouped_field::handle_command(view& v, element& e, event_command& c) {
    // The mouse opens a menu for the group below it, and people mean the field.
    if (c.is_sinking() && caption_ && c.target && c.target != &e && is_inside_in_view(*c.target, *caption_)) {
        // Asks the same question again with the field as target, which can't enter this branch a
        // second time. The data goes in and comes back, since a query leaves its answer there.
        event_command meant(&e, c.source(), c.code());
        meant.command = c.command, meant.data = c.data;
        const bool is_handled = handle_command(v, e, meant);
        return c.data = meant.data, is_handled;
    }
    if (c.target != &e || c.is_sinking() || c.is_handled()) return false;
    const bool executes = c.code() == event_command::execute;
    // Just the execution is taken over. A query whether pasting is possible goes on to the
    // caption.
    if (c.command == u"edit:paste" && executes) return paste(v, e), true;
    if (c.command == u"edit:undo" || c.command == u"edit:redo") {
        // Redo is never possible. Neither command is passed on to the caption, whose own steps
        // know nothing of values that were replaced whole.
        const bool can = c.command == u"edit:undo" && before_.is_defined() && accepts_text_input(v, e);
        if (!executes) return c.data = can ? 0 : command_state::disabled, true;
        if (can) undo(v, e);
        return can;
    }
    return change_by(v, e, [&] { return offer(v, &event_handler::handle_command, c); });
}

void grouped_field::finish_typing(view& v, element& e) {
    masked_edit_ctl* typed = groups();
    if (!typed) return;
    // Finishing comes first, as it may still change the groups; what is invalid after that is
    // reported.
    typed->finish_typing(v, *tool::handle<element>(caption_));
    tell_what_is_no_value(v, e);
}

// Who leaves has finished: the page hears of the value first.
bool grouped_field::handle_focus(view& v, element& e, event_focus& f) {
    if (f.target != &e) return false;
    if (f.is_sinking()) {
        // "out" is handled while sinking, before the caption is offered "lost" below.
        if (f.code() == focus_code::out) finish_typing(v, e);
    } else if (f.code() == focus_code::got || f.code() == focus_code::lost) {
        offer(v, &event_handler::handle_focus, f);
    }
    return false;
}

bool grouped_field::handle_mouse(view& v, element& e, event_mouse& m) {
    const bool turns = m.code_word == mouse_code::wheel && has_wheel(v, e) && !e.is_read_only();
    // A wheel delta below zero steps down, any other up.
    if (turns) press_in_caption(v, m.wheel_deltas().y < 0 ? key::down : key::up);
    return turns;
}

// The page hears of the field, not of its caption.
bool grouped_field::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (!caption_ || what.target != caption_) return false;
    // The reason packs two numbers: the group in the low 16 bits, the signed steps above them.
    // 0x00010002 is group 2, one step up; −65534 is group 2, one step down. The new groups go back
    // in the event's data.
    if (what.code() == control_code::group_stepping && !what.is_sinking())
        return step(e, what.reason() & 0xFFFF, what.reason() >> 16, what.data);
    const bool is_left = what.code() == behavior_code::state_change;  // a group, perhaps by the mouse
    if (!what.is_sinking() || (what.code() != behavior_code::change && !is_left)) return false;
    // The caption's own "change" ends here, and follow_caption() sends one from the field if there
    // is news. A state change is followed too, but travels on.
    if (!is_left) what.bubbles_override = 0;
    follow_caption(v, e);
    return !is_left;
}

}  // namespace html::behavior
