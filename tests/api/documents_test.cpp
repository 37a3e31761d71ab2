// Hosts load pages, restyle them and hear what is wrong with them.
#include "platform/engine_options.h"
#include "tests/api/host_value.h"
#include "tests/api/host_view.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace {

using tests::host_value;
using tests::host_view;

constexpr uint32_t red = 0xFFFF0000, lime = 0xFF00FF00, white = 0xFFFFFFFF;

TEST(HostDocuments, ComeFromFilesAndMemory) {
    // The colon could be taken for the end of a scheme, and the space and the accent would be
    // escaped in an address, so the name tells paths from addresses.
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "a:b é";
    std::filesystem::create_directories(folder);
    // The temporary stream closes at the end of the statement, so the file is complete when it
    // gets loaded.
    std::ofstream(folder / "page.htm") << "<html style='background:red'>";
    host_view view;
    EXPECT_TRUE(FenlowLoadFileImp(view, (folder / "page.htm").u16string().c_str())) << "a path, though it has a colon";
    EXPECT_EQ(view.pixel(0, 0), red);
    const std::filesystem::path before = std::filesystem::current_path();
    // From here on the names are relative to the directory of the process.
    std::filesystem::current_path(folder);
    // The plain page comes first to remove the red one; otherwise the red seen below could be left
    // over from the first load.
    EXPECT_TRUE(view.load("<html>") && FenlowLoadFileImp(view, u"page.htm"));
    EXPECT_TRUE(FenlowLoadFileImp(view, u"./page.htm") && FenlowLoadFileImp(view, u"../a:b é/page.htm"));
    EXPECT_FALSE(FenlowLoadFileImp(view, u"./missing.htm"));
    // Restored before the folder is removed, and for the tests that follow.
    std::filesystem::current_path(before);
    EXPECT_EQ(view.pixel(0, 0), red) << "what can't be loaded leaves the page";

    std::ofstream(folder / "page.css") << "html { background: lime }";
    // The slash at the end makes the folder the base, so page.css is looked up inside it.
    EXPECT_TRUE(FenlowSetHomeURLImp(view, (u"file://" + folder.u16string() + u"/").c_str()));
    // The markup is given an empty address, which leaves the home as the base of its link.
    EXPECT_TRUE(view.load("<link rel=stylesheet href=page.css>", u""));
    EXPECT_EQ(view.pixel(0, 0), lime) << "relative addresses count from the window's home";

    std::filesystem::remove_all(folder);
}

TEST(HostDocuments, TakeStylesAndMedia) {
    host_view view;
    view.load(
        "<style>@media dark { html { background: red } } p { margin: 0; width: 70px; height: 30px }</style><body><p>");
    EXPECT_EQ(view.pixel(0, 0), white);
    EXPECT_TRUE(FenlowSetMediaTypeImp(view, u"print, dark"));
    EXPECT_EQ(view.pixel(0, 0), red);
    // The variables are a map from names to numbers. A 0 for dark switches it off although the
    // media type just named it.
    host_value variables, name(u"dark"), off(0);
    ValueSetValueToKeyImp(&variables, &name, &off);
    EXPECT_TRUE(FenlowSetMediaVarsImp(view, &variables));
    EXPECT_EQ(view.pixel(0, 0), white);

    // The same value is used again with a 1, and the map is given to the process instead of the
    // view. The view that exists already stays white.
    ValueIntDataSetImp(&off, 1, FENLOW_TYPE_INT, 0);
    ValueSetValueToKeyImp(&variables, &name, &off);
    EXPECT_TRUE(FenlowSetMediaVarsImp(nullptr, &variables));
    const std::string dark = "<style>@media dark { html { background: red } }</style>";
    host_view another;
    EXPECT_TRUE(another.load(dark));
    EXPECT_EQ(another.pixel(0, 0), red) << "new windows begin with those of the process";
    EXPECT_EQ(view.pixel(0, 0), white);
    // Back to 0, or the windows of later tests would begin dark.
    ValueIntDataSetImp(&off, 0, FENLOW_TYPE_INT, 0);
    ValueSetValueToKeyImp(&variables, &name, &off);
    FenlowSetMediaVarsImp(nullptr, &variables);

    const std::string boxes = "body { margin: 5px } p { margin: 0; width: 100px; height: 40px }";
    // The paragraph is 100 wide and 40 high with 5 of margin on both sides, which makes 110 by 50.
    // The height is asked for a width of 150, which is enough for it.
    FenlowSetCSSImp(view, boxes.data(), uint32_t(boxes.size()), nullptr, nullptr);
    EXPECT_EQ(FenlowGetMinWidthImp(view), 110u);
    EXPECT_EQ(FenlowGetMinHeightImp(view, 150), 50u);
    FenlowSetCSSImp(view, "html { background: lime }", 25, nullptr, nullptr);
    // The far corner of the window is checked, because a page left at the measured size might not
    // reach it.
    EXPECT_EQ(view.pixel(host_view::width - 1, host_view::height - 1), lime) << "measuring has changed nothing";
    EXPECT_FALSE(FenlowSetCSSImp(view, "", 0, nullptr, nullptr));
}

TEST(HostDocuments, ScaleByTheResolutionUnlessTheHostForbidsIt) {
    host_view view;
    // 192 dots per inch are twice the usual 96, so the box of 10px covers 20 pixels and the point
    // 15, 15 is inside. With scaling off it covers 10 and the point is outside, without loading
    // the page again.
    view.send(fenlow_view_resolution{FENLOW_VIEW_RESOLUTION, 192});
    view.load("<style>body { margin: 0 } p { margin: 0; width: 10px; height: 10px; background: red }</style><body><p>");
    EXPECT_EQ(view.pixel(15, 15), red);
    EXPECT_TRUE(FenlowSetOptionImp(view, FENLOW_SCALES_SIZES, 0));
    EXPECT_EQ(view.pixel(15, 15), white);
}

TEST(HostDocuments, TellWhatIsWrong) {
    using texts = std::vector<std::u16string>;
    // Has no captures, so it can be a C callback; the list to fill comes through the first
    // argument.
    auto receive = [](void* seen, uint32_t, uint32_t, const char16_t* text, uint32_t length) {
        static_cast<texts*>(seen)->emplace_back(text, length);
    };
    texts of_process, of_view;
    host_view view;
    FenlowSetupDebugOutputImp(nullptr, &of_process, receive);
    view.load("<script>console.log('told')</script>");
    // A view with a receiver of its own tells that one instead of the process. Of the three loads,
    // the first and third reach the process and the second the view, which gives 2 and 1.
    FenlowSetupDebugOutputImp(view, &of_view, receive);
    EXPECT_EQ(of_process.size(), 1u);
    EXPECT_EQ(of_view.size(), 0u) << "no earlier ones";
    view.load("<script>console.log('told')</script>");
    FenlowSetupDebugOutputImp(view, nullptr, nullptr);
    view.load("<script>console.log('told')</script>");
    // The receivers point to locals of this test, so the process has to forget them.
    FenlowSetupDebugOutputImp(nullptr, nullptr, nullptr);
    EXPECT_EQ(of_process.size(), 2u);
    ASSERT_EQ(of_view.size(), 1u);
    EXPECT_NE(of_view[0].find(u"told"), std::u16string::npos);
}

TEST(HostOptions, AreOfTheProcessOrOfAWindow) {
    host_view view;
    // Only its address is used, as a handle that belongs to no window.
    int nobody;
    EXPECT_TRUE(FenlowSetOptionImp(view, FENLOW_DEBUG_MODE, 1));
    EXPECT_FALSE(FenlowSetOptionImp(&nobody, FENLOW_DEBUG_MODE, 1));
    // The option was set for one view, so that of the process stays off.
    EXPECT_FALSE(platform::options().debug_mode);
    EXPECT_TRUE(FenlowSetOptionImp(nullptr, FENLOW_SCRIPT_FEATURES, 9));
    // Reads the option and puts it back to 0 in one step, so later tests don't inherit the 9.
    EXPECT_EQ(std::exchange(platform::options().script_features, 0u), 9u);
    EXPECT_FALSE(FenlowSetOptionImp(nullptr, 999, 1));
}

}  // namespace
