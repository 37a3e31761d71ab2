/*
 * Scrolls the content of an element by one pixel per step, for as long as its settings or the
 * mouse want it. attached() reads the attributes and makes the element scrollable along one axis,
 * and the first drawing starts an animation that calls step() again and again. step() moves the
 * scroll position and answers with the delay until the next call, so speed is a matter of delay
 * and not of distance. handle_mouse() only stores a wanted speed in steered_, which step() prefers
 * to the element's own speed and direction.
 */
#include "controls/basic/marquee.h"

#include "css/property_registry.h"
#include "layout/layout_flow.h"
#include "style/animation/animation.h"
#include "style/computed_style.h"
#include "style/declared_properties.h"
#include "style/style_codes.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

#include <algorithm>

namespace html::behavior {

// It holds the control, and the control holds it in running_. detached() breaks this circle by
// letting go of running_.
class marquee_animation final : public tool::resource_x<marquee_animation, animation> {
public:
    explicit marquee_animation(marquee_ctl& control) : control_(&control) {}
    std::string_view name() const override { return "marquee"; }
    int start(view&, element&, const style&, const style&) override { return 16; }
    int step(view& v, element& e, int64_t) override { return control_->step(v, e); }

private:
    const tool::handle<marquee_ctl> control_;
};

namespace {

tool::ustring setting(const element& e, int name) {
    tool::ustring text;
    e.resolve_attribute(name, text);
    return text;
}

// The sign is dropped, as it only tells the direction. Speed 1 waits 48 ms, 2 waits 32 and 3 waits
// 16.
int delay_of(int speed) { return 16 * (4 - std::clamp(std::abs(speed), 1, 3)); }

}  // namespace

marquee_ctl::marquee_ctl() : ctl(unsigned(event_group::mouse) | draw) {}
marquee_ctl::~marquee_ctl() = default;

void marquee_ctl::read_settings(element& e) {
    static const int axis = attr::id_of_name("marquee"), direction = attr::id_of_name("marquee-direction"),
                     speed = attr::id_of_name("marquee-speed"), count = attr::id_of_name("marquee-play-count"),
                     style = attr::id_of_name("marquee-style");
    const tool::ustring wanted_axis = setting(e, axis), wanted_speed = setting(e, speed),
                        wanted_count = setting(e, count), wanted_style = setting(e, style);
    const int flow = e.used_style().flow.or_default();
    // A named axis wins. Without one, it runs horizontally if the content flows that way or if
    // overflow_y doesn't go beyond visible.
    is_horizontal_ =
        wanted_axis == u"horizontal" ||
        (wanted_axis != u"vertical" && (flow == flow_code::horizontal || flow == flow_code::horizontal_wrap ||
                                        e.used_style().overflow_y.or_default() <= overflow::visible));
    is_forward_ = setting(e, direction) != u"reverse";
    speed_ = wanted_speed == u"slow" ? 1 : wanted_speed == u"fast" ? 3 : 2;
    manner_ = wanted_style == u"slide"       ? manner::slide
              : wanted_style == u"alternate" ? manner::alternate
                                             : manner::scroll;
    // Otherwise play_count_ stays empty, and step() uses its own limit.
    if (!wanted_count.is_empty() && wanted_count != u"infinite")
        play_count_ = tool::value::parse(wanted_count).get_int();
}

bool marquee_ctl::attached(view& v, element& e) {
    read_settings(e);
    e.edit_runtime_style(&v, [&](style_prop_map& own) {
        const int property = int(is_horizontal_ ? css_property_id::overflow_x : css_property_id::overflow_y);
        return own.add_declaration(property,
                                   tool::value::make_enumeration(overflow::hidden_scroll, css_keywords::overflow));
    });
    return true;
}

void marquee_ctl::detached(view* v, element& e) {
    // After the animation has stopped, the content goes back to its start, so the element isn't
    // left scrolled halfway.
    if (v && running_) v->stop_animation(e, running_.get());
    running_ = nullptr;
    if (v) show_scroll_position(*v, e, {});
}

bool marquee_ctl::draw_content(view& v, element& e, gool::graphics&, gool::point) {
    // running_ is set before the start is posted and stays set after the last loop, so later
    // drawings don't start a second run. A count of 0 never starts.
    if (running_ || play_count_ == 0) return false;
    running_ = new marquee_animation(*this);
    // It starts after the drawing, not within it. By then the element may be gone or in another
    // view, so it is held weakly and its view is compared.
    v.post([&v, animation = running_, where = tool::weak_handle<element>(&e)] {
        if (const tool::handle<element> shown = where.lock(); shown && shown->view() == &v)
            v.start_animation(*shown, animation);
    });
    return false;
}

// By a pixel. What has left on one side comes in again on the other, or turns.
int marquee_ctl::step(view& v, element& e) {
    constexpr int paused_ms = 48, loops_without_count = 100;
    // Standing still isn't the end: it keeps asking every 48 ms, so it goes on as soon as the
    // mouse moves elsewhere or leaves.
    if (steered_ == 0) return paused_ms;
    const auto [content, page] = get_scroll_info(v, e);
    const int length = is_horizontal_ ? e.layout().content_extent.right : e.layout().content_extent.bottom;
    const int room = is_horizontal_ ? page.width : page.height;
    gool::point at = get_scroll_position(e);
    int& along = is_horizontal_ ? at.x : at.y;
    const bool forward = steered_ ? *steered_ > 0 : is_forward_;
    along += forward ? 1 : -1;
    // With a room of 200 and content of 500, scroll runs from -200 to 500, from wholly outside to
    // wholly outside. The other manners run from 0 to 300, where the content still fills the room.
    const int first = manner_ == manner::scroll ? -room : 0, last = manner_ == manner::scroll ? length : length - room;
    if (forward ? along > last : along < first) {
        ++loops_;
        if (manner_ == manner::alternate)
            is_forward_ = !is_forward_;
        else
            along = forward ? -room : length;
    }
    // This returns before the new position is shown, so a slide that ends by itself rests at 300
    // in that example and doesn't jump to -200. While the mouse steers, the count doesn't end it.
    if (!steered_ && loops_ >= play_count_.value_or(loops_without_count)) return 0;
    show_scroll_position(v, e, at);
    return delay_of(steered_.value_or(speed_));
}

// Backwards near its start, forwards near its end, the quicker the closer; in the middle it stands.
bool marquee_ctl::handle_mouse(view&, element& e, event_mouse& m) {
    constexpr int speeds[] = {-3, -2, -1, 0, 0, 1, 2, 3};
    if (m.code() == mouse_code::leave && !m.is_sinking()) steered_.reset();
    if (m.code_word != mouse_code::move) return false;
    const int length = is_horizontal_ ? e.layout().width : e.layout().height;
    const int at = is_horizontal_ ? m.local.x : m.local.y;
    // The length is cut into eight equal parts. At 120 of 400, 120 * 8 / 400 is 2, which gives -1;
    // from 150 to 249 it stands. The clamp covers positions outside the element.
    if (length > 0) steered_ = speeds[std::clamp(at * 8 / length, 0, 7)];
    return false;
}

}  // namespace html::behavior
