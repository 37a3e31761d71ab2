#include "style/restyle_scope.h"

#include "foundation/scope.h"
#include "style/ancestor_names.h"
#include "style/presentational_attributes.h"
#include "style/style_bag.h"
#include "view/view.h"

#include <bit>

namespace html {

namespace {

uint32_t subject_name(const style_def& subject) {
    if (!subject.id.is_empty()) return ancestor_names::hash_of_id(subject.id);
    for (const attribute_test& test : subject.attribute_tests) {
        if (test.attribute_id == attr::class_ && test.op == '~') return ancestor_names::hash_of_class(test.value);
    }
    return subject.tag > 0 ? ancestor_names::hash_of_tag(subject.tag) : 0;
}

bool has_one_of(const element& e, const restyle_scope::name_set& names) {
    if (names.find(ancestor_names::hash_of_tag(e.tag))) return true;
    if (const attribute_item* id = e.attributes().find(attr::id)) {
        if (names.find(ancestor_names::hash_of_id(id->value))) return true;
    }
    return std::any_of(e.attributes().classes().begin(), e.attributes().classes().end(),
                       [&](tool::wchars name) { return names.find(ancestor_names::hash_of_class(name)); });
}

// Attributes that are styles themselves.
bool is_presentational(int id) {
    switch (id) {
    case attr::align: case attr::valign: case attr::bgcolor: case attr::border: case attr::width: case attr::height:
    case attr::face: case attr::size: case attr::color: case attr::type: case attr::nowrap: case attr::cellspacing:
    case attr::dir: case attr::styleset: case attr::expanded:
    case attr::alignment_baseline: case attr::dominant_baseline: case attr::style:
        return true;
    }
    return is_drawing_attribute(id);
}

}  // namespace

void restyle_scope::reach::merge(const reach& other) {
    self |= other.self, descendants |= other.descendants, below_siblings |= other.below_siblings;
    anything |= other.anything;
    siblings = std::max(siblings, other.siblings);
    for (const auto& name : other.names) names.get_or_add_index(name.key);
}

void restyle_scope::add_rules(tool::slice<tool::handle<style_def>> rules) {
    for (const tool::handle<style_def>& rule : rules) {
        reach here;
        here.self = true;
        uint32_t subject = subject_name(*rule);
        for (const style_def* compound = rule.get(); compound; compound = compound->next.get()) {
            if (compound != rule.get()) {
                bool beside = compound->before != style_def::sibling::none;
                here.below_siblings = beside && (here.descendants || here.below_siblings);
                here.descendants = !beside;
                bool all = compound->before == style_def::sibling::general || here.siblings == all_siblings;
                here.siblings = !beside ? 0 : all ? all_siblings : here.siblings + 1;
                here.self = false;
                here.anything = !subject;
                if (subject) here.names.get_or_add_index(subject);
            }
            auto add_tests = [&](const style_def& tests) {
                if (!tests.id.is_empty()) by_name_[ancestor_names::hash_of_id(tests.id)].merge(here);
                for (const attribute_test& test : tests.attribute_tests) {
                    if (test.attribute_id == attr::class_ && test.op == '~')
                        by_name_[ancestor_names::hash_of_class(test.value)].merge(here);
                    else
                        by_attribute_[test.attribute_id].merge(here);
                }
                for (uint64_t bits = tests.state_masks[0] | uint64_t(tests.state_masks[1]) << 32; bits; bits &= bits - 1)
                    by_state_[std::countr_zero(bits)].merge(here);
            };
            add_tests(*compound);
            for (const selector_test& test : compound->selector_tests) {
                tool::auto_state around(here, reach{.self = true,
                                                    .descendants = true,
                                                    .siblings = all_siblings,
                                                    .below_siblings = true,
                                                    .anything = true});
                for (const auto& selector : test.selectors) {
                    for (const style_def* inner = selector.get(); inner; inner = inner->next.get()) add_tests(*inner);
                }
            }
            for (const style_def* negation = compound->negations.get(); negation; negation = negation->next.get()) add_tests(*negation);
        }
        const style_prop_list& declared = *rule->declarations;
        for (const auto* list : {&declared.declarations, &declared.important_declarations}) {
            for (const declaration& d : *list) add_attributes_read_by(d.value, {.self = true});
        }
        for (const named_value_list::item& variable : declared.variables.items())
            add_attributes_read_by(variable.value, {.self = true, .descendants = true, .anything = true});
    }
}

// attr(name) reads the element's own; parent-attr(name), that of the element above.
void restyle_scope::add_attributes_read_by(const tool::value& v, reach readers) {
    if (v.is(tool::value::kind::array)) {
        for (const tool::value& item : v.items()) add_attributes_read_by(item, readers);
    }
    if (!v.is_function_call()) return;
    const tool::function_value& call = *v.get_function();
    for (const auto& param : call.params) add_attributes_read_by(param.value, readers);
    bool from_above = call.name == u"parent-attr";
    if ((!from_above && call.name != u"attr") || call.params.is_empty() || !call.param(0).is_string()) return;
    if (from_above) readers = {.descendants = true, .anything = true};
    by_attribute_[attr::id_of_name(call.param(0).get_chars())].merge(readers);
}

const restyle_scope& restyle_scope::of(document& page) { return page.styles().restyles(); }

void restyle_scope::drop(view& v, element& e, const reach& r) {
    auto drop_below = [&](element& top, auto&& again) -> void {
        for (const tool::handle<node>& child : top.children()) {
            element* below = child->as_element();
            if (!below) continue;
            // One that has lost its style may still have styled ones below it.
            if (below->has_style() && (r.anything || has_one_of(*below, r.names))) v.request_restyle(*below);
            again(*below, again);
        }
    };
    if (r.self) v.request_restyle(e);
    if (r.descendants) drop_below(e, drop_below);
    element* next = e.next_element();
    for (int left = r.siblings; next && left; next = next->next_element(), --left) {
        if (next->has_style() && (r.anything || has_one_of(*next, r.names))) v.request_restyle(*next);
        if (r.below_siblings) drop_below(*next, drop_below);
    }
}

void restyle_scope::attribute_changed(view& v, element& e, int id, tool::wchars before, tool::wchars now) {
    document* page = e.get_document();
    if (!page || !e.has_style()) return;
    const restyle_scope& scope = of(*page);
    reach all;
    auto add = [&](const reach* found) {
        if (found) all.merge(*found);
    };
    add(scope.by_attribute_.find(id));
    if (id == attr::id) {
        add(scope.by_name_.find(ancestor_names::hash_of_id(before)));
        add(scope.by_name_.find(ancestor_names::hash_of_id(now)));
    } else if (id == attr::class_) {
        // Only the words that came or went.
        tool::array<tool::wchars> left = split_words(before), came = split_words(now);
        for (tool::wchars name : left) {
            if (!came.contains(name)) add(scope.by_name_.find(ancestor_names::hash_of_class(name)));
        }
        for (tool::wchars name : came) {
            if (!left.contains(name)) add(scope.by_name_.find(ancestor_names::hash_of_class(name)));
        }
    }
    all.self |= is_presentational(id) || (e.runtime_style() && e.runtime_style()->refers_to_element());
    // Cells take borders and paddings from their table.
    if (e.tag == tag::table && (id == attr::border || id == attr::cellspacing)) all.descendants = all.anything = true;
    drop(v, e, all);
}

void restyle_scope::states_changed(view& v, element& e, uint64_t changed) {
    document* page = e.get_document();
    if (!page || !e.has_style()) return;
    reach all;
    for (uint64_t bits = changed & e.state_dependency(); bits; bits &= bits - 1) {
        if (const reach* found = of(*page).by_state_.find(std::countr_zero(bits))) all.merge(*found);
    }
    drop(v, e, all);
}

}  // namespace html
