/*
 * Gathers the inline content of a block into one string, with runs that lead from its stretches
 * back to their nodes, and gives the flow a newly shaped paragraph. build_paragraph decides how
 * far a first-line style may reach; build_paragraph_again takes that end from the flow and does
 * the collecting. The walk goes down through inline elements and writes their text, while boxes,
 * floats and room at edges stand in it as a null character. White space that collapses is held
 * back until something follows it, so whatever writes text has to mind the held space, the pending
 * first letter and the end of the first line.
 */
#include "layout/text/paragraph_building.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "foundation/patience.h"
#include "foundation/scope.h"
#include "foundation/text_lines.h"
#include "graphics/skia/paragraph_fonts.h"
#include "layout/baselines.h"
#include "layout/flow_factory.h"
#include "layout/flows/missing_table_parts.h"
#include "layout/text/first_letter.h"
#include "layout/text/inline_frames.h"
#include "layout/text/joined_letters.h"
#include "layout/text/ruby.h"
#include "layout/text/text_case.h"
#include "layout/text/text_directions.h"
#include "layout/text/text_fonts.h"
#include "layout/text/text_looks.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"
#include "style/rare_style.h"
#include "style/style_bag.h"
#include "style/style_codes.h"

namespace html {

using skia::textlayout::PlaceholderAlignment;

namespace {

// The first fills a line that would be empty and replaces a counted space at the very end; the
// second stands in for lone surrogates and null characters.
constexpr char16_t no_break_space = 0xA0, replacement = 0xFFFD;

// The range from 9 to 13 is tab, line feed, vertical tab, form feed and carriage return. A
// no-break space isn't in it and so is never swallowed.
bool is_collapsible(char16_t c) { return c == ' ' || (c >= 9 && c <= 13); }

bool is_word_break(const element& e) {
    static const int wbr = tag::id_of_name("wbr");
    return e.tag == wbr;
}

// A box that isn't inline, or has a vertical flex weight, is put in the middle whatever its
// vertical-align says. Values other than top and bottom fall back to the baseline.
PlaceholderAlignment alignment_of(view& v, element& e) {
    const style& s = e.used_style(v);
    const bool is_inline = s.display == display::inline_ || s.is_inline_block() || s.display == display::inline_table;
    if (!is_inline || layout::get_vertical_flex_weight(e)) return PlaceholderAlignment::kMiddle;
    // The others find their place on the baseline when their size is known.
    switch (s.vertical_align.or_default(vertical_align::baseline)) {
        case vertical_align::top: return PlaceholderAlignment::kTop;
        case vertical_align::bottom: return PlaceholderAlignment::kBottom;
        default: return PlaceholderAlignment::kBaseline;
    }
}

// The runs cover the text without gaps, as both grow together. An object takes up one character of
// the text, a null, so that positions count it like a letter.
struct collected_text {
    std::u16string text;
    std::vector<text_run> runs;
    std::vector<inline_object> objects;
};

class paragraph_building {
public:
    paragraph_building(view& v, element& block, text_flow& flow, collected_text& out)
        : view_(v),
          block_(block),
          flow_(flow),
          out_(out),
          collapses_(block.used_style(v).collapses_white_space()),
          letter_(v, block),
          first_line_end_(flow.first_line_end) {}

    // The order matters: a boxed letter and the clamped first line come before the test for an
    // empty text, and the last space is looked at when nothing more is written. Marks opened here
    // for an override stay open to the end of the text.
    void build() {
        if (const direction_marks marks = direction_marks_of(block_.used_style()); marks.is_override())
            open_direction(block_, marks);
        walk(block_, flow_.nodes);
        // Text that follows a boxed letter puts it in by itself. This is for a letter with nothing
        // behind it.
        add_boxed_letter();
        // The end may still be INT_MAX, for a first line of unknown length. With 12 characters of
        // text it becomes 12, and an empty text gives 0.
        flow_.first_line_end = std::min(first_line_end_, int(out_.text.size()));
        hold_empty_line();
        // A space that is still held back at the end would be lost, since nothing follows to write
        // it. Where the content can be edited it is written after all.
        if (block_.has_state(element_state::content_editable)) emit_kept_space();
        // Where spaces count, one at the very end has its width too.
        if (!collapses_ && out_.text.ends_with(u' ')) out_.text.back() = no_break_space;
    }

private:
    // One space at most is held at a time, and none while the source is null. Source and offset
    // tell the run which character of the document it came from.
    struct kept_space {
        node* source = nullptr;
        int offset = 0;
        bool wraps = false;  // a line may end there
    };

    // The states set here hold for the text directly in this element; a nested element walks with
    // its own. In a synthetic element, a text whose boxless parent is another element is walked
    // again with that parent around it, so that it gets the parent's styles.
    void walk(element& around, tool::slice<tool::handle<node>> nodes) {
        tool::auto_state collapsing(collapses_, around.used_style(view_).collapses_white_space());
        tool::auto_state breaking(keeps_breaks_, around.used_style().white_space == white_space::pre_line);
        tool::auto_state spacing(is_spaced_, !around.used_style().letter_spacing.is_undefined_or_auto());
        tool::auto_state hyphenation(drops_hyphens_, around.used_style().rare_text->hyphens == hyphens::none);
        for (const tool::handle<node>& n : nodes) {
            // The text then stays as far as it has come, and build still finishes it.
            if (tool::patience::is_over()) return;
            if (element* e = n->as_element())
                add_element(*e, around);
            else if (element* boxless = around.is_synthetic() ? find_boxless_parent(*n) : nullptr;
                     boxless && boxless != &around)
                walk(*boxless, {&n, 1});
            else if (n->is_text())
                add_text(*n, around);
        }
    }

    // Sorts an element into one of five ways: noted by position only, a place to break, a line
    // break, text that goes on inside it, or an object that stands in the text as a box. Hidden
    // ones and popups leave no trace.
    void add_element(element& e, element& around) {
        const style& s = e.used_style(view_);
        if (s.is_hidden_or_collapsed() || e.is_shown_as_popup()) return;
        if (e.is_out_of_flow(view_)) {
            // It leaves no character behind, just the position that the text had reached. A space
            // held back at this moment isn't counted in it.
            flow_.positioned.push({&e, int(out_.text.size())});
        } else if (is_word_break(e)) {
            // A space held back stays held across this. The mark keeps the character in a run
            // apart from the letters where these are spaced.
            add(e, 0, u"\u200B", is_spaced_ ? mark_registry::unseen() : 0);
        } else if (e.tag == tag::br) {
            // White space on both sides of the break vanishes: the held space is dropped, and with
            // ends_with_space_ set none is held behind it. An "a", a space, the break, a space and
            // a "b" give "a\nb".
            kept_space_ = {};
            ends_with_space_ = true;
            letter_.end();
            add(e, 0, u"\n");
            reopen_directions();
            flow_.clears_floats |= s.clear.or_default() != 0;
        } else if (e.is_inline(view_) && !e.float_side(view_)) {
            // As a box, it may have stood in the text of another block.
            if (e.parent() == &around && e.layout_parent() != &around) e.set_owner(nullptr);
            if (e.has_box()) {  // it was one of its own before
                e.drop_layout(&view_);
                e.ensure_layout(view_);
            }
            const bool has_box = has_inline_box(s);
            const bool has_start = has_box && add_edge(e, inline_object::edge::start);
            if (has_box && has_frame(s)) emit_kept_space();  // it stands before the frame
            // The held space is written by the element's first content, after start was taken.
            // With "a", a space and an element that holds "b", start is 1, the space lands at 1
            // and "b" at 2, so start is moved to 2 below.
            const bool follows_space = kept_space_.source;
            int start = int(out_.text.size());
            const size_t objects_before = out_.objects.size();
            // The number is kept, not a reference: nested elements are pushed to the same list
            // during the walk and may move its entries. Pushing before the walk puts an outer
            // element in front of those inside it.
            const int number = flow_.inline_elements.size();
            flow_.inline_elements.push({&e, start, start, has_start, false, false});
            const direction_marks marks = direction_marks_of(s);
            if (!marks.is_none()) open_direction(e, marks);
            walk_content(e);
            if (!marks.is_none()) close_direction(marks);
            // Behind text the background is painted with it, but not behind what stands in it.
            const bool fills_frame = out_.objects.size() > objects_before && s.background_color.is_defined() &&
                                     s.background_color.to_color().alpha() == 255;
            // Taken before the edge behind the text is added, so that neither edge counts as the
            // element's text. A space still held back here falls outside the element too.
            const int end = int(out_.text.size());
            // The space that was kept back stands before the element.
            start += follows_space && start < end && out_.text[size_t(start)] == u' ';
            const bool has_end = has_box && add_edge(e, inline_object::edge::end);
            text_flow::inline_element& own = flow_.inline_elements[number];
            own.start = start, own.end = end, own.has_end = has_end;
            own.is_framed = (has_box && has_frame(s)) || fills_frame;
            // These flags gather over all elements and are never cleared in the walk;
            // build_paragraph_again resets them.
            flow_.has_frames |= own.is_framed;
            flow_.has_outlines |= s.outline_style.or_default() != border_style::none;
            flow_.has_relative_elements |= s.position == position::relative;
        } else {
            add_object(e, around);
        }
    }

    // Ruby has its notes joined first. A single text without generated content needs no missing
    // table parts around it and takes the short way.
    void walk_content(element& e) {
        if (is_ruby(e)) return walk(e, join_notes(view_, e, layout::content_of(view_, e)));
        const tool::handle<node> only = e.child_count() == 1 && !e.generated() ? e.children()[0] : nullptr;
        if (only && only->is_text()) return walk(e, {&only, 1});  // as most have it
        walk(e, layout::add_missing_inline_tables(view_, e, layout::content_of(view_, e)));
    }

    // The held space is written first, so that it stands outside the element's direction. What is
    // opened is also remembered, since it has to be written anew after a line break.
    void open_direction(element& e, const direction_marks& marks) {
        emit_kept_space();
        directions_.push_back({&e, marks});
        add_unseen(e, marks.open);
    }
    // Must be paired with open_direction: it closes the innermost element. A space held back isn't
    // written here and so ends up behind the closing mark.
    void close_direction(const direction_marks& marks) {
        add_unseen(*directions_.back().of, marks.close);
        directions_.pop_back();
    }
    // They end with each line that the text itself ends.
    void reopen_directions() {
        // From the outermost element to the innermost, in the order in which they were opened.
        for (const open_text& o : directions_) add_unseen(*o.of, o.marks.open);
    }
    // The marks go around add, so they can't be taken for a first letter and get no first-line
    // mark. Their source is made for them, as they stand for no character of the document.
    void add_unseen(element& around, std::u16string_view characters) {
        const tool::handle<element> source = make_unseen_text(around);
        add_run(*source, 0, int(characters.size()), {});
        out_.text.append(characters);
    }

    // The room that an inline element asks for before or behind its text. False where that is none.
    bool add_edge(element& e, inline_object::edge which) {
        const bool is_start = which == inline_object::edge::start;
        const float room = float(find_room_at_edge(view_, e, is_start));
        if (!room) return false;
        const tool::handle<element> edge = make_inline_edge(e);
        // At the end edge a held space is left waiting and lands behind the room, outside the
        // element. At the start edge it must be written before the object takes its position.
        if (is_start) emit_kept_space();
        inline_object o{.box = edge.get(), .around = &e, .position = int(out_.text.size()), .edge_of = which};
        // With the least and the greatest width alike, the room can't be stretched or shrunk.
        o.width = o.min_width = o.max_width = room;
        out_.objects.push_back(o);
        // The length is given because a string read up to its null would be empty.
        add(*edge, 0, std::u16string_view(u"\0", 1));
        return true;
    }

    // Puts a box into the text. A float leaves the held space waiting, so the words on both sides
    // of it are still parted by one space. A block drops that space and swallows white space
    // behind it, as a line break does. An inline box writes it and lets another one follow.
    void add_object(element& e, element& around) {
        inline_object o{.box = &e,
                        .around = &around,
                        .floats = e.float_side(view_) != 0,
                        .wraps = around.used_style(view_).text_wraps()};
        // Nested ones too have their room from the block, not from the inline elements around them.
        layout::take_over(block_, e);
        if (o.floats) {
            o.height = 1;
        } else {
            const style& s = e.used_style(view_);
            e.ensure_layout(view_);
            o.is_block = s.display == display::block || s.display == display::list_item ||
                         s.display == display::table || layout::is_inline_around_blocks(e);
            // A line may end beside a block even where the text around it doesn't wrap.
            o.wraps |= o.is_block;
            if (o.is_block)
                kept_space_ = {};
            else
                emit_kept_space();
            letter_.end();
            ends_with_space_ = o.is_block;
            o.alignment = alignment_of(view_, e);
            // The font is that of the text around the box, not of the box itself. Skia gives the
            // ascent as a negative number, since y grows downward.
            const SkFontMetrics font = font_metrics_of(view_, around);
            o.font_above = font.fAscent, o.font_below = font.fDescent, o.x_height = font.fXHeight;
        }
        // Read after the held space may have been written, which would otherwise push the null
        // character one place behind the position.
        o.position = int(out_.text.size());
        out_.objects.push_back(o);
        add(e, 0, std::u16string_view(u"\0", 1));
    }

    // What becomes of letters.
    struct letter_forms {
        int transform;
        bool has_small_capitals;
        bool operator==(const letter_forms&) const = default;
    };
    // Where all letters become capitals anyway, none are left to be made small capitals, so the
    // transform wins.
    letter_forms forms_of(const element& e, const style& s) const {
        const int transform = s.text_transform.or_default();
        return {transform, transform != text_transform::uppercase && makes_small_capitals(view_, e, s)};
    }

    // Letters of one font join by themselves, and grow together where they should.
    bool are_shaped_together(element& a, element& b) const {
        text_fonts& fonts = text_fonts::of_thread();
        return a.lang() == b.lang() && measure_text_style(view_, block_, a, a.used_style(), fonts) ==
                                           measure_text_style(view_, block_, b, b.used_style(), fonts);
    }

    // Goes through the characters and sends each down the first path that fits: kept line ends,
    // dropped soft hyphens, held white space, marked characters, whole stretches that are copied,
    // and at last single characters whose case may change.
    void add_text(node& source, element& around) {
        const std::u16string_view characters = source.chars();
        element* const before = std::exchange(last_around_, &around);
        if (before && before != &around && !characters.empty() && !kept_space_.source &&
            joins_letter(out_.text, characters[0]) && !are_shaped_together(*before, around)) {
            // Each side is shaped by itself and wouldn't know of the letter across the border, so
            // both get a joiner: one with the style of the text before, one with that of the new
            // text.
            add_unseen(*before, letter_joiner);
            add_unseen(around, letter_joiner);
        }
        // Its first part may lie in a line that has a style of its own.
        const letter_forms usual = forms_of(around, around.used_style());
        // If the text is past its first line by now it can't come back into it, as the text only
        // grows and the end of the line only moves forward. The usual forms then do for both.
        const letter_forms in_first_line =
            is_in_first_line() ? forms_of(around, *around.mark_style(view_, mark_set(mark_registry::first_line())))
                               : usual;
        const case_language language = std::max(in_first_line.transform, usual.transform)
                                           ? text_case::find_language(around.lang())
                                           : case_language::any;
        for (size_t i = 0, end; i < characters.size(); i = end) {
            const char16_t c = characters[i];
            end = i + 1;
            // Under pre-line a line end counts though spaces collapse. It drops the held space
            // before it and lets none begin the next line, like a line break element.
            if (c == '\n' && keeps_breaks_) {
                kept_space_ = {};
                ends_with_space_ = true;
                add(source, int(i), {&c, 1});
                reopen_directions();
                continue;
            }
            if (c == soft_hyphen && drops_hyphens_) continue;
            if (collapses_ && is_collapsible(c)) {
                // It is kept back until something follows it on its line. Of several, one where the line may end.
                const bool wraps = around.used_style().text_wraps();
                // The second condition lets a space that wraps replace a held one that doesn't. If
                // "a " doesn't wrap and " b" behind it does, the second space is the one that is
                // written.
                if (!ends_with_space_ || (kept_space_.source && wraps && !kept_space_.wraps))
                    kept_space_ = {&source, int(i), wraps};
                ends_with_space_ = true;
                // The case is told of white space here whether or not it is ever written.
                case_.remember(c);
                continue;
            }
            // The carriage return before it has already written the line end, so the pair counts
            // once.
            if (c == '\n' && i && characters[i - 1] == '\r') continue;
            emit_kept_space();
            if (is_spaced_ && is_unseen(c)) {
                add(source, int(i), {&c, 1}, mark_registry::unseen());
                continue;
            }
            ends_with_space_ = false;
            // Chosen for each character and after the held space is written, since that space may
            // have been the last of the first line.
            const letter_forms& forms = is_in_first_line() ? in_first_line : usual;
            if (forms.has_small_capitals && text_case::is_small(c)) {
                add(source, int(i), case_.show({&c, 1}, {}, text_transform::uppercase, language),
                    mark_registry::small_capital());
                continue;
            }
            if (forms == letter_forms{text_transform::none, false} && is_shown_as_written(characters, i)) {
                // If the first line changes its letters in another way, the stretch must stop
                // where that line ends. At i = 10, with 25 characters written and the line ending
                // at 40, 15 more fit and the limit is 25.
                const size_t limit = !is_in_first_line() || in_first_line == usual
                                         ? characters.size()
                                         : std::min(characters.size(), i + size_t(first_line_end_) - out_.text.size());
                end = skip_written(characters, end, limit);
                const size_t before = out_.text.size();
                add(source, int(i), characters.substr(i, end - i));
                if (collapses_) join_lines(before);
                // The stretch was copied without asking the case, so it is told of the last two
                // characters before the next one is changed.
                if (end - i > 1) case_.remember(characters[end - 2]);
                case_.remember(characters[end - 1]);
                continue;
            }
            if (c == '\r' || c == '\n') {
                add(source, int(i), u"\n");
                reopen_directions();
                continue;
            }
            // A sound pair comes back as its high half, and end then takes in the low half too, so
            // both go through the change of case together. What isn't sound is one unit long and
            // becomes the replacement.
            const char16_t single = sound(characters, i);
            if (tool::is_high_surrogate(single)) ++end;
            const std::u16string_view character =
                end - i > 1 ? characters.substr(i, end - i) : std::u16string_view(&single, 1);
            add(source, int(i), case_.show(character, characters.substr(end), forms.transform, language));
        }
    }

    void emit_kept_space() {
        // The space is let go before it is written: add may first put in a boxed letter, and
        // add_object would then write the same space a second time.
        const kept_space space = std::exchange(kept_space_, {});
        if (space.source) add(*space.source, space.offset, u" ");
    }

    // Places to break, and the marks of a direction.
    static bool is_unseen(char16_t c) {
        // The joiners 0x200C and 0x200D aren't among them, as they act on the letters beside them.
        return c == 0x200B || c == 0x200E || c == 0x200F || (c >= 0x202A && c <= 0x202E) ||
               (c >= 0x2060 && c <= 0x2069) || c == 0xFEFF;
    }

    // Behind something that is shown.
    bool is_shown_as_written(std::u16string_view characters, size_t i) const {
        auto is_ordinary = [this](char16_t c) {
            // Surrogates are left out because they must be checked for their other half, and null
            // characters because they must be replaced.
            return c > ' ' && (c < 0xD800 || c >= 0xE000) && (c != soft_hyphen || !drops_hyphens_) &&
                   !(is_spaced_ && is_unseen(c));
        };
        const char16_t c = characters[i];
        if (is_ordinary(c)) return true;
        // While directions are open, a line end can't be copied along: their marks have to be
        // written again behind it.
        if (!collapses_) return c == ' ' || (c == '\n' && directions_.empty());
        // A lone space before something ordinary can be copied. Of two in a row the first already
        // fails, and the caller's loop holds it back.
        return c == ' ' && i + 1 < characters.size() && is_ordinary(characters[i + 1]);
    }
    // To the end of what is shown as it is written, or with spaces in place of single line ends.
    size_t skip_written(std::u16string_view characters, size_t at, size_t limit) const {
        auto is_usual = [&](size_t i) { return i < limit && characters[i] > ' ' && characters[i] < soft_hyphen; };
        // With a first letter or first line pending, add would see the raw line end before
        // join_lines makes it a space, and take_first_line would end the line there.
        const bool joins_lines = collapses_ && !keeps_breaks_ && !has_first_text();
        // The quick test takes a space between usual characters in one step; the slower one is
        // asked just for what remains. In "one two  three" this stops at the first of the two
        // spaces.
        for (;; ++at) {
            while (is_usual(at)) ++at;  // nearly all
            if (at >= limit) return at;
            const bool is_usual_space = characters[at] == ' ' || (joins_lines && characters[at] == '\n');
            if (!(is_usual_space && is_usual(at + 1)) && !is_shown_as_written(characters, at)) return at;
        }
    }
    void join_lines(size_t from) {
        for (char16_t *c = out_.text.data() + from, *end = out_.text.data() + out_.text.size(); c < end; ++c)
            *c = *c == '\n' ? u' ' : *c;  // several at a time
    }
    // A lone surrogate would make the library drop the whole text.
    static char16_t sound(std::u16string_view characters, size_t i) {
        const char16_t c = characters[i];
        if (tool::is_high_surrogate(c))
            return i + 1 < characters.size() && tool::is_low_surrogate(characters[i + 1]) ? c : replacement;
        if (tool::is_low_surrogate(c)) return i && tool::is_high_surrogate(characters[i - 1]) ? c : replacement;
        // A null character of the document must not get through, because a null in the text stands
        // for an object.
        return c ? c : replacement;
    }

    // A first letter or a first line that may look otherwise.
    bool has_first_text() const { return letter_.is_open() || !boxed_.empty() || is_in_first_line(); }

    // Writes characters with their run. Where the source has marks or a first letter or line is
    // pending, it goes piece by piece: end is how much of shown a piece uses up, and offset
    // follows it through the source.
    void add(node& source, int offset, std::u16string_view shown, uint8_t mark = 0) {
        if (!source.has_marks() && !has_first_text()) {  // nearly always
            add_run(source, offset, int(shown.size()), mark_set(mark));
            out_.text.append(shown);
            return;
        }
        for (int end; !shown.empty(); offset += end, shown.remove_prefix(size_t(end))) {
            // Marks never cut a character in two.
            mark_set marks = source.get_marks(offset - tool::is_low_surrogate(shown[0]));
            if (mark) marks.add(mark);
            // Marks may change at any character, and a first letter may begin at any, so these
            // cases go one unit at a time.
            end = source.has_marks() || letter_.is_open() ? 1 : int(shown.size());
            std::u16string_view part = shown.substr(0, size_t(end));
            if (const size_t taken = letter_.is_open() && source.is_text() ? letter_.take(shown) : 0) {
                // end counts what was taken from the source. part may grow when it is made a
                // capital, but the offset must not.
                end = int(taken);
                part = shown.substr(0, taken);
                element& around = source.layout_parent() ? *source.layout_parent() : block_;
                const tool::handle<const style> s = around.mark_style(view_, mark_set(mark_registry::first_letter()));
                if (takes_letter_out(*s, part)) {
                    // Beside one that floats the text begins, and that never with a space.
                    if (s->get_float() && collapses_) {
                        // From "A bc" the A goes into the box and the space is skipped with it, so
                        // that the text goes on with "bc". If nothing follows the letter in this
                        // piece, white space that comes later is dropped instead.
                        ends_with_space_ = shown.size() == taken;
                        end += shown.substr(taken).starts_with(u' ');
                    }
                    continue;
                }
                marks.add(mark_registry::first_letter());
                const bool is_capital = s->text_transform.or_default() == text_transform::uppercase;
                if (is_capital) part = letter_case_.show(part, {}, text_transform::uppercase);
            }
            // A letter taken out earlier goes in before the first text behind it. It lengthens the
            // text, so the first line is asked about afterwards.
            add_boxed_letter();
            if (is_in_first_line()) end = take_first_line(part, marks), part = part.substr(0, size_t(end));
            add_run(source, offset, int(part.size()), marks);
            out_.text.append(part);
        }
    }

    bool is_in_first_line() const { return int(out_.text.size()) < first_line_end_; }
    // As much of the text as lies in the first line.
    int take_first_line(std::u16string_view shown, mark_set& marks) {
        // A line break ends the first line right behind itself. With 20 characters written and a
        // break at 5 in shown, the line ends at 26 at the latest, and up to 6 characters are
        // taken. The rest comes round again without the mark.
        const int before = int(out_.text.size());
        marks.add(mark_registry::first_line());
        if (const size_t line_break = shown.find(u'\n'); line_break != shown.npos)
            first_line_end_ = std::min(first_line_end_, before + int(line_break) + 1);
        return std::min(int(shown.size()), first_line_end_ - before);
    }

    // A first letter that floats, or has room or borders around it, is a box of its own.
    bool takes_letter_out(const style& marked, std::u16string_view letter) {
        // Once a part of the letter is in the box, further parts join it without another look at
        // the style.
        if (boxed_.empty()) {
            const tool::handle<const style> own = boxed_letter_style(view_, block_);
            if (!marked.get_float() && !has_inline_box(*own)) return false;
        }
        boxed_.append(letter);
        return true;
    }
    void add_boxed_letter() {
        if (boxed_.empty()) return;
        // The element stays with the flow and is used again when the paragraph is rebuilt, so its
        // old layout and content go first.
        if (!flow_.boxed_letter) flow_.boxed_letter = element::create_synthetic(tag::text);
        element& letter = *flow_.boxed_letter;
        letter.drop_layout(&view_);
        letter.clear();
        // boxed_ must be empty before add_object is called: that calls add, which comes back here
        // and would never end.
        letter.append_child(new text(std::exchange(boxed_, {})));
        letter.set_owner(&block_);
        letter.fix_style(boxed_letter_style(view_, block_));
        add_object(letter, block_);
    }

    // Must be called before the characters are appended, since the run starts at the present
    // length. A run is extended just where the source goes on too. If a change of case makes two
    // characters of the one at offset 4, the run would reach 6, but the next one comes from 5 and
    // begins a new run.
    void add_run(node& source, int offset, int length, mark_set marks) {
        text_run* last = out_.runs.empty() ? nullptr : &out_.runs.back();
        if (last && last->source == &source && last->marks == marks && last->node_offset + last->length == offset)
            last->length += length;
        else
            out_.runs.push_back({offset, int(out_.text.size()), length, marks, &source});
    }

    // An empty text has a line of its own, so that a caret can stand in it.
    void hold_empty_line() {
        // The flag tells that the single character of the text isn't in the document.
        flow_.is_empty_placeholder = out_.text.empty() && flow_.nodes.size() == 1 && flow_.nodes[0]->is_text() &&
                                     flow_.nodes[0]->chars().is_empty();
        if (flow_.is_empty_placeholder) add(*flow_.nodes[0], 0, {&no_break_space, 1});
    }

    view& view_;
    element& block_;
    text_flow& flow_;
    collected_text& out_;
    struct open_text {
        element* of;
        direction_marks marks;
    };
    // The elements whose directions are open, outermost first.
    std::vector<open_text> directions_;
    bool collapses_;  // of the element that is walked
    bool keeps_breaks_ = false, drops_hyphens_ = false, is_spaced_ = false;
    first_letter letter_;
    kept_space kept_space_;
    element* last_around_ = nullptr;  // the text before
    bool ends_with_space_ = true;     // or with nothing yet: white space begins no line
    text_case case_;
    // Counted in characters of the text that is built, not of the document. A line break may bring
    // it nearer.
    int first_line_end_;
    std::u16string boxed_;  // a first letter that isn't in the text
    // Kept apart from case_, so that showing the first letter doesn't disturb what that remembers
    // of the text.
    text_case letter_case_;
};

}  // namespace

// Before it has lines, all of the text may stand in the first one.
static int find_first_line(view& v, element& block) {
    // Gives 0 where no first-line style applies or where it comes to the same style, which spares
    // the slower way through add.
    const document* page = block.get_document();
    if (!page || !page->styles().has_first_lines() || !begins_block(block)) return 0;
    const mark_set line(mark_registry::first_line());
    return block.mark_style(v, line) == block.used_style_handle() ? 0 : INT_MAX;
}

void build_paragraph(view& v, element& block, text_flow& flow) {
    // Must be set before the call, which reads the end from the flow and then replaces it with one
    // that fits the text.
    flow.first_line_end = find_first_line(v, block);
    build_paragraph_again(v, block, flow);
}

void build_paragraph_again(view& v, element& block, text_flow& flow) {
    flow.positioned.clear();
    flow.inline_elements.clear();
    // The walk can only set these, so what an earlier build left would stay.
    flow.has_frames = flow.has_outlines = flow.has_relative_elements = flow.clears_floats = false;
    block.used_style(v);
    flow.built_style = block.used_style_handle();
    flow.built_fonts = xskia::assets().generation();
    text_fonts::of_thread().forget_old();  // before anybody asks how high the lines are

    // One text after the other is collected in the same memory; a text that is built within another gets its own.
    static thread_local collected_text spare;
    collected_text collected = std::exchange(spare, {});
    paragraph_building(v, block, flow, collected).build();
    // The shaped text is made from the flow, so characters and runs have to be in it by then.
    flow.characters = collected.text;
    flow.runs = {};
    flow.runs.reserve(int(collected.runs.size()));
    for (text_run& run : collected.runs) flow.runs.push(std::move(run));
    flow.paragraph = std::make_unique<shaped_text>(
        v, block, flow, tool::array<inline_object>({collected.objects.data(), collected.objects.size()}));
    // Clearing keeps the memory, which then goes back for the next paragraph.
    collected.text.clear(), collected.runs.clear(), collected.objects.clear();
    spare = std::move(collected);
}

}  // namespace html
