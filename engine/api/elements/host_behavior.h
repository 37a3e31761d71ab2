// Behaviors whose work a function of the host does.
#pragma once

#include "api/fenlow.h"
#include "view/events/behavior.h"
#include "view/events/event_way.h"

#include <optional>

namespace api {

// A behavior made of a host's procedure and its tag. It serves single elements as well as whole
// windows; seen_by finds out which one applies. The groups decide what most overrides tell the
// procedure, while a few, such as on_size and attached, tell it regardless.
class ext_ctl final : public tool::resource_x<ext_ctl, html::ctl> {
public:
    // By the name that a style gives it; empty for those that the host attaches.
    ext_ctl(tool::string name, fenlow_element_procedure procedure, void* tag, uint32_t groups = FENLOW_ALL_GROUPS)
        : resource_x(~0u), procedure(procedure), tag(tag), name_(std::move(name)), groups_(groups) {}
    std::string_view class_name() const override { return "api.host_behavior"; }

    // Public and constant, because FenlowWindowDetachEventHandlerImp finds a handler by comparing
    // this and the tag.
    const fenlow_element_procedure procedure;
    // Handed to the procedure at each call and not otherwise used or freed here.
    void* const tag;

    // A method call of a host, whose record reaches other hosts as it is.
    struct host_call : html::method_call {
        // Must stay valid until call_method returns; it is the caller's and isn't copied.
        void* record = nullptr;
    };
    // Static, as the call is for whatever behaviors the element has, and not for one ext_ctl.
    static bool call_method(html::view&, html::element&, void* record);
    bool hear_timer(html::element&, uintptr_t id) const;  // whether it goes on

    tool::string name() const override { return name_; }
    bool attached(html::view&, html::element&) override;
    void detached(html::view*, html::element&) override;
    // Follows the current groups, so the answer may change once attached has heard the host's
    // choice.
    bool is_focusable(html::element&) override { return wants(FENLOW_FOCUS); }
    // Carries no record, so the procedure must cope with a null pointer and ask for the new size
    // itself.
    void on_size(html::view&, html::element& e) override { tell(e, FENLOW_SIZE, nullptr); }
    void on_attribute_change(html::view&, html::element&, int attribute) override;
    bool on_data_arrived(html::view&, html::element&, html::request&) override;
    bool on_method_call(html::view&, html::element&, html::method_call&) override;
    bool get_value(html::view&, html::element&, tool::value&) override;
    bool set_value(html::view&, html::element&, const tool::value&) override;
    bool is_empty(html::element&, bool&) override;
    void on_style_change(html::view&, html::element&, int level) override;
    const fom_passport_t* passport() override;
    fom_asset_t* as_asset() override;

    bool draw_background(html::view& v, html::element& e, gool::graphics& g, gool::point at) override {
        return draw(v, e, g, at, FENLOW_BACKGROUND);
    }
    bool draw_content(html::view& v, html::element& e, gool::graphics& g, gool::point at) override {
        return draw(v, e, g, at, FENLOW_CONTENT);
    }
    bool draw_foreground(html::view& v, html::element& e, gool::graphics& g, gool::point at) override {
        return draw(v, e, g, at, FENLOW_FOREGROUND);
    }
    bool draw_outline(html::view& v, html::element& e, gool::graphics& g, gool::point at) override {
        return draw(v, e, g, at, FENLOW_OUTLINE);
    }

    bool hears_popups() const override { return true; }
    bool handle_mouse(html::view&, html::element&, html::event_mouse&) override;
    bool handle_key(html::view&, html::element&, html::event_key&) override;
    bool handle_focus(html::view&, html::element&, html::event_focus&) override;
    bool handle_scroll(html::view&, html::element&, html::event_scroll&) override;
    bool handle_behavior_event(html::view&, html::element&, html::event_behavior&) override;
    bool handle_exchange(html::view&, html::element&, html::event&) override;
    bool handle_gesture(html::view&, html::element&, html::event_gesture&) override;

private:
    // Groups are bits: with groups_ at 5, a group of 4 is wanted and a group of 2 isn't.
    bool wants(uint32_t group) const { return groups_ & group; }
    // The element to name to the host as the target or source of an event, seen from where this
    // handler sits.
    fenlow_element* seen_by(html::element& hearing, const tool::handle<html::element>& named) const;
    // Returns the procedure's answer, which callers mostly take as "handled" and pass on.
    bool tell(html::element& e, uint32_t group, void* record) const;
    // Shared by the four draw functions above, which differ in the layer that they name.
    bool draw(html::view&, html::element&, gool::graphics&, gool::point at, uint32_t layer);
    // The host's answer to an asset query, or null if it has none, doesn't want the group or its
    // element is gone.
    const void* ask_for(uint32_t command) const;

    const tool::string name_;
    // Replaced in attached if the host answers the subscription query.
    uint32_t groups_;
    std::optional<const fom_passport_t*> passport_;  // once the host has been asked
};

}  // namespace api
