// Files have the icons of the desktop's theme.
#include "platform/file_icons.h"
#include "foundation/dispatch.h"
#include "graphics/bitmap.h"
#include "tests/controls/control_page.h"

#include <gtest/gtest.h>
#include <filesystem>
#include <fstream>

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

TEST(FileIcons, BecomeThumbnailsOfPictures) {
    const icon_themes folder;
    const std::string picture = (folder.root() / "a.bmp").string();
    html::element* e = nullptr;
    {
        gool::bitmap red({64, 32}, false, gool::argb(0xFFFF0000));
        const auto bytes = red.get_bytes();
        std::ofstream(picture, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), long(bytes.size()));
    }
    tests::control_page page(("<p id=a filename='" + picture +
                              "' style='behavior: file-thumbnail'><p id=b "
                              "filename=/nowhere.png style='behavior: file-thumbnail'>")
                                 .c_str());
    auto picture_of = [&](const char16_t* id) {
        e = page.find(id);
        e->behaviors()->get_image(*page.view, *e);
        page.view->update();
        EXPECT_TRUE(e->has_state(html::element_state::busy));
        for (int i = 0; i < 500 && e->has_state(html::element_state::busy); ++i)
            page.view->dispatch().wait(10), page.view->update();
        return e->behaviors()->get_image(*page.view, *e);
    };
    const auto small = picture_of(u"#a");
    ASSERT_TRUE(small);
    EXPECT_EQ(small->get_size().width, 16);
    EXPECT_EQ(small->get_size().height, 8);
    EXPECT_FALSE(picture_of(u"#b"));
    EXPECT_TRUE(e->has_state(html::element_state::invalid));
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

}  // namespace
