// Where the text of an element begins: at the left, or at the right.
#pragma once

#include <optional>

namespace html {

class element;

// As long as it lives, ":rtl" and ":ltr" mean this for the element, whose style is being resolved and says so itself.
class given_direction {
public:
    given_direction(const element&, bool from_right);
    ~given_direction();
    given_direction(const given_direction&) = delete;

private:
    const given_direction* const before_;
    const element& element_;
    const bool from_right_;
    friend std::optional<bool> writing_direction(const element&);
};

// By the nearest attribute "dir", or by what a style has said instead. An element that is new has no style yet.
// Whether it is from the right, if anybody has said so.
std::optional<bool> writing_direction(const element&);

}  // namespace html
