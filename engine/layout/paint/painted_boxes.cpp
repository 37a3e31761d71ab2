/*
 * Puts off dropping the layout of elements while a script paints: hold collects them, and the end
 * of the outermost painting drops them and asks for a new layout.
 */
#include "layout/paint/painted_boxes.h"

#include "foundation/scope.h"
#include "view/view.h"

#include <utility>

namespace html {

painted_boxes::~painted_boxes() {
    if (--depth) return;
    // The list is emptied before the loop, so that nothing added meanwhile disturbs it.
    for (const tool::handle<element>& e : std::exchange(dropped, {})) {
        e->drop_layout();
        if (view* v = e->view()) v->request_full_relayout(*e);
    }
}

bool painted_boxes::ask_script(element& e, painted_layer layer, gool::graphics& g, gool::point origin) {
    if (!script_links::current) return false;
    tool::auto_state calling(calls_script, true);
    return script_links::current->paint(e, layer, g, origin);
}

bool painted_boxes::hold(element& e) {
    if (!calls_script) return false;
    dropped.push(&e);
    return true;
}

}  // namespace html
