/*
 * Shows the sheets of a paged document as bitmaps, one box for each cell of a grid. An update
 * works out the size of cells and boxes, adds or removes boxes, places them by their runtime
 * styles and has each visible one draw its page into a picture; painting only copies that picture.
 * A picture stays while page and size are the same, so whoever changes the sheets has to call
 * forget_pictures before the next update.
 */
#include "controls/printing/page_grid.h"

#include "foundation/patience.h"
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "layout/used_sizes.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "style/declared_properties.h"

namespace html::behavior {

// ---- One sheet

bool page_box_ctl::attached(view&, element& e) { return e.parent() && e.parent()->find_behavior("pager"); }

void page_box_ctl::show(view& v, element& e, page_template& sheets, int page, gool::size size) {
    if (picture_ && page == page_ && picture_->get_size() == size) return;
    page_ = page;
    constexpr int64_t most_pixels = 1 << 26;  // nobody sees more of a sheet at once
    // 1 << 26 is 67,108,864: a box of 8192 by 8192 still gets a picture, one of 8193 by 8192 none.
    // The product is taken in 64 bits, as it may overflow an int.
    if (int64_t(size.width) * size.height > most_pixels) {
        picture_ = nullptr;
        return;
    }
    const tool::handle<gool::bitmap> picture = new gool::bitmap(size, true);
    const gool::size paper = sheets.size();
    if (auto g = v.application().create_graphics_for_image(*picture, gool::color(0, 0, 0, 0))) {
        // The sheet draws in the pixels of the paper, so after scaling the clip box is given in
        // those as well. A paper 800 wide in a box of 400 is scaled by 0.5.
        g->scale(float(size.width) / float(paper.width), float(size.height) / float(paper.height));
        g->clip_box = gool::rect::at({}, paper);
        sheets.draw(*g, page);
    }
    picture_ = picture;
    v.refresh_element(e);
}

bool page_box_ctl::draw_content(view&, element&, gool::graphics& g, gool::point at) {
    if (!picture_) return false;
    picture_->draw_at(g, gool::rect::at(at, picture_->get_size()), gool::rect::at({}, picture_->get_size()));
    return true;
}

// ---- All of them

namespace {

void place(view& v, element& box, const gool::rect& area, bool is_shown) {
    auto in_dips = [&](int pixels) {
        return size_v::of(v.pixels_to_dips(float(pixels), float(pixels)).x, length_unit::px).to_value();
    };
    const std::pair<css_property_id, int> sides[] = {{css_property_id::left, area.left},
                                                     {css_property_id::top, area.top},
                                                     {css_property_id::width, area.width()},
                                                     {css_property_id::height, area.height()}};
    // With |= each declaration is added, even when an earlier one has already made the result
    // true.
    box.edit_runtime_style(&v, [&](style_prop_map& own) {
        bool any =
            own.add_declaration(int(css_property_id::visibility), tool::value(is_shown ? u"visible" : u"hidden"));
        // Whatever element the pager is: in its flow, they would change the size that they are made for.
        any |= own.add_declaration(int(css_property_id::position), tool::value(u"absolute"));
        for (const auto& [side, pixels] : sides) any |= own.add_declaration(int(side), in_dips(pixels));
        return any;
    });
}

page_box_ctl* box_of(element& e) { return static_cast<page_box_ctl*>(e.find_behavior("page-box")); }

}  // namespace

void page_grid::update(view& v, element& pager, page_template& sheets, int first_page) {
    const gool::size paper = sheets.size(), room = pager.get_content_box(v).size();
    const style& s = pager.used_style(v);
    const int gap_x = layout::to_pixels(v, pager, s.border_spacing_x, layout::axis::horizontal, 0);
    const int gap_y = layout::to_pixels(v, pager, s.border_spacing_y, layout::axis::vertical, 0);
    // What the gaps leave is shared out and the remainder dropped: 620 pixels for 3 columns with
    // gaps of 10 give (620 - 20) / 3 = 200 each.
    auto share = [](int room, int64_t count, int gap) { return int((room - (count - 1) * gap) / count); };
    const gool::size cell{share(room.width, columns, gap_x), share(room.height, rows, gap_y)};
    const double aspect = double(paper.width) / std::max(paper.height, 1);
    // Fits the width first, then the height if that is too tall. In a cell of 200 by 200, a paper
    // of 600 by 800 has the aspect 0.75; 200 by 266 is too tall, so the box becomes 150 by 200.
    gool::size box{cell.width, int(cell.width / aspect)};
    if (box.height > cell.height) box = {int(cell.height * aspect), cell.height};
    // Without room for a box there are two cases: if the pager itself has no width or height, its
    // boxes stay but are hidden; if only the gaps use up the room, they are removed.
    const bool has_room = box.width >= 1 && box.height >= 1;
    // A pager without any height may get some when they go, and would have them back.
    const int count = has_room ? rows * columns : room.width < 1 || room.height < 1 ? boxes_.size() : 0;

    while (boxes_.size() > count) boxes_.pop()->remove(true, &v);
    // When time runs out, the boxes made so far remain, and a later update adds the rest.
    while (boxes_.size() < count && !tool::patience::is_over_by_now()) {
        boxes_.push(new element(tag::pagebox));
        pager.append_child(boxes_.back(), &v);
    }
    const gool::insets padding = pager.layout().padding;
    for (int i = 0; i < boxes_.size() && !tool::patience::is_over_by_now(); ++i) {
        // Row and column count from 0: with 3 columns, box 4 stands in column 1 of row 1. Half of
        // the spare room goes before the box.
        const gool::point at{padding.left + i % columns * (cell.width + gap_x) + (cell.width - box.width) / 2,
                             padding.top + i / columns * (cell.height + gap_y) + (cell.height - box.height) / 2};
        const int page = first_page + i;
        const bool is_there = has_room && page <= sheets.page_count();
        const tool::handle<element> sheet = boxes_[i];
        place(v, *sheet, gool::rect::at(at, box), is_there);
        sheet->used_style(v);  // brings its behavior
        page_box_ctl* shown = box_of(*sheet);
        if (shown && is_there) shown->show(v, *sheet, sheets, page, box);
    }
}

void page_grid::forget_pictures() {
    for (const tool::handle<element>& e : boxes_) {
        // The boxes stay; without a picture, show draws the same page again.
        if (page_box_ctl* box = box_of(*e)) box->forget();
    }
}

}  // namespace html::behavior
