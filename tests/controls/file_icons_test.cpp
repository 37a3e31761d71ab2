// Files have the icons of the desktop's theme.
#include "platform/file_icons.h"
#include "foundation/stream_connection.h"
#include "graphics/bitmap.h"
#include "graphics/cursor.h"
#include "tests/controls/control_page.h"
#include "view/input/mouse.h"
#include "view/input/timers.h"

#include <gtest/gtest.h>
#include <filesystem>
#include <fstream>
#include <future>

namespace {

namespace fs = std::filesystem;

// A theme with folders at 16 and 48 pixels and texts at 32, and one that it inherits from.
class icon_themes {
public:
    icon_themes() : root_(::testing::TempDir() + "icon_themes_test") {
        theme("Own", "Inherits=Other\n",
              {{"16", "inode-directory"}, {"48", "inode-directory"}, {"32", "text-x-generic"}});
        theme("Other", "", {{"16", "image-x-generic"}});
        setenv("XDG_DATA_HOME", root_.c_str(), true);
        platform::set_icon_theme("Own");
    }
    ~icon_themes() {
        unsetenv("XDG_DATA_HOME");
        platform::set_icon_theme("Adwaita");
        fs::remove_all(root_);
    }
    const fs::path& root() const { return root_; }

private:
    void theme(const char* name, const char* more, std::initializer_list<std::pair<const char*, const char*>> icons) {
        const fs::path folder = root_ / "icons" / name;
        fs::create_directories(folder);
        std::ofstream index(folder / "index.theme");
        index << "[Icon Theme]\n" << more;
        for (const auto& [size, icon] : icons) {
            index << '[' << size << "]\nSize=" << size << '\n';
            fs::create_directories(folder / size);
            std::ofstream(folder / size / (std::string(icon) + ".svg"))
                << "<svg xmlns='http://www.w3.org/2000/svg' width='" << size << "' height='" << size << "'/>";
        }
    }
    const fs::path root_;
};

TEST(FileIcons, ComeFromTheThemeOfTheDesktop) {
    const icon_themes themes;
    std::ofstream(themes.root() / "notes") << "plain text\n";
    const std::string folder = themes.root().string();
    const struct {
        std::string path;
        bool by_name;
        int size, expected;  // 0 for none
    } cases[] = {
        {folder, false, 16, 16},
        {folder, false, 40, 40},
        {folder + "/notes", false, 16, 16},
        {"missing.txt", false, 32, 32},
        {folder + "/gone.png", false, 16, 16},
        {"x.mp3", true, 16, 0},
    };
    for (const auto& c : cases) {
        const auto icon = platform::find_file_icon(tool::utf8::to_wide_string(c.path.c_str()), c.by_name, c.size);
        EXPECT_EQ(icon ? icon->get_size().width : 0, c.expected) << c.path << ' ' << c.size;
    }
    tests::control_page page(
        "<p id=a filename=a.txt style='behavior: file-icon'><p id=b filename=' ' style='behavior: "
        "file-icon'><p id=c filename=a.mp3 style='behavior: shell-icon'>");
    html::element& a = *page.find(u"#a");
    const auto icon = a.find_behavior("file-icon")->get_image(*page.view, a);
    EXPECT_TRUE(icon);
    EXPECT_EQ(icon, a.find_behavior("file-icon")->get_image(*page.view, a));
    for (const char16_t* id : {u"#b", u"#c"}) {
        html::element& e = *page.find(id);
        EXPECT_FALSE(e.behaviors()->get_image(*page.view, e));
    }
    page.view->update();
    EXPECT_FALSE(page.find(u"#b")->has_state(html::element_state::invalid));
    EXPECT_TRUE(page.find(u"#c")->has_state(html::element_state::invalid));
}

// A list that scrolls, with a picture and a missing one.
class thumbnail_page : public tests::control_page {
public:
    explicit thumbnail_page(const std::string& picture)
        : control_page(("<style>div { height: 50px; overflow: auto } p { height: 30px; behavior: file-thumbnail } "
                        "</style><div><p id=a filename='" +
                        picture + "'><p id=b filename=/nowhere.png><pre style='height: 500px'></pre></div>")
                           .c_str()) {}

    tool::handle<gool::image> paint(html::element& e) {
        const auto now = e.behaviors()->get_image(*view, e);
        view->update();
        return now;
    }
    tool::handle<gool::image> picture_of(html::element& e) {
        tool::handle<gool::image> picture;
        for (int i = 0; i < 500 && !(picture = paint(e)) && !e.has_state(html::element_state::invalid); ++i)
            view->dispatch().wait(10);
        return picture;
    }
    void wait_for(html::element& e) {
        for (int i = 0; i < 500 && e.has_state(html::element_state::busy); ++i)
            view->dispatch().wait(10), view->update();
    }
};

std::string write_picture(const fs::path& path) {
    gool::bitmap red({64, 32}, false, gool::argb(0xFFFF0000));
    const auto bytes = red.get_bytes();
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), long(bytes.size()));
    return path.string();
}

TEST(FileIcons, BecomeThumbnailsOfPictures) {
    const icon_themes folder;
    thumbnail_page page(write_picture(folder.root() / "a.bmp"));
    const auto small = page.picture_of(*page.find(u"#a"));
    ASSERT_TRUE(small);
    EXPECT_EQ(small->get_size().width, 16);
    EXPECT_EQ(small->get_size().height, 8);
    html::element& missing = *page.find(u"#b");
    EXPECT_FALSE(page.picture_of(missing));
    EXPECT_TRUE(missing.has_state(html::element_state::invalid));
}

TEST(FileIcons, LoadNoThumbnailOfWhatHasScrolledAway) {
    const icon_themes folder;
    thumbnail_page page(write_picture(folder.root() / "a.bmp"));
    // All threads have work, so that the picture waits for its turn.
    struct long_work final : tool::resource_x<long_work, tool::async::task> {
        long_work(tool::async::dispatch* d, std::shared_future<void> end) : resource_x(d), end(std::move(end)) {}
        void run() override { end.wait(); }
        const std::shared_future<void> end;
    };
    std::promise<void> end;
    const std::shared_future<void> ended = end.get_future().share();
    constexpr int threads = 4;
    for (int i = 0; i < threads; ++i) tool::handle<long_work>(new long_work(&page.view->dispatch(), ended))->start();

    html::element &a = *page.find(u"#a"), &list = *page.find(u"div");
    page.paint(a);
    EXPECT_TRUE(a.has_state(html::element_state::busy));
    page.view->scroll_to(list, {0, 200}, false);
    page.wait_for(a);
    EXPECT_FALSE(a.has_state(html::element_state::busy));
    EXPECT_FALSE(a.has_state(html::element_state::invalid));
    end.set_value();
    page.view->scroll_to(list, {0, 0}, false);
    EXPECT_TRUE(page.picture_of(a));
}

TEST(ColumnResizer, StopsAtTheSmallestWidths) {
    tests::control_page page(
        "<style>* { margin: 0; padding: 0; border: 0 } table { border-spacing: 0 } th { width: 100px; "
        "min-width: 40px }</style><table style='behavior: column-resizer'><thead><tr><th id=a>A"
        "<th id=b>B</thead><tbody><tr><td>1<td>2</table>");
    html::element& a = *page.find(u"#a");
    const int edge = a.get_border_box(*page.view, html::origin::view).right;
    auto drag = [&](int from, int to) {
        page.mouse(html::mouse_code::move, {from, 5});
        page.mouse(html::mouse_code::down, {from, 5}, 1);
        page.mouse(html::mouse_code::move, {to, 5}, 1);
        page.mouse(html::mouse_code::up, {to, 5}, 1);
        page.view->update();
        return a.layout().width;
    };
    EXPECT_EQ(drag(edge - 2, edge + 28), 130);
    EXPECT_EQ(drag(edge + 31, 3), 40);
    EXPECT_EQ(drag(10, 60), 40) << "not at an edge";

    // The table grows to the other side than the mouse goes.
    page.find(u"table")->set_attribute(html::attr::dir, u"rtl", page.view.get());
    page.view->update();
    const int left = a.get_border_box(*page.view, html::origin::view).left;
    page.mouse(html::mouse_code::down, {left + 1, 5}, 1);
    for (int x : {left - 9, left - 19, left - 29}) page.mouse(html::mouse_code::move, {x, 5}, 1);
    page.mouse(html::mouse_code::up, {left - 29, 5}, 1);
    page.view->update();
    EXPECT_EQ(a.layout().width, 70);
}

TEST(ColumnResizer, KeepsTheEdgeAtTheMouseInATableWithAWidthOfItsOwn) {
    tests::control_page page(
        "<style>* { margin: 0; padding: 0; border: 0 } table { border-spacing: 0; width: 300px } th { width: 50px; "
        "min-width: 20px }</style><table style='behavior: column-resizer'><thead><tr><th id=a>A<th id=b>B<th id=c>C"
        "</thead><tbody><tr><td>1<td>2<td>3</table>");
    const auto widths = [&] { return page.boxes(u"th"); };
    const auto drag = [&](int from, int to) {
        page.mouse(html::mouse_code::down, {from, 5}, 1);
        for (int x : {(from + to) / 2, to}) page.mouse(html::mouse_code::move, {x, 5}, 1), page.view->update();
        page.mouse(html::mouse_code::up, {to, 5}, 1);
        return widths();
    };
    const std::string before = widths();
    EXPECT_TRUE(drag(100, 130).starts_with("0,0 130x")) << widths();
    EXPECT_TRUE(drag(130, 190).starts_with("0,0 180x")) << "the next one keeps its least width: " << widths();
    EXPECT_EQ(drag(180, 100), before);
}

TEST(ColumnResizer, MovesTheEdgeBetweenColumnsThatShareTheRest) {
    tests::control_page page(
        "<style>* { margin: 0; padding: 0; border: 0 } table { border-spacing: 2px; width: 300px } th { width: *; "
        "min-width: 60px }</style><table style='behavior: column-resizer'><thead><tr><th id=a>A<th id=b>B"
        "</thead><tbody><tr><td>1<td>2</table>");
    html::element &a = *page.find(u"#a"), &b = *page.find(u"#b");
    const int edge = a.get_border_box(*page.view, html::origin::view).right;
    constexpr int west_east = 7;
    for (int from_edge : {-4, -3, 1, 3, 4}) {
        page.mouse(html::mouse_code::move, {edge + from_edge, 5});
        page.view->mouse().on_timer(html::input_timer::mouse_idle);
        EXPECT_EQ(page.view->cursor()->kind == west_east, std::abs(from_edge) <= 3) << from_edge;
    }
    auto drag = [&](int from, int to) {
        page.mouse(html::mouse_code::down, {from, 5}, 1);
        page.mouse(html::mouse_code::move, {to, 5}, 1);
        page.mouse(html::mouse_code::up, {to, 5}, 1);
        page.view->update();
        return std::pair(a.layout().width, b.layout().width);
    };
    EXPECT_EQ(drag(edge, edge + 30), std::pair(177, 117));
    EXPECT_EQ(drag(edge + 30, 299), std::pair(234, 60));
    EXPECT_EQ(drag(edge + 87, 1), std::pair(60, 234));
}

}  // namespace
