// What assistive programs hold of a page: one lasting object for each node that somebody has seen. It answers from the
// page as that is at the moment.
#pragma once

#include "platform/accessibility/atk_library.h"
#include "view/accessibility/states.h"
#include "view/view.h"

#include <string>
#include <vector>

namespace atk {

class page_object {
public:
    // Borrowed; it is made for the first question.
    static AtkObject* of(html::node&);
    static page_object* find(const html::node&);  // null when nobody has seen the node
    static page_object& of(void* atk_object);     // one of ours
    static void content_changed();                // lists of children are asked for anew
    static void forget_gone();                    // after telling that they are
    static void tell_focus(html::element*);

    page_object(AtkObject* self, html::node&);

    // The node and its view while it stands in the page.
    struct place {
        tool::handle<html::node> node;
        tool::handle<html::view> view;
        html::element* e = nullptr;  // null for a text
        explicit operator bool() const { return bool(view); }
    };
    place now() const;

    const std::vector<AtkObject*>& children();
    int index_in_parent();
    void tell_state();  // what has changed since the last time
    void tell_content();
    void tell_text();
    void tell_selection();

    AtkObject* const self;
    std::string name, description, shortcut;  // ATK borrows them

private:
    tool::weak_handle<html::element> element_;
    tool::handle<html::node> text_;  // instead
    std::vector<AtkObject*> children_;
    int children_known_ = -1, index_ = -1;
    // As somebody may have read it.
    html::accessibility::state_set told_state_;
    std::u32string told_text_;
    bool had_selection_ = false;
};

// The kind of object for a node, with what can be asked of it: registered with the type system on first use.
GType type_for(html::node&);
void add_text_questions(GType), add_value_questions(GType), add_place_questions(GType), add_action_questions(GType);

AtkStateSet* atk_states(const page_object::place&, const html::accessibility::state_set&);

std::string to_utf8(tool::wchars);

}  // namespace atk
