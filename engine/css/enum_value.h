// One word that holds a keyword of a table, or that nothing was declared.
#pragma once

#include "css/keyword_tables.h"
#include "foundation/value.h"
#include "graphics/geometry.h"

namespace html {

inline constexpr int unset_code = gool::unset_int;
inline constexpr int inherit_code = gool::inherit_int;

// What all tables share; the table comes with the call.
bool parse_keyword(tool::wchars text, const tool::keyword_table&, int& code);  // a code, or inherit
bool keyword_from_value(const tool::value&, const tool::keyword_table&, int& code);
tool::value keyword_to_value(int code, const tool::keyword_table&);
// Adds a keyword to a set of flags; a keyword with the code 0 empties it.
bool add_keyword_flags(const tool::value&, const tool::keyword_table&, int& flags);

template <const tool::keyword_table& Table>
class enum_v {
public:
    constexpr enum_v(int code = unset_code) : code_(code) {}

    constexpr int code() const { return code_; }
    constexpr operator int() const { return code_; }
    constexpr bool is_set() const { return code_ != unset_code; }
    constexpr bool is_inherit() const { return code_ == inherit_code; }
    // The code, with the default where nothing was declared.
    constexpr int or_default(int otherwise = 0) const { return gool::is_set(code_) ? code_ : otherwise; }

    bool parse_text(tool::wchars text) { return parse_keyword(text, Table, code_); }
    bool set_from_value(const tool::value& v) { return keyword_from_value(v, Table, code_); }
    bool add_flags(const tool::value& v) { return add_keyword_flags(v, Table, code_); }
    tool::value to_value() const { return keyword_to_value(code_, Table); }
    static const tool::keyword_table& table() { return Table; }

private:
    int code_;
};

// A plain number with the same two marks.
class int_v {
public:
    constexpr int_v(int n = unset_code) : n_(n) {}
    constexpr operator int() const { return n_; }
    constexpr bool is_set() const { return n_ != unset_code; }
    constexpr int or_default(int otherwise = 0) const { return gool::is_set(n_) ? n_ : otherwise; }
    tool::value to_value() const;

private:
    int n_;
};

}  // namespace html
