#include "css/condition_compiler.h"

namespace html {

// The expression machine is still being built: until it runs, no condition holds and no calc() has a value.
tool::handle<tool::eval::expression> compile_calc(tool::wchars, const style_bag*, const tool::string&, int) {
    return nullptr;
}
tool::handle<tool::eval::expression> compile_condition(tool::wchars, const style_bag*, const tool::string&, int) {
    return nullptr;
}

}  // namespace html
