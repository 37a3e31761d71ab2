// The records in which input and notices travel through the element tree.
#pragma once

#include "dom/element.h"
#include "foundation/value.h"
#include "graphics/cursor.h"

namespace html {

namespace clipboard {
class data;
}

struct event_group {
    enum : unsigned {
        none = 0,
        mouse = 0x1,
        key = 0x2,
        focus = 0x4,
        scroll = 0x8,
        behavior = 0x100,
        exchange = 0x1000,
        gesture = 0x2000,
        command = 0x8000
    };
};

// What happens to the mouse. The window reports the first ones; the view makes the others of them.
struct mouse_code {
    enum : int {
        enter = 0,
        leave = 1,
        move = 2,
        up = 3,
        down = 4,
        double_click = 5,
        wheel = 6,
        tick = 7,  // while a button is held
        idle = 8,  // the mouse rests
        drag_enter = 10,
        drag_leave = 11,
        single_click = 14,
        triple_click = 15,
        out = 252,
        over = 253,
        drag_request = 254,
        click = 255,
        frame_hit_test = 4094,  // whether the place belongs to the window's frame: its data says to which part
        refresh = 4095          // the page has changed below the mouse, or somebody wants another cursor
    };
};

// The bits that tell of the keys held down.
struct key_modifier {
    enum : unsigned { shift = 0x3, ctrl = 0xC0, left_alt = 0x100, right_alt = 0x200, meta = 0xC00 };
};

struct focus_code {
    enum : int {
        out = 0,  // along the elements that it leaves
        in = 1,   // along those that it enters
        got = 2,
        lost = 3,
        request = 4,    // to the element that is to have it. Who handles it may name another target, or prevent it
        navigation = 5  // to the element that a key leads to. Who handles it keeps the focus where it is
    };
};

// Why the focus moves.
struct focus_cause {
    enum : int { code = 0, mouse = 1, next_key = 2, previous_key = 3, access_key = 4 };
};

// Codes of behavior events that the engine itself sends; view/events/event_table.cpp has all names.
struct behavior_code {
    enum : int {
        click = 0,
        press = 1,
        change = 2,
        changing = 3,
        state_change = 5,
        selection_change = 6,
        popup_request = 7,
        popup_ready = 8,
        popup_dismissed = 9,
        item_chosen = 11,         // of a menu; scripts hear a "click"
        context_menu_setup = 15,  // its commands are about to be asked whether they make sense
        context_menu = 16,        // its source: the menu that somebody has for the place
        visibility_state_change = 17,
        disabled_state_change = 18,
        popup_dismissing = 19,
        content_change = 21,
        media_change = 24,
        readonly_state_change = 27,
        current_state_change = 29,
        image_load = 30,
        image_error = 31,
        size_change = 33,
        focus_request = 34,
        navigate = 127,  // its data: {url, target}
        hyperlink_click = 128,
        access_key = 146,
        modal_state = 147,  // its window begins to hold up the others (cause 1), or has ended (0)
        submit = 150,       // its data: the values of the form, by name
        reset = 151,
        document_complete = 152,
        keep_document = 153,  // from a frame, before another document comes; 1 as its reason: only the place is another
        forget_kept_document = 154,
        history_back = 155,
        history_forward = 156,
        history_state_change = 157,
        popup_close_request = 158,
        tooltip_request = 159,  // answered by a text as its data, or by an element as its source
        animation = 160,
        transition = 161,
        pressed_beside_popups = 185,  // inside the target: what has been opened from there closes
        document_created = 192,
        document_close_request = 193,
        document_close = 194,
        document_ready = 195,
        document_parsed = 196,
        document_before_unload = 198,
        unload_frame = 200,
        named = 240
    };
};

struct scroll_code {
    enum : int {
        home = 0,
        end = 1,
        step_plus = 2,
        step_minus = 3,
        page_plus = 4,
        page_minus = 5,
        position = 6,
        slider_released = 7,
        slider_pressed = 10,
        animation_start = 11,
        animation_end = 12,
        target = 13,
        scroll = 14
    };
};

// One record per event. It names its target, and the bits above its code follow the delivery.
class event : public tool::resource_x<event>, public tool::weakable {
public:
    enum flag : unsigned { sinking = 0x8000, handled = 0x10000, default_prevented = 0x20000 };

    event(tool::handle<element> target, int code);
    ~event() override;
    std::string_view class_name() const override { return "html.event"; }

    virtual tool::handle<event> clone() const = 0;
    virtual unsigned group() const = 0;
    int code() const { return int(code_word & 0xFFF); }
    bool is_sinking() const { return code_word & sinking; }
    bool is_handled() const { return code_word & handled; }
    bool is_default_prevented() const { return code_word & default_prevented; }

    virtual int reason() const { return -1; }
    virtual element* source() const { return nullptr; }
    virtual element* related() const { return source(); }
    virtual bool bubbles() const { return true; }
    virtual tool::value get_data() const { return data; }
    virtual tool::ustring name() const;  // as scripts call it
    tool::ustring full_name() const;
    virtual gool::point position() const { return {}; }  // in the target's coordinates
    virtual gool::point view_position() const { return {}; }

    // The modifier keys, as the thread's last input told them; every new event has them.
    static thread_local unsigned last_modifiers;

    unsigned code_word;
    tool::handle<element> target, current_target;
    tool::handle<element> handler;  // the first element that has handled it, or for which somebody above has
    tool::value data;
    unsigned key_modifiers;
    bool cancelable = true;
    bool has_enabled_way = false;  // nothing from its target up is disabled: nobody needs to ask again
    bool skips_scripts = false;    // none waits for it: the view says so, which hears of an event first
    bool is_made = false;          // by a script, as nobody has touched mouse or keyboard
    bool ends_in_frame = false;    // no listener of the window is to hear of it
    tool::ustring name_space;
};

class event_mouse final : public tool::resource_x<event_mouse, event> {
public:
    event_mouse(tool::handle<element> target, int code, gool::point, unsigned buttons, unsigned modifiers);
    std::string_view class_name() const override { return "html.event_mouse"; }
    tool::handle<event> clone() const override { return new event_mouse(*this); }
    unsigned group() const override { return event_group::mouse; }
    gool::point position() const override { return local; }
    gool::point view_position() const override { return in_view; }
    int button() const;                // 1 for the primary one
    gool::point wheel_deltas() const;  // in 1/120 of a notch

    gool::point local, in_view;
    unsigned buttons = 0;                // of the wheel: both deltas, the horizontal one in the high half
    tool::handle<gool::cursor> cursor;   // shown when the event has made its way
    tool::handle<element> icon_element;  // whose foreground image lies under the mouse
    tool::weak_handle<element> dragged;  // as handlers say, until the button is released
    int drag_mode = 0;
    bool is_from_popup = false;  // that was opened from inside the element which hears it now
};

class event_key final : public tool::resource_x<event_key, event> {
public:
    enum : int { down = 0, up = 1, character = 2, composition_update = 3, composition_end = 4, composition_start = 5 };
    event_key(tool::handle<element> target, int code, int key, unsigned modifiers);
    std::string_view class_name() const override { return "html.event_key"; }
    tool::handle<event> clone() const override { return new event_key(*this); }
    unsigned group() const override { return event_group::key; }

    int key_code = 0;
    int platform_key_code = -1;
    char32_t character_of_key = 0;             // of a press or a release; 0 where the window doesn't tell
    int composition_cursor = gool::unset_int;  // unset while the method shows none
    tool::ustring composition_text;
};

class event_focus final : public tool::resource_x<event_focus, event> {
public:
    event_focus(tool::handle<element> target, tool::handle<element> other, int code, int cause);
    std::string_view class_name() const override { return "html.event_focus"; }
    tool::handle<event> clone() const override { return new event_focus(*this); }
    unsigned group() const override { return event_group::focus; }
    int reason() const override { return cause; }
    element* related() const override { return other.get(); }

    tool::handle<element> other;
    int cause = 0;
    bool forced = false;      // though the element may have had it
    bool takes_text = false;  // set by who wants the input method
};

class event_scroll final : public tool::resource_x<event_scroll, event> {
public:
    event_scroll(tool::handle<element> target, int code, bool vertical, int to, int source_kind, int cause);
    std::string_view class_name() const override { return "html.event_scroll"; }
    tool::handle<event> clone() const override { return new event_scroll(*this); }
    unsigned group() const override { return event_group::scroll; }
    bool bubbles() const override { return false; }
    int reason() const override;

    int to = 0;
    bool vertical = true;
    int source_kind = 0;  // 2 the scroll bar, 3 an animation
    int cause = 0;
};

class event_behavior : public tool::resource_x<event_behavior, event> {
public:
    event_behavior(tool::handle<element> source, tool::handle<element> target, int code, intptr_t cause = 0);
    std::string_view class_name() const override { return "html.event_behavior"; }
    tool::handle<event> clone() const override { return new event_behavior(*this); }
    unsigned group() const override { return event_group::behavior; }
    int reason() const override { return int(cause); }
    element* source() const override { return from.get(); }
    bool bubbles() const override;
    tool::ustring name() const override;
    gool::point view_position() const override { return in_view; }
    // The same notice: a unique one replaces it in the queue.
    bool equals(const event_behavior&) const;

    tool::handle<element> from;
    intptr_t cause = 0;         // a host may send a pointer
    tool::ustring custom_name;  // of the code "named"
    int bubbles_override = -1;
    gool::point in_view;              // of clicks, and where a menu or a tooltip is wanted
    bool is_for_target_only = false;  // posted as a "change", it only gives the target the focus
    bool has_menu_of_style = false;   // which has handled a "contextmenu"; scripts around it hear of that all the same
};

struct gesture_code {
    enum : int { start = 0, end = 1, press = 2, pan = 3, swipe = 4, pinch = 5 };
};

// What a touchpad or a touch screen reports, in device-independent pixels.
struct gesture_sample {
    int code = 0;
    int time_ms = 0;
    gool::pointf pan;
    gool::pointf velocity;  // per second; none: the view finds it out
    float zoom = 0, rotation = 0;
};

class event_gesture final : public tool::resource_x<event_gesture, event> {
public:
    event_gesture(const gesture_sample&, int device, gool::point);
    std::string_view class_name() const override { return "html.event_gesture"; }
    tool::handle<event> clone() const override { return new event_gesture(*this); }
    unsigned group() const override { return event_group::gesture; }
    gool::point position() const override { return local; }
    gool::point view_position() const override { return in_view; }

    gesture_sample sample;
    int device = 0;
    gool::point local, in_view;
    int axes = 0;  // what scrolls with it: 1 across, 2 down
};

class event_command final : public tool::resource_x<event_command, event> {
public:
    enum : int { check = 0, execute = 1 };
    event_command(tool::handle<element> target, tool::handle<element> source, int code = execute);
    std::string_view class_name() const override { return "html.event_command"; }
    tool::handle<event> clone() const override { return new event_command(*this); }
    unsigned group() const override { return event_group::command; }
    element* source() const override { return from.get(); }
    tool::ustring name() const override;

    tool::handle<element> from;
    tool::ustring command;  // its parameter, and what is answered, are the data
};

// A drag over an element, or a drop on it.
class event_exchange final : public tool::resource_x<event_exchange, event> {
public:
    enum : int { drag_enter = 0, drag_leave = 1, drag = 2, drop = 3, drag_cancel = 6, drag_accept = 7 };
    event_exchange(tool::handle<element> target, int code, tool::handle<clipboard::data>);
    event_exchange(const event_exchange&);
    ~event_exchange() override;
    std::string_view class_name() const override { return "html.event_exchange"; }
    tool::handle<event> clone() const override { return new event_exchange(*this); }
    unsigned group() const override { return event_group::exchange; }
    gool::point position() const override { return local; }
    gool::point view_position() const override { return in_view; }
    tool::value get_data() const override;  // of every item, by the name of its format
    tool::value get_value() const;          // the first item: {dataType, data}
    // False refuses the drop; nothing else is an answer.
    void set_result(const tool::value&);
    bool get_result() const { return !is_default_prevented(); }

    gool::point local, in_view;
    tool::handle<clipboard::data> exchanged;
    int effect = 0;              // what the source offers; handlers may change it
    tool::handle<element> from;  // where the drag began, if it was here
};

}  // namespace html
