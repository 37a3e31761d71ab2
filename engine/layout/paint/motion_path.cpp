/*
 * Works out the transform that puts an element on its motion path. find_place() turns a ray, a
 * written path, a shape or a box into a point and a direction, get_anchor() gives the point of the
 * element that goes there, and get_turn() the angle. follow() joins the three into one matrix.
 * Boxes come from the layout, which has to be done before. has_motion_path() must be true, as the
 * rare style is read without a check.
 */
#include "layout/paint/motion_path.h"

#include "layout/paint/box_shape.h"
#include "layout/paint/clip_shape.h"
#include "layout/positioned_elements.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

#include <cmath>
#include <numbers>

namespace html {

using tool::value;

namespace {

constexpr float quarter_turn = std::numbers::pi_v<float> / 2;

class path_follower {
public:
    path_follower(view& v, element& e, gool::point origin)
        : view_(v), element_(e), rare_(*e.used_style().rare), origin_(origin), own_(border_box(e).translated(origin)) {}

    gool::affine_t follow() {
        const gool::path::place reached = find_place();
        const gool::pointf anchor = get_anchor();
        // The order counts: the anchor goes to zero first, so that the turn is about it, and then
        // to the place on the path.
        return gool::affine_t::translation(-anchor.x, -anchor.y)
            .multiply(gool::affine_t::rotation(get_turn(reached.direction)))
            .multiply(gool::affine_t::translation(reached.at.x, reached.at.y));
    }

private:
    gool::pointf place_in(const gool::rectf& box, const side_lengths& place, gool::pointf otherwise) const {
        const auto& [left, top, right, bottom] = place;
        auto along = [&](const size_v& start, const size_v& end, bool horizontal, float usual) {
            // The start side wins when both are given, and an end side counts back from the far
            // end. In a box from 100 to 300, a left of 25% gives 150 and a right of 10% gives 280.
            const size_v& given = start.is_undefined_or_auto() ? end : start;
            if (given.is_undefined_or_auto()) return usual;
            const float low = horizontal ? box.left : box.top, high = horizontal ? box.right : box.bottom;
            const pixels p(view_, element_, given);
            const float distance = given.is_percent() ? float(given.number() / 100) * (high - low)
                                   : horizontal       ? p.x()
                                                      : p.y();
            // Compares addresses, so given has to stay a reference.
            return &given == &start ? low + distance : high - distance;
        };
        return {along(left, right, true, otherwise.x), along(top, bottom, false, otherwise.y)};
    }

    // The point of the element that follows the path.
    gool::pointf get_anchor() const {
        const style& s = element_.used_style();
        const gool::rectf box = own_.to_rectf();
        const gool::pointf middle{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
        const side_lengths turned_about{s.transform_origin_x, s.transform_origin_y, {}, {}};
        // Each axis falls back by itself, from the offset anchor to the transform origin and then
        // to the middle of the box.
        return place_in(box, rare_.offset_anchor, place_in(box, turned_about, middle));
    }

    float get_turn(float direction) const {
        // Angles, and numbers taken as degrees, add up to a fixed turn; any other item makes the
        // element follow the path's direction as well. So 45deg alone stays the same all along the
        // path, while auto with 45deg is added to the direction.
        bool follows = rare_.offset_rotate.is_undefined();
        float turn = 0;
        for (const value& item : rare_.offset_rotate.items()) {
            if (item.is(value::kind::angle))
                turn += float(item.get_angle());
            else if (item.is_number())
                turn += float(item.get_double()) * quarter_turn / 90;
            else
                follows = true, turn += item.is_string() && item.get_chars() == u"reverse" ? 2 * quarter_turn : 0;
        }
        return follows ? direction + turn : turn;
    }

    float get_distance(float whole) const {
        const size_v& l = rare_.offset_distance;
        if (!l.is_defined()) return 0;
        return l.is_percent() ? float(l.number() / 100) * whole : pixels(view_, element_, l).x();
    }

    // In the box around the element, unless the path says another one.
    gool::rectf get_reference_box(int code) const {
        element* around =
            element_.is_out_of_flow(view_) ? element_.positioned_container(view_) : element_.layout_parent();
        if (!around) return own_.to_rectf();
        // The difference is where the container's origin lies in the coordinates of origin_.
        return clip_area(*around, code)
            .translated(origin_ - layout::get_place_in(view_, element_, *around))
            .to_rectf();
    }

    gool::path::place find_place() {
        const value& given = rare_.offset_path;
        if (given.is_function_call(u"ray")) return follow_ray(given.get_function()->param(0).items());
        tool::handle<gool::path> path;
        bool is_closed = true;
        if (given.is_string() && given.units() == value::path) {
            path = make_basic_shape(view_, element_, given, own_.to_rectf());
            const tool::array<gool::path::segment> segments = path->segments();
            is_closed = !segments.is_empty() && segments.back().kind == gool::path::segment_kind::close;
        } else if (given.is_function_call()) {
            path = make_basic_shape(view_, element_, given, get_reference_box(clip::border_box));
            // Apart from polygons, a shape is replaced by a path around its bounds, so that its
            // starting point and sense are known.
            const tool::ustring& name = given.get_function()->name;
            if (path && name != u"polygon")
                path = begun_clockwise(path->bounds(), name == u"circle" || name == u"ellipse");
        } else {
            enum_v<css_keywords::clip> box;
            if (given.is_string()) box.parse_text(given.get_chars());
            path = begun_clockwise(get_reference_box(box.or_default()), false);
        }
        if (!path) return {own_.to_rectf().origin()};
        // Closed paths wrap around: with a length of 400, a distance of 500 becomes 100 and one of
        // -100 becomes 300. Testing the length first avoids a division by zero. An open path gets
        // the distance unchanged.
        const float length = path->length(), distance = get_distance(length);
        return path->place_after(is_closed && length > 0 ? distance - std::floor(distance / length) * length
                                                         : distance);
    }

    // From the right, or from the upper left corner.
    static tool::handle<gool::path> begun_clockwise(const gool::rectf& box, bool is_round) {
        tool::handle<gool::path> path = application::instance().create_path();
        const float rx = box.width() / 2, ry = box.height() / 2, y = box.top + ry;
        if (is_round) {
            // Two half ellipses, as an arc whose ends coincide would not tell which ellipse is
            // meant.
            path->start_figure(box.right, y);
            path->arc_to(box.left, y, rx, ry, 0, false, true);
            path->arc_to(box.right, y, rx, ry, 0, false, true);
            path->close();
        } else {
            const gool::pointf corners[] = {
                {box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}};
            path->add_polygon(corners);
        }
        return path;
    }

    // ray(45deg closest-side at 10px 20px)
    gool::path::place follow_ray(tool::slice<value> items) {
        const gool::rectf box = get_reference_box(clip::border_box);
        const gool::pointf middle{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
        const bool starts_here = rare_.offset_position[0].is_auto() && rare_.offset_position[1].is_auto();
        gool::pointf start = starts_here ? own_.to_rectf().origin() : place_in(box, rare_.offset_position, middle);
        float angle = 0;
        tool::wchars reach = u"closest-side";
        for (size_t i = 0; i < items.size(); ++i) {
            const value& item = items[i];
            if (item.is(value::kind::angle))
                angle = float(item.get_angle());
            else if (item.is_string() && item.get_chars() == u"at") {
                // Up to two values after this word give the starting point, and whatever comes
                // later is not read.
                side_lengths place{};
                for (size_t side = 0; side < 2 && i + 1 + side < items.size(); ++side)
                    place[side].set_from_value(items[i + 1 + side], bare_number::dips);
                start = place_in(box, place, middle);
                break;
            } else if (item.is_string() && item.get_chars() != u"contain") {
                reach = item.get_chars();
            }
        }
        // Index 0 is the left or upper side and 1 the right or lower one, which lets way.x > 0
        // pick the side ahead of the ray.
        const float across[] = {std::abs(start.x - box.left), std::abs(box.right - start.x)};
        const float down[] = {std::abs(start.y - box.top), std::abs(box.bottom - start.y)};
        const bool is_far = reach.starts_with(u"farthest");
        auto pick = [is_far](float a, float b) { return is_far ? std::max(a, b) : std::min(a, b); };
        const float x = pick(across[0], across[1]), y = pick(down[0], down[1]);
        // An angle of 0 points up and a quarter turn points right, as y grows downwards. The
        // returned direction is 0 towards the right, hence the quarter turn taken off there.
        const gool::pointf way{std::sin(angle), -std::cos(angle)};
        float length = reach.ends_with(u"corner") ? std::hypot(x, y) : pick(x, y);
        // Measures along the ray to the first side it meets. From the middle of a box of 200 by
        // 100, a ray to the right gets min(100 / 1, 50 / 1e-6) = 100; the lower bound avoids a
        // division by zero.
        if (reach == u"sides")
            length = std::min(across[way.x > 0] / std::max(std::abs(way.x), 1e-6f),
                              down[way.y > 0] / std::max(std::abs(way.y), 1e-6f));
        const float distance = get_distance(length);
        return {{start.x + way.x * distance, start.y + way.y * distance}, angle - quarter_turn};
    }

    view& view_;
    element& element_;
    const rare_box_style& rare_;
    const gool::point origin_;
    const gool::rect own_;
};

}  // namespace

bool has_motion_path(const style& s) { return s.rare.is_set() && s.rare->offset_path.is_defined(); }

gool::affine_t get_motion(view& v, element& e, gool::point origin) { return path_follower(v, e, origin).follow(); }

}  // namespace html
