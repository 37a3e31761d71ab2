// Graphics.Text: a block of text that scripts style, measure and draw.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

void declare_text_class(JSContext*);

}  // namespace qjs
