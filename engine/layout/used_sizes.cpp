/*
 * Turns the style and the measured content of a box into widths and heights in whole pixels.
 * Content sizes are measured on demand and kept in the layout record of the element; sizes from
 * proportions, behaviors and flows come next, and the style's size and limits are resolved on top
 * of both. Minimum, preferred, shrink-to-fit and used sizes are built from these layers, largely
 * by one helper that takes the axis. Two conventions run through it: unset_int means that nothing
 * settles the size, and a base of 0 means that the container isn't known yet, so percentages can't
 * be resolved.
 */
#include "layout/used_sizes.h"

#include "dom/element_extras.h"
#include "foundation/scope.h"
#include "layout/flows/column_sheets.h"
#include "layout/flows/flex_line.h"
#include "layout/layout_flow.h"
#include "layout/spring_distribution.h"
#include "style/rare_style.h"
#include "view/view.h"

#include <climits>

namespace html::layout {

using gool::is_set;
using gool::or_zero;
using gool::unset_int;

// ---- What the content asks for

namespace {

constexpr axis across = axis::horizontal, down = axis::vertical;

// Measures the widths of the content unless the record already has them. The early return also
// keeps the width of the scrollbar from being added again to widths that are known.
const layout_record& with_widths(view& v, element& e) {
    e.ensure_layout(v);
    layout_record& l = e.layout();
    if (l.has_intrinsic_widths() || !e.has_box()) return l;
    e.flow().compute_intrinsic_widths(v, e);
    if (is_picture_of_behavior(e)) {
        // The behavior's size replaces what the flow has found. Where max-width is a share, the
        // least width becomes 0, so that the picture can shrink with a container that is still
        // being measured.
        l.max_content_width = or_zero(get_behavior_size(v, e, across));
        l.min_content_width = e.used_style().max_width.is_share() ? 0 : l.max_content_width;
    }
    const int bar = e.is_table_body() ? 0 : get_lasting_bar_width(v, e);  // its table has counted it
    if (bar) l.min_content_width += bar, l.max_content_width += bar;
    return l;
}

// Heights are found while the content is laid out at a width.
const layout_record& with_heights(view& v, element& e) {
    // Setting the width that the box already has is what lays out its content and so finds the
    // heights. with_widths must come first, since it ensures that there is a layout record.
    if (!with_widths(v, e).has_intrinsic_heights() && e.has_box()) e.set_width(v, e.layout().width);
    layout_record& l = e.layout();
    // Lists ask for the height of their content in turn, when they are given to a canvas.
    static thread_local const element* asked = nullptr;
    // A behavior that is asked for its height may ask for the content height of the same element.
    // The inner call then ends here with what the record holds, instead of recursing without end.
    if (!is_picture_of_behavior(e) || asked == &e) return l;
    tool::auto_state asking(asked, &e);
    l.min_content_height = l.max_content_height = or_zero(get_behavior_size(v, e, down));
    return l;
}

// The base matters only across, where the inner shares that depend on it are added to the recorded
// width. Down, the recorded height is the whole answer.
int min_content(view& v, element& e, axis a, int base) {
    return a == across ? or_zero(with_widths(v, e).min_content_width) + get_horizontal_inner_shares(v, e, base)
                       : or_zero(with_heights(v, e).min_content_height);
}

// The result is never below the recorded minimum: with a minimum of 120 and a maximum of 100, it
// is 120 before the inner shares are added.
int max_content(view& v, element& e, axis a, int base) {
    const layout_record& l = a == across ? with_widths(v, e) : with_heights(v, e);
    return a == across ? std::max(or_zero(l.min_content_width), or_zero(l.max_content_width)) +
                             get_horizontal_inner_shares(v, e, base)
                       : std::max(or_zero(l.min_content_height), or_zero(l.max_content_height));
}

int inner_insets(const element& e, axis a) {
    gool::insets inner = e.layout().inner_insets();
    return a == across ? inner.horizontal() : inner.vertical();
}

}  // namespace

int get_min_content_width(view& v, element& e, int base) { return min_content(v, e, across, base); }
int get_max_content_width(view& v, element& e, int base) { return max_content(v, e, across, base); }
int get_min_content_height(view& v, element& e) { return min_content(v, e, down, 0); }
int get_max_content_height(view& v, element& e) { return max_content(v, e, down, 0); }

// Tries another width and undoes it. The height has to be read before the old width returns,
// because laying out again changes the record; then both old sizes are set, the width first. If
// the width is the present one, nothing is laid out for the trial.
int get_content_height_at(view& v, element& e, int width) {
    const gool::size now = e.get_content_box(v).size();
    if (width != now.width) e.set_width(v, width);
    const int height = get_max_content_height(v, e);
    if (width != now.width) e.set_width(v, now.width), e.set_height(v, now.height);
    return height;
}

// Answers without laying out the content: from a definite length, from a share of a container of
// fixed height, or from a row that the box fills. In the last case outer insets and margins come
// off: 200 of room, 10 of insets and 20 of margins leave 170. A room of 0 counts as not fixed.
int find_definite_height(view& v, const element& e) {
    const size_v& height = e.used_style().height;
    if (height.is_definite_length()) return to_pixels(v, e, height, down, 0);
    const element* above = e.layout_parent();
    const int room = above ? get_fixed_height(v, *above) : 0;
    if (height.is_share() && room) return to_pixels(v, e, height, down, room);
    const bool fills = height.is_undefined_or_auto() && room && fills_its_row(*above, e);
    return fills ? room - e.layout().outer_insets().vertical() - e.layout().margins.vertical() : unset_int;
}

namespace {

// The side that is open follows the other one, in the proportions that the style names.
int size_by_ratio(view& v, element& e, axis a) {
    const style& s = e.used_style();
    if (!s.aspect_ratio.is_set()) return unset_int;
    // Below 0: only of what has none of its own.
    const bool is_picture = e.has_box() && (e.flow().code() == flow_code::image || e.flow().code() == flow_code::svg);
    if (s.aspect_ratio.or_default() < 0 && is_picture) return unset_int;
    const float ratio = std::abs(s.aspect_ratio.or_default());
    // The ratio is width over height, so a width of 300 at 1.5 gives a height of 200; adding 0.5
    // rounds to the nearest pixel. A width of 0 gives no answer.
    if (a == down) return e.layout().width > 0 ? int(float(e.layout().width) / ratio + 0.5f) : unset_int;
    int height = find_definite_height(v, e);
    if (!is_set(height)) return unset_int;
    // The limits apply to the height before it is turned into a width, and the minimum comes last
    // so that it wins. A height of 100 under a maximum of 80 gives a width of 120 at a ratio of
    // 1.5.
    if (s.max_height.is_definite_length()) height = std::min(height, to_pixels(v, e, s.max_height, down, 0));
    if (s.min_height.is_definite_length()) height = std::max(height, to_pixels(v, e, s.min_height, down, 0));
    return int(float(height) * ratio + 0.5f);
}

// Of a box that is as wide as its content unless it has proportions: then its height counts, or the limits of that.
int width_by_ratio(view& v, element& e, int width) {
    const style& s = e.used_style();
    if (!s.aspect_ratio.is_set()) return width;
    if (const int own = size_by_ratio(v, e, across); is_set(own)) return own;
    const float ratio = std::abs(s.aspect_ratio.or_default());
    // Turns a limit on the height into one on the width: a max-height of 100 at a ratio of 2
    // allows a width of 200. As above, the minimum is applied after the maximum.
    auto limit = [&](const size_v& height) { return int(float(to_pixels(v, e, height, down, 0)) * ratio + 0.5f); };
    if (s.max_height.is_definite_length()) width = std::min(width, limit(s.max_height));
    return s.min_height.is_definite_length() ? std::max(width, limit(s.min_height)) : width;
}

// Canvases and films keep their proportions when the style changes one side.
int keep_proportions(view& v, element& e, ctl& c, axis a, int size) {
    // Scales one natural side by how much the other has been stretched. A film of 300 by 150 whose
    // content is now 600 wide gets a height of 150 * 600 / 300 = 300. Without a natural other
    // side, or a known present one, the size stays as it is.
    if (!is_picture_of_behavior(e) || e.used_style().width.is_flex()) return size;
    const int now = a == down ? e.layout().width - inner_insets(e, across) : find_definite_height(v, e);
    int own = 0;
    const bool has_both = a == down ? c.intrinsic_width(v, e, own) : c.intrinsic_height(v, e, own);
    return has_both && own > 0 && is_set(now) && now > 0 ? mul_div(size, now, own) : size;
}

}  // namespace

bool is_picture_of_behavior(const element& e) { return e.tag == tag::canvas || e.tag == tag::video; }

int get_greatest_width_by_ratio(view& v, element& e) {
    const int own = get_behavior_size(v, e, across);
    if (is_set(own)) return own;
    // INT_MAX stands in for content of endless width. If it comes back unchanged, neither a height
    // nor a max-height bounds the width, and the answer is unset.
    const int most = width_by_ratio(v, e, INT_MAX);
    return most < INT_MAX ? most : unset_int;
}

// Asks in order of rank: the proportions in the style, then the behaviors until one knows a size,
// then the flow. Inner insets are added here only to what a behavior answers. Unset means that the
// box has no size of its own and has to be measured by its content.
int get_behavior_size(view& v, element& e, axis a) {
    if (int size = size_by_ratio(v, e, a); is_set(size)) return size;
    int size = 0;
    auto knows_size = [&](ctl& c) {
        if (!(a == across ? c.intrinsic_width(v, e, size) : c.intrinsic_height(v, e, size))) return false;
        size = keep_proportions(v, e, c, a, size) + inner_insets(e, a);
        return true;
    };
    if (any_behavior(e.behaviors(), knows_size)) return size;
    return e.has_box() && e.flow().get_natural_size(v, e, a == across, size) ? size : unset_int;
}

// ---- What the style asks for

namespace {

// A forced size stands above the style: the callers look for it first and skip the declared size
// when it is set.
int forced_size(const element& e, axis a) {
    const element_extras* extras = e.extras_if_any();
    return !extras ? unset_int : a == across ? extras->forced_width : extras->forced_height;
}

// Unset for springs, and for auto where no behavior has a word.
int definite_size(view& v, element& e, const size_v& length, axis a, int base) {
    if (!length.is_defined() || length.is_flex()) return unset_int;
    if (length.is_auto()) return get_behavior_size(v, e, a);
    const bool is_least = length.is(length_keyword::min_content);
    if (is_least || length.is(length_keyword::max_content)) {
        // Pictures and fields are their own content.
        if (const int own = get_behavior_size(v, e, a); is_set(own)) return own;
        const int content = is_least ? min_content(v, e, a, base) : max_content(v, e, a, base);
        // Limits on the height also bound a width taken from the content, if the style names
        // proportions.
        return a == across ? width_by_ratio(v, e, content) : content;
    }
    return to_pixels(v, e, length, a, base);
}

int overflow_along(const style& s, axis a) { return (a == across ? s.overflow_x : s.overflow_y).or_default(); }

// Content that neither scrolls nor is cut off makes its box at least as large as itself.
bool keeps_content_size(const element& e, axis a) {
    // A text block that marks its cut text may be narrower than its text, whatever its overflow
    // says. Otherwise only overflow::none holds a box to its content; with overflow::visible the
    // content may stick out.
    const style& s = e.used_style();
    if (a == across && e.is_text_block() && s.text_overflow.or_default() > text_overflow::clip) return false;
    return overflow_along(s, a) == overflow::none;
}

// A table's border goes around its cells, whatever size is asked of it.
bool encloses_content(const style& s) { return s.display == display::table || s.display == display::inline_table; }

// Finds the least size that the box can be given, inner insets included. A forced or declared size
// comes first, or else one from the content; then the minimum and the maximum of the style are
// applied, and last the content again, for boxes that must not be smaller than it.
int min_used_size(view& v, element& e, axis a, int base) {
    int content = min_content(v, e, a, base);
    const style& s = e.used_style();
    const size_v &declared = declared_size(s, a), &min = declared_min(s, a), &max = declared_max(s, a);
    auto size_or_content = [&](const size_v& length) {
        int size = definite_size(v, e, length, a, base);
        return length.is_auto() && !is_set(size) ? content : size;
    };

    int size = forced_size(e, a);
    // A max-content width with bounds may be squeezed into its room, so that only the least
    // content counts here, not the greatest.
    if (!is_set(size)) size = a == across && fits_its_room(declared) ? content : size_or_content(declared);
    int start = keeps_content_size(e, a) ? content : 0;
    if (!declared.is_defined() && !min.is_defined()) {
        // What scrolls or is cut off across can be as narrow as it must; nothing is too low for its lines.
        const bool may_shrink = a == across && overflow_along(s, a) > overflow::visible;
        int own = get_behavior_size(v, e, a);
        start = is_set(own) ? own : may_shrink ? 0 : content;
    }
    int result = std::max(is_set(size) ? size : start, inner_insets(e, a)), least = 0;
    if (min.is_defined()) {
        least = or_zero(size_or_content(min));
        // Without a size, or_zero gives 0, so a minimum of 0 or more replaces the start taken from
        // the content. The content returns at the end if the box has to keep to it.
        if (least >= or_zero(size)) result = least;
    }
    if (max.is_defined()) {
        // The limit is raised to the minimum, so that min beats max: a minimum of 200 and a
        // maximum of 150 give a limit of 200. A limit of 0 is ignored as unresolved, unless the
        // style really says zero.
        int limit = std::max(or_zero(size_or_content(max)), least);
        if ((limit || max.is_zero()) && limit < result) result = limit;
    }
    const bool is_least = keeps_content_size(e, a) && (!or_zero(size) || encloses_content(s));
    if (!max.is_share() && (!is_least || result >= content)) return result;
    // Pictures can be smaller than they are, and as small as a container that isn't known yet. So can boxes of a given
    // width, but for their content.
    if (is_set(get_behavior_size(v, e, a))) return max.is_share() && !base ? inner_insets(e, a) : result;
    if (max.is_share() && !base && a == across && is_set(size) && !is_set(forced_size(e, a)))
        return std::max({inner_insets(e, a), least, keeps_content_size(e, a) ? content : 0});
    return is_least ? std::max(result, content) : result;
}

// Finds the size that the box would like to have. It stays unset for springs, and for auto without
// a size of its own, unless a maximum gives a number; callers then fall back on the content.
int preferred_size(view& v, element& e, axis a, int base) {
    const style& s = e.used_style(v);
    const size_v &declared = declared_size(s, a), &min = declared_min(s, a), &max = declared_max(s, a);
    int size = forced_size(e, a);
    const bool of_content = !is_set(size) && declared.is_share() && !base && !e.is_view_root();
    if (!is_set(size)) {
        const int own = of_content ? get_behavior_size(v, e, a) : unset_int;
        // A percentage without a known container is taken of the box's own or greatest content
        // size: 50% of content 300 wide asks for 150.
        size = of_content ? to_pixels(v, e, declared, a, is_set(own) ? own : max_content(v, e, a, 0))
                          : definite_size(v, e, declared, a, base);
    }
    if (max.is_defined()) {
        int limit = definite_size(v, e, max, a, base);
        if (!is_set(limit)) return size;
        // A picture's own size is limited by it, and so is a share of the content; others may grow up to it.
        const bool is_natural = of_content || (is_set(size) && !is_set(forced_size(e, a)) && declared.is_auto());
        // A share of an unknown base would resolve to nothing and squeeze the box to 0, so it must
        // not act as an upper bound. With a known limit of 300, a declared width of 100 asks for
        // 300, while a picture 100 wide stays at 100.
        const bool is_unknown = max.is_share() && !base;
        size = is_natural && !is_unknown ? std::min(size, limit) : std::max(or_zero(size), limit);
    }
    if (is_set(size) && min.is_defined()) {
        int limit = definite_size(v, e, min, a, base);
        if (is_set(limit)) size = std::max(size, limit);
    }
    return size;
}

}  // namespace

int get_min_used_width(view& v, element& e, int base) { return min_used_size(v, e, across, base); }
int get_min_used_height(view& v, element& e, int base) { return min_used_size(v, e, down, base); }
int get_preferred_width(view& v, element& e, int base) { return preferred_size(v, e, across, base); }
int get_preferred_height(view& v, element& e, int base) { return preferred_size(v, e, down, base); }

// The range includes the outer extras and is kept in the record; an unset outer_min_width means
// that neither end has been found. Everything is resolved against a base of 0, as the container
// may itself be waiting for this range.
width_range get_width_range(view& v, element& e) {
    layout_record& l = e.layout();
    if (!is_set(l.outer_min_width)) {
        int extras = get_horizontal_outer_extras(v, e), preferred = get_preferred_width(v, e, 0);
        int least = get_min_used_width(v, e, 0) + extras;
        // What may grow up to a limit asks for its width only, or for its content.
        const style& s = e.used_style();
        const bool is_given = s.width.is_definite_length();
        const bool is_open =
            (s.width.is_undefined_or_auto() || s.width.is_intrinsic_keyword() || is_table_with_share(e)) &&
            !is_set(get_behavior_size(v, e, across));
        // Corrects the wish of preferred_size, which had grown to the maximum. A width of 100 with
        // a max-width of 300 asks for 100 again, though never for less than the least used width.
        // A percentage as maximum can't clamp yet, so the wish then stands alone.
        if ((is_given || is_open) && s.max_width.is_defined() && !is_set(forced_size(e, across))) {
            const int wish = is_given                                  ? to_pixels(v, e, s.width, across, 0)
                             : s.width.is(length_keyword::min_content) ? get_min_content_width(v, e)
                                                                       : get_max_content_width(v, e);
            preferred =
                std::max(s.max_width.is_share() ? wish : clamp_to_limits(v, e, across, wish, 0), least - extras);
        }
        int most = (is_set(preferred) ? preferred : get_max_content_width(v, e)) + extras;
        l.outer_min_width = least, l.outer_max_width = most;
    }
    return {l.outer_min_width, l.outer_max_width};
}

// Spare width is reported only where the content decides the width. A declared width, a limit or a
// size of its own makes it 0, since the box couldn't use the room.
float get_spare_width(view& v, element& e) {
    const float spare = e.layout().spare_width;
    if (spare <= 0) return 0;
    const style& s = e.used_style();
    const bool is_open = s.width.is_undefined_or_auto() || s.width.is(length_keyword::max_content);
    if (!is_open || s.min_width.is_defined() || s.max_width.is_defined()) return 0;
    const bool may_have_own = e.behaviors() || s.aspect_ratio.is_set();
    return may_have_own && is_set(get_behavior_size(v, e, across)) ? 0 : spare;
}

int get_outer_min_width(view& v, element& e) {
    return e.float_side(v) ? 0 : get_min_used_width(v, e, 0) + get_horizontal_outer_extras(v, e);
}

bool is_table_with_share(const element& e) { return e.tag == tag::table && e.used_style().width.is_flex(); }
bool fits_its_room(const size_v& width) { return width.is(length_keyword::max_content) && width.has_bounds(); }

int get_declared_width(view& v, element& e) {
    const style& s = e.used_style(v);
    if (int forced = forced_size(e, across); is_set(forced)) return forced;
    int base = get_container_size(v, e).width;
    return or_zero(definite_size(v, e, s.width.is_defined() ? s.width : s.min_width, across, base));
}

int get_declared_height(view& v, element& e) {
    const style& s = e.used_style(v);
    if (int forced = forced_size(e, down); is_set(forced)) return forced;
    if (s.height.is_defined()) return or_zero(definite_size(v, e, s.height, down, 0));
    return std::max(or_zero(definite_size(v, e, s.min_height, down, 0)), get_min_content_height(v, e));
}

// A declared width is already contained in the least one, so that one is returned. Otherwise the
// box takes its preferred width as far as the room allows: of 400 preferred in a room of 300 with
// 20 of extras, it gets 280, but not less than the least. The insets are computed for this room
// before the extras are read.
int get_width_in_container(view& v, element& e) {
    gool::size room = get_container_size(v, e);
    int least = get_min_used_width(v, e, room.width);
    if (!e.used_style().width.is_undefined_or_auto()) return least;
    compute_horizontal_insets(v, e, room);
    int preferred = get_preferred_width(v, e, room.width);
    if (!is_set(preferred)) preferred = get_max_content_width(v, e, room.width);
    if (least >= preferred) return least;
    return std::min(preferred, std::max(least, room.width - get_horizontal_inner_extras(v, e)));
}

int get_shrink_to_fit_width(view& v, element& e, int base, int taken) {
    const int container = base ? base : get_container_size(v, e).width;
    const int least = get_min_content_width(v, e, container), most = get_max_content_width(v, e, container);
    compute_horizontal_insets(v, e, {container, 0});  // measuring it forgets them
    const layout_record& l = e.layout();
    const style& s = e.used_style();
    const int room = container - taken - l.margins.horizontal() - l.outer_insets().horizontal();
    const bool has_share = is_table_with_share(e);

    // The content fills the room between its own bounds: with 80 at least and 500 at most, a room
    // of 300 gives 300 and a room of 50 gives 80. The branches below replace this, and a forced
    // width goes before all of them.
    int width = std::max(least, std::min(most, room));
    if (int forced = forced_size(e, across); is_set(forced))
        width = forced;
    else if (has_share)
        width = share_alone(room, s.width.flex_weight());
    else if (s.width.is_flex())
        width = s.is_scrollable_x() ? 0 : least;
    else if (int declared = definite_size(v, e, s.width, across, base); is_set(declared) && !fits_its_room(s.width))
        width = declared;
    else if (s.aspect_ratio.is_set())
        width = std::max(keeps_content_size(e, across) && !s.min_width.is_defined() ? least : 0,
                         width_by_ratio(v, e, width));

    int min = definite_size(v, e, s.min_width, across, base);
    if (s.min_width.is_auto() && !is_set(min)) min = least;
    int max = definite_size(v, e, s.max_width, across, base);
    if (s.max_width.is_auto()) max = room;
    // A floating spring has no line to stretch in, so its greatest content width becomes the
    // limit. The minimum is applied after the maximum and wins over it.
    if (!s.max_width.is_defined()) max = s.width.is_flex() && !has_share && e.float_side(v) ? most : INT_MAX;
    width = std::max(or_zero(min), std::min(is_set(max) ? max : INT_MAX, width));
    return encloses_content(s) && keeps_content_size(e, across) ? std::max(width, least) : width;
}

// The minimum and the inner insets win over the maximum: 500 with a maximum of 300 and a minimum
// of 350 becomes 350.
int clamp_to_limits(view& v, element& e, axis a, int size, int base) {
    const style& s = e.used_style(v);
    const bool is_open = declared_max(s, a).is_share() && !base;  // a share of what isn't known yet
    const int min = definite_size(v, e, declared_min(s, a), a, base);
    const int max = is_open ? unset_int : definite_size(v, e, declared_max(s, a), a, base);
    return std::max({is_set(max) ? std::min(size, max) : size, or_zero(min), inner_insets(e, a)});
}

static bool may_be_lower_than_content(const style& s) {
    return s.min_height.is_definite_length() || s.overflow_y.or_default() > overflow::visible;
}

// Starts from the content and a horizontal scrollbar, lets a forced or declared height or the
// box's own size replace that, and then applies the limits. The heights must be measured first, as
// with_heights may lay out the content.
int get_used_height(view& v, element& e, gool::size container) {
    const layout_record& l = with_heights(v, e);
    const style& s = e.used_style();
    int content = or_zero(l.min_content_height), most = get_max_content_height(v, e);
    int least = inner_insets(e, down), limit = INT_MAX;
    // Tells which lengths give no number here. A percentage is among them while the container has
    // no height, except for the root of a view.
    auto follows_content = [&](const size_v& length) {
        return !length.is_defined() || length.is_intrinsic_keyword() || length.is_flex() ||
               (length.is_share() && !container.height && !e.is_view_root());
    };

    int height = content + get_horizontal_bar_height(v, e);
    if (int forced = forced_size(e, down); is_set(forced)) {
        height = forced;
    } else if (!follows_content(s.height)) {
        height = to_pixels(v, e, s.height, down, container.height);
        if (encloses_content(s) && keeps_content_size(e, down)) height = std::max(height, content);
    } else if (s.height.is_undefined_or_auto() || s.height.is_share() ||
               (s.aspect_ratio.is_set() && !s.height.is_flex())) {
        // What scrolls can be lower than its content.
        if (int own = get_behavior_size(v, e, down); is_set(own))
            // In given proportions, a least height of its own has the same effect.
            height = s.is_scrollable_y() || (s.aspect_ratio.is_set() && may_be_lower_than_content(s))
                         ? own
                         : std::max(own, height);
    } else if (s.height.is_flex()) {
        if (e.float_side(v)) limit = most;
        // A pane that scrolls needs nothing for itself: it takes what its container can spare.
        if (s.is_scrollable_y()) height = least;
    }
    if (s.min_height.is(length_keyword::max_content))
        least = most;
    else if (s.min_height.is_intrinsic_keyword())
        least = content;
    else if (!follows_content(s.min_height))
        least = to_pixels(v, e, s.min_height, down, container.height);
    if (s.max_height.is(length_keyword::min_content))
        limit = content;
    else if (s.max_height.is_intrinsic_keyword())
        limit = most;
    else if (!follows_content(s.max_height))
        limit = to_pixels(v, e, s.max_height, down, container.height);
    // The least height wins when the limits contradict each other: 120 at least and 100 at most
    // give 120.
    return least >= limit ? least : std::max(least, std::min(limit, height));
}

int get_used_max_height(view& v, element& e, gool::size container) {
    const size_v& max = e.used_style(v).max_height;
    if (max.is_share() && !container.height) return unset_int;
    return definite_size(v, e, max, down, container.height);
}

// ---- What percentages refer to

gool::size get_client_size(const element& e) {
    const layout_record& l = e.layout();
    gool::insets taken = l.inner_insets() + l.scrollbar_room();
    return {l.width - taken.horizontal(), l.height - taken.vertical()};
}

const element& get_sized_block(const element& e) {
    const element* block = &e;
    while (block->tag == tag::text && block->is_made_for_layout()) block = block->owner();
    return *block;
}

// Gives the content height that percentages inside the box can refer to, or 0 if it isn't fixed.
// Column sheets pass the question on to their container. A height of 300 with a maximum of 200 and
// 20 of inner insets gives 180.
int get_fixed_height(view& v, const element& box) {
    const element& e = get_sized_block(box);
    if (is_column_sheet(e)) return get_fixed_height(v, *e.layout_parent());
    const size_v& height = e.used_style().height;
    if (!height.is_definite_length()) return 0;
    const style& s = e.used_style();
    int limited = to_pixels(v, e, height, down, 0);
    if (s.max_height.is_definite_length()) limited = std::min(limited, to_pixels(v, e, s.max_height, down, 0));
    if (s.min_height.is_definite_length()) limited = std::max(limited, to_pixels(v, e, s.min_height, down, 0));
    return std::max(0, limited - e.layout().inner_insets().vertical());
}

bool is_inline_around_blocks(const element& e) {
    const style& s = e.used_style();
    return s.rare.is_set() && s.rare->was_inline.is_set() && e.has_box() && !e.is_text_block();
}

// Decides from styles alone, climbing while the answer depends on the container. Percentages, and
// auto heights in flexible columns or filled rows, are as definite as the container. An absolute
// box with auto height needs both top and bottom. The climb ends with true at the document, the
// body or a box without a container.
bool has_definite_height(const element& e) {
    const style& s = e.used_style();
    const element* around = e.layout_parent();
    if (e.is_document() || e.tag == tag::body || !around) return true;
    if (s.height.is_share()) return has_definite_height(*around);
    if (!s.height.is_undefined_or_auto()) return !s.height.is_intrinsic_keyword();
    if (s.position.or_default() >= position::absolute)
        return !s.top.is_undefined_or_auto() && !s.bottom.is_undefined_or_auto();
    if (around->flow().code() == flow_code::w3grid) return true;
    return (is_flexible_column(*around) || fills_its_row(*around, e)) && has_definite_height(*around);
}

gool::size get_container_size(view& v, const element& e) {
    const element* container = e.is_view_root() ? nullptr : e.layout_parent();
    return container ? get_client_size(*container) : v.client_size();
}

namespace {

int percentage_base(view& v, element& e, axis a) {
    element* container = e.layout_parent();
    if (!container) return content_size(e.layout(), a);
    const style& s = e.used_style(v);
    const size_v& declared = declared_size(s, a);
    int above = unset_int;
    auto container_base = [&] {
        // The climb to the containers happens only if a length needs it, and its result is kept
        // for the size and both limits.
        if (!is_set(above)) above = percentage_base(v, *container, a);
        return above;
    };
    auto resolved = [&](const size_v& length) {
        return to_pixels(v, e, length, a, length.is_share() ? container_base() : 0);
    };

    const layout_record& l = e.layout();
    int size;
    if (!declared.is_undefined_or_auto() && !declared.is_flex())
        size = resolved(declared);
    else if (content_size(l, a) && l.has_intrinsic_widths() && !s.is_intrinsically_sized())
        size = content_size(l, a);
    else
        size = container_base();
    // The limits may be percentages too: with a container base of 400, a width of 50% gives 200,
    // and a max-width of 25% lowers it to 100. The minimum comes last and wins.
    if (declared_max(s, a).is_defined()) size = std::min(size, resolved(declared_max(s, a)));
    if (declared_min(s, a).is_defined()) size = std::max(size, resolved(declared_min(s, a)));
    return size;
}

}  // namespace

int get_percentage_base_width(view& v, element& e) { return percentage_base(v, e, across); }
int get_percentage_base_height(view& v, element& e) { return percentage_base(v, e, down); }

}  // namespace html::layout
