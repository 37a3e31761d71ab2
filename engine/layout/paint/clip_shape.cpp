/*
 * Turns the clipping styles of an element into a path. The first get_clip_shape tries a shape,
 * then a named box alone, then the older rectangle; the second serves drawings and knows only
 * shapes. Both leave shapes to read_shape, which tells apart functions, references to drawn clip
 * paths and path data, and uses shape_reader for the functions. Null means that nothing is cut,
 * whereas an empty path is still returned as a clip, so the two must not be mixed up.
 */
#include "layout/paint/clip_shape.h"

#include "dom/element.h"
#include "graphics/path_data.h"
#include "layout/paint/box_shape.h"
#include "layout/svg/svg_masks.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

namespace {

using tool::value;

// The arguments of inset(), circle(), ellipse() and polygon(), in the box that they measure.
class shape_reader {
public:
    shape_reader(view& v, element& e, const gool::rectf& box) : view_(v), element_(e), box_(box) {}

    // Gives null for a function name that it doesn't know. One reader serves one call, as
    // radii_down_ stays set once it has been read.
    tool::handle<gool::path> read(const tool::function_value& call) {
        tool::handle<gool::path> path = application::instance().create_path();
        // Behind a slash stand the radii that lead down.
        const value& first = call.param(0);
        // In "10px round 5px / 8px" the first element holds "10px round 5px" and the second "8px".
        const bool has_slash = first.is(value::kind::array) && first.units() == value::slash_list;
        const tool::slice<value> items = call.params.is_empty() ? tool::slice<value>()
                                         : has_slash            ? first.get_element(0).style_items()
                                                                : first.style_items();
        if (has_slash) radii_down_ = first.get_element(1).style_items();
        if (call.name == u"inset") {
            read_inset(items, *path);
        } else if (call.name == u"circle" || call.name == u"ellipse") {
            read_ellipse(items, call.name == u"circle", *path);
        } else if (call.name == u"polygon") {
            tool::array<gool::pointf> corners;
            // A corner is a parameter with two parts. The leading word of "evenodd, 0 0, 10px 0, 0
            // 10px" has one part and is passed over, which leaves three corners.
            for (const auto& param : call.params) {
                const tool::slice<value> corner = param.value.style_items();
                if (corner.size() == 2) corners.push({x(corner[0]), y(corner[1])});
            }
            path->add_polygon(corners, call.param(0).get_chars() == u"evenodd");
        } else {
            return nullptr;
        }
        return path;
    }

private:
    // Gives a distance, to which x() and y() add the corner of the box. 25% of 50.5 is 12.625
    // here, while other units get the base rounded to whole pixels.
    float length(const value& v, bool horizontal, float base) const {
        const size_v l(v);
        // Percentages are taken here: the box may end between two pixels.
        if (l.is_percent()) return float(l.number() / 100) * base;
        const pixels p(view_, element_, l, int(std::lround(base)), int(std::lround(base)));
        return horizontal ? p.x() : p.y();
    }
    float x(const value& v) const { return box_.left + length(v, true, box_.width()); }
    float y(const value& v) const { return box_.top + length(v, false, box_.height()); }

    // "10px 20px round 5px": from one to four distances, clockwise from the top.
    void read_inset(tool::slice<value> items, gool::path& out) const {
        // Counts the distances before the first word; in "10px 20px round 5px" there are two, and
        // add_rounded gets the rest.
        size_t n = 0;
        while (n < items.size() && !items[n].is_string()) ++n;
        if (!n) return;
        // Missing distances are filled in as for margins: "10px 20px" gives 10 for top and bottom,
        // and 20 for right and left.
        const value &top = items[0], &right = n > 1 ? items[1] : top, &bottom = n > 2 ? items[2] : top,
                    &left = n > 3 ? items[3] : right;
        // Right and bottom are measured inwards: in a box from 0 to 200, a right distance of 20
        // ends the shape at 180.
        const gool::rectf inner{x(left), y(top), box_.right - length(right, true, box_.width()),
                                box_.bottom - length(bottom, false, box_.height())};
        add_rounded(inner, items.skip(n), out);
    }

    // What follows is "round" with up to four radii, or nothing.
    void add_rounded(const gool::rectf& inner, tool::slice<value> items, gool::path& out) const {
        // Where the distances meet or cross, the path stays empty, and so nothing of the element
        // is left.
        if (inner.left >= inner.right || inner.top >= inner.bottom) return;
        gool::corner_radii radii;
        // The word "round" alone gives no radii; at least one must follow it.
        if (items.size() > 1) {
            const tool::slice<value> given = items.skip(1);
            const tool::slice<value> down = radii_down_.is_empty() ? given : radii_down_;
            auto of_corner = [](tool::slice<value> all, size_t corner) -> const value& {
                // With two radii the corners take numbers 0, 1, 0 and 1; with three, the last
                // corner takes number 1; with one, all share it.
                return all[corner < all.size() ? corner : corner == 3 && all.size() > 1 ? 1 : 0];
            };
            // A percentage is taken of the whole box, the width across and the height down: 10% in
            // a box of 200 by 100 is 20 by 10. The fitting afterwards goes by the inner rectangle.
            auto radius = [&](size_t corner) {
                return gool::pointf{length(of_corner(given, corner), true, box_.width()),
                                    length(of_corner(down, corner), false, box_.height())};
            };
            radii =
                gool::corner_radii{radius(0), radius(1), radius(2), radius(3)}.fitted(inner.width(), inner.height());
        }
        out.add_rounded_rect(inner, radii);
    }

    // "50px at 20% 30%": a circle has one radius, an ellipse two; the words name the nearest and the farthest side.
    void read_ellipse(tool::slice<value> items, bool is_circle, gool::path& out) const {
        // Counts the radii in front of "at", or all items where no center is given.
        size_t n = 0;
        while (n < items.size() && !(items[n].is_string() && items[n].get_chars() == u"at")) ++n;
        gool::pointf center{box_.left + box_.width() / 2, box_.top + box_.height() / 2};
        if (n + 1 < items.size()) place_center(items.skip(n + 1), center);
        // Distances to left, right, top and bottom, without sign because the center may lie
        // outside the box.
        const float sides[] = {std::abs(center.x - box_.left), std::abs(box_.right - center.x),
                               std::abs(center.y - box_.top), std::abs(box_.bottom - center.y)};
        // Percentages of a circle's radius refer to this length. A box of 300 by 400 has a
        // diagonal of 500, which gives about 353.6, so 10% is about 35.4.
        const float diagonal = std::hypot(box_.width(), box_.height()) / std::sqrt(2.0f);
        // A missing radius, or a word other than "farthest-side", means the nearest side. In the
        // middle of a box of 200 by 100, a circle then gets 50, and 100 with "farthest-side".
        auto radius = [&](size_t i, bool horizontal) {
            const float near_x = std::min(sides[0], sides[1]), near_y = std::min(sides[2], sides[3]);
            const float far_x = std::max(sides[0], sides[1]), far_y = std::max(sides[2], sides[3]);
            const bool is_far = i < n && items[i].is_string() && items[i].get_chars() == u"farthest-side";
            if (i < n && !items[i].is_string())
                return length(items[i], horizontal, is_circle ? diagonal : horizontal ? box_.width() : box_.height());
            if (is_circle) return is_far ? std::max(far_x, far_y) : std::min(near_x, near_y);
            return horizontal ? (is_far ? far_x : near_x) : (is_far ? far_y : near_y);
        };
        const float rx = radius(0, true), ry = is_circle ? rx : radius(1, false);
        // Corner radii of half the sides leave no straight edge, so the rounded rectangle is an
        // ellipse.
        out.add_rounded_rect({center.x - rx, center.y - ry, center.x + rx, center.y + ry},
                             {{rx, ry}, {rx, ry}, {rx, ry}, {rx, ry}});
    }

    // Takes four items as two sides with distances, one as a place on a single axis while the
    // other stays in the middle, and otherwise the first two as a pair.
    void place_center(tool::slice<value> items, gool::pointf& center) const {
        auto is_vertical = [](const value& v) {
            return v.is_string() && (v.get_chars() == u"top" || v.get_chars() == u"bottom");
        };
        if (items.size() == 4) {
            // Two sides, each with a distance.
            for (size_t i : {0, 2}) {
                // From the right or bottom, the distance is mirrored within the box: for 100 to
                // 300 and "right 10px", x() gives 110, and 400 less 110 is 290.
                const tool::wchars side = items[i].get_chars();
                if (is_vertical(items[i]))
                    center.y = side == u"top" ? y(items[i + 1]) : box_.top + box_.bottom - y(items[i + 1]);
                else
                    center.x = side == u"left" ? x(items[i + 1]) : box_.left + box_.right - x(items[i + 1]);
            }
            return;
        }
        if (items.size() == 1) {
            is_vertical(items[0]) ? center.y = y(items[0]) : center.x = x(items[0]);
            return;
        }
        // In "top left" the vertical word comes first, so the flag serves as an index: x reads
        // item 1 and y item 0.
        const bool is_swapped = is_vertical(items[0]);
        center = {x(items[is_swapped]), y(items[!is_swapped])};
    }

    view& view_;
    element& element_;
    const gool::rectf box_;
    // Empty without a slash; then the radii across serve for down, too.
    tool::slice<value> radii_down_;
};

// Of what is absolute: four distances from the upper left corner; "auto" is the edge of the border.
tool::handle<gool::path> clip_rectangle(view& v, element& e, const side_lengths& clip, const gool::rect& border) {
    // Sides count from the left, clockwise, so odd ones are vertical. Right and bottom also start
    // from the left and top edges: with the border from 50 to 250, a right side of 120 ends at
    // 170.
    auto place = [&](int side, int start, int otherwise) {
        const size_v& length = clip[size_t(side)];
        const pixels p(v, e, length);
        return length.is_undefined_or_auto() ? otherwise : start + (side % 2 ? p.get_px_y() : p.get_px_x());
    };
    const gool::rect shown{place(0, border.left, border.left), place(1, border.top, border.top),
                           place(2, border.left, border.right), place(3, border.top, border.bottom)};
    tool::handle<gool::path> path = application::instance().create_path();
    if (!shown.is_empty()) path->add_rect(shown.to_rectf());
    return path;
}

// A reference to a drawing that isn't found gives null, so the element shows uncut.
tool::handle<gool::path> read_shape(view& v, element& e, const value& clip, const gool::rectf& box) {
    if (const tool::function_value* call = clip.is_function_call() ? clip.get_function() : nullptr)
        return shape_reader(v, e, box).read(*call);
    if (clip.units() == value::url) {
        element* drawn = svg::find_definition(e, clip, "clippath");
        return drawn ? svg::make_clip(v, *drawn, box, e) : nullptr;
    }
    tool::handle<gool::path> path = application::instance().create_path();
    tool::wchars text = clip.get_chars();
    // path(evenodd, "…") says how it is filled, too.
    if (text.starts_with(u"evenodd") || text.starts_with(u"nonzero")) {
        path->set_fill_rule(text.starts_with(u"evenodd"));
        // Skips to the opening quote, or to the end if there is none; the next line then drops
        // both quotes.
        text = text.skip(std::min(text.view().find_first_of(u"\"'"), text.size()));
        if (text.size() > 2) text = text.sub(1, int(text.size()) - 2);
    }
    svg::parse_path_data(text, *path);
    // Path data starts at its own zero point, so it is moved to the corner of the box.
    path->offset(box.left, box.top);
    return path;
}

}  // namespace

tool::handle<gool::path> get_clip_shape(view& v, element& e, gool::point origin) {
    const style& s = e.used_style();
    if (!s.rare.is_set()) return nullptr;
    const rare_box_style& rare = *s.rare;
    const int code = rare.clip_path_box.or_default();
    // A box named along with a shape is the one that the shape is measured in.
    if (rare.clip_path.is_defined())
        return read_shape(v, e, rare.clip_path, clip_area(e, code).translated(origin).to_rectf());
    if (rare.clip_path_box.is_set()) {
        const gool::rect box = clip_area(e, code).translated(origin);
        const tool::handle<gool::path> shape = inner_shape(v, e, box, code);
        // Without a shape of its own, the box is cut as a plain rectangle.
        return shape ? shape : rounded_path(box.to_rectf(), {});
    }
    // One defined side is enough. The comparison counts on the position codes from absolute
    // upwards being those that "clip" applies to.
    const bool clips = std::any_of(rare.clip.begin(), rare.clip.end(), [](const size_v& l) { return l.is_defined(); });
    return clips && s.position.or_default() >= position::absolute
               ? clip_rectangle(v, e, rare.clip, border_box(e).translated(origin))
               : nullptr;
}

tool::handle<gool::path> get_clip_shape(view& v, element& e, const gool::rectf& bounds) {
    const style& s = e.used_style();
    return s.rare.is_set() && s.rare->clip_path.is_defined() ? read_shape(v, e, s.rare->clip_path, bounds) : nullptr;
}

}  // namespace html
