/*
 * Turns CSS lengths into device pixels, and font sizes into points. With an element at hand,
 * pixels::resolve takes the number from raw, which picks a formula by unit, and then applies the
 * bounds; get_px_x and get_px_y make integers of the outcome. Without an element, to_pixels does
 * the like from a length_base and an optional resolution provider. Font sizes go through
 * resolve_font_size first, since raw can count em, ex and rem only from a used style whose font
 * size is in points. Lengths between two others come from interpolate.
 */
#include "style/length_resolution.h"

#include "css/css_script.h"
#include "dom/document.h"
#include "graphics/font.h"
#include "layout/layout_record.h"
#include "platform/system_services.h"
#include "style/computed_style.h"
#include "style/measured_lengths.h"
#include "style/view_facts.h"

#include <cmath>

namespace html {

namespace {

// Of the keywords xx-small to xx-large, in thousandths of a point.
constexpr int font_sizes[] = {7500, 10000, 12000, 14000, 18000, 24000, 36000};

// Thousandths of a point for the units that are fixed lengths.
double points_of(const size_v& length) {
    // Thousandths of the unit go in and thousandths of a point come out: 2.54 cm is 2540 * 7200 /
    // 254 = 72000, one inch. Points pass through the default unchanged, and so would any other
    // unit, so callers select the fixed units first.
    double n = double(length.value());
    switch (length.unit()) {
        case length_unit::in: return n * 72;
        case length_unit::cm: return n * 7200 / 254;
        case length_unit::mm: return n * 7200 / 2540;
        case length_unit::pc: return n * 12;
        default: return n;
    }
}

// Zero says that the keyword is no border width, which to_pixels uses to go on to the system
// metrics. The keyword medium is also a font size, so the caller's context decides its meaning.
int border_dips(length_keyword keyword) {
    switch (keyword) {
        case length_keyword::thin: return 1;
        case length_keyword::medium: return 2;
        case length_keyword::thick: return 3;
        default: return 0;
    }
}

float viewport_share(length_unit unit, double thousandths, gool::size viewport) {
    int side = unit == length_unit::vw     ? viewport.width
               : unit == length_unit::vh   ? viewport.height
               : unit == length_unit::vmin ? std::min(viewport.width, viewport.height)
                                           : std::max(viewport.width, viewport.height);
    // Per cent and thousandths together make the divisor: 50vw is stored as 50000, and in a
    // viewport 800 wide gives 800 * 50000 / 100000 = 400.
    return float(side * thousandths / 100000);
}

// Sums of such lengths still fit into an integer.
int rounded(float n) { return int(std::lround(std::clamp(double(n), -1e8, 1e8))); }

// On paper, three labels of 70 mm stand on a sheet of 210 mm: no length grows by being a number of dots.
int whole(float n, const view& v) {
    constexpr float as_good_as_whole = 0.01f;
    // On paper the fraction is cut off, after a push of 0.01 that keeps a result just short of a
    // whole number: 264.58 gives 264, 264.995 gives 265. Below one dot it is rounded instead, so
    // 0.6 still gives a dot.
    return is_on_paper(v) && std::abs(n) >= 1 ? int(n + std::copysign(as_good_as_whole, n)) : rounded(n);
}

}  // namespace

int pixels::get_px_x() const { return whole(x(), view_); }
int pixels::get_px_y() const { return whole(y(), view_); }

float pixels::percent(float n, axis a) const {
    int base = a == horizontal ? base_width_ : base_height_;
    // A base of zero counts as not given, and the root of a view then takes its percentages from
    // the size of the view. For other elements they stay zero.
    if (!base && element_.is_view_root()) base = a == horizontal ? size_of(view_).width : size_of(view_).height;
    return n * float(base) / 100;
}

float pixels::resolve(const size_v& length, axis a) const {
    float n = raw(length, a);
    if (!length.has_bounds()) return n;
    size_v min = length.min_bound(), max = length.max_bound();
    // The maximum goes first so that the minimum wins when they conflict: 150 with a maximum of
    // 100 and a minimum of 120 ends as 120.
    if (max.is_defined()) n = std::min(n, raw(max, a));
    if (min.is_defined()) n = std::max(n, raw(min, a));
    return n;
}

// Leaves out the bounds, which are up to resolve. It calls itself for the result of a calc() and
// for the height behind a height percentage, so bounds on those inner lengths don't count either.
float pixels::raw(const size_v& length, axis a) const {
    gool::size resolution = resolution_of(view_).pixels_per_inch();
    int ppi = a == horizontal ? resolution.width : resolution.height;
    const style& used = element_.used_style();
    float zoom = used.zoom.is_set() ? used.zoom.raw() : 1;
    // Takes thousandths of a point, while from_dips takes whole dips: 12 pt is 12000 * 96 / 72000
    // = 16 pixels at 96 per inch and 32 at 192, before zoom.
    auto from_points = [&](double thousandths) { return float(thousandths * ppi / 72000) * zoom; };
    auto from_dips = [&](double dips) { return float(dips * ppi / 96) * zoom; };
    auto font_points = [](const style& s) {
        // A used font size in another unit than points counts as zero, and with it em, ex and rem.
        return s.font_size.unit() == length_unit::pt ? double(s.font_size.value()) : 0.0;
    };
    double n = length.number();
    const layout_record& box = element_.layout();

    switch (length.unit()) {
        case length_unit::em: return from_points(font_points(used) * n);
        case length_unit::ex: return from_points(font_points(used) * n / 2);
        case length_unit::rem: {
            const element* root = element_.get_document();
            return from_points(font_points(root ? root->used_style() : used) * n);
        }
        case length_unit::percent: return percent(float(n), a);
        case length_unit::undefined:
        case length_unit::flex:
        case length_unit::size_step: return 0;
        case length_unit::keyword:
            switch (length_keyword keyword = length_keyword(length.value())) {
                case length_keyword::none:
                case length_keyword::automatic: return 0;
                case length_keyword::thin:
                case length_keyword::medium:
                case length_keyword::thick: return from_dips(border_dips(keyword));
                case length_keyword::min_content:
                    return float(gool::or_zero(a == horizontal ? box.min_content_width : box.min_content_height));
                case length_keyword::max_content:
                    return float(gool::or_zero(a == horizontal ? box.max_content_width : box.max_content_height));
                // The remaining keywords are looked up as system metrics by their code, which is
                // therefore passed on as it is, not divided by 1000.
                default: return float(resolution_of(view_).system_metric(length.value())) * zoom;
            }
        // Only a view that scales values applies its resolution and the zoom to px; elsewhere a px
        // is one device pixel.
        case length_unit::px: return resolution_of(view_).scales_values() ? from_dips(n) : float(n);
        case length_unit::in:
        case length_unit::cm:
        case length_unit::mm:
        case length_unit::pt:
        case length_unit::pc: return from_points(points_of(length));
        case length_unit::dip: return from_dips(n);
        case length_unit::number: return float(n) * zoom;
        case length_unit::expression: {
            if (!length.expression()) return 0;
            // This converter is handed on, so that lengths within the calc() can be resolved
            // against the same element and bases.
            tool::value result =
                evaluate_calc(*length.expression(), view_, const_cast<element&>(element_), a == horizontal, this);
            size_v answer;
            // A result that is no length, or is an expression again, gives zero; the second test
            // also keeps raw from calling itself on one expression after another.
            if (!answer.set_from_value(result, bare_number::pixels) || answer.unit() == length_unit::expression)
                return 0;
            return raw(answer, a);
        }
        case length_unit::width_percent: return float(box.width * n / 100);
        case length_unit::height_percent:
            if (a == horizontal) return float(box.height * n / 100);
            // A height that is itself a height percentage is kept out, as resolving it would lead
            // back to this line without end.
            if (used.height.is_definite_length() && used.height.unit() != length_unit::height_percent)
                return raw(used.height, vertical) * float(n) / 100;
            // The share of a height that follows the content is like an automatic one.
            return base_height_ > 0 ? float(base_height_ * n / 100) : float(gool::or_zero(box.max_content_height));
        case length_unit::vw:
        case length_unit::vh:
        case length_unit::vmin:
        case length_unit::vmax:
            // Both marks are set wherever a viewport unit is resolved, here and in
            // resolve_font_size; a new path that reads the viewport size needs them too.
            element_.set_flag(sized_by_others, true);
            mark_viewport_dependent(view_);
            return viewport_share(length.unit(), length.value(), resolution_of(view_).viewport_size());
        case length_unit::ppx: return float(n);
        case length_unit::ch: return font_of(view_, used).get_zero_width() * float(n);
    }
    return 0;
}

// The inverse of the dip conversion: 20 pixels at 192 per inch are 10 dips.
float dips::x() const { return pixels::x() * 96 / float(resolution_of(view_).pixels_per_inch().width); }
float dips::y() const { return pixels::y() * 96 / float(resolution_of(view_).pixels_per_inch().height); }

// The share is of the space the image leaves free: 50 per cent of a base of 200 with an image 50
// wide is 75. An image larger than its base gives a negative offset, which still centres it at 50
// per cent.
float image_position_pixels::percent(float n, axis a) const {
    return a == horizontal ? (float(base_width_) - image_.width) * n / 100
                           : (float(base_height_) - image_.height) * n / 100;
}

namespace {

// The converter must have been built from the same length: the length only chooses the branch, and
// the pixels come from the converter. An undefined length leaves the result at its defaults.
flex_length to_flex_length(const size_v& length, const pixels& converter, bool horizontal) {
    flex_length out;
    if (length.is_flex())
        out.flex = length.flex_weight();
    else if (length.is_defined())
        out.pixels = horizontal ? converter.get_px_x() : converter.get_px_y();
    return out;
}

}  // namespace

flex_length to_flex_length_x(const size_v& length, view& v, const element& e, int base) {
    return to_flex_length(length, pixels(v, e, length, base, base), true);
}
flex_length to_flex_length_y(const size_v& length, view& v, const element& e, int base) {
    return to_flex_length(length, pixels(v, e, length, base, base), false);
}

// ---- Without an element

namespace {

// Without a provider the resolution of the screen applies.
gool::size resolution_of(const gool::resolution_provider* provider) {
    return provider ? provider->pixels_per_inch() : platform::system().screen_resolution();
}

// Keeps a small length from vanishing: 0.2 becomes 1 and -0.2 becomes -1.
int away_from_zero(double n) { return int(n < 0 ? std::floor(n) : std::ceil(n)); }

bool is_system_metric(const size_v& length) {
    // Relies on the system and window keywords standing together in length_keyword, with these two
    // as first and last; a new metric belongs between them.
    return length.value() >= int(length_keyword::system_scrollbar_height) &&
           length.value() <= int(length_keyword::window_frame_width);
}

}  // namespace

int dips_to_pixels(float n, const gool::resolution_provider* provider) {
    // Cuts off the fraction: 1 dip at 144 per inch is 1.5 and gives 1.
    return int(n * float(resolution_of(provider).width) / 96);
}

// Knows neither zoom nor bounds, and uses the vertical resolution for both directions, except for
// border keywords, which go through dips_to_pixels. Units that need an element, such as rem, ch or
// a calc(), give zero.
int to_pixels(const size_v& length, const length_base& base, const gool::resolution_provider* provider) {
    int ppi = resolution_of(provider).height;
    double n = length.number();
    auto from_points = [&](double thousandths) { return rounded(float(thousandths * ppi / 72000)); };
    auto share_of = [&](int side) { return rounded(float(side * n / 100)); };
    switch (length.unit()) {
        case length_unit::em:
        case length_unit::ex: {
            double fonts = length.unit() == length_unit::em ? n : n / 2;
            // Points are multiplied before rounding, so 1.5em of 12 pt is 18000 thousandths, 24
            // pixels at 96 per inch. Other font sizes are made whole desktop pixels first.
            if (base.font_size.unit() == length_unit::pt) return from_points(base.font_size.value() * fonts);
            return int(to_desktop_pixels(base.font_size) * fonts);
        }
        case length_unit::percent: return share_of(base.is_vertical ? base.height : base.width);
        case length_unit::width_percent: return share_of(base.width);
        case length_unit::height_percent: return share_of(base.height);
        case length_unit::keyword:
            if (int dips = border_dips(length_keyword(length.value()))) return dips_to_pixels(float(dips), provider);
            if (!is_system_metric(length)) return 0;
            return provider ? provider->system_metric(length.value())
                            : platform::system().system_metric(length.value());
        case length_unit::px:
            // A px is three quarters of a point, hence the 0.75: 10px is 7500 thousandths, which
            // at 192 per inch gives 20 pixels.
            return provider && provider->scales_values() ? from_points(length.value() * 0.75) : away_from_zero(n);
        case length_unit::dip: return from_points(length.value() * 0.75);
        case length_unit::in:
        case length_unit::cm:
        case length_unit::mm:
        case length_unit::pt:
        case length_unit::pc: return from_points(points_of(length));
        case length_unit::ppx: return away_from_zero(n);
        case length_unit::vw:
        case length_unit::vh:
        case length_unit::vmin:
        case length_unit::vmax:
            return provider ? rounded(viewport_share(length.unit(), length.value(), provider->viewport_size())) : 0;
        default: return 0;
    }
}

int to_desktop_pixels(const size_v& length) {
    if (length.unit() == length_unit::number) return away_from_zero(length.number());
    // There is no base and no provider to pass on, so lengths that depend on a box or a viewport
    // are turned away with zero.
    if (length.unit() == length_unit::keyword || (length.is_definite_length() && !length.depends_on_context()))
        return to_pixels(length, {});
    return 0;
}

// ---- Font sizes and steps between lengths

namespace {

// In a calc(), em and percent mean the parent's size too: the element's own isn't known before it ends.
class font_size_pixels final : public pixels {
public:
    font_size_pixels(view& v, const element& e, const size_v& calc, const size_v& parent, const style* being_computed)
        : pixels(v, e, calc), parent_(parent), being_computed_(being_computed) {}
    // Goes through points, the unit of resolve_font_size, and back to pixels by the vertical
    // resolution, the same that function uses; the axis doesn't matter for a font size.
    float convert(const size_v& other, bool) const override {
        const int64_t points = resolve_font_size(other, view_, element_, parent_, being_computed_).value();
        return float(points) * float(resolution_of(view_).pixels_per_inch().height) / 72000;
    }

private:
    // Held by reference, so the parent's size must outlive the converter, which resolve_font_size
    // keeps as a local for one evaluation.
    const size_v& parent_;
    const style* being_computed_;
};

}  // namespace

// Gives points, except where it hands back the parent's size as it stands: for inherit, for a
// calc() without a usable result and for units it doesn't handle.
size_v resolve_font_size(const size_v& length, view& v, const element& e, const size_v& parent,
                         const style* being_computed) {
    int ppi = resolution_of(v).pixels_per_inch().height;
    // In thousandths of a point. Only px and dip are converted; a parent in another unit is read
    // as if it were in points.
    double above =
        parent.unit() == length_unit::px || parent.unit() == length_unit::dip ? parent.value() * 0.75 : parent.value();
    double n = length.number();
    auto points = [](double thousandths) { return size_v::of(thousandths / 1000, length_unit::pt); };
    auto clamped = [&](size_v size) {
        if (!length.has_bounds()) return size;
        auto bound = [&](const size_v& limit) {
            // Bounds are font sizes of their own, so an em in them also refers to the parent.
            return resolve_font_size(limit, v, e, parent, being_computed).value();
        };
        size_v min = length.min_bound(), max = length.max_bound();
        if (max.is_defined()) size = points(std::min(size.value(), bound(max)));
        if (min.is_defined()) size = points(std::max(size.value(), bound(min)));
        return size;
    };
    switch (length.unit()) {
        case length_unit::em: return clamped(points(above * n));
        case length_unit::rem: {
            // The root's own style isn't finished while its font size is looked for.
            const element* root = e.get_document();
            const size_v& base = !root || root == &e ? root_style(v)->font_size : root->used_style().font_size;
            // The rem is recast as an em of the root's size. The recast length carries no bounds,
            // so they are applied to the result out here.
            return clamped(resolve_font_size(size_v(length_unit::em, length.value()), v, e, base));
        }
        // A digit is half as wide as the font is high, near enough, and the font isn't known before its size.
        case length_unit::ch:
        case length_unit::ex: return clamped(points(above * n / 2));
        case length_unit::percent: return clamped(points(above * n / 100));
        case length_unit::size_step: {
            // Finds the first size not below the parent's: 13 pt lands on 14 pt, from where a step
            // of 1 gives 18 pt and a step of -1 gives 12 pt. Above 36 pt the index is one past the
            // table, which the clamp brings back.
            int at = int(std::lower_bound(std::begin(font_sizes), std::end(font_sizes), int(above)) -
                         std::begin(font_sizes));
            return points(font_sizes[std::clamp(at + int(length.value()), 0, 6)]);
        }
        case length_unit::keyword: {
            int keyword = length.value();
            // The codes start at 2 for xx-small and must run in the order of font_sizes: medium is
            // 5 and takes entry 3, 14 pt.
            if (keyword >= int(length_keyword::xx_small) && keyword <= int(length_keyword::xx_large))
                return points(font_sizes[keyword - 2]);
            if (length.is_inherit()) return parent;
            return points(resolution_of(v).system_metric(keyword) * 72000.0 / ppi);
        }
        case length_unit::px:
            // At 144 pixels per inch, 16px is 12 pt when values scale, but 16000 * 72 / 144 =
            // 8000, 8 pt, when a px is a device pixel.
            return clamped(
                points(resolution_of(v).scales_values() ? length.value() * 0.75 : length.value() * 72.0 / ppi));
        case length_unit::number:
        case length_unit::ppx: return clamped(points(length.value() * 72.0 / ppi));
        case length_unit::dip: return clamped(points(length.value() * 0.75));
        case length_unit::in:
        case length_unit::cm:
        case length_unit::mm:
        case length_unit::pt:
        case length_unit::pc: return clamped(points(points_of(length)));
        case length_unit::vw:
        case length_unit::vh:
        case length_unit::vmin:
        case length_unit::vmax:
            e.set_flag(sized_by_others, true);
            mark_viewport_dependent(v);
            // The share is in pixels and goes back to points: 5vw of 800 is 40 pixels, 30 pt at 96
            // per inch.
            return clamped(points(
                double(viewport_share(length.unit(), length.value(), resolution_of(v).viewport_size())) * 72000 / ppi));
        case length_unit::expression: {
            if (!length.expression()) return parent;
            font_size_pixels converter(v, e, length, parent, being_computed);
            tool::value result =
                evaluate_calc(*length.expression(), v, const_cast<element&>(e), false, &converter, being_computed);
            size_v answer;
            // An expression as the result would start the evaluation over, so the parent's size
            // stands in for it.
            if (!answer.set_from_value(result, bare_number::pixels) || answer.unit() == length_unit::expression)
                return parent;
            return clamped(resolve_font_size(answer, v, e, parent));
        }
        default: return parent;
    }
}

size_v interpolate(const size_v& from, const size_v& to, double progress, view& v, const element& e) {
    // The difference is taken in double because that of two large integers could overflow. From
    // 10px to 20px at 0.25 it is 10000 + 2500, 12.5px.
    auto between = [&](int a, int b, length_unit unit) { return size_v(unit, a + int((double(b) - a) * progress)); };
    // The value of a keyword is a code and an expression has no number, so neither can be blended
    // directly, even with its like.
    if (from.unit() == to.unit() && from.unit() != length_unit::keyword && from.unit() != length_unit::expression)
        return between(from.value(), to.value(), from.unit());
    // When only one end is a flex or a percentage, the other counts as zero of that unit: from 50%
    // to 20px, halfway is 25%. Flex is tried first, so it wins over a percentage.
    for (length_unit unit : {length_unit::flex, length_unit::percent}) {
        if (from.unit() == unit) return between(from.value(), 0, unit);
        if (to.unit() == unit) return between(0, to.value(), unit);
    }
    // Other mixed pairs meet in device pixels, measured horizontally whatever the property, and
    // times 1000 for the thousandths a length stores.
    return between(pixels(v, e, from).get_px_x() * 1000, pixels(v, e, to).get_px_x() * 1000, length_unit::ppx);
}

}  // namespace html
