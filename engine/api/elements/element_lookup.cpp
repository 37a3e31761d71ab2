// Finding elements, and the way from one to the next.
#include "api/elements/node_call.h"
#include "controls/basic/element_highlighter.h"
#include "dom/edited_text.h"

#include <mutex>
#include <unordered_map>

using namespace api;
using html::element;
using html::view;

// Gives hosts their holds on elements and the ways to find one: by window, point, focus, uid or
// place in the tree. Searches that start from a window run through called_window, whose call may
// bring back nothing; that becomes FENLOW_FAILED. Steps from one element to the next read it
// directly, so they must be made on its own thread. Elements leave through of_host and come in
// through own. Each hold added by Fenlow_UseElementImp is given back with Fenlow_UnuseElementImp.
fenlow_result Fenlow_UseElementImp(fenlow_element* e) {
    if (!e) return FENLOW_NULL_HANDLE;
    tool::outside_holds::add(own(e));
    return FENLOW_OK;
}

fenlow_result Fenlow_UnuseElementImp(fenlow_element* e) {
    if (!e) return FENLOW_NULL_HANDLE;
    tool::outside_holds::drop(own(e));
    return FENLOW_OK;
}

namespace {

// What a mail holds is the mail: a host might write a password into its field.
element* seen_by_host(view& v, element* e) { return v.root() ? html::seen_from(*v.root(), e) : e; }

// `find` is a plain function pointer, so the lambdas passed here can't capture. FENLOW_FAILED
// means that the search could not run; one that ran without finding an element still answers
// FENLOW_OK and writes its result.
fenlow_result find_in_window(fenlow_window window, fenlow_element** out, element* (*find)(view&)) {
    const called_window called(window);
    if (!called) return FENLOW_NO_WINDOW;
    if (!out) return FENLOW_BAD_PARAMETER;
    auto found = called.call([](view& v, element* (*find)(view&)) { return of_host(find(v)); }, find);
    if (found) *out = *found;
    return found ? FENLOW_OK : FENLOW_FAILED;
}

}  // namespace

fenlow_result FenlowGetRootElementImp(fenlow_window window, fenlow_element** out) {
    // The return type is spelled out because a lambda turns into this function pointer only if it
    // returns exactly element*.
    return find_in_window(window, out, [](view& v) -> element* { return v.root(); });
}
fenlow_result FenlowGetFocusElementImp(fenlow_window window, fenlow_element** out) {
    return find_in_window(window, out, [](view& v) { return seen_by_host(v, v.focus_element()); });
}

fenlow_result FenlowFindElementImp(fenlow_window window, fenlow_point point, fenlow_element** out) {
    const called_window called(window);
    if (!called) return FENLOW_NO_WINDOW;
    if (!out) return FENLOW_BAD_PARAMETER;
    auto find = [](view& v, gool::point at) {
        // Pending updates go first, so that the point is tested against what they leave behind.
        v.flush_updates();
        return of_host(seen_by_host(v, v.hit_test(at)));
    };
    const auto found = called.call(find, gool::point{point.x, point.y});
    if (!found) return FENLOW_FAILED;
    *out = *found;
    return FENLOW_OK;
}

fenlow_result FenlowGetHighlightedElementImp(fenlow_window window, fenlow_element** out) {
    return find_in_window(window, out, [](view& v) { return html::behavior::get_highlighted_element(v); });
}
fenlow_result FenlowSetHighlightedElementImp(fenlow_window window, fenlow_element* e) {
    const called_window called(window);
    if (!called) return FENLOW_NO_WINDOW;
    auto set = [](view& v, element* e) { return html::behavior::highlight_element(v, e); };
    // A null element is passed on as null and not refused.
    return called.call(set, e ? &own(e) : nullptr) ? FENLOW_OK : FENLOW_FAILED;
}

// Asks neither for a window nor for the element's thread. The number can be handed to
// FenlowGetElementByUIDImp, and the casts between int and uint32_t on the two sides undo each
// other.
fenlow_result FenlowGetElementUIDImp(fenlow_element* e, uint32_t* out) {
    if (!out) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    *out = uint32_t(own(e).uid());
    return FENLOW_OK;
}

fenlow_result FenlowGetElementByUIDImp(fenlow_window window, uint32_t uid, fenlow_element** out) {
    if (!out) return FENLOW_BAD_PARAMETER;
    const called_window called(window);
    if (!called) return FENLOW_NO_WINDOW;
    auto find = [](view& v, int uid) { return v.root() ? of_host(v.root()->find_by_uid(uid)) : nullptr; };
    // A call that did not run, a view without a root and an unknown uid all end as null here,
    // hence as FENLOW_FAILED with `out` untouched.
    fenlow_element* found = called.call(find, int(uid)).value_or(nullptr);
    if (found) *out = found;
    return found ? FENLOW_OK : FENLOW_FAILED;
}

// ---- On the element's own thread

fenlow_result FenlowGetParentElementImp(fenlow_element* e, fenlow_element** out) {
    if (!out) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    // The thread is checked by an assert only, so keeping to it is the caller's duty. An element
    // that isn't connected gets a null parent and FENLOW_OK.
    assert(is_here(own(e)));
    *out = own(e).is_connected() ? of_host(parent_of(own(e))) : nullptr;
    return FENLOW_OK;
}

fenlow_result FenlowGetChildrenCountImp(fenlow_element* e, uint32_t* count) {
    if (!count) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    // A framed page counts as one more child, beside the elements.
    assert(is_here(own(e)));
    *count = uint32_t(own(e).element_count() + (framed_page(own(e)) ? 1 : 0));
    return FENLOW_OK;
}

fenlow_result FenlowGetNthChildImp(fenlow_element* e, uint32_t index, fenlow_element** out) {
    if (!out) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    assert(is_here(own(e)));
    // The index is capped before the cast: 0xFFFFFFFF would otherwise turn into -1.
    element* found = own(e).element_at(int(std::min(index, uint32_t(INT32_MAX))));
    // The framed page stands in at index 0, and only when no element is found there.
    if (!index && !found) found = framed_page(own(e));
    if (!found) return FENLOW_BAD_PARAMETER;
    *out = of_host(found);
    return FENLOW_OK;
}

fenlow_result FenlowGetElementIndexImp(fenlow_element* e, uint32_t* index) {
    if (!index) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    assert(is_here(own(e)));
    *index = uint32_t(own(e).get_element_index());
    return FENLOW_OK;
}

fenlow_result FenlowGetElementTypeImp(fenlow_element* e, const char** name) {
    if (!name) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    // Hosts keep them for as long as the process lives.
    static std::mutex lock;
    // The map is never freed, and its nodes stay put when it grows, so a pointer handed out once
    // remains good. Names are added on first use, one for each tag.
    static auto& names = *new std::unordered_map<int, tool::string>;
    // Elements of several threads may ask at once, and they share the one map.
    std::lock_guard guard(lock);
    *name = names.try_emplace(own(e).tag, html::tag::name_of_id(own(e).tag)).first->second.c_str();
    return FENLOW_OK;
}

fenlow_result FenlowGetElementTypeCBImp(fenlow_element* e, fenlow_text_receiver receiver, void* parameter) {
    if (!receiver) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    const tool::string name = html::tag::name_of_id(own(e).tag);
    // The text belongs to this call. A receiver that wants to keep it must copy it before
    // returning.
    receiver(name.c_str(), uint32_t(name.length()), parameter);
    return FENLOW_OK;
}
