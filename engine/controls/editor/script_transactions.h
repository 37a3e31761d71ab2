// Scripts change an edited text in one step, in a function that they give to an editor's `update`.
#pragma once

#include "controls/editor/rich_text_editor.h"

namespace html::behavior {

// What that function gets: "Transaction" in scripts. All of it is one step when the function returns true, and is taken
// back otherwise; scripts may keep the object, but it does nothing any more.
class transact_ctx final : public tool::resource_x<transact_ctx> {
public:
    transact_ctx(view&, htmlarea_ctl&, range_action&);
    ~transact_ctx() override;
    std::string_view class_name() const override { return "html.transact_ctx"; }
    void close() { entry_ = nullptr; }

    // Places are a node and an offset in it; scripts get them as [node, offset], ranges as four items. What can't be
    // done is an error text, and has changed nothing.
    tool::value set_attribute(element&, tool::chars name, const tool::ustring* value);  // null removes it
    tool::value set_tag(element&, tool::chars name);
    tool::value set_text(node*, tool::wchars);
    tool::value set_inner_html(element&, tool::chars markup);
    tool::value insert_html(node*, int offset, tool::chars markup);
    tool::value insert_text(node*, int offset, tool::wchars);
    tool::value insert_node(node*, int offset, node&);
    tool::value delete_selection();
    tool::value delete_range(node*, int start, node*, int end);
    tool::value delete_node(node&);
    tool::value collapse_selection();
    tool::value split(node*, int offset, element& up_to);
    tool::value wrap(node*, int start, node*, int end, element&);
    tool::value unwrap(element&);
    tool::value exec_command(const tool::ustring& name, const tool::value& parameter);
    tool::value last_position() const;

private:
    template <class Change>
    tool::value change(Change&&);
    bool is_text_of_editor(const node&) const;
    bookmark place(node*, int offset) const;
    void take_from_its_place(node&);
    bookmark insert_markup(const bookmark&, tool::chars markup);

    const tool::handle<view> view_;
    const tool::handle<ctl> keep_;
    htmlarea_ctl& editor_;
    range_action* entry_;  // null once the function has returned
    bookmark last_;
};

// Answers what the function did, as a truth value, or its error.
tool::value update_by_script(view&, htmlarea_ctl&, const tool::value& function, const tool::ustring& name);

}  // namespace html::behavior
