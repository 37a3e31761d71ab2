/*
 * Lays out an SVG document in an offscreen view and paints it into bitmaps that stand for the
 * picture wherever it is drawn. An image and its fragments share one page, and each chooses its
 * own section of it through frame(). Drawing goes from draw() or draw_tiled() to get_drawable(),
 * which picks a pixel size, then to get_bitmap(), which looks among the kept renditions, and on to
 * render() when none fits. Since the page is shared, render() sets its style, size and view box
 * anew each time.
 */
#include "layout/svg/svg_image.h"

#include "dom/markup.h"
#include "foundation/scope.h"
#include "graphics/bitmap.h"
#include "graphics/decoded_image.h"
#include "graphics/drawing_interface.h"
#include "graphics/images/image_readers.h"
#include "layout/svg/svg_lengths.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "style/field_operations.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html {

namespace {

// What a picture takes from the element that shows it.
#define LOOK_OF_PICTURES(FIELD) \
    FIELD(color)                \
    FIELD(svg)                  \
    FIELD(font_family)          \
    FIELD(font_size)            \
    FIELD(font_style)           \
    FIELD(font_weight)

// Nothing else: what a page says of its boxes, as their direction or their size, isn't about those in the picture.
tool::handle<const style> look_for_picture(const style& shown_by) {
    // Fields that aren't in the list keep the defaults of a new style. A field added to the list
    // is copied here and compared in looks_alike() too, so the two can't drift apart.
    tool::handle<style> look = new style;
#define TAKE(name) look->name = shown_by.name;
    LOOK_OF_PICTURES(TAKE)
#undef TAKE
    return look;
}

// The macro makes a chain of comparisons that each end in "&&", and the last "true" closes it.
// Styles that differ in other fields count as alike, so they can share a rendition.
bool looks_alike(const style& a, const style& b) {
#define IS_EQUAL(name) fields::equal(a.name, b.name)&&
    return &a == &b || (LOOK_OF_PICTURES(IS_EQUAL) true);
#undef IS_EQUAL
}

}  // namespace

// Runs when the last image or fragment that holds the page lets go of it.
svg_image::page::~page() { view->close(); }
svg_image::~svg_image() = default;

element& svg_image::root() const { return *page_->view->root(); }

tool::handle<svg_image> svg_image::load(tool::bytes data, const tool::string& url) {
    // Drawings may hold pictures that hold drawings.
    static thread_local int depth = 0;
    // Counts the loads that are under way inside each other on this thread. The fifth level gets
    // null, which also ends a drawing that includes itself.
    constexpr int deepest = 4;
    if (depth == deepest || !is_svg_markup(data, {url, "utf-8"})) return nullptr;
    tool::auto_state deeper(depth, depth + 1);
    tool::handle<page> p = new page;
    p->view = application::instance().create_offscreen_view();
    // Flags and resolution come before load_markup(), so that they hold while the markup is read.
    // Without a current view the picture doesn't count as a stranger's.
    p->view->is_picture = true;
    p->view->is_strangers_picture = view::current() && !is_trusted(view::current()->root());
    p->view->set_pixels_per_inch({96, 96});
    if (!p->view->load_markup(data, url)) return nullptr;
    return new svg_image(p, {});
}

svg_root_data svg_image::frame() const {
    // A copy: what is changed below describes this image or fragment only, and the page's own data
    // stays as it is for the others that share it.
    svg_root_data data = svg_root_of(*page_->view, root());
    if (!data.has_view_box && data.size.width > 0 && data.size.height > 0) {
        // It fills whatever size it is shown in.
        data.view_box = {0, 0, data.size.width, data.size.height};
        data.has_view_box = true;
        data.aspect_mode = gool::fit::none;
    }
    // An id that isn't found, or whose element has no usable view box, leaves the frame of the
    // whole drawing.
    const element* part = fragment_.is_empty() ? nullptr : page_->view->root()->find_by_id(fragment_);
    const gool::rectf box = part ? svg::read_view_box(part->get_attribute(attr::viewbox)) : gool::rectf();
    if (box.is_empty()) return data;
    // Another view of the whole is as large as that.
    static const int view_tag = tag::id_of_name("view"), aspect_ratio = attr::id_of_name("preserveaspectratio");
    if (part->tag == view_tag) {
        data.view_box = box;
        data.has_view_box = true;
        // A view without an aspect mode of its own takes that of the root.
        data.aspect_mode = svg::read_aspect_mode(part->has_attribute(aspect_ratio) ? *part : root());
        return data;
    }
    // Other elements with a view box are as large as they would be within the whole. If the
    // drawing is 200 wide and shows 100 units, a part with a box 25 units wide gets 25 / 100 * 200
    // = 50.
    const gool::sizef whole = data.natural_size(), shown = data.has_view_box ? data.view_box.size() : whole;
    data.size = {box.width() / shown.width * whole.width, box.height() / shown.height * whole.height};
    data.view_box = box;
    data.has_view_box = true;
    data.aspect_mode = svg::read_aspect_mode(*part);
    return data;
}

// Rounded down: a natural width of 99.7 gives 99. draw() measures its source rectangles in these
// whole units.
gool::size svg_image::get_size() const {
    const gool::sizef size = frame().natural_size();
    return {svg::to_whole(size.width), svg::to_whole(size.height)};
}

gool::sizef svg_image::get_own_size() const { return frame().size; }

// 0 means that there is no fixed ratio. A view box gives one even without a size, unless the
// drawing may be stretched; without a view box both sides must be known.
float svg_image::get_own_ratio() const {
    const svg_root_data data = frame();
    // What may be stretched has the shape of its own size only.
    if (data.aspect_mode == gool::fit::none && (data.size.width <= 0 || data.size.height <= 0)) return 0;
    const gool::sizef shape = data.has_view_box ? data.natural_size() : data.size;
    return shape.width > 0 && shape.height > 0 ? shape.width / shape.height : 0;
}

// Shares the page, but starts with no renditions. The id isn't looked up before frame() needs it.
tool::handle<gool::image> svg_image::get_fragment(tool::wchars id) { return new svg_image(page_, id); }

int64_t svg_image::memory_size() const {
    constexpr int64_t page_of_its_own = 50'000;
    // The page counts as a flat amount, and each fragment adds it again although the page is
    // shared. The renditions are counted by their bitmaps.
    int64_t size = gool::image::memory_size() + page_of_its_own;
    for (int i = 0; i < renditions_.size(); ++i) size += renditions_.recent(i).picture->memory_size();
    return size;
}

tool::handle<gool::bitmap> svg_image::render(gool::size size, const tool::handle<const style>& context) {
    if (!gool::is_possible_size(size.width, size.height)) return nullptr;
    // The page is laid out again for each rendition: they are few, and kept.
    tool::handle<view> v = page_->view;
    // The view may still have the style of another rendition, or of a fragment's, so it is
    // replaced even when there is no context.
    v->set_root_style(context ? look_for_picture(*context) : nullptr);
    root().reset_subtree_style();
    v->on_size(size);
    // All of them now: a style that changes while the picture is painted would take its layout away.
    root().resolve_subtree_styles(*v);
    v->flush_updates();

    tool::handle<gool::bitmap> picture = new gool::bitmap(size, true);
    tool::handle<gool::graphics> g = application::instance().create_graphics_for_image(*picture, gool::color());
    if (!g) return nullptr;
    // A reference this time, unlike in frame(): the view reads this data while it paints, so the
    // chosen frame has to be written into it.
    svg_root_data& whole = svg_root_of(*v, root());
    svg_root_data part = frame();
    // With a width of 50, no height, and a rendition of 200 by 80, the view box becomes 50 by 80
    // and is stretched to fill the bitmap.
    if (!part.has_view_box && (part.size.width > 0 || part.size.height > 0)) {
        // One side is given, and the other is as long as it is shown.
        part.view_box = {0, 0, part.size.width > 0 ? part.size.width : float(size.width),
                         part.size.height > 0 ? part.size.height : float(size.height)};
        part.has_view_box = true;
        part.aspect_mode = gool::fit::none;
        ++whole.changes;  // shares of it are other lengths now
    }
    // These three hold during the painting below and put the old values back on return, so the
    // next frame() starts from the drawing's own.
    tool::auto_state box(whole.view_box, part.view_box);
    tool::auto_state mode(whole.aspect_mode, part.aspect_mode);
    tool::auto_state has_box(whole.has_view_box, part.has_view_box);
    v->render(*g, {});
    // Drawing may still be waiting in the graphics; it has to reach the bitmap before that is
    // handed out and kept.
    g->flush();
    return picture;
}

tool::handle<gool::bitmap> svg_image::get_bitmap(gool::graphics* g, gool::size size) {
    constexpr int64_t most_pixels = 8192 * 8192;
    // The product is taken in 64 bits, as two large sides would overflow an int.
    if (size.width <= 0 || size.height <= 0 || int64_t(size.width) * size.height > most_pixels) return nullptr;
    const element* shown_by = g ? g->current_element : nullptr;
    const tool::handle<const style> context = shown_by ? shown_by->used_style_handle() : nullptr;
    for (int i = 0; i < renditions_.size(); ++i) {
        const rendition& known = renditions_.recent(i);
        // The same handle is the quick case. Otherwise both need a style and the styles must look
        // alike; a rendition made without an element never serves one that has a style.
        const bool is_alike =
            known.shown_with == context || (known.shown_with && context && looks_alike(*known.shown_with, *context));
        if (known.picture->get_size() == size && is_alike) return known.picture;
    }
    tool::handle<gool::bitmap> picture = render(size, context);
    // A failed rendition isn't kept, so the next call tries again.
    if (picture) renditions_.push({picture, context});
    return picture;
}

// As many pixels as the device has for it, where it has twice as many or more.
tool::handle<gool::image> svg_image::get_drawable(gool::graphics* g, gool::size size) {
    const gool::affine_t m = g ? g->transform() : gool::affine_t();
    // The lengths of the transformed unit vectors, so that a rotation alone doesn't change the
    // scale.
    const double across = std::hypot(m.a, m.b), down = std::hypot(m.c, m.d);
    constexpr double longest_side = 8192;
    // The 1 prevents a division by zero, since sizes are checked only further down.
    const double largest = longest_side / std::max({1, size.width, size.height});
    auto enlarged = [&](int extent, double scale) {
        // Only whole factors count: 100 pixels at a scale of 2.5 become 200, and at 1.5 stay 100.
        // The small addition lets 1.99995 pass for 2. No side gets beyond 8192: 4096 at a scale of
        // 3 is enlarged twice only, and 16384 is halved. That also keeps the product within the
        // limit of get_bitmap().
        return std::max(1, int(extent * std::min(std::max(1.0, std::floor(scale + 1e-4)), largest)));
    };
    if (size.width <= 0 || size.height <= 0) return nullptr;
    return get_bitmap(g, {enlarged(size.width, across), enlarged(size.height, down)});
}

void svg_image::draw(gool::graphics& g, const gool::rectf& to, const gool::rect& from, int opacity) {
    const gool::rect whole = gool::rect::at({}, get_size());
    // True only if the source lies wholly inside the picture. An empty one, or one that reaches
    // outside, shows the whole picture in the target.
    const bool is_part = !from.is_empty() && from != whole && whole.unite(from) == whole;
    gool::rectf all = to;
    gool::state_guard state(g);
    if (is_part) {
        const float across = to.width() / float(from.width()), down = to.height() / float(from.height());
        // The whole picture is placed so that the wanted part covers the target, and the rest is
        // clipped. For a picture of 100 by 100, the part at (25, 0) of 50 by 50, shown at (0, 0)
        // in 200 by 200, has a scale of 4: the whole lands at (-100, 0) with 400 by 400.
        all = gool::rectf::at({to.left - float(from.left) * across, to.top - float(from.top) * down},
                              {float(whole.width()) * across, float(whole.height()) * down});
        g.clip_rect(to);
    }
    const gool::size size{int(std::lround(std::abs(all.width()))), int(std::lround(std::abs(all.height())))};
    if (tool::handle<gool::image> picture = get_drawable(&g, size)) g.draw_image(*picture, all, opacity);
}

// The tile is drawn as large as it shows.
void svg_image::draw_tiled(gool::graphics& g, const gool::rect& area, const gool::rect& tile, gool::point offset,
                           gool::size tile_size) {
    // Only the size of the source tile is used, and only where no tile size is given; what is
    // repeated is always the whole picture.
    const gool::size shown = tile_size.width > 0 && tile_size.height > 0 ? tile_size : tile.size();
    if (tool::handle<gool::image> picture = get_drawable(&g, shown))
        picture->draw_tiled(g, area, gool::rect::at({}, picture->get_size()), offset, shown);
}

}  // namespace html

namespace gool {

tool::handle<image> read_svg(tool::bytes data, const tool::string& url) { return html::svg_image::load(data, url); }

}  // namespace gool
