// A page whose scripts draw on a bitmap, as its painting functions do.
#pragma once

#include "graphics/image_codec.h"
#include "graphics/skia/skia_drawing.h"
#include "script/document_context.h"
#include "script/graphics/drawing_context.h"
#include "script/scalar_conversion.h"
#include "tests/graphics/canvas.h"
#include "tests/script/script_page.h"

#include <cstdlib>
#include <fstream>

namespace tests {

class drawing_page {
public:
    explicit drawing_page(std::string_view markup = "<body>", int ppi = 96, gool::size size = {100, 100},
                          const char* address = "page.html")
        : page(markup, address), picture({size.width * ppi / 96, size.height * ppi / 96}), ppi_(ppi) {
        static_cast<xskia::graphics&>(*picture.graphics).is_own_picture = true;
        page.view->set_pixels_per_inch({ppi, ppi});
        page.view->update();
    }

    // Runs "(g) => { … }", where g is what the page's root draws on; answers the text of what it gives or throws.
    std::string draw(const std::string& text) {
        qjs::context& c = *qjs::context::of(*page.view->root());
        const auto on = tool::make_handle<qjs::drawing_context>(*page.view, page.view->root());
        std::string answer;
        qjs::drawing_turn turn(*on, *picture.graphics, gool::pointf{float(ppi_) / 96, float(ppi_) / 96});
        const bool is_well = qjs::reported(c, [&] {
            const qjs::hvalue run = c.eval(("(g => {" + text + "\n})").c_str(), "drawing");
            answer = qjs::to_string(c, c.call(run.get(), JS_UNDEFINED, {qjs::hvalue(qjs::wrap(c, on))}).get()).c_str();
        });
        return is_well ? answer : page.take_messages();
    }

    // For people: with PICTURES=folder, the tests leave their pictures there.
    void show(const char* name) {
        const char* folder = std::getenv("PICTURES");
        if (!folder) return;
        const tool::array<tool::byte> file = gool::encode_png(*picture.pixels);
        std::ofstream(std::string(folder) + "/" + name + ".png", std::ios::binary)
            .write(reinterpret_cast<const char*>(file.data()), std::streamsize(file.size()));
    }

    script_page page;
    canvas picture;

private:
    const int ppi_;
};

}  // namespace tests
