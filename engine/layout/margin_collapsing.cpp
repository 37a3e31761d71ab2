/*
 * Works out the space between two neighbouring boxes, or between a box and the edge of its
 * container. For vertical gaps, margins are gathered by walking down through first or last
 * children for as long as nothing keeps theirs apart from the parent's, passing through empty
 * boxes on the way. Where a margin belongs to the container, the gap inside it comes out empty and
 * the container's own chain reports the margin instead, so it counts once. Flexible containers go
 * another way and add margins up. Chains found during a layout pass are kept per thread for the
 * rest of that pass.
 */
#include "layout/margin_collapsing.h"

#include "dom/vocabulary.h"
#include "layout/box_fitting.h"
#include "layout/floats.h"
#include "layout/text/inline_frames.h"
#include "layout/text/text_block.h"
#include "layout/used_sizes.h"
#include "layout/width_pass.h"
#include "style/rare_style.h"
#include "view/view.h"

#include <array>

namespace html::layout {

// The 0 in both lists lets each sign stand alone: 20 and 30 give 30, 20 and -5 give 15, -5 and -8
// give -8.
int collapse_margins(int a, int b) { return std::max({a, b, 0}) + std::min({a, b, 0}); }

namespace {

// Indices into the four-sided margin, padding and border arrays. The horizontal code below uses 2
// for the box before a gap and 0 for the one after.
constexpr int top = 1, bottom = 3;
// What an auto margin between two neighbours counts.
const size_v auto_gap(length_unit::pt, 12000);

gap add(gap a, gap b) { return {a.pixels + b.pixels, a.flex + b.flex}; }
// Flex weights don't add up here, the larger one wins: {10, 0} and {4, 500} merge to {10, 500},
// where add gives {14, 500}.
gap merge(gap a, gap b) { return {collapse_margins(a.pixels, b.pixels), std::max(a.flex, b.flex)}; }

// Nothing between the edge of the box and its content on this side.
bool is_open(const element& e, int side) {
    // The comparisons of overflow and position rest on the order of their enumerators, so a new
    // value must be put on the right side of visible or absolute.
    const style& s = e.used_style();
    return s.overflow_y.or_default() <= overflow::visible && !s.get_float() &&
           s.border_style[side].or_default() == border_style::none && s.padding[side].is_zero() &&
           s.position.or_default() < position::absolute && !s.rare->holds_floats.is_set();
}

// Its last margin lies within it then.
bool is_higher_than_content(const element& e) {
    const layout_record& l = e.layout();
    return e.used_style().min_height.is_defined() && l.height > gool::or_zero(l.min_content_height);
}

// What clears floats stands where they end. Without any, it is like all others. Those beside it may not be placed yet.
bool clears_floats(view& v, const element& e) {
    const int sides = e.used_style().clear.or_default();
    if (!sides) return false;
    if (const element* root = v.float_container; root && root->has_box()) {
        if (const floats_ctx* floats = root->layout().floats.get(); floats && floats->lowest_edge(sides) > 0)
            return true;
    }
    // Floats that come earlier among the items count even if the float context has no edge for
    // them yet. The clamp keeps the range valid when item_index doesn't fit the items: -1 gives an
    // empty range, and so false.
    const element* around = e.layout_parent();
    if (!around || !around->has_box()) return false;
    const tool::array<tool::handle<element>>& items = around->layout().items;
    return std::any_of(items.begin(), items.begin() + std::clamp(e.layout().item_index, 0, items.size()),
                       [&](const tool::handle<element>& item) { return item->float_side(v) != 0; });
}

// As high as the content.
bool has_open_height(const style& s) {
    return s.height.is_undefined_or_auto() || (s.height.is_intrinsic_keyword() && !s.aspect_ratio.is_set());
}

bool has_default_flow(const element& e) { return e.used_style().flow.or_default() == flow::default_; }

// What a table and its parts have between their cells stays there when a page makes blocks of them.
bool is_former_table_part(const element& e) {
    const tag::kind kind = tag::get_kind(e.tag);
    return kind >= tag::kind::table && kind <= tag::kind::table_row && e.used_style().display == display::block;
}

// A caption touches the border of its table. The room between cells begins within.
bool is_caption_of(view& v, const element& container, element& item) {
    return container.is_table() && table_part_of(item, item.used_style(v)) == tag::caption;
}

// Items that fail this test are passed over by the walks below: they neither add a margin nor end
// a chain.
bool is_beside_margins(view& v, element& item) {
    const style& s = item.used_style(v);
    return !s.is_hidden_or_collapsed() && !s.get_float() && !item.is_out_of_flow(v) && !is_blank_text(v, item);
}

}  // namespace

// The page itself and its body keep theirs apart.
bool shares_margin_with_child(const element& e, int side) {
    // The bottom side also needs an open height, since a set height can leave room between the
    // last child and the lower edge. The top has no such condition, because the first child begins
    // there whatever the height is.
    const style& s = e.used_style();
    const element* above = e.layout_parent();
    return e.tag != tag::body && !e.is_document() && !e.is_text_block() && is_open(e, side) &&
           (s.display == display::block || s.display == display::list_item) && !s.margin[side].is_flex() &&
           has_default_flow(e) && (!above || has_default_flow(*above)) && (side == top || has_open_height(s));
}

// When the levels run out the answer is false, so a box nested too deep counts as one with content
// and ends the chain that meets it.
bool is_empty_through(view& v, element& e, int levels) {
    // Deep in a page of boxes in boxes, each of them would look through all of those in it.
    if (!levels) return false;
    // A finished layout with some height settles the question without a look at the items.
    if (e.has_box() && e.is_layout_valid() && e.layout().height) return false;
    const style& s = e.used_style(v);
    if (s.display != display::block || e.ensure_layout(v) == flow_code::text) return false;
    return is_open(e, top) && is_open(e, bottom) && !clears_floats(v, e) &&
           (!s.min_height.is_defined() || s.min_height.is_zero()) && (has_open_height(s) || s.height.is_zero()) &&
           has_default_flow(e) && !e.behaviors() && e.tag != tag::br && !is_formatting_root(v, e) &&
           std::ranges::all_of(e.layout().items, [&](const tool::handle<element>& item) {
               return !is_beside_margins(v, *item) || is_empty_through(v, *item, levels - 1);
           });
}

namespace {

// What was found out about a box in this pass: in deep ones, each asks for all below it. Only what no later step of the
// pass can change is known; floats can.
class known_margins {
public:
    // Boxes share slots by uid modulo the table size: 5 and 1029 both use slot 5, as do the two
    // sides of one box. A later entry simply replaces an earlier one, which is why find compares
    // element, side and pass. Whether the slot may be used is settled here, because clears_floats
    // can change its answer once floats have been placed.
    known_margins(view& v, const element& e, int side)
        : slot_(slots()[unsigned(e.uid()) % slots().size()]), wanted_{e.uid(), side, pass_scope::current(), {}} {
        const element* root = v.float_container;
        const floats_ctx* floats = root && root->has_box() ? root->layout().floats.get() : nullptr;
        is_usable_ = pass_scope::is_running() && (!floats || floats->is_empty());
    }
    // The pointer leads into the shared slot, which another box may overwrite, so copy the margins
    // before anything else is asked.
    const joined_margins* find() const {
        const bool is_known =
            slot_.element == wanted_.element && slot_.side == wanted_.side && slot_.pass == wanted_.pass;
        return is_usable_ && is_known ? &slot_.margins : nullptr;
    }
    void keep(const joined_margins& margins) {
        if (!is_usable_) return;
        slot_ = wanted_;
        slot_.margins = margins;
    }

private:
    struct entry {
        int element = 0, side = 0;
        unsigned pass = 0;
        joined_margins margins;
    };
    // One table for each thread, so no lock is needed.
    static std::array<entry, 1024>& slots() {
        static thread_local std::array<entry, 1024> all;
        return all;
    }

    entry& slot_;
    const entry wanted_;
    bool is_usable_;
};

// Splits the margin by sign, so that joining can take the extremes of each: -7 becomes {0, -7}.
// is_fixed can only be cleared here, so one margin that depends on its context marks the whole
// chain.
joined_margins margin_of(view& v, element& e, int side, bool& is_fixed) {
    const size_v& margin = e.used_style(v).margin[side];
    is_fixed &= !margin.depends_on_context();
    const int px = get_margin(v, e, side);
    return {std::max(px, 0), std::min(px, 0), margin.flex_weight()};
}

// Expects a box for which is_empty_through holds. Its upper and lower margins meet, so both are
// joined, and so are those of all the boxes in it that count.
joined_margins get_empty_margins(view& v, element& e, bool& are_fixed) {
    joined_margins all = margin_of(v, e, top, are_fixed);
    all.add(margin_of(v, e, bottom, are_fixed));
    for (const tool::handle<element>& item : e.layout().items) {
        if (is_beside_margins(v, *item)) all.add(get_empty_margins(v, *item, are_fixed));
    }
    return all;
}

// Flexible margins stay inside the container, as does the upper margin of a child that clears
// floats.
bool belongs_to_container(view& v, const element& container, const element& child, int side,
                          const joined_margins& margin) {
    return !margin.flex && !(side == top && clears_floats(v, child)) && shares_margin_with_child(container, side);
}

// The margin of a box with those of its first or last descendants that meet it.
joined_margins margin_chain(view& v, element& e, int side, bool& is_fixed) {
    // Such a box has a chain of one: its own margin, without a look at its children.
    if (!shares_margin_with_child(e, side)) return margin_of(v, e, side, is_fixed);
    known_margins known(v, e, side);
    // is_fixed may stay as it is, since no other results than fixed ones are kept.
    if (const joined_margins* found = known.find()) return *found;
    joined_margins all = margin_of(v, e, side, is_fixed);
    // With a minimum height the answer hangs on the height of the box, which may still change
    // during the pass, so it isn't kept.
    if (side == bottom && e.used_style().min_height.is_defined()) {
        is_fixed = false;
        if (is_higher_than_content(e)) return all;
    }
    const tool::array<tool::handle<element>>& items = e.layout().items;
    // Walks inward from the given side. An empty child adds both its margins and lets the walk go
    // on; the first one with content adds its chain and ends it. With a bottom margin of 10, an
    // empty last child with 5 and 30, and a box with 20 before that, the result is 30.
    for (int i = 0; i < items.size(); ++i) {
        element& child = *items[side == top ? i : items.size() - 1 - i];
        if (!is_beside_margins(v, child)) continue;
        const bool is_empty = is_empty_through(v, child);
        const joined_margins inner =
            is_empty ? get_empty_margins(v, child, is_fixed) : margin_chain(v, child, side, is_fixed);
        if (belongs_to_container(v, e, child, side, inner)) all.add(inner);
        if (!is_empty) break;
    }
    if (is_fixed) known.keep(all);
    return all;
}

joined_margins margin_chain(view& v, element& e, int side) {
    bool is_fixed = true;
    return margin_chain(v, e, side, is_fixed);
}

}  // namespace

joined_margins get_margins_below(view& v, element& e) { return margin_chain(v, e, bottom); }

joined_margins get_empty_margins(view& v, element& e) {
    bool are_fixed = true;
    return get_empty_margins(v, e, are_fixed);
}

namespace {

// The block that a run of text begins or ends with, in whatever inline elements. Its margin lies within the text.
element* find_block_at_edge(view& v, element& text, int side) {
    // Goes down through plain inline elements, skipping spaces, hidden elements and those out of
    // the flow. Real text, a float or an inline element with a box of its own comes before any
    // block margin, so the answer is null then.
    element* at = text.is_synthetic() && text.is_text_block() ? &text : nullptr;
    while (at) {
        element* next = nullptr;
        const int count = at->child_count();
        for (int i = 0; i < count && !next; ++i) {
            node& n = *at->children()[size_t(side == top ? i : count - 1 - i)];
            if (n.is_space()) continue;
            next = n.as_element();
            if (!next) return nullptr;
            if (next->is_hidden(v) || next->is_out_of_flow(v)) next = nullptr;
        }
        if (!next || next->float_side(v)) return nullptr;
        const int kind = next->used_style(v).display;
        if (kind == display::block || kind == display::list_item) return next;
        if (!next->is_inline(v) || has_inline_box(next->used_style())) return nullptr;
        at = next;
    }
    return nullptr;
}

// The boxes of a flexible row or column keep their margins and the gap apart; automatic margins take what is left.
gap add_vertical_margins(view& v, element& container, element* before, element* after) {
    // A missing neighbour counts as an empty gap. Nothing collapses here: margins of 10 and 20
    // with a row gap of 5 make 35.
    auto margin_of = [&](element* e, int side) {
        if (!e) return gap();
        const size_v& margin = e->used_style(v).margin[side];
        return gap{get_margin(v, *e, side), margin.is_auto() ? 10 : margin.flex_weight()};
    };
    gap between = add(margin_of(before, bottom), margin_of(after, top));
    const size_v& row_gap = container.used_style().border_spacing_y;
    if (!before || !after || !row_gap.is_defined()) return between;
    return add(between, {to_pixels(v, container, row_gap, axis::vertical, 0), row_gap.flex_weight()});
}

}  // namespace

element* find_legend(view& v, const element& fieldset) {
    if (fieldset.tag != tag::fieldset || !has_default_flow(fieldset)) return nullptr;
    // Only the first item that counts can be the legend; one that follows other content is treated
    // like any other box.
    for (const tool::handle<element>& item : fieldset.layout().items) {
        if (is_beside_margins(v, *item)) return item->tag == tag::legend ? item.get() : nullptr;
    }
    return nullptr;
}

gap collapse_vertical_margins(view& v, element& container, element* before, element* after, joined_margins joined) {
    if (is_in_flex_mode(container)) return add_vertical_margins(v, container, before, after);
    // A legend begins at its fieldset's upper edge. The padding comes after it.
    if (element* legend = find_legend(v, container)) {
        // The gap before the legend is negative and pulls it up over padding and border: with 10
        // and 2 it is -12. The padding then follows the legend, and margins are added to it
        // without collapsing: 10, a legend margin of 4 and a next margin of 6 make 20.
        const layout_record& l = container.layout();
        const int padding = l.padding.top + l.inner_padding.top;
        if (after == legend) return {-padding - l.border_widths.top - l.inner_border_widths.top};
        if (before == legend)
            return {padding + margin_chain(v, *legend, bottom).pixels() +
                    (after ? margin_chain(v, *after, top).pixels() : 0)};
    }
    // joined already holds the margins of empty boxes in between, so those take part in the same
    // maximum and minimum.
    if (before) joined.add(margin_chain(v, *before, bottom));
    if (after) joined.add(margin_chain(v, *after, top));
    // The container's own chain includes this margin, and a gap here as well would count it twice.
    if (!before && after && belongs_to_container(v, container, *after, top, joined)) return {};
    if (before && !after && belongs_to_container(v, container, *before, bottom, joined)) return {};
    // The margin of a block at the edge of a text is part of the text's height already. It takes
    // part in the joining and is then taken off: 20 above a text that begins with a margin of 16
    // leaves a gap of 4, so the distance is 20 in all. Two such texts with 16 each get 16 - 32 =
    // -16 and overlap by that much.
    int within = 0;
    auto join_margin_in_text = [&](element* text, int side) {
        element* block = before && after ? find_block_at_edge(v, *text, side) : nullptr;
        if (!block) return;
        const int margin = get_margin(v, *block, side);
        joined.add({std::max(margin, 0), std::min(margin, 0), 0});
        within += margin;
    };
    join_margin_in_text(before, bottom);
    join_margin_in_text(after, top);
    gap between = {joined.pixels() - within, joined.flex};
    // Looks at the own margins of the two neighbours, not at those of their descendants, and
    // leaves a gap that is flexible already alone.
    bool meets_auto = before && after && between.flex == 0 &&
                      (after->used_style().margin[top].is_auto() || before->used_style().margin[bottom].is_auto());
    if (meets_auto) between = merge(between, {to_pixels(v, container, auto_gap, axis::vertical, 0), 0});
    // Merged rather than added, unlike in flexible containers: a row gap of 8 and a margin of 5
    // leave 8.
    if (const size_v& row_gap = container.used_style().border_spacing_y;
        row_gap.is_defined() && before && after && !is_former_table_part(container) &&
        !is_caption_of(v, container, *before) && !is_caption_of(v, container, *after))
        between = merge(between, {to_pixels(v, container, row_gap, axis::vertical, 0), row_gap.flex_weight()});
    return between;
}

// Pixels come from the margins in the layout record, so these must have been worked out before
// this is called. There is no descent into children: only the two boxes themselves count.
gap collapse_horizontal_margins(view& v, element& container, element* before, element* after) {
    auto margin_of = [](element* e, int side) {
        return e ? gap{e->layout().margins[side], e->used_style().margin[side].flex_weight()} : gap();
    };
    // The same function joins the margins and then the column gap: margins of 10 and 6 with a gap
    // of 8 make 24 when added, 10 when merged.
    auto join = is_in_flex_mode(container) ? add : merge;
    gap between = join(margin_of(before, 2), margin_of(after, 0));
    if (const size_v& column_gap = container.used_style().border_spacing_x;
        column_gap.is_defined() && before && after) {
        int width = get_client_size(container).width;
        between =
            join(between, {to_pixels(v, container, column_gap, axis::horizontal, width), column_gap.flex_weight()});
    }
    return between;
}

}  // namespace html::layout
