// Frames: elements that show a whole page, with its own address, styles and scripts.
#pragma once

#include "controls/frames/document_replacement.h"
#include "view/events/behavior.h"

namespace html::behavior {

// What a frame shows at a moment, and how.
struct shown_page {
    tool::handle<document> page;
    tool::handle<view> own_view;  // of a page that may not see the one around the frame
    gool::point scroll_position;
    tool::weak_handle<element> focus;  // inside of it
};

class frame_ctl : public tool::resource_x<frame_ctl, ctl> {
public:
    explicit frame_ctl(unsigned further_calls = 0)
        : resource_x(event_group::behavior | method_calls | data_arrived | attribute_change | further_calls) {}
    static frame_ctl* of(const element&);  // null for elements that are no frames

    tool::string name() const override { return "frame"; }
    int control_type() const override { return 31; }
    const script_members* members() const override;

    bool attached(view&, element&) override;
    bool is_focusable(element&) override { return true; }
    void on_attribute_change(view&, element&, int attribute) override;
    bool on_request(view&, element&, request&) override;
    bool on_data_arrived(view&, element&, request&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool on_method_call(view&, element&, method_call&) override;

    // The address of the page. What scripts set is data, as of any field: it shows a page without rights.
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;

    // Until what was asked for is there, and has run its scripts. Answers the address of what can't be had.
    tool::string await_page(view&, element&);
    // The address that was asked for last, when it couldn't be had: what is shown was asked for before it.
    const tool::string& missing() const { return missing_; }

    static shown_page what_is_shown(view&, element&);
    // Puts a page back, perhaps at another place of the one that is there, and answers what was shown before.
    shown_page exchange(view&, element&, const shown_page&);

private:
    // controls/frames/frame_calls.cpp: what scripts call
    void load(view&, element&, const tool::value& address_or_bytes, bool is_anybodys = false);
    tool::value load_html(view&, element&, tool::slice<tool::value>);
    tool::value load_file(view&, element&, tool::slice<tool::value>);
    tool::value load_empty(view&, element&, tool::slice<tool::value>);
    tool::value save_file(view&, element&, tool::slice<tool::value>);
    tool::value save_bytes(view&, element&, tool::slice<tool::value>);
    tool::value get_variables(view&, element&);
    void set_variables(view&, element&, const tool::value&);
    tool::value get_url(view&, element&);
    void set_url(view&, element&, const tool::value&);
    tool::value get_debug_mode(view&, element&);
    void set_debug_mode(view&, element&, const tool::value&);
    tool::value get_page(view&, element&);

    void load_source_soon(view&, element&);
    void load_source(view&, element&);
    bool show(view&, element&, tool::handle<request>, sandbox asked_in = {});
    bool show_markup(view&, element&, tool::bytes, const tool::string& address, bool is_anybodys = false);
    bool navigate(view&, element&, event_behavior&);

    page_settings settings_;
    awaited_page awaited_;
    tool::weak_handle<request> last_asked_;
    tool::string missing_;
    bool loads_soon_ = false;  // its own source, unless somebody shows another page first
};

}  // namespace html::behavior
