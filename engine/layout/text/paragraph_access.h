// The three members of the paragraph library that have no accessor. An explicit instantiation may name private
// members, so the library's source stays as it is; a renamed member stops the compiler here.
#pragma once

#include "modules/skparagraph/src/ParagraphImpl.h"

namespace html::paragraph_access {

template <auto Member>
struct line_order {
    friend auto& visual_runs(skia::textlayout::TextLine& line) { return line.*Member; }
};
auto& visual_runs(skia::textlayout::TextLine& line);
template struct line_order<&skia::textlayout::TextLine::fRunsInVisualOrder>;

template <auto Member>
struct line_shift {
    friend float& shift_of(skia::textlayout::TextLine& line) { return line.*Member; }
};
float& shift_of(skia::textlayout::TextLine& line);
template struct line_shift<&skia::textlayout::TextLine::fShift>;

template <auto Member>
struct run_level {
    friend auto bidi_level(const skia::textlayout::Run& run) { return run.*Member; }
};
auto bidi_level(const skia::textlayout::Run& run);
template struct run_level<&skia::textlayout::Run::fBidiLevel>;

}  // namespace html::paragraph_access
