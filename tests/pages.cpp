#include "tests/pages.h"

#include "dom/markup.h"
#include "source_folder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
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
        for (const auto& question : questions) {
            fs::path page = entry.path(), expected = fs::path(page).replace_extension(question.ending);
            if (!fs::exists(expected)) continue;
            // A filter takes a dash for the start of what it leaves out.
            std::string name = fs::relative(expected, root);
            std::replace(name.begin(), name.end(), '-', '_');
            testing::RegisterTest("Pages", name.c_str(), nullptr, nullptr, __FILE__, __LINE__,
                                  [=, answer = question.answer]() -> testing::Test* {
                                      return new page_test(page, expected, answer, accept);
                                  });
        }
    }
}

}  // namespace tests
