// Where a line of text may end, for the text that most pages are made of.
#pragma once

#include <string_view>
#include <vector>

namespace html {

// Writes where a new line may begin, without the start and the end of the text. False, with nothing promised about the
// places, where the rules are not as simple as words between spaces: then the Unicode library has to be asked.
bool find_simple_line_breaks(std::u16string_view text, std::vector<int>& places);

}  // namespace html
