// Images are requested when an element that shows them is displayed for the first time.
#include "dom/writers.h"
#include "style/computed_style.h"
#include "style/rare_style.h"

namespace html {

void style::resolve_images(document& page, element& e) const {
    auto request = [&](const gool::image_ref& image) {
        if (image.record().image || image.record().url.is_empty()) return;
        if (has_asker(e)) page.request_image(image.record(), &e);
    };
    request(list_style_image);
    for (const image_layer& layer : background_layers) request(layer.image);
    for (const image_layer& layer : foreground_layers) request(layer.image);
    if (!rare.is_set()) return;
    for (const image_layer& layer : rare->mask_layers) {
        // The masks of a drawing lie in the page itself.
        if (layer.image.record().url.to_slice().chop('#') != page.url().source) request(layer.image);
    }
}

}  // namespace html
