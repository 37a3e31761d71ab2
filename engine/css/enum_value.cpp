/*
 * Converts between keyword codes, texts and values for the enum_v and int_v wrappers, with the two
 * marks for unset and inherit kept apart from the codes of the tables.
 */
#include "css/enum_value.h"

#include "style/length.h"

namespace html {

using tool::value;

bool parse_keyword(tool::wchars text, const tool::keyword_table& table, int& code) {
    // Comes before the table, so that the word works with every table. For an unknown word, code
    // keeps its old value.
    if (text.equals_ignore_case(u"inherit")) return code = inherit_code, true;
    const tool::keyword* found = table.find(text);
    if (found) code = found->code;
    return found;
}

bool keyword_from_value(const value& v, const tool::keyword_table& table, int& code) {
    switch (v.type()) {
        case value::kind::null:
            switch (v.units()) {
                case value::inherit: return code = inherit_code, true;
                case value::unset:
                case value::initial: return code = unset_code, true;
                case value::none: return parse_keyword(u"none", table, code);
                case value::automatic: return parse_keyword(u"auto", table, code);
            }
            return false;
        case value::kind::enumeration:
            // A code means something only within its own table, so an enumeration of another one
            // is refused. A plain integer is taken as it is, without a look at the table.
            if (v.enumeration_table() != &table) return false;
            [[fallthrough]];
        case value::kind::integer: code = v.get_int(); return true;
        case value::kind::string: return parse_keyword(v.get_chars(), table, code);
        case value::kind::length: return parse_keyword(size_v(v).to_string(), table, code);  // "thin", "auto"
        default: return false;
    }
}

value keyword_to_value(int code, const tool::keyword_table& table) {
    if (code == unset_code) return {};
    return code == inherit_code ? value::make_inherit() : value::make_enumeration(code, table);
}

bool add_keyword_flags(const value& v, const tool::keyword_table& table, int& flags) {
    int one = unset_code;
    if (!keyword_from_value(v, table, one)) return false;
    if (one == unset_code) return true;
    // With flags 1, a keyword of code 4 gives 1 | 4 = 5. Code 0 and inherit replace what was
    // there, and so does any keyword when the flags are unset or inherit, as those marks are not
    // bits to combine with.
    flags = one == 0 || one == inherit_code || flags == unset_code || flags == inherit_code ? one : flags | one;
    return true;
}

value int_v::to_value() const {
    if (n_ == unset_code) return {};
    return n_ == inherit_code ? value::make_inherit() : value(n_);
}

}  // namespace html
