/*
 * Plays a small animation in a page and reads others straight from memory. For the page the text
 * is written to a temporary file, which an element with the lottie behavior loads; scripts then
 * steer it and note the events they hear. The other tests hand the JSON to the reader itself, to
 * look at the pixels it draws or to see whether it refuses the film. Those that ask for too much
 * work are put together from small pieces that refer to or contain each other.
 */
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "graphics/vector_animation.h"
#include "platform/application.h"
#include "tests/script/script_page.h"

#include <unistd.h>
#include <cstdio>
#include <fstream>

namespace {

// A red square of 100 × 100 that is there in the second half: 60 frames, 30 a second.
constexpr char animation[] =
    R"({"v":"5.5.0","fr":30,"ip":0,"op":60,"w":100,"h":100,"ddd":0,"assets":[],"markers":[{"tm":30,"cm":"red","dr":15}],)"
    R"("layers":[{"ty":1,"ind":1,"sc":"#ff0000","sw":100,"sh":100,"ip":30,"op":60,"st":0,"ks":{}}]})";

// The order of the members counts: the file has to be written before the page is made, as its
// markup names it.
struct Lottie : testing::Test {
    // The number of the process keeps tests that run side by side from sharing a file. The stream
    // is a temporary and closes at the end of its statement, so the text is complete when the page
    // reads it.
    const std::string file = [] {
        const std::string name = testing::TempDir() + "lottie" + std::to_string(::getpid()) + ".json";
        std::ofstream(name) << animation;
        return name;
    }();
    ~Lottie() override { std::remove(file.c_str()); }
    tests::script_page page{
        "<body style='margin:0'><div id=a style='behavior:lottie; width:100px; height:100px' src='file://" + file +
        "'></div><script>a = document.$('#a'); said = []; "
        "for (const n of ['start', 'loop', 'end']) document.on('animation' + n, () => { said.push(n) })"
        "</script>"};
};

TEST_F(Lottie, PlaysWhatScriptsWant) {
    page.settle(100);
    // 60 frames at 30 a second last 2000 ms. The marker begins at frame 30 and lasts 15, so it
    // spans 30/60 = 0.5 to 45/60 = 0.75; rounding to two digits keeps small errors of calculation
    // out of the comparison.
    page.expect({
        {"[a.lottie.frames, a.lottie.duration, a.lottie.playing, a.lottie.position].join()", "60,2000,false,0"},
        {"JSON.stringify(a.lottie.markers, (k, v) => typeof v == 'number' ? v.toFixed(2) * 1 : v)",
         R"([["red",0.5,0.75]])"},
        {"a.lottie.frame = 45; [a.lottie.frame, a.lottie.position].join()", "45,0.75"},
        {"a.lottie.speed = 100; [a.lottie.play(10, 20), a.lottie.playing].join()", "true,true"},
    });
    page.settle(3000);
    // It has stopped at the end of the part it was given, frame 20, and not at that of the film.
    // In the next call 0.5 is a share of the film, frame 30, while 32 is a frame: a loop so short
    // comes round well within the wait.
    page.expect({{"[a.lottie.playing, a.lottie.frame, said].join()", "false,20,start,end"},
                 {"said = []; a.lottie.loop = true; a.lottie.play(0.5, 32)", "true"}});
    page.settle(200);
    // The first stop() ends the playing and says so, the second finds nothing to stop.
    page.expect({{"a.lottie.playing && said.includes('loop') && a.lottie.frame >= 30 && a.lottie.frame <= 32", "true"},
                 {"[a.lottie.stop(), a.lottie.stop(), a.lottie.playing].join()", "true,false,false"}});
    EXPECT_EQ(page.take_messages(), "");
}

TEST_F(Lottie, IsDrawnSharplyAtAnySize) {
    // The array ends with a zero that is not part of the JSON, hence one byte less.
    const auto found =
        gool::vector_animation::read({reinterpret_cast<const tool::byte*>(animation), std::size(animation) - 1}, {});
    ASSERT_TRUE(found);
    const tool::handle<gool::bitmap> picture = new gool::bitmap({300, 300}, true);
    // The square of 100 × 100 is fitted into 200 × 300, so it becomes 200 × 200 and lies at y from
    // 50 to 250. Of the two pixels the one at y = 60 is inside and the one at y = 40 above it.
    const auto color_at = [&](double frame) {
        found->show_frame(frame);
        const auto g = html::application::instance().create_graphics_for_image(*picture, gool::color(255, 255, 255));
        found->draw(*g, {50, 0, 250, 300});
        g->flush();
        return std::pair(picture->get_pixel(60, 60).to_argb(),
                         picture->get_pixel(60, 40).to_argb());  // 200 × 200, in the middle
    };
    EXPECT_NE(color_at(31).first, color_at(31).second);
    // Frame 29 comes before the square appears. It is drawn on the same picture after frame 31, so
    // it also shows that no red is left over.
    EXPECT_EQ(color_at(29).first, color_at(29).second);
}

// The reader of gradients would never come to an end.
TEST_F(Lottie, RefusesNumbersThatNobodyDraws) {
    for (const char* number : {"NaN", "-nan", "Infinity", "1e999", "-1e20"}) {
        std::string text = animation;
        // The first "60" is the end of the film, "op". 1e999 is too large for a double, while
        // -1e20 is a proper number that is merely absurd.
        text.replace(text.find("60"), 2, number);
        EXPECT_FALSE(gool::vector_animation::read({reinterpret_cast<const tool::byte*>(text.data()), text.size()}, {}))
            << number;
    }
}

// A kilobyte could ask for more shapes than anybody waits for.
TEST(LottieWork, RefusesWhatNobodyWaitsFor) {
    const auto film = [](const std::string& layers, const std::string& assets = "", const std::string& chars = "") {
        return R"({"v":"5.5.0","fr":30,"ip":0,"op":60,"w":100,"h":100,"assets":[)" + assets + R"(],"chars":[)" + chars +
               R"(],"layers":[)" + layers + "]}";
    };
    const auto composition = [](const std::string& id, const std::string& layers) {
        return R"({"id":")" + id + R"(","layers":[)" + layers + "]}";
    };
    const auto shows = [](const std::string& id) { return R"({"ty":0,"w":9,"h":9,"op":60,"refId":")" + id + "\"}"; };
    const auto shapes = [](const std::string& all) { return R"({"ty":4,"op":60,"shapes":[)" + all + "]}"; };
    // Each repeater copies all that stands before it, so the copies multiply: two levels of 30
    // make 900, six make 729 million.
    const auto repeated = [](int levels, const std::string& count) {
        std::string all = R"({"ty":"el","s":{"k":[9,9]}},{"ty":"fl","c":{"k":[1,0,0]}})";
        for (int i = 0; i < levels; ++i) all += R"(,{"ty":"rp","tr":{},"c":{"k":)" + count + "}}";
        return all;
    };
    // Each composition shows the one before it twice, down to an empty one. Eight levels come to
    // 256, thirty to more than a thousand million, from a text that grows by just one line a
    // level.
    const auto doubled = [&](int levels) {
        std::string all = composition("0", "");
        for (int i = 1; i <= levels; ++i)
            all +=
                "," + composition(std::to_string(i), shows(std::to_string(i - 1)) + "," + shows(std::to_string(i - 1)));
        return all;
    };
    const auto nested = [](int levels) {
        std::string all;
        for (int i = 0; i < levels; ++i) all += R"({"ty":"gr","it":[)";
        for (int i = 0; i < levels; ++i) all += "]}";
        return all;
    };
    // The count has to be at least 1, as the first effect is there before the loop counts down.
    const auto with_effects = [](int count, const std::string& one) {
        std::string all = one;
        while (--count) all += "," + one;
        return R"({"ty":4,"op":60,"shapes":[],"ef":[)" + all + "]}";
    };
    // 500 letters, each of which the last row draws as a shape with 1000 copies: half a million,
    // though neither number is large by itself.
    const std::string letters =
        R"({"ty":5,"op":60,"t":{"d":{"k":[{"t":0,"s":{"t":")" + std::string(500, 'a') + "\"}}]}}}";
    // The rows come mostly in pairs, one that is fine and one of the same kind that goes too far.
    // A circle of compositions is refused at any size. "As many later" starts with one copy and
    // reaches 30 at frame 9, so looking at the first frame is not enough. The two rows with 500
    // effects differ only in the type: what counts is the work an effect makes, not its name or
    // number.
    const struct {
        const char* name;
        std::string film;
        bool is_shown;
    } rows[] = {
        {"compositions in each other", film(shows("8"), doubled(8)), true},
        {"each twice in the next", film(shows("30"), doubled(30)), false},
        {"one that shows itself", film(shows("a"), composition("a", shows("a"))), false},
        {"two that show each other",
         film(shows("a"), composition("a", shows("b")) + "," + composition("b", shows("a"))), false},
        {"copies of copies", film(shapes(repeated(2, "30"))), true},
        {"and of those", film(shapes(repeated(6, "30"))), false},
        {"as many later", film(shapes(repeated(6, R"([{"t":0,"s":[1]},{"t":9,"s":[30]}])"))), false},
        {"groups in groups", film(shapes(nested(20))), true},
        {"too deep for the stack", film(shapes(nested(100'000))), false},
        {"a figure moved by controls", film(with_effects(500, R"({"ty":5,"mn":"Pseudo/arm"})")), true},
        {"blurred again and again", film(with_effects(500, R"({"ty":29,"mn":"Pseudo/arm"})")), false},
        {"letters that are drawn",
         film(letters, composition("a", shapes(repeated(1, "1000"))), R"({"ch":"a","data":{"op":60,"refId":"a"}})"),
         false},
    };
    for (const auto& row : rows)
        EXPECT_EQ(bool(gool::vector_animation::read(
                      {reinterpret_cast<const tool::byte*>(row.film.data()), row.film.size()}, {})),
                  row.is_shown)
            << row.name;
}

}  // namespace
