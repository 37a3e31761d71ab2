// The conditions of @media blocks, of imports and of "media" attributes, compiled once.
#pragma once

#include "css/expression_vm.h"
#include "css/media_query.h"
#include "foundation/text.h"

namespace html {

class style_bag;

class media_condition final : public tool::resource_x<media_condition, media_query> {
public:
    // Holds only while the enclosing condition does. What makes no sense never holds; a message says so.
    media_condition(tool::wchars text, tool::handle<media_query> enclosing, const style_bag* constants,
                    const tool::string& source, int line,
                    const char* complaint = "error parsing media section at (%s(%d))\n");

    bool evaluate(document&) const override;
    bool has_changed(document&) const override;
    // Whatever the enclosing condition is.
    bool evaluate_alone(document&) const;

private:
    tool::handle<const tool::eval::program> program_;  // null for what never holds
    tool::handle<media_query> enclosing_;
    const int number_;
};

}  // namespace html
