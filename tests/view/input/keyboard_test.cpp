// Where keys and composed text go.
#include "tests/view/input/input_page.h"
#include "view/input/access_keys.h"
#include "view/input/edit_commands.h"
#include "view/input/key_codes.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// Checks how key codes and modifier bits turn into names, access keys and editing commands, then
// sends keys and composed text to small pages to see who takes them. The bits are joined with |
// and go unchanged to the lookups and to the view. On a page the outcome depends on the focus, on
// whether the focused element takes text, and on the modal root, so the order of the steps within
// a test matters.
constexpr unsigned shift = 0x1, ctrl = 0x40, alt = 0x100, right_alt = 0x200, super = 0x400;

TEST(Keys, HaveNames) {
    const struct {
        int code;
        std::string_view name, short_name;
        bool is_valid = true;
    } rows[] = {{'A', "KeyA", "A"},
                {'7', "Digit7", "7"},
                {265, "ArrowUp", "ArrowUp"},
                {348, "ContextMenu", "ContextMenu"},
                {313, "F24", "F24"},
                {314, "F25", "F25", false},
                {335, "NumpadEnter", "NumpadEnter"},
                {349, "", "", false}};
    for (const auto& row : rows) {
        EXPECT_EQ(key_name(row.code), row.name);
        EXPECT_EQ(short_key_name(row.name), row.short_name);
        // A valid code comes back as itself, any other as 0. Code 314 still has the name "F25", so
        // a name alone does not make a code valid.
        EXPECT_EQ(key_code_valid(row.code), row.is_valid ? row.code : 0);
    }
    EXPECT_EQ(key_code_of_name("KEYA"), 'A');
    EXPECT_EQ(key_code_of_name("Menu"), 0);

    const struct {
        int key;
        unsigned modifiers;
        const char16_t* access_key;
    } access_keys[] = {{'S', 0, u"!S"},         {'S', alt, u"S"},      {'S', ctrl | shift, u"^_S"},
                       {'1', right_alt, u"!1"}, {key::menu, alt, u""}, {0, alt, u""}};
    // Without alt the string starts with "!", and with it the key stands alone. The right alt does
    // not count as alt here: with '1' it gives "!1". Keys that cannot be access keys give an empty
    // string.
    for (const auto& row : access_keys) EXPECT_EQ(access_key_string(row.modifiers, row.key), row.access_key);
}

TEST(Keys, StandForEditingCommands) {
    const struct {
        int key;
        unsigned modifiers;
        const char* command;
    } rows[] = {
        {'Z', ctrl | shift, "edit:redo"},
        {'Z', ctrl, "edit:undo"},
        {'Z', ctrl | alt, nullptr},
        {'V', ctrl | shift, "edit:paste-text"},
        {key::del, shift, "edit:cut"},
        {key::del, ctrl, "edit:delete-word-next"},
        {key::del, 0, "edit:delete-next"},
        {key::backspace, alt, "edit:delete-word-prev"},
        {key::backspace, super, "edit:delete-line-start"},
        {'C', 0, nullptr},
    };
    for (const auto& row : rows) {
        const char16_t* command = find_edit_command(row.key, row.modifiers);
        // A missing command is a null pointer, so both sides turn it into "none" before they are
        // compared.
        EXPECT_EQ(command ? tool::utf8::from_wchars(tool::ustring(command)) : "none",
                  row.command ? row.command : "none");
    }

    tests::input_page page("<div id=a tabindex=0>a</div>");
    page.listen(u"edit:redo", u"#a").answer = [](event&) { return true; };
    page.view->set_focus(page.find(u"#a"));
    EXPECT_TRUE(page.key('Z', ctrl | shift));
    EXPECT_EQ(page.heard(), "edit:redo#a edit:redo#a") << "asked, then told";
}

TEST(Keys, PressWhatThePageNamesForThem) {
    tests::input_page page(
        "<p id=text></p><b id=gone accesskey=S style='display:none'></b><b id=s accesskey='!A S' tabindex=0>s</b>"
        "<b id=off role=default-button disabled>x</b><b id=ok role=default-button>ok</b><p id=box tabindex=0>box");
    // Nothing is wanted by name here, but a press is noted all the same. #off stands before #ok
    // and would show up if disabled buttons were pressed.
    page.listen(u"", u"#ok");
    page.listen(u"", u"#off");
    // #gone comes first with the same key but is not displayed, so the focus goes to #s, whose
    // attribute names two keys.
    EXPECT_TRUE(page.key('S', alt));
    EXPECT_EQ(page.view->focus_element(), page.find(u"#s"));
    EXPECT_TRUE(page.view->on_key(event_key::character, 'S', alt)) << "it belongs to the key";
    EXPECT_TRUE(page.key(key::enter));
    EXPECT_EQ(page.heard(), "press#ok");
    EXPECT_FALSE(page.key(key::escape));

    // What is typed into a field isn't for others.
    page.listen(u"", u"#text").takes_text = true;
    page.view->set_focus(page.find(u"#text"));
    // "!A" asks for a plain A, which #text needs for itself as it takes text. #box below takes
    // none, so there the same key moves the focus to #s.
    EXPECT_FALSE(page.key('A'));
    EXPECT_EQ(page.view->focus_element(), page.find(u"#text"));
    page.view->set_focus(page.find(u"#box"));
    EXPECT_TRUE(page.key('A'));
    EXPECT_EQ(page.view->focus_element(), page.find(u"#s"));

    page.view->set_modal_root(page.find(u"#box"));
    // Both #ok and #s lie outside the modal root, so neither key reaches them.
    EXPECT_FALSE(page.key(key::enter));
    EXPECT_FALSE(page.key('S', alt));
}

TEST(Keys, AreOfferedOutsideThePageFirst) {
    tests::input_page page("<p>");
    page.listen(u"keydown keypress");
    page.view->keyboard().first_listener = [](const event_key& e) { return e.key_code == 'A'; };
    EXPECT_TRUE(page.key('A'));
    EXPECT_FALSE(page.key('B'));
    EXPECT_FALSE(page.view->on_key(event_key::character, '\t', ctrl)) << "control characters write nothing";
    // The A was taken outside and left no trace. The B gave one keydown, and the tab with ctrl
    // gave no keypress.
    EXPECT_EQ(page.heard(), "keydown#");
}

TEST(ComposedText, ReachesTheFocusedElement) {
    tests::input_page page("<p id=text style='margin:10px'>a</p>");
    tests::listener& field = page.listen(u"compositionstart compositionupdate compositionend", u"#text");
    field.takes_text = true;
    std::string texts;
    field.answer = [&](event& e) {
        // The cast holds because this listener wants composition events only.
        const auto& key = static_cast<event_key&>(e);
        texts += tool::format("%s %d ", tool::utf8::from_wchars(key.composition_text).c_str(), key.composition_cursor)
                     .c_str();
        return true;
    };
    page.view->set_focus(page.find(u"#text"));
    page.view->keyboard().compose(event_key::composition_update, u"\u306b", 1);
    // The end brings a last update with the final text before it, so one call is heard as two
    // events. No cursor is given, and both events report the lowest int.
    EXPECT_TRUE(page.view->keyboard().compose(event_key::composition_end, u"\u65e5"));
    EXPECT_EQ(page.heard(), "compositionupdate#text compositionupdate#text compositionend#text");
    EXPECT_EQ(texts, "\u306b 1 \u65e5 -2147483648 \u65e5 -2147483648 ");
    EXPECT_EQ(page.view->keyboard().caret_rect(), (gool::rect{13, 11, 14, 21}));
}

}  // namespace
}  // namespace html
