#include "controls/lists/drop_down.h"

#include "controls/basic/buttons.h"
#include "controls/lists/options.h"
#include "controls/shared/control_codes.h"
#include "controls/shared/keys.h"
#include "dom/given_values.h"
#include "graphics/font.h"
#include "layout/used_sizes.h"
#include "style/restyle_scope.h"
#include "view/events/event_way.h"
#include "view/events/script_members.h"
#include "view/in_page.h"
#include "view/input/key_codes.h"
#include "view/input/mouse_buttons.h"
#include "view/popups/popups.h"
#include "view/scrolling/scroll_commands.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// The press that has closed the list doesn't open it again.
constexpr int until_next_opening_ms = 402;

void show_state(view& v, element& e, bool is_open) {
    e.set_stored_state(element_state::expanded, is_open);
    e.set_stored_state(element_state::collapsed, !is_open);
    restyle_scope::states_changed(v, e, element_state::expanded | element_state::collapsed);
}

bool is_in(const element* e, const tool::handle<element>& part) {
    return e && part && (e == part.get() || part->contains(e));
}

}  // namespace

bool dd_select_ctl::query_interface(std::string_view name, void** out) {
    if (name != script_answers::interface_name) return ctl::query_interface(name, out);
    if (out) *out = static_cast<script_answers*>(this);
    return true;
}

bool dd_select_ctl::attached(view& v, element& e) {
    has_to_tell_ = false;
    make_parts(v, e);
    take_choice(v, e);
    // The style that has brought this behavior took it for full.
    if (!known_option_.get()) {
        v.post([&v, where = tool::weak_handle<element>(&e)] {
            if (const tool::handle<element> shown = where.lock())
                restyle_scope::states_changed(v, *shown, element_state::empty);
        });
    }
    return true;
}

void dd_select_ctl::on_attribute_change(view& v, element& e, int attribute) {
    const tool::handle<element> popup = popup_list_.lock();
    select_ctl* choices = attribute == attr::value ? list() : nullptr;
    if (!choices || has_typed(v, e.get_attribute(attr::value))) return;
    choices->follow_markup(v, *popup);
    take_choice(v, e);
    if (is_typed_in() && !known_option_.get()) caption_->set_value(&v, e.get_attribute(attr::value));
}

// Another behavior finds the options where they were.
void dd_select_ctl::detached(view* v, element& e) {
    if (v) {
        v->post([v, where = tool::weak_handle<element>(&e)] {
            if (const tool::handle<element> left = where.lock(); left && left->view() == v) take_apart(*v, *left);
        });
    }
    caption_ = button_ = nullptr;
    popup_list_.reset();
    known_option_.reset();
}

select_ctl* dd_select_ctl::list() const {
    const element* popup = popup_list_.get();
    for (ctl* c = popup ? popup->behaviors() : nullptr; c; c = c->next.get()) {
        if (auto* found = dynamic_cast<select_ctl*>(c)) return found;
    }
    return nullptr;
}

// ---- The value

bool dd_select_ctl::get_value(view& v, element& e, tool::value& value) {
    const tool::handle<element> option = chosen_option(v, e), popup = popup_list_.lock();
    if (is_typed_in()) return caption_->get_value(&v, value);
    if (option) return value = option_value(*option, e.get_attribute(attr::as)), true;
    return popup && popup->get_value(&v, value);
}

// What people type there needs no option.
bool dd_select_ctl::has_typed(view& v, const tool::value& value) const {
    return is_typed_in() && has_given_value(v, *caption_, value);
}

bool dd_select_ctl::set_value(view& v, element& e, const tool::value& value) {
    const tool::handle<element> popup = popup_list_.lock();
    if (!popup || has_typed(v, value)) return true;
    popup->set_value(&v, value);
    take_choice(v, e);
    if (is_typed_in() && !known_option_.get()) caption_->set_value(&v, value);
    return true;
}

bool dd_select_ctl::on_state_changing(view& v, element& e, element&, uint64_t bits) {
    if (!(bits & element_state::checked)) return false;
    take_choice(v, e);
    return true;
}

bool is_selected(const element& option) {
    if (option.stored_state().has(element_state::checked)) return true;
    auto shows_it = [&](ctl& c) {
        const auto* drop_down = dynamic_cast<const dd_select_ctl*>(&c);
        return drop_down && drop_down->shown_option() == &option;
    };
    const element* at = option.parent();
    while (at && !any_behavior(at->behaviors(), shows_it)) at = at->parent();
    return at;
}

bool dd_select_ctl::is_empty(element&, bool& is_so) {
    is_so = is_typed_in() ? caption_->is_empty() : !known_option_.get();
    return true;
}

bool dd_select_ctl::intrinsic_width(view& v, element& e, int& width) {
    if (!caption_ || caption_->parent() != &e) return false;  // the page has put something else in their place
    width = width_of_options(v);
    constexpr float room_to_type = 10;  // characters, also where there are no options yet
    if (is_typed_in())
        width = std::max(width, int(room_to_type * v.get_font(caption_->used_style(v)).get_zero_width()));
    for (const tool::handle<element>& part : e.layout().items) {
        if (part->is_out_of_flow(v) || part.get() == popup_list_.get()) continue;
        width +=
            part == caption_ ? layout::get_horizontal_outer_extras(v, *part) : layout::get_width_range(v, *part).most;
    }
    return true;
}

bool dd_select_ctl::a11y_children(view&, element&, tool::array<tool::handle<node>>& all) {
    if (element* popup = popup_list_.get()) all.push(popup);
    return true;
}

bool dd_select_ctl::a11y_focus_item(view& v, element& e, tool::handle<element>& item) {
    if (!is_open()) item = chosen_option(v, e);
    return bool(item);
}

// ---- The list opens and closes

bool dd_select_ctl::is_open() const {
    const element* popup = popup_list_.get();
    return popup && popup->stored_state().has(element_state::popup);
}

void dd_select_ctl::open_list(view& v, element& e, bool takes_focus) {
    const tool::handle<element> popup = popup_list_.lock();
    const in_page field(v, &e);
    if (!popup) return;
    if (is_open()) return close_list(v, e);
    if (takes_focus) {  // first itself, so that nobody hears of the list, and the focus comes back from there
        v.set_focus(is_typed_in() ? caption_.get() : &e, focus_cause::code);
        if (!field || is_open()) return;
    }
    choice_begins(v, e);
    if (const select_ctl* choices = list()) missing_before_ = choices->missing();
    closed_at_.reset();
    if (!v.popups().show(*popup, &e, {window_kind::popup, popup_placement::below_or_above, {}})) return;
    show_state(v, e, true);
    if (takes_focus) v.set_focus(popup.get(), focus_cause::code);
}

void dd_select_ctl::close_list(view& v, element& e) {
    const tool::handle<element> popup = popup_list_.lock(), back = is_typed_in() ? caption_ : tool::handle<element>(&e);
    if (!is_open()) return;
    v.popups().close(*popup);
    closed_at_.reset();  // no press has closed it that would open it again
    v.set_focus(back.get(), focus_cause::code, true);
}

// However it closes.
void dd_select_ctl::list_has_closed(view& v, element& e) {
    closed_at_ = v.frame_time();
    show_state(v, e, false);
    choice_ends(v, e);
}

// ---- What is chosen

// As it was when the page last heard of it, and the list was opened.
void dd_select_ctl::restore_option(view& v, element& e) {
    const tool::handle<element> popup = popup_list_.lock();
    select_ctl* choices = list();
    if (!choices || is_multi()) return;
    if (element* known = known_option_.get())
        choices->set_current_option(v, *popup, known);
    else if (missing_before_)
        popup->set_value(&v, tool::value(*missing_before_));
    else
        choices->follow_markup(v, *popup);
    know_choice(v, e);
}

void dd_select_ctl::take_choice(view& v, element& e) {
    if (is_typed_in()) update_caption(v, e);
    know_choice(v, e);
}

void dd_select_ctl::know_choice(view& v, element& e) {
    if (!is_typed_in()) update_caption(v, e);
    known_option_ = chosen_option(v, e);
    restyle_scope::states_changed(v, e, element_state::empty);
}

// With what the field shows. Scripts may have changed the list itself since.
void dd_select_ctl::choice_begins(view& v, element& e) {
    if (!has_to_tell_ && chosen_option(v, e) != known_option_.get()) know_choice(v, e);
    const tool::handle<element> popup = popup_list_.lock(), shown = known_option_.lock();
    if (select_ctl* choices = shown && !is_multi() ? list() : nullptr)
        choices->set_current_option(v, *popup, shown.get());
}

// Says for the list what that has said too early, while it was open, or can't say: a closed one that stands elsewhere
// isn't heard here. Behind all that is still on its way.
void dd_select_ctl::choice_ends(view& v, element& e) {
    if (is_multi()) return;
    has_to_tell_ = true;
    v.post_event(event_behavior(&e, &e, control_code::chosen_in_popup, last_reason_), true);
}

// Whatever the user does ends here, and only here the page hears of it. Each letter in the caption is a change, and
// each check mark; one choice is, once the list is closed, if the page knows another one.
void dd_select_ctl::tell_choice(view& v, element& e, const element* source, int reason) {
    const tool::handle<element> popup = popup_list_.lock();
    const bool is_typed = is_typed_in() && source == caption_;
    if (is_typed && popup) {
        tool::value text;
        caption_->get_value(&v, text);
        popup->set_value(&v, text);
    }
    const tool::handle<element> now = chosen_option(v, e);
    if (!is_typed && !is_multi() && (is_open() || now == known_option_.lock())) return;
    is_typed ? know_choice(v, e) : take_choice(v, e);
    v.post_event(event_behavior(is_typed ? caption_ : now ? now : popup, &e, behavior_code::change, reason), true);
}

bool dd_select_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    const bool is_for_list = popup_list_.get() && what.target == popup_list_.get();
    if (what.is_sinking()) {
        if (what.code() != behavior_code::change || !is_typed_in() || what.target != caption_) return false;
        return tell_choice(v, e, caption_.get(), what.reason()), true;
    }
    switch (what.code()) {
        case behavior_code::press:
            if (what.is_handled() || !(is_in(what.target.get(), caption_) || is_in(what.target.get(), button_)))
                return false;
            v.post_event(event_behavior(&e, &e, control_code::open_request), true);
            return true;
        case control_code::open_request:
            if (what.target != &e || is_open()) return false;
            if (closed_at_ && v.frame_time() - *closed_at_ <= until_next_opening_ms) return false;
            open_list(v, e, true);
            return true;
        case behavior_code::access_key:
            if (what.is_handled() || what.target != &e) return false;
            open_list(v, e, true);
            return true;
        case behavior_code::popup_ready:
            if (const tool::handle<element> now = is_for_list ? chosen_option(v, e) : nullptr)
                show_in_container(v, *what.target, *now);
            return false;
        case behavior_code::popup_dismissing:
            if (is_for_list) list_has_closed(v, e);
            return false;
        case behavior_code::popup_dismissed:  // of one that has left the page
            if (is_for_list && e.has_state(element_state::expanded)) list_has_closed(v, e);
            return false;
        case control_code::selection_changing: return is_for_list || is_in(what.target.get(), popup_list_.lock());
        case control_code::chosen_in_popup:
            if (!is_for_list && what.target != &e) return false;
            if (is_for_list) {
                last_reason_ = what.reason();
                has_to_tell_ |= is_open() && !is_multi();
                if (last_reason_ == by_code && !is_multi()) close_list(v, e);
                if (!is_typed_in()) update_caption(v, e);  // what is typed stays until the list is closed
                v.post_event(event_behavior(what.source(), &e, behavior_code::current_state_change), true);
            } else {
                has_to_tell_ = false;
            }
            tell_choice(v, e, what.source(), what.reason());
            return true;
        case behavior_code::content_change: {
            if (!is_in(what.target.get(), caption_)) measure_again(v, e);
            make_parts(v, e);
            const tool::handle<element> known = known_option_.lock();
            if (is_typed_in() && !chosen_option(v, e)) return false;  // suggestions come and go, the text stays
            if (known ? is_open() || has_to_tell_ || chosen_option(v, e) == known
                      : !known_option_.is_assigned() && (has_to_tell_ || !chosen_option(v, e))) {
                if (!is_typed_in() && said_ != what_is_chosen_says(v, e)) update_caption(v, e);
                return false;
            }
            take_choice(v, e);
            v.request_relayout(e);
            return false;
        }
        default: return false;
    }
}

// The list itself has taken it by now.
bool dd_select_ctl::handle_command(view& v, element& e, event_command& c) {
    if (c.is_sinking() || !c.is_handled() || c.code() != event_command::execute || c.command != u"set-current")
        return false;
    take_choice(v, e);
    return true;
}

// ---- What the user does

bool dd_select_ctl::handle_mouse(view& v, element& e, event_mouse& m) {
    const tool::handle<element> popup = popup_list_.lock();
    if (!(m.buttons & main_button) || !popup) return false;
    switch (m.code_word) {
        case mouse_code::down:
            // Beside its parts.
            if (m.target != &e) return false;
            v.post_event(event_behavior(&e, &e, control_code::open_request), true);
            return false;
        case int(mouse_code::up) | int(event::sinking):
            is_released_inside_ = is_open() && popup->stored_state().has(element_state::pressed);
            return false;
        case mouse_code::up: {
            if (!std::exchange(is_released_inside_, false) || !is_open()) return false;
            element* option = m.target.get();
            while (option && option != popup && !is_option(*option)) option = event_parent(*option);
            if (!option || option == popup) return false;
            if (!is_multi()) close_list(v, e);  // the next one may be chosen, too
            return true;
        }
        default: return false;
    }
}

// Who means a field with suggestions means its text.
bool dd_select_ctl::handle_focus(view&, element& e, event_focus& f) {
    if (f.is_sinking() || f.code() != focus_code::request || f.target != &e || !is_typed_in()) return false;
    f.target = caption_;
    return true;
}

bool dd_select_ctl::handle_key(view& v, element& e, event_key& k) {
    if (!popup_list_.get()) return false;
    if (k.is_sinking() && k.code() == event_key::down && k.key_code == key::tab) return close_list(v, e), false;
    if (k.code_word != event_key::down && k.code_word != event_key::character) return false;
    return press_key(v, e, k);
}

// While the list has the focus, it has taken its own keys by now.
bool dd_select_ctl::press_key(view& v, element& e, event_key& k) {
    const tool::handle<element> popup = popup_list_.lock();
    const bool is_down = k.code_word == event_key::down;
    if (is_open()) {
        if (is_down && !has_modifiers(k)) {
            if (k.key_code == key::escape) restore_option(v, e);
            if (k.key_code == key::escape || k.key_code == key::enter || k.key_code == key::keypad_enter)
                return close_list(v, e), true;
        }
        return !is_in(k.target.get(), popup) && popup->handle_event(v, k);
    }
    if (has_modifiers(k) && is_down) {
        if (k.key_code != key::down) return false;
        return open_list(v, e, true), true;
    }
    if (is_down && k.key_code == key::space && !is_typed_in()) return open_list(v, e, true), true;
    const bool navigates = k.key_code >= key::down && k.key_code <= key::end;
    if (is_down ? !navigates : is_typed_in()) return false;
    choice_begins(v, e);
    if (!popup->handle_event(v, k)) return false;
    last_reason_ = by_keyboard;
    choice_ends(v, e);
    return true;
}

// ---- Scripts

namespace {

constexpr script_member rows[] = {
    script_property<&dd_select_ctl::get_options>("options"),
    script_method<&dd_select_ctl::show_popup>("showPopup", 1),
    script_method<&dd_select_ctl::hide_popup>("hidePopup", 0),
};
constinit const script_members drop_down_members{"select", rows};

}  // namespace

const script_members* dd_select_ctl::members() const { return &drop_down_members; }

tool::value dd_select_ctl::show_popup(view& v, element& e, tool::slice<tool::value> a) {
    if (!is_open()) open_list(v, e, a.is_empty() || a[0].get_bool(true));
    return true;
}

tool::value dd_select_ctl::hide_popup(view& v, element&, tool::slice<tool::value>) {
    if (is_open()) v.popups().close(*popup_list_.lock());
    return true;
}

// "showPopup" by name: without an argument or with a true one it opens, otherwise it closes.
bool dd_select_ctl::on_method_call(view& v, element& e, method_call& call) {
    if (call.id != by_name || call.name != u"showPopup" || call.arguments.size() > 1) return false;
    call.result =
        call.arguments.is_empty() || call.arguments[0].get_bool() ? show_popup(v, e, {}) : hide_popup(v, e, {});
    return true;
}

bool dd_multi_select_ctl::get_value(view& v, element&, tool::value& value) {
    const tool::handle<element> popup = popup_list_.lock();
    return popup && popup->get_value(&v, value);
}

}  // namespace html::behavior
