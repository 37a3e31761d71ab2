/*
 * Makes the engine's drawing objects with Skia and passes font requests on to the font assets. The
 * first call of instance() builds the one application, whose constructor sets up Skia, the copying
 * of letters and the reading of system fonts before anyone gets the object. Drawings for an image
 * come in two kinds: onto its pixels, or into a command list.
 */
#include "graphics/skia/skia_application.h"

#include "graphics/photo.h"
#include "graphics/skia/bitmap_drawing.h"
#include "graphics/skia/font_pool.h"
#include "graphics/skia/letter_copying.h"
#include "graphics/skia/paragraph_fonts.h"
#include "graphics/skia/recorded_drawing.h"
#include "graphics/skia/skia_path.h"
#include "graphics/skia/system_fonts.h"
#include "view/view.h"

#include "include/core/SkGraphics.h"

gool::application& gool::application::instance() { return xskia::application::instance(); }

namespace xskia {

application::application() {
    SkGraphics::Init();  // else it draws as on the oldest of processors
    copy_letters_by_eights();
    read_system_fonts_ahead();
}

application& application::instance() {
    // Never destroyed: views and bitmaps of other static objects may still ask for it.
    static tool::handle<application>& the_one = *new tool::handle<application>(new application);
    return *the_one;
}

tool::handle<gool::path> application::create_path() { return new path; }

tool::handle<gool::graphics> application::create_graphics_for_image(gool::image& image, gool::color background) {
    // Changeable pixels are tried first, then a recording. An image that is neither gives null, so
    // callers have to check the result.
    if (auto* pixels = gool::changeable_pixels(image)) return new bitmap_graphics(pixels, background);
    if (auto* list = tool::as<command_list>(&image)) return new recording_graphics(list);
    return nullptr;
}

tool::handle<gool::image> application::create_drawing_image(gool::size size) { return new command_list(size); }

tool::handle<gool::font> application::create_font(const gool::font_description& d) { return pooled_font(d); }

void application::register_font_asset(const tool::ustring& family, const tool::string& url) {
    assets().add(family, url);
}

void application::request_fonts(const tool::ustring& family_list, html::view& v, html::element& e) {
    assets().request(family_list, v, e);
}

tool::handle<html::view> application::create_offscreen_view() { return new html::view(this); }

}  // namespace xskia
