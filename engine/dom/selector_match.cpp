// Does an element match a selector? On the way, elements are told what their styles depend on.
#include "css/css_parser.h"
#include "css/media_query.h"
#include "dom/document.h"
#include "dom/element_extras.h"
#include "foundation/text_convert.h"
#include "style/style_rule.h"

namespace html {

namespace {

const element* above(const element& e) {
    const element* owner = e.extras_if_any() ? e.extras_if_any()->popup_owner.get() : nullptr;
    return owner ? owner : e.layout_parent();
}

bool matches_attribute(const element& e, const attribute_test& test) {
    if (test.attribute_id == attr::class_ && test.op == '~') return e.has_class(test.value);
    const attribute_item* item = e.attributes().find(test.attribute_id);
    if (!item && (!test.op || test.op == '=' || test.op == '#')) return false;
    tool::wchars value = item ? item->value.to_slice() : tool::wchars(), wanted = test.value;
    switch (test.op) {
    case '=': return value == wanted;
    case '#': return value.equals_ignore_case(wanted);
    case '^': return value.starts_with(wanted);
    case '$': return value.ends_with(wanted);
    case '*': return value.index_of(wanted) >= 0 || wanted.is_empty();
    case '~': return split_words(value).contains(wanted);
    case '%': {
        tool::array<tool::wchars> words = split_words(value);
        return std::any_of(words.begin(), words.end(), [&](tool::wchars w) { return w.equals_ignore_case(wanted); });
    }
    case '|': return value.chop('-') == wanted;
    default: return true;
    }
}

// Positions count from 1.
bool matches_position(nth_test test, int position) {
    int distance = position - test.b;
    return test.a ? distance % test.a == 0 && distance / test.a >= 0 : distance == 0;
}

bool matches_place(const element& e, const style_def& c) {
    bool tests_place = c.nth_child.is_set() || c.nth_last_child.is_set() || c.only_child || c.first_of_type || c.last_of_type || c.only_of_type;
    bool tests_children = c.has_child_of_type || c.has_children_of_type;
    if (!tests_place && !tests_children) return true;
    e.note_position_dependency();
    if (tests_children) {
        int single = 0, any = 0;
        for (const tool::handle<node>& child : e.children()) {
            const element* below = child->as_element();
            single += below && below->tag == c.has_child_of_type;
            any += below && below->tag == c.has_children_of_type;
        }
        if ((c.has_child_of_type && single != 1) || (c.has_children_of_type && !any)) return false;
    }
    if (!tests_place) return true;
    const element* parent = e.parent();
    if (!parent) return false;
    int at = e.get_element_index(), count = parent->element_count();
    if (c.nth_child.is_set() && !matches_position(c.nth_child, at + 1)) return false;
    if (c.nth_last_child.is_set() && !matches_position(c.nth_last_child, count - at)) return false;
    if (c.only_child && count != 1) return false;
    auto has_same = [&](element* (element::*step)() const) {
        for (const element* other = (e.*step)(); other; other = (other->*step)()) {
            if (other->tag == e.tag) return true;
        }
        return false;
    };
    if ((c.first_of_type || c.only_of_type) && has_same(&element::prev_element)) return false;
    return !(c.last_of_type || c.only_of_type) || !has_same(&element::next_element);
}

// "en" holds for "en-GB" too.
bool matches_language(const tool::ustring& own, const tool::ustring& wanted) {
    return own == wanted || (!wanted.to_slice().contains('-') && own.to_slice().chop('-') == wanted.to_slice());
}

bool matches_theme(const tool::ustring& own, const tool::ustring& wanted) {
    tool::wchars rest = own, first = rest.chop('-');
    return first == wanted.to_slice() || rest == wanted.to_slice();
}

bool matches_compound(const element& tested, const style_def& c, const element* scope) {
    const element* e = &tested;
    unsigned kind = e->pseudo_kind();
    if (c.pseudo_element && kind) {
        if (kind != c.pseudo_element || !e->layout_parent()) return false;
        e = e->layout_parent();
    }
    if (c.tag > 0 ? e->tag != c.tag : c.tag < 0 && e->pseudo_kind()) return false;
    if (!c.id.is_empty() && !(e->get_attribute(attr::id) == c.id)) return false;
    for (const attribute_test& test : c.attribute_tests) {
        if (!matches_attribute(*e, test)) return false;
    }
    if (!matches_place(*e, c)) return false;
    if (!c.lang.is_empty() && !matches_language(e->lang(), c.lang)) return false;
    if (!c.theme.is_empty() && !matches_theme(e->theme(), c.theme)) return false;

    if (uint64_t states = c.state_masks[0] | uint64_t(c.state_masks[1]) << 32) {
        e->note_state_dependency(states);
        if (states & element_state::root) {
            if (scope ? e != scope : !e->is_document()) return false;
            states &= ~uint64_t(element_state::root);
        }
        if ((e->derived_state(states).all() & states) != states) return false;
    }
    for (const style_def* negation = c.negations.get(); negation; negation = negation->next.get()) {
        // A negation is one compound; what it is linked to is the next negation.
        if (matches_compound(*e, *negation, scope)) return false;
    }
    return true;
}

// The rest of the chain, for an element that has matched the compound to its right.
bool matches_rest(const element& e, const style_def& right, const element* scope) {
    const style_def* left = right.next.get();
    if (!left) return true;
    const element* from = right.pseudo_element && e.pseudo_kind() ? e.layout_parent() : &e;
    if (!from) return false;

    if (left->before != style_def::sibling::none) {
        from->note_position_dependency();
        for (const element* sibling = from->prev_element(); sibling; sibling = sibling->prev_element()) {
            if (matches_compound(*sibling, *left, scope) && matches_rest(*sibling, *left, scope)) return true;
            if (left->before == style_def::sibling::adjacent) return false;
        }
        return false;
    }
    const element* stop = scope ? scope->parent() : nullptr;
    for (const element* up = above(*from); up && up != stop; up = above(*up)) {
        if (matches_compound(*up, *left, scope) && matches_rest(*up, *left, scope)) return true;
        if (left->is_parent) return false;
    }
    return false;
}

using selector_list = tool::array<tool::handle<style_def>>;

// Scripts ask with the same few texts again and again.
const selector_list& parsed(tool::wchars text) {
    static thread_local tool::dictionary<tool::ustring, selector_list> known;
    if (known.size() > 200) known.clear();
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
    return root;
}

template <class Found>
bool visit_matches(const element& root, const element& scope, const selector_list& selectors, Found&& found) {
    for (const tool::handle<node>& child : root.children()) {
        element* e = child->as_element();
        if (!e) continue;
        bool matches = std::any_of(selectors.begin(), selectors.end(), [&](const auto& s) { return e->matches(*s, &scope); });
        if ((matches && found(*e)) || visit_matches(*e, scope, selectors, found)) return true;
    }
    return false;
}

}  // namespace

bool element::matches(const style_def& selector, const element* scope) const {
    return matches_compound(*this, selector, scope) && matches_rest(*this, selector, scope);
}

element* element::select_first(tool::wchars selectors) const {
    const element* root = search_root(*this, selectors);
    selector_list list = parsed(selectors);
    element* first = nullptr;
    visit_matches(*root, *root, list, [&](element& e) { return first = &e, true; });
    return first;
}

tool::array<tool::handle<element>> element::select_all(tool::wchars selectors) const {
    const element* root = search_root(*this, selectors);
    selector_list list = parsed(selectors);
    tool::array<tool::handle<element>> all;
    visit_matches(*root, *root, list, [&](element& e) { return all.push(tool::handle<element>(&e)), false; });
    return all;
}

element* element::closest(tool::wchars selectors, const element* stop) const {
    selector_list list = parsed(selectors);
    for (const element* e = this; e && e != stop; e = above(*e)) {
        if (std::any_of(list.begin(), list.end(), [&](const auto& s) { return e->matches(*s, stop); })) return const_cast<element*>(e);
    }
    return nullptr;
}

}  // namespace html
