/*
 * Turns the name of an event into its group, code and reason, and those numbers back into a name.
 * One constant table serves both ways: names go through an index with two entries a row, numbers
 * through a scan from the top. Both lookups hand out pointers into the table, which last as long
 * as the program and are not to be freed. They are no exact inverse, as names and codes repeat:
 * mouse 0xff is found as click, but click is found as behavior 0x0.
 */
#include "view/events/event_table.h"

#include "foundation/name_registry.h"
#include "foundation/text_convert.h"

namespace html {

namespace {

// Where two rows share a name, or a group and a code, the earlier one counts.
// clang-format off
constexpr event_name table[] = {
    {"mousemove", "mouse-move", event_group::mouse, 0x2},
    {"mouseenter", "mouse-enter", event_group::mouse, 0x0},
    {"mouseleave", "mouse-leave", event_group::mouse, 0x1},
    {"mouseout", "mouse-out", event_group::mouse, 0xfc},
    {"mouseover", "mouse-over", event_group::mouse, 0xfd},
    {"mouseidle", "mouse-idle", event_group::mouse, 0x8},
    {"mousetick", "mouse-tick", event_group::mouse, 0x7},
    {"mousedown", "mouse-down", event_group::mouse, 0x4},
    {"mouseup", "mouse-up", event_group::mouse, 0x3},
    {"wheel", "wheel", event_group::mouse, 0x6},
    {"mousewheel", "mouse-wheel", event_group::mouse, 0x6},
    {"mousedragrequest", "mouse-drag-request", event_group::mouse, 0xfe},
    {"mousehittest", "mouse-hit-test", event_group::mouse, 0xffe},
    {"dblclick", "dbl-click", event_group::mouse, 0x5},
    {"doubleclick", "double-click", event_group::mouse, 0x5},
    {"tripleclick", "triple-click", event_group::mouse, 0xf},
    {"singleclick", "single-click", event_group::mouse, 0xe},
    {"click", "click", event_group::behavior, 0x0},
    {"click", "click", event_group::behavior, 0x80},
    {"click", "click", event_group::behavior, 0xb},
    {"click", "click", event_group::mouse, 0xff},
    {"navigate", "navigate", event_group::behavior, 0x7f},
    {"input", "change", event_group::behavior, 0x2},
    {"arialivechange", "aria-live-change", event_group::behavior, 0x1c},
    {"press", "press", event_group::behavior, 0x1},
    {"changing", "changing", event_group::behavior, 0x3},
    {"submit", "submit", event_group::behavior, 0x96},
    {"reset", "reset", event_group::behavior, 0x97},
    {"expand", "expand", event_group::behavior, 0x91},
    {"collapse", "collapse", event_group::behavior, 0x90},
    {"statechange", "state-change", event_group::behavior, 0x5},
    {"selectionchange", "selection-change", event_group::behavior, 0x6},
    {"sizechange", "size-change", event_group::behavior, 0x21},
    {"visualstatechange", "visibility-state-change", event_group::behavior, 0x11},
    {"currentstatechange", "current-state-change", event_group::behavior, 0x1d},
    {"disabledstatechange", "disabled-state-change", event_group::behavior, 0x12},
    {"readonlystatechange", "readonly-state-change", event_group::behavior, 0x1b},
    {"contextmenu", "context-menu", event_group::behavior, 0x10},
    {"contextmenusetup", "context-menu-setup", event_group::behavior, 0xf},
    {"animationend", "animation-end", event_group::behavior, 0xa0, 0},
    {"animationstart", "animation-start", event_group::behavior, 0xa0, 1},
    {"animationloop", "animation-loop", event_group::behavior, 0xa0, 2},
    {"transitionend", "transition-end", event_group::behavior, 0xa1, 0},
    {"transitionstart", "transition-start", event_group::behavior, 0xa1, 1},
    {"mediachange", "media-change", event_group::behavior, 0x18},
    {"contentchange", "content-change", event_group::behavior, 0x15},
    {"inputlangchange", "input-lang-change", event_group::behavior, 0x19},
    {"pastehtml", "paste-html", event_group::behavior, 0x8f},
    {"pastetext", "paste-text", event_group::behavior, 0x8e},
    {"pasteimage", "paste-image", event_group::behavior, 0x8d},
    {"popuprequest", "popup-request", event_group::behavior, 0x7},
    {"popupready", "popup-ready", event_group::behavior, 0x8},
    {"popupdismissed", "popup-dismissed", event_group::behavior, 0x9},
    {"popupdismissing", "popup-dismissing", event_group::behavior, 0x13},
    {"tooltiprequest", "tooltip-request", event_group::behavior, 0x9f},
    {"focusin", "focus-in", event_group::focus, 0x1},
    {"focusout", "focus-out", event_group::focus, 0x0},
    {"focus", "focus", event_group::focus, 0x2},
    {"blur", "blur", event_group::focus, 0x3},
    {"keydown", "key-down", event_group::key, 0x0},
    {"keyup", "key-up", event_group::key, 0x1},
    {"keypress", "key-char", event_group::key, 0x2},
    {"compositionstart", "composition-start", event_group::key, 0x5},
    {"compositionend", "composition-end", event_group::key, 0x4},
    {"compositionupdate", "composition-update", event_group::key, 0x3},
    {"scroll", "scroll", event_group::scroll, 0xe},
    {"scrollanimationstart", "scroll-animation-start", event_group::scroll, 0xb},
    {"scrollanimationend", "scroll-animation-end", event_group::scroll, 0xc},
    {"scrolltarget", "scroll-target", event_group::scroll, 0xd},
    {"scrollstepplus", "scroll-step-plus", event_group::scroll, 0x2},
    {"scrollstepminus", "scroll-step-minus", event_group::scroll, 0x3},
    {"scrollpageplus", "scroll-page-plus", event_group::scroll, 0x4},
    {"scrollpageminus", "scroll-page-minus", event_group::scroll, 0x5},
    {"scrollsliderpress", "scroll-slider-press", event_group::scroll, 0xa},
    {"scrollsliderrelease", "scroll-slider-release", event_group::scroll, 0x7},
    {"newdocument", "document-created", event_group::behavior, 0xc0},
    {"close", "document-close", event_group::behavior, 0xc2},
    {"unload", "document-unload", event_group::behavior, 0xc2},
    {"beforeunload", "document-before-unload", event_group::behavior, 0xc6},
    {"closerequest", "document-close-request", event_group::behavior, 0xc1},
    {"ready", "document-ready", event_group::behavior, 0xc3},
    {"DOMContentLoaded", "document-did-load", event_group::behavior, 0xc3},
    {"parsed", "document-did-parse", event_group::behavior, 0xc4},
    {"complete", "document-complete", event_group::behavior, 0x98},
    {"load", "image-load", event_group::behavior, 0x1e},
    {"error", "image-error", event_group::behavior, 0x1f},
    {"paginationstart", "pagination-start", event_group::behavior, 0xe0},
    {"paginationpage", "pagination-page", event_group::behavior, 0xe1},
    {"paginationend", "pagination-end", event_group::behavior, 0xe2},
    {"contentmodification", "content-modification", event_group::behavior, 0x1a},
    {"contentrequired", "content-required", event_group::behavior, 0xfe},
    {"drag", "drag", event_group::exchange, 0x2},
    {"dragenter", "drag-enter", event_group::exchange, 0x0},
    {"dragleave", "drag-leave", event_group::exchange, 0x1},
    {"drop", "drop", event_group::exchange, 0x3},
    {"dragcancel", "drag-cancel", event_group::exchange, 0x6},
    {"dragaccept", "drag-accept", event_group::exchange, 0x7},
    {"willacceptdrop", "will-accept-drop", event_group::exchange, 0x7},
    {"historystatechange", "history-state-change", event_group::behavior, 0x9d},
    {"gesturestart", "gesture-start", event_group::gesture, 0x0},
    {"gestureend", "gesture-end", event_group::gesture, 0x1},
    {"gesturepress", "gesture-press", event_group::gesture, 0x2},
    {"gesturepinch", "gesture-pinch", event_group::gesture, 0x5},
    {"gestureswipe", "gesture-swipe", event_group::gesture, 0x4},
    {"gesturepan", "gesture-pan", event_group::gesture, 0x3},
    {"play", "playing", event_group::behavior, 0xd2},
    {"stop", "stopped", event_group::behavior, 0xd3},
    {"pause", "paused", event_group::behavior, 0xda},
    {"end", "ended", event_group::behavior, 0xdb},
    {"error", "failed", event_group::behavior, 0xdc},
    {"videoframechange", "video-frame-change", event_group::behavior, 0xd9},
    {"videostart", "video-start", event_group::behavior, 0xd2},
    {"videostop", "video-stop", event_group::behavior, 0xd3},
    {"videoready", "video-ready", event_group::behavior, 0xd1},
    {"videocoordinate", "video-coordinate", event_group::behavior, 0xd6},
    {"videoframeready", "video-frame-ready", event_group::behavior, 0xd7},
};
// clang-format on

constexpr tool::name_index<std::size(table) * 2, tool::name_case::ignored> index([](size_t i) {
    // Row r fills entries 2r and 2r + 1, the script name first: entry 4 is mouseleave and entry 5
    // mouse-leave, both of row 2. The doubled size above and the halving in find_event_name rest
    // on this, so a third name in a row would change all three places.
    std::string_view name = i % 2 ? table[i / 2].engine_name : table[i / 2].script_name;
    // The one name in the table with capitals is indexed in small letters, so that the keys are
    // uniform, while its row keeps the spelling that callers read. Another such name would need
    // the same here.
    return name == "DOMContentLoaded" ? "domcontentloaded" : name;
});

}  // namespace

// Where events share a script name, only the engine name leads to the later one: error gives the
// row of image-error, and the other is reached as failed. The four rows of click agree in both
// names, so only the first is found by name.
const event_name* find_event_name(tool::wchars name) {
    // The table holds narrow text, so the wide name is converted first. The view is used up within
    // this one expression, and what stays is a plain number.
    int found = index.find(tool::utf8::from_wchars(name).to_slice().view());
    // The sign is tested before halving, because -1 / 2 is 0 in C++ and would answer an unknown
    // name with the first row, mousemove.
    return found < 0 ? nullptr : &table[found / 2];
}

// A code means nothing without its group: 0x0 is mouseenter, click, focusout, keydown, dragenter
// or gesturestart. Of two names for the same numbers the upper row is reported, dblclick and not
// doubleclick, so the order of the rows matters.
const event_name* find_event_name(unsigned group, int code, int reason) {
    // Taken by reference, since the address of the row is returned; that of a copy would be gone
    // with the loop.
    for (const event_name& row : table) {
        // Minus one on either side matches any reason. Behavior 0xa0 gives animationstart for 1,
        // animationend for 0, and also for -1, being the first of its three rows; for 3 it gives
        // nothing. The group is compared whole, not as a mask.
        if (row.group == group && row.code == code && (row.reason == -1 || reason == -1 || row.reason == reason))
            return &row;
    }
    // Also the answer for a known code whose rows all name other reasons, so callers have to
    // expect null.
    return nullptr;
}

}  // namespace html
