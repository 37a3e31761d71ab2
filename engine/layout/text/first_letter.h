// The beginning of a block's text that "::first-letter" is about.
#pragma once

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
    // Whether the next character of the text is part of it.
    bool takes(char16_t);

private:
    enum class state { before, after, done } state_ = state::done;
};

}  // namespace html
