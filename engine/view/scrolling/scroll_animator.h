// Smooth scrolling: towards a place, or with a speed that dies away.
#pragma once

#include "style/animation/animation.h"

namespace html {

// Each axis moves on its own. An element has one of these at a time; a list that loads more as it is scrolled brings
// its own.
class scroll_animator : public tool::resource_x<scroll_animator, animation> {
public:
    std::string_view class_name() const override { return "html.scroll_animator"; }
    std::string_view name() const override { return "scrollAnimation"; }

    // With the element's running animation, or a new one.
    static void scroll_to_x(view&, element&, int x);
    static void scroll_to_y(view&, element&, int y);
    static void fling_x(view&, element&, float velocity, int input_kind);
    static void fling_y(view&, element&, float velocity, int input_kind);

    // Content that a finger has pulled beyond its end glides back.
    static void snap_back(view&, element&);

    int start(view&, element&, const style& now, const style& before) override;
    int step(view&, element&, int64_t now) override;
    void notify_finished(view&, element&) override;

    gool::point target(const element&) const;  // where it comes to rest, as far as that is known
    // Content has come or gone above what is seen, which stands there now.
    void content_moved(int down) {
        for (int* at : {&y_.target, &y_.from, &y_.to, &shown_.y}) *at += down;
    }

protected:
    // Each answers whether it has put more content there, so that the scrolling can go on.
    virtual bool at_left_edge(view&, element&) { return false; }
    virtual bool at_right_edge(view&, element&) { return false; }
    virtual bool at_top_edge(view&, element&) { return false; }
    virtual bool at_bottom_edge(view&, element&) { return false; }
    virtual void notify_scrolled(view&, element&, gool::point distance);

private:
    enum class mode { idle, fling, target };
    // Its steps are 16 ms long, however many frames there are: between their ends the content moves evenly.
    struct axis {
        scroll_animator::mode mode = mode::idle;
        int target = 0;
        float velocity = 0;
        int from = 0, to = 0;  // in the step that it is in
    };

    static tool::handle<scroll_animator> find(view&, element&, bool& is_new);
    template <class Change>
    static void change_axis(view&, element&, bool vertical, Change&&);
    void set_velocity(axis&, float velocity, int input_kind);
    bool begin_step(view&, element&);
    int plan(view&, element&, bool vertical, int from);
    int fling(view&, element&, bool vertical, int from);
    int approach(view&, element&, bool vertical, int from);
    int fit(view&, element&, bool vertical, int wanted);
    void show(view&, element&, gool::point);

    axis x_, y_;
    int64_t step_began_ = 0;
    gool::point shown_;
    bool is_direct_ = false;  // a finger moves the content itself
    float friction_ = 0.86f;
};

}  // namespace html
