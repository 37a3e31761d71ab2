// The expressions of style text: conditions as in @media, and what stands in calc().
#pragma once

#include "css/expression_vm.h"
#include "foundation/expression.h"
#include "foundation/text.h"

namespace html {

class document;
class element;
class pixels;
class style;
class style_bag;
class view;

// Null, after a message, when the text makes no sense. Named constants are looked up once, here.
tool::handle<const tool::eval::program> compile_calc(tool::wchars text, const style_bag* constants,
                                                     const tool::string& source, int line);
// True when one of its expressions, separated by commas, is. Null when the text makes no sense: the caller says so.
tool::handle<const tool::eval::program> compile_condition(tool::wchars text, const style_bag* constants,
                                                          const tool::string& source, int line);

// What a calc() gives for the element, with lengths in physical pixels along the axis; undefined when it asks for
// itself. Variables are looked up in the style that is being computed first, if there is one.
tool::value evaluate_calc(const tool::eval::expression&, view&, element&, bool horizontal,
                          const pixels* converter = nullptr, const style* being_computed = nullptr);
// Of one that names no length itself, as calc(var(--step) * 30deg): what it gives, where that is a number, an angle, a
// time or a share. Undefined for all others, which wait for the boxes.
tool::value evaluate_number(const tool::eval::expression&, view&, element&, const style* being_computed);
// The same, where it is a length that no box has a say in, as calc(var(--gap) * .5).
tool::value evaluate_length(const tool::eval::expression&, view&, element&, const style* being_computed);
bool may_be_number(const tool::eval::expression&);
// The name of a variable that it can't do without, as in calc(2em * var(--lines)), where that instruction reads one;
// else undefined.
tool::value needed_variable(const tool::eval::program&, int instruction);
// Whether it asks for nothing but variables, if for anything.
bool names_no_element(const tool::eval::program&, bool may_name_variables);

// Of a calc() that needs no element, as in rotate(calc(360deg / 5)); else undefined.
tool::value constant_value(const tool::eval::program&);

}  // namespace html
