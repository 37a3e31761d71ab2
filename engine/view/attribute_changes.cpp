// What follows when an attribute changes: states, caches, and who is told.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/given_values.h"
#include "dom/page_changes.h"
#include "foundation/flag_text.h"
#include "style/ancestor_names.h"
#include "view/accessibility/notices.h"
#include "view/accessibility/roles.h"
#include "view/events/behavior.h"

namespace html {

namespace {

void set_link_state(element& e) { e.set_stored_state(element_state::link, !e.get_attribute(attr::href).is_empty()); }

enum class value_kind { text, check, file };
value_kind value_kind_of(const element& e) {
    using kind = accessibility::control_kind;
    if (e.role() == kind::file) return value_kind::file;
    return e.role() == kind::check_box || e.role() == kind::radio_button ? value_kind::check : value_kind::text;
}

// The behaviors that the style gives may depend on the type; the value of a control survives them. Whether a box is
// checked is no text, though, and where a file of the user lies becomes none: a stranger's page would read it.
void change_type(element& e, view& v) {
    const value_kind before = value_kind_of(e);
    tool::value kept;
    if (!e.get_value(&v, kept, true)) return;
    if (e.tag == tag::input) e.clear(&v);  // all that is in it belongs to the old control
    e.restyle_now(v);
    if (value_kind_of(e) == before) e.set_value(&v, kept, true);
}

// As scripts change a state: with what has to be restyled, and told.
void follow(element& e, view* v, uint64_t state, bool on) { on ? e.set_state(v, state) : e.clear_state(v, state); }

void tell_behaviors(element& e, view& v, void (ctl::*notice)(view&, element&)) {
    any_behavior(e.behaviors(), [&](ctl& c) { return (c.*notice)(v, e), false; });
    for (const tool::handle<node>& child : tool::array<tool::handle<node>>(e.children())) {
        if (element* below = child->as_element()) tell_behaviors(*below, v, notice);
    }
}

// Without the attribute, an element is written as the one above it.
void forget_writing(element& e) {
    e.set_stored_state(element_state::ltr | element_state::rtl, false);
    for (const tool::handle<node>& child : e.children()) {
        element* below = child->as_element();
        if (below && !below->has_attribute(attr::dir)) forget_writing(*below);
    }
}

// Text is shaped by its language.
void shape_again(element& e, view& v) {
    for (const tool::handle<node>& child : e.children()) {
        element* below = child->as_element();
        if (below && below->has_layout()) shape_again(*below, v);
    }
    e.drop_layout(&v);
}

void change_language(element& e, view* v) {
    e.reset_subtree_style();  // nobody who hears of it may rely on the old one
    if (v && e.has_layout()) {
        shape_again(e, *v);
        request_full_relayout(*v, e);
    }
    e.on_language_changed(v);
}

// Without the attribute, a node of a tree is closed, and others are neither open nor closed.
void forget_expansion(element& e, view* v) {
    if (e.has_child_with_tag(tag::option)) return follow(e, v, element_state::collapsed, true);
    follow(e, v, element_state::expanded | element_state::collapsed, false);
}

}  // namespace

void element::on_attribute_set(int id, tool::wchars value, html::view* v) {
    switch (id) {
        case attr::href: return set_link_state(*this);
        case attr::type: return v && behaviors() ? change_type(*this, *v) : void();
        case attr::disabled: return follow(*this, v, element_state::disabled, tool::says_yes(value));
        case attr::readonly: return follow(*this, v, element_state::read_only, tool::says_yes(value));
        case attr::checked: return follow(*this, v, element_state::checked, tool::says_yes(value));
        case attr::selected: return tag == tag::option ? follow(*this, v, element_state::checked, true) : void();
        case attr::expanded:
            return follow(*this, v, tool::says_yes(value) ? element_state::expanded : element_state::collapsed, true);
        case attr::lang:
        case attr::dir: return change_language(*this, v);
        case attr::theme: return on_theme_changed(v);
    }
}

void element::on_attribute_removed(int id, html::view* v) {
    switch (id) {
        case attr::href: return set_stored_state(element_state::link, false);
        case attr::disabled: return follow(*this, v, element_state::disabled, false);
        case attr::readonly: return follow(*this, v, element_state::read_only, false);
        case attr::checked: return follow(*this, v, element_state::checked, false);
        case attr::selected: return tag == tag::option ? follow(*this, v, element_state::checked, false) : void();
        case attr::expanded: return forget_expansion(*this, v);
        case attr::styleset:
            if (extras_) extras_->style_set = nullptr;
            return;
        case attr::dir: forget_writing(*this); [[fallthrough]];
        case attr::lang: return change_language(*this, v);
        case attr::theme: return on_theme_changed(v);
    }
}

void element::on_language_changed(html::view* v) {
    if (v || (v = view())) tell_behaviors(*this, *v, &ctl::on_language_changed);
}

void element::on_theme_changed(html::view* v) {
    if (v || (v = view())) tell_behaviors(*this, *v, &ctl::on_theme_changed);
}

void element::notify_attribute_change(html::view* v, int id) {
    if (!v) return;
    if (accessibility::listener::current) accessibility::tell_of_attribute(*v, *this, id);
    if (id == attr::value && behaviors() && has_given_value(*v, *this, get_attribute(id))) return;
    any_behavior(behaviors(), [&](ctl& c) {
        if (c.subscription & ctl::attribute_change) c.on_attribute_change(*v, *this, id);
        return false;
    });
}

}  // namespace html
