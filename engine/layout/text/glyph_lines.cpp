/*
 * Makes a shaped paragraph of Skia's text library from a stretch of a block's text, and answers
 * from it whatever concerns glyphs. The constructor collects texts and objects in a
 * paragraph_source and has them shaped, by the library or, where the words are measured already,
 * by shape_plain_text. After that, add_words gives out the widths and the places for breaks, and
 * add_line sets lines that were chosen by them; clear_lines has to come before lines are set anew.
 * Painting and the search for positions need those lines. Positions of callers count from the
 * start of the flow, those of the library from start_, so each crossing adds or subtracts it.
 */
#include "layout/text/glyph_lines.h"

#include "foundation/patience.h"
#include "graphics/skia/installed_fonts.h"
#include "graphics/skia/paragraph_fonts.h"
#include "layout/baselines.h"
#include "layout/text/endless_letters.h"
#include "layout/text/letter_fonts.h"
#include "layout/text/line_breaks.h"
#include "layout/text/paragraph_access.h"
#include "layout/text/plain_glyphs.h"
#include "layout/text/plain_text.h"
#include "layout/text/searchable_text.h"
#include "layout/text/text_directions.h"
#include "layout/text/text_fonts.h"
#include "layout/text/text_looks.h"
#include "layout/text/text_painter.h"
#include "layout/text/text_styles.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/view.h"

#include <unicode/uchar.h>

namespace html {

using namespace skia::textlayout;

namespace {

constexpr const char* ellipsis = "\u2026";

InternalLineMetrics to_metrics(const line_height& h) {
    return {h.above, h.below, h.leading, h.font_above, h.font_below, 0};
}

PlaceholderStyle placeholder_of(const inline_object& o) {
    return {o.width, o.height, o.alignment, TextBaseline::kAlphabetic, o.baseline};
}

// The length of a symbol that stands there as text, though there is an emoji of it; 0 for all else. The sign behind it
// may ask for the emoji.
size_t text_symbol_at(std::u16string_view text, size_t at) {
    constexpr char16_t first_symbol = 0x203C, as_emoji = 0xFE0F;
    if (text[at] < first_symbol) return 0;
    size_t end = at;
    UChar32 c;
    U16_NEXT(text, end, text.size(), c);
    const bool is_emoji = end < text.size() && text[end] == as_emoji;
    // A heart, U+2764, gives 1 when it stands alone and 0 when U+FE0F follows. A symbol beyond the
    // first 65536 characters gives 2, as it takes two units.
    return u_hasBinaryProperty(c, UCHAR_EMOJI) && !u_hasBinaryProperty(c, UCHAR_EMOJI_PRESENTATION) && !is_emoji
               ? end - at
               : 0;
}

// Collects what the library makes a paragraph of. Its arrays begin with room for eight, where most lines need one.
class paragraph_source {
public:
    // The texts that are added after this one take their places, but no glyphs.
    void show_nothing() { letters_.end(); }
    // The first font has all letters of plain text.
    void add_text(std::u16string_view written, const TextStyle& style, bool is_plain) {
        // These units may lie in the buffer of letters_, which the next text can overwrite. That
        // does no harm, as each part is copied into text_ before.
        const std::u16string_view units = letters_.cut(written);
        for (size_t at = 0, end; at < units.size(); at = end) {
            const size_t symbol = text_symbol_at(units, at);
            // A symbol is a part of its own, and so is all that lies between two of them: "a", a
            // heart and "b" make three parts. At least one unit is taken each time, so the loop
            // always moves on.
            end = at + std::max<size_t>(symbol, 1);
            while (!symbol && end < units.size() && !text_symbol_at(units, end)) ++end;
            const std::u16string_view part = units.substr(at, end - at);
            if (!symbol && !is_plain) {
                add_letters(part, style);
                continue;
            }
            add_block(part, style);
            // Only the block just added gets this locale, by which the fonts for symbols are asked
            // for; the style of the text around it stays as it was.
            if (symbol) blocks_.back().fStyle.setLocale(SkString(xskia::text_symbols));
        }
    }
    void add_object(const inline_object& o, TextStyle around) {
        // This has to be taken before the object's own character is appended. After "ab" it is 0
        // to 2, the object takes the bytes 2 to 5, as U+FFFC has three in UTF-8, and the text
        // behind it begins at 5.
        const TextRange before = text_since_object();
        const size_t start = text_.size();
        text_.append("\uFFFC");
        blocks_.emplace_back(start, text_.size(), around.cloneForPlaceholder());
        placeholders_.emplace_back(start, text_.size(), placeholder_of(o), around, BlockRange(0, 0), before);
    }
    // The collected arrays are moved into the paragraph, so a source serves for one call.
    std::unique_ptr<ParagraphImpl> make(bool from_right) {
        // The last placeholder only ends the list.
        placeholders_.reserve_exact(placeholders_.size() + 1);
        placeholders_.emplace_back(text_.size(), text_.size(), PlaceholderStyle(), TextStyle(), BlockRange(0, 0),
                                   text_since_object());
        blocks_.shrink_to_fit();
        ParagraphStyle style;
        style.setTextDirection(from_right ? TextDirection::kRtl : TextDirection::kLtr);
        style.setApplyRoundingHack(false);
        style.setReplaceTabCharacters(true);  // fonts have no glyph for them
        return std::make_unique<ParagraphImpl>(text_, std::move(style), std::move(blocks_), std::move(placeholders_),
                                               xskia::paragraph_fonts(), xskia::unicode_service());
    }

private:
    void add_block(std::u16string_view text, const TextStyle& style) {
        const size_t start = text_.size();
        text_.append(SkUnicode::convertUtf16ToUtf8(text.data(), int(text.size())));
        if (blocks_.empty()) blocks_.reserve_exact(1);
        blocks_.emplace_back(start, text_.size(), style);
    }
    // A text of two directions may have thousands of stretches, and their styles are large.
    void add_letters(std::u16string_view text, const TextStyle& style) {
        letter_fonts fonts(style);
        // A first pass only finds the stretches, so that the array of blocks can be enlarged once
        // for all of them. The pointers may lead to styles that belong to fonts, which therefore
        // has to live until the second pass is over.
        std::vector<std::pair<size_t, const TextStyle*>> stretches;
        for (size_t end = 0; end < text.size();) {
            end = fonts.find_end(text, end);
            stretches.emplace_back(end, &fonts.style());
        }
        const int count = blocks_.size() + int(stretches.size());
        blocks_.empty() ? blocks_.reserve_exact(count) : blocks_.reserve(count);
        size_t at = 0;
        for (const auto& [end, look] : stretches) add_block(text.substr(at, end - at), *look), at = end;
    }
    TextRange text_since_object() const {
        return {placeholders_.empty() ? 0 : placeholders_.back().fRange.end, text_.size()};
    }

    endless_letters letters_;
    SkString text_;
    skia_private::TArray<Block, true> blocks_;
    skia_private::TArray<Placeholder, true> placeholders_;
};

// What its layout begins with, without lines that nobody needs.
void shape_by_library(ParagraphImpl& p) {
    p.computeCodeUnitProperties();
    paragraph_access::runs(p).reserve_exact(int(paragraph_access::directions(p).size()));  // they are large to move
    auto& clusters = paragraph_access::cluster_of_byte(p);
    // One entry more than there are bytes, so that the position behind the text can be looked up
    // as well.
    clusters.push_back_n(int(p.text().size()) + 1, EMPTY_INDEX);
    p.shapeTextIntoEndlessLine();
    p.setState(kShaped);
}

}  // namespace

// With measured, the words and their widths are known from before and the paragraph only needs
// glyphs for them. Without it, the library shapes everything, and heights and tabs are noted for
// add_words and fit_tabs.
glyph_lines::glyph_lines(view& v, element& block, const text_flow& flow, const tool::array<inline_object>& objects,
                         int start, int end, const measured_line* measured)
    : start_(start), end_(end) {
    const std::u16string_view text = flow.characters.view();
    paragraph_source source;
    // When time has run out, the text still takes its places, so positions stay right, but no
    // effort goes into its glyphs.
    if (!measured && tool::patience::is_over_by_now()) source.show_nothing();
    // The objects must be sorted by position. From the first one in this stretch on, they are
    // taken one by one as the looks come to them, so both have to be in the same order.
    const inline_object* object = std::partition_point(objects.begin(), objects.end(),
                                                       [start](const inline_object& o) { return o.position < start; });
    first_object_ = int(object - objects.begin());
    each_look(flow, block, start, end, [&](const text_look& look) {
        TextStyle style = make_text_style(v, block, look, inks_);
        if (measured) style.setWordSpacing(0);  // the spaces have it already
        if (measured && measured->words.has_line_edges())
            style.setBaselineShift(style.getBaselineShift() +
                                   layout::get_line_edge_shift(v, *look.of, measured->above, measured->below));
        const bool is_moved = !measured && layout::get_relative_shift(v, block, *look.of);
        // The fonts in a run can't tell the height of such text, so it is measured from the style.
        // The stretches are added in the order of the text, which the search in add_words relies
        // on.
        if (!measured && (is_moved || has_fixed_line_height(*look.style_in(v)))) {
            text_fonts& fonts = text_fonts::of_thread();
            fixed_heights_.push(
                {look.start, look.end, measure_text_style(v, block, *look.of, *look.style_in(v), fonts).height});
        }
        if (look.object) {
            style.setDecoration(TextDecoration::kNoDecoration);  // lines go under text only
            source.add_object(*object++, style);
        } else {
            source.add_text(text.substr(size_t(look.start), size_t(look.end - look.start)), style, measured);
        }
    });
    paragraph_ = source.make(begins_at_right(block));
    if (measured)
        shape_plain_text(v, flow, block, start, end, measured->words, *paragraph_);
    else
        shape_by_library(*paragraph_);
    paragraph_access::lines_in(*paragraph_).reserve_exact(1);
    // Needed before positions in UTF-16 can be turned into clusters, as is done for the tabs
    // below.
    paragraph_->ensureUTF16Mapping();
    for (const Run& run : paragraph_->runs()) {
        // Runs are visited by rising index, so object_runs_ is sorted, and its entry i belongs to
        // the object first_object_ + i. Both fit_objects and place_objects depend on that.
        if (run.isPlaceholder()) object_runs_.push(int(run.index()));
        has_rtl_ |= !run.leftToRight();
    }
    fit_objects(objects);
    if (measured) return;  // with its tabs
    for (int at = start; at < end; ++at) {
        // The width that the library gave the tab is kept, because fit_tabs later applies only the
        // difference to it.
        if (text[size_t(at)] == '\t') tabs_.push({at - start, paragraph_->cluster(cluster_at(at)).width()});
    }
}

glyph_lines::~glyph_lines() = default;

int glyph_lines::missing_glyphs() const { return paragraph_->unresolvedGlyphs(); }

// ---- Measuring

namespace {

// Where the text of a paragraph may be broken, by its language and the styles in it.
class line_ends {
public:
    line_ends(const element& block, std::u16string_view text, int start, int end, const std::vector<plain_part>& parts)
        : text_(text.substr(size_t(start), size_t(end - start))), start_(start), part_(parts.data()) {
        const int line_break = block.used_style().rare_text->line_break.or_default();
        is_by_language_ = has_breaks_of_language(text_, line_break);
        if (is_by_language_) find_line_breaks(text_, block.lang(), line_break, places_);
    }

    // Of the part that a character lies in; positions never go back.
    const text_measures& style_at(int position) {
        while (part_->end <= position) ++part_;
        return part_->measures;
    }
    // Places must be asked for in rising order, since next_ never goes back. With a start of 10
    // and breaks at 4 and 9, the place 14 is a break, 15 is none, and 19 is one again. Where the
    // language decides, the library's opinion is dropped altogether.
    bool may_break(const text_measures& style, int place, bool library_breaks) {
        if (!style.wraps) return false;
        if (is_by_language_) {
            while (next_ < places_.size() && places_[next_] < place - start_) ++next_;
            library_breaks = next_ < places_.size() && places_[next_] == place - start_;
        }
        return library_breaks && !is_in_path(text_, size_t(place - start_)) &&
               !(style.keeps_words && is_between_letters(text_, size_t(place - start_)));
    }

private:
    const std::u16string_view text_;
    const int start_;
    const plain_part* part_;
    bool is_by_language_;
    std::vector<int> places_;
    size_t next_ = 0;
};

}  // namespace

// Walks through the clusters in the order of the text. Each run and each object begins a new part,
// and each cluster adds its width to the current word, which ends where a break is allowed or
// forced.
void glyph_lines::add_words(const element& block, std::u16string_view text, const plain_text& plain,
                            const tool::array<inline_object>& objects, text_words& out) const {
    const ParagraphImpl& p = *paragraph_;
    int object = first_object_;
    size_t run = SIZE_MAX;
    line_ends ends(block, text, start_, end_, plain.parts());
    const SkSpan<const Cluster> clusters = paragraph_->clusters();
    for (size_t c = 0; c + 1 < clusters.size(); ++c) {  // the last one only ends the list
        const Cluster& cluster = clusters[c];
        if (cluster.run().isPlaceholder()) {
            out.begin_part({});
            out.add_object(object, objects[object], text);
            ++object;
            continue;
        }
        const int at = start_ + int(p.getUTF16Index(cluster.textRange().start));
        const int end = start_ + int(p.getUTF16Index(cluster.textRange().end));
        const text_measures& style = ends.style_at(at);
        if (cluster.runIndex() != run) {
            run = cluster.runIndex();
            const Run& r = cluster.run();
            const line_height height{r.correctAscent(), r.correctDescent(), 0, r.ascent(), r.descent()};
            // Finds the first stretch that ends behind this position, which may also begin behind
            // it. With stretches from 0 to 5 and from 8 to 12, position 6 finds the second one,
            // and as 8 is greater than 6, the height comes from the run.
            const fixed_height* fixed = std::partition_point(fixed_heights_.begin(), fixed_heights_.end(),
                                                             [at](const fixed_height& f) { return f.end <= at; });
            const bool is_fixed = fixed != fixed_heights_.end() && fixed->start <= at;
            out.begin_part(is_fixed ? fixed->height : height.on_pixels());
        }
        const bool is_break = cluster.isHardBreak();
        out.set_divisible(style.breaks_anywhere && style.wraps);
        if (style.wraps) out.set_wraps();
        if (text[size_t(at)] == '\t')
            out.add_tab(plain.tab_column(style), 0, cluster.isWhitespaceBreak());
        else
            out.add(end, is_break ? 0 : cluster.width(), cluster.isWhitespaceBreak());
        if (!style.wraps) out.keep_whole();
        if (is_break)
            out.end_word(word_end::must_break);
        else if (ends.may_break(style, end, cluster.isSoftBreak()))
            out.end_word(text[size_t(out.length() - 1)] == soft_hyphen ? word_end::hyphen : word_end::may_break);
    }
    // The last word has no break behind it in the text, but must be closed like the others.
    out.end_word(word_end::may_break);
}

std::vector<line_breaker::edge> glyph_lines::edges(int from, int to) const {
    std::vector<line_breaker::edge> all;
    float x = 0;
    for (size_t c = cluster_at(from); c + 1 < paragraph_->clusters().size(); ++c) {
        const Cluster& cluster = paragraph_->cluster(c);
        const int end = start_ + int(paragraph_->getUTF16Index(cluster.textRange().end));
        if (end > to) break;
        x += cluster.width();
        // Clusters that aren't the end of a whole character give no edge, but their width counts
        // for the next one. Widths of 5, 6 and 7, where the second ends no character, give edges
        // at 5 and 18.
        if (cluster.isGraphemeBreak()) all.push_back({end, x});
    }
    return all;
}

// ---- Lines

void glyph_lines::clear_lines(const tool::array<inline_object>& objects, const text_words& words) {
    down_ = 0;
    // Going back to this state makes the library drop its lines. The shifts of stretched text go
    // next, and only then are objects and tabs fitted, so that new lines start from plain glyph
    // positions.
    paragraph_->setState(kShaped);
    paragraph_->resetShifts();
    fit_objects(objects);  // which may have other sizes by now
    fit_tabs(words);
}

size_t glyph_lines::cluster_at(int position) const {
    // Two steps lead there: from the UTF-16 position to the byte in the library's text, and from
    // that byte to its cluster.
    return paragraph_->clusterIndex(paragraph_access::byte_of_unit(*paragraph_)[position - start_]);
}

void glyph_lines::fit_tabs(const text_words& words) {
    Run* changed = nullptr;
    std::vector<float> moves;  // of its glyphs, from each on
    // Moves each glyph of a run by the sum of all entries up to its own. Entries of 0, 0, 4, 0 and
    // 2 move the glyphs by 0, 0, 4, 4 and 6. So a run with many tabs is gone through once, not
    // once for each tab.
    const auto move_glyphs = [&] {
        float by = 0;
        for (size_t glyph = 0; glyph < moves.size(); ++glyph) changed->addX(glyph, by += moves[glyph]);
    };
    for (tab& t : tabs_) {
        // Only the difference to the width set last is applied, so fitting the same tabs again
        // changes nothing.
        const float width = words.tab_width_at(start_ + t.position), by = width - std::exchange(t.width, width);
        if (!by) continue;
        Cluster& cluster = paragraph_->cluster(cluster_at(start_ + t.position));
        if (changed != &cluster.run()) {
            // The moves of the run before are carried out when a tab in another run comes up. At
            // the first tab there are none yet, so the null pointer isn't used. The last run gets
            // its turn after the loop.
            move_glyphs();
            changed = &cluster.run();
            moves.assign(changed->size() + 1, 0);
        }
        changed->addSpacesAtTheEnd(by, &cluster);
        moves[cluster.endPos()] += by;
    }
    move_glyphs();
}

void glyph_lines::fit_objects(const tool::array<inline_object>& objects) {
    InternalLineMetrics unused;
    for (int i = 0; i < object_runs_.size(); ++i) {
        const inline_object& o = objects[first_object_ + i];
        Run& run = paragraph_->run(size_t(object_runs_[i]));
        Cluster& cluster = paragraph_->cluster(run.clusterRange().start);
        // The width of the cluster is what add_line sums up, and the width of the run is what the
        // library places by, so both have to follow the object.
        cluster.space(o.width - cluster.width());
        run.setWidth(o.width);
        run.setHeight(o.height);
        *run.placeholderStyle() = placeholder_of(o);
        // The library wants a line to add the metrics to, but here the height of a line comes from
        // the caller of add_line.
        run.updateMetrics(&unused);
    }
}

static float width_of_dots(const Cluster& behind) {
    return behind.run().font().measureText(ellipsis, strlen(ellipsis), SkTextEncoding::kUTF8);
}

// Names of files often stand in blocks that begin at the right, so that their end is seen. What is read first lies out
// of sight there, and the ellipsis takes its place.
size_t glyph_lines::first_seen(size_t first, size_t end, float room) const {
    // Gives back the first cluster to be shown. It is a later one only if the paragraph begins at
    // the right and its text runs to the right throughout.
    ParagraphImpl& p = *paragraph_;
    if (p.paragraphStyle().getTextDirection() != TextDirection::kRtl || first == end) return first;
    float width = 0;
    for (size_t c = first; c < end; ++c) {
        const Cluster& cluster = p.cluster(c);
        // A byte below 0x80 is a character of ASCII. Signs and digits among them may lie in a run
        // to the left, as a leading dot does, and don't speak against a file name.
        const bool is_plain = cluster.run().isPlaceholder() || !(p.text()[cluster.textRange().start] & 0x80);
        if (!is_plain && !cluster.run().leftToRight()) return first;
        width += cluster.width();
    }
    if (width <= room) return first;
    // With seven clusters of 20, a room of 100 and dots of 10, three are left out: 80 and 10 fit,
    // 100 and 10 didn't. The last cluster always stays.
    const float dots = width_of_dots(p.cluster(end - 1));
    while (first + 1 < end && width + dots > room) width -= p.cluster(first++).width();
    return first;
}

// The library takes what has no room off the line, from its end on, and makes the dots anew wherever the text turns.
size_t glyph_lines::last_near(size_t first, size_t end, float room) const {
    constexpr float margins = 1000;  // below 0, they may lead back
    size_t last = first;
    // The cluster that goes past the limit is still included, so the line remains too wide and the
    // library sees that it has to cut. Very long lines are spared the work on all that lies far
    // out of sight.
    for (float width = 0; last < end && width <= room + margins; ++last) width += paragraph_->cluster(last).width();
    return last;
}

// An Arabic title among English ones ends at its left.
static bool runs_left(ParagraphImpl& p, TextLine& line) {
    // Runs that begin behind the visible text, such as spaces at its end, have no say in it.
    return std::ranges::all_of(paragraph_access::visual_runs(line), [&](size_t i) {
        return p.run(i).textRange().start >= line.trimmedText().end || paragraph_access::bidi_level(p.run(i)) > 0;
    });
}

// Adds one line to the paragraph. The caller has chosen its start, end and room; the place and the
// width that come out of the alignment are written back to it.
void glyph_lines::add_line(placed_line& line, const line_height& height, TextAlign align) {
    ParagraphImpl& p = *paragraph_;
    steps_ = {};
    const size_t end = cluster_at(line.end_with_break);
    size_t first = cluster_at(line.start), seen_end = cluster_at(line.end);
    if (line.is_cut) {
        // The start has to be settled first, as the end is then searched for from there.
        first = first_seen(first, seen_end, line.room);
        seen_end = last_near(first, seen_end, line.room);
    }
    const bool ends_hard = end > first && p.cluster(end - 1).isHardBreak();
    auto width_of = [&](size_t from, size_t to) {
        // Text before a margin below 0 may reach further than what comes behind it. The library cuts it off there.
        float width = 0, farthest = 0;
        // Widths of 50, -20 and 10 reach 50 at the farthest but add up to 40. Lines aligned to the
        // left take the 50, others the 40, as they are placed by their sum.
        for (size_t c = from; c < to; ++c) farthest = std::max(farthest, width += p.cluster(c).width());
        return align == TextAlign::kLeft ? farthest : width;
    };
    // The cluster of a forced break is left out of the width with spaces.
    const float used = width_of(first, seen_end), with_spaces = used + width_of(seen_end, end - ends_hard);
    auto text_at = [&](size_t cluster) { return p.cluster(cluster).textRange().start; };
    // The text of the line stops before its forced break, but never before the end of what is
    // seen.
    const size_t text_end = ends_hard ? std::max(text_at(seen_end), text_at(end - 1)) : text_at(end);

    // The library takes clusters off a line that is cut, from its last one on: spaces behind it aren't in its width.
    // A line that begins and ends within one cluster, as between a tab and its mark, has that: the library needs one.
    const size_t last = line.is_cut && seen_end > first ? seen_end : std::max<size_t>(end, 1);
    TextLine& added = p.addLine({line.left, line.y}, {used, line.height}, {text_at(first), text_at(seen_end)},
                                {text_at(first), text_end}, {text_at(first), text_at(end)}, {first, seen_end},
                                {first, last}, with_spaces, to_metrics(height));
    added.setMaxRunMetrics(to_metrics(height));
    // The library starts letter-spaced lines half a spacing further right.
    paragraph_access::shift_of(added) = 0;
    if (has_rtl_ && !object_runs_.is_empty()) fix_object_order(added);
    // The first letter is always seen: where there is no room for both, the dots are cut, or even the letter.
    float room = line.room;
    if (line.is_cut && end > first) {
        const Cluster& letter = p.cluster(first);
        const float least = letter.width() + width_of_dots(letter);
        const bool begins_left = p.paragraphStyle().getTextDirection() == TextDirection::kLtr;
        // With a letter of 12, dots of 9 and a room of 15, the room becomes 21 for a line that
        // begins at the left. One that begins at the right keeps its 15.
        if (begins_left) room = std::max(room, least);
        // Dots are asked for only if the letter alone has room. After the step above, that can
        // fail only for lines that begin at the right.
        if (letter.width() <= room) added.createEllipsis(room, SkString(ellipsis), true);
        // The level decides on which side the dots stand: they count as text to the left where the
        // paragraph begins at the right, or where all that is seen runs to the left.
        if (Run* dots = added.ellipsis()) paragraph_access::bidi_level(*dots) = !begins_left || runs_left(p, added);
    }
    // What has been cut off the line is still in its runs, where stretching would look for it.
    if (line.is_cut && align == TextAlign::kJustify)
        align = p.paragraphStyle().getTextDirection() == TextDirection::kLtr ? TextAlign::kLeft : TextAlign::kRight;
    // The library stretches no last lines.
    if (align == TextAlign::kJustify && added.width() < line.room)
        paragraph_access::stretch(added, line.room - line.hyphen);
    else
        added.format(align, room - line.hyphen);
    line.x = added.offset().fX;
    line.width = added.width() + line.hyphen;
    p.setState(kFormatted);  // it forgets lines only when it knows of them
}

// The library keeps objects in source order even between right-to-left runs.
void glyph_lines::fix_object_order(TextLine& line) {
    // Works out the order anew from the levels of the runs, objects included. The runs of a line
    // follow each other in the paragraph, so the lowest index and the count are enough to list
    // them in source order. If the first is 4 and three runs all have level 1, the visual places
    // are 2, 1 and 0, and the order becomes 6, 5, 4.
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

// The library gives the boxes of a line in the order in which its runs are seen, so both are gone
// through side by side. Runs of text have no box here and are passed over.
void glyph_lines::place_objects(tool::array<inline_object>& objects) const {
    if (object_runs_.is_empty()) return;
    std::vector<TextBox> boxes;
    for (TextLine& line : paragraph_->lines()) {
        boxes.clear();
        line.getRectsForPlaceholders(boxes);
        auto box = boxes.begin();
        for (size_t r : paragraph_access::visual_runs(line)) {
            // A line that was cut can have fewer boxes than objects. Those left over aren't
            // touched, and keep the mark for being cut off as the caller has set it.
            if (box == boxes.end()) break;
            if (!paragraph_->run(r).isPlaceholder()) continue;
            // The place of the run in the sorted object_runs_ is also the number of its object,
            // counted from first_object_.
            const int* found = std::lower_bound(object_runs_.begin(), object_runs_.end(), int(r));
            inline_object& o = objects[first_object_ + int(found - object_runs_.begin())];
            o.placed = (box++)->rect, o.is_cut_off = false;
        }
    }
}

// Colors are looked up at each painting, so another forced color needs no new shaping.
void glyph_lines::paint(int line, SkCanvas& canvas, float x, float y, uint32_t forced_color) const {
    const tool::array<SkColor> colors = inks_.colors(forced_color);
    const tool::array<text_inks::measure>& measures = inks_.measures();
    TextLine& text = paragraph_->lines()[size_t(line)];
    const view* now = view::current();
    const bool is_printed = now && now->is_print_view();
    // The baseline is rounded within the line, before the painter gets it, while the library is
    // handed the place of the paragraph as it is.
    const float baseline = y + down_ + text.offset().fY + std::round(text.baseline());
    text_painter painter(canvas, {colors.data(), size_t(colors.size())}, {measures.begin(), size_t(measures.size())},
                         baseline, is_printed, letters_);
    if (is_printed) add_searchable_text(*paragraph_, text);
    // There is one steps_ for the whole paragraph, which add_line empties, so it can serve only
    // where there is a single line. Other text is painted by the library directly.
    if (paragraph_->lines().size() == 1 && paragraph_access::has_decorations(text))
        steps_.paint(text, painter, {x, y + down_});
    else
        text.paint(&painter, x, y + down_);
}

// ---- Positions

namespace {

bool to_glyph_box(const Paragraph::GlyphInfo& info, int start, float down, glyph_box& out) {
    // An empty range means that the library has found no character there, and out is left as it
    // was.
    if (info.fGraphemeClusterTextRange == EMPTY_TEXT) return false;
    out = {info.fGraphemeLayoutBounds.makeOffset(0, down), start + int(info.fGraphemeClusterTextRange.start),
           start + int(info.fGraphemeClusterTextRange.end), info.fDirection == TextDirection::kRtl, 0};
    return true;
}

}  // namespace

bool glyph_lines::glyph_at(int position, glyph_box& out) const {
    Paragraph::GlyphInfo info{SkRect::MakeEmpty(), EMPTY_TEXT, TextDirection::kLtr, false};
    return paragraph_->getGlyphInfoAtUTF16Offset(size_t(position - start_), &info) &&
           to_glyph_box(info, start_, down_, out);
}

bool glyph_lines::closest_glyph(float x, float y, glyph_box& out) const {
    Paragraph::GlyphInfo info{SkRect::MakeEmpty(), EMPTY_TEXT, TextDirection::kLtr, false};
    // The point is taken down_ higher, into the paragraph's own coordinates, and the box that is
    // found is moved back by as much.
    return paragraph_->getClosestUTF16GlyphInfoAt(x, y - down_, &info) && to_glyph_box(info, start_, down_, out);
}

void glyph_lines::add_boxes(int start, int end, std::vector<SkRect>& boxes) const {
    for (const TextBox& box :
         paragraph_->getRectsForRange(unsigned(std::max(start - start_, 0)), unsigned(end - start_),
                                      RectHeightStyle::kTight, RectWidthStyle::kTight))
        boxes.push_back(box.rect.makeOffset(0, down_));
}

}  // namespace html
