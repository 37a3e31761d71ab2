/*
 * Brings a laid out text block up to date after an edit without a layout of what is around it.
 * update_text patches the characters and runs in place and has the stretch between two line breaks
 * placed anew; it asks for a block of fixed size whose text is shown as written. update_paragraph
 * shapes the whole paragraph again at its old width and accepts the result when the height of the
 * content is the same. Both answer false when the shortcut doesn't hold, and that can be after
 * they have changed the flow.
 */
#include "layout/text/text_editing.h"

#include "graphics/skia/paragraph_fonts.h"
#include "layout/floats.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

namespace {

// What is shown as it is written, unit by unit.
bool is_plain_mapping(const style& s) {
    return !s.collapses_white_space() && s.text_transform.or_default() == text_transform::none;
}

// Refuses NUL, which stands for an element in the text, carriage returns, and halves of pairs
// without their partner. D83D DE00 passes as one pair and both units are skipped; DE00 alone
// fails.
bool is_sound(std::u16string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
        const char16_t c = text[i];
        if (!c || c == '\r') return false;
        if (c < 0xD800 || c >= 0xE000) continue;
        const bool is_pair = c < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000;
        if (!is_pair) return false;
        ++i;
    }
    return true;
}

// Whether the block's size along this axis comes from its style or its behavior, so that other
// text can't change it.
bool has_own_size(view& v, element& e, const size_v& declared, layout::axis a) {
    if (declared.is_undefined_or_auto()) return gool::is_set(layout::get_behavior_size(v, e, a));
    return !declared.is_intrinsic_keyword();
}

// Where the node's characters begin in the text of the block; −1 when they don't stand there one by one.
int find_base(const text_flow& flow, const node& source, int length) {
    const text_run* first =
        std::find_if(flow.runs.begin(), flow.runs.end(), [&](const text_run& run) { return run.source == &source; });
    // The length is that of the node before the edit, as the runs still describe that text.
    if (first == flow.runs.end() || first->node_offset || !length) return -1;
    const text_run* last = flow.run_at(first->text_start + length - 1);
    // First and last unit must be equally far apart in the node and in the text. With the first
    // run at 10, a last run with node offset 4 has to start at 14; if it starts at 13, a unit was
    // left out between them, and the answer is −1.
    return last && last->source == &source && last->node_offset + first->text_start == last->text_start
               ? first->text_start
               : -1;
}

// Stretches of the node that have the same marks.
void add_runs(tool::array<text_run>& runs, const text& source, int base, int from, int to) {
    while (from < to) {
        const mark_set marks = source.get_marks(from);
        // Without marks the rest is one stretch. With marks on units 2 and 3, the range from 0 to
        // 5 becomes three runs: 0 to 2, 2 to 4 and 4 to 5.
        int end = source.has_marks() ? from + 1 : to;
        while (end < to && source.get_marks(end) == marks) ++end;
        text_run* last = runs.is_empty() ? nullptr : &runs.back();
        // Goes on with the run before it where the marks are the same, so that typing doesn't add
        // a run for each letter.
        if (last && last->source == &source && last->marks == marks)
            last->length += end - from;
        else
            runs.push({from, base + from, end - from, marks, const_cast<text*>(&source)});
        from = end;
    }
}

// Cuts the removed units out of the runs, puts new runs in their place and shifts what is behind.
// A run of 10 units from 0, with 2 removed at 4 and 3 inserted, keeps 4 units in front; its last 4
// units now start at 7. The node has its new text already, since the marks of the new units are
// read from it.
void update_runs(text_flow& flow, const text& source, int base, int from, int removed, int inserted) {
    const int at = base + from, by = inserted - removed;
    tool::array<text_run> runs;
    runs.reserve(flow.runs.size() + 2);
    bool is_added = false;
    auto add_new = [&] {
        // Three places below ask for the new runs, and the first of them to be reached adds them:
        // before a run that starts at the edit or behind it, inside the run that the edit cuts, or
        // at the very end.
        if (!std::exchange(is_added, true)) add_runs(runs, source, base, from, from + inserted);
    };
    for (const text_run& run : flow.runs) {
        const int before = std::clamp(at - run.text_start, 0, run.length);
        const int behind = std::clamp(run.text_end() - at - removed, 0, run.length);
        if (run.text_start >= at) add_new();
        if (before) runs.push(run), runs.back().length = before;
        if (run.text_end() > at) add_new();
        if (!behind) continue;
        text_run rest = run;
        rest.length = behind;
        rest.text_start = run.text_end() - behind + by;
        // Offsets shift in the edited node alone; runs of other nodes move in the text but keep
        // their place in their node.
        rest.node_offset = run.node_offset + run.length - behind + (run.source == &source ? by : 0);
        text_run* last = runs.is_empty() ? nullptr : &runs.back();
        if (last && last->source == rest.source && last->marks == rest.marks)
            last->length += behind;
        else
            runs.push(rest);
    }
    add_new();
    flow.runs = std::move(runs);
    for (text_flow::inline_element& e : flow.inline_elements) {
        // The edited node is a child of the block itself, so the edit lies before or behind an
        // inline element and not within one.
        if (e.start >= at + removed) e.start += by, e.end += by;
    }
}

void replace_units(tool::ustring& all, int at, int removed, std::u16string_view with) {
    const int by = int(with.size()) - removed, length = all.length();
    // Grows before the tail moves and shrinks after it, so that the tail is inside the string both
    // times. In "abcdef", with one unit replaced by "XY" at 2, "def" moves from 3 to 4, and the
    // result is "abXYdef".
    if (by > 0) all.set_length(length + by);
    char16_t* units = all.mutable_chars();
    std::char_traits<char16_t>::move(units + at + with.size(), units + at + removed, size_t(length - at - removed));
    std::copy(with.begin(), with.end(), units + at);
    if (by < 0) all.set_length(length + by);
}

// What layout found out of the whole text. False when lines have other room than before.
bool update_record(view& v, element& block, const text_flow& flow, const line_rules& rules, int height) {
    layout_record& l = block.layout();
    const style& s = block.used_style();
    const bool breaks_words = s.word_wrap == overflow_wrap::anywhere || s.word_break == word_break::break_all;
    const gool::insets inner = l.inner_insets();
    int room = l.width;
    if (!rules.wraps) {
        for (const placed_line& line : flow.paragraph->lines())
            room = std::max(room, int(std::ceil(line.width)) + inner.horizontal());
        // Longer lines from the right would stick out at the left, but the extent below begins at
        // the inner edge.
        if (rules.from_right && room > l.width) return false;
    } else if (!breaks_words) {
        const int shares = layout::get_horizontal_inner_shares(v, block);
        const int least = int(std::ceil(flow.paragraph->min_content_width())) + inner.horizontal() - shares;
        // The old least width counts as well as the new one. If it was 120 in a width of 100 and
        // is now 80, the long word is gone, but the lines were placed with it sticking out, so the
        // answer is still false.
        if (std::max(least, std::exchange(l.min_content_width, least)) + shares > l.width) return false;
    }
    l.content_extent = {inner.left, inner.top, room - l.scrollbar_room().horizontal() - inner.right,
                        height - inner.bottom};
    l.min_content_height = l.max_content_height = height;
    layout::update_scrollbars(v, block);
    return true;
}

// Only the lines that have changed: the others stand where they did.
void repaint_lines(view& v, element& block, const text_flow& flow, const text_change& change) {
    const tool::array<placed_line>& lines = flow.paragraph->lines();
    auto line_at = [&](int position) {
        // The first line that starts at the position or behind it. Both ends of the change are
        // starts of lines, as they follow a line break or are the start of the text; the line
        // before the one at new_end is therefore the last that changed.
        return std::partition_point(lines.begin(), lines.end(),
                                    [position](const placed_line& l) { return l.start < position; });
    };
    const placed_line &first = *line_at(change.start), &last = line_at(change.new_end)[-1];
    const gool::rect box = layout::get_client_box(v, block);
    // Positions are fractions cut to whole pixels, hence one more pixel above and below.
    gool::rect area{0, int(first.y) - 1, std::max(box.right, block.layout().content_extent.right),
                    int(last.y + last.height) + 1};
    // From content coordinates back to those of the element, so the offset is taken off.
    v.refresh_element(block, area.translated(gool::point() - block.layout().content_offset));
}

}  // namespace

namespace {

// Nobody has another size or place unless the height of the block is another one.
bool only_height_counts(view& v, element& block) {
    // Goes up until a layout boundary or the root. On the way there must be plain blocks in a
    // column, without floats or widths that follow from their content: there, other text can reach
    // the outside through its height alone.
    for (element* e = &block; !e->is_view_root(); e = e->layout_parent()) {
        if (!e->layout_parent() || !e->has_box() || !e->has_style() || !e->is_layout_valid()) return false;
        // The block itself doesn't count as a boundary, and a boundary above it needs no look at
        // its style.
        if (e != &block && layout::is_layout_boundary(*e)) return true;
        const style& s = e->used_style();
        const bool is_block = s.display == display::block || s.display == display::list_item;
        const bool is_in_column = e == &block || e->flow().code() == flow_code::block;
        const floats_ctx* floats = e->layout().floats.get();
        if (!is_block || !is_in_column || e->is_out_of_flow(v) || e->float_side(v) || s.width.is_intrinsic_keyword() ||
            (floats && !floats->floats().empty()))
            return false;
    }
    return true;
}

}  // namespace

bool update_paragraph(view& v, element& block) {
    text_flow* flow = block.has_layout() && block.has_box() ? block.layout().text.get() : nullptr;
    if (!flow || flow->in_layout || v.laying_out() || !only_height_counts(v, block)) return false;
    layout_record& l = block.layout();
    // Noted before the sizes are dropped, to compare with and to set again.
    const int width = l.width, height = l.height, content_height = l.min_content_height;
    flow->paragraph.reset();
    flow->spell_checked = false;
    // ensure_text keeps the widths when it finds no paragraph, so they have to be dropped here.
    l.drop_intrinsic_sizes();
    block.set_width(v, width);
    // Another height would move what is around the block, and a word wider than the block would
    // stick out.
    if (layout::get_min_content_height(v, block) != content_height || l.min_content_width > width) return false;
    block.set_height(v, height);
    v.refresh_element(block);
    return block.is_layout_valid();
}

bool update_text(view& v, element& block, const text& source, int from, int removed, int inserted) {
    text_flow* flow = block.has_layout() && block.has_box() ? block.layout().text.get() : nullptr;
    if (!flow || !flow->paragraph || flow->in_layout || flow->is_empty_placeholder || !block.has_style()) return false;
    const style& s = block.used_style();
    shaped_text& paragraph = *flow->paragraph;
    const line_rules rules = make_line_rules(v, block);
    const bool is_current = flow->built_style == block.used_style_handle() &&
                            flow->built_fonts == xskia::assets().generation() && block.is_layout_valid() &&
                            !paragraph.lines().is_empty();
    // Units can be patched one by one where the text is shown as written, holds no boxes and isn't
    // cut short by an ellipsis or a limit of lines.
    const bool is_simple = is_plain_mapping(s) && source.parent() == &block && paragraph.objects().is_empty() &&
                           flow->positioned.is_empty() && rules.is_written_in && !rules.ellipsis &&
                           rules.max_lines == INT_MAX;
    if (!is_current || !is_simple || !has_own_size(v, block, s.width, layout::axis::horizontal) ||
        !has_own_size(v, block, s.height, layout::axis::vertical))
        return false;
    const std::u16string_view now = source.chars();
    const int base = find_base(*flow, source, int(now.size()) + removed - inserted);
    if (base < 0) return false;

    // From the start of its line to the end of the line that the change reaches.
    const std::u16string_view old = flow->characters.view();
    // The search goes back from the unit before the edit. In "ab\ncd\nef", one unit inserted at 4
    // gives a start of 3, an old end of 6 and a new end of 7. Without a unit before the edit there
    // is nothing to search.
    const size_t at = size_t(base + from), break_before = at ? old.rfind(u'\n', at - 1) : old.npos;
    // Begins behind the removed units, so a line break among them joins its two lines into one
    // stretch.
    const size_t break_behind = old.find(u'\n', at + size_t(removed));
    text_change change;
    change.start = break_before == old.npos ? 0 : int(break_before) + 1;
    change.old_end = int(break_behind == old.npos ? old.size() : break_behind + 1);
    change.new_end = change.old_end - removed + inserted;
    // The last space of all is another character, so that it has its width.
    if (break_behind == old.npos || change.new_end <= change.start) return false;
    // The stretch may begin before this node or end behind it; what is looked at is the node's own
    // part.
    const int first_unit = std::max(0, change.start - base);
    if (!is_sound(
            now.substr(size_t(first_unit), size_t(std::min(int(now.size()), change.new_end - base) - first_unit))))
        return false;

    // From here on the flow is changed, and old, a view of these characters, mustn't be read
    // again.
    replace_units(flow->characters, int(at), removed, now.substr(size_t(from), size_t(inserted)));
    update_runs(*flow, source, base, from, removed, inserted);
    flow->spell_checked = false;
    // Read now, because update_record overwrites it.
    const int old_height = block.layout().min_content_height;
    const int height = place_change(v, block, *flow, change);
    if (!update_record(v, block, *flow, rules, height)) return false;
    // With the same height the other lines stand where they did, and the changed ones are enough.
    if (height == old_height)
        repaint_lines(v, block, *flow, change);
    else
        v.refresh_element(block);  // also its bars
    return true;
}

}  // namespace html
