/*
 * Works out which elements may look different after a change and takes away the style of those
 * alone, so that the rest of the page keeps its own. add_rules walks each rule from its subject
 * leftwards and files a reach under the ids, classes, attributes and states it tests: where the
 * subject may stand, seen from the element that changes, and which name it bears. The methods
 * called on a change merge the reaches filed for it and hand them to drop, which resets styles and
 * flags the parents above them. relevance_of reads the same tables to tell whether two attribute
 * bags could be styled differently.
 */
#include "style/restyle_scope.h"

#include "dom/field_states.h"
#include "dom/page_changes.h"
#include "dom/standstill.h"
#include "style/ancestor_names.h"
#include "style/presentational_attributes.h"
#include "style/rule_index.h"
#include "style/style_bag.h"

#include <bit>

namespace html {

namespace {

// One name is enough to find a subject, since an element must bear every name of the compound to
// match. The id goes first, then the first class word, then the tag: "li.a.b" gives the hash of
// class a, and "*" gives 0, for no name.
uint32_t subject_name(const style_def& subject) {
    if (!subject.id.is_empty()) return ancestor_names::hash_of_id(subject.id);
    for (const attribute_test& test : subject.attribute_tests) {
        if (test.attribute_id == attr::class_ && test.op == '~') return ancestor_names::hash_of_class(test.value);
    }
    return subject.tag > 0 ? ancestor_names::hash_of_tag(subject.tag) : 0;
}

// Names are compared by their hashes alone. Two that collide cost a needless restyle, but no
// element is missed.
bool has_one_of(const element& e, const restyle_scope::name_set& names) {
    return ancestor_names::is_named(e, [&](uint32_t name) { return names.find(name) != nullptr; });
}

}  // namespace

// The union may be wider than its parts: one sibling for .b merged with two for .c gives two
// siblings for either name. That is harmless, as a reach may say too much but must not say too
// little.
void restyle_scope::reach::merge(const reach& other) {
    self |= other.self, descendants |= other.descendants, below_siblings |= other.below_siblings;
    anything |= other.anything, above |= other.above;
    siblings = std::max(siblings, other.siblings);
    for (const auto& name : other.names) names.get_or_add_index(name.key);
}

// A subject without a name, as in ".a > *", could be any element, so the names no longer narrow
// the reach down.
void restyle_scope::reach::add_name_of(const style_def& subject) {
    if (uint32_t name = subject_name(subject))
        names.get_or_add_index(name);
    else
        anything = true;
}

void restyle_scope::add_rules(tool::slice<tool::handle<style_def>> rules) {
    for (const tool::handle<style_def>& rule : rules) {
        if (const uint32_t name = rule_index::neighbour_of(*rule)) neighbours_.get_or_add_index(name);
        reach here;
        here.self = true;
        // The first compound is the subject itself; each next one stands further left in the
        // selector. "here" is kept from step to step and says where the subject is, seen from the
        // compound at hand.
        for (const style_def* compound = rule.get(); compound; compound = compound->next.get()) {
            if (compound != rule.get()) {
                bool beside = compound->before != style_def::sibling::none;
                // Must come before "descendants" is overwritten, as it needs the value of the step
                // before. In ".a + .c .b", .c has .b among its descendants, so .a has it below a
                // sibling.
                here.below_siblings = beside && (here.descendants || here.below_siblings);
                here.descendants = !beside;
                bool all = compound->before == style_def::sibling::general || here.siblings == all_siblings;
                // Adjacent steps add up: in ".a + .b + .c", .b reaches one sibling and .a two. A
                // single "~" in the run makes it all siblings, and a step up the tree starts again
                // from 0.
                here.siblings = !beside ? 0 : all ? all_siblings : here.siblings + 1;
                here.self = false;
                here.add_name_of(*rule);
            }
            add_tests(*compound, here, *rule);
            // This compound has to follow another one, so a child that comes or goes before it can
            // change the match even if no attribute does.
            if (compound->next && compound->next->before != style_def::sibling::none) by_place_.merge(here);
        }
        const style_prop_list& declared = *rule->declarations;
        for (const auto* list : {&declared.declarations, &declared.important_declarations}) {
            for (const declaration& d : *list) add_attributes_read_by(d.value, {.self = true});
        }
        // Variables are inherited, so an attribute read in one may show in anything below the
        // element, whatever its name.
        for (const named_value_list::item& variable : declared.variables.items())
            add_attributes_read_by(variable.value, {.self = true, .descendants = true, .anything = true});
    }
    // Who follows whom is a matter of their own places.
    by_place_.siblings = 0, by_place_.below_siblings = false;
}

void restyle_scope::add_attribute(int id, bool reads_value, const reach& readers) {
    by_attribute_[id].merge(readers);
    // The reach is kept for any id, but the two bit sets have room for the built-in ones only.
    if (id < 0 || id >= attr::built_in_count) return;
    tested_attributes_.set(size_t(id));
    if (reads_value) read_attributes_.set(size_t(id));
}

void restyle_scope::add_tests(const style_def& compound, const reach& here, const style_def& rule) {
    if (!compound.id.is_empty()) by_name_[ancestor_names::hash_of_id(compound.id)].merge(here);
    for (const attribute_test& test : compound.attribute_tests) {
        // A class word is filed by its name, so that other words in the same attribute don't touch
        // this rule. Other tests of "class", such as by prefix, go by the whole attribute.
        if (test.attribute_id == attr::class_ && test.op == '~')
            by_name_[ancestor_names::hash_of_class(test.value)].merge(here);
        else
            add_attribute(test.attribute_id, test.op, here);
    }
    auto add_states = [&](uint64_t states) {
        // Clearing the lowest bit each time gives one entry per state: 0b1010 is filed under 1 and
        // 3.
        for (uint64_t bits = states; bits; bits &= bits - 1) by_state_[std::countr_zero(bits)].merge(here);
    };
    const uint64_t states = compound.state_masks[0] | uint64_t(compound.state_masks[1]) << 32;
    // Whether a field is invalid follows from other states, so a change of one of those has to
    // find the rule as well.
    add_states(states & element_state::invalid ? states | invalid_follows : states);
    if (compound.has_child_of_type || compound.has_children_of_type) by_content_.merge(here);
    if (compound.tests_place()) by_place_.merge(here);
    if (!compound.lang.is_empty()) by_language_.merge(here);
    if (!compound.theme.is_empty()) by_theme_.merge(here);
    // What stands beside or above the element that a selector in parentheses is about may matter to anybody.
    const reach everywhere{.self = true,
                           .descendants = true,
                           .siblings = all_siblings,
                           .below_siblings = true,
                           .anything = true,
                           .names = {}};
    // For tests where the subject may be above the element that changes or before it: drop then
    // searches from the document down, for the subject's name.
    reach around{.above = true, .names = {}};
    around.add_name_of(rule);
    for (const selector_test& test : compound.selector_tests) {
        if (test.state) add_states(test.state->follows);
        // What ":has()" looks at lies elsewhere than the subject, so each compound inside is filed
        // with the search from the top, and so is a change of content.
        if (test.what == selector_test::kind::has) {
            by_content_.merge(around), by_place_.merge(here);
            for (const tool::handle<style_def>& selector : test.selectors) {
                for (const style_def* inner = selector.get(); inner; inner = inner->next.get())
                    add_tests(*inner, around, rule);
            }
            continue;
        }
        const bool tests_place = test.place.is_set();
        // A place counted from the end depends on later siblings, so a change may matter to
        // earlier ones. Going forward from the changed element would miss them.
        const reach& others = test.what == selector_test::kind::place_from_end ? around : everywhere;
        if (tests_place) by_place_.merge(here);
        for (const tool::handle<style_def>& selector : test.selectors) {
            // In ":is(.x .y)", .y is about the very element the compound is about and keeps its
            // reach, while .x may be anywhere above. With a place test even the first compound is
            // about the siblings that are counted.
            for (const style_def* inner = selector.get(); inner; inner = inner->next.get())
                add_tests(*inner, inner == selector.get() && !tests_place ? here : others, rule);
        }
    }
    for (const style_def* negation = compound.negations.get(); negation; negation = negation->next.get())
        add_tests(*negation, here, rule);
}

// Says how closely an attribute must be compared: not at all, by being there, by its class words
// that rules name, or by its full value.
restyle_scope::relevance restyle_scope::relevance_of(const attribute_item& item) const {
    static const int access_key = attr::id_of_name("accesskey"), summary = attr::id_of_name("summary");
    const int id = item.id;
    switch (id) {
        case attr::class_: return tested_attributes_[attr::class_] ? relevance::value : relevance::words;
        case attr::id:
            // An id that no rule names is no reason to tell two elements apart, unless some rule
            // tests the attribute as such.
            if (by_name_.find(ancestor_names::hash_of_id(item.value))) return relevance::value;
            break;
        case attr::alt:
        case attr::for_:
        case attr::href:
        case attr::key:
        case attr::name:
        case attr::rel:
        case attr::role:
        case attr::title:
        case attr::value: break;
        // Attributes not listed here count by value even if no rule tests them, except for these
        // two, which have to be in the table.
        default: {
            const bool is_for_others = id == access_key || id == summary;
            return is_for_others && !by_attribute_.find(id) ? relevance::none : relevance::value;
        }
    }
    if (!tested_attributes_[size_t(id)]) return relevance::none;
    return read_attributes_[size_t(id)] ? relevance::value : relevance::presence;
}

// With rules for .a alone, "a x" and "a y" can't be told apart, while "a" and "x" can.
bool restyle_scope::can_tell_apart(const attribute_bag& a, const attribute_bag& b) const {
    auto differs = [this](const attribute_bag& from, const attribute_bag& to) {
        return std::any_of(from.items().begin(), from.items().end(), [&](const attribute_item& item) {
            const attribute_item* other = to.find(item.id);
            if (other && *other == item) return false;
            switch (relevance_of(item)) {
                case relevance::none: return false;
                case relevance::presence: return !other;
                case relevance::words:
                    return std::any_of(from.classes().begin(), from.classes().end(), [&](tool::wchars name) {
                        return !to.has_class(name) && by_name_.find(ancestor_names::hash_of_class(name));
                    });
                case relevance::value: break;
            }
            return true;
        });
    };
    // Both directions are needed, as each looks only at the items of its first bag and would miss
    // what just the other one has.
    return !(a == b) && (differs(a, b) || differs(b, a));
}

// Must weigh the same things as can_tell_apart: bags that differ only in what relevance_of leaves
// out get the same sum. If one of the two changes, so must the other.
uint32_t restyle_scope::hash_of(const attribute_bag& attributes) const {
    uint32_t sum = 0;  // whatever the order
    for (const attribute_item& item : attributes.items()) {
        switch (relevance_of(item)) {
            case relevance::none: break;
            case relevance::presence: sum += tool::hash_uint32(uint32_t(item.id)); break;
            case relevance::words:
                for (tool::wchars name : attributes.classes()) {
                    const uint32_t hash = ancestor_names::hash_of_class(name);
                    if (by_name_.find(hash)) sum += hash;
                }
                break;
            case relevance::value: sum += tool::hash_combine(uint32_t(item.id), tool::hash_text(item.value.to_slice()));
        }
    }
    return sum;
}

bool restyle_scope::may_style_next(const element& e) const { return has_one_of(e, neighbours_); }

// attr(name) reads the element's own; parent-attr(name), that of the element above.
void restyle_scope::add_attributes_read_by(const tool::value& v, reach readers) {
    if (v.is(tool::value::kind::array)) {
        for (const tool::value& item : v.style_items()) add_attributes_read_by(item, readers);
    }
    if (!v.is_function_call()) return;
    const tool::function_value& call = *v.get_function();
    // Calls may be nested, so the parameters are searched first, with the readers as they came in,
    // before "parent-attr" replaces them.
    for (const auto& param : call.params) add_attributes_read_by(param.value, readers);
    bool from_above = call.name == u"parent-attr";
    if ((!from_above && call.name != u"attr") || call.params.is_empty() || !call.param(0).is_string()) return;
    // Seen from the element that has the attribute, the reader is below it, and nothing is known
    // of its name.
    if (from_above) readers = {.descendants = true, .anything = true};
    add_attribute(attr::id_of_name(call.param(0).get_chars()), true, readers);
}

tool::handle<const restyle_scope> restyle_scope::of(document& page) { return page.styles().restyles(); }

// Both answer whether an element has lost its style, which is then known to all above it up to the top.
bool restyle_scope::drop_in(view& v, element& e, const reach& r, bool also_below) {
    if (!e.had_style() || e.is_document()) return false;  // nor has anybody below
    const bool loses_it = e.has_style() && (r.anything || has_one_of(e, r.names));
    if (loses_it) e.reset_style();
    // The single "|" is on purpose: what is below must be visited even if this element has already
    // lost its style.
    return loses_it | (also_below && drop_below(v, e, r));
}

bool restyle_scope::drop_below(view& v, element& top, const reach& r) {
    bool any = false;
    for (const tool::handle<node>& child : top.children()) {
        if (element* e = child->as_element()) any |= drop_in(v, *e, r, true);
    }
    // Each level on the way back up gets the flag, so a chain of flags leads from the top to each
    // element that lost its style.
    if (any) top.set_flag(element::restyle_below, true);
    return any;
}

void restyle_scope::drop(view& v, element& e, const reach& r) {
    // The search from the top leaves out the document itself, which is therefore asked for
    // separately.
    document* page = r.above ? e.get_document() : nullptr;
    if (page && page->has_flag(element::content_tested)) request_restyle(v, *page);
    if (page && drop_below(v, *page, r)) request_restyle_below(v, *page);
    if (e.had_style()) {
        if (r.self) request_restyle(v, e);
        if (r.descendants && drop_below(v, e, r)) request_restyle_below(v, e);
    }
    bool any = false;
    // Done even if the element had no style, since those after it may have one. A reach of 2 looks
    // at the next two elements, text between them not counted.
    element* next = r.siblings ? e.next_element() : nullptr;
    for (int left = r.siblings; next && left; next = next->next_element(), --left)
        any |= drop_in(v, *next, r, r.below_siblings);
    if (!any) return;
    e.parent()->set_flag(element::restyle_below, true);
    request_restyle_below(v, *e.parent());
}

// What comes down the tree, so that all that stands there may have another style.
void restyle_scope::inherited_changed(view& v, element& e, int attribute) const {
    e.reset_subtree_style();
    request_restyle(v, e);
    reach beside = attribute == attr::lang    ? by_language_
                   : attribute == attr::theme ? by_theme_
                                              : of_states(element_state::ltr | element_state::rtl);
    // The element and its subtree have just been reset, so what remains is whoever stands beside
    // or above.
    beside.self = beside.descendants = false;
    drop(v, e, beside);
}

void restyle_scope::attribute_changed(view& v, element& e, int id, tool::wchars before, tool::wchars now) {
    document* page = e.get_document();
    if (!page) return;
    const tool::handle<const restyle_scope> scope = of(*page);
    if (id == attr::lang || id == attr::theme || id == attr::dir) scope->inherited_changed(v, e, id);
    reach all;
    auto add = [&](const reach* found) {
        if (found) all.merge(*found);
    };
    add(scope->by_attribute_.find(id));
    if (id == attr::id) {
        // Rules for the old id may stop to match and those for the new one may begin to, so both
        // are looked up.
        add(scope->by_name_.find(ancestor_names::hash_of_id(before)));
        add(scope->by_name_.find(ancestor_names::hash_of_id(now)));
    } else if (id == attr::class_) {
        // Only the words that came or went.
        tool::array<tool::wchars> left = split_words(before), came = split_words(now);
        // From "a b" to "b c", just a and c are looked up.
        for (tool::wchars name : left) {
            if (!came.contains(name)) add(scope->by_name_.find(ancestor_names::hash_of_class(name)));
        }
        for (tool::wchars name : came) {
            if (!left.contains(name)) add(scope->by_name_.find(ancestor_names::hash_of_class(name)));
        }
    }
    // Such an attribute changes the element's own style without any rule that tests it.
    all.self |= is_presentational(id) || (e.runtime_style() && e.runtime_style()->refers_to_element());
    // Cells take borders and paddings from their table, and a set has rules for all that lies below.
    if (id == attr::styleset ||
        (e.tag == tag::table && (id == attr::border || id == attr::cellspacing || id == attr::cellpadding)))
        all.descendants = all.anything = true;
    drop(v, e, all);
}

restyle_scope::reach restyle_scope::of_states(uint64_t states) const {
    reach all;
    for (uint64_t bits = states; bits; bits &= bits - 1) {
        if (const reach* found = by_state_.find(std::countr_zero(bits))) all.merge(*found);
    }
    return all;
}

void restyle_scope::states_changed(view& v, element& e, uint64_t changed) {
    standstill::element_changed();
    tell_readers_of_states(v, e, changed);
    // Readers were told of the full set; styles are dropped only for states that this element's
    // state_dependency() includes.
    changed &= e.state_dependency();
    document* page = changed ? e.get_document() : nullptr;
    if (page) drop(v, e, of(*page)->of_states(changed));
}

void restyle_scope::content_changed(view& v, element& e) {
    // It isn't known which of these has turned, so all four are treated as changed.
    constexpr uint64_t by_content =
        element_state::empty | element_state::has_child | element_state::has_children | element_state::node;
    states_changed(v, e, by_content);
    document* page = e.has_flag(element::content_tested) ? e.get_document() : nullptr;
    if (!page) return;
    const tool::handle<const restyle_scope> scope = of(*page);
    drop(v, e, scope->by_content_);
}

// Rules as "legend + *" were left out where something else stood before, and nobody has taken a note of that.
void restyle_scope::neighbours_changed(view& v, element& parent, int from, bool of_all) {
    document* page = parent.had_style() ? parent.get_document() : nullptr;
    if (!page) return;
    const tool::handle<const restyle_scope> scope = of(*page);
    bool any = false;
    // With no neighbour rules the loop starts at its end and does nothing.
    for (int i = scope->neighbours_.is_empty() ? parent.child_count() : from; i < parent.child_count(); ++i) {
        element* e = parent.children()[size_t(i)]->as_element();
        if (!e || !e->has_style()) continue;
        const element* before = e->prev_element();
        if (before && scope->may_style_next(*before)) e->reset_style(), any = true;
        // Where one child came or went, only the first styled element from there on has a new one
        // before it. Text and elements without a style are passed over and don't count as that
        // one.
        if (!of_all) break;
    }
    if (any) request_restyle_below(v, parent);
}

void restyle_scope::places_changed(view& v, element& parent, int from) {
    neighbours_changed(v, parent, from, false);
    document* page = parent.has_flag(element::children_tested) ? parent.get_document() : nullptr;
    if (!page) return;
    const tool::handle<const restyle_scope> scope = of(*page);
    // A place counted from the end shifts for the children before the change too, so all are gone
    // through. Otherwise, with five children and a change at 2, those at 0 and 1 stay as they are.
    if (parent.has_flag(element::end_place_tested)) from = 0;
    // Who is styled anew asks again.
    if (from == 0) parent.forget_place_dependencies();
    const reach& r = scope->by_place_;
    bool any = false;
    for (int i = from; i < parent.child_count(); ++i) {
        element* e = parent.children()[size_t(i)]->as_element();
        // Only children whose style came from a test of their position can be affected. The loop
        // visits the later siblings itself, which is why by_place_ has its sibling reach cleared.
        if (!e || !e->has_flag(element::position_tested)) continue;
        if (r.self) e->reset_style();
        any |= r.self | (r.descendants && drop_below(v, *e, r));
    }
    if (!any) return;
    parent.set_flag(element::restyle_below, true);
    request_restyle_below(v, parent);
}

// Only the subjects count: for a new rule ".a .b", elements named .b lose their style wherever
// they are, whether or not an .a is above. One rule without a named subject makes that every
// element with a style.
void restyle_scope::rules_changed(view& v, document& page, tool::slice<tool::handle<style_def>> came_or_went) {
    reach subjects;
    subjects.self = subjects.descendants = true;
    for (const tool::handle<style_def>& rule : came_or_went) subjects.add_name_of(*rule);
    drop(v, page, subjects);
}

}  // namespace html
