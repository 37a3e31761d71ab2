// Which element of a view gets the keys, and how that changes.
#pragma once

#include "view/events/event_records.h"

namespace html {

// Where a key leads the focus.
struct focus_step {
    enum : int { next = 0, previous = 1, first = 8, last = 9 };
};

// The focus may go there from where it is though nobody has pressed the tab key, or clicked there. A frame, a text of
// somebody or a record would hear what people type before they have looked.
bool takes_focus_unasked(const element&, const element* from);

// A part of its view. The element is remembered when the window loses the focus, and gets it back with the window.
class view_focus {
public:
    explicit view_focus(view& v) : view_(v) {}

    element* get() const { return now_.get(); }
    element* last() const { return last_.get(); }
    element* chosen() const;  // who has it whenever the window has the keyboard
    // By people, or by the page. A window that opens has a focus all the same, so that it is ready for the keys.
    bool is_asked_for() const { return get() && get() != unasked_.get(); }
    // Where people are. While the focus moves, that is where it goes, whatever those say whom it leaves.
    element* coming() const { return is_moving_ ? next_.get() : now_.get(); }
    // They have just pressed a key or the mouse in this page, or in one that it frames.
    void note_press(const element& in, bool is_key);
    void finish_typing();  // before a command, which may save what the page has heard of
    bool was_just_pressed(const document&) const;
    // A field that is full leads on by itself. Whoever then presses the tab key, by habit, is there already.
    void lead_on();
    bool has_just_led_on() const;

    // The nearest element around the wanted one that takes the focus gets it. Handlers may refuse, or name another;
    // null takes the focus away. With `forced`, everybody hears of it though nothing changes.
    void set(element* wanted, int cause, bool forced = false);
    // To an element that had it when its page was left: the page stays where it was scrolled to.
    void give_back(element&);
    // Answers whether it has moved. By itself, it goes only where that is taken.
    bool move(int step, bool by_itself = false);
    // To the first control, as nobody has asked for another one.
    void begin();
    // The next in the order of the tab key: by positive tab indexes first, then as they stand in the document. It wraps
    // where that ends. From anybody else it leads to the one that stands nearest. Whoever asks for the first one names
    // none: it may be the page itself.
    element* find_next(int step, const element* from, bool& wrapped, bool by_itself = false) const;

    element* find_focusable(element*) const;  // the nearest one at or above it
    void on_activate(bool active);
    void enter(int cause);  // the same for the page of a frame, which has got the keys
    void refresh_text_input();  // what the frame with the focus shows has another one
    bool is_active() const { return is_active_; }
    // The keyboard has gone elsewhere. Who is given the focus meanwhile has it once that comes back.
    bool is_away() const { return is_away_; }
    bool takes_text() const { return takes_text_; }
    // Who works by keys sees where they are, also when a script has taken them there.
    bool shows_place(int cause) const;
    void element_leaving(element&);
    // An element that was hidden or disabled, or isn't a control any more, has no use for the keys: soon, the nearest
    // one around it gets them.
    void leave_unusable();

    // Since this was cleared, a request has ended at another element than the one it named.
    bool was_redirected = false;

private:
    bool ask(tool::handle<element>& wanted, element* from, int cause, bool forced);
    bool leave(const tool::handle<element>& from, element* to, element* common, int cause, bool forced);
    bool stays_in_control(element* to) const;
    element* find_station(element* to) const;
    bool is_out_of_reach(const element&) const;  // something else has the view to itself
    void close_popups_of(element& from);
    void remember(element& to, int cause);
    void release();
    void tell_window(int code, element* other);

    view& view_;
    tool::weak_handle<element> now_, last_, next_, unasked_;
    tool::weak_handle<element> told_;  // that has the focus for its page, also while its list or a menu has it
    // Where the focus was when its element went or was hidden: the tab key goes on from there.
    struct {
        tool::weak_handle<element> around;
        int index = 0;
    } lost_;
    tool::weak_handle<document> pressed_;
    int64_t pressed_at_ = 0, led_on_at_ = 0;
    int stations_ = 0;  // on the way to where the focus is to go
    bool takes_text_ = false, is_active_ = false, is_leaving_ = false, is_moving_ = false, is_away_ = false;
    bool is_by_keys_ = false;  // what people do
    bool has_led_on_ = false, is_next_press_ = false;
};

}  // namespace html
