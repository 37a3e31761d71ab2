// The language of conditions and of calc(): "width < 600px", "var(gap) * 2". Its programs run on the expression
// machine.
#pragma once

#include "foundation/expression.h"
#include "foundation/text.h"

namespace html {

class style_bag;

// Both answer null, after a message, when the text makes no sense. At-names are constants of the bag, which may be
// null.
tool::handle<tool::eval::expression> compile_calc(tool::wchars text, const style_bag* constants,
                                                  const tool::string& source, int line);
// A comma list, true when one of its expressions is.
tool::handle<tool::eval::expression> compile_condition(tool::wchars text, const style_bag* constants,
                                                       const tool::string& source, int line);

}  // namespace html
