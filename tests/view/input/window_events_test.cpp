// A native window's events reach the elements of its page.
#include "platform/wing/window_events.h"
#include "tests/script/script_page.h"
#include "tests/view/input/input_page.h"
#include "view/focus/focus.h"
#include "view/input/frame_areas.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/input/window_events.h"

#include <gtest/gtest.h>

namespace html {
namespace {

using wing::event_kind;
using wing::window_event;

// Sends window events to a page as the platform layer would, and checks both what the elements
// hear and what is written back into the event. A test fills in the fields of one kind, the event
// goes through on_window_event, and the changed event is returned with is_taken set beside it.
// is_taken tells of the latest event only, so it has to be read before the next one is sent.
// Pointer position and focus last between events, and keys and gestures rely on those sent
// earlier.
class window_page : public tests::input_page {
public:
    using input_page::input_page;
    // The fields of the kind are filled in by the function.
    template <class Fill>
    window_event send(event_kind kind, Fill&& fill) {
        window_event e{.kind = kind, .move = {}};
        fill(e);
        is_taken = on_window_event(*view, e);
        return e;
    }
    bool is_taken = false;
};

TEST(WindowEvents, ReachThePage) {
    window_page page("<div id=a tabindex=0 style='height:50px'>a</div>");
    page.listen(
            u"mousemove wheel keydown keyup keypress compositionupdate compositionend gesturestart gesturepan "
            "gestureswipe gestureend",
            u"#a")
        .takes_text = true;
    page.send(event_kind::cursor_position, [](auto& e) { e.position = {5, 5}; });
    // The window gets the focus, not an element; the page passes it on to #a, the one element that
    // can have it.
    page.send(event_kind::focus, [](auto& e) { e.focus.focused = true; });
    EXPECT_EQ(page.view->focus_element(), page.find(u"#a"));
    EXPECT_EQ(page.heard(), "mousemove#a");

    page.send(event_kind::key, [](auto& e) { e.key = {'A', 38, wing::key_action::press, 0}; });
    // A key without a code is not told to the page, so the journal below holds a single keydown.
    page.send(event_kind::key, [](auto& e) { e.key = {key::none, 99, wing::key_action::press, 0}; });
    page.send(event_kind::character, [](auto& e) { e.character.code_point = U'a'; });
    page.send(event_kind::key, [](auto& e) { e.key = {'A', 38, wing::key_action::release, 0}; });
    EXPECT_EQ(page.heard(), "keydown#a keypress#a keyup#a");

    // The candidates of an input method are shown at the caret.
    const window_event composing = page.send(
        event_kind::text_input, [](auto& e) { e.text_input = {wing::composition_step::changed, u"\u306b", 1, {}}; });
    // The listener's caret is written into the event that was sent. #a lies at the page's corner,
    // so the numbers stay as they were.
    EXPECT_EQ(composing.text_input.caret, (gool::rect{3, 1, 4, 11}));
    // Committed text is heard as a last update and then the end.
    page.send(event_kind::text_input,
              [](auto& e) { e.text_input = {wing::composition_step::committed, u"\u65e5", -1, {}}; });
    EXPECT_EQ(page.heard(), "compositionupdate#a compositionupdate#a compositionend#a");

    // The end of a pan is a swipe, too.
    wing::gesture_sample sample{.kind = wing::gesture_sample::panning, .dx = 8};
    using step = wing::gesture_sample;
    for (auto kind : {step::begin, step::pan, step::end})
        page.send(event_kind::gesture, [&](auto& e) { e.gesture = {kind, &sample}; });
    // The end step gives two events, as the pan before it has moved something: first the swipe,
    // then the end.
    EXPECT_EQ(page.heard(), "gesturestart#a gesturepan#a gestureswipe#a gestureend#a");

    page.send(event_kind::context_menu, [](auto& e) { e.position = {5, 5}; });
    EXPECT_FALSE(page.is_taken) << "nobody has a menu";
}

// A program that was busy gets them all at once.
TEST(WindowEvents, PressesAreOneClickByTheTimeThatTheyHappened) {
    const struct {
        unsigned second;
        int count;
    } rows[] = {{1200, 2}, {3000, 1}, {0, 2}};
    // The second press comes 200 ms after the first and counts as two, or 2000 ms after it and
    // counts as one. A time of 0 does not part them, though it is less than 1000.
    for (const auto& row : rows) {
        window_page page("<p>");
        for (const unsigned time : {1000u, row.second}) {
            for (const bool down : {true, false})
                page.send(event_kind::mouse_button,
                          [&](auto& e) { e.button = {wing::mouse_button::left, down, 0, time}; });
        }
        EXPECT_EQ(page.view->mouse().press_count(), row.count) << row.second;
    }
}

TEST(WindowEvents, AskThePageForItsFrame) {
    const struct {
        // A page may answer with a number or with a name such as "bottomright". The number 4 is no
        // area, so the question counts as not answered.
        tool::value answer;
        bool is_taken;
        wing::frame_area area;
    } rows[] = {
        {tool::value(frame_area::caption), true, wing::frame_area::caption},
        {tool::value(u"bottomright"), true, wing::frame_area::bottom_right},
        {tool::value(4), false, {}},
    };
    for (const auto& row : rows) {
        window_page page("<p>");
        page.listen(u"mousehittest").answer = [&](event& e) { return e.data = row.answer, true; };
        const window_event asked = page.send(event_kind::hit_test, [](auto& e) { e.hit_test = {5, 5, {}}; });
        EXPECT_EQ(page.is_taken, row.is_taken);
        // Without an answer that was taken, the area tells nothing and is not compared.
        if (row.is_taken) EXPECT_EQ(asked.hit_test.area, row.area);
    }
    window_page plain("<p>");
    plain.send(event_kind::hit_test, [](auto& e) { e.hit_test = {5, 5, {}}; });
    EXPECT_FALSE(plain.is_taken);
}

// Though nothing comes between its release and the next key.
TEST(WindowEvents, ReachWhatADoubleClickHasOpened) {
    tests::script_page page(
        "<p>x</p><main></main><script>const open = Reactor.signal(false);"
        "class Field extends Element { render() { return <input/> } componentDidMount() { this.focus() } }"
        "const Page = () => <div>{open.value && <Field/>}</div>; document.$('main').content(<Page/>);"
        "document.on('dblclick', () => { open.value = true })</script>");
    page.settle(50);
    // Takes a copy, as on_window_event works on the event it is given.
    const auto send = [&](window_event e) { on_window_event(*page.view, e); };
    send({.kind = event_kind::focus, .focus = {.focused = true}});
    send({.kind = event_kind::cursor_position, .position = {5, 15}});
    // Two presses and releases with nothing between them make the double-click that sets the
    // signal and has the field rendered.
    for (const bool pressed : {true, false, true, false})
        send({.kind = event_kind::mouse_button, .button = {wing::mouse_button::left, pressed}});
    // The key must first bring out the waiting double-click, and the new field must have taken the
    // focus when mounted. Otherwise the character after it would find no field to go to, and the
    // input's value would not be "a".
    send({.kind = event_kind::key, .key = {'A', 38, wing::key_action::press, 0}});
    send({.kind = event_kind::character, .character = {U'a'}});
    page.expect({{"document.$('input').value", "a"}});
}

}  // namespace
}  // namespace html
