// Behaviors: native controls that elements get by name. They see the element's events and may draw parts of it.
#pragma once

#include "foundation/native_object.h"
#include "view/events/event_records.h"

namespace html {

class request;
class scroll_animator;
class scrollbar;
class selection_ctx;
using script_members = tool::asset_members;

// One handler for each group of events; each answers whether it has handled the event.
class event_handler {
public:
    virtual bool handle_gesture(view&, element&, event_gesture&) { return false; }
    virtual bool handle_exchange(view&, element&, event&) { return false; }
    virtual bool handle_behavior_event(view&, element&, event_behavior&) { return false; }
    virtual bool handle_scroll(view&, element&, event_scroll&) { return false; }
    virtual bool handle_command(view&, element&, event_command&) { return false; }
    virtual bool handle_focus(view&, element&, event_focus&) { return false; }
    virtual bool handle_key(view&, element&, event_key&) { return false; }
    virtual bool handle_mouse(view&, element&, event_mouse&) { return false; }

protected:
    ~event_handler() = default;
};

struct method_call {
    int id = 0;  // 0 focus; 255 a script's call, by name
    tool::ustring name;
    tool::array<tool::value> arguments;
    tool::value result;
};

// An element holds a chain of them, and each the next one. Scripts and hosts hold those with a passport, which answer
// nothing once they have left. Whatever happens to its element while a behavior is called, it hears at the end that it
// has left, and nobody takes its place before.
class ctl : public tool::resource_x<ctl>, public event_handler, public tool::asset_of<ctl> {
public:
    // What a behavior wants to be called for, besides the event groups.
    static constexpr unsigned timer = 0x10, size = 0x20, draw = 0x40, data_arrived = 0x80, method_calls = 0x200,
                              script_calls = 0x400, style_change = 0x800, attribute_change = 0x4000;
    static constexpr unsigned all_but_size = ~size;
    // A type that leaves the element's role to the next behavior.
    static constexpr int no_role = 1;

    explicit ctl(unsigned subscription = all_but_size) : subscription(subscription) {}

    virtual tool::string name() const = 0;
    virtual int control_type() const { return no_role; }
    virtual bool is_sticky() const { return false; }                   // stays when it is detached by name
    virtual bool is_secondary() const { return false; }                // comes after the element's first behavior
    virtual const script_members* members() const { return nullptr; }  // for scripts; view/events/script_members.h
    virtual const fom_passport_t* passport() { return members() ? tool::passport_of(*members()) : nullptr; }
    virtual fom_asset_t* as_asset() { return this; }  // whom scripts get by the passport's name

    virtual bool attached(view&, element&) { return true; }  // false refuses the element
    virtual void detached(view*, element&) {}
    virtual bool on_timer(view&, element&, int /*id*/) { return false; }  // true: again after the same time
    // With the size subscription: while the element is laid out, and later, once for all changes of its size.
    virtual void on_layout(view&, element&, bool /*is_width*/, int /*size*/) {}
    virtual void on_size(view&, element&) {}
    virtual void on_attribute_change(view&, element&, int attribute);  // takes a new "value" as its own
    virtual void on_style_change(view&, element&, int /*change_level*/) {}
    virtual void on_language_changed(view&, element&) {}
    virtual void on_theme_changed(view&, element&) {}
    virtual void on_image_changed(view&, element&, const gool::image_ref&) {}

    virtual bool on_method_call(view&, element&, method_call&) { return false; }
    virtual bool on_data_arrived(view&, element&, request&) { return false; }
    virtual bool on_request(view&, element&, request&) { return false; }
    virtual bool on_state_changing(view&, element&, element& /*changing*/, uint64_t) { return false; }
    virtual bool on_state_clearing(view&, element&, element& /*changing*/, uint64_t) { return false; }

    virtual bool get_value(view&, element&, tool::value&) { return false; }
    virtual bool set_value(view&, element&, const tool::value&) { return false; }
    virtual bool get_text(element&, tool::ustring&) { return false; }
    virtual bool set_text(view&, element&, tool::wchars) { return false; }
    virtual bool get_value_text(view&, element&, tool::ustring&);  // as people read it
    virtual bool set_html(view&, element&, tool::bytes) { return false; }
    // A style variable, for the element and what lies below it.
    virtual bool get_variable(view&, element&, int /*name*/, tool::value&) { return false; }
    virtual bool is_empty(element&, bool&) { return false; }
    virtual void finish_typing(view&, element&) {}  // people give a command: what they have typed so far counts
    virtual bool is_atomic() const { return true; }
    virtual bool is_focusable(element&) { return false; }  // as long as the element isn't disabled
    // Whether it hears what the mouse does in popups that were opened from inside its element, and not only that it
    // comes and goes.
    virtual bool hears_popups() const { return false; }
    // Controls around which the tab key goes in one step, while arrows move among them: all with one name below one
    // element.
    virtual element* tab_group(element&, tool::ustring& /*name*/) { return nullptr; }
    virtual bool get_cursor(view&, element&, tool::handle<gool::cursor>&) { return false; }  // over the style's
    virtual selection_ctx* as_selection() { return nullptr; }

    // Of fields that are typed in. With the focus, they take every key that writes, and what an input method composes.
    virtual bool accepts_text_input(view&, element&) { return false; }
    virtual bool get_caret_rect(view&, element&, gool::rect&) { return false; }  // in the element's coordinates
    virtual tool::ustring text_before_caret(view&, element&, int /*most*/) { return {}; }
    virtual tool::ustring text_after_caret(view&, element&, int /*most*/) { return {}; }
    virtual tool::ustring selected_text(view&, element&) { return {}; }
    virtual bool is_caret_before_selection(view&, element&) { return false; }
    virtual bool delete_around_caret(view&, element&, int /*before*/, int /*after*/) { return false; }
    virtual bool set_selection_range(view&, element&, int /*start*/, int /*end*/) { return false; }

    // What assistive programs hear in place of the element's own answer.
    virtual bool a11y_focus_item(view&, element&, tool::handle<element>& /*item*/) { return false; }
    virtual bool a11y_children(view&, element&, tool::array<tool::handle<node>>&) { return false; }
    virtual bool a11y_states(view&, element&, element_state&) { return false; }

    // Sizes where the style leaves them open.
    virtual bool intrinsic_width(view&, element&, int&) { return false; }
    virtual bool intrinsic_height(view&, element&, int&) { return false; }

    // Each answers whether it has drawn, or scrolled, itself.
    virtual bool draw_background(view&, element&, gool::graphics&, gool::point) { return false; }
    virtual bool draw_content(view&, element&, gool::graphics&, gool::point) { return false; }
    virtual bool draw_foreground(view&, element&, gool::graphics&, gool::point) { return false; }
    virtual bool draw_outline(view&, element&, gool::graphics&, gool::point) { return false; }
    virtual tool::handle<gool::image> get_image(view&, element&) { return nullptr; }
    virtual bool scroll_by(view&, element&, gool::point) { return false; }
    // The content stands beyond its ends: 1 the top, 2 the bottom, 4 left, 8 right. It comes back from those that are
    // left when the first behavior has answered true.
    virtual bool on_scroll_range(view&, element&, int& /*ends*/) { return false; }
    virtual scrollbar* get_scrollbar() { return nullptr; }
    virtual tool::handle<scroll_animator> get_scroll_animator(view&, element&) { return nullptr; }

    const unsigned subscription;
    gool::size reported_size{-1, -1};  // of the element, with the size subscription
    tool::handle<ctl> next;
    tool::weak_handle<element> owner;  // that it was attached to last
    bool has_left = false;             // its chain; whoever is on the way past it goes on from here all the same

    // Around each of its calls.
    class call_scope {
    public:
        explicit call_scope(ctl& c) : called_(c) { ++c.calls_; }
        ~call_scope() {
            if (!--called_.calls_ && !called_.due_.is_empty()) called_.end_calls();
        }
        call_scope(const call_scope&) = delete;

    private:
        ctl& called_;
    };
    bool is_called() const { return calls_; }
    void after_calls(std::function<void()> step) { due_.push(std::move(step)); }

private:
    void end_calls();

    int calls_ = 0;
    tool::array<std::function<void()>> due_;
};

// Asks the behaviors of a chain in order, until one answers true. Any of them may leave meanwhile, and isn't asked
// then.
template <class Ask>
bool any_behavior(ctl* first, Ask&& ask) {
    for (tool::handle<ctl> c = first; c; c = c->next) {
        if (c->has_left) continue;
        const ctl::call_scope call(*c);
        if (ask(*c)) return true;
    }
    return false;
}

class ctl_factory : public tool::resource_x<ctl_factory> {
public:
    explicit ctl_factory(tool::string name) : name(std::move(name)) {}
    virtual tool::handle<ctl> create(element&) = 0;
    const tool::string name;
};

// A later factory takes the place of an earlier one of its name.
void register_ctl_factory(tool::handle<ctl_factory>);
tool::handle<ctl_factory> find_ctl_factory(tool::chars name);

}  // namespace html
