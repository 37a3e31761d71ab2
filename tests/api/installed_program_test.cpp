// The program of docs/embedding.md, built and run outside of this tree.
#include "foundation/dispatch.h"
#include "source_folder.h"
#include "tests/platform/x11_desktop.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>
#include <thread>

namespace {

std::string read(const std::string& path) {
    std::ostringstream all;
    all << std::ifstream(path).rdbuf();
    return all.str();
}

const std::string source = SOURCE_FOLDER "/docs/embedding";

TEST(Embedding, IsToldAsItIsBuilt) {
    std::string files;
    for (const auto& file : std::filesystem::directory_iterator(source)) files += read(file.path());
    const std::string text = read(source + ".md");
    const std::regex block("```\\w+\n([^`]*)```");
    int blocks = 0;
    for (std::sregex_iterator i(text.begin(), text.end(), block), end; i != end; ++i, ++blocks)
        EXPECT_NE(files.find((*i)[1]), files.npos) << (*i)[1];
    EXPECT_GT(blocks, 8);
}

TEST(Embedding, BuildsAProgramOutsideOfThisTree) {
    const std::filesystem::path folder = testing::TempDir() + "embedding-" + std::to_string(getpid()),
                                build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    std::filesystem::create_directories(folder);
    for (const auto& file : std::filesystem::directory_iterator(source))
        std::filesystem::copy(file, folder / file.path().filename());
    std::filesystem::create_directory(folder / "bin");
    std::filesystem::create_symlink("/usr/bin/clang-19", folder / "bin/cc");
    const std::string there = "cd " + folder.string() +
                              " && export PATH=$PWD/bin:$PATH PKG_CONFIG_PATH=$PWD/installed/lib/pkgconfig " +
                              "LD_LIBRARY_PATH=$PWD/installed/lib && ";
    ASSERT_EQ(system((there + "cmake --install " + build.string() + " --prefix installed > log 2>&1 && " +
                      "sh build.sh >> log 2>&1")
                         .c_str()),
              0)
        << read(folder / "log");
    // A host may have a script engine of its own.
    const std::string names = "nm -D installed/lib/libfenlow.so | grep -q ";
    EXPECT_EQ(system((there + names + "FenlowAPI && ! " + names + "JS_NewRuntime").c_str()), 0);

    tests::x11_desktop desktop;
    const tests::child_process shown({"/bin/sh", "-c", there + "exec ./first > output 2>&1"});
    auto prints = [&](const std::string& wanted) {
        for (const int64_t end = tool::async::clock_ms() + 20'000; tool::async::clock_ms() < end;) {
            if (read(folder / "output") == wanted) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        return false;
    };
    EXPECT_TRUE(prints("the page says 40\nthe dearest costs 7\n")) << read(folder / "output");
    for (int i = 0; i < 100 && read(folder / "output").find("greet") == std::string::npos; ++i) {
        desktop.type("Return");  // until the window has the keyboard
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    EXPECT_NE(read(folder / "output").find("greet was called with 3 characters\n"), std::string::npos);
    std::filesystem::remove_all(folder);
}

}  // namespace
