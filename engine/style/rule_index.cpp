#include "style/rule_index.h"

namespace html {

namespace {

// The compound's names, the rarest kind first.
template <class Callback>
void for_each_name(const style_def& compound, Callback&& found) {
    if (!compound.id.is_empty()) found(ancestor_names::hash_of_id(compound.id));
    for (const attribute_test& test : compound.attribute_tests) {
        if (test.attribute_id == attr::class_ && test.op == '~') found(ancestor_names::hash_of_class(test.value));
    }
    if (compound.tag > 0) found(ancestor_names::hash_of_tag(compound.tag));
}

}  // namespace

rule_index::rule_index(tool::slice<tool::handle<style_def>> rules, bool by_names) {
    needs_.resize(int(rules.size()));
    // Of ".btn.active", the name that fewer rules have.
    tool::dictionary<uint32_t, int> uses;
    for (const tool::handle<style_def>& rule : rules) {
        for_each_name(*rule, [&](uint32_t name) { ++uses[name]; });
        has_ids_ |= !rule->id.is_empty();
        has_classes_ |= std::any_of(rule->attribute_tests.begin(), rule->attribute_tests.end(),
                                    [](const attribute_test& test) { return test.attribute_id == attr::class_; });
    }
    for (int i = 0; i < int(rules.size()); ++i) {
        if (!by_names) {
            unnamed_.push(i);
            continue;
        }
        uint32_t key = 0;
        for_each_name(*rules[i], [&](uint32_t name) { key = key && uses[key] <= uses[name] ? key : name; });
        // [hidden] and [type=button]; the other tests may hold without the attribute.
        for (const attribute_test& test : rules[i]->attribute_tests) {
            if (!key && (!test.op || test.op == '=' || test.op == '#')) key = hash_of_attribute(test.attribute_id);
        }
        (key ? by_name_[key] : unnamed_).push(i);

        int count = 0;
        for (const style_def* compound = rules[i]->next.get(); compound; compound = compound->next.get()) {
            if (compound->before != style_def::sibling::none) continue;
            for_each_name(*compound, [&](uint32_t name) {
                if (count < 4) needs_[i].names[count++] = name;
            });
        }
    }
}

}  // namespace html
