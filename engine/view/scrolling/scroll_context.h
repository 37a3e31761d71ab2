// How far the content of an element is scrolled, and the bars that show it.
#pragma once

#include "view/scrolling/scrollbar.h"

#include <vector>

namespace html {

// A part of the layout record of each element that has ever been scrolled or shown a bar.
class scroll_ctx {
public:
    gool::point position;  // of the content's part that can be seen first
    // At the end of the last update, or since it was scrolled. A pass that only measures may give the element the
    // height of its content: there is nothing to scroll then, and its place would be lost.
    gool::point seen;
    struct seen_thing {
        tool::weak_handle<element> what;
        int at = 0;     // below the top of the list
        int depth = 0;  // 0 for what stands in the list itself
    };
    std::vector<seen_thing> seen_first;        // likewise; view/scrolling/kept_places.h
    seen_thing written_in;                     // the field that has the focus, if it is seen in the list
    bool has_moved = false, is_noted = false;  // since that update
    tool::handle<scrollbar> vertical, horizontal;
    tool::handle<scrollbar> external_vertical, external_horizontal;  // which stand elsewhere, in the place of these
    gool::insets room_for_bars;                                      // that they take from the content
    int before = 0, after = 0;                                       // content down the page that isn't there yet
    gool::rect hanging;  // how far boxes reach out of those in it; 0 on sides where none does
    bool updating = false;
    bool content_changed = false;  // since the bars were looked at

    // Bars that come or go have the content laid out again. In boxes in boxes that scroll, each would do so twice as
    // often as the one around it: after some changes in one pass of layout, bars only come.
    bool keeps_bars();
    void note_change() { ++changes_; }

private:
    unsigned pass_ = 0;
    int changes_ = 0;  // in that pass
};

// The content that can be scrolled to, and how much of it can be seen at once.
struct scroll_info {
    gool::rect content;
    gool::size page;
};
scroll_info get_scroll_info(view&, element&);
gool::point get_scroll_position(const element&);
// Brought into the range; with elastic, content goes a little beyond its ends.
gool::point fit_scroll_position(view&, element&, gool::point, bool elastic);
// Answers whether anything moved.
bool set_scroll_position(view&, element&, gool::point, bool elastic = false);
bool show_scroll_position(view&, element&, gool::point);  // wherever that is

// A control becomes the element's bar; null gives it its own one back.
void set_external_scrollbar(view&, element&, bool vertical, tool::handle<scrollbar>);

// How much there is above and below the content that an element holds at the moment.
void set_surroundings(view&, element&, int before, int after);

void paint_scrollbars(view&, element&, gool::graphics&, gool::point origin);

namespace layout {

// Of content that is likely to need one. Else it would first be laid out without, and then again beside the bar.
void expect_scrollbar(view&, element&);

}  // namespace layout

}  // namespace html
