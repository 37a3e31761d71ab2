// What rules as "div:has(.note) p" want to find in an element. Of thousands of them, most ask for a name that stands in
// no DIV around.
#pragma once

#include "dom/edited_text.h"
#include "dom/made_elements.h"
#include "style/ancestor_names.h"
#include "style/style_rule.h"

namespace html {

struct content_question {
    uint32_t container = 0;       // its name, and whether it is the rule's subject or stands around that
    tool::array<uint32_t> names;  // it has to contain one of them; empty when the rule doesn't ask
    explicit content_question(const style_def& rule);

    static uint32_t container_of(uint32_t name, bool is_subject) { return tool::hash_combine(name, is_subject); }
    // Under these, an index has the rule.
    static uint32_t key_of(uint32_t container, uint32_t place) { return tool::hash_combine(container, place + 1); }
    template <class Callback>
    void for_each_key(Callback&& found) const {
        for (uint32_t name : names) found(key_of(container, ancestor_names::place_of(name)));
    }
};

// Those of all rules in an index.
class content_questions {
public:
    bool is_empty() const { return names_.is_empty(); }
    void add(const content_question& q) {
        for (uint32_t name : q.names) names_[q.container].add(name);
    }
    // Calls with the keys of all rules that find what they ask for in the element, or in one around it.
    template <class Callback>
    void for_each_answer(const element& e, const Callback& found) const {
        answer(e, true, found);
        if (const element* owner = maker_of(e)) answer(*owner, true, found);
        for (const element* at = &e; !is_edited_page(*at) && (at = at->parent_in_view());) answer(*at, false, found);
    }

private:
    template <class Callback>
    void answer(const element& container, bool is_subject, const Callback& found) const {
        const auto answer_for = [&](uint32_t name) {
            const uint32_t asked = content_question::container_of(name, is_subject);
            if (const ancestor_names* wanted = names_.find(asked)) {
                ancestor_names::below(container).for_each_shared_place(
                    *wanted, [&](uint32_t place) { found(content_question::key_of(asked, place)); });
            }
            return false;
        };
        answer_for(0);  // ":has(.note)", whoever it is
        ancestor_names::is_named(container, answer_for);
    }

    tool::dictionary<uint32_t, ancestor_names> names_;  // by the container
};

}  // namespace html
