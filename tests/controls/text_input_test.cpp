// People write in fields.
#include "controls/shared/control_codes.h"
#include "controls/text_input/password.h"
#include "dom/text_marks.h"
#include "foundation/dispatch.h"
#include "graphics/bitmap.h"
#include "layout/text/caret_geometry.h"
#include "platform/exchange/system_clipboard.h"
#include "platform/system_services.h"
#include "tests/controls/control_page.h"
#include "view/input/mouse.h"
#include "view/scrolling/scroll_context.h"

#include <gtest/gtest.h>

namespace {

// Types, clicks, drags and composes in text, password and number fields and compares what they
// then hold. field_page loads the markup, puts its own system services in force, activates the
// view and gives the focus to the element with the id f. Tests send keys or mouse events and read
// the result through now(), which writes value, caret and selection as one string. The two
// listeners, changes and editor, write down the edits a field reports, so that tests can compare
// their number and order. The system services are shared by the whole process, so the page made
// last is the one whose beeps are counted.
class field_page : public tests::control_page {
public:
    explicit field_page(const char* markup) : control_page(markup), field(find(u"#f")) {
        platform::set_system(&system);
        view->on_activate(true);
        view->set_focus(field);
    }
    // Runs before the member it points to is destroyed, so the process keeps no pointer to a dead
    // object.
    ~field_page() { platform::set_system(nullptr); }

    // The value with the caret in it, or its selection: "ab|c", "a[b]c".
    std::string now() {
        // Changes to the markup reach the value with an update, so without this a test could read
        // the state before them.
        view->update();
        const int start = ask(u"selectionStart").get_int(), end = ask(u"selectionEnd").get_int();
        tool::value value;
        field->get_value(view.get(), value);
        const tool::wchars text = value.get_chars();
        // The offsets count UTF-16 units, and the text is cut before it is turned into UTF-8. With
        // "abc", 1 and 2 give "a[b]c"; 1 and 1 give "a|bc".
        tool::ustring shown(text.sub_range(0, start));
        shown += start == end ? u"|" : u"[";
        shown += text.sub_range(start, end);
        if (start != end) shown += u"]";
        shown += text.skip(size_t(end));
        return tool::utf8::from_wchars(shown).c_str();
    }
    tool::value ask(const char16_t* name, tool::array<tool::value> arguments = {}) {
        html::method_call call{255, name, std::move(arguments), {}};
        EXPECT_TRUE(field->call_behavior_method(*view, call)) << tool::utf8::from_wchars(name).c_str();
        return call.result;
    }
    // The left edge of the caret before that position, halfway down its line, so a click there
    // sets the caret at it. The field's first child has to be its text.
    gool::point place_of(int position) {
        const gool::rect at = html::get_caret_rect(*view, {field->children()[0].get(), position});
        return {at.left, (at.top + at.bottom) / 2};
    }

    platform::fixed_services system;
    html::element* const field;
};

TEST(TextInput, TakesWhatIsTyped) {
    // The first row goes "abc|", "a|bc", "aX|bc", and Delete takes the b. In the right-to-left row
    // ArrowRight goes back by one letter, so the x lands between the two. In the textarea the
    // caret climbs from column 1 over an empty line and is at column 1 again in "ab".
    const struct {
        const char* markup;
        const char16_t* keys;
        const char* expected;
    } cases[] = {
        {"<input id=f>", u"abc{ArrowLeft}{ArrowLeft}X{Delete}", "aX|c"},
        {"<input id=f>", u"one two{Ctrl+ArrowLeft}{Shift+End}", "one [two]"},
        {"<input id=f>", u"one two{Ctrl+ArrowLeft}{Ctrl+ArrowLeft}{Ctrl+ArrowRight}", "one| two"},
        {"<input id=f>", u"one two{Ctrl+Backspace}{Home}{Ctrl+Delete}", "| "},
        {"<input id=f>", u"abc{Shift+ArrowLeft}{Shift+ArrowLeft}{ArrowRight}", "abc|"},
        {"<input id=f>", u"abc{Ctrl+KeyA}x", "x|"},
        {"<input id=f>", u"a\U0001F600b{ArrowLeft}{Backspace}", "a|b"},
        {"<input id=f>", u"a{Enter}b", "ab|"},
        {"<input id=f value='  '>", u"{End}", "  |"},
        {"<input id=f maxlength=3>", u"abcd", "abc|"},
        {"<input id=f style='-filter: \"0~9\"'>", u"1a2", "12|"},
        {"<input id=f filter='^0~9'>", u"1a2", "a|"},
        {"<input id=f readonly value=a>", u"b{Delete}", "|a"},
        {"<input id=f dir=rtl>", u"\u05D0\u05D1{ArrowRight}x", "\u05D0x|\u05D1"},
        {"<textarea id=f>ab</textarea>", u"{Ctrl+End}{Enter}{Enter}c{ArrowUp}{ArrowUp}", "a|b\n\nc"},
        {"<textarea id=f>ab\n</textarea>", u"{ArrowDown}x{Home}", "ab\n|x"},
        {"<div id=f style='behavior: textarea; white-space: pre-wrap'>a<b>b</b></div>", u"c", "c|ab"},
    };
    for (const auto& c : cases) {
        field_page page(c.markup);
        page.write(c.keys);
        EXPECT_EQ(page.now(), c.expected) << c.markup << tool::utf8::from_wchars(c.keys).c_str();
    }
}

TEST(TextInput, TakesItBack) {
    // A run of typing is one step and so is a run of Backspace, while a caret move, a line break
    // or another kind of edit begins a new one. "abc" with two Backspaces leaves "a|": the first
    // undo gives "a[bc]", the second "|". Each paste is a step of its own.
    const struct {
        const char16_t* keys;
        const char *once, *twice;
    } cases[] = {
        {u"abc{Backspace}{Backspace}", "a[bc]", "|"},
        {u"abc{Ctrl+KeyA}xy", "[abc]", "|"},
        {u"abcd{Home}{Delete}{Delete}{End}{Backspace}", "c[d]", "[ab]cd"},
        {u"ab{Enter}cd", "ab\n|", "|"},
        {u"ab{ArrowLeft}{ArrowRight}cd", "ab|", "|"},
        {u"ab{Ctrl+KeyA}{Ctrl+KeyC}{End}{Ctrl+KeyV}{Ctrl+KeyV}", "abab|", "ab|"},
    };
    for (const auto& c : cases) {
        field_page page("<textarea id=f></textarea>");
        page.write(c.keys);
        const std::string all = page.now();
        page.write(u"{Ctrl+KeyZ}");
        EXPECT_EQ(page.now(), c.once);
        page.write(u"{Ctrl+KeyZ}");
        EXPECT_EQ(page.now(), c.twice);
        // Both keys for redo are used, one for each of the two steps taken back.
        page.write(u"{Ctrl+KeyY}{Ctrl+Shift+KeyZ}");
        EXPECT_EQ(page.now(), all);
        // Typing after an undo throws away what could be redone, so Ctrl+Y must not bring the old
        // text back.
        page.write(u"{Ctrl+KeyZ}x{Ctrl+KeyY}");
        EXPECT_NE(page.now(), all) << "somebody has written something else since";
    }
}

struct changes final : tool::resource_x<changes, html::ctl> {
    tool::string name() const override { return "changes"; }
    bool handle_behavior_event(html::view&, html::element&, html::event_behavior& what) override {
        // An event goes down to its target and then up again. Counting it on the way up, and just
        // while unhandled, notes it once.
        if (!what.is_sinking() && !what.is_handled() && what.code() == html::behavior_code::change)
            heard += tool::wformat(" !%d", what.reason());
        // Leaves the event unhandled, so that listening changes nothing.
        return false;
    }
    tool::ustring heard;
};

// Before an edit, who hears of it may change what comes.
struct editor final : tool::resource_x<editor, html::ctl> {
    tool::string name() const override { return "editor"; }
    bool handle_behavior_event(html::view& v, html::element& e, html::event_behavior& what) override {
        // Takes the codes from change to changing, so it relies on their order in the enumeration.
        if (what.is_sinking() || what.code() < html::behavior_code::change ||
            what.code() > html::behavior_code::changing)
            return false;
        // "?" is before an edit and "!" after it, followed by the reason and the text at that
        // moment. " ?0a" means: about to insert, and the field still holds "a".
        heard += what.code() == html::behavior_code::changing ? " ?" : " !";
        heard += std::to_string(what.reason());
        heard += tool::utf8::from_wchars(e.select_first(u"input")->get_text_content()).c_str();
        // Shows that the field inserts what the listener leaves in the event: a typed "b" arrives
        // as "b+".
        if (what.data.is_string()) what.data = what.data.to_string() + u"+";
        // Replaces the text in the middle of the edit being asked about, the hardest moment for a
        // field to keep its undo steps right.
        if (what.data.is_string() && sets_text) e.select_first(u"input")->set_value(&v, tool::value(u"x"));
        return true;
    }
    std::string heard;
    bool sets_text = false;
};

TEST(TextInput, TellsOfEachEditBeforeAndAfter) {
    field_page page("<input id=f value=a>");
    // The handle keeps the listener alive as long as the test reads from it. It sits on the body,
    // which the field's events reach on their way up.
    const tool::handle<editor> hearing = new editor;
    page.find(u"body")->attach_behavior(*page.view, hearing);
    page.write(u"{End}b{Backspace}{Shift+Home}{Delete}{Ctrl+KeyZ}");
    // In order: typing b, which comes in as "b+", Backspace on the "+", Delete on the selected
    // "ab", and the undo that returns it. Each is asked first and told afterwards, with the same
    // reason: 0, 2, 3, 4.
    EXPECT_EQ(hearing->heard, " ?0a !0ab+ ?2ab+ !2ab ?3ab !3 ?4 !4ab");
    hearing->heard.clear();
    page.write(u"{End}{Shift+Home}c");
    EXPECT_EQ(hearing->heard, " ?3ab ?0 !0c+") << "one change, which never showed an empty text";
    hearing->heard.clear();
    // A value set by the program is reported to nobody and clears the undo steps, so the Ctrl+Z
    // that follows does nothing.
    page.field->set_value(page.view.get(), tool::value(u"new"));
    page.write(u"{Ctrl+KeyZ}");
    EXPECT_EQ(hearing->heard, "");
    EXPECT_EQ(page.now(), "new|");
    hearing->sets_text = true;
    // Selects "new" and types over it, while the listener sets "x". Undo must not put "new" back
    // into a text it no longer fits.
    page.write(u"{Shift+Home}c{Ctrl+KeyZ}");
    EXPECT_EQ(page.now(), "x|") << "what was selected is gone for good";
}

TEST(TextInput, RefusesWithASoundAndChangesNothing) {
    field_page page("<input id=f value=12 filter=0~9>");
    page.write(u"{Ctrl+KeyA}");
    // Nothing of "ab" passes the filter, so the selected 12 must not be deleted either: a refused
    // text leaves the selection as it was.
    page.ask(u"insertText", {tool::value(u"ab")});
    EXPECT_EQ(page.now(), "[12]");
    EXPECT_EQ(page.system.beeps, 1);
    // If a part passes, that part is taken: the 3 and the 4 replace the selection, the letter and
    // the line end are left out.
    page.ask(u"insertText", {tool::value(u"a3\r\n4")});
    EXPECT_EQ(page.now(), "34|");
}

TEST(TextInput, CopiesCutsAndPastes) {
    field_page page("<input id=f value=abc>");
    // Copies "a", pastes it at the end to get "abca", then selects back to the start and cuts
    // everything.
    page.write(u"{Shift+ArrowRight}{Ctrl+KeyC}{End}{Ctrl+KeyV}{Shift+Home}{Ctrl+KeyX}");
    EXPECT_EQ(page.now(), "|");
    page.write(u"{Shift+Insert}");
    EXPECT_EQ(page.now(), "abca|");
    // "\r\n" and a lone "\r" each count as one line end, which becomes a space in an input and
    // "\n" in a textarea.
    html::clipboard::put_text(u"x\r\ny\rz");
    page.write(u"{Ctrl+KeyA}{Ctrl+KeyV}");
    EXPECT_EQ(page.now(), "x y z|");
    field_page lines("<textarea id=f></textarea>");
    lines.write(u"{Ctrl+KeyV}");
    EXPECT_EQ(lines.now(), "x\ny\nz|");

    field_page secret("<input id=f type=password value=abc>");
    // Copy and cut each beep, and neither touches the clipboard or the value. So the paste that
    // follows still finds the earlier text, and replaces the selected password with it.
    secret.write(u"{Ctrl+KeyA}{Ctrl+KeyC}{Ctrl+KeyX}");
    EXPECT_EQ(secret.system.beeps, 2);
    secret.write(u"{Ctrl+KeyV}");
    EXPECT_EQ(secret.now(), "x y z|");
}

TEST(TextInput, CorrectsWhatIsMisspelt) {
    field_page page("<textarea id=f lang=en-US></textarea><menu id=m><li>Copy</menu>");
    auto is_marked = [&] {
        html::marked_text word;
        return html::find_marked_text({page.field->children()[0].get(), 0}, "misspell", word);
    };
    page.write(u"teh cat");
    // Spelling is checked in the background, so the loop lets the view work until the mark
    // appears. After 100 rounds it gives up, and the next line fails instead of hanging.
    for (int i = 0; i < 100 && !is_marked(); ++i) page.view->dispatch().wait(10), page.view->update();
    EXPECT_TRUE(is_marked());
    // The caret has to be inside the misspelt word, here "t|eh", for the menu to offer
    // corrections.
    page.write(u"{Home}{ArrowRight}");
    // While the menu is being set up, the field puts its suggestions before the items already
    // there, so "the" is found ahead of "Copy".
    html::event_behavior menu(page.find(u"#m"), page.field, html::behavior_code::context_menu_setup);
    page.view->send_event(menu);
    const tool::handle<html::element> first = page.find(u"#m")->first_element();
    EXPECT_EQ(first->get_text_content(), u"the");
    // Goes straight to the field, as if the item had been picked. The whole word is replaced and
    // the caret ends up behind it.
    html::event_behavior chosen(first, first, html::behavior_code::item_chosen);
    page.field->handle_event(*page.view, chosen);
    EXPECT_EQ(page.now(), "the| cat");
}

TEST(NumberInput, IsTypedAndStepped) {
    // After the shown number comes " !" and a reason for each change, 0 for typing and 1 for
    // stepping. At 99 with a maximum of 100 two steps up tell of one change, as the second has
    // nowhere to go. In "-a4." the letter is refused and tells nothing, the other three do, and
    // the step down makes -5. A number typed outside its limits stays as typed.
    const struct {
        const char* markup;
        const char16_t* keys;
        const char* expected;
    } cases[] = {
        {"<input id=f lang=en type=number step=0.25 value=1>", u"", "1.00"},
        {"<input id=f lang=en type=number step=0.25 value=1>", u"{ArrowUp}", "1.25 !1"},
        {"<input id=f lang=en type=number step=0.25 value=1>", u"{Alt+ArrowUp}", "1.00"},
        {"<input id=f lang=en type=integer min=1 max=100 step=1 value=99>", u"{ArrowUp}{ArrowUp}", "100 !1"},
        {"<input id=f lang=en type=integer step=1>", u"-a4.{ArrowDown}", "-5 !0 !0 !0 !1"},
        {"<input id=f lang=en type=integer>", u"12.5{ArrowUp}", "13 !0 !0 !0 !0 !1"},
        {"<input id=f lang=en type=number value=5><input>", u"{Tab}{Tab}7", "7 !0"},
        {"<input id=f lang=en type=integer min=0>", u"452", "452 !0 !0 !0"},
        {"<input id=f lang=en type=integer max=10>", u"-452", "-452 !0 !0 !0 !0"},
        {"<input id=f lang=en type=integer min=-50 max=5>", u"-452", "-452 !0 !0 !0 !0"},
    };
    for (const auto& c : cases) {
        field_page page(c.markup);
        const tool::handle<changes> told = new changes;
        // Attached after the page is built, so what loading and focusing cause isn't counted.
        page.view->attach_window_behavior(told);
        page.write(c.keys);
        page.view->update();
        EXPECT_STREQ(tool::utf8::from_wchars(page.find(u"#f caption")->get_text_content() + told->heard).c_str(),
                     c.expected)
            << c.markup;
    }
}

// A page that has just opened is read on by the wheel, over whatever the mouse lies.
TEST(NumberInput, LeavesTheWheelToThePageUntilSomebodyComes) {
    tests::control_page page("<input id=f type=number value=5><div style='height: 2000px'>");
    html::element& field = *page.find(u"#f");
    const auto turn = [&] {
        page.mouse(html::mouse_code::move, page.middle(u"#f"));
        // The wheel's turn travels as 16 bits in an unsigned argument: -120, one notch down, is
        // passed as 65416.
        page.view->on_mouse(html::mouse_code::wheel, unsigned(uint16_t(-120)), 0, page.middle(u"#f"));
        tool::value now;
        field.get_value(page.view.get(), now);
        return now.get_int();
    };
    page.view->on_activate(true);
    // The field has the focus without anybody having asked for it, which is the case where a wheel
    // must not change its number.
    ASSERT_EQ(page.view->focus_element(), &field);
    EXPECT_EQ(turn(), 5);
    page.view->on_activate(false);
    page.view->update();
    page.view->on_activate(true);
    EXPECT_EQ(turn(), 5) << "the window was left and entered";
    // The turns before have scrolled the page, so it goes back to the top, where the click can
    // reach the field.
    set_scroll_position(*page.view, *page.view->root(), {});
    page.click(u"#f");
    // After a click the same notch belongs to the field and steps it from 5 to 4.
    EXPECT_EQ(turn(), 4);
}

// Without its last digit it would be another number, that looks right.
TEST(NumberInput, ShowsWhatIsTooLarge) {
    field_page page("<input id=f type=integer min=1 max=9>");
    page.write(u"45");
    EXPECT_EQ(page.find(u"#f caption")->get_text_content(), u"45");
    EXPECT_TRUE(page.field->has_state(html::element_state::invalid));
    // A new limit is checked against the number already there: 45 becomes valid without another
    // key.
    page.field->set_attribute(html::attr::max, u"100", page.view.get());
    EXPECT_FALSE(page.field->has_state(html::element_state::invalid));
}

TEST(NumberInput, SaysWhereTheNumberWillBeWhatIsWanted) {
    field_page page("<input id=f type=number step=1 placeholder=0><input id=g type=number step=1>");
    // A placeholder must not make the field higher than one without it.
    const auto height = [&](const char16_t* field) { return page.find(field)->layout().border_box().size().height; };
    EXPECT_EQ(height(u"#f"), height(u"#g"));
    // The number is drawn by a caption inside the field, so a changed placeholder has to be passed
    // on to it.
    page.field->set_attribute(html::attr::placeholder, u"1", page.view.get());
    EXPECT_EQ(page.find(u"#f caption")->get_attribute(html::attr::placeholder), u"1");
}

TEST(TextInput, TakesTheTextOfMarkup) {
    field_page page("<textarea id=f>old</textarea>");
    const tool::handle<html::element> bold = new html::element(html::tag::b);
    bold->append_child(new html::text(u"very "));
    // An element put into a textarea counts by its text: "very " comes before "old", and the bold
    // is lost.
    page.field->insert_child(0, bold, page.view.get());
    EXPECT_EQ(page.now(), "|very old");
    page.write(u"{End}!");
    EXPECT_EQ(page.now(), "very old!|");

    // What has one line leaves out their ends.
    for (const char* field :
         {"<input id=f value='one&#10;two'>", "<input id=f type=password value='one&#13;&#10;two'>"})
        EXPECT_EQ(field_page(field).now(), "|onetwo") << field;
}

TEST(TextInput, ShowsItsBeginningToWhoGoesBy) {
    for (const char* markup : {"<input id=f style='width: 60px' value='one two three four'><input id=next>",
                               "<input id=f style='width: 60px' value='אחת שתיים שלוש ארבע' dir=rtl><input id=next>"}) {
        field_page page(markup);
        // The beginning is in sight if the caret place before the first letter lies within the
        // field's box. At 60 pixels the text is too long to show both its ends.
        auto shows_beginning = [&] {
            return page.field->get_border_box(*page.view, html::origin::view).contains(page.place_of(0));
        };
        EXPECT_TRUE(shows_beginning()) << markup;
        page.write(u"{End}");
        EXPECT_FALSE(shows_beginning()) << markup;
        // Losing the focus scrolls the text back to its beginning, even though the caret was at
        // the end.
        page.write(u"{Tab}");
        EXPECT_TRUE(shows_beginning()) << markup;
        page.write(u"{Shift+Tab}");
        EXPECT_TRUE(shows_beginning()) << markup;
        // Coming back by Tab selects the text from its start, which must not scroll to the far end
        // of the selection.
        EXPECT_EQ(page.now().front(), '[');
    }
}

TEST(TextInput, HidesPasswords) {
    field_page page("<input id=f type=password value='a&#x1F600;b'>");
    // One dot stands for each letter, not for each UTF-16 unit: the emoji has two units and gets
    // one dot.
    EXPECT_EQ(page.field->children()[0]->get_text(), u"\u25CF\u25CF\u25CF");
    page.write(u"{End}{ArrowLeft}{Backspace}x");
    // Keys work on the real value behind the dots. Backspace takes the whole emoji and x goes
    // where it was.
    EXPECT_EQ(page.now(), "ax|b");
    EXPECT_EQ(page.field->children()[0]->get_text(), u"\u25CF\u25CF\u25CF");
}

TEST(TextInput, SelectsWithTheMouse) {
    field_page page("<input id=f value='one two three' style='width: 300px'>");
    // Both places are measured before the mouse is pressed. 5 is behind the first t of "two" and 9
    // behind the one of "three", so "wo t" is selected.
    const gool::point from = page.place_of(5), to = page.place_of(9);
    page.mouse(tests::mouse_code::down, from, 1);
    page.mouse(tests::mouse_code::move, to, 1);
    page.mouse(tests::mouse_code::up, to, 1);
    EXPECT_EQ(page.now(), "one t[wo t]hree");
    // Clicks at one point add up: the first sets the caret, the second selects the word, the third
    // everything. The drag before must not count as the first of them.
    page.click_at(page.place_of(1));
    EXPECT_EQ(page.now(), "o|ne two three");
    page.click_at(page.place_of(1));
    EXPECT_EQ(page.now(), "[one] two three");
    page.click_at(page.place_of(1));
    EXPECT_EQ(page.now(), "[one two three]");
}

TEST(TextInput, GetsByTheMiddleButtonWhatIsMarkedAnywhere) {
    field_page page(
        "<input id=f value='one 2'><input id=n type=number><textarea id=t></textarea><p selectable>three</p>");
    // Two clicks select the word under the mouse, and that alone offers it to the middle button,
    // without any copying.
    auto mark = [&](gool::point at) { page.click_at(at), page.click_at(at); };
    auto paste = [&](gool::point at) {
        page.mouse(tests::mouse_code::down, at, 4), page.mouse(tests::mouse_code::up, at, 4);
    };
    html::clipboard::get();  // connects to the desktop
    mark(page.place_of(1));
    paste(page.place_of(5));
    EXPECT_EQ(page.now(), "one 2one|");
    // The marked "one" has no digit in it, so the number field stays empty.
    paste(page.middle(u"#n"));
    EXPECT_EQ(page.find(u"#n")->get_text_content(), u"") << "it isn't a number";
    const gool::point in_page = page.middle(u"p");
    // The paragraph may be much wider than its word, so the click goes 5 pixels from its left edge
    // and takes just the height from its middle.
    mark({page.find(u"p")->position_in_view(*page.view).x + 5, in_page.y});
    paste(page.middle(u"#t"));
    EXPECT_EQ(page.find(u"#t")->get_text_content().to_slice().trim(), tool::wchars(u"three"));
}

TEST(TextInput, HasItsSelectionDragged) {
    field_page page(
        "<input id=f value='one two'><input id=other><input id=number filter=5~9><input id=full value=1 maxlength=2>"
        "<input id=count type=number value=7>");
    // A window that lets go at once, at that place.
    gool::point target;
    // Stands in for the system's drag loop: it drops the data at the target at once and returns
    // what the drop gives. The target has to be set before the mouse moves.
    page.view->mouse().drags.run_in_window = [&](html::drag_request& request) {
        request.effects = 0;  // it doesn't know what the source offers
        return page.view->mouse().drags.on_drop(request.effects, *request.data, target);
    };
    // Selects the first word, presses at a place inside it, and moves 20 pixels, enough for the
    // press to become a drag. The place must lie in that word, or the press would begin a new
    // selection.
    auto drag = [&](int place, gool::point to) {
        target = to;
        const gool::point from = page.place_of(place);
        page.write(u"{Home}{Shift+Ctrl+ArrowRight}");
        page.mouse(tests::mouse_code::down, from, 1);
        page.mouse(tests::mouse_code::move, from + gool::point{20, 0}, 1);
        page.mouse(tests::mouse_code::up, from + gool::point{20, 0}, 1);
    };
    // "one" is dropped behind "two", which makes " twoone". Removing it here and inserting it
    // there have to be undone together.
    drag(1, page.place_of(7));
    EXPECT_EQ(page.now(), " twoone|");
    page.write(u"{Ctrl+KeyZ}");
    EXPECT_EQ(page.now(), "[one] two") << "one step";
    page.write(u"{Ctrl+KeyY}");
    EXPECT_EQ(page.now(), " twoone|");
    drag(3, page.middle(u"#other"));
    EXPECT_EQ(page.find(u"#other")->get_text_content(), u" twoone");
    EXPECT_EQ(page.find(u"#f")->get_text_content(), u"") << "it has moved";
    // What the other one doesn't take stays.
    for (const char16_t* other : {u"#number", u"#full", u"#count"}) {
        // The drag before may have left the focus elsewhere, and the keys have to reach the source
        // field.
        page.view->set_focus(page.field);
        page.write(u"{Ctrl+KeyA}a1{Home}");
        // The first filter takes nothing of "a1". The second field has room for one more letter
        // and takes the a. The number field refuses the whole, though there is a 1 in it. As none
        // takes everything, the source keeps its text each time.
        drag(1, page.middle(other));
        EXPECT_EQ(page.find(u"#f")->get_text_content(), u"a1");
    }
    EXPECT_EQ(page.find(u"#full")->get_text_content(), u"1a");
    EXPECT_EQ(page.find(u"#count")->get_text_content(), u"7") << "nor does a part of it make another number";
}

// Nor does anybody around the page get to read it. Who presses into the selection selects anew.
TEST(TextInput, HasNoPasswordsDragged) {
    field_page page("<input id=f type=password value='abc&#x1F600;' style='width: 300px'>");
    int drags = 0;
    // Counts the drags that begin; the test expects none.
    page.view->mouse().drags.run_in_window = [&](html::drag_request&) { return ++drags > 0; };
    page.write(u"{Ctrl+KeyA}");
    html::ctl& field = *page.field->behaviors();
    // Whoever asks for the selected text gets one bullet for each letter, four here, the emoji
    // being one.
    EXPECT_EQ(field.selected_text(*page.view, *page.field), u"••••");
    const gool::point from = page.place_of(1), to = page.place_of(3);
    // Presses inside the selection, where another field would begin a drag. Here the move selects
    // anew, from 1 to 3.
    page.mouse(tests::mouse_code::down, from, 1);
    page.mouse(tests::mouse_code::move, to, 1);
    page.mouse(tests::mouse_code::up, to, 1);
    EXPECT_EQ(drags, 0);
    // With the middle two letters selected, one is left on either side, and up to nine are asked
    // for. Both answers are bullets.
    EXPECT_EQ(field.text_before_caret(*page.view, *page.field, 9), u"•");
    EXPECT_EQ(field.text_after_caret(*page.view, *page.field, 9), u"•");
}

TEST(TextInput, ShowsCaretAndSelection) {
    field_page page("<input id=f style='width: 50px; border: 0; padding: 0; outline: none'>");
    const tool::handle<gool::bitmap> picture = new gool::bitmap({100, 50}, false);
    auto count = [&](uint32_t color) {
        // Draws the page anew for each count, so a count shows the state after the latest keys.
        page.view->render_to_image(*picture);
        const auto pixels = picture->pixels();
        return std::count(pixels.begin(), pixels.end(), color);
    };
    constexpr uint32_t black = 0xFF000000, highlight = 0xFF0078D7;
    // The field is empty and has neither border nor outline, so these black pixels are the
    // caret's.
    EXPECT_GT(count(black), 8);
    page.write(u"a very long line of text");
    // The text has 24 letters, far more than fit into 50 pixels. Its end lies between 0 and 50
    // because the field has scrolled.
    const gool::rect caret = html::get_caret_rect(*page.view, {page.field->children()[0].get(), 23, true});
    EXPECT_TRUE(caret.left >= 0 && caret.right <= 50) << caret.left;
    EXPECT_EQ(count(highlight), 0);
    page.write(u"{Shift+Home}");
    EXPECT_GT(count(highlight), 100);

    field_page number("<input id=f type=number value=1234>");
    number.write(u"{Ctrl+KeyA}");
    number.view->render_to_image(*picture);
    EXPECT_GT(std::ranges::count(picture->pixels(), highlight), 100) << "the control has the focus, not its caption";
}

TEST(TextInput, LeavesTheEndOfAKeyToThePage) {
    for (const char* markup : {"<input id=f>", "<input id=f type=number>", "<textarea id=f></textarea>"})
        EXPECT_FALSE(field_page(markup).view->on_key(html::event_key::up, html::key::end, 0)) << markup;
}

TEST(TextInput, TakesBackThatItWasTurnedRound) {
    field_page page("<input id=f value=one>");
    page.write(u"{End}x");
    // Control and the right shift pressed and let go together, with no letter between them, turn
    // the field to right-to-left.
    page.key(html::key::left_control, 0);
    page.key(html::key::right_shift, html::key_modifier::ctrl);
    for (int key : {html::key::right_shift, html::key::left_control}) page.view->on_key(html::event_key::up, key, 0);
    const auto side = [&] { return tool::utf8::from_wchars(page.field->get_attribute(html::attr::dir)); };
    EXPECT_STREQ(side().c_str(), "rtl");
    page.write(u"{Ctrl+KeyZ}");
    // The turn is an undo step like an edit: taking it back removes the attribute and leaves the
    // text.
    EXPECT_STREQ((side().c_str() + page.now()).c_str(), "onex|");
    // Takes back the typed x as well, then redoes both steps in their order, first the x and then
    // the direction.
    page.write(u"{Ctrl+KeyZ}{Ctrl+KeyY}{Ctrl+KeyY}");
    EXPECT_STREQ((side().c_str() + page.now()).c_str(), "rtlonex|");
}

TEST(TextInput, TakesBackWhatWasTypedLast) {
    // Backspace takes one mark off a letter in scripts that are typed mark by mark, so the Thai
    // word loses its tone mark and keeps the letter. What people see as one sign goes as a whole:
    // a family of several emoji, a flag of two code points, or an ideograph of two UTF-16 units.
    const struct {
        const char *name, *text, *rest;
    } rows[] = {
        {"Thai", "ที่นี้", "ที่นี"},
        {"Hindi", "क्षि", "क्ष"},
        {"Arabic", "مُ", "م"},
        {"Hebrew", "שָׁ", "שָ"},
        {"a family", "a👨‍👩‍👧", "a"},
        {"a flag", "a🇩🇪", "a"},
        {"a key", "a1️⃣", "a"},
        {"an ideograph", "a𠮷", "a"},
    };
    for (const auto& row : rows) {
        field_page page("<input id=f>");
        page.field->set_value(page.view.get(), tool::value(tool::utf8::to_wide_string(tool::chars(row.text))));
        page.write(u"{End}{Backspace}");
        EXPECT_EQ(page.now(), std::string(row.rest) + "|") << row.name;
    }
}

TEST(TextInput, LetsAnInputMethodCompose) {
    field_page page("<input id=f value=abc>");
    using html::event_key;
    // Without a cursor, the caret goes behind the composed text. With 1 in "ni" it stands after
    // the n.
    auto compose = [&](int what, const char16_t* text, int cursor = gool::unset_int) {
        page.view->keyboard().compose(what, text, cursor);
        return page.now();
    };
    page.write(u"{End}{Shift+ArrowLeft}");
    // The first update replaces the selected c, and each later one replaces the text composed so
    // far.
    EXPECT_EQ(compose(event_key::composition_update, u"ni", 1), "abn|i");
    EXPECT_EQ(compose(event_key::composition_update, u"nihao"), "abnihao|");
    EXPECT_EQ(compose(event_key::composition_end, u"\u4F60\u597D"), "ab\u4F60\u597D|");
    // The whole composition is one step: undo returns to the selected c and passes over "ni" and
    // "nihao".
    page.write(u"{Ctrl+KeyZ}");
    EXPECT_EQ(page.now(), "ab[c]");
    compose(event_key::composition_update, u"x");
    // Undo in the middle of a composition drops the x and gives back the c it had replaced.
    page.write(u"{Ctrl+KeyZ}");
    EXPECT_EQ(page.now(), "ab[c]") << "what is composed belongs to no step";
}

}  // namespace
