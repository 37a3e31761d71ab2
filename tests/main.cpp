// Runs the tests whose names contain one of the words given, whatever their case; without any, all.
#include "graphics/skia/window_context.h"
#include "tests/pages.h"

#include <gtest/gtest.h>

#include <unistd.h>
#include <algorithm>
#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <iostream>

namespace {

// As names are compared: a page's dashes are underscores in the name of its test.
std::string lower(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(),
                   [](unsigned char c) { return c == '-' ? '_' : char(std::tolower(c)); });
    return text;
}

// Where tests put their files. Several runs may go on at the same time.
class own_folder {
public:
    own_folder() {
        char path[] = "/tmp/fenlow-tests-XXXXXX";
        if (!mkdtemp(path)) return;
        path_ = path;
        setenv("TEST_TMPDIR", path, true);
    }
    ~own_folder() {
        std::error_code ignored;
        if (!path_.empty()) std::filesystem::remove_all(path_, ignored);
    }

private:
    std::string path_;
};

// Whoever uses it is seen, also in the programs that tests start. The C library reads this as it is loaded; without the
// second setting, it leaves alone what a thread may soon use again.
void overwrite_freed_memory(char** arguments) {
    constexpr const char* settings = "GLIBC_TUNABLES";
    if (getenv(settings)) return;
    setenv(settings, "glibc.malloc.perturb=165:glibc.malloc.tcache_count=0", true);
    execv("/proc/self/exe", arguments);
}

}  // namespace

int main(int count, char** arguments) {
    overwrite_freed_memory(arguments);
    std::setlocale(LC_ALL, "");  // as most programs do
    const own_folder files;
    testing::InitGoogleTest(&count, arguments);
    std::vector<std::string> words;
    bool accept = false;
    for (int i = 1; i < count; ++i) {
        if (std::string(arguments[i]) == "--accept")
            accept = true;
        else if (std::string(arguments[i]) == "--card")
            xskia::set_default_backend(xskia::backend_kind::open_gl);
        else
            words.push_back(lower(arguments[i]));
    }
    tests::register_pages(accept);

    if (!words.empty()) {
        std::string filter;
        const auto& all = *testing::UnitTest::GetInstance();
        for (int s = 0; s < all.total_test_suite_count(); ++s) {
            const auto& suite = *all.GetTestSuite(s);
            for (int t = 0; t < suite.total_test_count(); ++t) {
                std::string name = std::string(suite.name()) + "." + suite.GetTestInfo(t)->name();
                if (std::any_of(words.begin(), words.end(),
                                [&](const auto& w) { return lower(name).find(w) != name.npos; }))
                    filter += name + ":";
            }
        }
        if (filter.empty()) {
            std::cerr << "no test has such a name\n";
            return 1;
        }
        testing::GTEST_FLAG(filter) = filter;
    }
    testing::GTEST_FLAG(brief) = true;
    return RUN_ALL_TESTS();
}
