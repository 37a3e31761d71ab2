/*
 * Captures what a function draws as a Skia picture, to be replayed later under another transform.
 * `record` gives the function a graphics over a recording canvas that starts with the matrix and
 * state of the one given, then keeps the picture together with that matrix. Replaying takes the
 * old matrix out again, because the picture already contains it.
 */
#include "graphics/skia/measured_drawing.h"

#include "graphics/skia/skia_drawing.h"

#include "include/core/SkBBHFactory.h"
#include "include/core/SkPicture.h"
#include "include/core/SkPictureRecorder.h"

namespace xskia {

namespace {

class recorded final : public tool::resource_x<recorded, measured_drawing> {
public:
    recorded(sk_sp<SkPicture> picture, const SkMatrix& place) : picture_(std::move(picture)), place_(place) {}

    void draw(gool::graphics& g) const override {
        SkCanvas& canvas = static_cast<graphics&>(g).canvas();
        const SkAutoCanvasRestore as_before(&canvas, true);
        // Set, not concatenated: `way_to` has the present matrix in it already.
        canvas.setMatrix(way_to(canvas.getTotalMatrix()));
        canvas.drawPicture(picture_);
    }

    gool::rectf touched() const override {
        const SkRect r = picture_->cullRect();
        return {r.left(), r.top(), r.right(), r.bottom()};
    }

private:
    // Without the small errors of an inverse where it has only moved.
    SkMatrix way_to(const SkMatrix& now) const {
        // With both at scale 2 and the offset gone from (10, 5) to (10, 25), all but the offsets
        // is equal, and the result is a plain shift by (0, 20).
        SkMatrix moved = place_, back;
        moved.setTranslateX(now.getTranslateX()).setTranslateY(now.getTranslateY());
        if (moved == now)
            return SkMatrix::Translate(now.getTranslateX() - place_.getTranslateX(),
                                       now.getTranslateY() - place_.getTranslateY());
        // A matrix without an inverse leaves the picture at the pixels it was recorded for.
        return place_.invert(&back) ? SkMatrix::Concat(now, back) : SkMatrix::I();
    }

    const sk_sp<SkPicture> picture_;
    const SkMatrix place_;
};

}  // namespace

tool::handle<measured_drawing> record(gool::graphics& like, const std::function<void(gool::graphics&)>& draw) {
    const SkMatrix place = static_cast<graphics&>(like).canvas().getTotalMatrix();
    constexpr float far = 1 << 20;
    SkRTreeFactory notes_places;  // with it, the picture ends with what is drawn
    SkPictureRecorder recorder;
    SkCanvas& canvas = *recorder.beginRecording(SkRect::MakeLTRB(-far, -far, far, far), &notes_places);
    canvas.setMatrix(place);
    {
        const auto g = tool::make_handle<graphics>(canvas, like.has_transparent_target());
        g->clip_box = like.clip_box;
        g->current_element = like.current_element;
        g->current_style = like.current_style;
        g->ground = like.ground;
        g->set_device_scale(like.device_scale());
        draw(*g);
    }
    return new recorded(recorder.finishRecordingAsPicture(), place);
}

}  // namespace xskia
