/*
 * Measures simple text from words whose widths are known, without shaping whole paragraphs. A
 * range is first divided into parts of equal measures, and each part into words and single
 * separators. plain_text must be given its range with begin and then hands out words for one
 * stretch after another, from front to back; it answers false where the text needs another way,
 * and takes back what it had added. measure_plain_characters goes through the same pieces to find
 * where single characters end.
 */
#include "layout/text/plain_text.h"

#include "foundation/patience.h"
#include "graphics/skia/paragraph_fonts.h"
#include "layout/text/line_breaks.h"
#include "layout/text/text_directions.h"
#include "layout/text/text_looks.h"
#include "layout/text/text_styles.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

block_measures::block_measures(view& v, element& block) : view_(v), block_(block) {
    text_fonts::of_thread().forget_old();
}

// Some expressions ask for the element itself.
static bool is_same_for_all(const size_v& length) {
    // Bounds and expressions may come out differently for two elements that share a style, so such
    // measures can't be kept for the next one.
    return length.unit() != length_unit::expression && !length.has_bounds();
}

// Looks among a few measures found before, by the style and the element around. The block itself
// is known by a null in place of the latter. Styles of marked text are measured anew each time.
text_measures block_measures::of(element& e, const style& shown) {
    const element* around = &e == &block_ ? nullptr : e.style_parent();
    const bool is_own = &shown == &e.used_style();  // and not that of marked text
    for (size_t i = 0; is_own && i < std::min(count_, known_.size()); ++i) {
        if (known_[i].own == &shown && known_[i].around == around) return known_[i].measures;
    }
    const text_measures found = measure_text_style(view_, block_, e, shown, text_fonts::of_thread());
    if (is_own && is_same_for_all(shown.line_height) && is_same_for_all(shown.letter_spacing) &&
        is_same_for_all(shown.word_spacing) && is_same_for_all(shown.baseline_shift))
        known_[count_++ % known_.size()] = {around, &shown, found};
    return found;
}

void find_plain_parts(block_measures& all, const text_flow& flow, int start, int end, std::vector<plain_part>& parts) {
    parts.clear();
    each_look(flow, all.block(), start, end, [&](const text_look& look) {
        const bool is_object = look.object;
        const text_measures measures = is_object ? text_measures() : all.of(*look.of, *look.style_in(all.in_view()));
        // Neighbours with equal measures become one part even if they come from different
        // elements, so a word that runs across such a border is found whole. Objects stay by
        // themselves.
        if (!is_object && !parts.empty() && !parts.back().is_object && parts.back().measures == measures)
            parts.back().end = look.end;
        else
            parts.push_back({look.start, look.end, measures, is_object});
    });
}

namespace {

// Letters that stand side by side: Latin, Greek and Cyrillic with their punctuation, but without combining marks, soft
// hyphens and what can't be seen.
bool is_plain(char16_t c) {
    if (c < 0x80) return c >= ' ' || c == '\n' || c == '\t';
    // From 0x80 to 0x9F there are only control characters, 0x300 to 0x36F and 0x483 to 0x489 are
    // combining marks.
    if (c < 0x530) return c >= 0xA0 && c != 0xAD && !(c >= 0x300 && c < 0x370) && !(c >= 0x483 && c < 0x48A);
    auto is_between = [c](char16_t from, char16_t to) { return c >= from && c <= to; };
    return is_between(0x2010, 0x2027)      // dashes, quotes, bullets
           || is_between(0x20A0, 0x20BF)   // currencies
           || is_between(0x2190, 0x2193)   // arrows; others may be emoji
           || is_between(0x2200, 0x22FF)   // mathematics
           || is_between(0x2500, 0x257F);  // frames
}

}  // namespace

// Longer ones are cut: known words are short.
static size_t find_word_end(std::u16string_view part, size_t start) {
    // Must begin at a character that isn't a separator, and goes on by at least one. A word of
    // 2500 letters comes out as 1000, 1000 and 500.
    constexpr size_t longest = 1000;
    const size_t limit = std::min(part.size(), start + longest);
    size_t end = start + 1;
    while (end < limit && !is_separator(part[end])) ++end;
    return end;
}

// The letters beside a space go into the question for its width. A null says there is none, at the
// ends of the part or next to another separator. Letters of the neighbouring part aren't looked
// at, even where they touch.
static char16_t letter_before(std::u16string_view part, size_t at) {
    return at && !is_separator(part[at - 1]) ? part[at - 1] : u'\0';
}
static char16_t letter_after(std::u16string_view part, size_t at) {
    return at + 1 < part.size() && !is_separator(part[at + 1]) ? part[at + 1] : u'\0';
}

// A separator is a piece of its own, even in a row of them. A tab is looked up as a space; its
// real width depends on its column.
plain_piece::plain_piece(std::u16string_view part, size_t at) : start(at), end(at + 1) {
    if (!is_separator(part[at])) end = find_word_end(part, at);
    shaped = part[at] == '\t' ? u" " : part.substr(at, end - at);
    if (part[at] == ' ') before = letter_before(part, at), after = letter_after(part, at);
}

known_words::word plain_piece::find_in(known_words& words, const text_measures& measures) const {
    known_words::word w = words.find(measures.font, shaped);
    // The width known for the space is replaced, as it depends on the letters beside it and on the
    // word spacing of the style.
    if (shaped == u" ") w.width = words.space_width(measures.font, before, after) + measures.word_spacing;
    return w;
}

// Gives the x at which each glyph ends, in the order of the text. The start of the range gets no
// edge, as its x is 0.
std::vector<line_breaker::edge> measure_plain_characters(block_measures& measures, const text_flow& flow, int start,
                                                         int end) {
    std::vector<plain_part> parts;
    find_plain_parts(measures, flow, start, end, parts);
    known_words& words = text_fonts::of_thread().words();
    std::vector<line_breaker::edge> edges;
    edges.reserve(size_t(end - start));
    float x = 0;
    for (const plain_part& part : parts) {
        const std::u16string_view text =
            flow.characters.view().substr(size_t(part.start), size_t(part.end - part.start));
        for (size_t i = 0; i < text.size();) {
            const plain_piece piece(text, i);
            const known_words::word w = piece.find_in(words, part.measures);
            for (unsigned g = 1; g < w.glyph_count(); ++g) {
                // A glyph's start is the end of the one before, with the spacing of all glyphs in
                // front of it. With x at 20, glyphs at 0, 6 and 11 and a spacing of 1, the edges
                // are 27 and 33. If the word is 18 wide, the last one is 41.
                const float to = x + w.glyphs()[g].x + float(g) * part.measures.spacing;
                edges.push_back({part.start + int(i) + w.glyphs()[g].unit, to});
            }
            i = piece.end;
            x += w.width + float(w.glyph_count()) * part.measures.spacing;
            edges.push_back({part.start + int(i), x});
        }
    }
    return edges;
}

void plain_text::begin(block_measures& measures, const text_flow& flow, int start, int end) {
    view& v = measures.in_view();
    const element& block = measures.block();
    text_ = flow.characters.view();
    from_left_ = !begins_at_right(block);
    tab_size_ = std::max(block.used_style().tab_size.or_default(8), 0);
    const size_v& tab = block.used_style().rare_text->tab_length;
    // -1 says that no length is given and the tab is counted in spaces.
    tab_length_ = tab.is_defined() ? pixels(v, block, tab).x() : -1;
    part_ = 0;
    object_ = 0;
    find_plain_parts(measures, flow, start, end, parts_);
}

// Stretches must come in rising order, as part_ and object_ only move forward, and start must lie
// before the end of the range given to begin.
bool plain_text::add_words(int start, int end, const tool::array<inline_object>& objects, text_words& out) {
    while (parts_[part_].end <= start) ++part_;
    while (object_ < objects.size() && objects[object_].position < start) ++object_;
    if (!from_left_) return false;
    // If a later part fails, words already added are taken back, so the caller never gets half a
    // stretch.
    const text_words::state before = out.now();
    // p runs ahead while part_ stays, since the last part may reach into the next stretch.
    for (size_t p = part_; p < parts_.size() && parts_[p].start < end;) {
        if (parts_[p].is_object) {
            out.begin_part({});
            out.add_object(object_, objects[object_], text_);
            ++object_, ++p;
            continue;
        }
        // All text up to the next object goes together, because places to break are found from the
        // characters on both sides of a part's border.
        const size_t first = p;
        while (p < parts_.size() && parts_[p].start < end && !parts_[p].is_object) ++p;
        if (!add_text(first, p, start, end, out)) {
            out.go_back(before);
            return false;
        }
    }
    return true;
}

// The range is cut to the parts and must not be empty. Breaks are looked for if any of the parts
// wraps; otherwise it is enough that all characters are plain.
bool plain_text::add_text(size_t first_part, size_t end_part, int start, int end, text_words& out) {
    start = std::max(start, parts_[first_part].start), end = std::min(end, parts_[end_part - 1].end);
    const std::u16string_view text = text_.substr(size_t(start), size_t(end - start));
    breaks_.clear(), next_break_ = 0;
    const bool wraps =
        std::any_of(parts_.begin() + std::ptrdiff_t(first_part), parts_.begin() + std::ptrdiff_t(end_part),
                    [](const plain_part& p) { return p.measures.wraps; });
    if (wraps ? !find_breaks(start, end) : !std::all_of(text.begin(), text.end(), is_plain)) return false;

    for (size_t p = first_part; p < end_part; ++p) {
        const text_measures& measures = parts_[p].measures;
        const int from = std::max(parts_[p].start, start), to = std::min(parts_[p].end, end);
        const std::u16string_view part = text_.substr(size_t(from), size_t(to - from));
        // Whether a word may be broken anywhere is set for the word as a whole, so one must end
        // where that changes, even if no line may end there.
        if (from > start && measures.breaks_anywhere != parts_[p - 1].measures.breaks_anywhere)
            out.end_word(measures.wraps ? word_end::may_break : word_end::joined);
        out.set_divisible(measures.breaks_anywhere && measures.wraps);
        if (measures.wraps) out.set_wraps();
        out.begin_part(measures.height, measures.edge);
        for (size_t at = 0; at < part.size();) {
            if (tool::patience::is_over()) return false;
            // Asks for several words ahead before the first is used. end lies behind the last of
            // them and the separators that follow it.
            const size_t end = ask_for_words(part, at, measures.font);
            auto add_separators = [&](size_t to) {
                for (; at < to; ++at) {
                    if (!add_separator(part, at, from + int(at) + 1, measures, out)) return false;
                }
                return true;
            };
            for (const awaited_word& one : words_) {
                if (!add_separators(one.start)) return false;
                const known_words::word& w = known_.find(one.question);
                // Without a complete word there is no width to trust, so the whole stretch is left
                // to the caller.
                if (!w.is_complete) return false;
                at = one.end;
                add_word(w, from + int(at), measures, out);
                // A piece cut for its length goes on with the next one, so it may be parted there
                // though no separator follows.
                const bool is_cut = at < part.size() && !is_separator(part[at]);
                end_piece(from + int(at), is_cut, measures, out);
            }
            if (!add_separators(end)) return false;
        }
    }
    if (text.back() == '\n') out.end_word(word_end::must_break);
    return true;
}

// Some at a time. Answers where the next ones begin.
size_t plain_text::ask_for_words(std::u16string_view part, size_t at, int font) {
    constexpr size_t at_once = 16;
    words_.clear();
    for (;;) {
        while (at < part.size() && is_separator(part[at])) ++at;
        // Stops at the end of the part or where a further word would begin. The separators before
        // that place have been passed over here, and add_text still adds them.
        if (at == part.size() || words_.size() == at_once) return at;
        const size_t end = find_word_end(part, at);
        words_.push_back({at, end, known_.ask(font, part.substr(at, end - at))});
        at = end;
    }
}

// A given length wins over the number of spaces. With a tab size of 8 and a space 4 wide, columns
// are 32 apart. The space must have a width, which add_separator checks first.
float plain_text::tab_column(const text_measures& measures) const {
    const float space = known_.space_width(measures.font, 0, 0);
    return space > 0 && tab_length_ >= 0 ? tab_length_ : float(tab_size_) * space;
}

bool plain_text::add_separator(std::u16string_view part, size_t at, int end, const text_measures& measures,
                               text_words& out) {
    if (part[at] == ' ') {
        const float width = known_.space_width(measures.font, letter_before(part, at), letter_after(part, at));
        if (width < 0) return false;
        // Where spaces break, one is added the way a letter is, with false, and a line may end
        // right behind it.
        out.add(end, width + measures.spacing + measures.word_spacing, !measures.breaks_spaces);
        if (measures.breaks_spaces) out.end_word(word_end::may_break);
    } else if (part[at] == '\t') {
        if (known_.space_width(measures.font, 0, 0) <= 0) return false;
        out.add_tab(tab_column(measures), measures.spacing, measures.wraps);
    } else {
        out.add(end, 0, true);  // a line ends
    }
    // Only a space lets a very long unwrapped word be parted.
    end_piece(end, part[at] == ' ', measures, out);
    return true;
}

// Called behind each word and separator, so that next_break_ keeps pace with the text. A break at
// this place is passed over even if the part doesn't wrap, or the later ones would never match.
void plain_text::end_piece(int end, bool may_part, const text_measures& measures, text_words& out) {
    if (!measures.wraps) {
        out.keep_whole();
        // Where nothing may be broken, a line is one word. Parts of a very long one are found by several.
        constexpr int long_word = 500;
        if (may_part && out.length() - out.all().back().start > long_word) out.end_word(word_end::joined);
    }
    if (next_break_ == breaks_.size() || breaks_[next_break_] != end) return;
    ++next_break_;
    if (measures.wraps) out.end_word(word_end::may_break);
}

// Cut where lines may begin.
void plain_text::add_word(const known_words::word& w, int end, const text_measures& measures, text_words& out) {
    const float spacing = measures.spacing;
    // Kept before anything is added, as the length grows with each piece while the glyphs count
    // from the start of the word.
    const int start = out.length();
    float before = 0;
    while (next_break_ < breaks_.size() && breaks_[next_break_] < end) {
        const int at = breaks_[next_break_++];
        if (!measures.wraps) continue;
        unsigned g = 0;
        while (g < w.glyph_count() && start + w.glyphs()[g].unit < at) ++g;
        // The width up to the first glyph behind the break. In "well-known" with a break at 5,
        // that glyph at x 25 and a spacing of 1, it is 30. If all ten glyphs are 50 wide, the rest
        // gets 50 + 10 - 30 = 30.
        const float width = (g < w.glyph_count() ? w.glyphs()[g].x : w.width) + float(g) * spacing;
        out.add(at, width - before, false);
        out.end_word(word_end::may_break);
        before = width;
    }
    const float spaces = spacing == 0 ? 0 : float(w.glyph_count()) * spacing;  // its glyphs lie elsewhere
    out.add(end, w.width + spaces - before, false);
}

// Fills breaks_ with rising positions in the whole text, not in the stretch. The quick way is
// tried first; if it can't answer, plain characters still go to the library's line breaker, and
// anything else gives false.
bool plain_text::find_breaks(int start, int end) {
    const std::u16string_view text = text_.substr(size_t(start), size_t(end - start));
    if (find_simple_line_breaks(text, breaks_)) {  // which knows plain characters only
        size_t kept = 0;
        for (int at : breaks_) {
            // Moves the places that stay to the front, in the same memory.
            if (!is_in_path(text, size_t(at))) breaks_[kept++] = start + at;
        }
        breaks_.resize(kept);
        return true;
    }
    // The quick way may have left some places before it gave up.
    breaks_.clear();
    if (!std::all_of(text.begin(), text.end(), is_plain)) return false;
    static thread_local const auto lines = xskia::unicode_service()->makeBreakIterator(SkUnicode::BreakType::kLines);
    lines->setText(text.data(), int(text.size()));
    for (int at = lines->first(); !lines->isDone(); at = lines->next()) {
        // The start and the end of the stretch aren't breaks within it and are left out.
        if (at > 0 && at < int(text.size()) && !is_in_path(text, size_t(at))) breaks_.push_back(start + at);
    }
    return true;
}

}  // namespace html
