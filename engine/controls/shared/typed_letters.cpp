/*
 * Gathers typed letters and turns them into a search for the line that begins with them.
 */
#include "controls/shared/typed_letters.h"

namespace html::behavior {

bool begins_with(const element& line, const tool::ustring& letters) {
    const tool::ustring text = line.get_text_content();
    return text.to_slice().trim_left().sub(0, letters.length()).equals_ignore_case(letters);
}

element* typed_letters::add(const tool::ustring& letter, element* current, const find_next& find) {
    if (!pace_.goes_on()) end();
    if (letters_.is_empty() && letter == u" ") return nullptr;
    const tool::ustring one = letter.to_lower();
    // True for the first letter as well, since an empty text holds no other one.
    const bool is_again = letters_.view().find_first_not_of(one.view()) == std::u16string_view::npos;
    letters_ += one;
    if (!is_again && current && begins_with(*current, letters_)) return current;
    element* found = find(letters_);
    // After "a" and "a", a line with "aa" wins; if there is none, or it is the current one, the
    // search goes on with "a" alone.
    return is_again && (!found || found == current) ? find(one) : found;
}

}  // namespace html::behavior
