// How pages follow what the user has chosen for the desktop.
#include "dom/document.h"
#include "platform/engine_options.h"
#include "platform/system_services.h"
#include "tests/platform/page_windows.h"
#include "tests/platform/services/fake_service.h"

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
