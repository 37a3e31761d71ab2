// A window of somebody else lies inside one of ours.
#include "platform/x11/platform.h"

#include <unistd.h>

namespace x11 {

namespace {

// A window between both cuts off what isn't to be seen.
class embedded final : public wing::embedded_window {
public:
    embedded(connection& server, const window& into, Window theirs, bool is_own)
        : server_(server), theirs_(theirs), is_own_(is_own) {
        XSetWindowAttributes nothing{};
        cut_ = x().XCreateWindow(server_.display, into.id(), 0, 0, 1, 1, 0, CopyFromParent, InputOutput, nullptr, 0,
                                 &nothing);
        Display* display = server_.display;
        if (!is_own) x().XAddToSaveSet(display, theirs);  // should this process end first, it doesn't take them along
        release_from_manager();
        x().XReparentWindow(display, theirs, cut_, 0, 0);
        x().XMapWindow(display, theirs);
        server_.touch();
    }

    ~embedded() override {
        if (connection::current() != &server_) return;
        x().XUnmapWindow(server_.display, theirs_);
        x().XReparentWindow(server_.display, theirs_, server_.root, 0, 0);
        if (!is_own_) x().XRemoveFromSaveSet(server_.display, theirs_);
        x().XDestroyWindow(server_.display, cut_);
        server_.touch();
    }

    void show(const gool::rect& box, const gool::rect& visible) override {
        if (box == box_ && visible == visible_) return;
        const bool was_shown = !visible_.is_empty(), is_shown = !visible.is_empty();
        if (is_shown) {
            place(cut_, visible);
            place(theirs_, box.translated({-visible.left, -visible.top}));
        }
        if (is_shown != was_shown) (is_shown ? x().XMapWindow : x().XUnmapWindow)(server_.display, cut_);
        box_ = box;
        visible_ = visible;
        server_.touch();
    }

private:
    // A window manager has to let go of it first, or it would take the window back from us.
    void release_from_manager() {
        constexpr int most_ms = 500;
        auto is_managed = [this] {
            return !server_.get_property(theirs_, server_.atoms.WM_STATE, server_.atoms.WM_STATE).empty();
        };
        if (!is_managed()) return;
        x().XWithdrawWindow(server_.display, theirs_, DefaultScreen(server_.display));
        for (int i = 0; i < most_ms && is_managed(); ++i) usleep(1000);
    }
    void place(Window w, const gool::rect& to) {
        XWindowChanges changes{.x = to.left, .y = to.top, .width = to.width(), .height = to.height()};
        if (!to.is_empty()) x().XConfigureWindow(server_.display, w, CWX | CWY | CWWidth | CWHeight, &changes);
    }

    connection& server_;
    const Window theirs_;
    const bool is_own_;  // of this process
    Window cut_ = none;
    gool::rect box_, visible_;
};

}  // namespace

std::unique_ptr<wing::embedded_window> platform::embed(wing::window& into, wing::native_id theirs) {
    XWindowAttributes its{};
    if (!x().XGetWindowAttributes(server->display, Window(theirs), &its)) return nullptr;
    const bool is_own = find_window(Window(theirs));
    return std::make_unique<embedded>(*server, static_cast<window&>(into), Window(theirs), is_own);
}

}  // namespace x11
