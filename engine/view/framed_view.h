// Pages of others in frames: each has a view of its own. Its events, keys, styles and names end there by themselves.
#pragma once

#include "view/view.h"

namespace html {

// What such a view asks of the one around its frame, and tells it.
struct around_frame {
    inline static thread_local int count = 0;  // of such views
    static void repaint(view& inner, gool::rect area);
    static void come_to_frame(view& inner, int cause);  // people go on there, or a program has them do so
    static void hold_mouse(view& inner);
    static void show_cursor(view& inner);
    static void text_input_changed(view& inner);
    static void use_input_method(view& inner, bool on);
    // Where its links lead, how its page gets on, and events with names of their own, the frame hears alone.
    static bool tell(view& inner, event_behavior&);
};

// Held by its frame, or by who keeps its page for later. It lies in the plane of the window: places are the same there.
template <class View>
class framed_view final : public tool::resource_x<framed_view<View>, View> {
public:
    framed_view(html::application* application, element& frame)
        : tool::resource_x<framed_view, View>(application), frame_(&frame) {
        this->set_kind(window_kind::child);
        ++around_frame::count;
    }
    ~framed_view() override { --around_frame::count; }
    std::string_view class_name() const override { return "html.framed_view"; }
    element* shown_for() const override { return frame_.get(); }
    bool is_print_view() const override {
        const view* v = this->view_around();
        return v && v->is_print_view();
    }
    bool is_off_page(const element& e) const override {
        return this->is_print_view() && this->view_around()->is_off_page(e);
    }

    void invalidate(gool::rect area = {}) override { around_frame::repaint(*this, area); }
    void set_focus(element* e, int cause = 0, bool forced = false) override {
        if (e && !forced) around_frame::come_to_frame(*this, cause);
        View::set_focus(e, cause, forced);
    }
    void set_capture(element* e, bool strict = false) override {
        View::set_capture(e, strict);
        around_frame::hold_mouse(*this);
    }
    void set_cursor(tool::handle<gool::cursor> cursor) override {
        View::set_cursor(std::move(cursor));
        around_frame::show_cursor(*this);
    }
    bool is_enabled() const override {
        const view* v = this->view_around();
        return View::is_enabled() && (!v || v->is_enabled());
    }
    void text_input_changed(element*, bool) override { around_frame::text_input_changed(*this); }
    void use_input_method(bool on) override { around_frame::use_input_method(*this, on); }
    bool handle_behavior_event(view& v, element& e, event_behavior& what) override {
        const bool is_handled = View::handle_behavior_event(v, e, what);
        // Where it leads into a frame of the page, that was asked about.
        if (what.code() == behavior_code::navigate && what.is_handled()) return is_handled;
        return (!what.is_sinking() && around_frame::tell(*this, what)) || is_handled;
    }

    gool::size pixels_per_inch() const override {
        const view* v = this->view_around();
        return v ? v->pixels_per_inch() : View::pixels_per_inch();
    }
    bool scales_values() const override {
        const view* v = this->view_around();
        return v ? v->scales_values() : View::scales_values();
    }
    int system_metric(int length_keyword) const override {
        const view* v = this->view_around();
        return v ? v->system_metric(length_keyword) : View::system_metric(length_keyword);
    }

protected:
    // It has the number of its window, for those who look for that.
    void register_window(void*) override {}
    void unregister_window(void*) override {}
    void show_window_state() override {}

private:
    const tool::weak_handle<element> frame_;
};

template <class View>
tool::handle<view> make_framed_view(application* application, element& frame) {
    return new framed_view<View>(application, frame);
}
// Whoever knows a view that does more for its pages names it here.
inline tool::handle<view> (*make_view_for)(application*, element& frame) = make_framed_view<view>;

// For a page that may not see the one around the frame. The frame holds it until it shows another one.
view& open_view_in(element& frame);
void put_view_into(element& frame, tool::handle<view>);
tool::handle<view> take_view_out(element& frame);  // null when it has none
void follow_frame(const element&);                 // which has another look

}  // namespace html
