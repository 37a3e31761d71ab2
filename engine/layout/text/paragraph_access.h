// The members of the paragraph library that have no accessor. An explicit instantiation may name private members, so
// the library's source stays as it is; a renamed member stops the compiler here.
#pragma once

#include "modules/skparagraph/src/ParagraphImpl.h"

namespace html::paragraph_access {

// The pattern for all that follows. Instantiating the template with a pointer to a private member
// defines the friend function, and the declaration behind it lets ordinary calls find that
// function. A second instantiation with another member would define the same function twice. As
// the return type is deduced, calls have to come after the instantiation.
template <auto Member>
struct line_order {
    friend auto& visual_runs(skia::textlayout::TextLine& line) { return line.*Member; }
};
auto& visual_runs(skia::textlayout::TextLine& line);
template struct line_order<&skia::textlayout::TextLine::fRunsInVisualOrder>;

// The result is a reference into the line, so writing to it moves the line itself.
template <auto Member>
struct line_shift {
    friend float& shift_of(skia::textlayout::TextLine& line) { return line.*Member; }
};
float& shift_of(skia::textlayout::TextLine& line);
template struct line_shift<&skia::textlayout::TextLine::fShift>;

// Returned by value from a const line: this one can be read but not set.
template <auto Member>
struct line_decorations {
    friend bool has_decorations(const skia::textlayout::TextLine& line) { return line.*Member; }
};
bool has_decorations(const skia::textlayout::TextLine& line);
template struct line_decorations<&skia::textlayout::TextLine::fHasDecorations>;

// Takes a pointer to a method instead of a field, and calls it on the line with the width that is
// passed in.
template <auto Method>
struct line_stretching {
    friend void stretch(skia::textlayout::TextLine& line, float width) { (line.*Method)(width); }
};
void stretch(skia::textlayout::TextLine& line, float width);
template struct line_stretching<&skia::textlayout::TextLine::justify>;

template <auto Member>
struct lines_of_text {
    friend auto& lines_in(skia::textlayout::ParagraphImpl& p) { return p.*Member; }
};
auto& lines_in(skia::textlayout::ParagraphImpl& p);
template struct lines_of_text<&skia::textlayout::ParagraphImpl::fLines>;

// The type is written out, not deduced: if the member had another type, the reference wouldn't
// bind and the compiler would stop here. Writing through it changes the run.
template <auto Member>
struct run_level {
    friend uint8_t& bidi_level(skia::textlayout::Run& run) { return run.*Member; }
};
uint8_t& bidi_level(skia::textlayout::Run& run);
template struct run_level<&skia::textlayout::Run::fBidiLevel>;

template <auto Member>
struct run_placeholder {
    friend size_t& placeholder_of(skia::textlayout::Run& run) { return run.*Member; }
};
size_t& placeholder_of(skia::textlayout::Run& run);
template struct run_placeholder<&skia::textlayout::Run::fPlaceholderIndex>;

// What the text is cut into before it is shaped, and what shaping fills in beside the runs.
template <auto Flags, auto Directions, auto Runs, auto Clusters, auto ClusterOfByte, auto ByteOfUnit>
struct shaping_state {
    friend auto& code_unit_flags(skia::textlayout::ParagraphImpl& p) { return p.*Flags; }
    friend auto& directions(skia::textlayout::ParagraphImpl& p) { return p.*Directions; }
    friend auto& runs(skia::textlayout::ParagraphImpl& p) { return p.*Runs; }
    friend auto& clusters(skia::textlayout::ParagraphImpl& p) { return p.*Clusters; }
    friend auto& cluster_of_byte(skia::textlayout::ParagraphImpl& p) { return p.*ClusterOfByte; }
    friend auto& byte_of_unit(skia::textlayout::ParagraphImpl& p) { return p.*ByteOfUnit; }
};
auto& code_unit_flags(skia::textlayout::ParagraphImpl& p);
auto& directions(skia::textlayout::ParagraphImpl& p);
auto& runs(skia::textlayout::ParagraphImpl& p);
auto& clusters(skia::textlayout::ParagraphImpl& p);
auto& cluster_of_byte(skia::textlayout::ParagraphImpl& p);
auto& byte_of_unit(skia::textlayout::ParagraphImpl& p);  // of UTF-16; once the library has been asked for it
// The arguments must stand in the order of the template's parameters. Since the types are deduced,
// exchanging fRuns and fClusters would still compile here, and runs() would then return the
// clusters.
template struct shaping_state<&skia::textlayout::ParagraphImpl::fCodeUnitProperties,
                              &skia::textlayout::ParagraphImpl::fBidiRegions, &skia::textlayout::ParagraphImpl::fRuns,
                              &skia::textlayout::ParagraphImpl::fClusters,
                              &skia::textlayout::ParagraphImpl::fClustersIndexFromCodeUnit,
                              &skia::textlayout::ParagraphImpl::fUTF8IndexForUTF16Index>;

}  // namespace html::paragraph_access
