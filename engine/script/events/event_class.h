// The script class Event, which is CustomEvent, too.
#pragma once

#include "script/binding/class_table.h"
#include "script/events/event_proxy.h"

namespace qjs {

template <>
struct native<html::event_proxy> {
    static constexpr const char *expected = "Event was deleted", *deleted = "Event was deleted";
    static bool held_as(const native_type* type) { return type == &native_type_of<html::event_proxy>; }
    // The cast checks nothing, so find() may be called only for a link whose type held_as() has
    // accepted. That is the one native type of event_proxy and no other.
    static html::event_proxy* find(native_link link) { return static_cast<html::event_proxy*>(link.stored); }
};

extern const script_class event_class;
void declare_event_class(JSContext*);

}  // namespace qjs
