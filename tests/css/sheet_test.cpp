/*
 * Reads whole style sheets and compares both the rules kept and the messages sent. The sheet
 * struct catches the debug output while it parses, sorts the rules and then leaves both results
 * for the tests to read. Two describe functions turn rules and declarations into text. The inputs
 * run from small broken snippets, through constants, mixins, style sets and keyframes, to large
 * real sheets, the built-in ones, deep nesting and imports.
 */
#include "css/sheet_parser.h"
#include "foundation/text_convert.h"
#include "platform/application.h"
#include "style/animation/keyframes.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

namespace {

// Plain declarations come first, important ones next with a "!", variables last and without their
// names. Values are read as whole numbers, so the tests use properties such as zoom and z-index.
std::string describe(const html::style_prop_list& list) {
    std::string text;
    for (const html::declaration& d : list.declarations)
        text += tool::format("%s:%d;", html::css_property::name_of_id(d.property), d.value.get_int()).view();
    for (const html::declaration& d : list.important_declarations)
        text += tool::format("%s:%d!;", html::css_property::name_of_id(d.property), d.value.get_int()).view();
    for (const auto& item : list.variables.items()) text += tool::format("--:%d;", item.value.get_int()).view();
    return text;
}

// The rules in the order in which they apply.
std::string describe(const html::style_bag& bag) {
    std::string text;
    for (const auto& rule : bag.rules())
        text += tool::format("%S{%s} ", rule->selector_text, describe(*rule->declarations)).view();
    return text;
}

struct messages final : html::debug_output {
    // Messages are joined with nothing between them; their own line ends keep them apart.
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        all += tool::utf8::from_wchars(text).view();
    }
    std::string all;
};

struct sheet {
    explicit sheet(tool::wchars text, const char* url = "s") {
        // The output is set per thread and points into this object, so it is taken back before the
        // constructor ends. Otherwise later messages on this thread would go to an object that may
        // be gone.
        html::set_thread_debug_output(&heard);
        html::sheet_source source;
        source.url = url;
        html::sheet_parser(bag, nullptr, source, text).read_sheet();
        // The describe functions print the rules in the order they find them, so the sorting has
        // to come first.
        bag.sort_rules();
        html::set_thread_debug_output(nullptr);
    }
    messages heard;
    html::style_bag bag;
};

TEST(Sheets, AFailureCostsItsOwnStatement) {
    // A bad declaration costs only itself: "a{x;zoom:1;" loses x and keeps zoom. A bad selector
    // costs its whole block, nested rules included. A block left open at the end of the text still
    // counts, and the number in a message grows with each newline.
    const struct {
        const char16_t* text;
        const char* rules;
        const char* heard;
    } rows[] = {
        {u"b{z-index:2;zoom:3 !important} a,b.c{--x:4;z-index:1}",
         "b{z-index:2;zoom:3!;} a{z-index:1;--:4;} b.c{z-index:1;--:4;} ", ""},
        {u"<!-- a{z-index:1} --> /**//* } */ a{/**/zoom/**/:/**//**/2/**/}// }\n", "a{z-index:1;} a{zoom:2;} ", ""},
        {u"a{*zoom:1} b{z-index:2;.x:y;zoom:2}", "a{} b{z-index:2;zoom:2;} ",
         "unrecognized property name syntax at (s(1))\nunrecognized property name syntax at (s(1))\n"},
        {u"a{x;zoom:1;\nz-index 3; z-index:2", "a{zoom:1;z-index:2;} ",
         "bad property declaration syntax of 'x' at (s(1))\n"
         "bad property declaration syntax of 'z-index' at (s(2))\n"},
        {u"a{zoom:=;z-index:1} b{zoom:(;}c{z-index:1}", "a{z-index:1;} b{} c{z-index:1;} ",
         "unrecognized property syntax of 'zoom' at (s(1))\nunrecognized property syntax of 'zoom' at (s(1))\n"},
        {u"a{zoom:1} } b::no[x='}{'], c{ zoom:1; d{zoom:2} } e{zoom:=\\}; z-index:1} f{zoom:3}",
         "a{zoom:1;} e{z-index:1;} f{zoom:3;} ",
         "unrecognized css selector at (s(1))\nunrecognized property syntax of 'zoom' at (s(1))\n"},
        {u"a{b:1{z-index:1} zoom:2; content: url( }{; ) \"}\" =; z-index:3}", "a{zoom:2;z-index:3;} ",
         "unrecognized property syntax of 'b' at (s(1))\nunrecognized property syntax of 'content' at (s(1))\n"},
        {u"@charset 'x}'; @unknown {a{b:c}} @x; a{zoom:1}", "a{zoom:1;} ", ""},
        {u"@font-face{font-family:x y;src:local(z),url(z.eot?x)format('x'),url(z.ttf);unicode-range:U+1-2} a{}", "a{} ",
         ""},
        {u"@media (no:1) and (such:2),screen{a{zoom:1}} b{}", "a{zoom:1;} b{} ",
         "unknown media feature 'no' at (s(1))\nunknown media feature 'such' at (s(1))\n"},
        {u"a{content:\"; } b{zoom:1}", "a{} b{zoom:1;} ", "unrecognized property syntax of 'content' at (s(1))\n"},
    };
    for (const auto& row : rows) {
        const std::string name(tool::utf8::from_wchars(row.text).view());
        for (const char* time : {" first", " again"}) {  // then some declarations are known
            // A new bag and a new listener each time, so the second reading must send the same
            // messages again, not stay silent.
            sheet read(row.text);
            EXPECT_EQ(describe(read.bag), row.rules) << name << time;
            EXPECT_EQ(read.heard.all, row.heard) << name << time;
        }
    }
}

TEST(Sheets, DefineWhatTheirRulesName) {
    sheet read(
        uR"(
        @const two: 2, three: 3;
        @const two: 9;
        @mixin inner { z-index: @three }
        @mixin sized(Size) { zoom: Size; @inner }
        a { @sized(7); tab-size: @two }
        b { @sized(@two) }
        c { @unknown(1); zoom: 1; @sized(1, 2) }
        @set base { a { zoom: 1 }  @set nested { i { zoom: 5 } } }
        @set derived < base { b { zoom: 2 }  @import "x"; }
        @keyframes k { 50%, to { zoom: 2 } from { zoom: 1; no-such: 1 } 50% { zoom: 3 } }
        @keyframes bad { 0 { zoom: 1 } }
    )");
    // In c the unknown mixin adds nothing. The call with two arguments is reported, but still runs
    // with the first one and gives zoom:1 and z-index:3.
    EXPECT_EQ(describe(read.bag), "a{zoom:7;z-index:3;tab-size:2;} b{zoom:2;z-index:3;} c{zoom:1;zoom:1;z-index:3;} ");
    auto derived = read.bag.get_style_set("derived");
    ASSERT_TRUE(derived);
    // The derived set starts with the rules of its base and can also find the set nested there.
    // The import inside it is refused without harm to the rest.
    EXPECT_EQ(describe(*derived), "a{zoom:1;} b{zoom:2;} ");
    EXPECT_EQ(describe(*derived->get_style_set("nested")), "i{zoom:5;} ");
    std::string frames;
    for (const auto& frame : read.bag.find_keyframes("k")->frames)
        frames += tool::format("%g %s ", frame.position, describe(*frame.declarations)).view();
    // Frames are sorted by position, and the two at 50% stay separate, in the order written. The
    // "to" of the first block ends up last.
    EXPECT_EQ(frames, "0 zoom:1; 0.5 zoom:2; 0.5 zoom:3; 1 zoom:2; ");
    // A bare 0 is no position, and one such frame costs the whole animation.
    EXPECT_FALSE(read.bag.find_keyframes("bad"));
    EXPECT_EQ(read.heard.all,
              "unknown mixin 'unknown' at (s(8))\n"
              "too many mixin parameters at (s(8))\n"
              "AT-rule is not acceptable in this context, at (s(10))\n"
              "keyframes: unknown property at (s(11))\n"
              "keyframes: unrecognized position value at (s(12))\n");
}

// Real sheets keep every rule whose selector is understood.
TEST(Sheets, OfTheWebKeepTheirRules) {
    // The counts are rules in total, those under a condition, and selectors refused. The plain and
    // the minified sheet must give the same numbers, as only their spacing and spelling differ.
    const struct {
        const char* name;
        int rules, conditional, refused;
        const char16_t* last;
    } rows[] = {
        {"/normalize.css", 47, 0, 2, u"[hidden]"},
        {"/dist/css/bootstrap.css", 2956, 1469, 10, u".d-print-none"},
        {"/dist/css/bootstrap.min.css", 2956, 1469, 10, u".d-print-none"},
    };
    for (const auto& row : rows) {
        std::ifstream file(std::string(WEB_SHEETS) + row.name);
        // The braces make this a variable; with parentheses it could be read as a function
        // declaration. The empty pair is the end of the stream.
        std::string text{std::istreambuf_iterator<char>(file), {}};
        sheet read(tool::utf8::to_wide_string(tool::chars(text)));
        auto rules = read.bag.rules();
        EXPECT_EQ(rules.size(), size_t(row.rules)) << row.name;
        EXPECT_EQ(std::count_if(rules.begin(), rules.end(), [](auto& r) { return bool(r->condition); }),
                  row.conditional);
        // The rules are sorted by how they apply, so the one read last is found by its sequence.
        // It shows that reading got to the end of the file.
        auto last =
            std::max_element(rules.begin(), rules.end(), [](auto& a, auto& b) { return a->sequence < b->sequence; });
        EXPECT_EQ((*last)->selector_text, row.last);

        int refused = 0;
        std::istringstream lines(read.heard.all);
        for (std::string line; std::getline(lines, line);) {
            // Adds one for each line that begins this way. Refused selectors are expected in a
            // fixed number, while a refused property is a failure at once.
            refused += line.starts_with("unrecognized css selector");
            EXPECT_FALSE(line.starts_with("unrecognized property")) << line;
        }
        EXPECT_EQ(refused, row.refused) << row.name;
    }
}

TEST(Sheets, TheBuiltInOneIsUnderstood) {
    sheet read(tool::utf8::to_wide_string(gool::application::instance().get_builtin_resource(u"ux-master.css")),
               "fenlow:ux-master.css");
    // Any message at all fails the test, so the built-in sheet can't use a property or selector
    // that the parser doesn't know.
    EXPECT_EQ(read.heard.all, "");
    // Scroll bars take their parts from there; "a:link" comes from the sheet that it imports.
    for (const char* set : {"std-v-scrollbar", "std-h-scrollbar"}) EXPECT_TRUE(read.bag.get_style_set(set)) << set;
    EXPECT_NE(describe(read.bag).find("a:link{"), std::string::npos);
}

TEST(Sheets, TheOthersThatPagesCanLinkToAreUnderstood) {
    for (const char16_t* name : {u"msgbox.css", u"window-frame.css", u"extended-chrome.css"}) {
        sheet read(tool::utf8::to_wide_string(gool::application::instance().get_builtin_resource(name)),
                   "fenlow:x.css");
        EXPECT_EQ(read.heard.all, "");
        // Without this a resource that came back empty would pass, as it gives no message either.
        EXPECT_NE(describe(read.bag), "");
    }
}

// Each level would double the selectors.
TEST(Sheets, OfAFewLinesDontFillTheMemory) {
    std::u16string text;
    // Level n would have 2 to the power of n selectors. Four levels add up to 30 rules and a fifth
    // would make 62, which the limit below doesn't allow.
    for (int i = 0; i < 30; ++i) text += u".a,.b{zoom:1;";
    // Only two of the thirty blocks are closed; the end of the text closes the rest.
    sheet read(tool::ustring(text.c_str()) + u"}}");
    EXPECT_LT(read.bag.rules().size(), 60u);
    EXPECT_EQ(read.heard.all, "rules lie too deep within long lists of selectors at (s(1))\n");
}

TEST(Sheets, ImportsSortWhereTheyStand) {
    sheet read(
        uR"(
        li { z-index: 1 }
        @import "fenlow:master-base.css";
        li { z-index: 3 }
        @import "s.css";
    )",
        "http://h/s.css");
    std::string rules = describe(read.bag);
    // The text follows the order of applying, so the positions found show where the imported rules
    // landed between the two for li.
    size_t first = rules.find("li{z-index:1;}"), second = rules.find("caption{text-align"),
           third = rules.find("li{z-index:3;}");
    // A text that isn't found gives the largest position. The comparisons catch that for the first
    // two, but the third would pass as last, so it has a check of its own.
    EXPECT_TRUE(first < second && second < third && third != std::string::npos) << rules;
    // The last import leads back to the sheet being read, which would never end. It is reported
    // with its line, and the rules before it stay.
    EXPECT_EQ(read.heard.all, "@import of http://h/s.css inside itself at (http://h/s.css(5))\n");
}

}  // namespace
