// The beginning of a block's text that "::first-letter" is about.
#pragma once

#include <string_view>

namespace html {

class element;
class view;

// Whether the text of its block begins with this one: others are anonymous, between boxes.
bool begins_block(const element& text_block);

// Marks before the letter, the letter, and marks behind it.
class first_letter {
public:
    // Takes nothing where no style sheet asks for it, or where the text doesn't begin its block.
    first_letter(view&, element& block);
    bool is_open() const { return state_ != state::done; }
    void end() { state_ = state::done; }  // something else has come first
    // How much of the text that comes next is part of it: a character, with its accents.
    size_t take(std::u16string_view);

private:
    enum class state { before, after, done } state_ = state::done;
};

}  // namespace html
