/*
 * Finds the box of a popup by laying one of its nine points on one of its owner's, then pushing
 * the result into the room. The points are numbered as on a number pad, from 1 at the bottom left
 * to 9 at the top right. Where the push would move the popup along the axis that leads away from
 * the owner, a second position is tried, and that one is kept however it fits. Nothing is stored:
 * the same space and code give the same place.
 */
#include "view/popups/placement.h"

#include <iterator>

namespace html {

namespace {

enum class fits { always, across, down };

// The popup at this point of the owner, with its own point there.
struct attempt {
    int popup_point, owner_point;
    fits test;     // on this axis it mustn't be pushed back into the room
    int fallback;  // otherwise this one counts
    const char16_t *vertical, *horizontal;
};

gool::rect place(const popup_space& s, int popup_point, int owner_point) {
    return gool::rect::at({}, s.popup)
        .origin_for_anchor(gool::anchor(popup_point), s.owner.point_of(gool::anchor(owner_point)));
}

// Only the tested axis matters: a popup below its owner may slide sideways, but once pushed up it
// would cover the owner.
bool is_kept(fits test, const gool::rect& wanted, const gool::rect& now) {
    return test == fits::always || (test == fits::across ? wanted.left == now.left : wanted.top == now.top);
}

// Swaps the left and right columns: 7 and 9, 4 and 6, 1 and 3; the middle column stays.
constexpr int mirrored(int point) { return point % 3 == 0 ? point - 2 : point % 3 == 1 ? point + 2 : point; }

// The code is the row's position counted from 1, so the order must stay. Each fallback lies across
// the owner: 1, "top-left", leads to 9, "bottom-left".
constexpr struct {
    const char16_t* name;
    int popup_point, owner_point;
    int fallback;
} attachments[] = {{u"top-left", 1, 7, 9},     {u"top-center", 2, 8, 8},    {u"top-right", 3, 9, 7},
                   {u"right-top", 7, 9, 12},   {u"right-middle", 4, 6, 11}, {u"right-bottom", 1, 3, 10},
                   {u"bottom-right", 9, 3, 3}, {u"bottom-center", 8, 2, 2}, {u"bottom-left", 7, 1, 1},
                   {u"left-bottom", 3, 1, 6},  {u"left-middle", 6, 4, 5},   {u"left-top", 9, 7, 4}};

// Left and right change places where the owner is written from the right.
constexpr struct {
    // Rows with fits::always are kept at once, so their fallback of 0 is not looked up.
    int code;
    attempt how;
} sides[] = {
    {2, {7, 1, fits::always, 0, u"at-bottom", u"at-left"}},    {8, {1, 7, fits::always, 0, u"at-top", u"at-left"}},
    {4, {6, 4, fits::across, 6, u"at-center", u"at-left"}},    {6, {4, 6, fits::across, 4, u"at-center", u"at-right"}},
    {18, {7, 1, fits::down, 8, u"at-bottom", u"at-left"}},     {20, {6, 4, fits::across, 22, u"at-middle", u"at-left"}},
    {22, {4, 6, fits::across, 20, u"at-middle", u"at-right"}}, {23, {9, 7, fits::across, 25, u"at-top", u"at-left"}},
    {24, {1, 7, fits::down, 2, u"at-top", u"at-left"}},        {25, {7, 9, fits::across, 23, u"at-top", u"at-right"}},
};

const attempt* find_side(int code) {
    for (const auto& side : sides) {
        if (side.code == code) return &side.how;
    }
    return nullptr;
}

}  // namespace

placed_popup place_by_points(const popup_space& s, int owner_point, int popup_point) {
    return {place(s, popup_point, owner_point).move_inside(s.room)};
}

// The code must be from 1 to 12, as it indexes the table directly. With the owner's top at 10, a
// popup 40 high for code 1 wants to start at -30; a room that begins at 0 pushes it down, so code
// 9 puts it below.
placed_popup place_attached(const popup_space& s, int attachment) {
    auto try_one = [&](int code, bool& is_good) {
        const auto& row = attachments[code - 1];
        const bool is_above_or_below = code <= 3 || (code >= 7 && code <= 9);
        const gool::rect wanted = place(s, row.popup_point, row.owner_point), now = wanted.move_inside(s.room);
        is_good = is_kept(is_above_or_below ? fits::down : fits::across, wanted, now);
        return placed_popup{now, row.name};
    };
    bool is_good;
    const placed_popup first = try_one(attachment, is_good);
    return is_good ? first : try_one(attachments[attachment - 1].fallback, is_good);
}

// A code outside the table is a point for both: 5 lays centre on centre.
placed_popup place_beside(const popup_space& s, int code) {
    const attempt* how = find_side(code);
    if (!how) return place_by_points(s, code, code);
    // Two rounds at most: the second takes its place untested, or two sides that name each other
    // would alternate forever.
    for (bool is_last = false;; is_last = true) {
        auto point = [&](int of) { return s.is_rtl ? mirrored(of) : of; };
        const gool::rect wanted = place(s, point(how->popup_point), point(how->owner_point)),
                         now = wanted.move_inside(s.room);
        if (is_last || is_kept(how->test, wanted, now)) {
            // The fourth letter tells "at-left" from "at-right"; from right to left the word is
            // turned round, as the points were.
            const bool is_left = (how->horizontal[3] == u'l') != s.is_rtl;
            return {now, nullptr, how->vertical, is_left ? u"at-left" : u"at-right"};
        }
        how = find_side(how->fallback);
    }
}

}  // namespace html
