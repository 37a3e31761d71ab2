// Trees: lists whose options hold others, which open and close.
#pragma once

#include "controls/lists/select_list.h"

namespace html::behavior {

// An option with others in it is a node. Its first element is its caption, and who sees it closed sees nothing else.
class atree : public select_ctl {
public:
    bool handle_key(view&, element&, event_key&) override;

protected:
    // By the keyboard, the cursor goes along. Each answers whether anything has happened.
    virtual bool expand(view&, element& list, element& item, bool by_keyboard) = 0;
    virtual bool collapse(view&, element& list, element& item, bool by_keyboard) = 0;
    static void open(view&, element& node, bool on);

    bool set_current_item(view&, element& list, element& item, unsigned modifiers, bool also_check) override;

    tool::weak_handle<element> clicked_node_;  // by its icon, since there is this current item

private:
    void find_start(view&, element& list, bool needs_one);
};

// Its items are the captions of the nodes, and the options without others.
class tree_ctl final : public atree {
public:
    tool::string name() const override { return "tree"; }

    bool handle_mouse(view&, element&, event_mouse&) override;

protected:
    bool is_item(view&, const element& list, const element&) const override;
    element& item_of_option(element& option) const override;
    bool on_item_mouse(view&, element& list, event_mouse&, element& item) override;
    bool expand(view&, element& list, element& item, bool by_keyboard) override;
    bool collapse(view&, element& list, element& item, bool by_keyboard) override;

private:
    bool toggle(view&, element& list, element* item, bool by_keyboard);
};

// Its items are all options, whether they hold others or not.
class tree_view_ctl : public atree {
public:
    tool::string name() const override { return "tree-view"; }
    int control_type() const override { return 41; }

    bool handle_mouse(view&, element&, event_mouse&) override;

protected:
    bool is_item(view&, const element& list, const element&) const override;
    bool on_item_mouse(view&, element& list, event_mouse&, element& item) override;
    bool expand(view&, element& list, element& item, bool by_keyboard) override;
    bool collapse(view&, element& list, element& item, bool by_keyboard) override;
};

}  // namespace html::behavior
