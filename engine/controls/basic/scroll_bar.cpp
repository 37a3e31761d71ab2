/*
 * Puts a scrollbar into an element of its own and connects it in one of two ways. With a target,
 * the bar is handed to that element as its external scroll bar, and scroll events are passed on to
 * it. Without one, the control keeps the range itself, moves the bar and posts a change event.
 * Both share the same bar_, which attached() creates and the other methods rely on.
 */
#include "controls/basic/scroll_bar.h"

#include "foundation/scope.h"
#include "layout/used_sizes.h"
#include "style/length.h"
#include "view/events/script_members.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// Told by the element that it scrolls.
class standing_bar final : public scrollbar {
public:
    standing_bar(element& e, bool vertical) : scrollbar(vertical, false), shown_by_(&e) {}
    // The bar is drawn by its own element, not by the one it scrolls, so that element has to be
    // drawn again. It may have left its view by now.
    void on_mirrored() override {
        element* e = shown_by_.get();
        if (e && e->view()) e->view()->refresh_element(*e);
    }

private:
    const tool::weak_handle<element> shown_by_;
};

}  // namespace

bool scrollbar_ctl::attached(view& v, element& e) {
    is_vertical_ = e.get_attribute(attr::type) == u"vscrollbar";
    bar_ = new standing_bar(e, is_vertical_);
    bar_->set_range(min_, max_, page_);
    element* target = e.get_for_target();
    // The element itself as target means that there is no other: it then works with its own range
    // and position.
    if (target == &e) return true;
    target_ = target;
    set_external_scrollbar(v, *target, is_vertical_, bar_);
    return true;
}

void scrollbar_ctl::detached(view* v, element&) {
    const tool::handle<element> target = target_.lock();
    // The target may be gone before its bar. If it is still there, it has to let go of this one.
    if (v && target) set_external_scrollbar(*v, *target, is_vertical_, nullptr);
}

// ---- The position

void scrollbar_ctl::lay_out(view& v, element& e) {
    bar_->lay_out(v, e, gool::rect::at({}, {e.layout().width, e.layout().height}));
    v.refresh_element(e);
}

void scrollbar_ctl::on_size(view& v, element& e) { lay_out(v, e); }

void scrollbar_ctl::move_to(view& v, element& e, int64_t position, bool may_exceed) {
    // The position has to be set first, so that the layout places the parts of the bar for the new
    // one.
    bar_->set_position(position, may_exceed);
    lay_out(v, e);
}

bool scrollbar_ctl::get_value(view&, element&, tool::value& value) {
    value = bar_->position();
    return true;
}

bool scrollbar_ctl::set_value(view& v, element& e, const tool::value& value) {
    move_to(v, e, value.get_int(), false);
    return true;
}

// ---- What it looks like

bool scrollbar_ctl::intrinsic_width(view& v, element& e, int& width) {
    if (is_vertical_) width = bar_->thickness(v, e);
    // Only the thickness comes from the bar. False leaves the length to the usual layout.
    return is_vertical_;
}

bool scrollbar_ctl::intrinsic_height(view& v, element& e, int& height) {
    if (!is_vertical_) height = bar_->thickness(v, e);
    return !is_vertical_;
}

bool scrollbar_ctl::draw_content(view& v, element& e, gool::graphics& g, gool::point origin) {
    bar_->draw(v, e, g, origin);
    return true;
}

// ---- What the user does

bool scrollbar_ctl::handle_mouse(view& v, element& e, event_mouse& m) { return bar_->handle_mouse(v, e, m); }

bool scrollbar_ctl::handle_scroll(view& v, element& e, event_scroll& s) {
    // The target may send the event back here, as when two bars name each other. While it is being
    // asked, this bar refuses, which ends the circle.
    if (s.is_sinking() || is_asking_) return false;
    if (const tool::handle<element> target = target_.lock()) {
        const tool::auto_state asking(is_asking_, true);
        return target->handle_event(v, s);
    }
    // In 64 bits, so that a step from a position near the limit of an int doesn't overflow.
    int64_t to = bar_->position();
    switch (s.code()) {
        case scroll_code::home: to = min_; break;
        case scroll_code::end: to = max_; break;
        case scroll_code::step_plus: to += step_; break;
        case scroll_code::step_minus: to -= step_; break;
        case scroll_code::page_plus: to += page_; break;
        case scroll_code::page_minus: to -= page_; break;
        case scroll_code::position: to = s.to; break;
        default: return false;
    }
    // Scrolling by the user never asks to exceed the range, even when overscroll is on; scripts
    // may do so then.
    move_to(v, e, to, false);
    // Compared with the last position asked for, so the same one twice in a row is reported once.
    // The event is posted, so its handlers run after the bar has moved.
    if (std::exchange(last_reported_, to) != to)
        v.post_event(event_behavior(&e, &e, behavior_code::change, s.code()), true);
    return true;
}

// ---- Scripts

namespace {

using bar = scrollbar_ctl;

// The five arguments of "values" are position, min, max, page and step. The last four can be read
// one by one but are set only together.
constexpr script_member rows[] = {
    script_method<&bar::set_values>("values", 5),
    script_property<&bar::get_position, &bar::set_position>("position"),
    script_property<&bar::get_overscroll, &bar::set_overscroll>("overscroll"),
    script_property<&bar::get_min>("min"),
    script_property<&bar::get_max>("max"),
    script_property<&bar::get_page>("page"),
    script_property<&bar::get_step>("step"),
};
constinit const script_members bar_members{"scrollbar", rows};

}  // namespace

const script_members* scrollbar_ctl::members() const { return &bar_members; }

tool::value scrollbar_ctl::set_values(view& v, element& e, tool::slice<tool::value> a) {
    // Missing arguments count as 0 and don't keep the old value: values(10, 0, 200) leaves page
    // and step at 0.
    auto read = [&](size_t i) { return i < a.size() ? a[i].get_int() : 0; };
    min_ = read(1), max_ = read(2), page_ = read(3), step_ = read(4);
    // The range goes first, because the new position is meant for it and not for the old one.
    bar_->set_range(min_, max_, page_);
    move_to(v, e, read(0), may_exceed_);
    return true;
}

void scrollbar_ctl::set_position(view& v, element& e, const tool::value& position) {
    move_to(v, e, position.get_int(), may_exceed_);
}

}  // namespace html::behavior
