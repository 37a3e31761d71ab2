// Runs the small programs of style sheets: conditions and calc(). css/css_script.cpp compiles them.
#pragma once

#include "foundation/expression.h"
#include "foundation/value.h"

#include <stdexcept>

namespace tool::eval {

enum class opcode : uint8_t {
    push,
    add, subtract, multiply, divide, remainder, power, negate, invert,
    constant,
    self,  // the element that the program runs for
    get_attribute, set_attribute, get_state, set_state, get_property, set_property,
    get_local, set_local,  // a: frames outwards, b: index
    get_name,
    call,  // a: name, b: how many values lie on the stack, the receiver among them
    finish,
    for_each,
    jump_if_false, jump_if_true, jump,
    less, less_equal, greater, greater_equal, equal, not_equal, like,
    bit_or, bit_and, range,
    enter,  // b: how many locals
    closure
};

// A program names what these do by itself; any other function is the environment's.
enum class built_in : uint8_t { none, length, int_, float_, min, max, limit, rgb, rgba, pixels, var, color };

// Immutable once it is compiled; several machines may run it at a time.
class program final : public resource_x<program, expression> {
public:
    struct instruction {
        opcode code;
        int a = 0, b = 0;
        int line = 0;
        friend bool operator==(const instruction&, const instruction&) = default;
    };
    struct name {
        ustring text;
        built_in function = built_in::none;
        friend bool operator==(const name&, const name&) = default;
    };

    bool equals(const expression&) const override;
    bool has_percentage() const override;
    uint32_t hash() const override;

    array<instruction> code;
    array<value> constants;
    array<name> names;
    string source;
};

// What a program can reach. Each answers false for what it doesn't know. Attributes and states are those of the element
// that the program calls self, when there is one.
class environment {
public:
    virtual ~environment() = default;
    virtual bool get_name(const ustring&, value&) { return false; }
    virtual bool get_variable(const ustring&, value&) { return false; }
    virtual bool has_element() const { return false; }
    virtual bool get_attribute(const ustring&, value&) { return false; }
    virtual bool get_state(const ustring&, value&) { return false; }
    virtual bool call(const ustring& /*name*/, slice<value>, value&) { return false; }
    virtual bool to_pixels(const value&, double&) { return false; }
};

class error : public std::runtime_error {
public:
    error(const string& message, string source, int line)
        : std::runtime_error(message.c_str()), source(std::move(source)), line(line) {}
    string source;
    int line;
};

// The program's value; throws eval::error.
value run(const program&, environment&);

}  // namespace tool::eval
