// An icon of a window in the desktop's panel.
#pragma once

#include "graphics/image.h"
#include "platform/dbus/bus.h"
#include "platform/wing/cursor.h"
#include "view/view.h"

namespace xwing {

// Belongs to its window. Clicks on it go to the view.
class tray_icon {
public:
    explicit tray_icon(html::view&);
    ~tray_icon();

    // Without an image or a tip, the one before stays. False while no panel answers: it appears as soon as one does.
    bool show(gool::image*, const tool::ustring& tip);

private:
    void introduce();
    void on_click(const dbus::message& place, unsigned buttons);
    GVariant* get(const tool::string& property) const;

    html::view& view_;
    const tool::handle<dbus::bus> bus_;  // no other window uses it: panels know the icon by it
    wing::picture picture_;
    tool::string tip_;
    bool is_taken_ = false;  // by a panel
    bool is_asked_ = false;
    int64_t last_click_ = 0;
};

}  // namespace xwing
