// Pages that a host shows on a surface of its own.
#include "api/fenlow_events.h"
#include "dom/document.h"
#include "platform/application.h"
#include "platform/windowless/records.h"
#include "view/popups/popups.h"
#include "view/window_registry.h"

#include <gtest/gtest.h>

#include <malloc.h>
#include <algorithm>
#include <filesystem>
#include <vector>

namespace html {
namespace {

constexpr int width = 200, height = 100;

// Plays the host: it talks to its view by records, with its own address as the handle, so it must
// stay where it is while the view lives. Creating comes first, then the size together with the
// buffer that the view draws into. The destructor ends the view while the buffer still exists.
class hosted_view {
public:
    hosted_view() {
        EXPECT_EQ(send(fenlow_view_create{.code = FENLOW_VIEW_CREATE}), 1);
        send(fenlow_view_size{
            .code = FENLOW_VIEW_SIZE, .width = width, .height = height, .pixels = pixels.data(), .stride = width * 4});
    }
    ~hosted_view() { send(fenlow_view_destroy{FENLOW_VIEW_DESTROY}); }

    template <class Record>
    int send(const Record& record) {
        // Records start with their code, which is how the receiver tells them apart.
        return api::dispatch_proc_x(this, &record);
    }
    int render(gool::rect area) {
        return send(
            fenlow_view_render{.code = FENLOW_VIEW_RENDER, .area = {area.left, area.top, area.right, area.bottom}});
    }
    // Looked up by the handle each time, so it works only between the create and the destroy
    // record.
    view& operator*() const { return *window_registry::find_window(const_cast<hosted_view*>(this)); }
    view* operator->() const { return &**this; }

    // The filling is a color that no page here uses, so pixels that weren't drawn can be
    // recognized.
    std::vector<uint32_t> pixels = std::vector<uint32_t>(width * height, 0x12345678);
};

constexpr gool::rect everything{0, 0, width, height};
constexpr uint32_t blue = 0xFF0000FF;

TEST(WindowlessView, IsDrivenByRecords) {
    hosted_view host;
    EXPECT_EQ(host.send(fenlow_view_create{.code = FENLOW_VIEW_CREATE}), 0) << "there is one of this handle";
    EXPECT_EQ(host.render(everything), 0) << "nothing to show";
    ASSERT_TRUE(host->load_url("data:text/html,<html style='background:blue'><body id=b style='margin:50px'>"));
    // Left and right are equal, so the area is empty: the answer is 0 and the buffer stays as it
    // was.
    EXPECT_EQ(host.render({10, 10, 10, 50}), 0);
    EXPECT_EQ(host.pixels[0], 0x12345678u);
    // Just the first line. Its last pixel is at width - 1, and the next index already belongs to
    // the second line.
    EXPECT_EQ(host.render({0, 0, width, 1}), 1);
    EXPECT_EQ(host.pixels[width - 1], blue);
    EXPECT_EQ(host.pixels[width], 0x12345678u) << "outside of the area";
    EXPECT_EQ(host.render(everything), 1);
    EXPECT_EQ(std::count(host.pixels.begin(), host.pixels.end(), blue), width * height);

    // Another resolution, another buffer, and one element alone.
    EXPECT_EQ(host->pixels_per_inch().width, 96);
    // Twice the 96 from before, so each pixel of the style becomes two in the buffer.
    EXPECT_EQ(host.send(fenlow_view_resolution{.code = FENLOW_VIEW_RESOLUTION, .pixels_per_inch = 192}), 1);
    element* body = host->root()->find_by_id(u"b");
    body->set_attribute(attr::style, u"background:red;margin:10px;height:10px", &*host);
    EXPECT_EQ(host.send(fenlow_view_heartbeat{FENLOW_VIEW_HEARTBEAT}), 1);
    // Eight lines more than the view is told of, to notice drawing past the end.
    std::vector<uint32_t> wider(width * (height + 8));
    host.send(fenlow_view_size{
        .code = FENLOW_VIEW_SIZE, .width = width, .height = height, .pixels = wider.data(), .stride = width * 4});
    fenlow_view_render alone{
        .code = FENLOW_VIEW_RENDER, .element = reinterpret_cast<fenlow_element*>(body), .area = {0, 0, width, height}};
    EXPECT_EQ(host.send(alone), 1);
    EXPECT_EQ(wider[20 * width + 20], 0xFFFF0000u);
    EXPECT_EQ(wider[19 * width + 20], 0xFFFFFFFFu);
    EXPECT_EQ(wider[height * width], 0u) << "below the buffer";

    // What a platform would know of a window follows from the view.
    const html::application& application = host->application();
    // The view has an application of its own, for which the area of the view is the whole monitor.
    EXPECT_NE(&application, &html::application::instance());
    EXPECT_EQ(application.monitor_work_area(*host), everything);
    EXPECT_EQ(host->root()->get_attribute(attr::window_state), u"shown");

    const int32_t unknown = 77;
    // A code that nobody knows is answered with 0.
    EXPECT_EQ(host.send(unknown), 0);
    EXPECT_EQ(api::dispatch_proc_x(&wider, &alone), 0) << "nobody's handle";
}

TEST(WindowlessView, HasItsMenusInThePicture) {
    hosted_view host;
    ASSERT_TRUE(
        host->load_url("data:text/html,<body style='margin:0'><p id=p style='margin:0;height:30px'></p>"
                       "<menu id=m style='display:none;margin:0;padding:0;background:blue;width:40px;height:20px'>"));
    element &owner = *host->root()->find_by_id(u"p"), &menu = *host->root()->find_by_id(u"m");
    auto count_blue = [&] {
        host.render(everything);
        return std::count(host.pixels.begin(), host.pixels.end(), blue);
    };
    EXPECT_EQ(count_blue(), 0);
    ASSERT_TRUE(host->popups().show(menu, &owner));
    // The owner is 30 pixels high and the menu opens below it, 40 by 20 pixels large. Only that
    // part needs drawing again.
    EXPECT_EQ(host->dirty_area(), (gool::rect{0, 30, 40, 50}));
    EXPECT_EQ(count_blue(), 40 * 20);
    EXPECT_EQ(host.pixels[30 * width], blue);
    // Drawing one element shows the popup only on request. The buffer is cleared before each
    // round, so blue from the last one doesn't count.
    for (const bool with_popups : {false, true}) {
        std::ranges::fill(host.pixels, 0);
        host.send(fenlow_view_render{.code = FENLOW_VIEW_RENDER,
                                     .element = reinterpret_cast<fenlow_element*>(&owner),
                                     .include_popups = with_popups,
                                     .area = {0, 0, width, height}});
        EXPECT_EQ(std::count(host.pixels.begin(), host.pixels.end(), blue), with_popups ? 40 * 20 : 0);
    }
    host->popups().close(menu);
    EXPECT_EQ(count_blue(), 0);

    menu.set_attribute(attr::style,
                       u"display:none;margin:0;padding:0;background:blue;width:40px;height:20px;"
                       u"popup-animation: roll 100ms",
                       &*host);
    // The test moves the clock itself, so the animation doesn't depend on how fast the machine is.
    int64_t now = host->frame_time();
    host->set_frame_time(now);
    ASSERT_TRUE(host->popups().show(menu, &owner));
    // Rolling takes 100 ms in steps of 50, so 0, 10 and then all 20 lines of the menu are visible.
    for (const int rows : {0, 10, 20}) {
        EXPECT_EQ(count_blue(), 40 * rows);
        host->set_frame_time(now += 50);
        host->update();
    }
}

// The button of a web form: under the mouse it fades into a darker blue, and pressed it is darker still.
TEST(WindowlessView, TakesMouseKeysAndFocus) {
    hosted_view host;
    const std::string page = "<link rel=stylesheet href='file://" WEB_SHEETS
                             "/dist/css/bootstrap.css'><body style='margin:0'>"
                             "<button class='btn btn-primary' style='border-radius:0'>Send</button>";
    ASSERT_TRUE(host->load_markup({reinterpret_cast<const tool::byte*>(page.data()), page.size()}, "file:///page"));
    constexpr int on_button_x = 4, on_button_y = 20;
    int64_t now = 0;
    // Moves the test's clock on, lets the view act on it, draws and returns the color of one pixel
    // on the button, at its left where no letter is.
    auto color_after = [&](int ms) {
        host->set_frame_time(now += ms);
        host.send(fenlow_view_heartbeat{FENLOW_VIEW_HEARTBEAT});
        host.render(everything);
        return host.pixels[on_button_y * width + on_button_x];
    };
    auto mouse = [&](unsigned event, unsigned buttons = 0) {
        host.send(fenlow_view_mouse{FENLOW_VIEW_MOUSE, event, buttons, 0, on_button_x, on_button_y});
    };
    constexpr int fade_ms = 200, half_way_ms = 75;
    EXPECT_EQ(color_after(0), 0xFF0D6EFDu);
    // Kept as a copy, since the buffer is drawn over.
    const std::vector<uint32_t> untouched = host.pixels;
    mouse(FENLOW_MOUSE_MOVE);
    const uint32_t fading = color_after(half_way_ms);
    // Part of the way through the fade, the color lies strictly between both ends. Comparing whole
    // numbers works because the alpha is the same and red, the highest part that differs, falls
    // from 0x0D to 0x0B.
    EXPECT_TRUE(fading < 0xFF0D6EFDu && fading > 0xFF0B5ED7u) << std::hex << fading;
    EXPECT_EQ(color_after(fade_ms), 0xFF0B5ED7u);
    mouse(FENLOW_MOUSE_DOWN, 1);
    color_after(fade_ms);
    EXPECT_EQ(color_after(fade_ms), 0xFF0A58CAu);
    mouse(FENLOW_MOUSE_UP, 1);
    mouse(FENLOW_MOUSE_LEAVE);
    host.send(fenlow_view_focus{FENLOW_VIEW_FOCUS, 0});
    color_after(fade_ms);
    color_after(fade_ms);
    // The whole picture is compared, so hovering, pressing and the focus must have left no trace
    // anywhere.
    EXPECT_EQ(host.pixels, untouched);

    // Tab finds the button, which the window remembers.
    host.send(fenlow_view_focus{FENLOW_VIEW_FOCUS, 1});
    EXPECT_TRUE(host->focus_element());
    constexpr uint32_t tab = 258;
    host.send(fenlow_view_key{FENLOW_VIEW_KEY, FENLOW_KEY_DOWN, tab, 0});
    EXPECT_EQ(host->focus_element()->tag, tag::button);
}

// The iterator holds a descriptor itself while it counts. It is in both counts, so the comparison
// holds.
size_t open_descriptors() { return size_t(std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {})); }

TEST(WindowlessView, LeavesNothingBehind) {
    auto show_pages = [](int count) {
        for (int i = 0; i < count; ++i) {
            // Made and destroyed in each round, so what is still allocated afterwards has outlived
            // its view.
            hosted_view host;
            host->load_url(
                "data:text/html,<style>p { color: red }</style><p>Some <b>text</b><img src='data:,'><table><td>1");
            host.send(fenlow_view_heartbeat{FENLOW_VIEW_HEARTBEAT});
            EXPECT_EQ(host.render(everything), 1);
        }
    };
    show_pages(20);  // fills the caches of the process
    const size_t memory = mallinfo2().uordblks, descriptors = open_descriptors();
    show_pages(200);
    EXPECT_EQ(open_descriptors(), descriptors);
    // Cast to a signed type, since memory may also shrink and the difference would wrap around.
    // 5000 bytes for 200 pages are 25 a page, so even one lost block of 32 bytes in each would
    // exceed it with 6400.
    EXPECT_LT(ssize_t(mallinfo2().uordblks - memory), 5000) << "caches may differ by a little";
}

}  // namespace
}  // namespace html
