// Popups as objects of scripts and hosts.
#include "foundation/debug_output.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html {

view* popup::shown_in() const {
    view* v = root->view();
    // The element may have been shown again since this popup closed, so finding some popup for it
    // isn't enough: it has to be this very object.
    return v && v->popups().find(*root) == this ? v : nullptr;
}

tool::value popup::set_handler(arguments given) {
    // A name's index here is the notice it stands for, so the list keeps the order of the enum:
    // "size" is at 1, which is sized.
    constexpr const char16_t* names[notice_count] = {u"close", u"size", u"move"};
    if (given.size() < 2 || !shown_in()) return false;
    for (int i = 0; i < notice_count; ++i) {
        // A second handler for the same notice replaces the first. An unknown name leaves the loop
        // and answers false.
        if (given[0].get_string() == names[i]) return handlers_[i] = given[1], true;
    }
    return false;
}

void popup::notify(view& v, notice what) {
    // Nobody calls them later; and what they know may hold the popup.
    const tool::value handler = handlers_[what];
    // The copy above has to be taken first, or the handler for closing would be wiped before it is
    // posted.
    if (what == closed) std::fill(std::begin(handlers_), std::end(handlers_), tool::value());
    if (handler.is_undefined()) return;
    // The function holds the handler and not the popup. It is posted because take_back() notifies
    // halfway through its work, where a handler would meet an element that is neither popup nor
    // page content.
    v.post_function(new tool::function_functor([handler] {
        const tool::value answer = handler.call({}, {});
        if (answer.is_string() && answer.units() == tool::value::error)
            debug_printf(debug_subsystem::script, debug_severity::rejected, "%S\n", answer.get_string());
    }));
}

tool::value popup::close(arguments) {
    // Held by a handle, as closing sends events whose handlers could let the view go.
    const tool::handle<view> v = shown_in();
    if (!v) return false;
    flight ? v->popups().land(*root) : v->popups().close(*root);
    return true;
}

tool::value popup::get_root() { return shown_in() ? tool::value::make_resource(root.get()) : tool::value(); }

tool::value popup::get_anchor() {
    // The owner is held weakly, so a popup that still shows may have no anchor.
    element* const anchor = shown_in() ? owner.get() : nullptr;
    return anchor ? tool::value::make_resource(anchor) : tool::value();
}

template <bool popup_traits::* Trait>
void popup::set_trait(const tool::value& on) {
    traits.*Trait = on.get_bool();
    // A popup that the view itself paints has no window; for it the value is only stored.
    if (window) window->take_traits();
}

const fom_passport_t* popup::passport() {
    using traits = popup_traits;
    static constexpr tool::asset_member rows[] = {
        tool::asset_method<&popup::set_handler>("on", 2),
        tool::asset_method<&popup::close>("close", 0),
        tool::asset_property<&popup::get_trait<&traits::lets_mouse_through>,
                             &popup::set_trait<&traits::lets_mouse_through>>("isMousePassthrough"),
        tool::asset_property<&popup::get_trait<&traits::is_resizable>, &popup::set_trait<&traits::is_resizable>>(
            "isResizable"),
        tool::asset_property<&popup::get_trait<&traits::is_topmost>, &popup::set_trait<&traits::is_topmost>>(
            "isTopmost"),
        tool::asset_property<&popup::is_valid>("isValid"),
        tool::asset_property<&popup::get_root>("root"),
        tool::asset_property<&popup::get_anchor>("anchor"),
    };
    static constexpr tool::asset_members all{"PopupWindow", rows};
    return tool::passport_of(all);
}

}  // namespace html
