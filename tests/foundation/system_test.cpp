// What the foundation asks of the operating system: libraries, files, folders, encodings.
#include "foundation/encodings.h"
#include "foundation/mapped_file.h"
#include "foundation/mime_types.h"
#include "foundation/shared_libraries.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "platform/system_services.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>

namespace {

using namespace tool;

TEST(SharedLibraries, BindsWhatIsThere) {
    func_proxy<double(double)> cosine("libm.so.6", "cos"), misspelt("libm.so.6", "cosin"), missing("libnone.so", "cos");
    ASSERT_TRUE(cosine.get());
    EXPECT_EQ(cosine.get()(0), 1);
    EXPECT_FALSE(misspelt.get());
    EXPECT_FALSE(missing.get());

    // Not from the current folder, whatever lies there.
    std::string here = std::filesystem::relative("/lib/x86_64-linux-gnu/libm.so.6");
    EXPECT_FALSE(shared_libraries::instance().load(here.c_str()));
    EXPECT_EQ(shared_libraries::instance().load("libm.so.6"), shared_libraries::instance().load("libm.so.6"));
}

TEST(MimeTypes, AreFoundByName) {
    const struct {
        const char *name, *type;
    } rows[] = {{"a.htm", "text/html"},
                {"archive.tar.gz", "application/x-gzip"},
                {"x.c", "text/plain"},
                {"x.C", "application/x-cplusplus"},
                {"photo.JPG", ""},
                {"README", ""},
                {"x.", ""},
                {"a.zsh", "text/x-script.zsh"}};
    for (const auto& row : rows) EXPECT_EQ(get_mime_type(row.name).view(), row.type) << row.name;
    EXPECT_EQ(type_of_file("photo.JPG").view(), "image/jpeg");
    EXPECT_EQ(type_of_file("x.C").view(), "application/x-cplusplus");
    EXPECT_EQ(extensions_of("image/bmp"), (array<chars>{"bm", "bmp"}));
    const array<chars> pictures = extensions_of("image/*");
    EXPECT_TRUE(pictures.contains("png") && pictures.contains("svg") && !pictures.contains("txt"));
}

TEST(MimeTypes, AreReadFromWhatServersAndPagesSay) {
    const struct {
        const char *text, *type, *encoding;
    } rows[] = {{"Text/HTML; charset=\"windows-1251\"; x=y", "text/html", "windows-1251"},
                {"text/html;Charset = 'UTF-8'", "text/html", "UTF-8"},
                {"text/css; charset", "text/css", ""},
                {"text/plain; a=charset; charset=koi8-r ;base64", "text/plain", "koi8-r"},
                {";charset=utf-8", "", "utf-8"},
                {"", "", ""}};
    for (const auto& row : rows) {
        const content_type found = read_content_type(row.text);
        EXPECT_EQ(found.type.view(), row.type) << row.text;
        EXPECT_EQ(found.encoding.view(), row.encoding) << row.text;
    }
}

TEST(MappedFile, HoldsWholeFiles) {
    std::string folder = testing::TempDir() + "/mapped file";
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "/a.txt") << "abc";
    std::ofstream(folder + "/empty.txt");

    mm_file file;
    EXPECT_TRUE(file.open((folder + "/a.txt").c_str()));
    EXPECT_EQ(file.content().length(), 3u);
    EXPECT_TRUE(file.open((folder + "/empty.txt").c_str()));
    EXPECT_TRUE(file.content().is_empty());
    EXPECT_TRUE(file.open("/proc/self/maps")) << "has no size";
    EXPECT_GT(file.content().length(), 5000u);
    EXPECT_FALSE(file.open(folder.c_str()));
    EXPECT_FALSE(file.is_open());
    EXPECT_EQ(mkfifo((folder + "/pipe").c_str(), 0600), 0);
    EXPECT_FALSE(file.open((folder + "/pipe").c_str())) << "nobody writes";
    EXPECT_FALSE(file.open("/proc/kmsg")) << "has no end";
    std::filesystem::remove_all(folder);
}

TEST(SystemEnvironment, KnowsFoldersAndNames) {
    EXPECT_EQ(get_home_path(u"/a"), u"/a");
    EXPECT_TRUE(get_home_path(u"res/a.css").to_slice().ends_with(u"/bin/res/a.css"));
    EXPECT_EQ(get_full_path(u"/a/./b/../c/"), u"/a/c/");
    EXPECT_EQ(get_full_path(u"/a/\xD800"), u"/a/\xD800") << "half a character";
    EXPECT_EQ(platform::folder_by_name("appData"), platform::folder::app_data);
    EXPECT_FALSE(platform::folder_by_name("AppData"));
    EXPECT_FALSE(get_computer_name().is_empty());

    std::string config = testing::TempDir() + "/config";
    std::filesystem::create_directory(config);
    std::ofstream(config + "/user-dirs.dirs")
        << "# chosen\nXDG_DOWNLOAD_DIR=\"$HOME/Fetched\"\nXDG_MUSIC_DIR=\"/music\"\n";
    std::string home = getenv("HOME") ? getenv("HOME") : "",
                old = getenv("XDG_CONFIG_HOME") ? getenv("XDG_CONFIG_HOME") : "";
    setenv("XDG_CONFIG_HOME", config.c_str(), 1);
    setenv("HOME", "/home/me", 1);
    EXPECT_EQ(platform::system().folder_path(platform::folder::downloads), u"/home/me/Fetched");
    EXPECT_EQ(platform::system().folder_path(platform::folder::music), u"/music");
    EXPECT_EQ(platform::system().folder_path(platform::folder::documents), u"/home/me/Documents");
    EXPECT_EQ(get_user_folder("XDG_CONFIG_HOME", ".config").view(), config);
    setenv("XDG_CONFIG_HOME", "here", 1);  // means nothing: programs begin in different folders
    EXPECT_EQ(get_user_folder("XDG_CONFIG_HOME", ".config"), "/home/me/.config");
    home.empty() ? unsetenv("HOME") : setenv("HOME", home.c_str(), 1);
    old.empty() ? unsetenv("XDG_CONFIG_HOME") : setenv("XDG_CONFIG_HOME", old.c_str(), 1);
    std::filesystem::remove_all(config);
}

TEST(Encodings, ReadAndWriteText) {
    const struct {
        const char* encoding;
        ustring text;
        std::string data;
    } rows[] = {{"UTF-16BE", u"a\u0416", std::string("\0a\4\x16", 4)},
                {"iso-8859-1", u"\u201Ca\u20AC",
                 "\x93"
                 "a\x80"},
                {"windows-1251", u"\u0416", "\xC6"},
                {"gb2312", u"\u4E2D", "\xD6\xD0"},
                {"utf-8", u"\u0416", "\xD0\x96"}};
    for (const auto& row : rows) {
        array<byte> data;
        EXPECT_TRUE(encode_text(row.text, row.encoding, data));
        EXPECT_EQ(std::string(data.begin(), data.end()), row.data) << row.encoding;
        EXPECT_EQ(decode_text(data, row.encoding), row.text) << row.encoding;
    }
    array<byte> data;
    EXPECT_FALSE(encode_text(u"a", "no-such-charset", data));
    const ustring cut = u"\U0001F600\xD83D \xD55C";  // a whole one, half of one, and a sign of Korean
    EXPECT_EQ(valid_utf8(utf8::from_wchars(cut)).view(), "\xF0\x9F\x98\x80\xEF\xBF\xBD \xED\x95\x9C");
}

}  // namespace
