#include "graphics/skia/measured_drawing.h"

#include "graphics/skia/skia_drawing.h"

#include "include/core/SkBBHFactory.h"
#include "include/core/SkPicture.h"
#include "include/core/SkPictureRecorder.h"

namespace xskia {

gool::rectf draw_measured(gool::graphics& on, const std::function<void(gool::graphics&)>& draw) {
    SkCanvas& canvas = static_cast<graphics&>(on).canvas();
    constexpr float far = 1 << 20;
    SkRTreeFactory notes_places;  // with it, the picture ends with what is drawn
    SkPictureRecorder recorder;
    SkCanvas& recorded = *recorder.beginRecording(SkRect::MakeLTRB(-far, -far, far, far), &notes_places);
    recorded.setMatrix(canvas.getTotalMatrix());
    {
        const auto g = tool::make_handle<graphics>(recorded, on.has_transparent_target());
        g->clip_box = on.clip_box;
        g->current_element = on.current_element;
        g->current_style = on.current_style;
        g->ground = on.ground;
        g->set_device_scale(on.device_scale());
        draw(*g);
    }
    const sk_sp<SkPicture> picture = recorder.finishRecordingAsPicture();
    const SkAutoCanvasRestore as_before(&canvas, true);
    canvas.resetMatrix();
    canvas.drawPicture(picture);
    const SkRect r = picture->cullRect();
    return {r.left(), r.top(), r.right(), r.bottom()};
}

}  // namespace xskia
