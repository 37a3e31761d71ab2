#include "tests/pages.h"

#include "dom/markup.h"
#include "script/script_view.h"
#include "source_folder.h"
#include "tests/layout/picture.h"
#include "view/scrolling/scroll_context.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>

namespace tests {
namespace {

namespace fs = std::filesystem;

std::string read_file(const fs::path& path) {
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

std::string tree_of(const fs::path& page) {
    std::string markup = read_file(page);
    tool::string url = "file://" + page.string();
    tool::handle<html::document> document = new html::document(url);
    parse_markup(*document, {reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, {url});
    return std::string(dump_tree(*document).view());
}

// What a page can be asked for, by the ending of the file that has the answer.
constexpr struct {
    std::string_view ending;
    std::string (*answer)(const fs::path& page);
} questions[] = {{".tree", tree_of}};

// Finds the first pixel that differs, but for the rounding of colours. Scrolls both pages to their end.
class look_test final : public testing::Test {
public:
    look_test(fs::path page, fs::path like) : page_(std::move(page)), like_(std::move(like)) {}

    void TestBody() override {
        const laid_out_page page(read_file(page_), size, new qjs::xview), like(read_file(like_), size, new qjs::xview);
        const int bottom = std::max(height_of(page), height_of(like));
        for (int top = 0; top < bottom && !HasFailure(); top += size.height)
            compare(draw(page, top), draw(like, top), top);
    }

private:
    static constexpr gool::size size{400, 300};

    static int height_of(const laid_out_page& page) {
        return get_scroll_info(*page.view, *page.view->root()).content.height();
    }

    static canvas draw(const laid_out_page& page, int top) {
        show_scroll_position(*page.view, *page.view->root(), {0, top});
        canvas picture(size);
        page.view->render(*picture.graphics, {});
        return picture;
    }

    void compare(const canvas& given, const canvas& expected, int top) {
        for (int y = 0; y < size.height; ++y) {
            for (int x = 0; x < size.width; ++x) {
                if (is_close(given.at(x, y), expected.at(x, y))) continue;
                FAIL() << page_ << " at " << x << "," << y << ", scrolled by " << top << ": " << std::hex
                       << given.at(x, y) << ", not " << expected.at(x, y);
            }
        }
    }

    static bool is_close(uint32_t a, uint32_t b) {
        for (int shift = 0; shift < 24; shift += 8) {
            if (std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > 2) return false;
        }
        return true;
    }

    fs::path page_, like_;
};

class page_test final : public testing::Test {
public:
    page_test(fs::path page, fs::path expected, std::string (*answer)(const fs::path&), bool accept)
        : page_(std::move(page)), expected_(std::move(expected)), answer_(answer), accept_(accept) {}

    void TestBody() override {
        std::string given = answer_(page_);
        if (accept_)
            std::ofstream(expected_, std::ios::binary) << given;
        else
            EXPECT_EQ(read_file(expected_), given) << page_;
    }

private:
    fs::path page_, expected_;
    std::string (*answer_)(const fs::path&);
    bool accept_;
};

}  // namespace

void register_pages(bool accept) {
    const fs::path root = SOURCE_FOLDER "/tests/pages";
    for (const auto& entry : fs::recursive_directory_iterator(root)) {
        if (entry.path().extension() != ".html") continue;
        auto add = [&](const fs::path& expected, std::function<testing::Test*()> make) {
            // A filter takes a dash for the start of what it leaves out.
            std::string name = fs::relative(expected, root);
            std::replace(name.begin(), name.end(), '-', '_');
            testing::RegisterTest("Pages", name.c_str(), nullptr, nullptr, __FILE__, __LINE__, std::move(make));
        };
        if (fs::path like = fs::path(entry.path()).replace_extension(".like"); fs::exists(like))
            add(like, [page = entry.path(), like] { return new look_test(page, like); });
        for (const auto& question : questions) {
            fs::path page = entry.path(), expected = fs::path(page).replace_extension(question.ending);
            if (!fs::exists(expected)) continue;
            add(expected, [=, answer = question.answer] { return new page_test(page, expected, answer, accept); });
        }
    }
}

}  // namespace tests
