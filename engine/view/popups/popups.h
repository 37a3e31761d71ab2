// Menus, tooltips and other elements that show above their page, beside the element that has opened them.
#pragma once

#include "dom/element.h"
#include "foundation/native_object.h"
#include "graphics/geometry.h"
#include "view/window_base.h"

namespace gool {
class cursor;
}

namespace html {

// Where a popup opens. The low half of the number is a point of the owner's box, by gool::anchor, the high half the
// point of the popup that comes to lie there; or it is one of these.
struct popup_placement {
    enum : int {
        by_style = 0,  // "popup-position" of the popup or its owner, or else below_or_above
        below = 2,     // aligned to where the owner's text begins, as all that follow
        above = 8,
        at_pointer = 32,  // with its top corner at popup_params::at, unless its style says better
        // On the side named first, or on the other one when there is no room
        before_or_after_middle = 4,
        after_or_before_middle = 6,
        below_or_above = 18,
        before_or_after = 23,
        above_or_below = 24,
        after_or_before = 25  // as submenus do
    };
    // With this point of the popup at popup_params::at.
    static constexpr int at_point(int popup_point) { return int(0xFFFF0000u | unsigned(popup_point)); }
};

struct popup_params {
    window_kind kind = window_kind::popup;  // element_popup for tooltips: the mouse goes through them
    int placement = popup_placement::by_style;
    gool::point at;  // in the view
    tool::weak_handle<element> beside;  // in the page of its owner, which is a frame
};

// Of the window that a popup has.
struct popup_traits {
    bool is_topmost = false, lets_mouse_through = false, is_resizable = false;
};

// An element leaves its place in the page, and lies above it until it lands.
struct flight {
    // By the numbers that scripts and hosts give.
    enum mode { in_page = 1, attached = 2, attached_in_place = 3, detached = 4 };

    gool::point at;     // in the view
    int alignment = 0;  // which point of the element's box lies there, by gool::anchor; 0: where its content begins
    gool::size size;    // none: its own
    // In a window of its own: only when it doesn't fit into that of the page, or moving with that, or staying where it
    // is on the screen.
    mode where = in_page;
    popup_traits traits;
};

// What a platform shows a popup in.
class popup_window : public tool::resource {
public:
    virtual void invalidate(gool::rect in_view) = 0;
    virtual void follow() = 0;  // its element has another size or place
    virtual void take_traits() = 0;
    virtual void close() = 0;
    virtual void show_cursor(const gool::cursor*) = 0;
};

// Scripts and hosts have it as a "PopupWindow", which answers nothing once it has closed; popup_object.cpp.
class popup final : public tool::resource_x<popup>, public tool::asset_of<popup> {
public:
    popup(element& e, element* owner, const popup_params& params)
        : root(&e), owner(owner), params(params), traits{true, params.kind == window_kind::element_popup} {}
    std::string_view class_name() const override { return "html.popup"; }
    const fom_passport_t* passport();

    // Calls what scripts have set for it, soon.
    enum notice { closed, sized, moved, notice_count };
    void notify(view&, notice);

    const tool::handle<element> root;
    const tool::weak_handle<element> owner;
    popup_params params;
    gool::point position;               // of the element's content, in the view
    std::optional<gool::rect> limits;   // in the view: nothing of it shows outside
    bool is_placed = false;             // there, and not only about to be
    tool::handle<popup_window> window;  // without one, the view itself paints the popup above its page
    bool is_in_frame = false;           // … and what lies above the frame of that page lies above the popup, too
    bool was_in_sight = false;          // when it opened, what holds it in the page
    tool::weak_handle<element> focus_before;
    std::optional<html::flight> flight;  // then it stays until it lands
    popup_traits traits;

private:
    using arguments = tool::slice<tool::value>;
    view* shown_in() const;  // null once it has closed
    tool::value set_handler(arguments);
    tool::value close(arguments);
    tool::value is_valid() { return bool(window); }
    tool::value get_root();
    tool::value get_anchor();
    template <bool popup_traits::*Trait>
    tool::value get_trait() {
        return traits.*Trait;
    }
    template <bool popup_traits::*Trait>
    void set_trait(const tool::value&);

    tool::value handlers_[notice_count];
};

// A part of its view: what it shows at the moment. Handlers may open and close popups while others are opened or
// closed.
class view_popups {
public:
    explicit view_popups(view& v) : view_(v) {}

    // Popups that have nothing to do with the owner close first. One that is open already moves there. False when it
    // can't show, as when the view isn't seen, or the owner lies inside it.
    bool show(element&, element* owner, popup_params = {});
    // What was opened from inside it closes first. If it had the focus, that goes back to where it came from.
    void close(element& root);
    // Nobody sees it any longer, nor what was opened from inside it. For all others it is open until it closes.
    void conceal(element& root);
    void close_in(element&);             // those opened from inside it, also in its frames
    void close_beside_owners(element&);  // of these, the ones whose place is that of their owner
    void close_beside(element& press);   // unless somebody knows better
    void close_outside(const element&);  // but for the one that the element is in
    void close_tooltips();
    void close_covered();  // soon: those of a frame that reach out of it, once people don't see where they began
    void close_hidden();   // soon: those of whatever the page has hidden since
    // What Escape does before it presses a button: the latest one closes, unless the button lies in it.
    bool close_above(const element* button);
    // ---- flights.cpp. An element that flies already goes on to the new place.
    void take_off(element&, const flight&);
    void land(element&);

    void clear();  // without telling anybody, as the page is going
    void element_leaving(element&);

    popup* find(const element& root) const;
    element* owner_of(const element& root) const;
    bool has_any_of(const element& owner) const;
    // The latest last.
    const tool::array<tool::handle<popup>>& shown() const { return shown_; }

    // Gives those their size and place that need it. Part of a layout of the page.
    void lay_out();
    void window_moved();  // that of the view

private:
    template <class Test>
    void close_if(Test&&);  // the latest first
    template <class Test>
    void close_soon(Test&&);
    bool is_at_point(const element& root) const;
    void take_back(popup&);
    bool needs_window(const popup&) const;
    bool give_window(popup&);
    void take_window(popup&);
    void lay_out(popup&);
    void start_entrance(const popup&);  // entrance.cpp

    view& view_;
    tool::array<tool::handle<popup>> shown_;
    gool::point window_at_;  // on the screen, while something flies on its own there
};

}  // namespace html
