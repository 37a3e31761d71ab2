#include "dom/selector_answers.h"

#include "dom/element.h"
#include "style/rule_index.h"

#include <algorithm>

namespace html {

bool is_lasting(const style_def& selector) {
    for (const style_def* c = &selector; c; c = c->next.get()) {
        const bool tests_names =
            std::all_of(c->attribute_tests.begin(), c->attribute_tests.end(),
                        [](const auto& test) { return test.attribute_id == attr::class_ && test.op == '~'; });
        if (!tests_names || c->state_masks[0] || c->state_masks[1] || !c->lang.is_empty() || !c->theme.is_empty() ||
            (c->negations && !is_lasting(*c->negations)))
            return false;
        if (!std::ranges::all_of(c->selector_tests, [](const selector_test& test) { return is_lasting(test); }))
            return false;
    }
    return true;
}

bool is_lasting(const selector_test& test) {
    return test.what != selector_test::kind::state &&
           std::ranges::all_of(test.selectors, [](const auto& one) { return is_lasting(*one); });
}

bool is_settled(const element& e) { return e.has_style() && e.stored_state().has(element_state::ready); }

namespace {

struct question_count {
    int asked = 0;
    void clear() { asked = 0; }
};

}  // namespace

bool may_hold_match(const element& e, const selector_test& test, const selector_search& s) {
    constexpr int few = 100;  // they are answered before all names are gathered
    if (!s.leaves_notes || s.is_built_in || ++kept<question_count>(lasting::long_, s).asked < few) return true;
    const ancestor_names& below = ancestor_names::below(e);
    return std::ranges::any_of(test.selectors, [&](const tool::handle<style_def>& selector) {
        const uint32_t name = selector->pseudo_element ? 0 : rule_index::name_of(*selector);
        return !name || below.may_have(name);
    });
}

}  // namespace html
