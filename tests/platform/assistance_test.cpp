// A page in a window, as a program for blind people finds it on the accessibility bus.
#include "foundation/dispatch.h"
#include "tests/platform/services/fake_service.h"
#include "tests/platform/x11_desktop.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

namespace {

// An object of a program there.
struct place {
    std::string program, path;
};

class assistant {
public:
    assistant() {
        GDBusConnection* session = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
        GVariant* address = nullptr;
        wait_for([&] {
            return bool(address = g_dbus_connection_call_sync(session, "org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus",
                                                              "GetAddress", nullptr, nullptr, G_DBUS_CALL_FLAGS_NONE,
                                                              1000, nullptr, nullptr));
        });
        g_object_unref(session);
        if (!address) return;
        const char* text = nullptr;
        g_variant_get(address, "(&s)", &text);
        const auto flags = GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
        bus_ = g_dbus_connection_new_for_address_sync(text, flags, nullptr, nullptr, nullptr);
        g_variant_unref(address);
    }
    ~assistant() {
        if (bus_) g_object_unref(bus_);
    }

    static bool wait_for(const std::function<bool()>& done) {
        for (const int64_t end = tool::async::clock_ms() + 20'000; tool::async::clock_ms() < end;) {
            if (done()) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        }
        return false;
    }

    // What it answers, written as text; empty for an error.
    std::string ask(const place& o, const char* interface, const char* method, const char* arguments = "()") const {
        const std::string whole = std::string("org.a11y.atspi.") + interface;
        return call(o, whole.c_str(), method, arguments);
    }
    std::string property(const place& o, const char* interface, const char* name) const {
        const std::string arguments = std::string("('org.a11y.atspi.") + interface + "', '" + name + "')";
        return call(o, "org.freedesktop.DBus.Properties", "Get", arguments.c_str());
    }
    std::vector<place> children(const place& o) const {
        std::vector<place> all;
        GVariant* answer = send(o, "org.a11y.atspi.Accessible", "GetChildren", "()");
        if (!answer) return all;
        GVariantIter* items = nullptr;
        const char *program, *path;
        g_variant_get(answer, "(a(so))", &items);
        while (g_variant_iter_next(items, "(&s&o)", &program, &path)) all.push_back({program, path});
        g_variant_iter_free(items);
        g_variant_unref(answer);
        return all;
    }
    // What is told from now on, until somebody takes it: "focused Save, accessible-value Fee". Comes with the main
    // loop.
    void listen() {
        for (const char* kind : {"('window:',)", "('object:',)"})
            call({"org.a11y.atspi.Registry", "/org/a11y/atspi/registry"}, "org.a11y.atspi.Registry", "RegisterEvent",
                 kind);
        const auto note = [](GDBusConnection*, const char* program, const char* path, const char* kind,
                             const char* signal, GVariant* arguments, void* self) {
            const char* what = "";
            int is_on = 0;
            if (!std::string_view(kind).starts_with("org.a11y.atspi.Event.")) return;
            g_variant_get_child(arguments, 0, "&s", &what);
            g_variant_get_child(arguments, 1, "i", &is_on);
            const std::string of = signal;
            if (of == "StateChanged" && !is_on && std::string("expanded") == what)
                what = "collapsed";
            else if (of == "StateChanged" ? !is_on || std::string("defunct") == what : of != "PropertyChange")
                what = "";
            const bool is_window = of == "Activate";
            if (*what || is_window || of == "ActiveDescendantChanged" || of == "SelectionChanged")
                static_cast<assistant*>(self)->told_.push_back({*what ? what : signal, {program, path}});
        };
        g_dbus_connection_signal_subscribe(bus_, nullptr, nullptr, nullptr, nullptr, nullptr, G_DBUS_SIGNAL_FLAGS_NONE,
                                           note, this, nullptr);
    }
    std::string told() {
        for (const int64_t end = tool::async::clock_ms() + 700; tool::async::clock_ms() < end;)
            g_main_context_iteration(nullptr, false);
        std::string all;
        for (const auto& [what, source] : std::exchange(told_, {})) {
            std::string name = property(source, "Accessible", "Name");
            std::erase_if(name, [](char c) { return strchr("(<'>,)", c); });
            all += (all.empty() ? "" : ", ") + what + " " + name;
        }
        return all;
    }
    // The role and the name of everything below, each level in brackets.
    std::string tree(const place& o) const {
        std::string all = ask(o, "Accessible", "GetRoleName") + " " + property(o, "Accessible", "Name");
        for (const char* sign : {"(", ")", "<", ">", ",", "'"}) {
            for (size_t at; (at = all.find(sign)) != all.npos;) all.erase(at, 1);
        }
        if (all.ends_with(' ')) all.pop_back();
        std::string inside;
        for (const place& child : children(o)) inside += (inside.empty() ? "" : ", ") + tree(child);
        return inside.empty() ? all : all + " [" + inside + "]";
    }
    std::optional<place> find(const place& o, const std::string& name) const {
        if (property(o, "Accessible", "Name") == "(<'" + name + "'>,)") return o;
        for (const place& child : children(o)) {
            if (const auto found = find(child, name)) return found;
        }
        return {};
    }

private:
    GVariant* send(const place& o, const char* interface, const char* method, const char* arguments) const {
        return g_dbus_connection_call_sync(bus_, o.program.c_str(), o.path.c_str(), interface, method,
                                           g_variant_new_parsed(arguments), nullptr, G_DBUS_CALL_FLAGS_NONE, 5000,
                                           nullptr, nullptr);
    }
    std::string call(const place& o, const char* interface, const char* method, const char* arguments) const {
        GVariant* answer = send(o, interface, method, arguments);
        if (!answer) return {};
        char* text = g_variant_print(answer, false);
        const std::string copy = text;
        g_free(text);
        g_variant_unref(answer);
        return copy;
    }

    GDBusConnection* bus_ = nullptr;
    std::vector<std::pair<std::string, place>> told_;
};

TEST(Assistance, ReadsAndUsesPagesInWindows) {
    const tests::private_bus bus;
    const tests::x11_desktop desktop;  // first: the accessibility bus takes its number
    const tests::child_process accessibility({"/usr/libexec/at-spi-bus-launcher", "--launch-immediately", "--a11y=1"});
    const std::string folder = std::filesystem::read_symlink("/proc/self/exe").parent_path(),
                      page = testing::TempDir() + "assistance.html";
    std::ofstream(page) << "<html><title>Letter</title><body><button>Save</button>"
                           "<p><label for=n>Your name</label> <input id=n value=Ann></p>"
                           "<p><label><input type=checkbox checked> Agree</label></p><p id=news>nothing</p>"
                           "<input type=password value=abc aria-label='Secret'>"
                           "<script>document.$('#n').on('input', e => { document.$('#news').value = e.target.value });"
                           "document.$('button').on('click', () => { document.$('#news').remove() })</script>";
    const assistant reader;
    const tests::child_process shown({folder + "/render_page", page, "--window"});

    const place desktop_root{"org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root"};
    std::optional<place> window;
    ASSERT_TRUE(assistant::wait_for([&] { return bool(window = reader.find(desktop_root, "Letter")); }));
    EXPECT_EQ(reader.tree(*window),
              "frame Letter [document web [push button Save, grouping [static Your name, entry Your name], "
              "grouping [check box Agree, static Agree], static nothing, password text Secret]]");

    const place button = *reader.find(*window, "Save"),
                field = reader.children(reader.children(reader.children(*window)[0])[1])[1],
                secret = *reader.find(*window, "Secret"), news = *reader.find(*window, "nothing");
    const place agree = reader.children(reader.children(reader.children(*window)[0])[2])[1];
    EXPECT_NE(reader.ask(agree, "Component", "GetExtents", "(@u 0,)"), "") << "texts have places, too";
    EXPECT_EQ(reader.ask(field, "Text", "GetText", "(0, -1)"), "('Ann',)");
    reader.ask(field, "EditableText", "SetTextContents", "('Zoë',)");
    reader.ask(secret, "EditableText", "SetTextContents", "('stolen',)");
    EXPECT_EQ(reader.ask(field, "Text", "GetText", "(0, -1)"), "('Zoë',)");
    EXPECT_EQ(reader.ask(secret, "Text", "GetText", "(0, -1)"), "('•••',)");
    auto shows = [&](const char* text) { return reader.tree(*window).find(text) != std::string::npos; };
    EXPECT_TRUE(assistant::wait_for([&] { return shows("static Zoë"); })) << "the page hears what is written";

    // A click reaches the page's handler; who holds what that removes, learns that it is gone.
    EXPECT_EQ(reader.ask(button, "Action", "DoAction", "(0,)"), "(true,)");
    EXPECT_TRUE(assistant::wait_for([&] { return !shows("static Zoë"); }));
    constexpr const char* defunct = "([64, 0],)";
    const std::string state = reader.ask(news, "Accessible", "GetState");
    EXPECT_TRUE(state.empty() || state == defunct) << state;
    std::filesystem::remove(page);
}

// Readers say what people come to and what they leave by these roles, and count what they find in them.
TEST(Assistance, SaysWhereThingsLie) {
    const tests::private_bus bus;
    const tests::x11_desktop desktop;
    const tests::child_process accessibility({"/usr/libexec/at-spi-bus-launcher", "--launch-immediately", "--a11y=1"});
    const std::string folder = std::filesystem::read_symlink("/proc/self/exe").parent_path(),
                      page = testing::TempDir() + "places.html";
    std::ofstream(page)
        << "<html><title>Case</title><body><form aria-label=New>"
           "<select size=3 aria-label=Rows><table><thead><tr><th>No<th>Name<tbody>"
           "<tr role=option><td>1<td>Ann<tr role=option><td>2<td>Bob</table></select>"
           "<select aria-label=Town><caption style='behavior:edit'></caption><option>Rome</select></form>"
           "<htmlarea aria-label=Letter><ul><li>a <a href=x>photo</a></ul></htmlarea>";
    const assistant reader;
    const tests::child_process shown({folder + "/render_page", page, "--window"});
    const place desktop_root{"org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root"};
    std::optional<place> window;
    ASSERT_TRUE(assistant::wait_for([&] { return bool(window = reader.find(desktop_root, "Case")); }));
    EXPECT_EQ(reader.tree(*window),
              "frame Case [document web [form New [list box Rows [table [table row [table cell No, table cell "
              "Name], list item 1 Ann, list item 2 Bob]], combo box Town [entry, menu Town [menu item "
              "Rome]]], entry Letter [list [list item [paragraph \u2022], link photo]]]]");
    const place form = reader.children(reader.children(*window)[0])[0],
                rows = reader.children(reader.children(form)[0])[0];
    EXPECT_EQ(reader.property(rows, "Table", "NRows"), "(<2>,)") << "without the names of the columns";
    std::filesystem::remove(page);
}

// Pages take away what a reader comes to, or what it asks about.
TEST(Assistance, GoesOnWithWhatIsStillThere) {
    const tests::private_bus bus;
    const tests::x11_desktop desktop;
    const tests::child_process accessibility({"/usr/libexec/at-spi-bus-launcher", "--launch-immediately", "--a11y=1"});
    const std::string folder = std::filesystem::read_symlink("/proc/self/exe").parent_path(),
                      page = testing::TempDir() + "going.html";
    const std::string text = "'Tea, bread, butter, milk, honey, apples, pears, plums, cherries'";
    std::ofstream(page) << "<html><title>Case</title><style>input { width: 60px }</style><body><input value=" << text
                        << "><input value=" << text
                        << "><script>document.on('~scroll', () => { document.$('input').remove() })</script>";
    const assistant reader;
    const tests::child_process shown({folder + "/render_page", page, "--window"});
    const place desktop_root{"org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root"};
    std::optional<place> window;
    ASSERT_TRUE(assistant::wait_for([&] { return bool(window = reader.find(desktop_root, "Case")); }));
    const place body = reader.children(*window)[0];
    const std::vector<place> fields = reader.children(body);
    ASSERT_EQ(fields.size(), 2u);
    reader.ask(fields[0], "Text", "SetCaretOffset", "(60,)");
    EXPECT_EQ(reader.children(body).size(), 1u);
    reader.ask(fields[1], "EditableText", "InsertText", "(60, 'x', 2000000000)");
    EXPECT_EQ(reader.tree(*window), "frame Case [document web]");
    std::filesystem::remove(page);
}

TEST(Assistance, TellsEachThingOnceAndInOrder) {
    const tests::private_bus bus;
    tests::x11_desktop desktop;
    const tests::child_process accessibility({"/usr/libexec/at-spi-bus-launcher", "--launch-immediately", "--a11y=1"});
    const std::string folder = std::filesystem::read_symlink("/proc/self/exe").parent_path(),
                      page = testing::TempDir() + "told.html";
    std::ofstream(page)
        << "<html lang=en><title>Case</title><body><button>Open</button> <div id=part hidden>"
           "<button>Close</button></div> <select aria-label=Town><option>Rome<option>Oslo</select> "
           "<input type=number value=5 aria-label=Fee> <input type=date value=2026-03-05 aria-label=Day>"
           "<select size=2 aria-label=Rows><option>One<option>Two</select>"
           "<select aria-label=Street><caption style='behavior:edit'></caption><option>Mill<option>Main</select>"
           "<input id=name aria-label=Name aria-describedby=why><small id=why role=alert></small>"
           "<progress aria-label=Work max=9></progress> <p role=status id=news></p><input type=time value=13:01 "
           "aria-label=At>"
           "<script>document.$('button').on('click', () => { document.$('#part').hidden = false;"
           "document.$('progress').value = 4; document.$('#news').textContent = 'Wait';"
           "setTimeout(() => document.$('#news').textContent = 'Ready', 50);"
           "document.$('select').focus() });"
           "document.$('#name').on('input', () => { document.$('#why').textContent = 'Too short' })</script>";
    assistant reader;
    reader.listen();
    const tests::child_process shown({folder + "/render_page", page, "--window"});
    const place root{"org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root"};
    ASSERT_TRUE(assistant::wait_for([&] { return bool(reader.find(root, "Work")); }));
    EXPECT_EQ(reader.told(), "Activate Case, active Case, focused Open");
    const struct {
        const char *key, *told;
    } rows[] = {{"space", "focused Town, accessible-value Work, showing Ready"},
                {"Down", "SelectionChanged Town, ActiveDescendantChanged Town, accessible-value Town"},
                {"space", "expanded Town, visible Town, showing Town, focusable Town, focused Oslo"},
                {"Return", "collapsed Town, ActiveDescendantChanged Town"},
                {"Tab", "focused Fee"},
                {"Up", "accessible-value Fee"},
                {"Tab", "focused month Day"},
                {"Right", "focused day Day"},
                {"Tab", "focused Rows"},
                {"Down", "SelectionChanged Rows, selected One, focused One"},
                {"Tab", "focused Street"},
                {"alt+Down", "expanded Street, visible Street, showing Street, focusable Street"},
                {"Down", "selected Mill, SelectionChanged Street, focused Mill"},
                {"Return", "focused Street, collapsed Street"},
                {"Tab", "focused Name"}};
    for (const auto& row : rows) {
        const bool has_alt = std::string_view(row.key).starts_with("alt+");
        if (has_alt) desktop.key("Alt_L", true);
        desktop.type(has_alt ? row.key + 4 : row.key);
        if (has_alt) desktop.key("Alt_L", false);
        EXPECT_EQ(reader.told(), row.told) << row.key;
    }
    ASSERT_TRUE(reader.find(root, "Close")) << "it has come into sight";
    reader.property(*reader.find(root, "Name"), "Accessible", "Description");
    desktop.type("x");
    EXPECT_EQ(reader.told(), "accessible-description Name") << "what describes a field isn't read out besides";
    auto number_of = [&](const char* name) {
        return reader.property(*reader.find(root, name), "Value", "CurrentValue");
    };
    EXPECT_NE(number_of("hour At"), number_of("minute At")) << "readers leave out what they have just said";
    std::filesystem::remove(page);
}

}  // namespace
