/*
 * Sorts the rules of a sheet into lists, so that an element is offered few rules that it can't
 * match. The adding first counts how many rules use each name, then files each rule under the
 * rarest name of its last compound, or failing that under an attribute, its parent's name, the
 * root or no name. Names of ancestors and of the element before go along as quick filters. A list
 * only proposes: it may hold rules that don't match, but must not lack one that does.
 */
#include "style/rule_index.h"

namespace html {

namespace {

// Goes from id to classes to tag, which decides what name_of() returns and who wins a tie in
// add(). Only "~" tests give a class name, since others needn't ask for a whole word.
template <class Callback>
void for_each_name(const style_def& compound, Callback&& found) {
    if (!compound.id.is_empty()) found(ancestor_names::hash_of_id(compound.id));
    for (const attribute_test& test : compound.attribute_tests) {
        if (test.attribute_id == attr::class_ && test.op == '~') found(ancestor_names::hash_of_class(test.value));
    }
    if (compound.tag > 0) found(ancestor_names::hash_of_tag(compound.tag));
}

// Without the attribute, only tests for a part that is empty hold.
bool asks_for_attribute(const attribute_test& test) {
    // A rule filed under an attribute is offered only to elements that have it, so a test that can
    // hold without it mustn't be the key.
    return !test.op || test.op == '=' || test.op == '#' || !test.value.is_empty();
}

// The name that the parent of the element must have, as in ".row > *"; 0 when there is none.
uint32_t parent_of(const style_def& rule) {
    const style_def* left = rule.next.get();
    return left && left->is_parent && left->before == style_def::sibling::none ? rule_index::name_of(*left) : 0;
}

// What asks for a state or a part that only browsers have.
bool matches_nothing(const style_def& rule) {
    return std::any_of(rule.selector_tests.begin(), rule.selector_tests.end(), [](const selector_test& test) {
        return test.what == selector_test::kind::any && test.selectors.is_empty();
    });
}

}  // namespace

uint32_t rule_index::name_of(const style_def& compound) {
    uint32_t first = 0;
    for_each_name(compound, [&](uint32_t name) { first = first ? first : name; });
    return first;
}

uint32_t rule_index::neighbour_of(const style_def& rule) {
    const style_def* left = rule.next.get();
    return left && left->before == style_def::sibling::adjacent ? name_of(*left) : 0;
}

// Counts the whole batch before filing any of it, as the choice of a key compares the counts.
void rule_index::add(tool::slice<tool::handle<style_def>> rules) {
    for (const tool::handle<style_def>& rule : rules) {
        for_each_name(*rule, [&](uint32_t name) { ++uses_[name]; });
        if (const content_question question(*rule); !question.names.is_empty()) ++uses_[question.container];
        has_ids_ |= !rule->id.is_empty();
        has_classes_ |= std::any_of(rule->attribute_tests.begin(), rule->attribute_tests.end(),
                                    [](const attribute_test& test) { return test.attribute_id == attr::class_; });
    }
    for (const tool::handle<style_def>& rule : rules) {
        if (by_names_ && matches_nothing(*rule)) continue;
        // Of ".btn.active", the name that fewer rules have.
        uint32_t key = 0;
        if (by_names_) {
            // With ".btn" in 40 rules and ".active" in 3, the key is first ".btn", then ".active",
            // as 40 <= 3 fails.
            for_each_name(*rule, [&](uint32_t name) { key = key && uses_[key] <= uses_[name] ? key : name; });
            for (const attribute_test& test : rule->attribute_tests) {
                if (!key && asks_for_attribute(test)) key = hash_of_attribute(test.attribute_id);
            }
        }
        entry fresh{rule.get()};
        if (by_names_) fresh.neighbour = neighbour_of(*rule);
        has_neighbours_ |= fresh.neighbour != 0;
        int count = 0;
        for (const style_def* compound = rule->next.get(); compound && by_names_; compound = compound->next.get()) {
            // A sibling is no ancestor, but what stands further left is: in ".a .b + .c", ".a"
            // lies above ".c" too.
            if (compound->before != style_def::sibling::none) continue;
            for_each_name(*compound, [&](uint32_t name) {
                // Names beyond the fourth are dropped, which only lets more candidates through.
                if (count < 4) fresh.needs[count++] = name;
            });
        }
        constexpr int many = 16;  // else to ask each of them is as fast
        if (by_names_ && (!key || uses_[key] > many)) {
            const content_question question(*rule);
            if (!question.names.is_empty() && uses_[question.container] > many) {
                content_.add(question);
                question.for_each_key([&](uint32_t asked) { by_content_[asked].push(fresh); });
                continue;
            }
        }
        const uint32_t parent = key || !by_names_ ? 0 : parent_of(*rule);
        has_parents_ |= parent != 0;
        const bool is_of_root = by_names_ && rule->state_masks[1] & element_state::root >> 32;
        (key ? by_name_[key] : parent ? by_parent_[parent] : is_of_root ? of_roots_ : unnamed_).push(fresh);
    }
}

// The key isn't kept and the counts may have changed since, so this looks through every list that
// add() could have chosen. The rules must still read as they did then.
void rule_index::remove(tool::slice<tool::handle<style_def>> rules) {
    for (const tool::handle<style_def>& rule : rules) {
        auto remove_from = [&](tool::array<entry>* entries) {
            if (entries) entries->remove_if([&](const entry& e) { return e.rule == rule.get(); });
        };
        remove_from(&unnamed_);
        remove_from(&of_roots_);
        remove_from(by_parent_.find(parent_of(*rule)));
        content_question(*rule).for_each_key([&](uint32_t key) { remove_from(by_content_.find(key)); });
        for_each_name(*rule, [&](uint32_t name) { remove_from(by_name_.find(name)); });
        for (const attribute_test& test : rule->attribute_tests)
            remove_from(by_name_.find(hash_of_attribute(test.attribute_id)));
    }
}

}  // namespace html
