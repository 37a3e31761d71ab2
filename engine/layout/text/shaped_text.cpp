/*
 * Measures the text of a block as words, breaks these into lines and answers questions about
 * widths and places. Each stretch between forced breaks is tried as plain text first, and glyphs
 * are made only where that fails; both ways end in the same words, which the line breaker then
 * reads. Placing goes from a filled line through its height to a placed one, then to the objects
 * in it. After an edit, only the changed stretch takes this path, and the lines behind it are
 * shifted. Words, parts, lines and objects must stay in the order of their positions, since they
 * are found by binary search.
 */
#include "layout/text/shaped_text.h"

#include "foundation/patience.h"
#include "layout/text/line_breaks.h"
#include "layout/text/plain_text.h"
#include "layout/text/text_styles.h"
#include "style/rare_style.h"

namespace html {

using skia::textlayout::TextAlign;

namespace {

// Counts from 1, so 0 is left for texts without lines and for empty slots of the cache. Both
// belong to the thread.
unsigned next_placement() {
    static thread_local unsigned last = 0;
    return ++last;
}

}  // namespace

shaped_text::shaped_text(view& v, element& block, const text_flow& flow, tool::array<inline_object> objects)
    : block_(block), flow_(flow), objects_(std::move(objects)) {
    block_measures measures(v, block);
    strut_ = measures.of_block().height;
    // Collected in the memory of the text before, if that isn't still being measured. It keeps as much as it needs.
    static thread_local text_words spare;
    text_words collected = std::exchange(spare, text_words());
    add_words(measures, 0, flow.characters.length(), collected, complex_);
    constexpr int long_text = 100'000;
    // Long texts take the memory along instead of copying it, so the thread doesn't hold on to a
    // huge spare.
    if (collected.length() > long_text) {
        words_ = std::move(collected);
        return;
    }
    words_ = collected;
    collected.clear();
    spare = std::move(collected);
}

// Behind the next line break. Most texts have none.
static size_t find_line_end(std::u16string_view text, size_t from) {
    // Blocks of 16 without a break are skipped whole; what remains is searched one by one. The
    // break belongs to its line: in "ab\ncd", 0 leads to 3, and 3 to 5, the end of the text.
    constexpr size_t at_once = 16;
    auto has_break = [&](size_t at) {
        bool found = false;
        for (size_t i = 0; i < at_once; ++i) found |= text[at + i] == u'\n';
        return found;
    };
    while (from + at_once <= text.size() && !has_break(from)) from += at_once;
    while (from < text.size() && text[from] != u'\n') ++from;
    return std::min(from + 1, text.size());
}

// Line by line, as the text itself ends them.
void shaped_text::add_words(block_measures& measures, int from, int to, text_words& words, parts& complex) const {
    static thread_local plain_text plain;
    plain.begin(measures, flow_, from, to);
    const std::u16string_view text = flow_.characters.view();
    for (size_t start = size_t(from), end; start < size_t(to); start = end) {
        // Once patience is over, all that is left becomes one stretch. If it isn't plain, it gets
        // a single word without width below, so the words still cover the text to its end and the
        // loop finishes.
        end = tool::patience::is_over() ? size_t(to) : find_line_end(text, start);
        if (plain.add_words(int(start), int(end), objects_, words)) continue;
        if (tool::patience::is_over() || is_endless(int(start), int(end))) {
            words.begin_part(strut_);
            words.add(int(end), 0, false);
            words.end_word(text[end - 1] == u'\n' ? word_end::must_break : word_end::may_break);
            continue;
        }
        // Added in the order of their starts, as find_complex needs them.
        complex.push_back(
            std::make_unique<glyph_lines>(measures.in_view(), block_, flow_, objects_, int(start), int(end)));
        complex.back()->add_words(block_, text, plain, objects_, words);
    }
}

// The cache outlives the text. Glyphs under a placement that nobody asks for again would only fill
// its slots.
shaped_text::~shaped_text() { forget_glyphs(); }

// ---- Widths

void shaped_text::measure() {
    if (min_width_ >= 0) return;
    min_width_ = max_width_ = 0;
    words_.fit_tabs(objects_, &inline_object::max_width, first_indent_);
    // group is what can't be broken, line is all up to a forced break. A space counts only once
    // something follows it: with an indent of 10, a word of 20, a space of 5 and a word of 30, the
    // groups are 30 and 30 and the line is 65. So the least width is 30, the greatest 65.
    float group = first_indent_, group_space = 0, line = first_indent_, space = 0;
    for (const text_word& w : words_.all()) {
        const inline_object* o = w.object >= 0 ? &objects_[w.object] : nullptr;
        const bool is_alone = o && o->is_block;
        if (is_alone) line = space = group = group_space = 0;
        line += space + (o ? o->max_width : w.width);
        space = w.space_width;
        // A float widens the line but doesn't join the words around it, so its least width stands
        // alone.
        if (o && o->floats) {
            min_width_ = std::max(min_width_, o->min_width);
        } else {
            group += group_space + (o ? o->min_width : w.width);
            group_space = w.space_width;
        }
        min_width_ = std::max(min_width_, group);
        max_width_ = std::max(max_width_, line);
        if (w.after != word_end::joined || is_alone) group = group_space = 0;
        if (w.after == word_end::must_break || is_alone) line = space = 0;
    }
    // Tabs were fitted to the greatest widths of the objects. The lines already placed need them
    // as they were.
    if (!lines_.is_empty()) words_.fit_tabs(objects_, &inline_object::width, first_indent_);
}

float shaped_text::min_content_width() {
    measure();
    return min_width_;
}

float shaped_text::max_content_width() {
    measure();
    return max_width_;
}

float shaped_text::widest_character(view& v) {
    float widest = 0;
    block_measures measures(v, block_);
    for (const text_word& w : words_.all()) {
        if (w.object >= 0) widest = std::max(widest, objects_[w.object].min_width);
        // Characters are measured only in words wider than the widest found so far. Edges count
        // from the start of the word: 8, 20 and 26 mean widths of 8, 12 and 6.
        if (w.object >= 0 || w.width <= widest) continue;
        float before = 0;
        for (const line_breaker::edge& e : measure_characters(measures, w)) {
            widest = std::max(widest, e.x - before);
            before = e.x;
        }
    }
    return widest;
}

// The text's own widths come from the limits of objects, not from these sizes, so they stay known.
// Lines stay as they are until they are placed again.
void shaped_text::resize_object(int index, float width, float height, float baseline) {
    inline_object& o = objects_[index];
    o.width = width;
    o.height = height;
    o.baseline = baseline;
}

void shaped_text::set_object_limits(int index, float min_width, float max_width) {
    objects_[index].min_width = min_width;
    objects_[index].max_width = max_width;
    min_width_ = -1;
}

void shaped_text::set_first_indent(float indent) {
    first_indent_ = indent;
    min_width_ = -1;
}

// ---- Lines

float shaped_text::place_lines(view& v, line_guide& guide, const line_rules& rules) {
    // Comes before the new number and the clearing, since it needs the old ones to find the
    // glyphs.
    forget_glyphs();
    placement_ = next_placement();
    lines_.clear();
    lines_.reserve(1);  // most texts have no more
    all_heights_ = 0;
    words_.fit_tabs(objects_, &inline_object::width, first_indent_);
    for (const auto& part : complex_) part->clear_lines(objects_, words_);
    // Every box counts as cut off until a line places it. Those behind the last allowed line or an
    // ellipsis simply stay so.
    for (inline_object& o : objects_) o.is_cut_off = o.has_box();
    block_measures measures(v, block_);
    line_breaker breaker(words_, objects_, guide, rules,
                         [&](const text_word& w) { return measure_characters(measures, w); });
    constexpr int most_tries = 3;  // each may make the line higher
    float y = guide.first_line_y();
    while (!breaker.is_done() && lines_.size() < rules.max_lines && !(lines_.size() && tool::patience::is_over())) {
        filled_line line = breaker.fill_line(y);
        // How high a line is shows only when it is filled, and beside floats a higher one may not
        // fit. Then its words are given back and filled again from the same y. After the third
        // time the line is taken without asking.
        for (int tries = 0; tries < most_tries && guide.is_beside_floats() && line.cut_off == 0; ++tries) {
            if (guide.has_room(line.y, height_of(line.start, line.end, line.ends_hard).height())) break;
            breaker.go_back(line);
            line = breaker.fill_line(y);
        }
        y = guide.end_line(line.end, line.y + add_line(v, line, rules));
    }
    for (const auto& part : complex_) part->place_objects(objects_);
    // Objects at the top or bottom edge need the final height of their line, so their top is set
    // last. In a line at 40 that is 30 high, an object of 12 goes to 40 or to 58.
    for (inline_object& o : objects_) {
        const int number = o.is_at_edge() ? line_at(o.position) : -1;
        if (number < 0) continue;
        const placed_line& line = lines_[number];
        const bool is_top = o.alignment == skia::textlayout::PlaceholderAlignment::kTop;
        o.placed.offsetTo(o.placed.left(), is_top ? line.y : line.y + line.height - o.height);
    }
    return y;
}

// Both ends of the change have to be where lines start, and at least one line must start before
// old_end, as the line above it gives the old bottom. Positions behind the change shift by the
// difference in length: if 10 to 15 becomes 10 to 18, a line at 15 moves to 18.
float shaped_text::exchange_lines(view& v, const text_change& c, line_guide& guide, const line_rules& rules) {
    const int by = c.new_end - c.old_end;
    forget_glyphs();
    placement_ = next_placement();
    min_width_ = -1;
    all_heights_ = 0;

    text_words fresh(c.start);
    parts made;
    block_measures measures(v, block_);
    add_words(measures, c.start, c.new_end, fresh, made);
    fresh.fit_tabs(objects_, &inline_object::width, c.start ? 0 : first_indent_);
    for (const auto& part : made) part->fit_tabs(fresh);
    words_.replace(c.start, c.old_end, fresh);
    auto complex_at = [&](int position) {
        return std::partition_point(complex_.begin(), complex_.end(),
                                    [position](const auto& part) { return part->start() < position; });
    };
    auto behind = complex_.erase(complex_at(c.start), complex_at(c.old_end));
    behind = complex_.insert(behind, std::move_iterator(made.begin()), std::move_iterator(made.end())) +
             std::ptrdiff_t(made.size());
    // Kept as an index for later: how far these parts move down is known only when the new lines
    // are placed.
    const auto moved = behind - complex_.begin();
    for (; behind != complex_.end(); ++behind) (*behind)->move(by, 0);

    // Unlike the member of this name, gives the first line that starts at the position or behind
    // it.
    auto line_at = [&](int position) {
        return std::partition_point(lines_.begin(), lines_.end(),
                                    [position](const placed_line& l) { return l.start < position; });
    };
    const placed_line *first = line_at(c.start), *next = line_at(c.old_end);
    const float old_bottom = next[-1].y + next[-1].height;
    float y = first == lines_.begin() ? guide.first_line_y() : first[-1].y + first[-1].height;
    // Copied before the resize, which drops these lines from the array that next points into.
    const tool::array<placed_line> rest(tool::slice<placed_line>(next, size_t(lines_.end() - next)));
    lines_.resize(int(first - lines_.begin()));
    line_breaker breaker(words_, objects_, guide, rules,
                         [&](const text_word& w) { return measure_characters(measures, w); });
    breaker.start_at(words_.word_at(c.start), lines_.size());
    for (const int end = words_.word_at(c.new_end); breaker.next_word() < end;) {
        const filled_line line = breaker.fill_line(y);
        y = line.y + add_line(v, line, rules);
    }
    // If the old lines ended at 140 and the new ones end at 160, all that follows moves down by
    // 20.
    const float down = y - old_bottom;
    for (placed_line line : rest) {
        line.y += down, line.baseline += down;
        line.start += by, line.end += by, line.end_with_break += by;
        lines_.push(line);
    }
    for (auto part = complex_.begin() + moved; part != complex_.end(); ++part) (*part)->move(0, down);
    return lines_.back().y + lines_.back().height;
}

std::vector<line_breaker::edge> shaped_text::measure_characters(block_measures& measures, const text_word& w) {
    const glyph_lines* part = find_complex(w.start);
    std::vector<line_breaker::edge> edges =
        part ? part->edges(w.start, w.spaces) : measure_plain_characters(measures, flow_, w.start, w.spaces);
    // A divisible word may still forbid some places, unless its style allows a break anywhere.
    // Those edges go, but the one at the end of the word stays, as it carries the full width.
    const text_run* run = w.is_divisible ? flow_.run_at(w.start) : nullptr;
    const element* around = run ? run->source->parent() : nullptr;
    if (around && around->used_style().rare_text->line_break != line_break::anywhere)
        std::erase_if(edges, [&](const line_breaker::edge& e) {
            return e.end < w.spaces && !may_divide_word(flow_.characters.view(), size_t(e.end));
        });
    return edges;
}

// Text first, then the objects, which are aligned to it.
line_height shaped_text::height_of(int start, int end, bool ends_hard) const {
    line_height height = words_.height_of(start, end);
    const inline_object* first = std::partition_point(objects_.begin(), objects_.end(),
                                                      [&](const inline_object& o) { return o.position < start; });
    const inline_object* last = first;
    bool has_boxes = false, is_block = false;
    for (; last != objects_.end() && last->position < end; ++last)
        has_boxes |= !last->floats, is_block |= last->is_block;
    // Floats alone have no height, and blocks are as high as they are.
    if (!is_block && (ends_hard || has_boxes || words_.has_line_edges() || !height.is_none())) height.add(strut_);
    if (height.is_none() && !is_block) height = {0, 0, 0, 0, 0};
    for (const inline_object* o = first; o != last; ++o) {
        if (!o->floats && !o->is_at_edge()) height.add(o->extent());
    }
    if (words_.has_line_edges()) {
        // Above the baseline is negative, so below - above is the height. Text at the top edge
        // lets the line grow downwards, text at the bottom edge upwards, and the second sees what
        // the first has added.
        auto missing_at = [&](layout::line_edge edge) {
            return std::max(0.0f, words_.height_at(edge, start, end) - (height.below - height.above));
        };
        height.below += missing_at(layout::line_edge::top);
        height.above -= missing_at(layout::line_edge::bottom);
    }
    // Each object adds only what is still missing. In a line of 20, a top object of 30 adds 10
    // below; a bottom one of 28 then finds room enough.
    for (const inline_object* o = first; o != last; ++o) {
        const float missing = o->is_at_edge() ? o->height - (height.below - height.above) : 0;
        if (missing <= 0) continue;
        const bool is_top = o->alignment == skia::textlayout::PlaceholderAlignment::kTop;
        (is_top ? height.below : height.above) += is_top ? missing : -missing;
    }
    return height;
}

float shaped_text::add_line(view& v, const filled_line& from, const line_rules& rules) {
    line_height height = height_of(from.start, from.end, from.ends_hard);
    // Lines are whole pixels high, but ten of 25.6 pixels take 256.
    const double exact = double(height.below) - height.above + height.leading, before = std::round(all_heights_);
    // The sum is rounded, not the line: 25.6, 51.2 and 76.8 become 26, 51 and 77, so the lines are
    // 26, 25 and 26 high. The difference goes into below, and the baseline stays where it was.
    all_heights_ += exact;
    height.below += float(std::round(all_heights_) - before - exact);
    // Rounding starts anew behind a forced break, just as exchange_lines starts at 0, so a stretch
    // gets the same heights from either.
    if (rules.is_written_in && from.ends_hard) all_heights_ = 0;
    const bool at_end = from.end == words_.length(), is_last = lines_.size() + 1 == rules.max_lines;
    placed_line line{.x = from.x,
                     .y = from.y,
                     .width = from.used,
                     .height = height.height(),
                     .baseline = from.y + height.baseline(),
                     .ascent = -height.above,
                     .descent = height.below,
                     .start = from.start,
                     .end = std::max(from.seen_end, from.start),
                     .end_with_break = from.end,
                     .left = from.x,
                     .room = from.room,
                     .hyphen = from.hyphen};
    // Uses the number of lines before this one is added: the last allowed line is cut only if text
    // is left over.
    line.is_cut = rules.ellipsis && ((is_last && !at_end) || from.is_too_long);
    // What has no room lies where the text goes on.
    if (const float beyond = std::floor(line.room - line.width); rules.from_right && !rules.ellipsis && beyond < 0)
        line.x = line.left = line.x + beyond, line.room = line.width;
    const TextAlign align = line.align = at_end || from.ends_hard ? rules.last_align : rules.align;
    line.is_justified = align == TextAlign::kJustify;
    const float spare = std::max(0.0f, from.room - from.used);
    // Lines begin on whole pixels, as boxes do.
    const float moved = align == TextAlign::kCenter  ? std::floor(spare / 2)
                        : align == TextAlign::kRight ? std::floor(spare)
                                                     : 0;
    if (line.is_justified) line.width += spare;
    // The room shrinks with the rounding, so that aligning in it again gives the same place. With
    // a room of 100 and 60.5 used, a centered line moves by 19 and keeps a room of 98.5, which
    // leaves 19 on both sides.
    if (spare > 0 && (align == TextAlign::kCenter || align == TextAlign::kRight)) {
        line.x += moved;
        line.room = from.used + (align == TextAlign::kCenter ? 2 * moved : moved);
    }
    lines_.push(line);
    // The first box of a line stays, however wide it is.
    if (const int first = words_.all()[from.first_word].object;
        line.is_cut && first >= 0 && objects_[first].has_box()) {
        inline_object& o = objects_[first];
        o.placed = SkRect::MakeXYWH(line.x, line.y + height.baseline() + o.extent().above, o.width, o.height);
        o.is_cut_off = false;
    }

    // Only the library knows where things are in lines that aren't plain, stretched or cut.
    if (glyph_lines* part = find_complex(line.start)) {
        part->add_line(lines_.back(), height, lines_.back().align);
    } else if (line.is_cut || (line.is_justified && !objects_.is_empty())) {
        // The line must be in lines_ by now, because glyphs_of reads it from there. It has a
        // glyph_lines to itself, so the index doesn't matter.
        int unused;
        if (glyph_lines* glyphs = glyphs_of(v, lines_.size() - 1, unused)) glyphs->place_objects(objects_);
    } else if (!objects_.is_empty()) {
        place_objects(from, height);
    }
    return line.height;
}

void shaped_text::place_objects(const filled_line& line, const line_height& height) {
    // The walk below adds whole words, so where the line begins inside one, x starts to the left
    // by the part that was cut off.
    float x = lines_.back().x - line.cut_off;
    // Lines are whole pixels high; what is missing lies above the baseline. Summed up as the library does it.
    const float missing = height.height() - (height.below - height.above + height.leading);
    for (int n = line.first_word; n < words_.all().size() && words_.all()[n].start < line.end; ++n) {
        const text_word& w = words_.all()[n];
        if (w.object >= 0 && !objects_[w.object].floats) {
            inline_object& o = objects_[w.object];
            o.placed =
                SkRect::MakeXYWH(x, line.y + (height.baseline() + o.extent().above + missing), o.width, o.height);
            o.is_cut_off = false;
            x += o.width;
        }
        x += w.width + w.space_width;
    }
}

// ---- Where they are

glyph_lines* shaped_text::find_complex(int position) const {
    // The last part that starts at or before the position, if it reaches that far. With parts from
    // 10 to 30 and 50 to 70, 29 finds the first and 30 finds none.
    auto after = std::upper_bound(complex_.begin(), complex_.end(), position,
                                  [](int p, const auto& part) { return p < part->start(); });
    return after != complex_.begin() && position < after[-1]->end() ? after[-1].get() : nullptr;
}

int shaped_text::line_at(int position) const {
    // -1 without lines or before the first. Behind the last line it still answers that one, so
    // callers check the end where it matters. With starts at 0, 12 and 30, 11 gives 0 and 12 gives
    // 1.
    const placed_line* after = std::upper_bound(lines_.begin(), lines_.end(), position,
                                                [](int p, const placed_line& line) { return p < line.start; });
    return int(after - lines_.begin()) - 1;
}

// An endless word, or a line that isn't looked at piece by piece: its glyphs would take minutes, and nobody is asked
// meanwhile. Only programs wait for them: in other pages, lines that only glyphs could measure have no width.
bool shaped_text::is_endless(int start, int end) const {
    constexpr int most = 1'000'000;
    return end - start > most && tool::patience::has_end();
}

bool shaped_text::has_soft_hyphens() const {
    // Plain text answers false without being searched.
    return !complex_.empty() && flow_.characters.view().find(soft_hyphen) != std::u16string_view::npos;
}

bool shaped_text::is_single_line() const {
    // Asks the words and the characters, not lines_, so it can answer before any line is placed.
    return !wraps() && objects_.is_empty() && flow_.characters.view().find(u'\n') == std::u16string_view::npos;
}

}  // namespace html
