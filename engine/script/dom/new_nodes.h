// Nodes that scripts make. They stand in no tree yet, and live as long as their script objects do.
#pragma once

#include "dom/element.h"
#include "script/script_value.h"

namespace qjs {

// A name that nobody has used yet becomes a tag. A template comes with its empty content.
tool::handle<html::element> new_element(const tool::string& tag_name);
tool::handle<html::element> new_element(int tag);

// Of an attribute that a script gives by an object, or by a name that it doesn't spell out. Unless it spells out the
// value, that may be from a record of anybody: it doesn't say which sheet brings programs, nor which keys press the
// element (dom/writers.h).
html::writer writer_of_attribute(bool is_written, int attribute, JSValueConst value);

}  // namespace qjs
