/*
 * Keeps what the cascade worked out for a tag and its list of matched rules, so that elements with
 * the same of both can share it. is_shareable() asks the rules, through references(), what their
 * values depend on. find() has to come before add(): it drops everything when the root's font
 * size, the viewport or the resolution has changed, while add() stores without looking. intern()
 * holds one copy of property lists that say the same.
 */
#include "style/cascade_cache.h"

#include "css/values/value_evaluation.h"
#include "dom/edited_text.h"
#include "view/view.h"

#include <atomic>

namespace html {

namespace {

// Bounds the entries and the lists, each on its own; a full store is emptied, not trimmed.
constexpr int max_entries = 4096;

bool is_call_of(const tool::function_value& call, std::initializer_list<const char16_t*> names) {
    return std::any_of(names.begin(), names.end(), [&](const char16_t* name) { return call.name == name; });
}

}  // namespace

// Several threads may find the same answer for the built-in sheet at once.
int style_prop_list::references() const {
    std::atomic_ref<int8_t> known(references_);
    // Below 0 means not worked out yet. Relaxed order is enough: each thread comes to the same
    // number, and nothing else is published with it.
    if (int answer = known.load(std::memory_order_relaxed); answer >= 0) return answer;
    constexpr int all = to_variables | to_element | to_pictures, deepest = 8;
    auto of = [](const tool::value& v, int depth, auto&& self) -> int {
        // Too deep counts as depending on everything, which ends the recursion with the careful
        // answer.
        if (depth > deepest) return all;
        if (v.is(tool::value::kind::resource)) return to_element;
        // Where a calc() isn't worked out for the style, it is kept as it is, and asks when it is measured.
        if (v.is(tool::value::kind::object)) return needs_evaluation(v) ? all : to_element;
        const bool is_address = v.is_string() && (v.units() == tool::value::url || v.get_chars().starts_with(u"url("));
        int found = is_address ? to_pictures : 0;
        if (v.is(tool::value::kind::array)) {
            // An array has the bits of all its items: url(a.png) beside var(x) gives to_pictures
            // and to_variables.
            for (const tool::value& item : v.style_items()) found |= self(item, depth + 1, self);
        }
        if (!v.is_function_call()) return found;
        const tool::function_value& call = *v.get_function();
        if (is_call_of(call, {u"var", u"color", u"length"})) found |= to_variables;
        if (is_call_of(call, {u"attr", u"parent-attr"})) found |= to_element;
        if (is_call_of(call, {u"url"})) found |= to_pictures;
        for (const auto& param : call.params) found |= self(param.value, depth + 1, self);
        return found;
    };
    int8_t answer = 0;
    for (const tool::array<declaration>* list : {&declarations, &important_declarations}) {
        for (const declaration& d : *list) answer |= int8_t(of(d.value, 0, of));
    }
    known.store(answer, std::memory_order_relaxed);
    return answer;
}

bool cascade_cache::may_change_styles(const element& e) {
    for (const ctl* c = e.behaviors(); c; c = c->next.get()) {
        if (c->subscription & ctl::style_change) return true;
    }
    return false;
}

bool cascade_cache::is_shareable(const element& e, const matched_rules& rules) {
    auto may_answer = [](const element* above) {
        while (above && !may_change_styles(*above)) above = above->style_parent();
        return above != nullptr;
    };
    int found = 0;
    for (const matched_rules::item& item : rules.items()) found |= item.holder->references();
    return !(found & style_prop_bag::to_variables && may_answer(&e)) &&
           !(found & style_prop_bag::to_pictures && is_in_editor(e));
}

// The address goes in with important_only added, so the same list taken whole or for its important
// part gives different numbers.
uint32_t cascade_cache::hash(int tag, const matched_rules& rules) {
    uint32_t h = tool::hash_combine(uint32_t(tag), rules.pseudo_elements);
    for (const matched_rules::item& item : rules.items())
        h = tool::hash_combine(h, tool::hash_uint64(uint64_t(item.holder) + item.important_only));
    return h;
}

const cascade_cache::resolved* cascade_cache::find(view& v, int tag, const matched_rules& rules) {
    circumstances now{v.root() ? v.root()->used_style().font_size : size_v(), v.viewport_size(), v.pixels_per_inch()};
    if (!(now == made_for_)) {
        clear();
        made_for_ = now;
    }
    // Different keys may have the same hash, so the entry is compared in full. The pointer given
    // back holds until the store next grows or is cleared.
    int at = index_.find(hash(tag, rules), [&](int i) {
        const entry& e = entries_[i];
        return e.tag == tag && e.pseudo_elements == rules.pseudo_elements && e.items.to_slice() == rules.items();
    });
    return at < 0 ? nullptr : &entries_[at].found;
}

void cascade_cache::add(int tag, const matched_rules& rules, resolved result) {
    if (entries_.size() >= max_entries) clear();
    entry fresh{tag, rules.pseudo_elements, tool::array<matched_rules::item>(rules.items()), {}, std::move(result)};
    // The key is made of addresses, so the entry holds on to the lists; a freed address could come
    // back as another list.
    for (const matched_rules::item& item : rules.items()) fresh.owners.push(item.holder);
    index_.add(hash(tag, rules), entries_.push(std::move(fresh)));
}

tool::handle<const style_prop_list> cascade_cache::intern(const style_prop_list& list) {
    uint32_t h = tool::hash_combine(list.variables.hash(), list.custom_properties.hash());
    for (const declaration& d : list.declarations) h = tool::hash_combine(h, uint32_t(d.property) ^ d.value.hash());
    int at = list_index_.find(h, [&](int i) { return lists_[i]->says_the_same(list); });
    if (at < 0) {
        // Cleared before the push, so that the index gets the place of the new list.
        if (lists_.size() >= max_entries) clear();
        list_index_.add(h, at = lists_.push(new style_prop_list(list)));
    }
    return lists_[at];
}

// The indexes hold places in the arrays, so neither may be emptied without the other.
void cascade_cache::clear() {
    entries_.clear();
    index_.clear();
    lists_.clear();
    list_index_.clear();
}

}  // namespace html
