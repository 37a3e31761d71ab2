// The programs in the documents, built and run outside of this tree.
#include "foundation/dispatch.h"
#include "tests/documents.h"
#include "tests/platform/x11_desktop.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

using tests::document_example;
using tests::read_file;

const std::string source = SOURCE_FOLDER "/docs/embedding";

// Each example must occur word for word in the files of the folder, which are joined into one
// string to search. The count at the end keeps the test from passing when no examples are found.
TEST(Embedding, IsToldAsItIsBuilt) {
    std::string files;
    for (const auto& file : std::filesystem::directory_iterator(source)) files += read_file(file.path());
    const std::vector<document_example> examples = tests::examples_in("docs/embedding.md");
    for (const document_example& example : examples) EXPECT_NE(files.find(example.text), files.npos) << example.text;
    EXPECT_GT(examples.size(), 8u);
}

// The first example in that language, or an empty string if the document has none.
std::string example(const char* document, const char* language) {
    for (const document_example& one : tests::examples_in(document)) {
        if (one.language == language) return one.text;
    }
    return "";
}

TEST(Embedding, BuildsAProgramOutsideOfThisTree) {
    // The process id keeps runs at the same time apart. The build folder is two levels above the
    // executable: `/b/bin/test` gives `/b`.
    const std::filesystem::path folder = testing::TempDir() + "embedding-" + std::to_string(getpid()),
                                build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    std::filesystem::create_directories(folder);
    for (const auto& file : std::filesystem::directory_iterator(source))
        std::filesystem::copy(file, folder / file.path().filename());
    std::filesystem::create_directory(folder / "bin");
    // `bin` comes first in `PATH` below, so whatever calls `cc` gets this compiler.
    std::filesystem::create_symlink("/usr/bin/clang-19", folder / "bin/cc");
    // Every `system` call starts a new shell, so each command has to begin with this. `$PWD` is
    // expanded after the `cd` and therefore means the new folder.
    const std::string there =
        "cd " + folder.string() +
        " && export PATH=$PWD/bin:$PWD/installed/bin:$PATH PKG_CONFIG_PATH=$PWD/installed/lib/pkgconfig " +
        "LD_LIBRARY_PATH=$PWD/installed/lib && ";
    ASSERT_EQ(system((there + "cmake --install " + build.string() + " --prefix installed > log 2>&1 && " +
                      "sh build.sh >> log 2>&1")
                         .c_str()),
              0)
        << read_file(folder / "log");
    // A host may have a script engine of its own.
    const std::string names = "nm -D installed/lib/libfenlow.so | grep -q ";
    // `grep -q` answers by its exit status alone: the first name must be among the library's
    // dynamic symbols, the second must not.
    EXPECT_EQ(system((there + names + "FenlowAPI && ! " + names + "JS_NewRuntime").c_str()), 0);

    tests::x11_desktop desktop;
    // `exec` puts the program in the shell's place, so the child process is the program itself.
    const tests::child_process shown({"/bin/sh", "-c", there + "exec ./first > output 2>&1"});
    // Looks every 20 ms for up to 20 seconds. The whole output has to be equal, so output that
    // already has more in it doesn't match.
    auto prints = [&](const std::string& wanted) {
        for (const int64_t end = tool::async::clock_ms() + 20'000; tool::async::clock_ms() < end;) {
            if (read_file(folder / "output") == wanted) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        return false;
    };
    EXPECT_TRUE(prints("the page says 40\nthe dearest costs 7\n")) << read_file(folder / "output");
    // At most 100 presses, 100 ms apart, so about 10 seconds. More than one press may arrive,
    // hence the search for a line below instead of a comparison of the whole output.
    for (int i = 0; i < 100 && read_file(folder / "output").find("greet") == std::string::npos; ++i) {
        desktop.type("Return");  // until the window has the keyboard
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    EXPECT_NE(read_file(folder / "output").find("greet was called with 3 characters\n"), std::string::npos);

    // This one has its pages in itself, and the library beside it.
    std::filesystem::create_directory(folder / "ui");
    // Each page leads to the next: this one loads the second, whose script closes the window. The
    // streams are temporaries, so each file is complete at the end of its statement.
    std::ofstream(folder / "ui/page.html")
        << "<script>setTimeout(() => { Window.this.load('second.html?id=5#place') })</script>";
    std::ofstream(folder / "ui/second.html") << "<script src='page.js'></script>";
    std::ofstream(folder / "ui/page.js") << "Window.this.close()";
    std::ofstream(folder / "main.c") << example("docs/how-to.md", "c");
    std::ofstream(folder / "CMakeLists.txt") << example("docs/how-to.md", "cmake");
    // The example is only statements, so it gets a `main` around it and a declaration of `greet`.
    // It needs no definition, as only the syntax is checked.
    std::ofstream(folder / "readme.c") << "#include <fenlow.h>\n"
                                          "extern void greet(void*, uint32_t, const fenlow_value*, fenlow_value*);\n"
                                          "int main(void) {"
                                       << example("README.md", "c") << "}";
    // With `set -e` the first command that fails ends the subshell; otherwise only the last one's
    // status would count. The library must now be found without `LD_LIBRARY_PATH`.
    const std::string commands = "unset LD_LIBRARY_PATH; export CMAKE_GENERATOR=Ninja; set -e\n" +
                                 example("docs/how-to.md", "sh") +
                                 "cc -fsyntax-only $(pkg-config --cflags fenlow) readme.c\n";
    EXPECT_EQ(system((there + "(" + commands + ") > log 2>&1").c_str()), 0) << read_file(folder / "log");
    // A failed `ASSERT_EQ` above returns before this and leaves the folder where it is.
    std::filesystem::remove_all(folder);
}

}  // namespace
