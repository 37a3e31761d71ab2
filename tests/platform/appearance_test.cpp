// How pages follow what the user has chosen for the desktop.
#include "dom/document.h"
#include "platform/engine_options.h"
#include "platform/file_icons.h"
#include "platform/system_services.h"
#include "tests/platform/page_windows.h"
#include "tests/platform/services/fake_service.h"

#include <filesystem>
#include <fstream>

namespace {

using tests::page_view;

class Appearance : public tests::page_windows {};

TEST_F(Appearance, FollowsTheSettingsOfTheDesktop) {
    const tests::private_bus bus;
    constexpr const char *object = "/org/freedesktop/portal/desktop", *interface = "org.freedesktop.portal.Settings";
    tests::fake_service portal("org.freedesktop.portal.Desktop", [](const std::string& method, GVariant*) {
        return method == "ReadAll"
                   ? g_variant_new_parsed(
                         "({'org.freedesktop.appearance': {'color-scheme': <uint32 0>, 'accent-color': <(1.0, 0.0, "
                         "0.0)>}},)")
                   : nullptr;
    });
    const tool::handle<page_view> page = open(
        "<style>html { background: window-accent-color } @media ui-ambience == \"dark\" { html { background: blue } "
        "}</style><body>");
    EXPECT_TRUE(run_until([&] { return color_at(200, 200) == 0xFF0000; })) << std::hex << color_at(200, 200);
    portal.emit(object, interface, "SettingChanged",
                g_variant_new("(ssv)", "org.freedesktop.appearance", "color-scheme", g_variant_new_uint32(1)));
    EXPECT_TRUE(run_until([&] { return color_at(200, 200) == 0x0000FF; })) << std::hex << color_at(200, 200);
    EXPECT_EQ(*page->media_vars().find(u"ui-ambience"), tool::value(u"dark"));
    page->host().close(true);
    platform::set_desktop_look({});
}

// As the portals of GNOME 43 tell it.
TEST_F(Appearance, SparesPeopleWhatTheyHaveTurnedOff) {
    const tests::private_bus bus;
    tests::fake_service portal("org.freedesktop.portal.Desktop", [](const std::string& method, GVariant*) {
        return method == "ReadAll" ? g_variant_new_parsed(
                                         "({'org.gnome.desktop.interface': {'enable-animations': <false>}, "
                                         "'org.gnome.desktop.a11y.interface': {'high-contrast': <true>}},)")
                                   : nullptr;
    });
    tests::fake_service status("org.a11y.Bus", [](const std::string& method, GVariant*) {
        return method == "GetAll" ? g_variant_new_parsed("({'ScreenReaderEnabled': <true>},)") : nullptr;
    });
    const tool::handle<page_view> page = open(
        "<style>@media (prefers-reduced-motion: reduce) and (prefers-contrast: more) and screen-reader { html { "
        "background: lime } }</style><body>");
    EXPECT_TRUE(run_until([&] { return color_at(200, 200) == 0x00FF00; })) << std::hex << color_at(200, 200);
    page->host().close(true);
    platform::set_desktop_look({});
}

TEST_F(Appearance, TakesIconsFromTheThemeOfTheDesktop) {
    const std::filesystem::path data = testing::TempDir() + "appearance_test";
    for (const char* color : {"lime", "blue"}) {
        const std::filesystem::path theme = data / "icons" / color;
        std::filesystem::create_directories(theme / "16");
        std::ofstream(theme / "index.theme") << "[Icon Theme]\n[16]\nSize=16\n";
        std::ofstream(theme / "16/inode-directory.svg")
            << "<svg xmlns='http://www.w3.org/2000/svg' width='16' height='16'><path d='M0 0h16v16H0z' fill='" << color
            << "'/></svg>";
    }
    setenv("XDG_DATA_HOME", data.c_str(), true);
    const tests::private_bus bus;
    tests::fake_service portal("org.freedesktop.portal.Desktop", [](const std::string& method, GVariant*) {
        return method == "ReadAll"
                   ? g_variant_new_parsed("({'org.gnome.desktop.interface': {'icon-theme': <'lime'>}},)")
                   : nullptr;
    });
    const tool::handle<page_view> page = open(
        "<body style='margin: 0'><p filename=/ style='margin: 0; height: 200px; behavior: file-icon; "
        "foreground-repeat: no-repeat'>");
    EXPECT_TRUE(run_until([&] { return color_at(104, 104) == 0x00FF00; })) << std::hex << color_at(104, 104);
    portal.emit("/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings", "SettingChanged",
                g_variant_new("(ssv)", "org.gnome.desktop.interface", "icon-theme", g_variant_new_string("blue")));
    EXPECT_TRUE(run_until([&] { return color_at(104, 104) == 0x0000FF; })) << std::hex << color_at(104, 104);
    page->host().close(true);
    unsetenv("XDG_DATA_HOME");
    platform::set_icon_theme("Adwaita");
    std::filesystem::remove_all(data);
}

TEST_F(Appearance, TellsPagesTheResolution) {
    const tool::handle<page_view> usual = open("<body>");
    EXPECT_EQ(*usual->media_vars().find(u"resolution-dpcm"), tool::value(37));
    usual->host().close(true);
    setenv("FENLOW_DPI", " +120x", 1);
    platform::read_environment();
    unsetenv("FENLOW_DPI");
    const tool::handle<page_view> finer = open("<body>");
    EXPECT_EQ(finer->pixels_per_inch(), gool::size(120, 120));
    EXPECT_EQ(*finer->media_vars().find(u"resolution"), tool::value(120));
    finer->host().close(true);
    platform::options().window_resolution = 0;
    platform::options().screen_resolution = 96;
}

}  // namespace
