/*
 * Keeps drawing as a Skia picture that can be drawn at any size or turned into a bitmap. A
 * `recording_graphics` records on a canvas of its own and passes the picture to its `command_list`
 * when it is destroyed; until then the list shows what it had. A new picture drops the bitmap made
 * from the one before.
 */
#include "graphics/skia/recorded_drawing.h"

#include "graphics/skia/bitmap_drawing.h"
#include "graphics/skia/skia_access.h"

namespace xskia {

void command_list::set_picture(sk_sp<SkPicture> picture) {
    picture_ = std::move(picture);
    drop_caches();
}

void command_list::draw(gool::graphics& g, const gool::rectf& to, const gool::rect& from, int opacity) {
    SkCanvas* canvas = canvas_of(g);
    if (!picture_ || !canvas || to.is_empty() || from.is_empty()) return;
    auto& own = static_cast<graphics&>(g);
    SkPaint paint = own.image_paint(opacity);
    bool is_plain = paint.getAlpha() == 255 && paint.asBlendMode() == SkBlendMode::kSrcOver;
    // Maps `from` onto `to`: 100 by 50 shown as 200 by 100 is drawn at scale 2. The clip below
    // cuts off what the picture has outside `from`.
    SkMatrix matrix = SkMatrix::RectToRectOrIdentity(to_sk(from), to_sk(to));
    own.blend([&] {
        const SkAutoCanvasRestore clip(canvas, true);
        canvas->clipRect(to_sk(to), true);
        canvas->drawPicture(picture_, &matrix, is_plain ? nullptr : &paint);  // any other paint needs a layer
    });
}

tool::handle<gool::bitmap> command_list::get_bitmap(gool::graphics*, gool::size size) {
    if (size.width <= 0 || size.height <= 0) size = size_;
    if (!picture_ || !is_valid()) return nullptr;
    // One bitmap is kept, so asking for two sizes in turn draws the picture each time.
    if (!pixels_ || pixels_->get_size() != size) {
        pixels_ = new gool::bitmap(size, true);
        tool::handle<graphics> g = new bitmap_graphics(pixels_, {});
        draw(*g, gool::rect::at({}, size).to_rectf(), gool::rect::at({}, size_));
    }
    return pixels_;
}

static std::unique_ptr<SkPictureRecorder> start_recording(gool::size size) {
    auto recorder = std::make_unique<SkPictureRecorder>();
    recorder->beginRecording(float(size.width), float(size.height));
    return recorder;
}

recording_graphics::recording_graphics(tool::handle<command_list> list)
    : recording_graphics(list, start_recording(list->get_size())) {}

// The base is built first and takes the canvas while `recorder` still holds its object; only then
// is the recorder moved into the member that keeps the canvas alive.
recording_graphics::recording_graphics(tool::handle<command_list> list, std::unique_ptr<SkPictureRecorder> recorder)
    : resource_x(*recorder->getRecordingCanvas(), true), list_(std::move(list)), recorder_(std::move(recorder)) {
    is_recorded_ = true;
    clip_box = gool::rect::at({}, list_->get_size());
}

recording_graphics::~recording_graphics() {
    // Has to come before the recording is finished, which ends the use of the canvas.
    end_drawing();
    constexpr int next_to_nothing = 3;
    sk_sp<SkPicture> picture = recorder_->finishRecordingAsPicture();
    // With a picture in the list, a new one of 3 operations is dropped and one of 4 replaces it.
    // An empty list takes even an empty picture.
    if (!list_->picture() || picture->approximateOpCount() > next_to_nothing) list_->set_picture(std::move(picture));
}

void recording_graphics::keep_recording() {
    if (!list_->picture()) return;
    // The picture is in the list's own coordinates, so the present transform is set aside for it.
    // Called after other drawing, this would cover it.
    canvas().save();
    canvas().resetMatrix();
    canvas().drawPicture(list_->picture());
    canvas().restore();
}

}  // namespace xskia
