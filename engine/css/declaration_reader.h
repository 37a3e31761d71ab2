// Reads the declarations between the braces of a rule, of a keyframe or in a "style" attribute.
#pragma once

#include "css/mixin.h"
#include "css/value_reader.h"
#include "foundation/debug_output.h"

namespace html {

class declaration_reader {
public:
    // Constants and mixins are those of the bag, which may be null.
    declaration_reader(css_lexer& lexer, const tool::string& base_url, const style_bag* bag)
        : lexer_(lexer), values_(lexer, base_url, bag), bag_(bag) {}

    void set_bag(const style_bag* bag) {
        bag_ = bag;
        values_.set_constants(bag);
    }
    value_reader& values() { return values_; }
    // Asked where a block holds what may be a rule of its own, from its first token; answers whether it has read one.
    std::function<bool()> read_inner_rule;
    // Hears of each declaration that makes sense, with its text; −1 for what has no property.
    std::function<void(int property, bool important, tool::wchars)> hear_text;

    // Behind the "}", or to the end of the text. What makes no sense costs its own declaration, and the answer is
    // false.
    bool read_block(style_prop_list&);
    // From behind the name of a mixin: appends its body, with the arguments in place of the parameters.
    void apply_mixin(tool::array<declaration>&);

private:
    void read_property(style_prop_list&, int property);  // −1 for a new name
    void read_named_value(style_prop_list&, int token);
    template <class... Arguments>
    void skip(debug_severity severity, const char* message, const Arguments&... arguments) {
        makes_sense_ = false;
        lexer_.go_back_to(start_);
        debug_printf(debug_subsystem::css, severity, message, arguments..., lexer_.source, lexer_.line());
        lexer_.skip_statement();
    }

    css_lexer& lexer_;
    value_reader values_;
    const style_bag* bag_;
    const char16_t* start_ = nullptr;  // of the declaration that is read
    bool makes_sense_ = true;          // all of the block so far
};

}  // namespace html
