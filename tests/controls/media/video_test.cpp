#include "foundation/shared_libraries.h"
#include "graphics/bitmap.h"
#include "tests/script/script_page.h"
#include "view/events/behavior.h"

#include <unistd.h>
#include <cstdio>
#include <cstdlib>
#include <fstream>

namespace {

constexpr char core[] = "libgstreamer-1.0.so.0";

// Half a second each: red, green, blue.
std::string make_film() {
    static constinit tool::func_proxy<int(void*, void*, void*)> init(core, "gst_init_check");
    static constinit tool::func_proxy<void*(const char*, void*)> parse(core, "gst_parse_launch");
    static constinit tool::func_proxy<int(void*, int)> set_state(core, "gst_element_set_state");
    static constinit tool::func_proxy<void*(void*)> get_bus(core, "gst_element_get_bus");
    static constinit tool::func_proxy<void*(void*, uint64_t, int)> wait(core, "gst_bus_timed_pop_filtered");
    const std::string file = testing::TempDir() + "film" + std::to_string(::getpid()) + ".webm";
    std::string text = "concat name=all ! vp8enc deadline=1 cpu-used=8 ! webmmux ! filesink location=" + file;
    for (const char* color : {"red", "green", "blue"})
        text += std::string(" videotestsrc num-buffers=15 pattern=") + color +
                " ! video/x-raw,width=160,height=120,framerate=30/1 ! all.";
    init.get()(nullptr, nullptr, nullptr);
    void* const graph = parse.get()(text.c_str(), nullptr);
    constexpr int playing = 4, nothing = 1, end_or_error = 3;
    set_state.get()(graph, playing);
    wait.get()(get_bus.get()(graph), 60'000'000'000, end_or_error);
    set_state.get()(graph, nothing);
    return file;
}

// As on a machine that has its libraries, but nothing that plays.
void hide_gstreamer() {
    static constinit tool::func_proxy<void*()> registry(core, "gst_registry_get");
    static constinit tool::func_proxy<void*(void*, const char*)> find(core, "gst_registry_lookup_feature");
    static constinit tool::func_proxy<void(void*, void*)> remove(core, "gst_registry_remove_feature");
    if (void* const playbin = find.get()(registry.get()(), "playbin")) remove.get()(registry.get()(), playbin);
}

struct Video : testing::Test {
    static inline std::string file;
    static void SetUpTestSuite() { file = make_film(); }
    static void TearDownTestSuite() { std::remove(file.c_str()); }

    static std::string markup() {
        return "<body><video id=a style='width:80px; height:60px' src='file://" + file +
               "'></video><script>a = document.$('#a'); said = []; for (const n of ['videostart', 'videostop', "
               "'paused', "
               "'ended', 'failed']) a.on(n, () => { said.push(n) })</script>";
    }

    static void wait_for(tests::script_page& page, const char* text, int milliseconds = 8000) {
        const int64_t deadline = tool::async::clock_ms() + milliseconds;
        while (page.eval(text) != "true" && tool::async::clock_ms() < deadline) {
            page.view->dispatch().wait(10);
            page.settle(1);
        }
        EXPECT_EQ(page.eval(text), "true") << text;
    }
    // 'r', 'g' or 'b'
    static char color_of(tests::script_page& page) {
        html::element* film = page.view->root()->select_first(u"#a");
        const tool::handle<gool::image> shown = film->behaviors()->get_image(*page.view, *film);
        if (!shown) return '-';
        const gool::color c = shown->get_bitmap(nullptr, {})->get_pixel(80, 60);
        return c.red() > 150 ? 'r' : c.green() > 90 ? 'g' : c.blue() > 150 ? 'b' : '?';
    }
    // Stops it in the middle, and goes on to the end.
    static void expect_film(const char* last_events) {
        tests::script_page page(markup());
        std::string colors;
        const auto watch = [&](const char* until) {
            const int64_t deadline = tool::async::clock_ms() + 10'000;
            while (page.eval(until) != "true" && tool::async::clock_ms() < deadline) {
                page.view->dispatch().wait(5);
                page.settle(1);
                if (const char now = color_of(page); now != '-' && !colors.ends_with(now)) colors += now;
            }
            EXPECT_EQ(page.eval(until), "true") << until;
        };
        watch("a.video.position > 0.6");
        page.expect({{"[a.video.width, a.video.height, a.video.duration.toFixed(1)].join()", "160,120,1.5"},
                     {"a.video.stop(); a.video.isPlaying", "false"}});
        watch("said.join() == 'videostart,videostop,paused'");
        page.eval("said = []; a.video.play(); 1");
        watch("a.video.isEnded && said.includes('ended')");
        EXPECT_EQ(colors, "rgb");
        EXPECT_EQ(page.eval("said.join()"), last_events);
    }
};

TEST_F(Video, PlaysByGStreamer) { expect_film("videostart,videostop,ended"); }

TEST_F(Video, PlaysTogetherWithOthers) {
    tests::script_page page(
        "<body><div id=all style='behavior:video-coordinator' video-fps=25><video id=a src='file://" + file +
        "'></video><video id=b src='file://" + file + "'></video></div>");
    page.expect({{"all = document.$('#all'); all.videoCoordinator.FPS", "25"}});
    wait_for(page, "document.$('#b').video.position > 0.2");
    EXPECT_NE(std::string("rgb").find(color_of(page)), std::string::npos) << "the other one, too";
}

TEST_F(Video, TakesTheFirstSourceThatPlays) {
    tests::script_page page(
        "<body><script>said = []; document.on('error', () => { said.push('error') })</script>"
        "<video id=a><source src='missing.webm'><source src='file://" +
        file +
        "'></video>"
        "<video src='missing.webm'></video>");
    wait_for(page, "document.$('#a').video.width == 160 && said.join() == 'error'");
}

TEST_F(Video, EndsWithItsPage) {
    for (int i = 0; i < 5; ++i) {
        tests::script_page page(markup());
        wait_for(page, "a.video.position > 0");
    }
}

// Nor a letter to a file, a device or a server that it couldn't name itself.
TEST_F(Video, LeadsToNoOtherFile) {
    const auto box = [](const std::string& name, const std::string& content) {
        const size_t size = content.size() + 8;
        return std::string("\0\0", 2) + char(size >> 8) + char(size) + name + content;
    };
    const std::string target = "file://" + file + '\0', zeros(3, '\0');
    const std::string link = std::string(4, '\0') + "url " + zeros + char(target.size()) + target;
    const std::string way = file + ".mov";
    const std::string film =
        box("ftyp", "qt  " + std::string(4, '\0') + "qt  ") + box("moov", box("rmra", box("rmda", box("rdrf", link))));
    for (const std::string& leading : {film, "#EXTM3U\n#EXTINF:1\nfile://" + file + "\n"}) {
        std::ofstream(way, std::ios::binary) << leading;
        tests::script_page page("<body><video id=a src='file://" + way +
                                "'></video><script>a = document.$('#a'); said = [];"
                                "for (const n of ['failed', 'error']) a.on(n, () => { said.push(n) })</script>");
        wait_for(page, "said.length > 0");
        EXPECT_EQ(color_of(page), '-');
    }
    std::remove(way.c_str());
}

// Last, since GStreamer stays away.
TEST_F(Video, PlaysByVlc) {
    hide_gstreamer();
    expect_film("videostart,ended");
}

}  // namespace
