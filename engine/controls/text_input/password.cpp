/*
 * Keeps the real text in secret_ and puts a row of equal characters into the page instead. Edits
 * come to replace_text as positions in secret_. Since a character outside the basic plane takes
 * two units there but one in the row, to_shown and from_shown convert between the two. Whoever
 * changes secret_ must call show_mask, or those positions no longer match.
 */
#include "controls/text_input/password.h"

#include "controls/text_input/character_filter.h"
#include "foundation/text_lines.h"
#include "view/view.h"

namespace html::behavior {

password_ctl::password_ctl() { history_.keep_secret(); }

bool password_ctl::attached(view& v, element& e) {
    secret_ = with_own_line_ends(e.get_attribute(attr::value), false);
    secret_.make_secure();
    if (!edit_ctl::attached(v, e)) return false;
    show_mask();
    return true;
}

// The disks would become the text of whoever comes after.
void password_ctl::detached(view* v, element& e) {
    if (root_element()) value_node().set_text({}, nullptr);  // none where it was refused
    edit_ctl::detached(v, e);
}

bool password_ctl::get_value(view&, element&, tool::value& value) {
    value = tool::value(secret_, tool::value::secure);
    return true;
}

void password_ctl::replace_text(view& v, int from, int to, tool::wchars with) {
    // An end past the text is cut: with 5 units, from 3 to 9 removes 2. The start must lie within
    // the text.
    const int removed = std::clamp(to, from, secret_.length()) - from;
    tool::ustring changed(size_t(secret_.length() - removed) + with.length(), u' ');
    // Marked before the first character is copied in, so the buffer is never an ordinary one while
    // it holds the secret.
    changed.make_secure();
    char16_t* at = std::copy_n(secret_.begin(), from, changed.mutable_chars());
    at = std::copy(with.begin(), with.end(), at);
    std::copy(secret_.begin() + from + removed, secret_.end(), at);
    secret_ = changed;
    show_mask();
    v.request_full_relayout(*root_element());
}

void password_ctl::show_mask() {
    static const int chosen = attr::id_of_name("password-char");
    constexpr char16_t disk = 0x25CF;
    tool::ustring mask;
    const char16_t shown = read_setting(chosen, mask) && !mask.is_empty() ? mask[0] : disk;
    value_node().set_text(tool::ustring(size_t(to_shown(secret_.length())), shown), nullptr);
}

int password_ctl::to_shown(int position) const {
    int characters = 0;
    // Each pair counts once, by its first half. For a letter, an emoji and a letter, position 3 of
    // 4 is shown as 2.
    for (char16_t c : secret_.to_slice().sub_range(0, position)) characters += !tool::is_low_surrogate(c);
    return characters;
}

int password_ctl::from_shown(int shown) const {
    int position = 0;
    // A second half is passed even when nothing is left to count, so no position falls inside a
    // pair: in that text, shown 2 gives 3.
    while (position < secret_.length() && (shown > 0 || tool::is_low_surrogate(secret_[size_t(position)]))) {
        shown -= !tool::is_low_surrogate(secret_[size_t(position)]);
        ++position;
    }
    return position;
}

}  // namespace html::behavior
