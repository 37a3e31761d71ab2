// Request and Response: what scripts ask servers for, and what they answer.
#pragma once

#include "net/request.h"
#include "script/binding/class_table.h"

namespace qjs {

// An answer is the request that got it.
struct response {
    tool::handle<html::request> of;
};

extern const script_class request_class, response_class;

// For fetch and the constructor: an address or a Request, and {method, headers, cache, body}. A Request is taken as it
// is, and changed.
tool::handle<html::request> make_request(call&, JSValueConst input, JSValueConst options);

// A text, bytes, a File of "@sys", or an object with the fields of a form; throws om::type_error for anything else.
void set_script_body(const xcontext&, html::request&, JSValueConst body);

}  // namespace qjs
