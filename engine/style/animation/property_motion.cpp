/*
 * Takes one property from its value in one style to its value in another. The constructor reads
 * both values and settles how they can be mixed; write then puts the mixture for a given progress
 * into a style. Lengths in unlike units need a step in between: set_size or resolve has to bring
 * them to a common unit, and until then write_length stays at the start value for any progress
 * below 1. Values that can't be mixed change at once, as soon as progress is above 0, or past the
 * half.
 */
#include "style/animation/property_motion.h"

#include "css/values/property_rule.h"
#include "layout/layout_record.h"
#include "layout/used_sizes.h"
#include "style/animation/function_mixing.h"
#include "style/effects/filter_list.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"

namespace html {

namespace {

using id = css_property_id;

bool is_one_of(int property, std::initializer_list<id> list) {
    return std::find(list.begin(), list.end(), id(property)) != list.end();
}

// What a length stands for that nobody has set; undefined where that is no length.
size_v default_length(int property) {
    if (is_one_of(property, {id::width, id::height})) return length_keyword::automatic;
    if (is_one_of(property, {id::transform_origin_x, id::transform_origin_y}))
        return size_v(length_unit::percent, 50'000);
    if (is_one_of(property, {id::line_height, id::background_width, id::background_height, id::foreground_width,
                             id::foreground_height}))
        return {};
    return size_v(length_unit::dip, 0);
}

// The size that a limit which isn't set leaves alone.
const size_v* limited_size(int property, const style& s) {
    // With no max_width set beside a width of 300, the way to a max_width of 100 begins at 300.
    if (is_one_of(property, {id::min_width, id::max_width})) return &s.width;
    if (is_one_of(property, {id::min_height, id::max_height})) return &s.height;
    return nullptr;
}

// Decides whether a length is measured along the height or the width, both for its base and for
// the measured content box.
bool is_vertical(int property) {
    return is_one_of(property, {id::height, id::min_height, id::max_height, id::top, id::bottom, id::transform_origin_y,
                                id::border_top_left_radius_y, id::border_top_right_radius_y,
                                id::border_bottom_right_radius_y, id::border_bottom_left_radius_y,
                                id::background_position_top, id::background_position_bottom, id::background_height,
                                id::foreground_position_top, id::foreground_position_bottom, id::foreground_height});
}

// Shares of these count from the element's border box, those of other properties from its
// container. The ranges lean on the order of css_property_id: an id put between two of their ends
// joins them.
bool is_of_own_box(int property) {
    return (property >= int(id::border_top_right_radius_x) && property <= int(id::border_top_left_radius_y)) ||
           (property >= int(id::background_position) && property <= int(id::background_height)) ||
           (property >= int(id::foreground_position) && property <= int(id::foreground_height)) ||
           is_one_of(property, {id::transform_origin_x, id::transform_origin_y});
}

bool is_box_size(int property) {
    return is_one_of(property, {id::width, id::min_width, id::max_width, id::height, id::min_height, id::max_height});
}

// Whether the value can be mixed as a plain number. Keywords, expressions, size steps and lengths
// with bounds can't, even where both ends have the same unit.
bool has_number(const size_v& l) {
    return l.is_defined() && l.unit() != length_unit::keyword && l.unit() != length_unit::expression &&
           l.unit() != length_unit::size_step && !l.has_bounds();
}

// The result has the unit of `from`, so both must share it already. The change is cut towards
// zero: from 10 to 13 at 0.5 adds 1, not 1.5, and gives 11.
size_v between(const size_v& from, const size_v& to, float progress) {
    return {from.unit(), from.value() + int64_t((double(to.value()) - double(from.value())) * progress)};
}

bool is_color(const tool::value& v) { return v.is(tool::value::kind::color) || v.is_function_call(u"currentcolor"); }

// Backgrounds that nobody has set are transparent; lines take the colour of the text.
gool::color color_in(int property, const tool::value& v, const style& s) {
    color_v color;
    set_color(color, v);
    bool is_area = is_one_of(property, {id::background_color, id::foreground_color});
    if (color.is_current() || (!color.is_defined() && !is_area)) color = s.color;
    return color.to_color();
}

// Copies the chain link by link, because the style still holds the original. The offsets and the
// blur stay, which leaves only the colour to mix.
tool::handle<const shadow_def> without_color(const shadow_def* chain) {
    if (!chain) return nullptr;
    tool::handle<shadow_def> copy = new shadow_def(*chain);
    copy->color = color_v::transparent();
    copy->next = without_color(chain->next.get());
    return copy;
}

tool::handle<const shadow_def> between(const shadow_def* from, const shadow_def* to, float progress, element_context& c,
                                       const style& s) {
    if (!from || !to) return nullptr;
    // What isn't mixed below stays as `from` has it.
    tool::handle<shadow_def> mixed = new shadow_def(*from);
    for (size_v shadow_def::* length : {&shadow_def::x, &shadow_def::y, &shadow_def::blur, &shadow_def::spread})
        mixed.get()->*length = interpolate(from->*length, to->*length, progress, *c.view(), c.element());
    // A shadow with no colour of its own takes the text colour of the style being written, not
    // that of either end.
    auto color = [&](color_v own) {
        return own.is_defined() && !own.is_current() ? own.to_color() : s.color.to_color();
    };
    mixed->color = gool::mix(color(from->color), color(to->color), progress);
    mixed->next = between(from->next.get(), to->next.get(), progress, c, s);
    return mixed;
}

}  // namespace

// ---- The two ends

property_motion::property_motion(int property, const style& from, const style& to) : property_(property) {
    manner_ = find_manner(from, to);
}

property_motion::manner property_motion::find_manner(const style& from, const style& to) {
    if (property_ == int(id::transform)) return read_transforms(from.transform, to.transform);
    if (property_ == int(id::box_shadow)) return read_shadows(from.box_shadow, to.box_shadow);
    if (property_ == int(id::text_shadow)) return read_shadows(from.text_shadow, to.text_shadow);
    if (is_one_of(property_, {id::filter, id::backdrop_filter, id::clip_path})) return read_functions(from, to);
    // Pictures fade into each other when they are painted.
    if (is_one_of(property_, {id::background_image, id::foreground_image}))
        return ends_[1].value = to.get_property_value(property_), manner::constant;

    if (rule_of(property_).length) return read_lengths(from, to);
    // What arranges the content of a box isn't on its way.
    auto read = [this](const style& s) {
        return property_ == int(id::display) ? s.display.to_value() : s.get_property_value(property_);
    };
    const tool::value &a = ends_[0].value = read(from), &b = ends_[1].value = read(to);
    // Equality comes before the tests of kind: equal values need no way, whatever they are.
    if (a == b) return manner::constant;
    if (is_one_of(property_, {id::display, id::visibility, id::position})) return manner::at_half;
    if (property_ == int(id::opacity)) {
        // Opacity that nobody has set counts as 1. Storing it as a double also keeps write from
        // cutting the steps between 0 and 1 to integers.
        for (end& e : ends_) e.value = e.value.get_double(1);
        return manner::number;
    }
    // One colour is enough. The other end may be unset, and color_in finds a colour for it.
    if (is_color(a) || is_color(b)) {
        ends_[0].color = color_in(property_, a, from);
        ends_[1].color = color_in(property_, b, to);
        return manner::color;
    }
    if (a.is(tool::value::kind::length) || b.is(tool::value::kind::length)) return read_lengths(from, to);
    // Two integers are mixed only for picture frames. Elsewhere one of the two has to be real, so
    // a change from 1 to 5 jumps as soon as progress is above 0.
    bool is_counted = is_one_of(property_, {id::background_image_frame, id::foreground_image_frame});
    bool are_numbers = a.is(tool::value::kind::real) || b.is(tool::value::kind::real) || is_counted;
    return are_numbers && a.is_number() && b.is_number() ? manner::number : manner::at_start;
}

property_motion::manner property_motion::read_lengths(const style& from, const style& to) {
    // Without a reader in the rule, the length comes from the value that find_manner stored before
    // it called this.
    auto read = rule_of(property_).length;
    const style* styles[] = {&from, &to};
    for (int i = 0; i < 2; ++i) {
        size_v& l = ends_[i].length = read ? read(*styles[i]) : size_v(ends_[i].value);
        // This comes before the defaults, or a missing max_width would count as a limit of zero.
        if (const size_v* limited = limited_size(property_, *styles[i]); limited && l.is_undefined_or_auto())
            l = limited->is_defined() ? *limited : length_keyword::automatic;
        if (!l.is_defined()) l = default_length(property_);
        if (l.is_auto() && is_one_of(property_, {id::left, id::top})) l = size_v(length_unit::dip, 0);
    }
    size_v &a = ends_[0].length, &b = ends_[1].length;
    if (a == b) return manner::constant;
    if (!a.is_defined() || !b.is_defined()) return manner::at_start;
    // Nothing is nothing in any unit.
    if (a.is_zero() && has_number(b)) a = size_v(b.unit(), 0);
    // From 0 dip to 50 percent, `a` has just become 0 percent, so the pair shares a unit and needs
    // no layout.
    if (b.is_zero() && has_number(a)) b = size_v(a.unit(), 0);
    // A share of the free space shrinks to nothing, or grows from it.
    bool is_share = a.is_flex() || b.is_flex();
    if (is_share || (a.unit() == b.unit() && has_number(a) && has_number(b))) {
        // The end that isn't a share mixes as 0 flex but keeps its `length`, which write_length
        // still writes when progress is exactly at that end.
        ends_[0].common = a.is_flex() || !is_share ? a : size_v(length_unit::flex, 0);
        ends_[1].common = b.is_flex() || !is_share ? b : size_v(length_unit::flex, 0);
    }
    // Pairs in unlike units leave with `common` undefined and wait for set_size or resolve.
    return manner::length;
}

// A shadow appears where it will stay, out of full transparency. One behind text appears at once.
property_motion::manner property_motion::read_shadows(tool::handle<const shadow_def> from,
                                                      tool::handle<const shadow_def> to) {
    auto is_missing = [](const auto& s) { return !s || s->is_none(); };
    // Set before the early returns, because the constant manner writes this end.
    ends_[1].shadows = to;
    if (is_missing(from) && is_missing(to)) return manner::constant;
    if (is_missing(from) || is_missing(to)) {
        if (property_ == int(id::text_shadow)) return manner::constant;
        (is_missing(from) ? from : to) = without_color(is_missing(from) ? to.get() : from.get());
    }
    ends_[0].shadows = from;
    ends_[1].shadows = to;
    // Chains that don't match aren't mixed; the new one shows at once.
    return from->is_compatible(*to) && !from->equals(*to) ? manner::shadow : manner::constant;
}

property_motion::manner property_motion::read_transforms(tool::handle<const transforms> from,
                                                         tool::handle<const transforms> to) {
    auto is_missing = [](const auto& t) { return !t || t->items.is_empty(); };
    if (is_missing(from) && is_missing(to)) return manner::constant;
    // An end without transforms gets the identity of the other end's, so there is something to mix
    // with. Where both are missing, the ends stay null and write clears the transform.
    if (is_missing(from)) from = to->make_identity();
    if (is_missing(to)) to = from->make_identity();
    ends_[0].transform = from;
    ends_[1].transform = to;
    return from->is_compatible(*to) && !from->equals(to.get()) ? manner::transform : manner::constant;
}

property_motion::manner property_motion::read_functions(const style& from, const style& to) {
    auto read = [this](const style& s) {
        const auto& filter = property_ == int(id::filter) ? s.filter : s.backdrop_filter;
        if (property_ != int(id::clip_path)) return filter ? tool::value::make_array(filter->items) : tool::value();
        return s.rare->clip_path.is_defined() ? tool::value::make_array({&s.rare->clip_path, 1}) : tool::value();
    };
    const tool::value &a = ends_[0].value = read(from), &b = ends_[1].value = read(to);
    if (a == b || (a.style_items().is_empty() && b.style_items().is_empty())) return manner::constant;
    // A trial at half the way decides for the whole of it: write dereferences the mixture
    // unchecked, so a pair that fails here has to switch at half instead.
    return mix_functions(a.style_items(), b.style_items(), 0.5) ? manner::functions : manner::at_half;
}

// ---- Lengths in pixels

bool property_motion::needs_size(int end) const {
    // Turns false once set_size has filled `common`, so an end that has been measured isn't asked
    // for again.
    const size_v& l = ends_[end].length;
    return manner_ == manner::length && !ends_[end].common.is_defined() && is_box_size(property_) &&
           l.is_intrinsic_keyword();
}

// Leaves is_resolved false, so forget_pixels keeps a measured size and drops only what resolve
// worked out.
void property_motion::set_size(int end, gool::size content_box) {
    ends_[end].common = size_v::ppx(is_vertical(property_) ? content_box.height : content_box.width);
}

// May be called at every step, since ends that already have a common unit are passed over. That
// also keeps measured sizes from being replaced.
void property_motion::resolve(view& v, element& e) {
    if (manner_ != manner::length) return;
    gool::size base;
    for (end& one : ends_) {
        if (one.common.is_defined()) continue;
        // Looked up only when an end needs it, then used for the second end as well, unless it
        // came out empty.
        if (!base.width && !base.height)
            base = is_of_own_box(property_) ? e.layout().border_box().size() : layout::get_container_size(v, e);
        pixels length(v, e, one.length, base.width, base.height);
        one.common = size_v::of(is_vertical(property_) ? length.y() : length.x(), length_unit::ppx);
        one.is_resolved = true;
    }
}

void property_motion::forget_pixels() {
    for (end& one : ends_) {
        if (std::exchange(one.is_resolved, false)) one.common.clear();
    }
}

// ---- Into the style

void property_motion::write_value(element_context& context, style& s, const tool::value& v) const {
    // An undefined value is written as `initial`, so that the value already in the style doesn't
    // stay. An array keeps its own kind of list; anything else goes in as a space-separated one.
    tool::value written = v.is_defined() ? v : tool::value::make_null(tool::value::initial);
    uint32_t list_kind = written.is(tool::value::kind::array) ? written.units() : tool::value::space_list;
    s.apply_property(context, property_, written.style_items(), list_kind, nullptr);
}

// Both ends are written as the style has them, not in the common unit. A height that grew from 0
// to a measured 240 pixels thus ends as its keyword and follows the content again. Measuring
// depends on this too: show_end sets progress to 0 or 1 to have the element laid out with the
// keyword itself.
void property_motion::write_length(element_context& context, style& s, float progress) const {
    const end &from = ends_[0], &to = ends_[1];
    bool is_known = from.common.is_defined() && to.common.is_defined();
    // Only a progress of exactly 1 gives the end. An easing that goes beyond it carries on in the
    // common unit: from 100 to 200 at 1.1 gives 210. Below 0 the start is kept.
    size_v now = progress <= 0 || (!is_known && progress < 1) ? from.length
                 : progress == 1                              ? to.length
                                                              : between(from.common, to.common, progress);
    if (auto set = rule_of(property_).set_length)
        set(s, now);
    else
        write_value(context, s, now.to_value());
}

void property_motion::write(element_context& context, style& s, float progress) const {
    const end &from = ends_[0], &to = ends_[1];
    switch (manner_) {
        case manner::constant:
            if (to.value.is_defined()) write_value(context, s, to.value);
            if (to.length.is_defined()) write_length(context, s, 1);
            // Written even when null, since that is how an old shadow or transform goes away.
            if (property_ == int(id::box_shadow)) s.box_shadow = to.shadows;
            if (property_ == int(id::text_shadow)) s.text_shadow = to.shadows;
            if (property_ == int(id::transform)) s.transform = to.transform;
            return;
        case manner::at_half: return write_value(context, s, progress > 0.5f ? to.value : from.value);
        case manner::at_start: return write_value(context, s, progress > 0 ? to.value : from.value);
        case manner::number: {
            // The kind of `from` decides about rounding. From the integer 1 to 4 at 0.5 the sum is
            // 2.5 and 2 is written; from a real 1 it stays 2.5.
            double a = from.value.get_double(), b = to.value.get_double();
            double now = a + (b - a) * progress;
            return write_value(context, s, from.value.is(tool::value::kind::integer) ? tool::value(int(now)) : now);
        }
        case manner::length: return write_length(context, s, progress);
        case manner::functions: {
            // The ends are written as they were read. An empty one becomes `none` here, because
            // write_value would make `initial` of an undefined value.
            const bool is_end = progress <= 0 || progress == 1;
            const tool::value& end = progress <= 0 ? from.value : to.value;
            if (is_end && end.style_items().is_empty())
                return write_value(context, s, tool::value::make_null(tool::value::none));
            return write_value(
                context, s, is_end ? end : *mix_functions(from.value.style_items(), to.value.style_items(), progress));
        }
        case manner::color:
            return write_value(context, s, color_v(gool::mix(from.color, to.color, progress)).to_value());
        case manner::shadow:
            (property_ == int(id::box_shadow) ? s.box_shadow : s.text_shadow) =
                between(from.shadows.get(), to.shadows.get(), progress, context, s);
            return;
        case manner::transform: {
            // `from` has to stay as it is for the next write, so each mixture is made in a clone.
            tool::handle<transforms> now = from.transform->clone();
            now->interpolate(*context.view(), context.element(), *from.transform, *to.transform, progress);
            s.transform = now;
            return;
        }
    }
}

}  // namespace html
