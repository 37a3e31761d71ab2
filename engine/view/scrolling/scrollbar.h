// A bar that shows how far an element is scrolled along one axis.
#pragma once

#include "dom/element.h"
#include "style/computed_style.h"

#include <array>

namespace html {

class event_mouse;

// Its parts look as the set that the element's style names for the bar wants it.
class scrollbar : public tool::resource_x<scrollbar> {
public:
    // By the numbers that hosts know them by.
    enum part : int { base, next, prev, slider, prev_page, next_page, corner, back, part_count };
    enum class kind {
        bar,
        indicator  // lies over the content, without buttons, while the mouse is over the element
    };

    // Content aligned to its end is counted from there: it stays at its end while it grows.
    scrollbar(bool vertical, bool counts_from_end, kind = kind::bar);

    // A page of the content, which goes from min to max, can be seen at once.
    void set_range(int min, int max, int page);
    // Content that comes only when it is scrolled to: the bar counts it, before and behind the rest.
    void set_surroundings(int before, int after) { before_ = before, after_ = after; }
    bool can_scroll() const { return page_ < whole(); }
    bool counts_from_end() const { return counts_from_end_; }
    int position() const;
    // Within the range, unless the content may be drawn beyond its ends.
    void set_position(int64_t, bool may_exceed = false);
    int step() const { return std::min(std::max(page_ / 12, 10), page_); }

    // Places the parts. The box is in the element's coordinates.
    void lay_out(view&, element&, const gool::rect& box);
    const gool::rect& box() const { return box_; }
    gool::rect part_box(part) const;
    part part_at(gool::point) const;
    bool is_overlay() const { return kind_ == kind::indicator; }
    int thickness(view&, element&);

    // ---- scrollbar_mouse.cpp. What it is pressed for, it asks of the element by scroll events.
    bool handle_mouse(view&, element&, event_mouse&);

    // Of an indicator: from 0, a thin mark, to a bar that can be pressed.
    static constexpr int full_width = 9;
    int unfolded = 0;
    bool is_pressed() const { return pressed_; }

    void draw(view&, element&, gool::graphics&, gool::point origin);
    void draw_part(view&, element&, gool::graphics&, part, const gool::rect& where);

    // Of a control that is the bar of another element: that one has scrolled, or has another size.
    virtual void on_mirrored() {}

protected:
    // By a scroll_code; for "position", it tells where to.
    virtual void notify(view&, element&, int scroll_code, int position = 0);

private:
    void press(view&, element&, part);
    void drag(view&, element&, int to);
    void set_hot(view&, element&, part, bool pressed);
    // The page's own units may reach to the ends of an int: sums of them need more room.
    int64_t whole() const { return int64_t(max_) - min_ + before_ + after_; }
    int64_t last() const { return int64_t(max_) - page_; }
    int along(gool::point p) const { return vertical_ ? p.y - box_.top : p.x - box_.left; }

    void draw_indicator(view&, element&, gool::graphics&, gool::point origin);
    void update_styles(view&, element&);
    uint64_t state_of(part) const;
    int length_of(view&, element&, part, const size_v& along, int otherwise) const;
    gool::rect stretch(int from, int to) const;  // of the box, along its axis

    const bool vertical_, counts_from_end_;
    const kind kind_;
    int min_ = 0, max_ = 100, page_ = 10;
    int before_ = 0, after_ = 0;
    int64_t distance_ = 0;  // from min, or from the end
    part hot_part_ = base;
    bool pressed_ = false;
    int grabbed_at_ = 0;  // from where the slider begins

    gool::rect box_;
    int prev_length_ = 0, next_length_ = 0, slider_start_ = 0, slider_length_ = 0;  // no slider: 0
    // What the styles of the parts follow from.
    struct look {
        tool::handle<tool::resource> set;
        tool::handle<const style> of_element;  // whose variables they use
        size_t rules = 0;
        int media_generation = 0;
        bool can_scroll = false, pressed = false;
        part hot_part = base;
        bool operator==(const look&) const = default;
    };
    look look_;
    std::array<tool::handle<const style>, part_count> styles_;
    tool::handle<element> painted_part_;  // takes the style and the size of each part in turn
};

}  // namespace html
