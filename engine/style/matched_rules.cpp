/*
 * Collects the holders of declarations that count for one element and plays them onto a style. The
 * lists run from weakest to strongest, so a later holder overwrites an earlier one, and a second
 * pass puts the important declarations on top. Settings such as the style set are read off the
 * holders as these are added, so they are known before a style is made. Variables have to be
 * applied before the other declarations, and marked rules wait in a list of their own for
 * apply_marked.
 */
#include "style/matched_rules.h"

#include "style/style_rule.h"

#include <climits>

namespace html {

namespace {

// Each element that is styled needs lists for a moment. They are kept for their memory.
thread_local tool::array<tool::array<matched_rules::item>> spare_lists;

}  // namespace

matched_rules::matched_rules() : items_(spare_lists.pop()) {}

matched_rules::~matched_rules() {
    constexpr int most = 8;
    // Cleared before it is kept, so that no pointer to a holder outlives this object. Beyond eight
    // spare lists the memory is released.
    items_.clear();
    if (spare_lists.size() < most) spare_lists.push(std::move(items_));
}

void matched_rules::take_settings(const style_prop_bag& holder) {
    holder.get_style_set(style_set);
    holder.get_style_set_base(style_set_base);
    holder.get_content_isolate(content_isolate);
    holder.get_appearance(appearance);
}

void matched_rules::add_inherited(const style& parent) {
    items_.push({&parent, merge_parts::text | merge_parts::paragraph});
    take_settings(parent);
}

void matched_rules::add_rule(const style_prop_bag& holder, bool important_only, int layer) {
    items_.push({&holder, merge_parts::all, important_only, layer});
    take_settings(holder);
    important_count_ += holder.has_important();
}

void matched_rules::add_marked(const style_prop_bag& rule) {
    constexpr uint64_t spread = 0x9E3779B97F4A7C15u;
    marked_.push({&rule});
    // The xor makes the order of the rules irrelevant, and the shift leaves 24 bits of the
    // product, so the hash stays in the lower bits.
    pseudo_elements ^= unsigned(reinterpret_cast<uintptr_t>(&rule) * spread >> 40);
}

void matched_rules::merge(const matched_rules& other) {
    items_.push_range(other.items_);
    marked_.push_range(other.marked_);
    // Generated elements add up, while the hash bits are xored, as if add_marked had been called
    // here for the other's rules.
    const unsigned generated = (pseudo_elements | other.pseudo_elements) & pseudo_element::generated;
    pseudo_elements = generated | ((pseudo_elements ^ other.pseudo_elements) & ~pseudo_element::generated);
    important_count_ += other.important_count_;
    if (!other.style_set.is_empty()) style_set = other.style_set;
    if (other.content_isolate >= 0) content_isolate = other.content_isolate;
}

void matched_rules::apply_to(element_context& context, style& s) const {
    for (const item& i : items_) {
        if (!i.important_only) i.holder->apply(context, s, i.parts, false);
    }
    if (important_count_) each_important([&](const item& i) { i.holder->apply(context, s, i.parts, true); });
    s.pseudo_element_flags = pseudo_elements;
}

void matched_rules::apply_variables_to(element_context& context, style& s, const named_value_list* own) const {
    for (const item& i : items_) i.holder->apply_variables(context, s, false);
    // Between the two passes: a script's value beats normal declarations and loses to important
    // ones.
    if (own) {
        for (const named_value_list::item& variable : own->items()) s.set_variable(variable.name, variable.value);
    }
    if (important_count_) each_important([&](const item& i) { i.holder->apply_variables(context, s, true); });
}

// The first layer is the strongest here, and rules without one are the weakest.
template <class Function>
void matched_rules::each_important(Function apply) const {
    // Layers 1, 1, 2 and INT_MAX are applied as INT_MAX, 2, 1, 1, and rules of one layer keep
    // their order. Items with 0 before and after them keep their places; without layers the list
    // is walked as it stands.
    auto is_layered = [](const item& i) { return i.layer > 0 && i.layer < INT_MAX; };
    const item* layered = std::find_if(items_.begin(), items_.end(), is_layered);
    const item* end = std::find_if(layered, items_.end(), [](const item& i) { return !i.layer; });
    std::for_each(items_.begin(), layered, apply);
    for (const item* rest = end; rest != layered;) {
        const item* first = rest - 1;
        while (first != layered && first[-1].layer == first->layer) --first;
        std::for_each(first, rest, apply);
        rest = first;
    }
    std::for_each(end, items_.end(), apply);
}

bool matched_rules::apply_marked(element_context& context, style& s, mark_set marks) const {
    for (const item& i : marked_) i.holder->apply_if_marked(context, s, i.parts, marks);
    constexpr int selection = 1;
    if (marks.index_of(selection)) {
        if (s.text_selection_background_color.is_defined()) s.background_color = s.text_selection_background_color;
        if (s.text_selection_color.is_defined()) s.color = s.text_selection_color;
    }
    return has_marked() || marks.index_of(selection);
}

}  // namespace html
