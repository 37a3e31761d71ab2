// NodeIterator: a walk over the nodes below a root, past a mask and a filter.
#pragma once

#include "dom/node.h"
#include "script/dom/iterators.h"

namespace qjs {

extern const script_class node_iterator_class;

constexpr int show_all_nodes = 0x0FFFFFFF;

// A null root has no nodes.
class node_iterator final : public tool::resource_x<node_iterator> {
public:
    node_iterator(const xcontext&, html::node* root, int what_to_show, JSValueConst filter);

    ~node_iterator() override;

    html::node* step(const xcontext&, bool forwards);  // null at the end; a further step begins anew
    html::node* root() const { return root_.get(); }
    html::node* reference_node() const { return visited_.get(); }
    int what_to_show() const { return what_to_show_; }
    JSValueConst filter() const { return filter_.get(); }
    void mark(JSRuntime*, JS_MarkFunc*) const;

private:
    html::node* walk(bool forwards);
    bool is_accepted(const xcontext&, html::node&);

    const tool::handle<html::node> root_;
    const int what_to_show_;
    const hvalue filter_, accept_;
    tool::handle<html::node> current_, visited_;
    bool passes_content_ = false;
};

// With NodeFilter and its constants.
void declare_node_iterator(JSContext*);

}  // namespace qjs
