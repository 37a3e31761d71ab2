/*
 * Works out which radio buttons share one choice. The constructor climbs from a button to the
 * element that bounds its group; `members` and `find_checked` then search below that element
 * through `find`, while `has` builds a second group and compares the two.
 */
#include "dom/radio_group.h"

#include "dom/edited_text.h"
#include "dom/element_walker.h"

namespace html {

static bool bounds_group(const element& e) {
    return e.tag == tag::form || e.tag == tag::fieldset || e.tag == tag::body || is_editor(e) || e.is_document() ||
           e.stored_state().has(element_state::popup);
}

// What nobody has seen yet has no behavior, and its markup tells.
static bool is_radio_button(const element& e) {
    return e.find_behavior("radio") ||
           (e.tag == tag::input && e.get_attribute(attr::type).to_slice().equals_ignore_case(u"radio"));
}

// Without a name the loop never runs, so the group stays within the parent. A named button climbs
// to the nearest boundary, or to the root if there is none.
radio_group::radio_group(const element& button)
    : around(button.parent() ? button.parent() : const_cast<element*>(&button)),
      name(button.get_attribute(attr::name)),
      tag_(button.tag) {
    while (!name.is_empty() && !bounds_group(*around) && around->parent()) around = around->parent();
}

// `is_wanted` comes last, so it is asked about buttons of this group only.
element* radio_group::find(const std::function<bool(element&)>& is_wanted) const {
    element_walker walk(*around);
    while (element* e = walk.next()) {
        const bool is_alike = name.is_empty() ? e->tag == tag_ : e->get_attribute(attr::name) == name;
        if (is_alike && is_radio_button(*e) && is_wanted(*e)) return e;
        // Buttons in an edited text are among themselves, and so are those in a form.
        if (is_editor(*e) || e->tag == tag::form) walk.skip_content();
    }
    return nullptr;
}

tool::array<tool::handle<element>> radio_group::members() const {
    tool::array<tool::handle<element>> all;
    // Answering false each time keeps the walk going to its end.
    find([&](element& e) { return all.push(&e), false; });
    return all;
}

element* radio_group::find_checked() const {
    return find([](element& e) { return e.has_state(element_state::checked); });
}

bool radio_group::has(const element& button) const {
    const radio_group other(button);
    return other.around == around && other.name == name;
}

}  // namespace html
