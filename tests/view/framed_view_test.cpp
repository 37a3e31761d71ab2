// Pages with a view of their own do in their frame what they would do in a window.
#include "platform/system_services.h"
#include "tests/controls/control_page.h"
#include "tests/dom/framed_pages.h"
#include "tests/net/served_pages.h"
#include "view/input/keyboard.h"

namespace html {
namespace {

// What people see of each element: its place in the page, its value, and its state.
std::string look_of(const view& window) {
    // Finds the tried body whether it is in the window or in a frame. Places are measured from
    // this body, so the offset of a frame drops out and both ways can give the same text.
    element* const body = tests::find_in_frames(*window.root(), u"body.tried");
    view& v = *body->view();
    std::string all;
    for (const tool::handle<element>& e : body->select_all(u"*")) {
        tool::value value;
        e->get_value(&v, value, true);
        // What has no box, such as a style element, counts as standing at 0,0.
        const gool::point at = e->has_box() ? e->position_in_view(v) - body->position_in_view(v) : gool::point();
        // Just the states that people bring about by pointing, typing and choosing are compared;
        // others in the stored set are left out.
        constexpr uint64_t pointed = element_state::hover | element_state::active | element_state::focus |
                                     element_state::checked | element_state::expanded | element_state::current;
        all += std::to_string(at.x) + "," + std::to_string(at.y) + " " + value.to_string_utf8().c_str() + " " +
               std::to_string(e->stored_state().all() & pointed) + "\n";
    }
    // Popups are counted for the whole window, as they may lie outside the body that was searched.
    return all + std::to_string(tests::shown_popups(window).size());
}

// Runs the same acts twice, on the bare page in a window of 300x200 and on the same page in a
// frame of that size, and notes the look after nearly every step. A difference at any step then
// shows in the text, even if later steps would hide it.
TEST(FramedViews, ActLikePagesInAWindow) {
    // Must agree with left and top of the frame below. A point in the page moves by as much: 30,12
    // becomes 170,102 in the window.
    constexpr gool::point corner{140, 90};
    const char* const rows[] = {
        "<a href='https://example.org/'>a link to some place</a>",
        "<input type=checkbox style='width: 50px; height: 30px'>",
        "<select><option>One<option>Two<option>Three</select>",
        "<select size=4><option>One<option>Two<option>Three<option>Four</select>",
        "<input value='some words to select'>",
        "<input type=number value=5 style='width: 40px'>",
        "<input type=range style='width: 100px'>",
        "<textarea>some words\nin some lines\nto select</textarea>",
        "<details><summary>Some more</summary><p>text</details>",
        "<menu style='behavior: menu-bar'><li>File<menu><li>Open<li>Close</menu></menu>",
        "<div style='height: 60px; overflow: scroll scroll-manner(animation: false)'><p>a<p>b<p>c<p>d</div>",
        "<button>Some button</button>",
    };
    for (const std::string row : rows) {
        const std::string page = "<body class=tried><style>body { margin: 0; font: 16px sans-serif }</style>" + row;
        // The page stands in an attribute with double quotes, so the rows must keep to single
        // ones.
        const std::string frame =
            "<iframe sandbox style='position: absolute; left: 140px; top: 90px; width: 300px; "
            "height: 200px; border: none' srcdoc=\"" +
            page + "\"></iframe>";
        std::string looks[2];
        for (const bool is_framed : {false, true}) {
            tests::control_page p((is_framed ? frame : page).c_str());
            p.view->on_size(is_framed ? gool::size{600, 400} : gool::size{300, 200});
            p.view->update();
            const gool::point by = is_framed ? corner : gool::point();
            // Updates first, so that the look shows what the last act has led to, and adds to the
            // text of this way.
            auto note = [&] { p.view->update(), looks[is_framed] += look_of(*p.view) + "\n"; };
            for (const gool::point at : {gool::point{30, 12}, {36, 50}}) {
                p.mouse(mouse_code::move, at + by);
                note();
                p.click_at(at + by);
                note();
            }
            p.click_at(gool::point{50, 14} + by);  // as by a touch: no move comes before
            note();
            p.mouse(mouse_code::move, gool::point{12, 12} + by);
            // A drag with the button held from 12,12 to 70,30: it selects text in some rows and
            // moves the slider in another. The look is taken before the button is let go.
            p.mouse(mouse_code::down, gool::point{12, 12} + by, 1);
            p.mouse(mouse_code::move, gool::point{70, 30} + by, 1);
            note();
            p.mouse(mouse_code::up, gool::point{70, 30} + by, 1);
            // The word goes to whatever has the focus by now, which in many rows is no text field;
            // then both ways have to ignore it alike.
            for (const int step : {event_key::composition_update, event_key::composition_end}) {
                p.view->keyboard().compose(step, u"12");
                note();
            }
            p.write(u"{ArrowDown}{Shift+ArrowRight}ab{Enter}{Tab}");
            note();
        }
        EXPECT_EQ(looks[0], looks[1]) << row;
    }
}

// Also those in the frames of a mail, and those that lead into one.
TEST(FramedViews, TellWhereALinkLeads) {
    // The link may be in the mail itself, lead into a frame of the mail, or be in such a frame,
    // and a form that is sent counts too. In each case the outermost iframe has to hear of it.
    const struct {
        const char *mail, *pressed;
    } rows[] = {
        {"<a href='https://example.org/'>x</a>", "a"},
        {"<p><a target=z href='https://example.org/'>x</a></p><iframe name=z></iframe>", "a"},
        {"<iframe src=\"data:text/html,<a href='https://example.org/'>x</a>\"></iframe>", "a"},
        {"<iframe src=\"data:text/html,<form action='https://example.org/'><button>x</button></form>\"></iframe>",
         "button"}};
    for (const auto& row : rows) {
        tests::control_page p("<iframe sandbox style='margin: 90px; width: 400px; height: 400px'></iframe>");
        // Set as an attribute from here and not written into the markup, since some rows hold
        // quotes of both kinds.
        p.find(u"iframe")->set_attribute(attr::id_of_name("srcdoc"), tool::utf8::to_wide_string(row.mail),
                                         p.view.get());
        p.listen(u"navigate", u"iframe").answer = [](event&) { return true; };
        element* link = nullptr;
        // Frames within the mail load after it, so the link may not be there at first, or its
        // document may be unfinished. A few more updates follow before its place is asked for.
        tests::update_until(*p.view, [&] {
            link = tests::find_in_frames(*p.view->root(), tool::utf8::to_wide_string(row.pressed));
            return link && link->get_document()->load_state == document::progress::loaded;
        });
        for (int i = 0; i < 3; ++i) p.view->update();
        const gool::point at = link->position_in_view(*link->view()) + gool::point{3, 3};
        p.mouse(mouse_code::move, at);
        p.click_at(at);
        p.view->update();
        // The whole record is compared, so it must be told once, not by each frame on the way.
        // Nothing follows the # because the iframe has no id.
        EXPECT_EQ(p.heard(), "navigate#") << row.mail;
    }
}

// Nobody would ask the program about it.
TEST(FramedViews, OpenNothingOnTheDesktopFromTheirOwnFrames) {
    platform::fixed_services desktop;
    // Stands in for the desktop and notes what would be opened. It has to be taken away again at
    // the end, because it lives on the stack of this test.
    platform::set_system(&desktop);
    tests::control_page p(
        "<iframe sandbox srcdoc=\"<iframe srcdoc='<a target=@system href=https://example.org>x</a>'></iframe>\">");
    // The link is two frames deep, and its target asks for the desktop. The inner iframe has no
    // sandbox of its own, so that of the outer one has to count.
    element* const link = tests::find_in_frames(*p.view->root(), u"a");
    p.click_at(link->position_in_view(*link->view()) + gool::point{3, 3});
    p.view->update();
    EXPECT_EQ(desktop.opened, "");
    platform::set_system(nullptr);
}

}  // namespace
}  // namespace html
