// The C interface, as hosts use it.
#include "source_folder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace {

TEST(CInterface, ServesAHostInPlainC) {
    const std::string library = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const std::string program = testing::TempDir() + "fenlow_host_" + std::to_string(getpid());
    // `-Werror` makes any warning about the header in strict C11 fail the test, and the rpath lets
    // the program find the library where this test's executable is.
    const std::string build =
        "gcc -std=c11 -D_GNU_SOURCE -Wall -Wextra -Wpedantic -Wshadow -Wconversion -Werror -I" SOURCE_FOLDER
        "/engine/api " SOURCE_FOLDER "/tests/api/host.c -o " +
        program + " -L" + library + " -lfenlow -pthread -ldl -Wl,-rpath," + library;
    ASSERT_EQ(std::system(build.c_str()), 0);
    // The host exits with 0 only if none of its checks failed.
    EXPECT_EQ(std::system(program.c_str()), 0);
    std::filesystem::remove(program);
}

}  // namespace
