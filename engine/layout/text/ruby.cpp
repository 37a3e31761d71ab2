/*
 * Regroups the content of a RUBY so that ordinary layout can place the notes: each RT becomes an
 * inline block, with the note first and a block of the words before it underneath. Words behind
 * the last note stay as they are, without a box.
 */
#include "layout/text/ruby.h"

#include "layout/flow_factory.h"
#include "layout/text/text_styles.h"
#include "style/computed_style.h"
#include "style/style_codes.h"

#include <cmath>

namespace html {

namespace {

using node_list = tool::array<tool::handle<node>>;

tool::handle<element> make_box(view& v, element& ruby, const node_list& nodes, int display_code, int line_height) {
    tool::handle<element> box = layout_builder::wrap(tag::div, ruby, nodes);
    tool::handle<style> s = new style;
    s->display = display_code;
    s->text_align = text_align::center;
    // An indent is inherited, and that of the paragraph would push the centred text aside.
    s->text_indent = size_v::ppx(0);
    s->white_space = white_space::nowrap;
    s->line_height = size_v::ppx(line_height);
    s->inherit_from(v, *box, ruby.used_style(v));
    box->fix_style(s);
    return box;
}

}  // namespace

bool is_ruby(const element& e) {
    static const int ruby = tag::id_of_name("ruby");
    return e.tag == ruby;
}

node_list join_notes(view& v, element& ruby, const node_list& content) {
    static const int rt = tag::id_of_name("rt");
    // The note stands on the letters, however high their line is.
    const SkFontMetrics font = font_metrics_of(v, ruby);
    // The ascent is negative in Skia. Each part is rounded by itself: -11.6 and 3.4 give 12 + 3 =
    // 15.
    const int letters = int(std::round(-font.fAscent) + std::round(font.fDescent));
    node_list all, words;
    for (const tool::handle<node>& n : content) {
        element* e = n->as_element();
        if (!e || e->tag != rt) {
            if (!e || !e->is_hidden(v)) words.push(n);
            continue;
        }
        // The exchange empties the list, so the next note gets only the words that follow this
        // one.
        const tool::handle<element> base = make_box(v, ruby, std::exchange(words, {}), display::block, letters);
        node_list pair;
        pair.push(n);
        pair.push(base.get());
        all.push(make_box(v, ruby, pair, display::inline_block, letters).get());
    }
    all.push_range(words.to_slice());
    return all;
}

}  // namespace html
