// Shadows of text that would take long letter by letter.
#pragma once

#include "include/core/SkPoint.h"

class SkCanvas;
class SkPaint;
class SkTextBlob;

namespace html {

// Softer than the letters are large, or of very many letters.
bool is_wide_shadow(const SkTextBlob&, float sigma);

// The shadow of all letters together. Only what is seen of it is made; the softer it is, the coarser.
void draw_wide_shadow(SkCanvas&, const SkTextBlob&, SkPoint at, const SkPaint&, float sigma);

}  // namespace html
