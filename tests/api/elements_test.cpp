// Hosts find, change and hear the elements of a page.
#include "foundation/dispatch.h"
#include "foundation/thread_calls.h"
#include "platform/exchange/clipboard_items.h"
#include "tests/api/host_value.h"
#include "tests/api/host_view.h"
#include "view/input/mouse.h"
#include "view/view.h"

#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <thread>

namespace {

using tests::host_value;
using tests::host_view;

class HostElements : public testing::Test {
protected:
    // The root belongs to the page just loaded, so it is asked for again after every load.
    // Pointers selected from an earlier page don't carry over.
    void show(const std::string& body) {
        ASSERT_TRUE(view.load("<body>" + body));
        ASSERT_EQ(FenlowGetRootElementImp(view, &root), FENLOW_OK);
    }
    // Gives the matches in the order in which they are visited, starting from the root if no
    // element is given. The pointers are taken without a count, so they are good while something
    // else keeps the elements.
    std::vector<fenlow_element*> select(const char* selector, fenlow_element* from = nullptr) {
        std::vector<fenlow_element*> all;
        auto take = [](fenlow_element* e, void* all) -> fenlow_bool {
            static_cast<std::vector<fenlow_element*>*>(all)->push_back(e);
            // False goes on to the next match.
            return false;
        };
        EXPECT_EQ(FenlowSelectElementsImp(from ? from : root, selector, take, &all), FENLOW_OK);
        return all;
    }
    // The markup inside the first match, without its own tag. A selector that finds nothing throws
    // from at() and fails the test.
    std::string markup(const char* selector) {
        std::string text;
        auto take = [](const uint8_t* bytes, uint32_t size, void* text) {
            static_cast<std::string*>(text)->assign(reinterpret_cast<const char*>(bytes), size);
        };
        FenlowGetElementHtmlCBImp(select(selector).at(0), false, take, &text);
        return text;
    }

    host_view view;
    fenlow_element* root = nullptr;
};

TEST_F(HostElements, AreFoundAndMoved) {
    show("<p>one<b>2</b>three<i>4</i></p><ul><li>a<li>b</ul>");
    fenlow_element *p = select("p").at(0), *made = nullptr, *child = nullptr;
    uint32_t count = 0;
    FenlowGetChildrenCountImp(p, &count);
    EXPECT_EQ(count, 2u) << "texts don't count";
    fenlow_node* node = nullptr;
    FenlowNodeCastFromElementImp(p, &node);
    FenlowNodeChildrenCountImp(node, &count);
    EXPECT_EQ(count, 4u) << "all do";
    EXPECT_EQ(FenlowCreateElementImp("u", u"new", &made), FENLOW_OK);
    // The position counts elements and not texts: 1 is before the <i>, so the new element lands
    // after "three".
    EXPECT_EQ(FenlowInsertElementImp(made, p, 1), FENLOW_OK);
    EXPECT_EQ(markup("p"), "one<b>2</b>three<u>new</u><i>4</i>");
    // The paragraph already contains the element, so this would close a circle.
    EXPECT_EQ(FenlowInsertElementImp(p, made, 0), FENLOW_FAILED) << "below itself";
    // Gives back the count that came with creating it; the page keeps the element now.
    Fenlow_UnuseElementImp(made);
    EXPECT_EQ(FenlowGetNthChildImp(p, 2, &child), FENLOW_OK);
    EXPECT_EQ(child, select("i").at(0));
    // The elements are at 0, 1 and 2, so 3 is the first position beyond them.
    EXPECT_EQ(FenlowGetNthChildImp(p, 3, &child), FENLOW_BAD_PARAMETER);

    fenlow_element* item = select("li").at(0);
    EXPECT_EQ(select("li", item).size(), 0u);
    EXPECT_EQ(select("<li", item).size(), 2u) << "from its parent on";
    // The depth counts the element itself. With 1 just the <li> is tried, which is no failure but
    // finds nothing; with 2 its parent is tried as well.
    EXPECT_EQ(FenlowSelectParentImp(item, "ul", 1, &child), FENLOW_OK);
    EXPECT_EQ(child, nullptr);
    FenlowSelectParentImp(item, "ul", 2, &child);
    EXPECT_EQ(child, select("ul").at(0));
    EXPECT_EQ(FenlowSetElementTextImp(nullptr, u"", 0), FENLOW_NULL_HANDLE);
}

TEST_F(HostElements, StandAmongTextsAndComments) {
    show("<p>one<b>2</b><!--three-->");
    fenlow_node *p = nullptr, *b = nullptr, *text = nullptr, *none = nullptr;
    FenlowNodeCastFromElementImp(select("p").at(0), &p);
    uint32_t count = 0, type = 9;
    FenlowNodeChildrenCountImp(p, &count);
    // The text, the <b> and the comment all count as nodes.
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(FenlowNodeNthChildImp(p, 1, &b), FENLOW_OK);
    EXPECT_EQ(FenlowNodeNthChildImp(p, 3, &none), FENLOW_BAD_PARAMETER);
    EXPECT_EQ(FenlowCreateTextNodeImp(u"", 0, &text), FENLOW_BAD_PARAMETER);
    FenlowCreateTextNodeImp(u"new", 3, &text);
    // A text can't have children, which is reported as not found and not as a misuse.
    EXPECT_EQ(FenlowNodeFirstChildImp(text, &none), FENLOW_NOT_FOUND);
    EXPECT_EQ(FenlowNodeInsertImp(text, FENLOW_BEFORE_NODE, b), FENLOW_NULL_HANDLE) << "it has a parent";
    // The first argument is the node that the place is given by, the last is the one that gets
    // inserted.
    EXPECT_EQ(FenlowNodeInsertImp(b, FENLOW_AFTER_NODE, text), FENLOW_OK);
    FenlowNodeSetTextImp(text, u"newer", 5);
    // The page holds the text since it was inserted, so the host can let go of it, and the markup
    // below still has it.
    FenlowNodeReleaseImp(text);
    EXPECT_EQ(markup("p"), "one<b>2</b>newer<!--three-->");
    FenlowNodeLastChildImp(p, &none);
    FenlowNodeTypeImp(none, &type);
    EXPECT_EQ(type, uint32_t(FENLOW_COMMENT_NODE));
    // With false the node is taken out but remains usable, and it is inserted again below. The
    // later call with true removes it for good.
    FenlowNodeRemoveImp(b, false);
    EXPECT_EQ(markup("p"), "onenewer<!--three-->");
    EXPECT_EQ(FenlowNodeInsertImp(p, FENLOW_AS_FIRST_CHILD, b), FENLOW_OK) << "it may stand elsewhere";
    EXPECT_EQ(markup("p"), "<b>2</b>onenewer<!--three-->");
    FenlowNodeRemoveImp(b, true);
    EXPECT_EQ(markup("p"), "onenewer<!--three-->");
}

TEST_F(HostElements, AreSortedAndDeletedWhileTheyAreWalked) {
    std::string items;
    // 37 and 100 have no common divisor, so the items are the numbers 0 to 99 once each, in a
    // mixed order: 0, 37, 74, 11 and so on.
    for (int i = 0; i < 100; ++i) items += "<li>" + std::to_string(i * 37 % 100) + " ";
    show("<ol>" + items + "</ol>");
    fenlow_element* list = select("ol").at(0);
    auto number = [](fenlow_element* e) {
        int n = 0;
        auto read = [](const char16_t* text, uint32_t, void* n) {
            // Reads digits up to the first other character, the space after the number: "37 "
            // gives 3 and then 3 * 10 + 7.
            while (*text >= u'0' && *text <= u'9')
                *static_cast<int*>(n) = *static_cast<int*>(n) * 10 + (*text++ - u'0');
        };
        FenlowGetElementTextCBImp(e, read, &n);
        return n;
    };
    // A static copy, which the callbacks below can call without capturing it.
    static decltype(number) read_number = number;
    // Contradicts itself from call to call. Sorting with it may give any order, but it must end
    // and lose no item.
    auto careless = [](fenlow_element*, fenlow_element*, void*) -> int32_t { return rand() % 3 - 1; };
    // The end of 1000 lies far beyond the 100 items and stands for "up to the last".
    EXPECT_EQ(FenlowSortElementsImp(list, 0, 1000, careless, nullptr), FENLOW_OK);
    EXPECT_EQ(select("li").size(), 100u);
    auto compare = [](fenlow_element* a, fenlow_element* b, void*) { return read_number(a) - read_number(b); };
    EXPECT_EQ(FenlowSortElementsImp(list, 0, 1000, compare, nullptr), FENLOW_OK);
    for (int i = 0; i < 100; ++i) ASSERT_EQ(number(select("li").at(size_t(i))), i);

    auto drop_odd = [](fenlow_element* e, void*) -> fenlow_bool {
        // The element is deleted during its own visit, and the walk still has to reach the ones
        // after it. The 50 even numbers remain.
        if (read_number(e) % 2) FenlowDeleteElementImp(e);
        return false;
    };
    FenlowSelectElementsImp(root, "li", drop_odd, nullptr);
    EXPECT_EQ(select("li").size(), 50u);

    // Deleting the root leaves it in its window, which the question after it confirms.
    FenlowDeleteElementImp(root);
    fenlow_window shown_in = nullptr;
    FenlowGetElementHwndImp(root, &shown_in, true);
    EXPECT_TRUE(shown_in == view) << "the page itself stays";
}

TEST_F(HostElements, TellTheHostWhatHappens) {
    show("<p style='margin:0;width:50px;height:50px'>");
    struct log {
        int clicks = 0, draws = 0;
    } seen;
    // Hears clicks and paints the background. Anything else is answered with false, so the engine
    // handles it as usual, the other layers of drawing included.
    auto hear = [](void* tag, fenlow_element*, uint32_t group, void* record) -> fenlow_bool {
        log& seen = *static_cast<log*>(tag);
        if (group == FENLOW_MOUSE) {
            fenlow_mouse_event event;
            std::memcpy(&event, record, sizeof event);
            seen.clicks += event.code == FENLOW_MOUSE_CLICK;
        }
        if (group != FENLOW_DRAW || static_cast<fenlow_draw_event*>(record)->layer != FENLOW_BACKGROUND) return false;
        ++seen.draws;
        const auto& draw = *static_cast<fenlow_draw_event*>(record);
        GraphicsFillColorImp(draw.graphics, RGBAImp(255, 0, 0, 255));
        GraphicsRectangleImp(draw.graphics, float(draw.area.left), float(draw.area.top), float(draw.area.right),
                             float(draw.area.bottom));
        // True tells the engine that this layer has been drawn.
        return true;
    };
    fenlow_element* p = select("p").at(0);
    ASSERT_EQ(FenlowAttachEventHandlerImp(p, hear, &seen), FENLOW_OK);
    fenlow_rect box;
    // The body has its default margin, so the place of the box is asked for instead of assumed to
    // be 0, 0.
    FenlowGetElementLocationImp(p, &box, FENLOW_BORDER_BOX | FENLOW_FROM_VIEW);
    EXPECT_EQ(view.pixel(box.left + 10, box.top + 10), 0xFFFF0000u);
    // Pressing and releasing at the same point makes the one click that is counted; the move
    // brings the mouse there first.
    for (uint32_t event : {FENLOW_MOUSE_MOVE, FENLOW_MOUSE_DOWN, FENLOW_MOUSE_UP})
        view.send(fenlow_view_mouse{FENLOW_VIEW_MOUSE, event, 1, 0, box.left + 10, box.top + 10});
    EXPECT_EQ(seen.clicks, 1);
    EXPECT_EQ(FenlowDetachEventHandlerImp(p, hear, &seen), FENLOW_OK);
    // Without the handler the background is white again, so detaching has also led to a repaint.
    EXPECT_EQ(view.pixel(box.left + 10, box.top + 10), 0xFFFFFFFFu);
}

TEST_F(HostElements, AreDrawnThroughOpenGL) {
    show("<p style='behavior: glesarea; margin: 0; width: 40px; height: 30px'></p><style>body { margin: 0 }</style>");
    // Notes the reason of each behavior event, and clears the area to red for the code 32.
    auto draw = [](void* data, fenlow_element*, uint32_t group, void* record) -> fenlow_bool {
        if (group != FENLOW_BEHAVIOR_EVENT) return false;
        const auto& event = *static_cast<fenlow_behavior_event*>(record);
        *static_cast<uintptr_t*>(data) = event.reason;
        auto function = [](const char* name) { return FenlowAPI()->GLGetProcAddress(name); };
        // The functions of OpenGL are looked up by name through the API and cast to their
        // signatures before the call.
        const auto clear_color = reinterpret_cast<void (*)(float, float, float, float)>(function("glClearColor"));
        const auto clear = reinterpret_cast<void (*)(uint32_t)>(function("glClear"));
        constexpr uint32_t color_buffer = 0x4000;
        if (event.code == 32) clear_color(1, 0, 0, 1), clear(color_buffer);
        return true;
    };
    fenlow_element* p = select("p").at(0);
    uintptr_t heard = 0;
    FenlowAttachEventHandlerImp(p, draw, &heard);
    // Before the event is sent the area shows the white page.
    EXPECT_EQ(view.pixel(10, 10), 0xFFFFFFFFu);
    EXPECT_EQ(FenlowEGLSendEventImp(p, 32, 5), FENLOW_OK);
    EXPECT_EQ(heard, 5u);
    EXPECT_EQ(view.pixel(10, 10), 0xFFFF0000u);
    // x = 50 is to the right of the area, which is 40 wide, so clearing it must not colour the
    // page around it.
    EXPECT_EQ(view.pixel(50, 10), 0xFFFFFFFFu);
}

TEST_F(HostElements, ArentThoseOfLetters) {
    show("<htmlarea style='display: block; width: 90px; height: 30px; padding: 0'><p style='margin: 0'>text<input></htmlarea><iframe sandbox srcdoc='<input>'></iframe><input id=own>");
    fenlow_element *own = select("#own").at(0), *frame = select("iframe").at(0), *found = nullptr;
    // Neither the input in the <htmlarea> nor the one in the <iframe> is found from the page's
    // root.
    EXPECT_EQ(select("input"), std::vector<fenlow_element*>{own});
    // The letter in the frame is there after a step.
    view.step();
    // The host's handle is the engine's element, so the test can reach into the letter and focus
    // its input. The host is then told of the frame that contains it.
    const auto* letter = html::page_in(*reinterpret_cast<html::element*>(frame));
    letter->view()->set_focus(letter->select_first(u"input"));
    EXPECT_EQ(FenlowGetFocusElementImp(view, &found), FENLOW_OK);
    EXPECT_EQ(found, frame);

    auto hear = [](void* found, fenlow_element*, uint32_t group, void* record) -> fenlow_bool {
        if (group == FENLOW_MOUSE) *static_cast<fenlow_element**>(found) = static_cast<fenlow_mouse_event*>(record)->target;
        return false;
    };
    // Hears mouse events for the whole window and notes their target, without handling them.
    FenlowWindowAttachEventHandlerImp(view, hear, &found, FENLOW_MOUSE);
    fenlow_rect box;
    FenlowGetElementLocationImp(select("htmlarea p").at(0), &box, FENLOW_BORDER_BOX | FENLOW_FROM_VIEW);
    view.send(fenlow_view_mouse{FENLOW_VIEW_MOUSE, FENLOW_MOUSE_DOWN, 1, 0, box.left + 5, box.top + 5});
    // The mouse went down on the paragraph inside, but the target given to the host is the editor
    // around it.
    EXPECT_EQ(found, select("htmlarea").at(0));
    // The handler writes to a local of this test, so it is detached before that ends.
    FenlowWindowDetachEventHandlerImp(view, hear, &found);
}

TEST_F(HostElements, GiveTheBytesThatScriptsHave) {
    show("<script>const bytes = Uint8Array.of(1, 2, 3), none = new Uint8Array(0)</script>");
    // The empty array must count as bytes too: the answer is OK with a size of 0, not a wrong
    // type.
    for (const auto& [name, expected] : {std::pair{u"bytes", 3u}, std::pair{u"none", 0u}}) {
        host_value found;
        const uint8_t* bytes = nullptr;
        uint32_t size = 0;
        FenlowEvalImp(view, name, uint32_t(tool::wchars(name).length()), &found);
        EXPECT_EQ(ValueBinaryDataImp(&found, &bytes, &size), FENLOW_VALUE_OK);
        EXPECT_EQ(size, expected);
    }
}

// Their scripts would go on listening in the page.
TEST_F(HostElements, ArentMovedOutOfLetters) {
    show("<p>own</p><iframe sandbox srcdoc=\"<input><u>x</u>\"></iframe>");
    view.step();
    fenlow_element *letter = nullptr, *p = select("p").at(0), *copy = nullptr;
    // The root of the letter is the first child of its frame, and a search that starts there finds
    // what is inside.
    FenlowGetNthChildImp(select("iframe").at(0), 0, &letter);
    fenlow_element *input = select("input", letter).at(0), *u = select("u", letter).at(0);
    // Both directions are tried: inserting moves an element out of the letter, and swapping would
    // also bring one in.
    EXPECT_EQ(FenlowInsertElementImp(input, select("body").at(0), 0), FENLOW_FAILED);
    EXPECT_EQ(FenlowSwapElementsImp(u, p), FENLOW_FAILED);
    EXPECT_EQ(FenlowInsertElementImp(u, letter, 0), FENLOW_OK) << "within the letter";
    EXPECT_EQ(FenlowCloneElementImp(u, &copy), FENLOW_OK);
    // A copy may leave the letter, unlike the original. Position 0 counts elements, and the
    // paragraph has none, so the copy goes after the text.
    EXPECT_EQ(FenlowInsertElementImp(copy, p, 0), FENLOW_OK);
    // The page keeps the copy, so the count from cloning is given back.
    Fenlow_UnuseElementImp(copy);
    EXPECT_EQ(markup("p"), "own<u>x</u>");
}

TEST_F(HostElements, AreScrolledAndMeasured) {
    show(
        "<style>body { margin: 0 } div { width: 60px; height: 40px; overflow: auto }"
        "p { margin: 0; height: 30px } b { display: block; width: max-content; border: 2px solid; padding: 3px "
        "}</style>"
        "<div><p>1<p>2<p>3</div><b>some words</b>");
    // Three paragraphs of 30 make a content of 90 in a box of 40, so it can scroll by 50 at most.
    fenlow_element *box = select("div").at(0), *last = select("p").at(2), *words = select("b").at(0), *found = nullptr;
    fenlow_point at{};
    fenlow_rect visible{};
    fenlow_size content{};
    EXPECT_EQ(FenlowSetScrollPosImp(box, {0, 10}, false), FENLOW_OK);
    EXPECT_EQ(FenlowGetScrollInfoImp(box, &at, &visible, &content), FENLOW_OK);
    EXPECT_EQ(at.y, 10);
    EXPECT_EQ(visible.bottom - visible.top, 40);
    EXPECT_EQ(content.height, 90);
    // The third paragraph covers 60 to 90, and its lower edge comes into view at 50, the end of
    // the range.
    EXPECT_EQ(FenlowScrollToViewImp(last, 0), FENLOW_OK);
    FenlowGetScrollInfoImp(box, &at, &visible, &content);
    EXPECT_EQ(at.y, 50);
    // At a scroll position of 50, the point 20 below the top of the box is 70 in the content,
    // which is in the third paragraph.
    EXPECT_EQ(FenlowFindElementImp(view, {5, 20}, &found), FENLOW_OK);
    EXPECT_EQ(found, last);

    int32_t least = 0, most = 0, low = 0, high = 0;
    // The least width is that of the longer word and the most is that of both on one line. At the
    // first the text takes two lines, at the second one, so one height is twice the other.
    EXPECT_EQ(FenlowGetElementIntrinsicWidthsImp(words, &least, &most), FENLOW_OK);
    EXPECT_LT(least, most);
    EXPECT_EQ(FenlowGetElementIntrinsicHeightImp(words, most, &low), FENLOW_OK);
    EXPECT_EQ(FenlowGetElementIntrinsicHeightImp(words, least, &high), FENLOW_OK);
    EXPECT_EQ(high, 2 * low);
    fenlow_rect border{};
    FenlowGetElementLocationImp(words, &border, FENLOW_BORDER_BOX | FENLOW_FROM_SELF);
    // Seen from its own content, the border box begins at minus 3 of padding and 2 of border. On
    // the right the same 5 are added to the width.
    EXPECT_EQ(border.left, -5);
    EXPECT_EQ(border.right, most + 5) << "measuring leaves it as it was";

    // A custom property is set first and then used by the height, so both have to be kept as
    // styles of the element.
    FenlowSetStyleAttributeImp(box, "--tall", u"20px");
    FenlowSetStyleAttributeImp(box, "height", u"var(--tall)");
    FenlowGetScrollInfoImp(box, &at, &visible, &content);
    EXPECT_EQ(visible.bottom, 20);
    FenlowSetStyleAttributeImp(box, "height", u"tall");
    FenlowGetScrollInfoImp(box, &at, &visible, &content);
    EXPECT_EQ(visible.bottom, 20) << "what is no height changes nothing";
    // No name and no value take away what was set on the element, and the 40px of the style sheet
    // count again.
    EXPECT_EQ(FenlowSetStyleAttributeImp(box, nullptr, nullptr), FENLOW_OK);
    FenlowGetScrollInfoImp(box, &at, &visible, &content);
    EXPECT_EQ(visible.bottom, 40) << "as the sheet says";
}

TEST_F(HostElements, AreCalledByTimersUntilNobodyWantsThem) {
    show("<p>");
    // The handler reads wanted and stops, which the test sets, and fills in the rest.
    struct log {
        int calls = 0, wanted = 0;
        uintptr_t id = 0;
        bool stops = false;
    } seen;
    auto hear = [](void* tag, fenlow_element* e, uint32_t group, void* record) -> fenlow_bool {
        if (group != FENLOW_TIMER) return false;
        log& seen = *static_cast<log*>(tag);
        seen.id = static_cast<fenlow_timer_event*>(record)->id;
        // An interval of 0 stops the timer with this id.
        if (seen.stops) FenlowSetTimerImp(e, 0, seen.id);
        // True keeps the timer going. With wanted at 3 the calls answer true, true and false, so
        // there are three of them.
        return ++seen.calls < seen.wanted;
    };
    // Takes at least 40 milliseconds, time enough for many turns of a timer of 2. Returns the
    // calls of this round and sets the count back for the next.
    auto wait = [&] {
        for (int i = 0; i < 40; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1)), view.step();
        return std::exchange(seen.calls, 0);
    };
    fenlow_element* p = select("p").at(0);
    FenlowAttachEventHandlerImp(p, hear, &seen);
    // Needs more than 32 bits, so an id cut short on the way would differ.
    constexpr uintptr_t id = 0x123456789A;
    seen.wanted = 3;
    EXPECT_EQ(FenlowSetTimerImp(p, 2, id), FENLOW_OK);
    EXPECT_EQ(wait(), 3);
    EXPECT_EQ(seen.id, id);
    // The handler now stops its timer and still returns true, as 1 is less than 3. The stop has to
    // win, so one call is all.
    seen.stops = true;
    FenlowSetTimerImp(p, 2, id);
    EXPECT_EQ(wait(), 1) << "stopped by its handler, which handles it all the same";
    FenlowSetTimerImp(p, 2, id);
    // Stopped before any step was made, so not even the first call comes.
    FenlowSetTimerImp(p, 0, id);
    EXPECT_EQ(wait(), 0);
}

TEST_F(HostElements, GetEventsAndInputFromTheHost) {
    show(
        "<ul><li>1</ul><p>2</p><script>var heard = '';"
        "document.querySelector('ul').on('greeting', e => { heard += e.data.to; return true })</script>");
    fenlow_element *item = select("li").at(0), *p = select("p").at(0);
    host_value data, name(u"to"), whom(u"you"), heard;
    ValueSetValueToKeyImp(&data, &name, &whom);
    // The event is aimed at the item, while the script listens on the list around it: the event
    // has to rise to its parent.
    fenlow_behavior_event greeting{FENLOW_NAMED_EVENT, item, item, 0, data, u"greeting", 0};
    fenlow_bool is_handled = false;
    // With false the event is delivered within the call, which can therefore tell that the
    // script's true has handled it. With true it is queued until the next step, so the result is
    // still false.
    EXPECT_EQ(FenlowFireEventImp(&greeting, false, &is_handled), FENLOW_OK);
    EXPECT_TRUE(is_handled);
    EXPECT_EQ(FenlowFireEventImp(&greeting, true, &is_handled), FENLOW_OK);
    EXPECT_FALSE(is_handled) << "not yet";
    view.step();
    FenlowEvalImp(view, u"heard", 5, &heard);
    // One "you" from each way of sending; the quotes belong to how text() writes a string.
    EXPECT_EQ(heard.text(), "\"youyou\"");

    struct log {
        int greetings = 0, moves = 0;
    } seen;
    auto hear = [](void* tag, fenlow_element*, uint32_t group, void* record) -> fenlow_bool {
        // The code is the first member of the records used here, so it can be read before the
        // group is known.
        const uint32_t code = *static_cast<uint32_t*>(record);
        log& seen = *static_cast<log*>(tag);
        if (group == FENLOW_BEHAVIOR_EVENT && code == FENLOW_NAMED_EVENT) ++seen.greetings;
        if (group == FENLOW_MOUSE && code == FENLOW_MOUSE_MOVE) ++seen.moves;
        return false;
    };
    FenlowWindowAttachEventHandlerImp(view, hear, &seen, FENLOW_BEHAVIOR_EVENT);
    // Without a target the event goes to the window's handlers.
    greeting.target = greeting.source = nullptr, greeting.name = nullptr;
    for (int i = 0; i < 2; ++i) FenlowFireEventImp(&greeting, true, nullptr);
    // The second step would deliver the duplicate, had it merely been put off.
    for (int i = 0; i < 2; ++i) view.step();
    EXPECT_EQ(seen.greetings, 1) << "to the window, and once for equal ones";

    fenlow_mouse_event move{.code = FENLOW_MOUSE_MOVE, .target = p};
    FenlowAttachEventHandlerImp(item, hear, &seen);
    // The move is meant for the paragraph, which isn't inside the item, so the item's handler
    // hears nothing. The window's handler listens to behavior events alone and doesn't count moves
    // either.
    FenlowTraverseUIEventImp(FENLOW_TRAVERSE_MOUSE, &move, &is_handled);
    EXPECT_EQ(seen.moves, 0);
    // From now on the item gets the mouse events, whatever target they name.
    FenlowSetCaptureImp(item);
    EXPECT_EQ(FenlowTraverseUIEventImp(FENLOW_TRAVERSE_MOUSE, &move, &is_handled), FENLOW_OK);
    EXPECT_EQ(seen.moves, 1);
    EXPECT_EQ(FenlowTraverseUIEventImp(3, &move, &is_handled), FENLOW_BAD_PARAMETER);
}

// A host that colours its page may have got the colours from anybody. A sheet of its own says what it likes.
TEST_F(HostElements, NameNoScriptsInTheTextOfAStyle) {
    // The colour shows that the rule was applied, and the aspect names a function of the page that
    // counts its calls.
    const std::u16string rule = u"p { color: red; aspect: note }";
    // The rule is plain ASCII, so copying it character by character gives valid UTF-8 of the same
    // length.
    const std::string markup(rule.begin(), rule.end());
    const auto length = uint32_t(rule.length());
    // The ways in which a host can bring the rule into a page. All but the last go through the
    // text of a <style>; the last hands over a sheet of the host itself.
    const std::pair<const char*, std::function<void(fenlow_element*)>> ways[] = {
        {"text", [&](fenlow_element* e) { FenlowSetElementTextImp(e, rule.data(), length); }},
        {"markup", [&](fenlow_element* e) { FenlowSetElementHtmlImp(e, markup.data(), length, 0); }},
        {"value",
         [&](fenlow_element* e) {
             const host_value text(rule.c_str());
             FenlowSetValueImp(e, &text);
         }},
        {"node",
         [&](fenlow_element* e) {
             // A new text is added after the one that the style has already, so this goes through
             // the nodes and not through the element's text.
             fenlow_node *style = nullptr, *text = nullptr;
             FenlowNodeCastFromElementImp(e, &style);
             FenlowCreateTextNodeImp(rule.data(), length, &text);
             FenlowNodeInsertImp(style, FENLOW_AS_LAST_CHILD, text);
             FenlowNodeReleaseImp(text);
         }},
        {"element",
         [&](fenlow_element*) {
             fenlow_element* made = nullptr;
             // Leaves the page's own style alone and inserts a second one that was created with
             // its text.
             FenlowCreateElementImp("style", rule.c_str(), &made);
             FenlowInsertElementImp(made, root, 0);
             Fenlow_UnuseElementImp(made);
         }},
        {"sheet", [&](fenlow_element*) { FenlowSetCSSImp(view, markup.data(), length, nullptr, nullptr); }},
    };
    for (const auto& [name, set] : ways) {
        // A new page for each way, so the counter begins at 0 and no earlier rule is left.
        show("<style>i { color: blue }</style><p>x</p><script>var ran = 0; function note() { ++ran }</script>");
        set(select("style").at(0));
        // Gives the aspect time to be called, so that a 0 means "not called" and not "not yet".
        for (int i = 0; i < 3; ++i) view.step();
        host_value seen;
        // Joins colour and count into one text: "red0" if the rule counts without its script and
        // "red1" if the script ran as well.
        const std::u16string script = u"getComputedStyle(document.$('p')).color + ran";
        FenlowEvalImp(view, script.data(), uint32_t(script.length()), &seen);
        EXPECT_EQ(seen.text(), name == std::string("sheet") ? "\"red1\"" : "\"red0\"") << name;
    }
}

TEST_F(HostElements, AnswerAsScriptsKnowThem) {
    show("<input value=old><input type=hidden><p id=it></p><script>function sum(a, b) { return a + b }</script>");
    fenlow_element *input = select("input").at(0), *p = select("p").at(0), *itself = nullptr;
    host_value numbers[2] = {host_value(2), host_value(7)}, id(u"id"), out;
    // The function is one of the page, called with 2 and 7.
    EXPECT_EQ(FenlowCallScriptingFunctionImp(p, "sum", numbers, 2, &out), FENLOW_OK);
    EXPECT_EQ(out.text(), "9");
    EXPECT_EQ(FenlowCallScriptingFunctionImp(p, "nobody", nullptr, 0, &out), FENLOW_FAILED);
    EXPECT_EQ(FenlowCallScriptingMethodImp(p, "getAttribute", &id, 1, &out), FENLOW_OK);
    EXPECT_EQ(out.text(), "\"it\"");
    // The script runs with the element as its this, and unwrapping the result gives the same
    // pointer.
    EXPECT_EQ(FenlowEvalElementScriptImp(p, u"this", 4, &out), FENLOW_OK);
    EXPECT_EQ(FenlowElementUnwrapImp(&out, &itself), FENLOW_OK);
    EXPECT_EQ(itself, p);
    // Turning a value into a string follows the script's rules: an array is joined with commas,
    // and an object's own toString is called.
    for (const auto& [script, text] : {std::pair(u"[1, 2]", u"1,2"), {u"({toString: () => 'own'})", u"own"}}) {
        FenlowEvalElementScriptImp(p, script, uint32_t(tool::wchars(script).length()), &out);
        ValueToStringImp(&out, 0);
        EXPECT_EQ(*out, tool::value(text));
    }
    std::u16string said;
    FenlowSetupDebugOutputImp(view, &said, [](void* said, uint32_t, uint32_t, const char16_t* text, uint32_t length) {
        static_cast<std::u16string*>(said)->append(text, length);
    });
    // The host gets a plain failure, and the message of the exception goes to the debug output.
    EXPECT_EQ(FenlowEvalElementScriptImp(p, u"throw Error('oh')", 17, &out), FENLOW_FAILED);
    EXPECT_NE(said.find(u"oh"), said.npos);

    // Its properties, whether it comes from a script or not.
    host_value five(5);
    // Two ways to get an element as a value. The plus turns both lambdas into the same kind of
    // function pointer, which the list needs.
    for (const auto get : {+[](fenlow_element* e, fenlow_value* out) { FenlowGetExpandoImp(e, out, false); },
                           +[](fenlow_element* e, fenlow_value* out) { FenlowElementWrapImp(out, e); }}) {
        host_value element, mine(u"mine"), found;
        get(p, &element);
        EXPECT_EQ(ValueGetValueOfKeyImp(&element, &id, &found), FENLOW_VALUE_OK);
        EXPECT_EQ(found.text(), "\"it\"");
        // An unknown name becomes a new property of the element, which is then read back through
        // the same value.
        EXPECT_EQ(ValueSetValueToKeyImp(&element, &mine, &five), FENLOW_VALUE_OK);
        ValueGetValueOfKeyImp(&element, &mine, &found);
        EXPECT_EQ(found.text(), "5");
        EXPECT_EQ(FenlowElementUnwrapImp(&element, &itself), FENLOW_OK);
        EXPECT_EQ(itself, p);
    }
    EXPECT_EQ(FenlowEvalElementScriptImp(p, u"[new Uint8Array([1, 2]).buffer]", 31, &out), FENLOW_OK);
    // After this the array and its buffer can be read without the script engine, and the two bytes
    // inside must have come along.
    ValueIsolateImp(&out);
    EXPECT_EQ((*out).get_element(0).get_bytes().size(), 2u);

    host_value fresh(u"new");
    uint32_t type = 0;
    EXPECT_EQ(FenlowSetValueImp(input, &fresh), FENLOW_OK);
    FenlowGetValueImp(input, &out);
    EXPECT_EQ(out.text(), "\"new\"");
    FenlowControlGetTypeImp(input, &type);
    // An input is a control and has a type above 0, while the paragraph's 0 means that it is none.
    // A hidden input has a type too, though it shows nothing.
    EXPECT_GT(type, 0u);
    FenlowControlGetTypeImp(p, &type);
    EXPECT_EQ(type, 0u);
    FenlowControlGetTypeImp(select("[type=hidden]").at(0), &type);
    EXPECT_EQ(type, 34u);
}

// An address may be data; a page that the host itself has made is a part of the program.
TEST_F(HostElements, ShowPagesOfTheHost) {
    show("<iframe></iframe>");
    host_value page, out;
    const std::string markup = "<p>x<script>1</script>";
    // The page is passed as bytes. A text would be the other kind of value, an address.
    ValueBinaryDataSetImp(&page, markup.data(), uint32_t(markup.size()), FENLOW_TYPE_BYTES, 0);
    EXPECT_EQ(FenlowSetValueImp(select("iframe").at(0), &page), FENLOW_OK);
    // Goes into the frame's page, evaluates there and asks for the parent of its document. The
    // answer is the frame itself, so this page can see the one around it.
    const std::u16string question = u"document.$('iframe').frame.document.globalThis.eval('document.parentElement').tag";
    FenlowEvalElementScriptImp(root, question.data(), uint32_t(question.size()), &out);
    EXPECT_EQ(out.text(), "\"iframe\"");
}

TEST_F(HostElements, GetTheDataThatTheyAskFor) {
    show("<p>");
    std::string arrived;
    auto hear = [](void* arrived, fenlow_element*, uint32_t group, void* record) -> fenlow_bool {
        if (group != FENLOW_DATA_ARRIVED) return false;
        const auto& came = *static_cast<fenlow_data_arrived*>(record);
        // Appends, so the final text also shows the order in which the answers came.
        static_cast<std::string*>(arrived)->append(reinterpret_cast<const char*>(came.data), came.data_size);
        return true;
    };
    fenlow_element* p = select("p").at(0);
    FenlowAttachEventHandlerImp(p, hear, &arrived);
    // A data address carries its own content, so the test needs no network.
    EXPECT_EQ(FenlowRequestElementDataImp(p, u"data:,one", FENLOW_DATA_DATA, nullptr), FENLOW_OK);
    EXPECT_EQ(FenlowHttpRequestImp(p, u"data:,two", FENLOW_DATA_DATA, FENLOW_CHECKED_GET, nullptr, 0), FENLOW_OK);
    // 4 is no kind of request. It is refused at once, and no second "two" arrives.
    EXPECT_EQ(FenlowHttpRequestImp(p, u"data:,two", FENLOW_DATA_DATA, 4, nullptr, 0), FENLOW_BAD_PARAMETER);
    for (int i = 0; i < 3; ++i) view.step();
    EXPECT_EQ(arrived, "onetwo");
}

TEST_F(HostElements, HearOfDragsAndGestures) {
    show("<p style='margin: 0; width: 100px; height: 50px'>p");
    static std::string heard;
    // A static keeps its text if the test is run again in the same process.
    heard.clear();
    auto listen = [](void*, fenlow_element*, uint32_t group, void* record) -> fenlow_bool {
        if (group == FENLOW_EXCHANGE) {
            auto& drag = *static_cast<fenlow_exchange_event*>(record);
            // Events pass on their way down and again on their way up; ignoring the first pass
            // notes each of them once.
            if (drag.code & FENLOW_SINKING) return false;
            heard += "drag " + std::to_string(drag.code) + " at " + std::to_string(drag.position.x) + ": " +
                     api::own(&drag.data).get_item("text").to_string_utf8().c_str() + "; ";
            // The handler's choice of effect, which the drag reports back below as 2 in place of
            // the 1 it came with.
            drag.mode = 2;
            return true;
        }
        if (group != FENLOW_GESTURE) return false;
        auto& gesture = *static_cast<fenlow_gesture_event*>(record);
        if (!(gesture.code & FENLOW_SINKING)) heard += "pan " + std::to_string(int(gesture.pan_x)) + "; ";
        return true;
    };
    fenlow_element* p = select("p").at(0);
    FenlowAttachEventHandlerImp(p, listen, nullptr);
    html::view& v = *reinterpret_cast<html::element*>(p)->view();
    const tool::handle<html::clipboard::data> dragged = new html::clipboard::data;
    dragged->add_item(new html::clipboard::text_item(u"text"));
    int effect = 1;
    // One movement over the page leads to three events, with the codes 7, 0 and 2. Their position
    // is relative to the element: 20 less the body's default margin of 8 is 12.
    EXPECT_TRUE(v.mouse().drags.on_drag_over(effect, *dragged, {20, 10}));
    EXPECT_EQ(effect, 2);
    // The gesture is built by hand and sent past the recognition of touches, so its target has to
    // be set as well.
    html::event_gesture pan({.code = html::gesture_code::pan, .pan = {7, 0}}, 0, {20, 10});
    pan.target = reinterpret_cast<html::element*>(p);
    v.send_event(pan);
    EXPECT_EQ(heard, "drag 7 at 12: text; drag 0 at 12: text; drag 2 at 12: text; pan 7; ");
}

// The page counts its own handles without locks, whatever hosts do meanwhile.
TEST_F(HostElements, LiveUntilTheLastThreadHasLetGoOfThem) {
    show("<p>one<p>two");
    const std::vector<fenlow_element*> all = select("p");
    // Watches the element without keeping it alive.
    const tool::weak_handle<html::element> first(reinterpret_cast<html::element*>(all[0]));
    std::atomic<int> holding{0};
    std::atomic<bool> is_deleted{false};
    std::vector<std::thread> hosts;
    for (int i = 0; i < 4; ++i) {
        hosts.emplace_back([&] {
            // Each thread takes one lasting count on the first paragraph, which keeps it after the
            // page has dropped it.
            Fenlow_UseElementImp(all[0]);
            for (int turn = 0; turn < 5000; ++turn) {
                fenlow_value value;
                FenlowAPI()->ValueInit(&value);
                // Wrapping takes a count and clearing gives it back, on both paragraphs in turn
                // and from four threads at once.
                FenlowElementWrapImp(&value, all[size_t(turn % 2)]);
                // Reports in the middle of the work, so the main thread searches and deletes while
                // others are likely to be counting still.
                if (turn == 2000) ++holding;
                FenlowAPI()->ValueClear(&value);
            }
            while (!is_deleted) std::this_thread::yield();
            Fenlow_UnuseElementImp(all[0]);
        });
    }
    while (holding < 4) EXPECT_EQ(select("p").size(), 2u);
    // The page lets go of the paragraph, but the counts of the four threads keep it alive.
    FenlowDeleteElementImp(all[0]);
    EXPECT_NE(first.get(), nullptr);
    is_deleted = true;
    for (std::thread& host : hosts) host.join();
    EXPECT_NE(first.get(), nullptr) << "it ends on its own thread";
    // The last count was given back on another thread, which has just left a call for the
    // element's own thread. Serving the calls is what ends the element.
    tool::async::thread_calls::current().serve();
    EXPECT_EQ(first.get(), nullptr);
}

TEST_F(HostElements, EndWithAThreadThatDoesNothingMore) {
    fenlow_element* made = nullptr;
    tool::weak_handle<html::element> seen;
    std::atomic<bool> is_made{false}, is_dropped{false};
    std::thread home([&] {
        // Gives the thread a loop to which the end of its elements can be handed over, and holds
        // it until the thread is done.
        const tool::handle<tool::async::dispatch> loop = tool::async::dispatch::current();
        FenlowCreateElementImp("p", u"text", &made);
        // Written before the flag is set, so the main thread sees both the pointer and the weak
        // handle once it has seen the flag.
        seen = reinterpret_cast<html::element*>(made);
        is_made = true;
        while (!is_dropped) std::this_thread::yield();
    });
    while (!is_made) std::this_thread::yield();
    // The last count goes on a foreign thread, so the end is left to the home thread, which is
    // alive but serves no calls.
    Fenlow_UnuseElementImp(made);
    EXPECT_NE(seen.get(), nullptr) << "its thread may be using it";
    is_dropped = true;
    // The home thread ends without having served anything, and its elements must end with it
    // instead of being left behind.
    home.join();
    EXPECT_EQ(seen.get(), nullptr);
}

}  // namespace
