// Tests of pages in windows, with a user at mouse and keyboard.
#pragma once

#include "platform/desktop/engine_window.h"
#include "script/script_view.h"
#include "tests/platform/x11_desktop.h"
#include "view/window_params.h"

#include <gtest/gtest.h>

namespace tests {

using page_view = xwing::view<qjs::xview>;

class page_windows : public testing::Test {
protected:
    page_windows() { wing::terminate(); }
    ~page_windows() override { wing::terminate(); }

    // Its page has 300 by 200 pixels there, unless the parameters say otherwise.
    tool::handle<page_view> make(std::string_view markup, gool::point at = {100, 100}, html::window_params = {});
    tool::handle<page_view> open(std::string_view markup, gool::point at = {100, 100}, html::window_params = {});

    // False after five seconds.
    bool run_until(const std::function<bool()>& done);
    // What the user types goes there. For a moment after a window has opened, the window manager takes the keys itself.
    bool has_keyboard(html::view&);
    // What the screen shows there: red, green and blue.
    unsigned color_at(int x, int y);

    // While the program waits in a loop of its own: each step is done once its time has come. When it never does, the
    // program ends.
    struct step {
        std::function<bool()> when;
        std::function<void()> then;
    };
    void play(html::view&, std::vector<step>);

    x11_desktop desktop;
};

}  // namespace tests
