#include "layout/text/paragraph_building.h"

#include "dom/element_extras.h"
#include "graphics/skia/paragraph_fonts.h"
#include "layout/flow_factory.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"
#include "style/style_codes.h"

#include "modules/skparagraph/include/ParagraphBuilder.h"

namespace html {

using namespace skia::textlayout;

namespace {

constexpr char16_t no_break_space = 0xA0, replacement = 0xFFFD;

bool is_collapsible(char16_t c) { return c == ' ' || (c >= 9 && c <= 13); }
bool is_high_surrogate(char16_t c) { return c >= 0xD800 && c < 0xDC00; }
bool is_low_surrogate(char16_t c) { return c >= 0xDC00 && c < 0xE000; }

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
    switch (s.vertical_align.or_default(vertical_align::baseline)) {
        case vertical_align::top: return PlaceholderAlignment::kTop;
        case vertical_align::middle:
        case vertical_align::text_middle: return PlaceholderAlignment::kMiddle;
        case vertical_align::bottom: return PlaceholderAlignment::kBottom;
        case vertical_align::text_top: return PlaceholderAlignment::kAboveBaseline;
        case vertical_align::text_bottom: return PlaceholderAlignment::kBelowBaseline;
        default: return PlaceholderAlignment::kBaseline;
    }
}

class paragraph_building {
public:
    paragraph_building(view& v, element& block, text_flow& flow)
        : view_(v),
          block_(block),
          flow_(flow),
          collapses_(block.used_style(v).collapses_white_space()),
          builder_(ParagraphBuilder::make(make_paragraph_style(v, block, flow.inks), xskia::paragraph_fonts(),
                                          xskia::unicode_service())) {}

    void build() {
        walk(block_, flow_.nodes);
        hold_empty_line();
        if (block_.has_state(element_state::content_editable)) emit_kept_space();
        // Where spaces count, one at the very end has its width too.
        if (!collapses_ && !pending_.is_empty() && pending_.back() == ' ') pending_.back() = no_break_space;
        flush();
        flow_.characters = text_.to_slice();
        flow_.paragraph = std::make_unique<shaped_text>(builder_->Build(), std::move(objects_));
    }

private:
    // Whose style text is drawn in.
    struct look {
        element* of = nullptr;
        mark_set marks;
        bool operator==(const look&) const = default;
    };
    struct kept_space {
        node* source = nullptr;
        int offset = 0;
        look in;
    };

    void walk(element& around, tool::slice<tool::handle<node>> nodes) {
        const int transform = around.used_style(view_).text_transform.or_default();
        for (const tool::handle<node>& n : nodes) {
            if (element* e = n->as_element())
                add_element(*e, around);
            else if (n->is_text())
                add_text(*n, around, transform);
        }
    }

    void add_element(element& e, element& around) {
        const style& s = e.used_style(view_);
        if (s.is_hidden_or_collapsed()) return;
        if (e.is_out_of_flow(view_)) {
            flow_.positioned.push({&e, text_.size()});
        } else if (e.tag == tag::br) {
            kept_space_ = {};
            ends_with_space_ = true;
            begin({&e});
            add(u'\n', e, 0);
        } else if (e.is_inline(view_) && !e.float_side(view_)) {
            if (e.has_box()) {  // it was one of its own before
                e.drop_layout(&view_);
                e.ensure_layout(view_);
            }
            walk(e, layout::content_of(e));
            flow_.has_outlines |= s.outline_style.or_default() != border_style::none;
        } else {
            add_object(e, around);
        }
    }

    void add_object(element& e, element& around) {
        inline_object o{&e, &around, e.float_side(view_) != 0};
        // Nested ones too have their room from the block, not from the inline elements around them.
        layout::take_over(block_, e);
        if (o.floats) {
            o.height = 1;
        } else {
            emit_kept_space();
            ends_with_space_ = false;
        }
        flush();
        builder_->addPlaceholder(PlaceholderStyle(o.width, o.height,
                                                  o.floats ? PlaceholderAlignment::kBaseline : alignment_of(view_, e),
                                                  TextBaseline::kAlphabetic, o.baseline));
        record(e, 0);
        text_.push(0);
        objects_.push(o);
    }

    void add_text(node& source, element& around, int transform) {
        const tool::wchars characters = source.chars();
        look now{&around};
        for (size_t i = 0; i < characters.length(); ++i) {
            const char16_t c = characters[i];
            // Marks never cut a character in two.
            if (!is_low_surrogate(c)) now.marks = source.get_marks(int(i));
            if (collapses_ && is_collapsible(c)) {
                // It is kept back until something follows it on its line.
                if (!ends_with_space_) kept_space_ = {&source, int(i), now};
                ends_with_space_ = true;
                remember(c);
                continue;
            }
            if (c == '\n' && i && characters[i - 1] == '\r') continue;
            emit_kept_space();
            ends_with_space_ = false;
            begin(now);
            add(c == '\r' ? u'\n' : transformed(sound(characters, i), transform), source, int(i));
        }
    }

    void emit_kept_space() {
        kept_space space = std::exchange(kept_space_, {});
        if (!space.source) return;
        begin(space.in);
        add(' ', *space.source, space.offset);
    }

    // A lone surrogate would make the library drop the whole text.
    static char16_t sound(tool::wchars characters, size_t i) {
        const char16_t c = characters[i];
        if (is_high_surrogate(c))
            return i + 1 < characters.length() && is_low_surrogate(characters[i + 1]) ? c : replacement;
        if (is_low_surrogate(c)) return i && is_high_surrogate(characters[i - 1]) ? c : replacement;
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

    // ---- Output. Text is handed over when another look begins.

    void begin(look l) {
        if (l == look_) return;
        flush();
        look_ = l;
    }

    void add(char16_t c, node& source, int offset) {
        record(source, offset);
        text_.push(c);
        pending_.push(c);
    }

    void record(node& source, int offset) {
        if (!flow_.runs.is_empty()) {
            text_run& last = flow_.runs.back();
            if (last.source == &source && last.marks == look_.marks && last.node_offset + last.length == offset) {
                ++last.length;
                return;
            }
        }
        flow_.runs.push({offset, text_.size(), 1, look_.marks, &source});
    }

    void flush() {
        if (pending_.is_empty()) return;
        const look plain{&block_};
        const look wanted = look_.of ? look_ : plain;
        if (wanted != pushed_) {
            if (pushed_.of && pushed_ != plain) builder_->pop();
            if (wanted != plain) {
                element& e = *wanted.of;
                e.used_style(view_);
                builder_->pushStyle(make_text_style(
                    view_, block_, e,
                    wanted.marks.is_empty() ? e.used_style_handle() : e.mark_style(view_, wanted.marks), flow_.inks));
            }
            pushed_ = wanted;
        }
        builder_->addText(std::u16string(pending_.begin(), pending_.end()));
        pending_.clear();
    }

    // An empty text has a line of its own, so that a caret can stand in it.
    void hold_empty_line() {
        flow_.is_empty_placeholder = text_.is_empty() && flow_.nodes.size() == 1 && flow_.nodes[0]->is_text() &&
                                     flow_.nodes[0]->chars().is_empty();
        if (!flow_.is_empty_placeholder) return;
        begin({&block_, flow_.nodes[0]->get_marks(0)});
        add(no_break_space, *flow_.nodes[0], 0);
    }

    view& view_;
    element& block_;
    text_flow& flow_;
    const bool collapses_;
    std::unique_ptr<ParagraphBuilder> builder_;

    tool::array<char16_t> text_, pending_;  // all of it, and what the builder hasn't got yet
    tool::array<inline_object> objects_;
    look look_, pushed_;  // of what is pending, and the builder's
    kept_space kept_space_;
    bool ends_with_space_ = true;  // or with nothing yet: white space begins no line
    char16_t before_ = ' ', before_that_ = ' ';
};

}  // namespace

void build_paragraph(view& v, element& block, text_flow& flow) {
    flow.runs.clear();
    flow.inks.clear();
    flow.positioned.clear();
    flow.has_outlines = false;
    block.used_style(v);
    flow.built_style = block.used_style_handle();
    flow.built_fonts = xskia::assets().generation();
    paragraph_building(v, block, flow).build();
}

}  // namespace html
