// `Clipboard`, by which scripts copy and paste: Clipboard.write({text: "a", html: "<b>a</b>"}).
#pragma once

#include "platform/exchange/clipboard_items.h"
#include "script/binding/call.h"

namespace qjs {

void declare_clipboard(JSContext*);

// The properties of an object that have the names of formats: text, html, link, json, file, image.
tool::handle<html::clipboard::data> exchange_data_in(call&, JSValueConst);

}  // namespace qjs
