/*
 * Checks how style properties are named, parsed, read back, saved, inherited and reset. Most tests
 * walk the same rows of a text file, each a declaration with the properties that a style must hold
 * after it. The fixture's applied() puts a declaration into a style and gives back its text, which
 * is then compared, fed into a second style or passed down from a parent. Smaller tables further
 * down cover variables and color functions, where an empty result means that the declaration was
 * dropped.
 */
#include "css/enum_value.h"
#include "dom/writers.h"
#include "source_folder.h"
#include "tests/css/applied_properties.h"

#include <gtest/gtest.h>

#include <fstream>
#include <set>

namespace html {
namespace {

using tool::value;
using Properties = AppliedProperties;

// Declarations, each with all that the style has then, indented below it.
struct row {
    std::string declaration, result;
    // Cuts at the first colon, so "width: 1px" gives "width". A line without a colon is its own
    // name.
    std::string name() const { return declaration.substr(0, declaration.find(':')); }
};
// A line that doesn't begin with a space opens a row, and indented ones are joined to it with "; "
// after their first four characters are cut. The file must therefore open with an unindented line,
// and an indented line needs at least four characters. A file that can't be opened gives no rows,
// which ReadBackWhatWasDeclared notices, as the built-in names are then missing.
std::vector<row> read_rows() {
    std::vector<row> rows;
    std::ifstream file(SOURCE_FOLDER "/tests/css/property_values.txt");
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(" "))
            rows.push_back({line, ""});
        else
            rows.back().result += (rows.back().result.empty() ? "" : "; ") + line.substr(4);
    }
    return rows;
}

TEST(PropertyNames, HaveTheirIds) {
    EXPECT_EQ(css_property::id_of_name("place-content"), 278);
    // Asking for the id of an unknown name registers it. The new id has to fall in the gap after
    // place-content and before flex-grow, and find_id must then give the same one.
    const int fresh = css_property::id_of_name("x-first");
    EXPECT_GE(fresh, 279);
    EXPECT_LT(fresh, css_property::id_of_name("flex-grow"));
    EXPECT_EQ(css_property::find_id("x-first"), fresh);
    for (const char* name : {"direction", "place-content", "flex-grow", "flex-basis", "x-first"})
        EXPECT_EQ(css_property::name_of_id(css_property::find_id(name)), name);
    // Ids that belong to no property, below, far above and just past the last one, give an empty
    // name and not a failure.
    for (int id : {-1, (1 << 24) - 1, int(css_property_id::last_added) + 1})
        EXPECT_TRUE(css_property::name_of_id(id).is_empty()) << id;
}

TEST(PropertyWords, MayNameLengthsElsewhere) {
    // The word "medium" is also a length keyword, so a sheet has already turned it into a length
    // by the time this table is asked. The table must still find its own word behind that length
    // and give code 2.
    static constexpr tool::keyword words[] = {{1, u"thin"}, {2, u"medium"}};
    constexpr tool::keyword_table table{u"strokes", words};
    size_v medium;
    int code = 0;
    ASSERT_TRUE(parse_length_keyword(u"medium", medium));  // as sheets are read
    EXPECT_TRUE(keyword_from_value(medium.to_value(), table, code));
    EXPECT_EQ(code, 2);
}

TEST_F(Properties, ReadBackWhatWasDeclared) {
    std::set<std::string> names;
    for (const row& each : read_rows()) {
        names.insert(each.name());
        EXPECT_EQ(applied(each.declaration), each.result) << each.declaration;
    }
    // Walks places and not ids, since the ids have gaps; id_at turns one into the other. A
    // built-in property that has no row in the file fails here, so adding a property means adding
    // a row.
    for (int place = 0; place < css_property::built_in_count; ++place) {
        std::string name(css_property::name_of_id(css_property::id_at(place)).view());
        EXPECT_TRUE(names.contains(name)) << name << " is in no row";
    }
}

TEST_F(Properties, TakeBackWhatTheyGave) {
    for (const row& each : read_rows()) {
        style s;
        applied(each.declaration, s);
        // Asks for every numbered property, not just the declared one, because a declaration such
        // as a shorthand sets several.
        for (int id = 0; id < css_property::numbered_count; ++id) {
            value given = s.get_property_value(id);
            // Only values of these kinds are handed back; the others are skipped.
            bool is_plain = given.is_number() || given.is(value::kind::length) || given.is(value::kind::color) ||
                            given.is(value::kind::enumeration);
            if (!is_plain) continue;
            // A new style for each property keeps an earlier one from hiding a failure. It must
            // exist before the context, which holds its address.
            style fresh;
            element_context context(v.get(), page.get(), *e, &fresh);
            fresh.apply_property(context, id, {&given, 1}, value::space_list, nullptr);
            EXPECT_EQ(text_of(fresh.get_property_value(id)), text_of(given))
                << each.declaration << " " << css_property::name_of_id(id).view();
        }
    }
}

// Of a letter that was shown, and of which a script has changed something else.
TEST_F(Properties, AreSavedAsTheyWereWritten) {
    const int other = css_property::id_of_name("x-other");
    for (const row& each : read_rows()) {
        // The variable comes along to show that its value keeps its spacing, comma and slash.
        const std::string written = each.declaration + "; --v: 0 1px, a/b";
        e->set_attribute(attr::style, tool::utf8::to_wide_string(tool::chars(written)), nullptr, writer::page);
        e->adopt_style_attribute();
        // Reads the style anew on each call, so the same lambda serves before and after the edit.
        const auto saved = [&] {
            return std::string(tool::utf8::from_wchars(e->runtime_style()->to_css_text()).view());
        };
        EXPECT_EQ(saved(), written);
        // Until this edit the text is given back exactly as written. Afterwards it is put together
        // again: the new property lands before the variables, and the text ends in "; ".
        e->edit_runtime_style(nullptr, [&](style_prop_map& own) { return own.add_declaration(other, 5); });
        // Some properties have two names.
        const std::string name(css_property::name_of_id(css_property::find_id(each.name().c_str())).view());
        EXPECT_EQ(saved(), name + each.declaration.substr(each.name().size()) + "; x-other: 5; --v: 0 1px, a/b; ");
    }
}

// Else they would run once the markup is saved, and shown as a page.
TEST_F(Properties, OfForeignProgramsArentSaved) {
    // The second row hides a semicolon and a colon behind the CSS escapes \3b and \3a. Neither
    // spelling may bring the prototype into the saved text, while the color before it stays.
    for (const auto& [text, saved] :
         {std::pair(u"color: red; prototype: X url(x.js); width: calc(1px + 1%)",
                    u"color: red; width: calc(1px + 1%); "),
          {u"color: red; prototype: X; \\3b prototype: X url(x.js); prototype\\3a X: 1", u"color: red; "}}) {
        e->set_attribute(attr::style, text);
        e->adopt_style_attribute();
        EXPECT_EQ(e->runtime_style()->to_css_text(), saved);
    }
}

TEST_F(Properties, StartAnewWithInitial) {
    for (const row& each : read_rows()) {
        for (const char* keyword : {": initial", ": unset"}) {
            // The later declaration wins, so s first takes the value and then loses it again. It
            // must equal a style that only says initial or, for unset, one that was never touched.
            style s, fresh;
            // What is inherited says so, or the parent's would come down.
            if (keyword[2] == 'i') applied(each.name() + keyword, fresh);
            // "display: flex" says the direction too.
            applied(each.declaration + ";" + each.name() + keyword + ";flex-direction: initial", s);
            EXPECT_TRUE(s.equals(fresh)) << each.declaration << keyword;
        }
    }
}

// What children inherit also has a first value, in set_initial. These have none: the desktop decides, the font, or the
// page.
TEST_F(Properties, OfAParentStopAtInitial) {
    const std::set<std::string> without_one = {"text-selection-color",
                                               "text-selection-background-color",
                                               "text-selection-caret-color",
                                               "list-marker-size",
                                               "scroll-manner-x",
                                               "scroll-manner-y",
                                               "vertical-scrollbar",
                                               "horizontal-scrollbar",
                                               "zoom"};
    for (const row& each : read_rows()) {
        if (without_one.contains(each.name())) continue;
        const int id = css_property::find_id(each.name().c_str());
        style above, other, heir, own, elsewhere;
        applied(each.declaration, above);
        heir.inherit_from(*v, *e, above);
        // A child that doesn't show its parent's value isn't inheriting this property, or can't be
        // told apart, so the row has nothing to prove.
        if (text_of(heir.get_property_value(id)) != text_of(above.get_property_value(id))) continue;
        applied(each.name() + ": initial", own);
        applied(each.name() + ": initial", elsewhere);
        own.inherit_from(*v, *e, above);
        elsewhere.inherit_from(*v, *e, other);
        // One style has the parent with the declared value, the other a parent with nothing set.
        // If both read the same, initial has kept the parent's value out.
        EXPECT_EQ(text_of(own.get_property_value(id)), text_of(elsewhere.get_property_value(id))) << each.declaration;
    }
}

TEST_F(Properties, OfOnePaintComeDownTogether) {
    style above, own;
    applied("fill: url(#shine); stroke: blue", above);
    applied("fill: red; stroke-width: 2px", own);
    own.inherit_from(*v, *e, above);
    // The child's plain red must also drop the parent's url, or the shine would still be painted.
    // Setting only the stroke's width leaves its color to the parent.
    EXPECT_TRUE(own.svg->fill_url.is_empty());
    EXPECT_EQ(own.svg->stroke.to_string(), u"blue");
}

TEST_F(Properties, TakeVariables) {
    // A variable may be declared after its use, and one that leads back to itself counts as
    // missing, so the fallback is taken. Without a fallback the declaration is void, and it still
    // beats the earlier "width: 1px". The margin row becomes 1px 2px 3px: top 1, sides 2, bottom
    // 3.
    const struct {
        const char *declarations, *result;
    } rows[] = {
        {"--w: 2px; width: var(--w)", "width: 2px"},
        {"--w: var(--v); --v: 3px; width: var(--w)", "width: 3px"},
        {"width: var(--nobody, 4px)", "width: 4px"},
        {"width: 1px; width: var(--nobody)", ""},
        {"--a: var(--b); --b: var(--a); width: var(--a, 5px)", "width: 5px"},
        {"--a: var(--a) var(--a); width: var(--a)", ""},
        {"--rgb: 13, 110, 253; color: rgba(var(--rgb), 0.5)", "color: #0D6EFD7F"},
        {"--side: 1px 2px; margin: var(--side) 3px",
         "margin-bottom: 3px; margin-left: 2px; margin-right: 2px; margin-top: 1px"},
        {"--all: 0 1px red, 0 2px blue; box-shadow: var(--all)", "box-shadow: [[0dip 1px ] [0dip 2px ]]"},
    };
    for (const auto& row : rows) EXPECT_EQ(applied(row.declarations), row.result) << row.declarations;

    // Each doubles the one before: what they would grow to is cut off.
    std::string growing = "--v0: a b";
    // The first holds two words and number i holds 2 to the power of i + 1, so number 39 would
    // reach 2 to the power of 40. It has to count as missing, which leaves Arial.
    for (int i = 1; i < 40; ++i) {
        const std::string before = "var(--v" + std::to_string(i - 1) + ")";
        growing += "; --v" + std::to_string(i) + ": " + before + " " + before;
    }
    EXPECT_EQ(applied(growing + "; font-family: var(--v39, Arial)"), "font-family: Arial");
}

TEST_F(Properties, MixColors) {
    // A bare number and one with a unit differ: rotate: 120deg takes red to green, 0.5 is half a
    // turn and gives cyan, and 120 is that many whole turns and gives red again. Half an alpha
    // shows as 7F, half a channel in percent as 80.
    const struct {
        const char *color, *result;
    } rows[] = {
        {"rgb(255, 0, 0)", "#FF0000"},
        {"RGB(300, -5, 0)", "#FF0000"},
        {"rgb(100%, 0%, 50%)", "#FF0080"},
        {"rgb(1.0, 0, 0)", "#FF0000"},
        {"rgba(0, 0, 0, 255)", "#000000"},
        {"rgba(0, 0, 0, 0)", "transparent"},
        {"rgb(10, 20)", ""},
        {"rgb(10 20 30 / 0.5)", "#0A141E7F"},
        {"hsl(120, 100%, 50%, 0.5)", "#00FF007F"},
        {"hsl(0.5turn 100% 50%)", "#00FFFF"},
        {"hsv(0, 0%, 100%)", "#FFFFFF"},
        {"oklch(0.6279 0.2577 29.23)", "#FF0000"},
        {"lab(100 0 0)", "#FFFFFF"},
        {"tint(red, 0.5)", "#FF8080"},
        {"tint(red, -1)", "#000000"},
        {"morph(red, rotate: 120deg)", "#00FF00"},
        {"morph(red, rotate: 0.5)", "#00FFFF"},
        {"morph(red, rotate: 120)", "#FF0000"},
        {"morph(red, opacity: 0.5)", "#FF00007F"},
        {"morph(white, blue, mix: 50%)", "#7F7FFF"},
        {"morph(red, sparkle: 1)", ""},
    };
    for (const auto& row : rows) {
        std::string result = row.result;
        EXPECT_EQ(applied(std::string("background-color:") + row.color),
                  result.empty() ? "" : "background-color: " + result)
            << row.color;
    }
    // The current color is the blue declared beside it, and -0.5 takes it halfway to black.
    EXPECT_EQ(applied("color: blue; border-left-color: tint(currentcolor, -0.5)"),
              "color: blue; border-left-color: #000080");
}

}  // namespace
}  // namespace html
