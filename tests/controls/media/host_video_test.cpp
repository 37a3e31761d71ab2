// A host that decodes films itself.
#include "api/fenlow_video.h"
#include "graphics/bitmap.h"
#include "tests/script/script_page.h"
#include "view/events/behavior.h"

namespace {

// Takes the destination that the <video> beside it offers.
struct decoder final : html::ctl {
    // Shared by the behavior, calls() and the test. It holds a reference of its own, which the
    // test gives back at its end.
    static inline fom_asset_t* destination = nullptr;
    decoder() : ctl(html::event_group::behavior) {}
    tool::string name() const override { return "decoder"; }
    bool handle_behavior_event(html::view&, html::element&, html::event_behavior& b) override {
        if (b.code() != FENLOW_VIDEO_DESTINATION) return false;
        // The reference is taken while the event is handled, so that the destination can be used
        // after it and even after the element has gone.
        if (b.cause) (destination = reinterpret_cast<fom_asset_t*>(b.cause))->isa->add_ref(destination);
        return true;
    }
};
struct decoder_factory final : html::ctl_factory {
    decoder_factory() : ctl_factory("decoder") {}
    tool::handle<html::ctl> create(html::element&) override { return new decoder; }
};

// The functions for films extend those of every asset: the table that isa points to is read as the
// larger one. It needs a destination, so it can't be called before the <video> has offered one.
const fenlow_video_destination_t& calls() {
    return *reinterpret_cast<const fenlow_video_destination_t*>(decoder::destination->isa);
}

TEST(HostVideo, ShowsFramesOfTheHost) {
    // The factory has to be known before the page is made, as its style asks for "decoder" by
    // name.
    html::register_ctl_factory(new decoder_factory);
    {
        tests::script_page page(
            "<body><video id=a style='behavior: decoder video; width:320px; height:240px'></video><script>a = "
            "document.$('#a'); "
            "said = []; for (const n of ['videostart', 'videostop', 'ended']) a.on(n, () => { said.push(n) "
            "})</script>");
        page.settle(50);
        fom_asset_t* const film = decoder::destination;
        ASSERT_TRUE(film);
        // Three bytes for each pixel, all 0, so that a green of 255 later can only come from the
        // white part.
        const std::vector<uint8_t> red(640 * 480 * 3, 0);
        EXPECT_FALSE(calls().push_frame(film, red.data(), uint32_t(red.size())));  // nothing has begun
        // A negative width is refused, and the stream that begins next is not disturbed by it.
        EXPECT_FALSE(calls().begin_stream(film, -5, 1 << 30, FENLOW_VIDEO_RGB24, nullptr));
        EXPECT_TRUE(calls().begin_stream(film, 640, 480, FENLOW_VIDEO_RGB24, nullptr));
        EXPECT_TRUE(calls().push_frame(film, red.data(), uint32_t(red.size())));
        page.settle(50);
        page.expect({{"[a.video.width, a.video.height, a.video.isPlaying, said].join()", "640,480,true,videostart"}});

        // A part of it: 100 × 100 white pixels, of which some lie outside. What is shorter than it says does no harm.
        const std::vector<uint8_t> white(100 * 100 * 3, 255);
        // It covers x from 590 to 689 and y from -50 to 49. Of that the film of 640 × 480 shows x
        // from 590 to 639 and y from 0 to 49, which the three pixels below check: one inside, one
        // to the left and one beneath.
        EXPECT_TRUE(calls().push_frame_region(film, white.data(), uint32_t(white.size()), 590, -50, 100, 100));
        EXPECT_TRUE(calls().push_frame_region(film, white.data(), 17, 0, 0, 100, 100));
        // Position and size would overflow 32 bits if they were simply added.
        EXPECT_TRUE(calls().push_frame_region(film, white.data(), 17, INT32_MIN, INT32_MAX, INT32_MAX, INT32_MAX));
        // A row of this film takes 640 × 3 = 1920 bytes, so 7 is too short for one and INT32_MAX
        // is far more than the data.
        EXPECT_TRUE(calls().push_frame_strided(film, white.data(), uint32_t(white.size()), 7));
        EXPECT_TRUE(calls().push_frame_strided(film, white.data(), uint32_t(white.size()), INT32_MAX));
        int released = 0;
        const auto release = [](const uint8_t*, void* count) { ++*static_cast<int*>(count); };
        // The host gets its memory back exactly once, even though nine bytes are no whole frame.
        EXPECT_TRUE(calls().push_frame_external(film, white.data(), 9, 1920, release, &released));
        EXPECT_EQ(released, 1);
        page.settle(50);
        html::element* e = page.view->root()->select_first(u"#a");
        // Asks the behaviors of the element one after another until one has an image, as the
        // decoder and the video share it. It is null when none has.
        const auto shown_frame = [&] {
            tool::handle<gool::image> frame;
            html::any_behavior(e->behaviors(), [&](html::ctl& c) { return bool(frame = c.get_image(*page.view, *e)); });
            return frame ? frame->get_bitmap(nullptr, {}) : nullptr;
        };
        const auto shown = shown_frame();
        ASSERT_TRUE(shown);
        EXPECT_EQ(shown->get_pixel(600, 20).green(), 255);
        EXPECT_EQ(shown->get_pixel(580, 20).green(), 0);
        EXPECT_EQ(shown->get_pixel(600, 60).green(), 0);

        // Drawn at a tenth of the size, x = 60 comes from 600 in the white part and x = 58 from
        // 580 beside it.
        page.expect(
            {{"const g = document.createElement('canvas').getContext('2d'); g.drawImage(a, 0, 0, 64, 48);"
              "[60, 58].map(x => createImageBitmap(g.canvas).colorAt(x, 2).G > 99).join()",
              "true,false"}});

        // A part is repainted where it shows, at half the size.
        const tool::handle<gool::bitmap> window = new gool::bitmap({400, 300}, false);
        const auto paint = [&] { page.view->render_to_image(*window); };
        paint();
        // Painting has used up what was dirty, so the area that is found below comes from the next
        // part alone.
        EXPECT_TRUE(page.view->dirty_area().is_empty());
        EXPECT_TRUE(calls().push_frame_region(film, white.data(), uint32_t(white.size()), 200, 100, 100, 100));
        page.settle(50);
        // 640 pixels are shown on 320, so the part at (200, 100) with a side of 100 lies at (100,
        // 50) with a side of 50, counted from where the element is.
        const gool::rect repainted = gool::rect::at({100, 50}, {50, 50}).translated(e->position_in_view(*page.view));
        EXPECT_EQ(page.view->dirty_area(), repainted);

        EXPECT_TRUE(calls().end_stream(film));
        // Ending twice is allowed, but the page hears of it once.
        EXPECT_TRUE(calls().end_stream(film));
        page.settle(50);
        page.expect({{"said.join()", "videostart,videostop,ended"}});

        // Brightness and colours apart from each other, their rows further apart than the film is wide.
        std::vector<uint8_t> planes(8 * 2 + 4 + 4, 128);
        // Each row of brightness has four pixels and four bytes of padding; the colours stay at
        // 128, which is neutral. 16 is black and 235 white. If the distance of 8 were ignored, the
        // second row would be read from the grey padding instead of the white.
        std::fill_n(planes.begin(), 4, uint8_t(16)), std::fill_n(planes.begin() + 8, 4, uint8_t(235));
        EXPECT_TRUE(calls().begin_stream(film, 4, 2, FENLOW_VIDEO_I420, nullptr));
        EXPECT_TRUE(calls().push_frame_strided(film, planes.data(), uint32_t(planes.size()), 8));
        page.settle(50);
        const auto two_rows = shown_frame();
        EXPECT_EQ(two_rows->get_pixel(3, 0).green(), 0);
        EXPECT_EQ(two_rows->get_pixel(3, 1).green(), 255);
    }
    // It outlives its element.
    EXPECT_FALSE(calls().is_connected(decoder::destination));
    EXPECT_FALSE(calls().begin_stream(decoder::destination, 64, 48, FENLOW_VIDEO_RGB24, nullptr));
    // Gives back what handle_behavior_event() took. Nothing may be called through the destination
    // after this.
    calls().asset.release(decoder::destination);
}

}  // namespace
