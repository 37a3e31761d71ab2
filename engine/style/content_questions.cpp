/*
 * Turns the first :has() test of a rule that names can answer into hashed keys, so that an index
 * can find the rule by what an element contains.
 */
#include "style/content_questions.h"

#include "style/rule_index.h"

namespace html {

content_question::content_question(const style_def& rule) {
    const auto has_name = [](const tool::handle<style_def>& one) {
        return !one->pseudo_element && rule_index::name_of(*one);
    };
    for (const style_def* c = &rule; c; c = c->next.get()) {
        // A sibling is neither the subject nor around it, and container_of has a key for just
        // these two.
        if (c->before != style_def::sibling::none) continue;
        for (const selector_test& test : c->selector_tests) {
            const bool is_below = test.what == selector_test::kind::has && (!test.from || test.from == '>');
            if (!is_below || !std::ranges::all_of(test.selectors, has_name)) continue;
            container = container_of(rule_index::name_of(*c), c == &rule);
            for (const tool::handle<style_def>& one : test.selectors) names.push(rule_index::name_of(*one));
            return;
        }
    }
}

}  // namespace html
