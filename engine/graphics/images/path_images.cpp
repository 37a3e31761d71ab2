/*
 * Draws images that are path data, whose text is kept in url, with the fill and stroke of the
 * current style. path_image fits its outline to the target; boxed_path_image has a box of its own
 * and comes from a built-in list of icons or from text. Both get their shape from outline(), which
 * parses the text when needed and keeps the result.
 */
#include "foundation/dictionary.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/text_lines.h"
#include "graphics/element_ink.h"
#include "graphics/fit_transform.h"
#include "graphics/path_data.h"
#include "graphics/path_image.h"
#include "platform/application.h"

#include <cmath>

namespace gool {

const tool::handle<path>& path_image::outline(sizef box) const {
    // A path that doesn't depend on the box is parsed once; another is parsed again when the box
    // changes. The handle returned is the kept one, so a later call may replace it.
    if (outline_ && (!follows_box_ || built_for_ == box)) return outline_;
    outline_ = application::instance().create_path();
    built_for_ = box;
    follows_box_ = parse_path_for_box(tool::utf8::to_wide_string(url), rectf::at({}, box), *outline_);
    return outline_;
}

bool path_image::follows_box() const {
    // follows_box_ means nothing before the first parse; any box will do to find out.
    if (!outline_) outline({});
    return follows_box_;
}

gool::size path_image::get_size() const {
    if (follows_box()) return {10, 10};
    const rectf bounds = outline_->bounds();
    return {int(bounds.width()), int(bounds.height())};
}

tool::ustring path_image::source() const { return tool::utf8::to_wide_string(url); }

tool::handle<path> path_image::fitted_to(const rectf& box) const {
    const path& own = *outline(box.size());
    const rectf bounds = own.bounds();
    const bool stretches = !follows_box_ && !bounds.is_empty();
    const sizef scale = stretches ? sizef{box.width() / bounds.width(), box.height() / bounds.height()} : sizef{1, 1};
    tool::handle<path> placed = own.scaled(scale.width, scale.height);
    // The offset makes up for what scaling did to the corner. Bounds from 5 to 15 in a box from
    // 100 to 120 are scaled by 2, so they start at 10 and move by 90.
    placed->offset(box.left - (stretches ? bounds.left * scale.width : 0),
                   box.top - (stretches ? bounds.top * scale.height : 0));
    return placed;
}

void path_image::draw(graphics& g, const rectf& to, const rect&, int opacity) {
    if (!g.current_style || to.is_empty()) return;
    const tool::handle<path> shape = outline(to.size());
    state_guard state(g);
    g.translate(to.left, to.top);
    if (follows_box_) {
        html::apply_fill_and_stroke(g, rectf::at({}, to.size()), 1, opacity);
    } else {
        // The stroke lies inside the target too, and keeps about the width that the style names.
        const rectf bounds = shape->bounds();
        // Turns lengths of the target into those of the path: 0.1 for bounds of 10 by 10 in 100 by
        // 100. If the stroke comes back as 0.2, the extent is 10.2 and the outline starts 0.1
        // inside it, which leaves room for half the stroke.
        const float scale = std::hypot(bounds.width(), bounds.height()) / std::hypot(to.width(), to.height());
        const float stroke = html::apply_fill_and_stroke(g, bounds, scale, opacity);
        const sizef extent{bounds.width() + stroke, bounds.height() + stroke};
        if (extent.width <= 0 || extent.height <= 0) return;
        g.scale(to.width() / extent.width, to.height() / extent.height);
        g.translate(stroke / 2 - bounds.left, stroke / 2 - bounds.top);
    }
    g.draw_path(*shape, paint_mode::both);
}

// Each tile is drawn anew: there are no pixels to repeat.
void path_image::draw_tiled(graphics& g, const rect& area, const rect& tile, point offset, gool::size tile_size) {
    // The qualified name calls the version in graphics itself, even if the type of g overrides it.
    if (!tile.is_empty()) g.graphics::tile_image(*this, area, tile, offset, tile_size);
}

// ---- Icons

namespace {

// "0 0 24 24", a position and a size.
bool read_view_box(tool::wchars text, rect& out) {
    int n[4];
    for (int& number : n) {
        if (!tool::parse_int(text, number)) return false;
    }
    out = rect::at({n[0], n[1]}, {n[2], n[3]});
    return true;
}

struct icon {
    rect view_box;
    tool::string path_data;
};

// A line for each: name;box;path
tool::dictionary<tool::ustring, icon> read_icons() {
    tool::dictionary<tool::ustring, icon> icons;
    const tool::ustring text =
        tool::utf8::to_wide_string(application::instance().get_builtin_resource(u"microns-icons.txt"));
    tool::wchars rest = text, line;
    while (tool::next_line(rest, line)) {
        const tool::wchars name = line.chop(';');
        icon i;
        // What is left of the line after two cuts is the path. Lines with an unreadable box are
        // left out.
        if (read_view_box(line.chop(';'), i.view_box)) i.path_data = tool::utf8::from_wchars(line), icons.set(name, i);
    }
    return icons;
}

}  // namespace

tool::handle<boxed_path_image> boxed_path_image::named_icon(tool::wchars name) {
    // Read at the first call and kept from then on.
    static const tool::dictionary<tool::ustring, icon> icons = read_icons();
    const icon* found = icons.find(name);
    return found ? new boxed_path_image(found->path_data, found->view_box) : nullptr;
}

tool::handle<boxed_path_image> boxed_path_image::from_text(tool::wchars text) {
    // Without a semicolon it is the name of an icon, otherwise a box and a path, as in "0 0 24
    // 24;M0 0h24".
    if (!text.contains(';')) return named_icon(text);
    rect box;
    if (!read_view_box(text.chop(';'), box)) return nullptr;
    return new boxed_path_image(tool::utf8::from_wchars(text), box);
}

tool::ustring boxed_path_image::source() const {
    // The form that from_text() reads. Icons found by name are written this way too, without their
    // name.
    return tool::wformat("%d %d %d %d;%s", view_box_.left, view_box_.top, view_box_.width(), view_box_.height(), url);
}

void boxed_path_image::draw(graphics& g, const rectf& to, const rect&, int opacity) {
    if (!g.current_style || to.is_empty() || view_box_.is_empty()) return;
    const rectf box = view_box_.to_rectf();
    state_guard state(g);
    // The box is the unit here: 24 wide in a target of 48 gives 0.5.
    html::apply_fill_and_stroke(g, box, box.width() / to.width(), opacity);
    g.multiply_transform(geom::fit_transform(fit::centered, box, to));
    // The size is the same each time, so the path is parsed only once.
    g.draw_path(*outline(box.size()), paint_mode::both);
}

}  // namespace gool
