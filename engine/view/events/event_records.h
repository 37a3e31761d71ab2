// The records in which input and notices travel through the element tree.
#pragma once

#include "dom/element.h"
#include "foundation/value.h"
#include "graphics/cursor.h"

namespace html {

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
        visibility_state_change = 17,
        disabled_state_change = 18,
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
        scroll_request = 146,
        document_complete = 152,
        animation = 160,
        transition = 161,
        document_created = 192,
        document_close_request = 193,
        document_close = 194,
        document_ready = 195,
        document_parsed = 196,
        document_before_unload = 198,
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
    tool::value data;
    unsigned key_modifiers;
    bool cancelable = true;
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
    unsigned buttons = 0;
    tool::handle<gool::cursor> cursor;
    int drag_mode = 0;
};

class event_key final : public tool::resource_x<event_key, event> {
public:
    enum : int { down = 0, up = 1, character = 2 };
    event_key(tool::handle<element> target, int code, int key, unsigned modifiers);
    std::string_view class_name() const override { return "html.event_key"; }
    tool::handle<event> clone() const override { return new event_key(*this); }
    unsigned group() const override { return event_group::key; }

    int key_code = 0;
    int platform_key_code = -1;
    int composition_cursor = gool::unset_int;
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
    event_behavior(tool::handle<element> source, tool::handle<element> target, int code, int cause = 0);
    std::string_view class_name() const override { return "html.event_behavior"; }
    tool::handle<event> clone() const override { return new event_behavior(*this); }
    unsigned group() const override { return event_group::behavior; }
    int reason() const override { return cause; }
    element* source() const override { return from.get(); }
    bool bubbles() const override;
    tool::ustring name() const override;
    // The same notice: a unique one replaces it in the queue.
    bool equals(const event_behavior&) const;

    tool::handle<element> from;
    int cause = 0;
    tool::ustring custom_name;  // of the code "named"
    int bubbles_override = -1;
};

class event_command final : public tool::resource_x<event_command, event> {
public:
    enum : int { check = 0, execute = 1 };
    event_command(tool::handle<element> target, tool::handle<element> source, int code = execute);
    std::string_view class_name() const override { return "html.event_command"; }
    tool::handle<event> clone() const override { return new event_command(*this); }
    unsigned group() const override { return event_group::command; }
    element* source() const override { return from.get(); }

    tool::handle<element> from;
    tool::ustring command;
    tool::value parameter;  // the result, too
};

}  // namespace html
