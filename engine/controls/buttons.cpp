#include "controls/buttons.h"

#include "dom/element.h"

namespace html::behavior {

// <input type=button value=…> has its caption in an attribute.
bool button::attached(view& v, element& e) {
    const tool::ustring& caption = e.get_attribute(attr::value);
    if (e.tag != tag::input || e.child_count() || caption.is_empty()) return true;
    tool::handle<element> label = new element(tag::text);
    label->append_child(new text(caption));
    e.append_child(label, &v);
    return true;
}

}  // namespace html::behavior
