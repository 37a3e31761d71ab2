// A native window that is no part of the page shows in the box of an element.
#pragma once

#include "platform/wing/platform_table.h"
#include "view/view.h"

namespace xwing {

class window_host;

// Follows its element, is cut where the element is, and hides with it. Without the element or its page, the window goes
// back to the desktop, hidden: it belongs to whoever has made it.
class hosted_window : public tool::resource_x<hosted_window, html::ctl> {
public:
    // In the place of one that the element has already; 0 takes that away. False for a view without a window.
    static bool attach(html::view&, html::element&, wing::native_id);

    tool::string name() const override { return " window"; }
    int control_type() const override { return 37; }
    bool attached(html::view&, html::element&) override;
    void detached(html::view*, html::element&) override;

    wing::native_id window() const { return id_; }
    void follow();  // after each layout
    void leave();   // where it shows

protected:
    explicit hosted_window(wing::native_id id, unsigned events = 0) : resource_x(events), id_(id) {}

    wing::native_id id_;

private:
    window_host* host_ = nullptr;
    html::element* element_ = nullptr;
    std::unique_ptr<wing::embedded_window> place_;
};

}  // namespace xwing
