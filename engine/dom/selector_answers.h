// What matching has found out about some elements, and others go on from. Else each of a thousand siblings would search
// all that stand before it.
#pragma once

#include "dom/edited_text.h"
#include "dom/search_memory.h"
#include "dom/standstill.h"
#include "style/ancestor_names.h"
#include "style/style_rule.h"

#include <unordered_map>
#include <utility>

namespace html {

// The element in which somebody searches, if any. Styles leave notes of what they depend on, plain searches don't.
struct selector_search {
    const element* scope;
    bool leaves_notes;
    search_memory& memory;
    bool is_built_in = false;          // a rule of the engine's own sheet
    const element* unnamed = nullptr;  // matches no tag, id or attribute
    int within = 0;                    // style_def::within

    // The rules of an edited page know nothing of the editor; whoever searches around it may name both.
    bool ends_at(const element& e) const { return leaves_notes && is_edited_page(e); }
};

// ---- How long an answer holds

// Until names or the tree change, in a standstill, or only for one question, when nothing changes at all.
enum class lasting { long_, short_, question };

// Whether the answer stays the same until names or the tree change.
bool is_lasting(const selector_test&);
bool is_lasting(const style_def&);
// From then on, its style brings an element no more states, and no control.
bool is_settled(const element&);

// Of answers about the siblings up to that one, or about those that come later. The first style of an element may
// change it silently; in a list, all that stand before it have asked by then.
template <class Selector>
lasting how_long(const Selector& asked, const element* last) {
    if (is_lasting(asked)) return lasting::long_;
    return standstill::number() && (!last || is_settled(*last)) ? lasting::short_ : lasting::question;
}

// What the thread has of the kind, emptied when it holds no more.
template <class Answers>
Answers& kept(lasting how_long, const selector_search& s) {
    struct memory {
        Answers known;
        std::pair<unsigned, unsigned> made_at;
    };
    static thread_local memory memories[3];
    auto& [known, made_at] = memories[int(how_long)];
    const std::pair now(ancestor_names::stamp(), how_long == lasting::long_    ? 0
                                                 : how_long == lasting::short_ ? standstill::number()
                                                                               : s.memory.question());
    if (std::exchange(made_at, now) != now) known.clear();
    return known;
}

// ---- What an element contains

// False when it holds none of the names that a match for ":has()" needs. Of thousands of rules like "p:has(.note)",
// most ask for one that nobody has there.
bool may_hold_match(const element&, const selector_test&, const selector_search&);

// ---- Siblings

// What was found out last for each selector.
template <class Answer>
using last_answers = std::unordered_map<const void*, Answer>;

// Whose children were asked about, and how.
struct asked_children {
    const element* scope = nullptr;
    int parent = 0;
    bool leaves_notes = false;

    asked_children() = default;
    asked_children(const element& e, const selector_search& s)
        : scope(s.scope), parent(e.parent()->uid()), leaves_notes(s.leaves_notes) {}
    bool operator==(const asked_children&) const = default;
};

// For "h2:has(~ p)": the next "p" is the same for all that stand before it. Else each would search for it.
template <class Matches>
bool has_later_sibling(const element& e, const selector_test& test, const selector_search& s, const Matches& matches) {
    struct stretch {
        asked_children whose;
        int start = 0, end = 0;
        bool is_found = false;
    };
    if (!e.parent()) return false;
    const lasting answers = how_long(test, nullptr);
    const asked_children whose(e, s);
    const int at = e.index();
    const stretch known = kept<last_answers<stretch>>(answers, s)[&test];
    if (known.whose == whose && at >= known.start && at < known.end) return known.is_found;
    const element* next = e.next_element();
    while (next && !matches(*next)) next = next->next_element();
    const int end = next ? next->index() : e.parent()->child_count();
    kept<last_answers<stretch>>(answers, s)[&test] = {whose, at, end, next != nullptr};
    return next;
}

// The place of an element that matches, among its siblings that do. It is counted from the one that was asked for last:
// else each of a long list would count all before it.
template <class Matches>
int find_place(const element& e, const selector_test& test, const selector_search& s, const Matches& matches) {
    struct counted {
        asked_children whose;
        int end = 0, before = 0;  // how many match before that child
        int all = 0;
    };
    const lasting answers = how_long(test, e.prev_element());
    const asked_children whose(e, s);
    counted known = kept<last_answers<counted>>(answers, s)[&test];
    if (!(known.whose == whose)) known = {whose};
    bool is_kept = true;
    const auto counts = [&](int child) {
        const element* other = e.parent()->children()[size_t(child)]->as_element();
        is_kept &= !other || answers != lasting::short_ || is_settled(*other);
        return other && matches(*other);
    };
    while (known.end < e.index()) known.before += counts(known.end++);
    while (known.end > e.index()) known.before -= counts(--known.end);
    const bool from_end = test.what == selector_test::kind::place_from_end;
    if (from_end && !known.all) {
        known.all = known.before + 1;
        for (const element* other = e.next_element(); other; other = other->next_element())
            known.all += matches(*other);
    }
    if (is_kept) kept<last_answers<counted>>(answers, s)[&test] = known;
    return from_end ? known.all - known.before : known.before + 1;
}

// For "h2 ~ p": how far the children have been searched for an "h2".
template <class Matches>
bool has_earlier_sibling(const element& e, const style_def& left, const selector_search& s, const Matches& matches) {
    struct progress {
        asked_children whose;
        int searched = 0;
        bool is_found = false;
    };
    const lasting answers = how_long(left, e.prev_element());
    const asked_children whose(e, s);
    progress p = kept<last_answers<progress>>(answers, s)[&left];
    if (!(p.whose == whose)) p = {whose};
    const element& parent = *e.parent();
    const int end = e.index();
    bool is_kept = true;
    for (; !p.is_found && p.searched < end; p.searched += !p.is_found) {
        const element* sibling = parent.children()[size_t(p.searched)]->as_element();
        if (!sibling) continue;
        if (is_kept && answers == lasting::short_ && !is_settled(*sibling)) {
            kept<last_answers<progress>>(answers, s)[&left] = p;
            is_kept = false;
        }
        p.is_found = matches(*sibling);
    }
    if (is_kept) kept<last_answers<progress>>(answers, s)[&left] = p;
    return p.is_found && p.searched < end;
}

}  // namespace html
