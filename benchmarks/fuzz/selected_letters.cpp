/*
 * Reads a selection in two ways and compares them: what the model says is selected, and what is
 * blue in a picture. Letters are gathered from the text nodes below an element, each with its
 * index and its cell. The search for an unlike letter takes the box of each from the caret
 * geometry, counts the blue pixels there and asks the model about the same letter. The picture
 * must show the view as it is now, because the boxes come from its present layout.
 */
#include "benchmarks/fuzz/selected_letters.h"

#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "layout/layout_record.h"
#include "layout/text/caret_geometry.h"
#include "platform/application.h"
#include "view/scrolling/scroll_commands.h"
#include "view/view.h"

namespace fuzz {

using namespace html;

// Depth first, so the letters come in the order of the document. Spaces and line ends are
// included; those who call it sort them out.
static void collect(const element& e, std::vector<letter>& all) {
    for (const tool::handle<node>& n : e.children()) {
        if (const element* inner = n->as_element()) collect(*inner, all);
        const tool::wchars text = n->is_text() ? n->chars() : tool::wchars();
        for (int i = 0; i < int(text.length()); ++i) all.push_back({n, i, text[size_t(i)], find_cell(*n)});
    }
}

std::vector<letter> letters_in(const element& e) {
    std::vector<letter> all;
    collect(e, all);
    return all;
}

selection_model* selection_of(element& e) {
    for (ctl* c = e.behaviors(); c; c = c->next.get()) {
        if (auto* found = dynamic_cast<selection_model*>(c)) return found;
    }
    return nullptr;
}

bool is_selected(view& v, selection_model& selection, const letter& l) {
    // Selected cells are taken whole: a letter counts when its text lies anywhere within one of
    // them.
    if (selection.kind(v) == selection_kind::cells) {
        const auto& cells = selection.selected_elements();
        return std::any_of(cells.begin(), cells.end(),
                           [&](const auto& cell) { return l.text->is_descendant_of(*cell); });
    }
    const bookmark_range range = selection.ordered_range();
    const auto is_behind = [](const bookmark& a, const bookmark& b) {
        return bookmark::compare(a.normalized(), b.normalized()) >= 0;
    };
    // A letter reaches from its index to the next, and both ends must lie in the range. From 2 to
    // 5, letters 2, 3 and 4 are selected; letter 5 would need an end of 6.
    return selection.is_range() && is_behind({l.text.get(), l.at}, range.start) &&
           is_behind(range.end, {l.text.get(), l.at + 1});
}

tool::handle<gool::bitmap> paint(view& v, gool::size size) {
    const tool::handle<gool::bitmap> all = new gool::bitmap(size, false);
    v.render(*v.application().create_graphics_for_image(*all, gool::color(255, 255, 255)), {});
    return all;
}

// Also below a letter that fills its box, some of it shows.
std::string find_unlike_letter(view& v, element& field, const gool::bitmap& shown) {
    selection_model* selection = selection_of(field);
    if (!selection) return "nothing can be selected";
    const gool::rect seen =
        get_seen_box(v, field).deflated(gool::insets{3, 3, 3, 3}).intersect(gool::rect::at({}, shown.get_size()));
    for (const letter& l : letters_in(field)) {
        element* block = find_text_around(v, {l.text.get(), l.at});
        caret_info place;
        if (l.character <= ' ' || !block || !get_text_caret(v, *block, {l.text.get(), l.at}, place)) continue;
        // The glyph box is relative to the content of its block, so the place of the block is
        // added and its scrolling taken off.
        const gool::rect box = place.glyph_box.translated(block->position_in_view(v) - block->layout().content_offset);
        if (!seen.contains(box.origin()) || !seen.contains({box.right - 1, box.bottom - 1}) || box.width() < 4)
            continue;
        int blue = 0, other = 0;
        for (int y = box.top; y < box.bottom; ++y) {
            for (int x = box.left + 1; x < box.right - 1; ++x) {
                const uint32_t p = shown.row(y)[x];
                const int red = int(p >> 16 & 255), b = int(p & 255);
                (b - red > 100 ? blue : other) += 1;
            }
        }
        // About a fifth is enough. Of 160 pixels, 33 blue ones exceed 127 / 4 = 31, but 32 don't
        // exceed 128 / 4 = 32.
        const bool is_blue = blue > other / 4;
        if (is_blue == is_selected(v, *selection, l)) continue;
        return "'" + std::string(tool::utf8::from_wchars(std::u16string_view(&l.character, 1)).c_str()) + "' at " +
               std::to_string(l.at) + (is_blue ? " is blue, but not selected" : " is selected, but not blue") +
               ", box " + std::to_string(box.left) + "," + std::to_string(box.top);
    }
    return {};
}

}  // namespace fuzz
