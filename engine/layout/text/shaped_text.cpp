#include "layout/text/shaped_text.h"

#include "layout/text/paragraph_access.h"
#include "layout/text/word_shaping.h"

#include <limits>

namespace html {

using namespace skia::textlayout;

shaped_text::shaped_text(std::unique_ptr<Paragraph> paragraph, tool::array<inline_object> objects)
    : paragraph_(static_cast<ParagraphImpl*>(paragraph.release())), objects_(std::move(objects)) {}

void shaped_text::shape() {
    if (shaped_) return;
    shaped_ = true;
    shape_from_known_words(*paragraph_);
    paragraph_->layout(std::numeric_limits<float>::infinity());
    paragraph_->ensureUTF16Mapping();
    for (const Run& run : paragraph_->runs()) {
        if (run.isPlaceholder()) object_runs_.push(int(run.index()));
        has_rtl_ |= !run.leftToRight();
    }
    cut_words();
}

// A word ends where the line may end. Objects are words of their own; a float inside a word doesn't split it.
void shaped_text::cut_words() {
    auto clusters = paragraph_->clusters();
    const int count = clusters.empty() ? 0 : int(clusters.size()) - 1;  // the last one is a sentinel
    int next_object = 0;
    word w{};
    bool is_open = false;
    auto close = [&](brk after) {
        if (!is_open) return;
        w.after = after;
        words_.push(w);
        is_open = false;
    };
    for (int c = 0; c < count; ++c) {
        const Cluster& cluster = clusters[size_t(c)];
        if (cluster.run().isPlaceholder()) {
            const inline_object& o = objects_[next_object];
            if (is_open) {
                bool may_break = !o.floats || w.end > w.space || clusters[size_t(c - 1)].isIdeographic();
                close(may_break ? brk::soft : brk::none);
            }
            bool free_after = !o.floats || c + 1 >= count || clusters[size_t(c + 1)].isIdeographic() ||
                              words_.is_empty() || words_.back().after != brk::none;
            words_.push(
                {c, c + 1, c + 1, o.floats ? 0 : o.width, 0, next_object++, free_after ? brk::soft : brk::none});
            if (cluster.isHardBreak()) words_.back().after = brk::hard;
            continue;
        }
        if (!is_open) {
            w = {c, c, c, 0, 0, -1, brk::none};
            is_open = true;
        }
        w.end = c + 1;
        if (cluster.isWhitespaceBreak()) {
            if (!cluster.isHardBreak()) w.space_width += cluster.width();
        } else {
            w.width += w.space_width + cluster.width();
            w.space_width = 0;
            w.space = c + 1;
        }
        if (cluster.isHardBreak())
            close(brk::hard);
        else if (cluster.isSoftBreak())
            close(brk::soft);
    }
    close(brk::soft);
}

// ---- Widths

void shaped_text::measure() {
    shape();
    if (measured_) return;
    measured_ = true;
    min_width_ = max_width_ = 0;
    float group = 0, group_space = 0, line = 0, space = 0;
    for (const word& w : words_) {
        const inline_object* o = w.object >= 0 ? &objects_[w.object] : nullptr;
        line += space + (o ? o->max_width : w.width);
        space = w.space_width;
        if (o && o->floats) {
            min_width_ = std::max(min_width_, o->min_width);
        } else {
            group += group_space + (o ? o->min_width : w.width);
            group_space = w.space_width;
        }
        min_width_ = std::max(min_width_, group);
        max_width_ = std::max(max_width_, line);
        if (w.after != brk::none) group = group_space = 0;
        if (w.after == brk::hard) line = space = 0;
    }
}

float shaped_text::min_content_width() {
    measure();
    return min_width_;
}

float shaped_text::max_content_width() {
    measure();
    return max_width_;
}

void shaped_text::resize_object(int index, float width, float height, float baseline) {
    inline_object& o = objects_[index];
    if (o.width == width && o.height == height && o.baseline == baseline) return;
    o.width = width;
    o.height = height;
    o.baseline = baseline;
    shape();
    Run& run = paragraph_->run(size_t(object_runs_[index]));
    Cluster& cluster = paragraph_->cluster(run.clusterRange().start);
    cluster.space(width - cluster.width());
    run.setWidth(width);
    run.setHeight(height);
    PlaceholderStyle* style = run.placeholderStyle();
    style->fWidth = width;
    style->fHeight = height;
    style->fBaselineOffset = baseline;
    for (word& w : words_) {
        if (w.object == index) w.width = width;
    }
    measured_ = false;
}

void shaped_text::set_object_limits(int index, float min_width, float max_width) {
    objects_[index].min_width = min_width;
    objects_[index].max_width = max_width;
    measured_ = false;
}

// ---- Lines

struct shaped_text::open_line {
    int first = 0, seen_end = 0, end = 0;  // clusters
    float x = 0, y = 0, room = 0;
    float used = 0, space = 0;  // what is seen, and the spaces behind it
    int items = 0;
    bool ends_hard = false;
};

float shaped_text::place_lines(line_guide& guide, const line_rules& rules) {
    shape();
    paragraph_->setState(kShaped);  // drops the lines and keeps the shapes
    paragraph_->resetShifts();
    lines_.clear();
    float y = guide.first_line_y();
    for (place at; at.word < words_.size();) {
        bool is_last = lines_.size() + 1 >= rules.max_lines;
        open_line line;
        line.first = line.seen_end = line.end = at.cut ? at.cut : words_[at.word].first;
        line.y = y;
        start_line(line, at, guide, rules);
        fill_line(line, at, guide, rules);
        y = line.y + add_line(line, rules, is_last);
        guide.end_line(y);
        if (is_last) break;
    }
    paragraph_->setState(kFormatted);
    collect_object_boxes();
    return y;
}

void shaped_text::start_line(open_line& line, const place& at, line_guide& guide, const line_rules& rules) {
    float space = 0, first_word = 0;
    if (!rules.breaks_anywhere && at.word < words_.size()) first_word = group_width(at, group_end(at.word), space);
    guide.start_line(lines_.size() + 1, first_word, line.y, line.x, line.room);
}

int shaped_text::group_end(int word) const {
    while (word < words_.size() && words_[word].after == brk::none) ++word;
    return std::min(word + 1, words_.size());
}

// Of what stays together, without the spaces behind it.
float shaped_text::group_width(const place& from, int end, float& space) const {
    float width = space = 0;
    for (int k = from.word; k < end; ++k) {
        width += space + words_[k].width;
        space = words_[k].space_width;
    }
    if (from.cut) {
        for (int c = words_[from.word].first; c < from.cut; ++c) width -= paragraph_->clusters()[size_t(c)].width();
    }
    return width;
}

void shaped_text::fill_line(open_line& line, place& at, line_guide& guide, const line_rules& rules) {
    constexpr float tolerance = 0.01f;
    while (at.word < words_.size() && !line.ends_hard) {
        if (const word& w = words_[at.word]; !at.cut && is_float(w)) {
            guide.float_met(*objects_[w.object].box);
            if (line.seen_end == w.first) line.seen_end = w.end;
            line.end = w.end;
            line.ends_hard = w.after == brk::hard;
            ++at.word;
            if (line.items == 0) start_line(line, at, guide, rules);
            continue;
        }
        const int stop = group_end(at.word);
        float space, width = group_width(at, stop, space);
        bool fits = !rules.wraps || line.used + line.space + width <= line.room + tolerance;
        bool may_divide = rules.breaks_anywhere || (rules.splits_words && line.items == 0);
        if (!fits && may_divide && words_[at.word].object < 0) {
            if (!divide_word(line, at, guide)) return;
            continue;
        }
        if (!fits && line.items > 0) return;
        for (; at.word < stop; ++at.word) {
            const word& w = words_[at.word];
            if (is_float(w)) {
                guide.float_met(*objects_[w.object].box);
            } else {
                guide.item_placed();
                ++line.items;
                if (w.space > w.first) line.seen_end = w.space;
            }
            line.end = w.end;
            line.ends_hard = w.after == brk::hard;
        }
        at.cut = 0;
        line.used += line.space + width;
        line.space = space;
    }
}

// As many whole graphemes as fit, at least one on an empty line. True when the line may go on: the word has fitted
// after all, and was only glued to the next one.
bool shaped_text::divide_word(open_line& line, place& at, line_guide& guide) {
    auto clusters = paragraph_->clusters();
    const word& w = words_[at.word];
    const int from = at.cut ? at.cut : w.first;
    int c = from, whole = from;
    float sum = line.used + line.space, whole_sum = sum;
    while (c < w.space) {
        float next = sum + clusters[size_t(c)].width();
        if (next > line.room && (whole > from || line.items > 0)) break;
        sum = next;
        if (clusters[size_t(c++)].isGraphemeBreak()) {
            whole = c;
            whole_sum = sum;
        }
    }
    bool is_complete = c == w.space;
    if (is_complete || whole > from) {
        guide.item_placed();
        ++line.items;
    }
    if (is_complete) {
        line.seen_end = w.space;
        line.end = w.end;
        line.used = sum;
        line.space = w.space_width;
        line.ends_hard = w.after == brk::hard;
        at = {at.word + 1, 0};
    } else if (whole > from) {
        at.cut = line.seen_end = line.end = whole;
        line.used = whole_sum;
    }
    return is_complete;
}

// Text first, then the objects, which are aligned to it.
InternalLineMetrics shaped_text::line_metrics(const open_line& line, bool& has_objects) {
    auto clusters = paragraph_->clusters();
    const size_t first = clusters[size_t(line.first)].runIndex(), last = clusters[size_t(line.end) - 1].runIndex();
    const bool is_only_break = line.ends_hard && line.end - line.first == 1;
    InternalLineMetrics metrics;
    bool has_text = false, has_boxes = false;
    for (size_t r = first; r <= last; ++r) {
        Run& run = paragraph_->run(r);
        if (run.isPlaceholder()) {
            has_objects = true;
        } else if (!is_only_break) {
            metrics.add(&run);
            has_text = true;
        }
    }
    auto each_box = [&](auto&& act) {
        int o = int(std::lower_bound(object_runs_.begin(), object_runs_.end(), int(first)) - object_runs_.begin());
        for (; o < object_runs_.size() && object_runs_[o] <= int(last); ++o) {
            if (!objects_[o].floats) act(paragraph_->run(size_t(object_runs_[o])));
        }
    };
    if (has_objects) each_box([&](Run&) { has_boxes = true; });
    // Floats alone have no height.
    if (!has_text) metrics = line.ends_hard || has_boxes ? paragraph_->getEmptyMetrics() : InternalLineMetrics(0, 0, 0);
    if (has_boxes) each_box([&](Run& run) { run.updateMetrics(&metrics); });
    return metrics;
}

float shaped_text::add_line(const open_line& line, const line_rules& rules, bool is_last) {
    ParagraphImpl& p = *paragraph_;
    auto clusters = p.clusters();
    const bool at_end = size_t(line.end) + 1 == clusters.size();
    bool has_objects = false;
    const InternalLineMetrics metrics = line_metrics(line, has_objects);

    const size_t first = size_t(line.first), seen_end = size_t(std::max(line.seen_end, line.first));
    const size_t end = size_t(line.end);
    const size_t text_start = clusters[first].textRange().start;
    const size_t text_seen = seen_end > first ? clusters[seen_end - 1].textRange().end : text_start;
    const size_t text_next = at_end ? p.text().size() : clusters[end].textRange().start;
    const size_t text_end = line.ends_hard ? std::max(text_seen, clusters[end - 1].textRange().start) : text_next;

    TextLine& added =
        p.addLine({line.x, line.y}, {line.used, metrics.height()}, {text_start, text_seen}, {text_start, text_end},
                  {text_start, text_next}, {first, seen_end}, {first, end}, line.used + line.space, metrics);
    added.setMaxRunMetrics(metrics);
    // The library starts letter-spaced lines half a spacing further right.
    paragraph_access::shift_of(added) = 0;
    if (has_rtl_ && has_objects) fix_object_order(added);
    if (rules.ellipsis && ((is_last && !at_end) || line.used > line.room))
        added.createEllipsis(line.room, SkString("\u2026"), true);
    if (p.paragraphStyle().getRenderSoftHyphens()) added.createSoftHyphen();
    added.format(p.paragraphStyle().effective_align(), line.room);

    auto position = [&p](size_t utf8) { return int(p.getUTF16Index(utf8)); };
    lines_.push({added.offset().fX, line.y, added.width(), metrics.height(), line.y + metrics.baseline(),
                 -metrics.ascent(), metrics.descent(), position(text_start), position(text_seen), position(text_next)});
    return metrics.height();
}

// The library keeps objects in source order even between right-to-left runs.
void shaped_text::fix_object_order(TextLine& line) {
    auto& order = paragraph_access::visual_runs(line);
    const size_t count = order.size();
    if (count < 2) return;
    const size_t first = *std::min_element(order.begin(), order.end());
    std::vector<SkUnicode::BidiLevel> levels(count);
    std::vector<int32_t> visual(count);
    for (size_t i = 0; i < count; ++i) levels[i] = paragraph_access::bidi_level(paragraph_->run(first + i));
    paragraph_->getUnicode()->reorderVisual(levels.data(), int(count), visual.data());
    for (size_t i = 0; i < count; ++i) order[i] = first + size_t(visual[i]);
}

void shaped_text::collect_object_boxes() {
    if (objects_.is_empty()) return;
    std::vector<TextBox> boxes;
    for (TextLine& line : paragraph_->lines()) {
        boxes.clear();
        line.getRectsForPlaceholders(boxes);
        auto box = boxes.begin();
        for (size_t r : paragraph_access::visual_runs(line)) {
            if (box == boxes.end()) break;
            if (!paragraph_->run(r).isPlaceholder()) continue;
            const int* found = std::lower_bound(object_runs_.begin(), object_runs_.end(), int(r));
            objects_[int(found - object_runs_.begin())].placed = (box++)->rect;
        }
    }
}

// ---- Positions

bool shaped_text::to_glyph_box(const Paragraph::GlyphInfo& info, glyph_box& out) const {
    if (info.fGraphemeClusterTextRange == EMPTY_TEXT) return false;
    out = {info.fGraphemeLayoutBounds, int(info.fGraphemeClusterTextRange.start),
           int(info.fGraphemeClusterTextRange.end), info.fDirection == TextDirection::kRtl, 0};
    out.line = paragraph_->getLineNumberAtUTF16Offset(size_t(out.start));
    return true;
}

bool shaped_text::glyph_at(int position, glyph_box& out) {
    Paragraph::GlyphInfo info{SkRect::MakeEmpty(), EMPTY_TEXT, TextDirection::kLtr, false};
    return paragraph_->getGlyphInfoAtUTF16Offset(size_t(position), &info) && to_glyph_box(info, out);
}

bool shaped_text::closest_glyph(float x, float y, glyph_box& out) {
    Paragraph::GlyphInfo info{SkRect::MakeEmpty(), EMPTY_TEXT, TextDirection::kLtr, false};
    return paragraph_->getClosestUTF16GlyphInfoAt(x, y, &info) && to_glyph_box(info, out);
}

std::vector<TextBox> shaped_text::range_boxes(int start, int end) {
    return paragraph_->getRectsForRange(unsigned(start), unsigned(end), RectHeightStyle::kTight,
                                        RectWidthStyle::kTight);
}

}  // namespace html
