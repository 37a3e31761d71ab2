// Does an element match a selector? On the way, elements are told what their styles depend on.
#include "dom/selector_match.h"
#include "css/css_parser.h"
#include "css/media_query.h"
#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/field_states.h"
#include "dom/made_elements.h"
#include "dom/selector_answers.h"
#include "dom/writers.h"
#include "foundation/patience.h"
#include "foundation/text_convert.h"
#include "style/ancestor_names.h"
#include "style/style_rule.h"

namespace html {

namespace {

bool matches_text(tool::wchars value, char op, tool::wchars wanted) {
    const bool is_whole = !op || op == '=' || op == '#' || op == '|';
    if (wanted.is_empty() && !is_whole) return false;  // every text begins with none
    switch (op) {
        case '=': return value == wanted;
        case '#': return value.equals_ignore_case(wanted);
        case '^': return value.starts_with(wanted);
        case '$': return value.ends_with(wanted);
        case '*': return value.index_of(wanted) >= 0;
        case '~': return split_words(value).contains(wanted);
        case '%': {
            tool::array<tool::wchars> words = split_words(value);
            return std::any_of(words.begin(), words.end(),
                               [&](tool::wchars w) { return w.equals_ignore_case(wanted); });
        }
        case '|': return value.chop('-') == wanted;
        default: return true;
    }
}

bool matches_attribute(const element& e, const attribute_test& test) {
    if (test.attribute_id == attr::class_ && test.op == '~' && !test.ignores_case) return e.has_class(test.value);
    const attribute_item* item = e.attributes().find(test.attribute_id);
    if (!item) return false;
    const tool::wchars value = item->value;
    if (!test.ignores_case) return matches_text(value, test.op, test.value);
    return matches_text(tool::ustring(value).to_lower(), test.op, test.value.to_lower());
}

// Positions count from 1.
bool matches_position(nth_test test, int position) {
    int distance = position - test.b;
    return test.a ? distance % test.a == 0 && distance / test.a >= 0 : distance == 0;
}

bool matches_children(const element& e, const style_def& c, const selector_search& s) {
    if (s.leaves_notes) e.note_content_dependency();
    int single = 0;
    bool any = !c.has_children_of_type;
    for (const tool::handle<node>& child : e.children()) {
        const element* below = child->as_element();
        if (!below) continue;
        single += below->tag == c.has_child_of_type;
        any = any || below->tag == c.has_children_of_type;
    }
    return any && (!c.has_child_of_type || single == 1);
}

bool is_last_of_type(const element& e, element* (element::*step)() const) {
    const element* other = (e.*step)();
    while (other && other->tag != e.tag) other = (other->*step)();
    return !other;
}

// All that no state nor place has a part in.
bool matches_names(const element& e, const style_def& c) {
    return (c.tag <= 0 || e.tag == c.tag) && (c.id.is_empty() || e.get_attribute(attr::id) == c.id) &&
           std::ranges::all_of(c.attribute_tests,
                               [&](const attribute_test& test) { return matches_attribute(e, test); });
}

// The list that a drop-down makes has a class, "list", that pages give to lists of their own: "popup.list" means it.
bool is_named_for_others(const element& e, const style_def& c, const selector_search& s) {
    return e.tag == tag::popup && c.tag <= 0 && !c.attribute_tests.is_empty() && !s.is_built_in &&
           e.stored_state().has(element_state::synthetic) && e.get_attribute(attr::role) == u"list";
}

// Among its siblings. The root has none, and is the first of all.
bool matches_place(const element& e, const style_def& c, const selector_search& s) {
    bool from_start = c.nth_child.is_set() || c.first_of_type;
    bool from_end = c.nth_last_child.is_set() || c.last_of_type || c.only_child || c.only_of_type;
    if (!from_start && !from_end) return true;
    const element* parent = s.ends_at(e) ? nullptr : e.parent();
    if (!parent) {
        auto is_first = [](nth_test test) { return !test.is_set() || matches_position(test, 1); };
        return !(c.only_child || c.first_of_type || c.last_of_type || c.only_of_type) && is_first(c.nth_child) &&
               is_first(c.nth_last_child);
    }
    // A rule for the children of others takes no interest in this one's place.
    const style_def* left = c.next.get();
    if (left && left->is_parent && e.parent_in_view() == parent && !matches_names(*parent, *left)) return false;
    if (s.leaves_notes) from_end ? e.note_end_position_dependency() : e.note_position_dependency();

    int before = e.get_element_index();
    if (c.nth_child.is_set() && !matches_position(c.nth_child, before + 1)) return false;
    if (c.only_child && before > 0) return false;
    if ((c.first_of_type || c.only_of_type) && !is_last_of_type(e, &element::prev_element)) return false;
    if (!from_end) return true;
    if (c.nth_last_child.is_set() && !matches_position(c.nth_last_child, parent->element_count() - before))
        return false;
    if (c.only_child && e.next_element()) return false;
    return !(c.last_of_type || c.only_of_type) || is_last_of_type(e, &element::next_element);
}

// "en" holds for "en-GB" too, and "*-CH" for every language of Switzerland.
bool matches_language(tool::wchars own, tool::wchars wanted) {
    auto is_same = [](tool::wchars a, tool::wchars b) { return a.equals_ignore_case(b); };
    const tool::wchars language = wanted.chop('-'), spoken = own.chop('-');
    if (spoken.is_empty() || (language != u"*" && !is_same(spoken, language))) return false;
    while (!wanted.is_empty()) {
        const tool::wchars part = wanted.chop('-');
        do {
            if (own.is_empty()) return false;
        } while (!is_same(own.chop('-'), part));
    }
    return true;
}

bool matches_theme(const tool::ustring& own, const tool::ustring& wanted) {
    tool::wchars rest = own, first = rest.chop('-');
    return first == wanted.to_slice() || rest == wanted.to_slice();
}

// Why a chain doesn't match tells how far it is worth looking for another element to go on from.
enum class outcome { match, mismatch, no_sibling_left, no_ancestor_left };

outcome match_chain(const element& e, const style_def& compound, const selector_search& s);
// Of a page that has only so much time, or of its script. While that script waits, others get their styles, too.
bool is_time_over(const selector_search& s) {
    return tool::patience::is_over() && (!s.leaves_notes || tool::patience::is_over_for_page());
}

template <class Matches>
bool holds_match(const element& e, const selector_test& test, const selector_search& s, const Matches& matches) {
    if (s.leaves_notes) e.note_content_dependency();
    if (!e.first_element() || is_time_over(s)) return false;
    // Others rely on the notes that styles have left on the way.
    const bool is_for_others = !s.scope && (s.leaves_notes || is_lasting(test));
    search_memory& memory = kept<search_memory>(is_for_others ? how_long(test, nullptr) : lasting::question, s);
    const auto search_below = [&] {
        return std::any_of(e.children().begin(), e.children().end(), [&](const tool::handle<node>& child) {
            const element* below = child->as_element();
            if (!below || s.ends_at(*below)) return false;
            if (matches(*below)) return true;
            // No element is known by a mail that stands in an editor within it.
            const bool is_edited = is_editor(*below) && !is_in_template(*below);
            return !test.from && !is_edited && holds_match(*below, test, s, matches);
        });
    };
    constexpr int few = 16;  // to look there again is as fast
    return memory.recall(e, &test, search_below, few);
}

// Whether the element holds one that matches, or stands before it. Whoever is looked at tells when it changes.
bool has_match(const element& e, const selector_test& test, selector_search s) {
    s.unnamed = nullptr;  // ".pane:has(htmlarea)" names what is around it
    auto matches = [&](const element& tested) {
        return std::any_of(test.selectors.begin(), test.selectors.end(), [&](const tool::handle<style_def>& selector) {
            return match_chain(tested, *selector, s) == outcome::match;
        });
    };
    if (test.from == '+' || test.from == '~') {
        if (s.leaves_notes) e.note_end_position_dependency();
        if (test.from == '~') return has_later_sibling(e, test, s, matches);
        const element* next = e.next_element();
        return next && matches(*next);
    }
    if (s.leaves_notes) e.note_content_dependency();
    return may_hold_match(e, test, s) && holds_match(e, test, s, matches);
}

bool matches_test(const element& e, const selector_test& test, const selector_search& s) {
    using kind = selector_test::kind;
    if (test.what == kind::has) return has_match(e, test, s);
    if (test.what == kind::state) {
        if (s.leaves_notes) e.note_state_dependency(test.state->follows);
        return test.state->holds(e);
    }
    auto matches = [&](const element& tested) {
        if (test.selectors.is_empty()) return test.place.is_set() && tested.tag == e.tag;
        return std::any_of(test.selectors.begin(), test.selectors.end(), [&](const tool::handle<style_def>& selector) {
            return match_chain(tested, *selector, s) == outcome::match;
        });
    };
    if (test.what == kind::any || test.what == kind::none) return matches(e) == (test.what == kind::any);
    const bool from_end = test.what == kind::place_from_end;
    if (s.leaves_notes) from_end ? e.note_end_position_dependency() : e.note_position_dependency();
    if (!e.parent() || !matches(e)) return false;
    return matches_position(test.place, find_place(e, test, s, matches));
}

bool matches_compound(const element& tested, const style_def& c, const selector_search& s) {
    if (s.within) {
        if (s.leaves_notes) tested.note_position_dependency();  // others like it, elsewhere, have other styles
        if (!is_in_text(&tested, s.within)) return false;
    }
    if (&tested == s.unnamed && (c.tag > 0 || !c.id.is_empty() || !c.attribute_tests.is_empty())) return false;
    const element* e = &tested;
    unsigned kind = e->pseudo_kind();
    if (c.pseudo_element && kind) {
        if (kind != c.pseudo_element || !e->owner()) return false;
        e = e->owner();
        kind = 0;
    }
    if ((c.tag <= 0 && kind) || !matches_names(*e, c)) return false;  // generated boxes need their own selectors
    if (is_named_for_others(*e, c, s)) return false;
    if ((c.has_child_of_type || c.has_children_of_type) && !matches_children(*e, c, s)) return false;
    if (!matches_place(*e, c, s)) return false;
    if (!c.lang.is_empty() && !matches_language(e->lang(), c.lang)) return false;
    if (!c.theme.is_empty() && !matches_theme(e->theme(), c.theme)) return false;

    if (uint64_t states = c.state_masks[0] | uint64_t(c.state_masks[1]) << 32) {
        const bool asks_for_content = states & element_state::invalid;
        if (s.leaves_notes) e->note_state_dependency(states | (asks_for_content ? invalid_follows : 0));
        if (states & element_state::root) {
            if (s.scope ? e != s.scope : !e->is_document()) return false;
            states &= ~uint64_t(element_state::root);
        }
        if ((e->derived_state(states).all() & states) != states) return false;
    }
    for (const selector_test& test : c.selector_tests) {
        if (!matches_test(*e, test, s)) return false;
    }
    for (const style_def* negation = c.negations.get(); negation; negation = negation->next.get()) {
        // A negation is one compound; what it is linked to is the next negation.
        if (matches_compound(*e, *negation, s)) return false;
    }
    return true;
}

outcome match_siblings(const element& e, const style_def& left, const selector_search& s) {
    if (s.leaves_notes) e.note_position_dependency();
    int passed = 0;
    for (const element* sibling = e.prev_element(); sibling; sibling = sibling->prev_element()) {
        constexpr int many = 16;
        if (++passed == many) {
            const auto matches = [&](const element& other) { return match_chain(other, left, s) == outcome::match; };
            return has_earlier_sibling(e, left, s, matches) ? outcome::match : outcome::no_sibling_left;
        }
        outcome result = match_chain(*sibling, left, s);
        if (result != outcome::mismatch || left.before == style_def::sibling::adjacent) return result;
    }
    return outcome::no_sibling_left;
}

outcome match_ancestors(const element& e, const style_def& left, const selector_search& s) {
    const element* stop = s.scope ? s.scope->parent() : nullptr;
    const auto next = [&s](const element& e) { return s.ends_at(e) ? nullptr : e.parent_in_view(); };
    const element* first = next(e);
    if (!first || first == stop) return outcome::no_ancestor_left;
    const auto search_up = [&] {
        for (const element* up = first; up && up != stop; up = next(*up)) {
            outcome result = match_chain(*up, left, s);
            if (result == outcome::match || result == outcome::no_ancestor_left || left.is_parent) return result;
        }
        return outcome::no_ancestor_left;
    };
    // For "div:has(p) b", thousands of siblings ask the same of all that is above them.
    const bool is_kept = !left.selector_tests.is_empty() && !s.scope && is_lasting(left);
    return is_kept ? kept<search_memory>(lasting::long_, s).recall(*first, &left.selector_tests, search_up)
                   : search_up();
}

// The compound and all to its left.
outcome match_chain(const element& e, const style_def& compound, const selector_search& s) {
    const style_def* left = compound.next.get();
    if (!left) return matches_compound(e, compound, s) ? outcome::match : outcome::mismatch;
    return s.memory.recall(e, &compound, [&] {
        if (!matches_compound(e, compound, s)) return outcome::mismatch;
        const element* from = compound.pseudo_element && maker_of(e) ? maker_of(e) : &e;
        return left->before != style_def::sibling::none ? match_siblings(*from, *left, s)
                                                        : match_ancestors(*from, *left, s);
    });
}

using selector_list = tool::array<tool::handle<style_def>>;

// Scripts ask with the same few texts again and again.
const selector_list& parsed(tool::wchars text) {
    static thread_local tool::dictionary<tool::ustring, selector_list> known;
    if (known.size() > 200) {
        known.clear();
        ancestor_names::forget();  // searches are kept by the addresses of selectors, too
    }
    tool::ustring key(text);
    if (const selector_list* list = known.find(key)) return *list;
    known.set(key, parse_selector_list(text));
    return *known.find(key);
}

// Each "<" in front of a selector begins the search one level higher.
const element* search_root(const element& e, tool::wchars& selectors) {
    const element* root = &e;
    while (!(selectors = selectors.trim_left()).is_empty() && selectors[0] == '<') {
        selectors = selectors.skip(1);
        if (root->parent()) root = root->parent();
    }
    return &searched_in(*root);
}

bool matches_any(const element& e, const selector_list& selectors, const element* scope, unsigned question,
                 const element* unnamed = nullptr) {
    search_memory memory(question);
    return std::any_of(selectors.begin(), selectors.end(), [&](const tool::handle<style_def>& one) {
        return match_chain(e, *one, {scope, false, memory, false, unnamed}) == outcome::match;
    });
}

// The text in an HTMLAREA may be a mail that somebody answers: whoever asks around it means it only by naming that.
bool means_it_in(const element* editor, const element& found, const selector_list& selectors, const element* scope) {
    return !editor || !matches_any(found, selectors, scope, search_memory::new_question(), editor);
}

// Around a field, nobody takes the engine's own menu there for his, unless he names the field.
const element* find_field_of_menu(const element& asking, const element& e) {
    const element* field = e.written_by.is_built_in ? built_in_menu_of(e).parent_in_view() : nullptr;
    return field == &asking ? nullptr : field;
}

}  // namespace

bool matches_rule(const element& e, const style_def& rule, const element* scope, bool is_built_in) {
    search_memory memory = search_memory::of_one_rule();
    return match_chain(e, rule, {scope, true, memory, is_built_in, nullptr, rule.within}) == outcome::match;
}

bool element::matches(const style_def& selector, const element* scope) const {
    return matches_rule(*this, selector, scope, false);
}

element* element::select_first(tool::wchars selectors) const {
    const element* root = search_root(*this, selectors);
    const selector_list list = parsed(selectors);
    const unsigned question = search_memory::new_question();
    element* found = nullptr;
    visit_searched(*root, [&](element& e, const element* editor) {
        if (matches_any(e, list, root, question) && means_it_in(editor, e, list, root)) found = &e;
        return !found;
    });
    return found;
}

tool::array<tool::handle<element>> element::select_all(tool::wchars selectors) const {
    const element* root = search_root(*this, selectors);
    const selector_list list = parsed(selectors);
    const unsigned question = search_memory::new_question();
    tool::array<tool::handle<element>> all;
    visit_searched(*root, [&](element& e, const element* editor) {
        if (matches_any(e, list, root, question) && means_it_in(editor, e, list, root)) all.push(&e);
        return true;
    });
    return all;
}

bool matches_selectors(const element& e, tool::wchars selectors, const element* scope) {
    return matches_any(e, parsed(selectors), scope, search_memory::new_question());
}

bool speaks_of(const element& e, tool::wchars selectors, const element& asking, const element* scope) {
    const selector_list& list = parsed(selectors);
    return matches_any(e, list, scope, search_memory::new_question()) &&
           means_it_in(find_editor_between(asking, e), e, list, scope) &&
           means_it_in(find_field_of_menu(asking, e), e, list, scope);
}

element* element::closest(tool::wchars selectors, const element* stop) const {
    const selector_list list = parsed(selectors);
    const unsigned question = search_memory::new_question();
    for (const element* e = this; e && e != stop; e = e->is_document() ? nullptr : e->parent_in_view()) {
        if (matches_any(*e, list, stop, question)) return const_cast<element*>(e);
    }
    return nullptr;
}

}  // namespace html
