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

struct Lottie : testing::Test {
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
    page.expect({
        {"[a.lottie.frames, a.lottie.duration, a.lottie.playing, a.lottie.position].join()", "60,2000,false,0"},
        {"JSON.stringify(a.lottie.markers, (k, v) => typeof v == 'number' ? v.toFixed(2) * 1 : v)",
         R"([["red",0.5,0.75]])"},
        {"a.lottie.frame = 45; [a.lottie.frame, a.lottie.position].join()", "45,0.75"},
        {"a.lottie.speed = 100; [a.lottie.play(10, 20), a.lottie.playing].join()", "true,true"},
    });
    page.settle(3000);
    page.expect({{"[a.lottie.playing, a.lottie.frame, said].join()", "false,20,start,end"},
                 {"said = []; a.lottie.loop = true; a.lottie.play(0.5, 32)", "true"}});
    page.settle(200);
    page.expect({{"a.lottie.playing && said.includes('loop') && a.lottie.frame >= 30 && a.lottie.frame <= 32", "true"},
                 {"[a.lottie.stop(), a.lottie.stop(), a.lottie.playing].join()", "true,false,false"}});
    EXPECT_EQ(page.take_messages(), "");
}

TEST_F(Lottie, IsDrawnSharplyAtAnySize) {
    const auto found =
        gool::vector_animation::read({reinterpret_cast<const tool::byte*>(animation), std::size(animation) - 1}, {});
    ASSERT_TRUE(found);
    const tool::handle<gool::bitmap> picture = new gool::bitmap({300, 300}, true);
    const auto color_at = [&](double frame) {
        found->show_frame(frame);
        const auto g = html::application::instance().create_graphics_for_image(*picture, gool::color(255, 255, 255));
        found->draw(*g, {50, 0, 250, 300});
        g->flush();
        return std::pair(picture->get_pixel(60, 60).to_argb(),
                         picture->get_pixel(60, 40).to_argb());  // 200 × 200, in the middle
    };
    EXPECT_NE(color_at(31).first, color_at(31).second);
    EXPECT_EQ(color_at(29).first, color_at(29).second);
}

// The reader of gradients would never come to an end.
TEST_F(Lottie, RefusesNumbersThatNobodyDraws) {
    for (const char* number : {"NaN", "-nan", "Infinity", "1e999", "-1e20"}) {
        std::string text = animation;
        text.replace(text.find("60"), 2, number);
        EXPECT_FALSE(gool::vector_animation::read({reinterpret_cast<const tool::byte*>(text.data()), text.size()}, {}))
            << number;
    }
}

}  // namespace
