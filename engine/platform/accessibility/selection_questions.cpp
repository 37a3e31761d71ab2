// What is chosen in a list.
#include "dom/element_values.h"
#include "platform/accessibility/page_objects.h"
#include "view/accessibility/navigation.h"
#include "view/accessibility/states.h"

namespace atk {

namespace {

using namespace html::accessibility;
using html::element, html::element_state;
using place = page_object::place;

bool is_chosen(html::view& v, element& e) { return states_of(v, e).own.has(element_state::selected); }

// The selector only gathers candidates. is_option and is_chosen decide, so an element that merely
// carries the attribute is left out. The handles keep the elements while a caller works through
// them.
std::vector<tool::handle<element>> chosen_in(AtkSelection* o) {
    std::vector<tool::handle<element>> all;
    const place at = page_object::of(o).now();
    if (!at) return all;
    for (const tool::handle<element>& e : at.e->select_all(u":checked, [aria-selected=true]")) {
        if (html::is_option(*e) && is_chosen(*at.view, *e)) all.push_back(e);
    }
    return all;
}

// Null for an index outside the children, and also for a child that is a text, since its place has
// no element.
element* child_at(AtkSelection* o, int index) {
    const auto& children = page_object::of(o).children();
    const bool is_there = index >= 0 && size_t(index) < children.size();
    return is_there ? page_object::of(children[size_t(index)].get()).now().e : nullptr;
}

void init(void* made, void*) {
    auto& i = *static_cast<AtkSelectionIface*>(made);
    i.get_selection_count = [](AtkSelection* o) { return int(chosen_in(o).size()); };
    // Here the index counts the chosen ones, while in the two calls below it counts the children:
    // index 1 means the second chosen option here and the second child there. The caller gets a
    // reference of its own.
    i.ref_selection = [](AtkSelection* o, int index) {
        const auto all = chosen_in(o);
        if (index < 0 || size_t(index) >= all.size()) return static_cast<AtkObject*>(nullptr);
        return static_cast<AtkObject*>(functions().g_object_ref(page_object::of(*all[size_t(index)])));
    };
    i.is_child_selected = [](AtkSelection* o, int index) -> gboolean {
        element* const e = child_at(o, index);
        return e && is_chosen(*e->view(), *e);
    };
    i.add_selection = [](AtkSelection* o, int index) -> gboolean {
        element* const e = child_at(o, index);
        return e && press(*e->view(), *e);
    };
}

}  // namespace

// Has to run before the first object of the type is made, as GLib refuses new interfaces once the
// class is set up.
void add_selection_questions(GType type) {
    const GInterfaceInfo info{.interface_init = init};
    functions().g_type_add_interface_static(type, functions().atk_selection_get_type(), &info);
}

}  // namespace atk
