#include "foundation/file_writing.h"

#include "foundation/encodings.h"

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

std::string content_of(const std::string& file) { return (std::ostringstream() << std::ifstream(file).rdbuf()).str(); }

// As somebody who may write a file of another one: beside it, where nobody may make a new one, or in its place.
TEST(FileWriting, LeavesFilesToTheirOwners) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can make files of others";
    constexpr uid_t owner = 12345, writer = 65534;
    // The folder of the tests may be closed to others.
    const std::string folder = "/tmp/file_writing_" + std::to_string(::getpid()), file = folder + "/a.txt";
    const char* const known = std::getenv("TMPDIR");
    const std::string usual = known ? known : "/tmp";
    ::setenv("TMPDIR", "/tmp", 1);
    for (const int rights : {0777, 0755}) {
        std::filesystem::create_directories(folder);
        std::ofstream(file) << "the old text";
        ASSERT_EQ(
            ::chown(file.c_str(), owner, owner) | ::chmod(file.c_str(), 0666) | ::chmod(folder.c_str(), mode_t(rights)),
            0);
        ASSERT_EQ(::seteuid(writer), 0);
        const bool is_written = tool::write_file(file.c_str(), tool::bytes_of("new"));
        ASSERT_EQ(::seteuid(0), 0);
        EXPECT_TRUE(is_written);
        EXPECT_EQ(content_of(file), "new");
        struct stat its;
        EXPECT_EQ(::stat(file.c_str(), &its), 0);
        EXPECT_EQ(its.st_uid, owner);
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
        std::filesystem::remove_all(folder);
    }
    ::setenv("TMPDIR", usual.c_str(), 1);
}

}  // namespace
