// How the host calls the scripts of a page: by name, or with a text. On the thread of the page's view.
#pragma once

#include "foundation/value.h"

namespace html {
class document;
class element;
}  // namespace html

namespace qjs {

// The name may be a path ("app.sum"), and any expression that gives a function. False when there is no such function,
// and when it throws, which is reported.
bool call_function(html::document&, const tool::string& name, tool::slice<tool::value> arguments,
                   tool::value* answer = nullptr);
// A function that scripts have put on the element, or one that all elements have.
bool call_method(html::element&, const tool::string& name, tool::slice<tool::value> arguments,
                 tool::value* answer = nullptr);
// What scripts know the element by, as a script object; undefined when its page runs none.
tool::value script_object_of(html::element&);
// False when the page runs no scripts. What the text throws is the answer, as an error text.
bool eval_text(html::document&, const tool::string& text, tool::value* answer = nullptr);
// With the element as "this". False also when it throws, which is reported.
bool eval_on(html::element&, const tool::string& text, tool::value* answer = nullptr);

}  // namespace qjs
