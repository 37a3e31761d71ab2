/*
 * Picks the source of an image map that suits the current view and shows single cells of it as
 * images of their own. A fragment holds no pixels at first: cell_rect() works out where its cell
 * lies, changed_source() gives the mirrored, transposed or filtered source, and draw() and
 * get_bitmap() bring the two together. Both must follow the same variant, or the rectangle would
 * point at another cell. The source is looked up anew at each call, since the resolution can
 * change between views.
 */
#include "style/effects/image_map.h"

#include "graphics/bitmap.h"
#include "graphics/image_filter.h"
#include "platform/system_services.h"
#include "style/view_facts.h"

namespace html {

// ---- The map shows the whole of its source

gool::image* image_map::current_source() const {
    if (sources.is_empty()) return nullptr;
    const gool::resolution_provider* shown = resolution_of_thread();
    int ppi = (shown ? shown->pixels_per_inch() : platform::system().screen_resolution()).width;
    // Relies on the sources being in ascending order. With 96 and 192, a view of 144 pixels per
    // inch gets 192, and so does one of 300, as nothing finer is there. The result is null while
    // the chosen record has no image.
    auto fine_enough =
        std::find_if(sources.begin(), sources.end(), [ppi](const source& s) { return s.resolution >= ppi; });
    return (fine_enough == sources.end() ? sources.back() : *fine_enough).image.image();
}

gool::size image_map::get_size() const {
    gool::image* source = current_source();
    return source ? source->get_size() : gool::size();
}

bool image_map::is_valid() const {
    gool::image* source = current_source();
    return source && columns > 0 && rows > 0 && source->is_valid();
}

tool::handle<gool::bitmap> image_map::get_bitmap(gool::graphics* g, gool::size size) {
    gool::image* source = current_source();
    return source ? source->get_bitmap(g, size) : nullptr;
}

void image_map::draw(gool::graphics& g, const gool::rectf& to, const gool::rect& from, int opacity) {
    if (gool::image* source = current_source()) source->draw(g, to, from, opacity);
}

// ---- One cell

image_map_fragment::image_map_fragment(tool::handle<image_map> map, tool::ustring name,
                                       tool::handle<gool::image_filter> filter, variant v)
    : map_(std::move(map)), name_(std::move(name)), filter_(std::move(filter)), variant_(v) {}

image_map_fragment::image_map_fragment(tool::handle<image_map> map, int column, int row)
    : map_(std::move(map)), column_(column), row_(row) {}

gool::rect image_map_fragment::cell_rect() const {
    // A valid map has at least one column and one row, which the divisions below depend on.
    if (!map_ || !map_->is_valid()) return {};
    const gool::rect* named = map_->cells.find(name_);
    gool::rect cells = named ? *named : gool::rect();
    // A column, counted from 1, overrides the name. Column 3 in row 2 becomes {2, 1, 3, 2}, and a
    // place outside the grid becomes empty.
    if (column_) {
        bool is_inside = column_ >= 1 && column_ <= map_->columns && row_ >= 1 && row_ <= map_->rows;
        cells = is_inside ? gool::rect{column_ - 1, row_ - 1, column_, row_} : gool::rect();
    }
    // Whole pixels: 100 pixels in 3 columns make cells 33 wide, and the last pixel is left over.
    gool::size whole = map_->get_size(), cell = {whole.width / map_->columns, whole.height / map_->rows};
    // Left and right change places: in 4 columns, the cell from 0 to 1 lies from 3 to 4 once
    // mirrored.
    if (variant_ == variant::mirrored)
        cells = {map_->columns - cells.right, cells.top, map_->columns - cells.left, cells.bottom};
    if (variant_ == variant::transposed) {
        cells = {cells.top, cells.left, cells.bottom, cells.right};
        // The transposed source has its sides swapped, so a cell's width and height must follow.
        std::swap(cell.width, cell.height);
    }
    gool::rect area = {cells.left * cell.width, cells.top * cell.height, cells.right * cell.width,
                       cells.bottom * cell.height};
    return area.is_empty() ? gool::rect() : area;
}

bool image_map_fragment::is_valid() const { return !cell_rect().is_empty(); }

// The source as this fragment shows it.
tool::handle<gool::image> image_map_fragment::changed_source() const {
    tool::handle<gool::image> source = map_ ? map_->current_source() : nullptr;
    // The variant comes before the filter, and a null from either step is passed on.
    if (source && variant_ == variant::mirrored) source = source->mirrored();
    if (source && variant_ == variant::transposed) source = source->transposed();
    return source && filter_ ? source->filtered(filter_) : source;
}

void image_map_fragment::draw(gool::graphics& g, const gool::rectf& to, const gool::rect& from, int opacity) {
    gool::rect cell = cell_rect();
    tool::handle<gool::image> source = changed_source();
    // The caller counts from the cell's corner. For a cell {32, 0, 64, 32}, a wish for {0, 0, 50,
    // 20} moves to {32, 0, 82, 20} and is cut to {32, 0, 64, 20}, so that the neighbour stays out.
    if (source && !cell.is_empty()) source->draw(g, to, from.translated(cell.origin()).intersect(cell), opacity);
}

// Only the cell: whoever repeats or stretches a bitmap knows nothing of its neighbours.
tool::handle<gool::bitmap> image_map_fragment::get_bitmap(gool::graphics* g, gool::size) {
    gool::rect cell = cell_rect();
    tool::handle<gool::image> source = changed_source();
    // The source is asked for at its own size, whatever size the caller wants, because cell_rect()
    // counts in its pixels.
    tool::handle<gool::bitmap> whole = source && !cell.is_empty() ? source->get_bitmap(g, source->get_size()) : nullptr;
    if (!whole) return nullptr;
    // The cut serves as long as the same bitmap has the same generation. Holding cut_from_ keeps
    // another bitmap from appearing at its address.
    if (cut_ && cut_from_ == whole && cut_generation_ == whole->generation()) return cut_;
    cut_ = new gool::bitmap(cell.size(), whole->has_alpha());
    cut_->copy_from({}, *whole, cell);
    cut_from_ = whole;
    cut_generation_ = whole->generation();
    return cut_;
}

tool::handle<gool::image> image_map_fragment::with(tool::handle<gool::image_filter> filter, variant v) const {
    tool::handle<image_map_fragment> other = new image_map_fragment(map_, name_, std::move(filter), v);
    // The constructor takes just the name, so a cell chosen by column and row has to be carried
    // over by hand.
    other->column_ = column_;
    other->row_ = row_;
    return other;
}

tool::handle<gool::image> image_map_fragment::filtered(tool::handle<gool::image_filter> filter) {
    // The new filter replaces the old one; they do not add up.
    return with(std::move(filter), variant_);
}
tool::handle<gool::image> image_map_fragment::mirrored() { return with(filter_, variant::mirrored); }
tool::handle<gool::image> image_map_fragment::transposed() { return with(filter_, variant::transposed); }

}  // namespace html
