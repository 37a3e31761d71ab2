// What the operators and built-in functions of style expressions do with values.
#pragma once

#include "css/expression_vm.h"
#include "foundation/text_format.h"

namespace tool::eval {

// Thrown by what follows; the machine knows the place and makes an eval::error of it.
struct failure {
    string message;
};
template <class... Arguments>
[[noreturn]] void fail(const char* format, const Arguments&... arguments) {
    throw failure{tool::format(format, arguments...)};
}

// Of jumps: every text is true, even an empty one.
bool is_true(const value&);
// Of the operator !, which also takes 0px and "" for false.
bool is_empty(const value&);

// Lengths that meet lengths or numbers count in physical pixels, which the environment knows.
class operators {
public:
    explicit operators(environment& e) : environment_(e) {}

    value arithmetic(opcode, const value& left, const value& right) const;
    value negated(const value&) const;
    // Undefined when one side is.
    value compared(opcode, const value& left, const value& right) const;
    value call(built_in, slice<value> arguments) const;

private:
    bool is_less(const value& a, const value& b) const { return compared(opcode::less, a, b).get_bool(); }
    double pixels(const value&) const;

    environment& environment_;
};

// "text".toUpper() and its like; false when texts have no such function.
bool call_text_function(const ustring& name, wchars text, slice<value> arguments, value& out);

}  // namespace tool::eval
