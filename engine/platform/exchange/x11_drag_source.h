// Data that the user drags out of one of our windows: over other programs, by messages, and over our own, directly.
#pragma once

#include "platform/exchange/drag.h"
#include "platform/x11/libraries.h"

#include "foundation/weak_handle.h"

namespace x11 {

class platform;
class window;

// Holds the mouse while the user drags. The events go on to the window, which learns by them that the button is up.
class drag_source {
public:
    explicit drag_source(platform&);

    void begin(window&, tool::handle<wing::drag>);
    bool is_active() const { return bool(drag_); }
    void cancel();

    void on_motion(const XIDeviceEvent&);
    void on_button(const XIDeviceEvent&);
    bool on_key(const XIDeviceEvent&);  // true when it was meant for the drag

    // A program that doesn't answer gets no drop.
    void check_answer(int64_t now);
    int64_t answer_due() const { return answer_due_; }

private:
    struct target {
        Window id = none, proxy = none;  // messages about the one go to the other
        tool::weak_handle<window> own;
        int version = 0;
    };
    enum class phase { idle, dragging, dropping, finishing };  // dropping: its last answer is awaited

    target find_target();
    void visit(const target&);
    void tell_place();
    void let_go();
    void leave();
    void finish(int effect);
    void show_effect(int effect);
    void release_mouse();
    int answered_effect(Atom action) const;
    Atom wanted_action() const;
    void send(Atom message, std::initializer_list<long> data) const;
    bool handle(const XClientMessageEvent&);
    void expect_answer(int milliseconds);

    platform& platform_;
    tool::handle<wing::drag> drag_;
    tool::weak_handle<window> from_;
    tool::handle<wing::cursor> cursor_;
    target target_;
    phase phase_ = phase::idle;
    gool::point at_, told_at_;  // on the screen
    Time time_ = CurrentTime;
    bool awaits_status_ = false;
    int effect_ = -1;  // that the target has chosen; -1 before the first cursor
    int64_t answer_due_ = 0;
};

}  // namespace x11
