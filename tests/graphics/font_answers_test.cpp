/*
 * Checks that answers about fonts, kept on disk, outlive the object that stored them and are
 * dropped once the fonts, the rules or the language differ. The fixture points fontconfig and the
 * cache at a folder of its own through environment variables. Its finds() plays one run of a
 * program: it looks the question up, works out and adds an answer on a miss, and keeps the result
 * for the next run.
 */
#include "graphics/skia/font_answers.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <limits>
#include <map>
#include <optional>

namespace {

namespace fs = std::filesystem;

void write(const fs::path& path, const std::string& text) { std::ofstream(path) << text; }

// A user with one folder of fonts and one file of rules.
class FontAnswers : public testing::Test {
protected:
    FontAnswers() {
        fs::create_directories(home / "fonts");
        fs::create_directories(rules.parent_path());
        write(rules, "<fontconfig><dir>" + (home / "fonts").string() + "</dir><cachedir>" + home.string() +
                         "/cache</cachedir></fontconfig>");
        set("XDG_CACHE_HOME", home / "cache");
        set("FONTCONFIG_FILE", rules);
    }
    ~FontAnswers() override {
        // An empty option means that the variable was not set before, so it is removed instead of
        // being set to nothing.
        for (const auto& [name, value] : before) value ? setenv(name, value->c_str(), true) : unsetenv(name);
        fs::remove_all(home);
    }

    void set(const char* name, const std::string& value) {
        const char* old = std::getenv(name);
        // try_emplace leaves an existing entry alone, so a second set of the same variable does
        // not replace the value from before the test.
        before.try_emplace(name, old ? std::optional<std::string>(old) : std::nullopt);
        setenv(name, value.c_str(), true);
    }

    // Asks for these, as a program would.
    static bool finds(const std::string& question) {
        xskia::font_answers answers;
        const std::string* known = answers.find(question);
        if (known) EXPECT_EQ(*known, "answer");
        if (!known) {
            FcConfig* config = FcConfigCreate();
            FcConfigParseAndLoad(config, nullptr, false);
            FcConfigBuildFonts(config);
            // With the latest time there is, no file that the test has just written can be newer
            // than the time given here.
            answers.come_from(config, {.tv_sec = std::numeric_limits<time_t>::max()});
            FcConfigDestroy(config);
            answers.add(question, "answer");
        }
        answers.keep();
        return known;
    }

    // This stands before rules, which is built from it: members are initialised in the order of
    // their declaration.
    const fs::path home = fs::path(testing::TempDir()) / "font-answers";
    const fs::path rules = home / "rules/fonts.conf";
    std::map<const char*, std::optional<std::string>> before;  // variables
};

}  // namespace

TEST_F(FontAnswers, HoldUntilFontsOrRulesChange) {
    const struct {
        const char* name;
        std::function<void()> change;
    } rows[] = {
        {"a font", [&] { write(home / "fonts/new.ttf", ""); }},
        {"a rule", [&] { write(rules, "<fontconfig></fontconfig>"); }},
        {"a file beside the rules", [&] { write(home / "rules/local.conf", ""); }},
        {"the language", [&] { set("FC_LANG", "ja"); }},
        {"half a file",
         [&] {
             for (const auto& file : fs::directory_iterator(home / "cache/fenlow"))
                 fs::resize_file(file, fs::file_size(file) / 2);
         }},
    };
    for (const auto& row : rows) {
        // The result does not matter: it is a miss in the first round and may be a hit later, as
        // the last lookup of a round stores the answer anew.
        finds("question");
        EXPECT_TRUE(finds("question")) << row.name;
        row.change();
        EXPECT_FALSE(finds("question")) << row.name;
    }
}

TEST_F(FontAnswers, TellWhetherTheyWereEnough) {
    auto were_enough = [] { return xskia::font_answers().were_enough(); };
    EXPECT_FALSE(were_enough());
    // This run begins with nothing kept, and what it adds counts as enough. The run for "two"
    // finds answers but lacks its own, so they were not enough. Asking for "one" again adds
    // nothing, and "two" must survive that run.
    finds("one");
    EXPECT_TRUE(were_enough());
    finds("two");
    EXPECT_FALSE(were_enough());
    finds("one");
    EXPECT_TRUE(were_enough());
    EXPECT_TRUE(finds("two"));
}
