// File dialogs and icons in the panel, as windows ask the desktop for them.
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "graphics/bitmap.h"
#include "platform/services/file_dialogs.h"
#include "platform/services/tray_icon.h"
#include "tests/platform/page_windows.h"
#include "tests/platform/services/fake_service.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>

namespace {

using tests::page_view;
using xwing::file_dialog;

// The tests open a page in a window and let it ask a desktop for files and for an icon in the
// panel, over a D-Bus bus of their own where scripted services answer. Calls such as choose_files
// return when somebody has answered, so play is given its pairs of condition and action
// beforehand, and these act as the user or the service while the call waits. What a service's
// handler writes reaches the test through a mutex or an atomic. Where no service answers, the
// program shows a dialog of its own, which the tests work with keys and mouse.
class DesktopServices : public tests::page_windows {
protected:
    // As a member of the fixture it is made anew before a test's body runs and goes after it, so
    // names claimed on it don't carry over to the next test.
    const tests::private_bus bus;
};

// A row holds a dialog, the portal's scripted answer, the names that must come out and a piece of
// text that the request must contain.
TEST_F(DesktopServices, LetPeopleChooseFiles) {
    const std::filesystem::path place = std::filesystem::temp_directory_path() / ("fenlow" + std::to_string(getpid()));
    std::filesystem::create_directory(place);
    // The last row needs this file: the answer "old" stays as it is because old.txt exists
    // already, while "new" becomes new.txt.
    std::ofstream(place / "old.txt") << "kept";

    std::mutex lock;
    std::string asked, request;
    tests::fake_service portal("org.freedesktop.portal.Desktop", [&](const std::string& method, GVariant* arguments) {
        // The cast gives both returns of the lambda one type, without which its return type
        // couldn't be deduced.
        if (method != "OpenFile" && method != "SaveFile") return static_cast<GVariant*>(nullptr);
        // is_asked takes the same lock, so once it sees text in asked, request is filled in as
        // well.
        const std::lock_guard guard(lock);
        char* text = g_variant_print(arguments, false);
        asked = method + text;
        g_free(text);
        // The options come third, after the parent window and the title. The lookup below with &s
        // borrows its text from them, so they are let go only when the path has been put together.
        GVariant* options = g_variant_get_child_value(arguments, 2);
        const char* token = "";
        g_variant_lookup(options, "handle_token", "&s", &token);
        // The portal names a request after its caller and token: the caller :1.42 with the token t
        // gives the path ending in request/1_42/t.
        std::string sender = portal.caller().substr(1);  // others call meanwhile
        std::replace(sender.begin(), sender.end(), '.', '_');
        request = "/org/freedesktop/portal/desktop/request/" + sender + "/" + token;
        g_variant_unref(options);
        // The reply names just the request. The files follow later, in a Response signal from that
        // path.
        return g_variant_new("(o)", request.c_str());
    });
    // Opened before the "using enum" below, after which the name open means a purpose in this
    // block. A click that reaches the page leaves its mark in the body's id.
    const tool::handle<page_view> page = open(
        "<body style='height: 200px'><script>document.body.on('click', () => { document.body.id = 'clicked' "
        "})</script>");
    auto is_clicked = [&] { return page->root()->select_first(u"#clicked") != nullptr; };

    using enum file_dialog::purpose;
    const std::string in = "file://" + place.string();
    const std::string path = place.string() + "/draft.txt";
    const tool::ustring begin = tool::utf8::to_wide_string(tool::chars(path));
    // An answer starts with 0 for a choice or 1 for a cancelled dialog, which gives no names.
    // Addresses are decoded, so a%20b.png is the file "a b.png". In the filter, *.jpg must go out
    // as *.[jJ][pP][gG], since the portal's patterns heed case, and *.* as a plain *. The text
    // x11: is the start of the parent window's handle.
    const struct {
        file_dialog dialog;
        std::string response, expected, asks_for;
    } rows[] = {
        {{.wanted = open, .filter = u"Pictures|*.jpg;*.png|All|*.*"},
         "(uint32 0, {'uris': <['" + in + "/a%20b.png']>})",
         "a b.png ",
         "('Pictures', [(uint32 0, '*.[jJ][pP][gG]'), (0, '*.[pP][nN][gG]')]), ('All', [(0, '*')])"},
        {{.wanted = open_several},
         "(uint32 0, {'uris': <['" + in + "/a', '" + in + "/b']>})",
         "a b ",
         "'multiple': <true>"},
        {{.wanted = folders}, "(uint32 1, @a{sv} {})", "", "'directory': <true>"},
        {{.wanted = save, .path = begin},
         "(uint32 0, {'uris': <['" + in + "/x']>})",
         "x ",
         "'current_name': <'draft.txt'>"},
        {{.wanted = save, .extension = u"txt"}, "(uint32 0, {'uris': <['" + in + "/new']>})", "new.txt ", "SaveFile"},
        {{.wanted = save, .extension = u"txt"}, "(uint32 0, {'uris': <['" + in + "/old']>})", "old ", "x11:"},
    };
    for (const auto& row : rows) {
        // Without this, is_asked would be true at once from the row before, and the answer would
        // go to an old request.
        asked.clear();
        auto is_asked = [&] {
            const std::lock_guard guard(lock);
            return !asked.empty();
        };
        play(*page, {{is_asked, [&] {
                          // The click comes before the answer, so it falls into the time when the
                          // page is held up by the dialog.
                          desktop.click(150, 150);
                          // The parser is told no type, so the texts carry their own: uint32
                          // before the code, and @a{sv} before a dictionary that is empty.
                          portal.emit(request.c_str(), "org.freedesktop.portal.Request", "Response",
                                      g_variant_parse(nullptr, row.response.c_str(), nullptr, nullptr, nullptr));
                      }}});
        std::string names;
        for (const tool::ustring& chosen : xwing::choose_files(page->host(), row.dialog))
            names += std::filesystem::relative(chosen.view(), place).string() + " ";
        EXPECT_EQ(names, row.expected);
        EXPECT_NE(asked.find(row.asks_for), asked.npos) << asked;
    }
    EXPECT_FALSE(is_clicked()) << "it takes no input meanwhile";
    // The same click as in the rows, now that no dialog is left, must reach the page.
    desktop.click(150, 150);
    EXPECT_TRUE(run_until(is_clicked));
    page->host().close(true);
    std::filesystem::remove_all(place);
}

// Without a desktop that has dialogs, by keys and by mouse.
TEST_F(DesktopServices, HaveADialogOfTheirOwn) {
    const std::filesystem::path place = std::filesystem::temp_directory_path() / ("own" + std::to_string(getpid()));
    std::filesystem::create_directories(place / "letters");
    std::ofstream(place / "letters" / "old.txt") << "kept";
    const tool::handle<page_view> page = open("<body>");
    const tool::ustring path = tool::utf8::to_wide_string(tool::chars(place.string() + "/letters/draft"));
    // Points to the page of the dialog that is open now. is_open sets it, and the helpers below
    // may be used only after that.
    html::view* dialog = nullptr;
    auto is_open = [&] {
        for (const auto& w : xwing::application::instance().open_windows()) {
            if (&w->view() != page.get()) dialog = &w->view();
        }
        // Waiting for the window alone isn't enough: keys typed before it has the keyboard would
        // go elsewhere.
        return dialog && has_keyboard(*dialog);
    };
    auto text_of = [&](const char16_t* selector) {
        tool::value text;
        dialog->root()->select_first(selector)->get_value(dialog, text);
        return std::string(text.to_string_utf8().c_str());
    };
    // Runs one dialog from its opening to its answer and gives the chosen names relative to the
    // folder, each with a space after it. The pointer is reset first, because the dialog of the
    // call before is gone.
    auto show = [&](const file_dialog& d, std::vector<step> steps) {
        dialog = nullptr;
        steps.insert(steps.begin(), {is_open, [&] {}});
        // Nobody else would end a dialog that a key hasn't reached.
        const auto is_answered = std::make_shared<bool>(false);
        // This step stays unmet until choose_files has returned. Its flag is shared, so that the
        // condition can still be read after this function has ended.
        steps.push_back({[is_answered] { return *is_answered; }, [] {}});
        play(*page, steps);
        std::string names;
        for (const tool::ustring& chosen : xwing::choose_files(page->host(), d))
            names += std::filesystem::relative(chosen.view(), place).string() + " ";
        *is_answered = true;
        return names;
    };
    // For steps without a condition of their own: show has waited for the dialog and its keyboard
    // already.
    auto always = [] { return true; };
    const file_dialog save{.wanted = file_dialog::purpose::save, .path = path, .extension = u"txt"};
    // The path ends in draft and the extension is txt, so the dialog suggests draft.txt, and
    // Return takes it.
    EXPECT_EQ(show(save, {{[&] { return text_of(u"#name") == "draft.txt"; }, [&] { desktop.type("Return"); }}}),
              "letters/draft.txt ");
    EXPECT_EQ(show(save, {{always, [&] { desktop.type("Escape"); }}}), "");
    EXPECT_EQ(show(save, {{always, [&] { desktop.type("n"), desktop.type("Return"); }}}), "letters/n.txt ")
        << "another name for the same kind of file";

    // A name that is taken already is asked about.
    file_dialog again = save;
    again.path = tool::utf8::to_wide_string(tool::chars(place.string() + "/letters/old"));
    // The first Return brings up the notice, the second one confirms. Waiting for the notice's
    // text keeps the second from coming too early.
    EXPECT_EQ(show(again, {{always, [&] { desktop.type("Return"); }},
                           {[&] { return !dialog->root()->select_first(u"#notice")->get_text_content().is_empty(); },
                            [&] { desktop.type("Return"); }}}),
              "letters/old.txt ");

    // A double click opens the folder, another one chooses the file in it.
    auto click_twice = [&](const char16_t* option) {
        const gool::rect box = dialog->root()->select_first(option)->get_border_box(*dialog, html::origin::view);
        // From the page to the screen: with the window at 300, 200 and the box at 20, 40 the click
        // goes to 330, 245, a little inside the box's corner.
        const gool::point at =
            xwing::window_host::of(*dialog)->window()->position() + box.origin() + gool::point{10, 5};
        desktop.click(at.x, at.y), desktop.click(at.x, at.y);
    };
    auto has = [&](const char16_t* option) {
        // The option is copied, since the condition outlives this call, but dialog is read afresh
        // whenever it is asked. An entry may be in the document before it has a place, hence the
        // look at its box.
        return [&, option] {
            return dialog->root()->select_first(option) &&
                   !dialog->root()->select_first(option)->get_border_box(*dialog, html::origin::view).is_empty();
        };
    };
    // Somebody's name for a file may have a million slashes.
    std::string far = place.string() + "/missing/";
    for (int i = 0; i < 500000; ++i) far += "a/";
    const file_dialog of_others{.wanted = file_dialog::purpose::save,
                                .path = tool::utf8::to_wide_string(tool::chars(far))};
    // The folder "missing" doesn't exist, so the nearest one above it that does is the answer,
    // with its slash at the end.
    EXPECT_EQ(of_others.folder(), tool::utf8::to_wide_string(tool::chars(place.string() + "/")));

    // A folder that isn't there yet; and the name stays on the way to another one.
    file_dialog elsewhere = save;
    elsewhere.path = tool::utf8::to_wide_string(tool::chars(place.string() + "/missing/too/draft"));
    // The dialog starts in the nearest folder that exists, where "letters" is listed. That old.txt
    // shows up proves the folder was entered before Return is typed.
    EXPECT_EQ(show(elsewhere, {{has(u"[value=letters]"), [&] { click_twice(u"[value=letters]"); }},
                               {has(u"[value='old.txt']"), [&] { desktop.type("Return"); }}}),
              "letters/draft.txt ");

    // A path that ends in a slash is a folder without a name. The pattern *.TXT must let old.txt
    // through, so case doesn't count here either.
    const file_dialog choose{.path = tool::utf8::to_wide_string(tool::chars(place.string() + "/")),
                             .filter = u"Texts|*.TXT|All|*.*"};
    EXPECT_EQ(show(choose, {{has(u"[value=letters]"), [&] { click_twice(u"[value=letters]"); }},
                            {has(u"[value='old.txt']"), [&] { click_twice(u"[value='old.txt']"); }}}),
              "letters/old.txt ");
    page->host().close(true);
    std::filesystem::remove_all(place);
}

// A bus that takes connections, and never answers.
TEST_F(DesktopServices, SomeNeverAnswer) {
    const std::string path = "/tmp/fenlow-silent-bus-" + std::to_string(getpid());
    sockaddr_un address{AF_UNIX, ""};
    // At most one byte less than the field is copied, and the rest of the address is zero, so the
    // path stays terminated.
    path.copy(address.sun_path, sizeof address.sun_path - 1);
    const int silent = socket(AF_UNIX, SOCK_STREAM, 0);
    ASSERT_EQ(bind(silent, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    // Nobody calls accept, yet the kernel completes connections up to the backlog. Callers thus
    // connect and then wait for a reply in vain.
    ASSERT_EQ(::listen(silent, 9), 0);
    // Replaces the address of the fixture's bus, and has to come before the files are asked for.
    setenv("DBUS_SESSION_BUS_ADDRESS", ("unix:path=" + path).c_str(), 1);

    const tool::handle<page_view> page =
        open("<body><script>let n = 0; setInterval(() => document.body.setAttribute('steps', ++n), 100)</script>");
    const int64_t start = tool::async::clock_ms();
    // With no answer from the bus the program's own dialog opens as the second window, and closing
    // it gives an empty choice.
    play(*page, {{[] { return xwing::application::instance().open_windows().size() == 2; },
                  [&] { xwing::application::instance().open_windows()[1]->request_close(); }}});
    EXPECT_TRUE(xwing::choose_files(page->host(), file_dialog{}).is_empty());
    EXPECT_LT(tool::async::clock_ms() - start, 4000);
    const tool::ustring steps = page->root()->select_first(u"body")->get_attribute(html::attr::id_of_name("steps"));
    // At a step per 100 ms, more than 10 of them stand for over a second in which the page's
    // timers ran.
    EXPECT_GT(std::atoi(tool::utf8::from_wchars(steps).c_str()), 10) << "the page goes on meanwhile";
    page->host().close(true);
    close(silent);
    // Closing the socket leaves its file behind.
    unlink(path.c_str());
}

// Of the panel: a click, its restart, and the end of the icon.
TEST_F(DesktopServices, ShowAnIconInThePanel) {
    // Writes down custom events as lines of name, buttons and place, such as "trayiconclick 1 at
    // 30", and leaves others unhandled.
    struct listener final : tool::resource_x<listener, html::ctl> {
        tool::string name() const override { return "listener"; }
        bool handle_behavior_event(html::view&, html::element&, html::event_behavior& e) override {
            if (e.custom_name.is_empty()) return false;
            heard += tool::utf8::from_wchars(e.custom_name).c_str();
            heard += " " + std::to_string(e.data.get_item("buttons").get_int()) + " at " +
                     std::to_string(e.data.get_item("screenX").get_int_rounded()) + "\n";
            return true;
        }
        std::string heard;
    };
    const tool::handle<page_view> page = open("<body>");
    const tool::handle<listener> l = new listener;
    page->attach_window_behavior(l);
    const tool::handle<gool::bitmap> red = new gool::bitmap({16, 16}, true, gool::argb(0x80FF0000));

    std::atomic<int> known = 0;
    auto panel =
        std::make_unique<tests::fake_service>("org.kde.StatusNotifierWatcher", [&](const std::string&, GVariant*) {
            ++known;
            return g_variant_new("()");
        });
    xwing::tray_icon icon(*page);
    EXPECT_TRUE(icon.show(red.get(), tool::ustring(200, u'x')));
    // Checked without waiting: when show returns, the panel has been told of the icon.
    EXPECT_EQ(known, 1);
    constexpr const char *object = "/StatusNotifierItem", *interface = "org.kde.StatusNotifierItem",
                         *properties = "org.freedesktop.DBus.Properties";
    std::string picture, tip, title;
    // Reads a property as the panel would. A refusal is written down too, so the wait ends either
    // way, but the answer has to be empty at the start.
    auto ask = [&](const char* property, std::string& answer) {
        panel->call(object, properties, "Get", g_variant_new("(ss)", interface, property), [&](GVariant* reply) {
            char* text = reply ? g_variant_print(reply, false) : nullptr;
            answer = text ? text : "refused";
            g_free(text);
        });
        EXPECT_TRUE(run_until([&] { return !answer.empty(); }));
    };
    ask("IconPixmap", picture);
    // The picture comes as 64 by 64 pixels, in bytes of alpha, red, green and blue. The half
    // transparent red keeps its full 0xff, so colours aren't multiplied by alpha.
    EXPECT_TRUE(picture.starts_with("(<[(64, 64, [byte 0x80, 0xff, 0x00, 0x00, 0x80,")) << picture.substr(0, 60);
    ask("ToolTip", tip);
    // Of the 200 characters 127 are left, here and in the title.
    EXPECT_EQ(std::count(tip.begin(), tip.end(), 'x'), 127);
    ask("Title", title);
    EXPECT_EQ(std::count(title.begin(), title.end(), 'x'), 127);
    panel->call(object, interface, "Activate", g_variant_new("(ii)", 30, 40));
    panel->call(object, interface, "ContextMenu", g_variant_new("(ii)", 31, 40));
    // The second call differs in its x of 31. Once that is heard, the first one must stand before
    // it.
    EXPECT_TRUE(run_until([&] { return l->heard.find("31") != l->heard.npos; }));
    EXPECT_TRUE(l->heard.starts_with("trayiconclick 1 at 30\n")) << l->heard;

    // The old service has to go first: a plain assignment would make the new one while the old
    // still holds the name.
    panel = nullptr;
    panel = std::make_unique<tests::fake_service>("org.kde.StatusNotifierWatcher", [&](const std::string&, GVariant*) {
        ++known;
        return g_variant_new("()");
    });
    // Nobody calls show again, so the icon itself must notice the new panel and register there.
    EXPECT_TRUE(run_until([&] { return known == 2; }));
    page->host().close(true);
}

}  // namespace
