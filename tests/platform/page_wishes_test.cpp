// What pages say of their windows, and frames that they draw themselves.
#include "dom/document.h"
#include "tests/platform/page_windows.h"

namespace {

using state = html::iwindow::state;
using tests::page_view;

class PageWishes : public tests::page_windows {
protected:
    // Unlike open(), it fills in no place or size, so what the window gets comes from the markup,
    // the parameters or the defaults. It returns once the window has the focus.
    tool::handle<page_view> show(std::string_view markup, html::window_params params = {}) {
        const tool::handle<page_view> view = new page_view;
        params.url = "file:///page.html";
        params.markup = {reinterpret_cast<const tool::byte*>(markup.data()), markup.size()};
        EXPECT_TRUE(view->host().open(params));
        view->host().show();
        EXPECT_TRUE(run_until([&] { return view->host().window()->is_focused(); }));
        return view;
    }
    // The window manager sees each press first, and loses one that comes faster than anybody clicks.
    void double_click(int x, int y) {
        desktop.click(x, y);
        tests::pump_for(50);
        desktop.click(x, y);
    }
};

TEST_F(PageWishes, GiveTheWindowItsSizePlaceAndState) {
    const gool::rect area = wing::get_primary_monitor().work_area;
    const struct {
        const char* markup;
        html::window_params params;
        gool::size size;
        gool::anchor point;  // of the window, where the work area has its own
    } rows[] = {
        {"<body>", {}, {800, 600}, gool::anchor::center},
        {"<body>", {.width = 400, .height = 300, .is_client_area = true}, {400, 300}, gool::anchor::center},
        {"<html window-width=400 window-height=300 window-alignment=3><body>",
         {},
         {400, 300},
         gool::anchor::bottom_right},
        {"<html window-width=50%><body>", {.alignment = 7}, {area.width() / 2, 600}, gool::anchor::top_left},
    };
    // Without any size a window gets 800 by 600 pixels, and what is given replaces just its own
    // part: a window-width of 50% is half of the work area, with the height still 600. Alignment 3
    // means the bottom right corner and 7 the top left one.
    for (const auto& row : rows) {
        const tool::handle<page_view> view = show(row.markup, row.params);
        const wing::window& w = *view->host().window();
        EXPECT_EQ(w.size(), row.size) << row.markup;
        // The same anchor is taken on both rectangles, so the difference is zero when they are
        // aligned. Centering an odd remainder may round by one pixel.
        const gool::point off = w.rectangle().point_of(row.point) - area.point_of(row.point);
        EXPECT_TRUE(std::abs(off.x) <= 1 && std::abs(off.y) <= 1) << row.markup << ": " << off.x << ", " << off.y;
        view->host().close(true);
    }
    const tool::handle<page_view> view = show("<html window-state=maximized window-min-width=200><body>");
    EXPECT_TRUE(run_until([&] { return view->host().window()->rectangle() == area; }));
    // The page names no size, so leaving the maximized state has to lead to the default of 800 by
    // 600.
    view->root()->set_attribute(html::attr::window_state, u"shown", view.get());
    EXPECT_TRUE(run_until([&] { return view->client_size() == gool::size(800, 600); }));
    view->host().close(true);
}

TEST_F(PageWishes, LetThePageDrawTheFrame) {
    const tool::handle<page_view> view = show(
        "<html window-frame=solid window-resizable window-width=300 window-height=150><head>"
        "<link rel=stylesheet href='fenlow:window-frame.css'></head><body>"
        "<header role=window-caption style='height: 30px'><b>Title</b><button role=window-close></button></header>",
        {.x = 200, .y = 200});
    wing::window& w = *view->host().window();
    ASSERT_EQ(w.rectangle(), gool::rect::at({200, 200}, {300, 150})) << "nobody else draws a frame";

    desktop.move_mouse(400, 275);
    EXPECT_TRUE(run_until([&] { return view->hover_element(); })) << "it is there for the mouse";

    // The right edge, to a width of 400.
    view->aspect_ratio = 2;
    // The window spans 200 to 500 across, so 498 is just inside its right edge, and 275 is the
    // middle of its height.
    desktop.move_mouse(498, 275);
    tests::pump_for(50);
    desktop.press(1, true);
    desktop.move_mouse(598, 275);
    // 100 pixels to the right make the width 400, and the ratio of 2 then asks for a height of
    // 200. The 50 additional pixels are split between top and bottom, which moves the top from 200
    // to 175.
    EXPECT_TRUE(run_until([&] { return w.rectangle() == gool::rect::at({200, 175}, {400, 200}); }))
        << w.rectangle().left << "," << w.rectangle().top << " " << w.size().width << "x" << w.size().height;
    desktop.press(1, false);
    view->aspect_ratio = html::iwindow::no_ratio;
    view->host().apply_limits();

    // The window now starts at 200, 175, so this point is 20 pixels below its top and within the
    // caption of 30 pixels.
    desktop.move_mouse(300, 195);
    tests::pump_for(50);
    desktop.press(1, true);
    // Five steps of 20 pixels move the mouse by 100 both ways, with time between them for the
    // window to follow.
    for (int step = 1; step <= 5; ++step) {
        desktop.move_mouse(300 + step * 20, 195 + step * 20);
        tests::pump_for(30);
    }
    desktop.press(1, false);
    // From 200, 175 the window has come to 300, 275. The pointer must be free again too, or the
    // clicks that follow could go to whoever still holds it.
    EXPECT_TRUE(run_until([&] { return w.position() == gool::point(300, 275) && desktop.has_free_pointer(); }));

    // Again 20 pixels below the top of the moved window, in its caption.
    double_click(450, 295);
    EXPECT_TRUE(run_until([&] { return view->get_window_state() == state::maximized; }));
    const html::element& close = *view->root()->select_first(u"button");
    const gool::rect button = const_cast<html::element&>(close).get_border_box(*view, html::origin::view);
    // The box counts from the corner of the view. As the page draws the frame itself, the window's
    // position is that corner, and the sum is a place on the screen.
    const gool::point at = button.point_of(gool::anchor::center) + w.position();
    // The window has heard of its new size while the display may still show the old one.
    desktop.move_mouse(at.x, at.y);
    // The click has to wait until the page itself finds its button under the mouse.
    EXPECT_TRUE(run_until([&] { return view->hover_element() == &close; }));
    desktop.click(at.x, at.y);
    EXPECT_TRUE(run_until([&] { return !view->host().window(); }));
}

}  // namespace
