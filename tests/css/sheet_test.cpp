#include "css/sheet_parser.h"
#include "foundation/text_convert.h"

#include <gtest/gtest.h>

namespace {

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
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        all += tool::utf8::from_wchars(text).view();
    }
    std::string all;
};

struct sheet {
    explicit sheet(tool::wchars text) {
        html::set_thread_debug_output(&heard);
        html::sheet_source source;
        source.url = "s";
        html::sheet_parser(bag, nullptr, source, text).read_sheet();
        html::set_thread_debug_output(nullptr);
    }
    messages heard;
    html::style_bag bag;
};

TEST(Sheets, AFailureCostsItsOwnStatement) {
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
        {u"@charset 'x}'; @layer {a{b:c}} @x; a{zoom:1}", "a{zoom:1;} ", ""},
        {u"a{content:\"; } b{zoom:1}", "a{} b{zoom:1;} ", "unrecognized property syntax of 'content' at (s(1))\n"},
    };
    for (const auto& row : rows) {
        sheet read(row.text);
        std::string name(tool::utf8::from_wchars(row.text).view());
        EXPECT_EQ(describe(read.bag), row.rules) << name;
        EXPECT_EQ(read.heard.all, row.heard) << name;
    }
}

}  // namespace
