#include "layout/text/paragraph_building.h"

#include "dom/element_extras.h"
#include "foundation/scope.h"
#include "foundation/text_lines.h"
#include "graphics/skia/paragraph_fonts.h"
#include "layout/baselines.h"
#include "layout/flow_factory.h"
#include "layout/text/first_letter.h"
#include "layout/text/inline_frames.h"
#include "layout/text/text_fonts.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"
#include "style/style_bag.h"
#include "style/style_codes.h"

namespace html {

using skia::textlayout::PlaceholderAlignment;

namespace {

constexpr char16_t no_break_space = 0xA0, replacement = 0xFFFD;

bool is_collapsible(char16_t c) { return c == ' ' || (c >= 9 && c <= 13); }

// Whether a word begins behind these two. An apostrophe between letters goes on with it.
bool begins_word(char16_t before_that, char16_t before) {
    auto is_part = [](char16_t c) {
        return (c > 127 && c != no_break_space) || tool::uchar::is_digit(c) || (c | 32) - 'a' < 26u || c == '@' ||
               c == '_' || c == '`' || c == '~';
    };
    return !is_part(before) && !(before == '\'' && is_part(before_that));
}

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
          letter_(v, block) {}

    void build() {
        walk(block_, flow_.nodes);
        hold_empty_line();
        if (block_.has_state(element_state::content_editable)) emit_kept_space();
        // Where spaces count, one at the very end has its width too.
        if (!collapses_ && out_.text.ends_with(u' ')) out_.text.back() = no_break_space;
    }

private:
    struct kept_space {
        node* source = nullptr;
        int offset = 0;
    };

    void walk(element& around, tool::slice<tool::handle<node>> nodes) {
        const int transform = around.used_style(view_).text_transform.or_default();
        tool::auto_state collapsing(collapses_, around.used_style().collapses_white_space());
        tool::auto_state breaking(keeps_breaks_, around.used_style().white_space == white_space::pre_line);
        for (const tool::handle<node>& n : nodes) {
            if (element* e = n->as_element())
                add_element(*e, around);
            else if (n->is_text())
                add_text(*n, transform);
        }
    }

    void add_element(element& e, element& around) {
        const style& s = e.used_style(view_);
        if (s.is_hidden_or_collapsed()) return;
        if (e.is_out_of_flow(view_)) {
            flow_.positioned.push({&e, int(out_.text.size())});
        } else if (e.tag == tag::br) {
            kept_space_ = {};
            ends_with_space_ = true;
            add(e, 0, u"\n");
        } else if (e.is_inline(view_) && !e.float_side(view_)) {
            if (e.has_box()) {  // it was one of its own before
                e.drop_layout(&view_);
                e.ensure_layout(view_);
            }
            const bool has_box = has_inline_box(s);
            if (has_box) add_edge(e, inline_object::edge::start);
            const int start = int(out_.text.size());
            walk(e, layout::content_of(view_, e));
            if (has_box && has_frame(s))
                flow_.frames.push({&e, start, int(out_.text.size()), layout::get_baseline_shift(view_, block_, e)});
            if (has_box) add_edge(e, inline_object::edge::end);
            flow_.has_outlines |= s.outline_style.or_default() != border_style::none;
        } else {
            add_object(e, around);
        }
    }

    // The room that an inline element asks for before or behind its text.
    void add_edge(element& e, inline_object::edge which) {
        const tool::handle<element> room = make_inline_edge(view_, e, which == inline_object::edge::start);
        if (!room) return;
        if (which == inline_object::edge::start) emit_kept_space();
        out_.objects.push_back({.box = room.get(), .around = &e, .position = int(out_.text.size()), .edge_of = which});
        add(*room, 0, std::u16string_view(u"\0", 1));
    }

    void add_object(element& e, element& around) {
        inline_object o{.box = &e, .around = &around, .floats = e.float_side(view_) != 0};
        // Nested ones too have their room from the block, not from the inline elements around them.
        layout::take_over(block_, e);
        if (o.floats) {
            o.height = 1;
        } else {
            const style& s = e.used_style(view_);
            o.is_block = s.display == display::block || s.display == display::list_item || s.display == display::table;
            if (o.is_block)
                kept_space_ = {};
            else
                emit_kept_space();
            ends_with_space_ = o.is_block;
            o.alignment = alignment_of(view_, e);
            const SkFontMetrics font = font_metrics_of(view_, around);
            o.font_above = font.fAscent, o.font_below = font.fDescent, o.x_height = font.fXHeight;
        }
        o.position = int(out_.text.size());
        out_.objects.push_back(o);
        add(e, 0, std::u16string_view(u"\0", 1));
    }

    void add_text(node& source, int transform) {
        const std::u16string_view characters = source.chars();
        for (size_t i = 0, end; i < characters.size(); i = end) {
            const char16_t c = characters[i];
            end = i + 1;
            if (c == '\n' && keeps_breaks_) {
                kept_space_ = {};
                ends_with_space_ = true;
                add(source, int(i), {&c, 1});
                continue;
            }
            if (collapses_ && is_collapsible(c)) {
                // It is kept back until something follows it on its line.
                if (!ends_with_space_) kept_space_ = {&source, int(i)};
                ends_with_space_ = true;
                remember(c);
                continue;
            }
            if (c == '\n' && i && characters[i - 1] == '\r') continue;
            emit_kept_space();
            ends_with_space_ = false;
            if (transform == text_transform::none && is_shown_as_written(characters, i)) {
                while (end < characters.size() && is_shown_as_written(characters, end)) ++end;
                add(source, int(i), characters.substr(i, end - i));
                if (end - i > 1) remember(characters[end - 2]);
                remember(characters[end - 1]);
                continue;
            }
            const char16_t shown = c == '\r' ? u'\n' : transformed(sound(characters, i), transform);
            add(source, int(i), {&shown, 1});
        }
    }

    void emit_kept_space() {
        const kept_space space = std::exchange(kept_space_, {});
        if (space.source) add(*space.source, space.offset, u" ");
    }

    // Behind something that is shown.
    bool is_shown_as_written(std::u16string_view characters, size_t i) const {
        auto is_ordinary = [](char16_t c) { return c > ' ' && (c < 0xD800 || c >= 0xE000); };
        const char16_t c = characters[i];
        if (is_ordinary(c)) return true;
        if (!collapses_) return c == ' ' || c == '\n';
        return c == ' ' && i + 1 < characters.size() && is_ordinary(characters[i + 1]);
    }
    // A lone surrogate would make the library drop the whole text.
    static char16_t sound(std::u16string_view characters, size_t i) {
        const char16_t c = characters[i];
        if (tool::is_high_surrogate(c))
            return i + 1 < characters.size() && tool::is_low_surrogate(characters[i + 1]) ? c : replacement;
        if (tool::is_low_surrogate(c)) return i && tool::is_high_surrogate(characters[i - 1]) ? c : replacement;
        return c ? c : replacement;
    }

    void remember(char16_t c) { before_that_ = std::exchange(before_, c); }
    char16_t transformed(char16_t c, int transform) {
        bool begins = begins_word(before_that_, before_);
        remember(c);
        if (transform == text_transform::uppercase || (transform == text_transform::capitalize && begins))
            return char16_t(tool::uchar::to_upper(c));
        return transform == text_transform::lowercase ? char16_t(tool::uchar::to_lower(c)) : c;
    }

    void add(node& source, int offset, std::u16string_view shown) {
        for (int end; !shown.empty(); offset += end, shown.remove_prefix(size_t(end))) {
            // Marks never cut a character in two.
            mark_set marks = source.get_marks(offset - tool::is_low_surrogate(shown[0]));
            end = source.has_marks() || letter_.is_open() ? 1 : int(shown.size());
            if (letter_.is_open() && source.is_text() && letter_.takes(shown[0]))
                marks.add(mark_registry::first_letter());
            add_run(source, offset, end, marks);
            out_.text.append(shown.substr(0, size_t(end)));
        }
    }

    void add_run(node& source, int offset, int length, mark_set marks) {
        text_run* last = out_.runs.empty() ? nullptr : &out_.runs.back();
        if (last && last->source == &source && last->marks == marks && last->node_offset + last->length == offset)
            last->length += length;
        else
            out_.runs.push_back({offset, int(out_.text.size()), length, marks, &source});
    }

    // An empty text has a line of its own, so that a caret can stand in it.
    void hold_empty_line() {
        flow_.is_empty_placeholder = out_.text.empty() && flow_.nodes.size() == 1 && flow_.nodes[0]->is_text() &&
                                     flow_.nodes[0]->chars().is_empty();
        if (flow_.is_empty_placeholder) add(*flow_.nodes[0], 0, {&no_break_space, 1});
    }

    view& view_;
    element& block_;
    text_flow& flow_;
    collected_text& out_;
    bool collapses_;  // of the element that is walked
    bool keeps_breaks_ = false;
    first_letter letter_;
    kept_space kept_space_;
    bool ends_with_space_ = true;  // or with nothing yet: white space begins no line
    char16_t before_ = ' ', before_that_ = ' ';
};

}  // namespace

void build_paragraph(view& v, element& block, text_flow& flow) {
    flow.positioned.clear();
    flow.frames.clear();
    flow.has_outlines = false;
    block.used_style(v);
    flow.built_style = block.used_style_handle();
    flow.built_fonts = xskia::assets().generation();
    text_fonts::of_thread().forget_old();  // before anybody asks how high the lines are

    // One text after the other is collected in the same memory; a text that is built within another gets its own.
    static thread_local collected_text spare;
    collected_text collected = std::exchange(spare, {});
    paragraph_building(v, block, flow, collected).build();
    flow.characters = collected.text;
    flow.runs = tool::array<text_run>({collected.runs.data(), collected.runs.size()});
    flow.paragraph = std::make_unique<shaped_text>(
        v, block, flow, tool::array<inline_object>({collected.objects.data(), collected.objects.size()}));
    collected.text.clear(), collected.runs.clear(), collected.objects.clear();
    spare = std::move(collected);
}

}  // namespace html
