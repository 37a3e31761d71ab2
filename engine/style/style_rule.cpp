/*
 * Lets a rule stand in for its declarations wherever a property bag is expected, and decides in
 * which order rules apply. Most calls go straight on to the declarations; the rule itself adds the
 * test for marks and a description for scripts. Sorting goes through less(), which asks for the
 * specificity; that is counted on the first call over the whole chain of compounds and then kept
 * in the rule.
 */
#include "style/style_rule.h"

#include "css/media_query.h"

#include <bit>

namespace html {

void style_def::apply(element_context& context, style& s, int parts, bool important) const {
    declarations->apply(context, s, parts, important);
}
void style_def::apply_variables(element_context& context, style& s, bool important) const {
    declarations->apply_variables(context, s, important);
}
void style_def::get_style_set(tool::string& out) const { declarations->get_style_set(out); }
void style_def::get_style_set_base(tool::string& out) const { declarations->get_style_set_base(out); }
void style_def::get_content_isolate(int& out) const { declarations->get_content_isolate(out); }
void style_def::get_appearance(int& out) const { declarations->get_appearance(out); }
bool style_def::has_important() const { return declarations->has_important(); }

// All or nothing: one missing mark and the rule writes nothing, while a rule without marks always
// applies. Only normal declarations are written. Marks are counted from 1.
void style_def::apply_if_marked(element_context& context, style& s, int parts, mark_set present) const {
    for (int i = 1; i <= marks.count(); ++i) {
        if (!present.index_of(marks.at(i))) return;
    }
    declarations->apply(context, s, parts, false);
}

tool::value style_def::definition() const {
    tool::value map = tool::value::make_map();
    map.set_item("type", tool::value::make_utf8("style-rule"));
    map.set_item("selector", selector_text);
    map.set_item("file", tool::value::make_utf8(file));
    map.set_item("lineNo", line_no);
    map.set_item("properties", declarations->properties_to_value());
    return map;
}

uint64_t style_def::count_specificity() const {
    // Set in every counted value, so that a chain worth nothing, such as "*", isn't 0 and doesn't
    // get counted again at each call.
    constexpr uint64_t is_counted = uint64_t(1) << 63;
    uint64_t ids = 0, classes = 0, elements = 0;
    for (const style_def* compound = this; compound; compound = compound->next.get()) {
        ids += !compound->id.is_empty();
        classes += uint64_t(compound->attribute_tests.size() + compound->marks.count() +
                            std::popcount(compound->state_masks[0]) + std::popcount(compound->state_masks[1]) +
                            !compound->lang.is_empty() + !compound->theme.is_empty() + compound->nth_child.is_set() +
                            compound->nth_last_child.is_set());
        elements += compound->tag > 0;
        for (const selector_test& test : compound->selector_tests) {
            uint64_t most = 0;
            // The selectors in parentheses are worth as much as the most specific of them; their
            // own counted bit is masked off before it could spill into the ids.
            for (const auto& selector : test.selectors) most = std::max(most, selector->specificity() & ~is_counted);
            if (!test.counts) continue;
            ids += most >> 32, classes += (most >> 16 & 0xFFFF) + test.place.is_set(), elements += most & 0xFFFF;
        }
    }
    // For "ul #nav" this is one id and one element, 1 << 32 | 1, plus the counted bit. That bit is
    // in both sides of a comparison and doesn't change the order.
    return specificity_ = ids << 32 | classes << 16 | elements | is_counted;
}

bool style_def::less(const style_def& a, const style_def& b) {
    // Subtracting 1 without a sign turns layer 0 into the largest number, which puts rules without
    // a layer last: layer 2 compares as 1, layer 0 as 4294967295.
    if (a.layer != b.layer) return unsigned(a.layer) - 1 < unsigned(b.layer) - 1;
    if (uint64_t x = a.specificity(), y = b.specificity(); x != y) return x < y;
    if (a.level != b.level) return a.level < b.level;
    // The rules of one sheet share the text of their key.
    if (a.origin.c_str() != b.origin.c_str()) {
        if (int order = a.origin.view().compare(b.origin.view())) return order < 0;
    }
    return a.sequence < b.sequence;
}

}  // namespace html
