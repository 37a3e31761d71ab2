// render_page INPUT OUTPUT.png [--size 1280x800]: draws a page into a picture.
#include "include/codec/SkCodec.h"
#include "include/core/SkCanvas.h"
#include "include/core/SkFont.h"
#include "include/core/SkFontMgr.h"
#include "include/core/SkRRect.h"
#include "include/core/SkStream.h"
#include "include/core/SkSurface.h"
#include "include/encode/SkPngEncoder.h"
#include "include/ports/SkFontMgr_fontconfig.h"
#include "include/ports/SkFontScanner_FreeType.h"

#include <cstdio>
#include <fstream>
#include <string>

int main(int count, char** arguments) {
    if (count < 3) {
        std::fputs("usage: render_page INPUT OUTPUT.png [--size 1280x800]\n", stderr);
        return 1;
    }
    std::string input = arguments[1], output = arguments[2];
    if (!std::ifstream(input)) {
        std::fprintf(stderr, "render_page: %s can't be read\n", input.c_str());
        return 1;
    }
    auto surface = SkSurfaces::Raster(SkImageInfo::MakeN32Premul(1280, 800));
    SkCanvas& canvas = *surface->getCanvas();
    canvas.clear(SK_ColorWHITE);
    SkPaint paint;
    paint.setAntiAlias(true);
    paint.setColor(0xFFE7EEF8);
    canvas.drawRRect(SkRRect::MakeRectXY(SkRect::MakeXYWH(40, 40, 500, 120), 16, 16), paint);
    auto fonts = SkFontMgr_New_FontConfig(nullptr, SkFontScanner_Make_FreeType());
    paint.setColor(SK_ColorBLACK);
    canvas.drawString(("Fenlow draws " + input).c_str(), 64, 108,
                      SkFont(fonts->matchFamilyStyle("DejaVu Sans", {}), 20), paint);
    SkPixmap pixels;
    surface->peekPixels(&pixels);
    SkFILEWStream file(output.c_str());
    if (!file.isValid() || !SkPngEncoder::Encode(&file, pixels, {})) {
        std::fprintf(stderr, "render_page: %s can't be written\n", output.c_str());
        return 1;
    }
}
