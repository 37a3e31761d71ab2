// What follows when an attribute changes: states, caches, and who is told.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "style/ancestor_names.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html {

namespace {

void set_link_state(element& e) {
    // An href that is there but empty makes no link.
    e.set_stored_state(element_state::link, !e.get_attribute(attr::href).is_empty());
}

// Compared as written, case included. Empty text is none of the three words, so a bare "disabled"
// counts as true.
bool is_true(tool::wchars value) { return value != u"false" && value != u"no" && value != u"off"; }

// The behaviors that the style gives may depend on the type; the value survives them.
void change_type(element& e, view& v) {
    // Taken before the restyle, which may replace the behavior that holds the value; set_value()
    // then hands it to whichever is there.
    tool::value kept;
    if (!e.get_value(&v, kept)) return;
    e.restyle_now(v);
    e.set_value(&v, kept);
}

void tell_behaviors(element& e, view& v, void (ctl::*notice)(view&, element&)) {
    any_behavior(e.behaviors(), [&](ctl& c) { return (c.*notice)(v, e), false; });
    // Goes through a copy of the list, whose handles keep the children alive, because a notified
    // behavior may add or remove some.
    for (const tool::handle<node>& child : tool::array<tool::handle<node>>(e.children())) {
        if (element* below = child->as_element()) tell_behaviors(*below, v, notice);
    }
}

// Without the attribute, an element is written as the one above it.
void forget_writing(element& e) {
    e.set_stored_state(element_state::ltr | element_state::rtl, false);
    for (const tool::handle<node>& child : e.children()) {
        element* below = child->as_element();
        // Stops at an element with its own dir, whose writing direction also holds for what lies
        // below it.
        if (below && !below->has_attribute(attr::dir)) forget_writing(*below);
    }
}

// These hold for everything below.
void follow_inherited(element& e, int id, view* v) {
    // Styles are reset before the behaviors hear of it, so that they don't go by the old ones.
    // Without a view only the notice is left, and that looks for a view once more.
    switch (id) {
    case attr::lang:
    case attr::dir:
        if (v) {
            e.reset_subtree_style(v);
            e.drop_layout(v);
        }
        e.on_language_changed(v);
        break;
    case attr::theme:
        if (v) e.reset_subtree_style(v);
        e.on_theme_changed(v);
        break;
    }
}

}  // namespace

void element::on_attribute_set(int id, tool::wchars value) {
    html::view* v = view();
    switch (id) {
    case attr::href: set_link_state(*this); break;
    case attr::type:
        if (v) change_type(*this, *v);
        break;
    case attr::disabled: set_stored_state(element_state::disabled, is_true(value)); break;
    case attr::readonly: set_stored_state(element_state::read_only, is_true(value)); break;
    // Of the ids that get here, lang, dir and theme have an effect.
    default: follow_inherited(*this, id, v);
    }
}

void element::on_attribute_removed(int id) {
    switch (id) {
    case attr::href: set_stored_state(element_state::link, false); break;
    case attr::disabled: set_stored_state(element_state::disabled, false); break;
    case attr::readonly: set_stored_state(element_state::read_only, false); break;
    // The states are cleared first; then removal takes the same way as a new value, since the
    // direction now comes from above.
    case attr::dir: forget_writing(*this); [[fallthrough]];
    default: follow_inherited(*this, id, view());
    }
}

void element::on_language_changed(html::view* v) {
    if (v || (v = view())) tell_behaviors(*this, *v, &ctl::on_language_changed);
}

void element::on_theme_changed(html::view* v) {
    if (v || (v = view())) tell_behaviors(*this, *v, &ctl::on_theme_changed);
}

// Behaviors have to set ctl::attribute_change in their subscription to hear of this.
void element::notify_attribute_change(html::view* v, int id) {
    if (!v) return;
    any_behavior(behaviors(), [&](ctl& c) {
        if (c.subscription & ctl::attribute_change) c.on_attribute_change(*v, *this, id);
        return false;
    });
}

void element::init_state_from_attributes() {
    // Works once per element: a second run would put checked, disabled and the like back to what
    // the attributes say.
    if (has_flag(state_kept)) return;
    set_flag(state_kept, true);
    if (tag == tag::option) {
        // An option with options inside starts collapsed, even without attributes, hence this
        // stands before the check for an empty list.
        bool is_leaf = !has_child_with_tag(tag::option) && !has_attribute(attr::expanded) && !has_attribute(attr::collapsed);
        if (is_leaf)
            state_.set(element_state::expanded | element_state::collapsed, false);
        else if (!state_.has(element_state::expanded))
            state_.set(element_state::collapsed, true);
    }
    if (attributes_.is_empty()) return;
    state_.set(element_state::disabled, attributes_.get_bool(attr::disabled));
    state_.set(element_state::read_only, attributes_.get_bool(attr::readonly));
    state_.set(element_state::checked, attributes_.get_bool(attr::checked));
    state_.set(element_state::mixed, false);
    if (has_attribute(attr::expanded))
        state_.set_bits(attributes_.get_bool(attr::expanded) ? element_state::expanded : element_state::collapsed);
    if (tag::get_kind(tag) != tag::kind::none) set_link_state(*this);
}

}  // namespace html
