// What is right in browsers, and does nothing here. Scripts are told, once for a page and a word.
#pragma once

#include "script/script_calls.h"

namespace qjs {

// input.placeholder = "Name": what browsers have as properties is set as attributes only. Called for each property that
// a script gives an element.
void hint_at_attribute(const xcontext&, JSValueConst element, JSAtom name);

// e.querySelectorAll("p:visible"): a selector that makes no sense, and so finds nothing.
void hint_at_selector(const xcontext&, tool::wchars selector);

// e.animate([{opacity: 0}, {opacity: 1}], 500): it takes a function.
void hint_at_animation(const xcontext&);

// g.shadowBlur = 3: layers have filters and shadows. Called for each property that a script gives a drawing context.
void hint_at_drawing(const xcontext&, JSAtom name);

// e.addEventListener("pointerdown", f), and window.addEventListener("error", f): these never come.
void hint_at_event(const xcontext&, tool::wchars event, bool is_of_window = false);

// <views.Hello/>: an element "views" with a class, and not the component that the object has.
void hint_at_component(const xcontext&, const tool::string& tag, const tool::ustring& class_names);

}  // namespace qjs
