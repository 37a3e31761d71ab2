/*
 * Restyles text that is marked as the first letter or first line of a block. It collects the
 * blocks whose text begins with the element's, climbing from the innermost, then applies their
 * marked rules from the outermost inwards, so that the inner block has the last word. Line rules
 * run before letter rules, which thus build on the line's style. They work on a copy of the
 * block's style, and what they change there is passed on; letter rules write straight into the
 * given style.
 */
#include "style/first_text.h"

#include "dom/document.h"
#include "dom/made_elements.h"
#include "layout/layout_record.h"
#include "style/evaluation_context.h"
#include "style/field_operations.h"
#include "style/length_resolution.h"
#include "style/matched_rules.h"
#include "style/style_codes.h"

namespace html {

namespace {

using tool::byte_set8;

// Nodes that are neither element nor text count as blank. Only characters up to the space are
// skipped, so a no-break space (U+00A0) already is text.
bool is_before_text(view& v, const node& n) {
    if (element* e = const_cast<node&>(n).as_element())
        return e->is_hidden(v) || e->is_out_of_flow(v) || e->float_side(v);
    const std::u16string_view text = n.is_text() ? n.chars().view() : std::u16string_view();
    return std::all_of(text.begin(), text.end(), [](char16_t c) { return c <= ' '; });
}

// The blocks whose text begins with that of the element, the innermost first.
tool::array<element*> blocks_around(view& v, element& e) {
    tool::array<element*> all;
    for (element* block = &written_block(v, e); block; block = block->parent()) {
        all.push(block);
        const int display_code = block->used_style(v).display.or_default();
        const element* above = block->parent();
        if (!above || (display_code != display::block && display_code != display::list_item)) break;
        const auto children = above->children();
        const auto first = std::find_if(children.begin(), children.end(),
                                        [&](const tool::handle<node>& n) { return !is_before_text(v, *n); });
        // Climbing ends where something visible precedes the block: if a div has "Hi" before its
        // p, the rules of the div don't reach the text of the p.
        if (first == children.end() || first->get() != block) break;
    }
    return all;
}

// Whether rules of the block are about text under this mark.
bool apply_rules(view& v, element& block, element& e, uint8_t mark, style& s) {
    document& page = *block.get_document();
    matched_rules rules;
    page.styles().master().collect_matching_rules(page, block, rules);
    page.styles().collect_matching_rules(page, block, rules);
    byte_set8 marks;
    marks.add(mark);
    element_context context(&v, &page, e, &s);
    const size_v around = s.font_size;
    if (!rules.apply_marked(context, s, marks)) return false;
    // Relative sizes count from the size before these rules. For a letter, 2em over 10px gives
    // 20px, and 2em of an inner block then makes 40px of it.
    if (!(s.font_size == around)) s.font_size = resolve_font_size(s.font_size, v, e, around);
    return true;
}

// The line lies around its elements: they keep what they have of their own.
bool take_line_style(view& v, element& block, const style& own, style& s) {
    const style& usual = block.used_style(v);
    const tool::handle<style> line = new style(usual);
    if (!apply_rules(v, block, block, mark_registry::first_line(), *line)) return false;
#define TAKE_CHANGED(type, name) \
    if (!fields::equal(line->name, usual.name) && fields::equal(own.name, usual.name)) s.name = line->name;
    CHAR_STYLE_FIELDS(TAKE_CHANGED)
    if (own.background_color.is_transparent() || &own == &usual) s.background_color = line->background_color;
    return true;
}

}  // namespace

bool apply_first_text_rules(view& v, element& e, byte_set8 marks, style& s) {
    const bool is_letter = marks.index_of(mark_registry::first_letter());
    const bool is_line = marks.index_of(mark_registry::first_line());
    if (!is_letter && !is_line) return false;
    const tool::array<element*> blocks = blocks_around(v, e);
    const tool::handle<const style> own = e.used_style_handle();
    bool any = false;
    // The comparison is with own, not with s: s already holds what outer blocks have changed, and
    // that must not pass for the element's own.
    for (int i = blocks.size(); is_line && i-- > 0;) any |= take_line_style(v, *blocks[i], *own, s);
    for (int i = blocks.size(); is_letter && i-- > 0;)
        any |= apply_rules(v, *blocks[i], e, mark_registry::first_letter(), s);
    return any;
}

}  // namespace html
