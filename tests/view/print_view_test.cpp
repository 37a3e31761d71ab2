#include "view/print_view.h"

#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// How many lines of text a page shows: bands of rows with ink.
int count_lines(print_view& v, int page) {
    tool::handle<gool::bitmap> picture = new gool::bitmap(v.client_size(), false);
    v.draw_page(*v.application().create_graphics_for_image(*picture, gool::color(255, 255, 255)), page);
    int lines = 0;
    bool was_inked = false;
    for (int y = 0; y < picture->get_size().height; ++y) {
        bool is_inked = false;
        for (int x = 0; x < picture->get_size().width; ++x) is_inked |= (picture->row(y)[x] & 0xFFFFFF) != 0xFFFFFF;
        lines += is_inked && !was_inked;
        was_inked = is_inked;
    }
    return lines;
}

TEST(PrintView, ShowsOnEachPageOnlyItsLines) {
    tool::handle<print_view> v = new print_view;
    v->on_size({600, 500});
    const std::string_view markup =
        "<style>html, body, p { margin: 0; padding: 0 } p { font: 32px/40px sans-serif }</style>"
        "<div style='height: 200px'></div><p>x<br>x<br>x<br>x<br>x</p><span>x</span>";
    v->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "file:///page.html");
    EXPECT_EQ(v->cut_into_pages(), 3);
    EXPECT_EQ(count_lines(*v, 1), 0);
    EXPECT_EQ(count_lines(*v, 2), 3);
    EXPECT_EQ(count_lines(*v, 3), 3);
    v->close();
}

}  // namespace
}  // namespace html
