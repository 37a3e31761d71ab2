/*
 * Wraps a bitmap's pixels as Skia images and pixmaps that share its memory. The image of the whole
 * bitmap stays in its backend_image and is made again once that is empty, while images of a part
 * are made anew at each call.
 */
#include "graphics/skia/skia_access.h"
#include "graphics/skia/skia_drawing.h"

namespace xskia {

namespace {

class kept_image final : public tool::resource_x<kept_image> {
public:
    explicit kept_image(sk_sp<SkImage> image) : image(std::move(image)) {}
    const sk_sp<SkImage> image;
};

SkImageInfo info_of(const gool::bitmap& b) {
    return SkImageInfo::Make(b.get_size().width, b.get_size().height, kBGRA_8888_SkColorType,
                             b.has_alpha() ? kPremul_SkAlphaType : kOpaque_SkAlphaType);
}

}  // namespace

const sk_sp<SkImage>& image_of(const gool::bitmap& b) {
    if (!b.backend_image) b.backend_image = new kept_image(image_of(b, gool::rect::at({}, b.get_size())));
    return static_cast<const kept_image&>(*b.backend_image).image;
}

sk_sp<SkImage> image_of(const gool::bitmap& b, const gool::rect& part) {
    SkPixmap area;
    tool::blob* store = b.get_store().get();
    SkImageInfo info = info_of(b);
    // A part that reaches over the edge is cut to the bitmap; one wholly outside gives null.
    if (!SkPixmap(info, store->bytes().data(), info.minRowBytes())
             .extractSubset(&area, SkIRect::MakeLTRB(part.left, part.top, part.right, part.bottom)))
        return nullptr;
    // The image borrows the store's bytes, so it holds a reference until Skia calls release.
    store->add_ref();
    auto release = [](const void*, void* store) { static_cast<tool::blob*>(store)->release(); };
    return SkImages::RasterFromPixmap(area, release, store);
}

SkPixmap writable_pixels(gool::bitmap& b) {
    SkImageInfo info = info_of(b).makeAlphaType(kPremul_SkAlphaType);
    return {info, b.mutable_pixels(), info.minRowBytes()};
}

SkCanvas* canvas_of(gool::graphics& g) {
    auto* own = tool::as<graphics>(&g);
    return own ? &own->canvas() : nullptr;
}

}  // namespace xskia
