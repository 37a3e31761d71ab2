// The names that the script classes use all the time. Each runtime has their atoms at hand.
#pragma once

#include <cstdint>

namespace qjs {

// Where the two differ, the second is what scripts write.
// clang-format off
#define SCRIPT_NAMES(ONE, OTHER)                                                                                       \
    /* objects, errors, the console */                                                                                 \
    ONE(constructor) ONE(prototype) ONE(stack) ONE(message) ONE(name) ONE(type) ONE(init) ONE(id) ONE(key) ONE(tag)    \
    ONE(value) ONE(length) OTHER(class_, "class") ONE(done) ONE(document) ONE(window) ONE(console) ONE(error)          \
    ONE(warn) ONE(reportException)                                                                                     \
    /* components */                                                                                                   \
    ONE(componentDidMount) ONE(componentWillUnmount) ONE(componentDidCatch) ONE(componentDidUpdate) ONE(render) ONE(var)        \
    /* listeners */                                                                                                    \
    ONE(once) ONE(capture) ONE(passive) ONE(handleEvent)                                                               \
    /* elements */                                                                                                     \
    ONE(style) ONE(states) ONE(classList) ONE(detached) ONE(ariaValue) ONE(isPointInside) ONE(acceptNode)              \
    ONE(paintBackground) ONE(paintForeground) ONE(paintContent) ONE(paintOutline)                                      \
    ONE(onsizechange) ONE(onSizeChange) ONE(onsizechanging) ONE(onvisibilitychange) ONE(onVisibilityChange)            \
    ONE(oncontentchange) ONE(onContentChange)                                                                          \
    /* numbers, modules, requests */                                                                                   \
    ONE(maximumFractionDigits) ONE(currency) ONE(resolveModuleUrl)                                                     \
    ONE(onrequest) ONE(onrequestresponse) ONE(onRequest) ONE(onRequestResponse)                                        \
    /* drawing */                                                                                                      \
    ONE(fill) ONE(stroke) ONE(x) ONE(y) ONE(width) ONE(height) ONE(data) ONE(srcX) ONE(srcY) ONE(srcWidth)             \
    ONE(srcHeight) ONE(opacity) ONE(alignment)                                                                         \
    /* boxes */                                                                                                        \
    ONE(position) ONE(dimension) ONE(inner) ONE(border) ONE(padding) ONE(margin) ONE(client) ONE(clip) ONE(caret)      \
    ONE(selection) ONE(icon) ONE(parent) ONE(screen) ONE(content) ONE(container) ONE(scroll)                           \
    /* tokens */                                                                                                       \
    OTHER(tag_start, "tag-start") OTHER(tag_end, "tag-end") OTHER(tag_head_end, "tag-head-end")                        \
    OTHER(tag_empty_end, "tag-empty-end") OTHER(tag_attr, "tag-attr") ONE(text) ONE(comment) ONE(cdata) ONE(pi)        \
    ONE(entity) OTHER(doc_type, "doc-type") ONE(number) OTHER(number_unit, "number-unit") ONE(color) ONE(string)       \
    OTHER(operator_, "operator") OTHER(opening_paren, "opening-paren") OTHER(closing_paren, "closing-paren")           \
    OTHER(island_end, "island-end") ONE(unknown)
// clang-format on

// Keys of properties that no script can see or set: each runtime has its own.
#define SCRIPT_SYMBOLS(ONE) \
    ONE(states) ONE(props) ONE(kids) ONE(factory) ONE(signals) ONE(context) ONE(node) ONE(value) ONE(inner) \
    ONE(mounted) ONE(place) ONE(end) ONE(outer)

// Turns a row of the lists above into an enumerator: ONE(stack) becomes `stack,`. Both helpers are
// undefined again below, as such short macros would otherwise reach into whatever includes this
// header.
#define NAME(id) id,
// Drops the text, which needn't be an identifier: OTHER(class_, "class") gives `class_`, because
// the plain word is a keyword, and "tag-start" has a hyphen. A new name of either sort has to go
// in by OTHER, with an identifier of its own.
#define NAME_AS(id, text) id,
// Numbers follow the order of the list: constructor is 0, prototype 1, stack 2. As `count` stands
// last, it equals the number of names, so new ones belong in the list and not after it. A name put
// in the middle shifts those behind it, and a table in the same order must come from the same
// list. The same identifier twice doesn't compile, nor does a list so long that `count` exceeds
// 255.
enum class name : uint8_t { SCRIPT_NAMES(NAME, NAME_AS) count };
// Here states is 0, inner is 8 and count is 13. The list takes a single macro, as no symbol has a
// second spelling. Being scoped, the two enumerations may share words: states, value and inner are
// in both, with different numbers. One isn't a substitute for the other: foreign_page.cpp keeps
// its links under symbol::inner, where a property called "inner" can't collide with them.
enum class symbol : uint8_t { SCRIPT_SYMBOLS(NAME) count };
#undef NAME
#undef NAME_AS

}  // namespace qjs
