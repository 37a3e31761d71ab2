// Selectors become chains of compounds, linked from the subject to the left.
#pragma once

#include "css/css_lexer.h"
#include "style/style_rule.h"

namespace html {

// Reads a comma list up to the "{" behind it, which stays to be read, or to the end of the text. False, with an empty
// list, when one of the selectors makes no sense. Only style sheets may name generated elements.
bool read_selectors(css_lexer&, bool in_sheet, tool::array<tool::handle<style_def>>& out);

}  // namespace html
