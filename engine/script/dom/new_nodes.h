// Nodes that scripts make. They stand in no tree yet, and live as long as their script objects do.
#pragma once

#include "dom/element.h"

namespace qjs {

// A name that nobody has used yet becomes a tag. A template comes with its empty content.
tool::handle<html::element> new_element(const tool::string& tag_name);
tool::handle<html::element> new_element(int tag);

}  // namespace qjs
