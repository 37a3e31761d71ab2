/*
 * Three readers take pieces off the front of a text: a whole line, a line of limited length, or a
 * chunk that ends at a full stop where it can. The pieces are views into the caller's text, so
 * they last only as long as it does.
 */
#include "foundation/text_lines.h"

namespace tool {
namespace {

constexpr size_t longest_line = 24'000, longest_chunk = 32'767;

// Takes that many characters off the text, or one less where that would cut a character in two.
wchars take(wchars& text, size_t length) {
    // A piece of one character stays as it is, so that this never leaves an empty piece.
    if (length > 1 && length < text.length() && is_low_surrogate(text[length])) --length;
    wchars piece(text.data(), length);
    text = text.skip(length);
    return piece;
}

void skip_line_end(wchars& text) {
    if (text.pop_front() == '\r' && !text.is_empty() && text.front() == '\n') text.pop_front();
}

size_t line_length(wchars text, bool& ends) {
    size_t length = text.view().find_first_of(u"\r\n");
    ends = length != text.view().npos;
    return ends ? length : text.length();
}

}  // namespace

bool next_line(wchars& text, wchars& line) {
    if (text.is_empty()) return false;
    bool ends;
    size_t length = line_length(text, ends);
    line = {text.data(), length};
    text = text.skip(length);
    skip_line_end(text);
    return true;
}

bool next_line_capped(wchars& text, wchars& line, bool& ends) {
    if (text.is_empty()) return false;
    size_t length = line_length(text, ends);
    line = take(text, std::min(length, longest_line));
    // Only a line that came whole takes its line end along; after a cut at 24,000 the rest of the
    // line still stands before it.
    if (line.length() == length) skip_line_end(text);
    return true;
}

bool next_text_chunk(wchars& text, wchars& chunk) {
    if (text.is_empty()) return false;
    size_t length = text.length();
    if (length > longest_chunk) {
        length = longest_chunk;
        size_t stop = text.view().substr(0, length).rfind(u'.');
        if (stop != text.view().npos && stop > 0) length = stop + 1;
    }
    chunk = take(text, length);
    return true;
}

}  // namespace tool
