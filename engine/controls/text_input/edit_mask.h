// Text of a fixed form, such as a time of two numbers around a colon.
#pragma once

#include "foundation/array.h"
#include "foundation/value.h"

#include <optional>

namespace html::behavior {

// What is typed in one place of it.
class mask_group {
public:
    enum class kind { text = 1, letters, integer, integer_with_zeros, choice };

    kind what = kind::text;
    int width = 1;
    tool::ustring filter;                // of a text: "a~z0~9", or "^" and what isn't allowed
    std::optional<int64_t> least, most;  // of a text, how long it is at least
    bool is_year = false;                // two digits stand for one of the years around today; three are half of one
    tool::array<tool::ustring> items;    // of a choice
    tool::ustring class_name;

    bool is_number() const { return what == kind::integer || what == kind::integer_with_zeros; }
    const tool::ustring& text() const { return text_; }
    bool is_empty() const { return text_.is_empty(); }
    bool is_full() const;  // a number also when no other digit fits behind it
    bool is_being_typed() const { return is_typed_; }
    bool is_valid() const;
    bool accepts(char16_t) const;
    bool ends_with(char16_t) const;  // a sign that nobody types within a number
    tool::ustring shown(bool is_current, char16_t placeholder) const;

    void set_text(tool::wchars);
    void type(char16_t);
    void erase_last();
    void settle();         // nobody is typing any more; what was typed stays, also where it doesn't fit
    bool step(int steps);  // 2 and −2: to the end

    tool::value get_value() const;  // undefined when there is none
    bool set_value(const tool::value&);

private:
    int64_t lowest() const { return least.value_or(0); }
    int64_t highest() const;
    std::optional<int64_t> number() const;
    void set_number(int64_t);

    tool::ustring text_;
    bool is_typed_ = false;  // and not finished yet
};

class edit_mask {
public:
    struct part {
        tool::ustring literal;
        int group = -1;  // of a literal
    };

    edit_mask() = default;
    // "##:##": # for digits, 0 for digits with zeros before them, @ for letters, _ for letters and digits.
    explicit edit_mask(tool::wchars text);
    // A list of texts, of lists to choose from, and of maps such as {type: "integer", width: 2, max: 23}.
    explicit edit_mask(const tool::value& parts);

    void set_text(tool::wchars, char16_t placeholder);
    bool is_valid() const;
    bool is_empty() const;
    tool::value get_values() const;

    tool::array<part> parts;
    tool::array<mask_group> groups;

private:
    void add_literal(tool::wchars);
    void add_group(mask_group);
};

}  // namespace html::behavior
