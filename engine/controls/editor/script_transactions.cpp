/*
 * Runs a script's function as one step in an editor's history. update_by_script() opens the
 * transaction, hands the function a transact_ctx and closes that object before the transaction
 * ends. The methods that change something do their work inside change(), which turns a thrown
 * tool::error into an error value and takes back what the failed call had done. Nodes and offsets
 * from scripts are checked by place() or is_text_of_editor() first. Many methods leave their place
 * in last_, which last_position() answers.
 */
#include "controls/editor/script_transactions.h"

#include "controls/editor/commands/markup_paste.h"
#include "controls/editor/commands/span_formatting.h"
#include "controls/editor/core/positions.h"
#include "controls/editor/core/range_deletion.h"
#include "controls/editor/core/text_actions.h"
#include "controls/editor/core/tree_actions.h"
#include "foundation/error.h"
#include "view/document_events.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// An invalid place answers an empty value, not a pair.
tool::value to_value(const bookmark& at) {
    tool::value pair = tool::value::make_array();
    if (!at.is_valid()) return {};
    pair.append(tool::value::make_resource(at.node.get()));
    pair.append(at.normalized().linear());
    return pair;
}

// An error is a string whose units mark it as one, so an ordinary text that a function returns
// isn't taken for a failure.
bool is_error(const tool::value& v) { return v.is_string() && v.units() == tool::value::error; }

// A script's or a program's.
bool is_function(const tool::value& v) {
    constexpr uint32_t script_function = 4;
    // Other script objects have other units and are refused.
    return v.get_native_function() || (v.get_script_object() && v.units() == script_function);
}

// Unlike the overload for one place this doesn't test for validity, so callers must pass a range
// that is set.
tool::value to_value(const bookmark_range& range) {
    tool::value all = tool::value::make_array();
    for (const bookmark* end : {&range.start, &range.end}) {
        all.append(tool::value::make_resource(end->node.get()));
        all.append(end->normalized().linear());
    }
    return all;
}

}  // namespace

// ---- What all changes share

transact_ctx::transact_ctx(view& v, htmlarea_ctl& editor, range_action& entry)
    : view_(&v), keep_(&editor), editor_(editor), entry_(&entry) {}
transact_ctx::~transact_ctx() = default;

// Makes one call happen wholly or not at all. The size of the entry is noted first; if the entry
// held 5 steps and the call added 2 before it threw, it goes back to 5. Earlier changes of the
// same function stay, and the script goes on with an error value. Other kinds of exceptions pass
// through.
template <class Change>
tool::value transact_ctx::change(Change&& make) {
    // Guards the uses of entry_, which is null after close(). Code that dereferences it must
    // therefore run inside a change.
    if (!entry_) return tool::value::make_error("the transaction has ended");
    const int before = entry_->size();
    try {
        return make();
    } catch (const tool::error& e) {
        entry_->revert_to(*view_, before);
        return tool::value::make_error(e.what());
    }
}

// The root itself doesn't count, so its tag, attributes and content can't be changed by these
// methods, although place() accepts it as somewhere to insert.
bool transact_ctx::is_text_of_editor(const node& n) const {
    return editor_.root() && n.is_connected() && n.is_descendant_of(*editor_.root());
}

// Answers an invalid bookmark for a null node or one outside the editor, which callers must test.
// Offsets are cut to what the node holds, children or characters: in the text "abc" 99 becomes 3
// and -1 becomes 0.
bookmark transact_ctx::place(node* n, int offset) const {
    const element* root = editor_.root();
    if (!n || !root || !n->is_connected() || !n->is_descendant_of(*root, true)) return {};
    const element* e = n->as_element();
    return {n, std::clamp(offset, 0, e ? e->child_count() : int(n->chars().length()))};
}

// A node can stand in one place only; it comes back when all this is taken back.
void transact_ctx::take_from_its_place(node& n) {
    // Throws, so it must be called inside change(). A node without a parent, such as a newly made
    // one, needs no step of its own.
    if (!may_move(n, *editor_.root()))
        throw tool::error("what a stranger's page holds can't be moved out of it: use cloneNode()");
    if (n.parent()) behavior::delete_node(*view_, *entry_, n);
}

// ---- Elements and nodes

tool::value transact_ctx::set_attribute(element& e, tool::chars name, const tool::ustring* value) {
    return change([&]() -> tool::value {
        if (!is_text_of_editor(e)) throw tool::error("invalid node");
        change_attr(*view_, *entry_, e, attr::id_of_name(name), value ? std::optional(*value) : std::nullopt);
        return true;
    });
}

tool::value transact_ctx::set_tag(element& e, tool::chars name) {
    return change([&]() -> tool::value {
        // An unknown tag name has a negative id and is refused like a wrong node.
        const int tag = tag::id_of_name(name);
        if (!is_text_of_editor(e) || tag < 0) throw tool::error("invalid node");
        morph_element(*view_, *entry_, e, tag);
        return true;
    });
}

tool::value transact_ctx::set_text(node* n, tool::wchars words) {
    return change([&]() -> tool::value {
        if (!n || !is_text_of_editor(*n)) throw tool::error("invalid node");
        // A comment is left as it is, which answers false and is no error.
        if (n->is_comment()) return false;
        element* e = n->as_element();
        if (!e) {
            replace_text(*view_, *entry_, static_cast<text&>(*n), 0, int(n->chars().length()), words);
            return true;
        }
        // An element loses all its children and gets a single text instead. With empty words it
        // stays without children, so no empty text node is made.
        delete_nodes_range(*view_, *entry_, *e, 0, e->child_count());
        if (!words.is_empty()) behavior::insert_node(*view_, *entry_, *e, 0, new text(words));
        return true;
    });
}

tool::value transact_ctx::insert_node(node* n, int offset, node& fresh) {
    return change([&]() -> tool::value {
        last_ = place(n, offset);
        // A node can't be put into itself or into something it holds.
        if (!last_.is_valid() || last_.node->is_descendant_of(fresh, true))
            throw tool::error("invalid insert position");
        element* e = last_.node->as_element();
        if (!e) return to_value(last_);
        // Once taken out of its parent, the node may have no other owner.
        const tool::handle<node> keep(&fresh);
        // The neighbour is remembered, not the offset, because taking the node out can shift its
        // siblings. Moving A to offset 2 in A B C finds C; without A, C has index 1, and inserting
        // there gives B A C. The plain offset would give B C A.
        const node* next = last_.linear() < e->child_count() ? e->children()[size_t(last_.linear())].get() : nullptr;
        // The node already stands there. Going on would use it as its own neighbour after it had
        // been taken out.
        if (next == &fresh) return to_value(last_);
        take_from_its_place(fresh);
        last_ = {e, next ? next->index() : e->child_count()};
        behavior::insert_node(*view_, *entry_, *e, last_.pos, keep);
        return to_value(last_);
    });
}

tool::value transact_ctx::delete_node(node& n) {
    return change([&]() -> tool::value {
        if (!is_text_of_editor(n)) throw tool::error("invalid node");
        // Asked before the deletion, while the node still has a parent.
        last_ = n.position_in_parent(false);
        behavior::delete_node(*view_, *entry_, n);
        return true;
    });
}

// ---- Markup and text

bookmark transact_ctx::insert_markup(const bookmark& at, tool::chars markup) {
    const tool::bytes utf8(reinterpret_cast<const tool::byte*>(markup.data()), markup.length());
    // Cleared so that the caret of an earlier change can't be answered as the result of this one.
    // If the insertion sets none, the place returned is invalid.
    entry_->caret = {};
    behavior::insert_html(*view_, editor_, *entry_, {at, at}, utf8);
    return entry_->caret;
}

tool::value transact_ctx::set_inner_html(element& e, tool::chars markup) {
    return change([&]() -> tool::value {
        if (!is_text_of_editor(e)) throw tool::error("invalid node");
        delete_nodes_range(*view_, *entry_, e, 0, e.child_count());
        return to_value(insert_markup(e.start_position(), markup));
    });
}

tool::value transact_ctx::insert_html(node* n, int offset, tool::chars markup) {
    return change([&]() -> tool::value {
        last_ = place(n, offset);
        if (!last_.is_valid()) throw tool::error("invalid insertion position");
        last_ = insert_markup(last_, markup);
        return to_value(last_);
    });
}

tool::value transact_ctx::insert_text(node* n, int offset, tool::wchars words) {
    return change([&]() -> tool::value {
        last_ = place(n, offset);
        if (!last_.is_valid()) throw tool::error("invalid insertion position");
        behavior::insert_text(*view_, *entry_, last_, words);
        return to_value(last_);
    });
}

// ---- Ranges

tool::value transact_ctx::delete_selection() {
    return change([&]() -> tool::value {
        last_ = behavior::delete_range(*view_, editor_, *entry_, editor_.get_anchor(), editor_.get_caret());
        view_->flush_updates();
        // The caret goes to where the deleted text was. delete_range() below leaves selecting to
        // the script.
        editor_.select(*view_, last_);
        return to_value(last_);
    });
}

tool::value transact_ctx::delete_range(node* from, int start, node* to, int end) {
    return change([&]() -> tool::value {
        const bookmark first = place(from, start), last = place(to, end);
        if (!first.is_valid() || !last.is_valid()) throw tool::error("invalid range");
        last_ = behavior::delete_range(*view_, editor_, *entry_, first, last);
        return to_value(last_);
    });
}

// Keeps the caret and drops the anchor. Without a valid caret nothing is selected and the answer
// is an empty value.
tool::value transact_ctx::collapse_selection() {
    return change([&]() -> tool::value {
        last_ = editor_.get_caret();
        if (last_.is_valid()) editor_.select(*view_, last_);
        return to_value(last_);
    });
}

tool::value transact_ctx::split(node* n, int offset, element& up_to) {
    return change([&]() -> tool::value {
        const bookmark at = place(n, offset);
        // The call of place() serves as a test that up_to is connected and lies in the editor; its
        // root is allowed.
        const bool is_inside = at.is_valid() && at.is_inside(up_to) && place(&up_to, 0).is_valid();
        if (!is_inside) throw tool::error("invalid split position");
        // The answer is a place among the children of up_to, not in the node that was split.
        last_ = {&up_to, split_up_to(*view_, *entry_, at, up_to)};
        return to_value(last_);
    });
}

tool::value transact_ctx::wrap(node* from, int start, node* to, int end, element& wrapper) {
    return change([&]() -> tool::value {
        bookmark_range range{place(from, start), place(to, end)};
        if (!range.start.is_valid() || !range.end.is_valid()) throw tool::error("invalid range");
        // Scripts may give the two ends in either order.
        if (bookmark::compare(range.start, range.end) > 0) std::swap(range.start, range.end);
        // A wrapper that holds an end of the range would have to go into itself.
        if (range.start.is_inside(wrapper) || range.end.is_inside(wrapper)) throw tool::error("wrap failure");
        const tool::handle<element> keep(&wrapper);
        take_from_its_place(wrapper);
        range = wrap_range(*view_, *entry_, range, keep);
        // By now the wrapper may have been taken from its old place. Throwing makes change() put
        // it back.
        if (!range.start.is_valid()) throw tool::error("wrap failure");
        return to_value(range);
    });
}

tool::value transact_ctx::unwrap(element& e) {
    return change([&]() -> tool::value {
        if (!is_text_of_editor(e)) throw tool::error("invalid node");
        // With no children there is nothing to leave behind, so the element is deleted and no
        // range is answered.
        if (!e.has_children()) return behavior::delete_node(*view_, *entry_, e), tool::value();
        // Held before unwrapping, since the element can't be asked for them afterwards. The
        // answered range runs from the first to the last of them.
        const tool::handle<node> first = e.children().front(), last = e.children().back();
        unwrap_element(*view_, *entry_, e);
        return to_value(bookmark_range{first_place(*first), last_place(*last)});
    });
}

// ---- The rest

tool::value transact_ctx::exec_command(const tool::ustring& name, const tool::value& parameter) {
    return change([&]() -> tool::value {
        element* control = editor_.control();
        // A command that answers false hasn't thrown, so change() takes nothing back.
        return control && html::exec_command(*view_, *control, *control, name, parameter);
    });
}

tool::value transact_ctx::last_position() const { return to_value(last_); }

tool::value update_by_script(view& v, htmlarea_ctl& editor, const tool::value& function, const tool::ustring& name) {
    // Without a function no transaction is opened, and the answer is an empty value.
    if (!is_function(function)) return {};
    tool::value answer;
    // The function may remove the editor from its page, so it is kept until the transaction is
    // over.
    const tool::handle<ctl> keep(&editor);
    editor.history.run_transaction(v, name, [&](range_action& entry) {
        const tool::handle<transact_ctx> changes = new transact_ctx(v, editor, entry);
        const tool::value given = tool::value::make_resource(changes.get());
        answer = function.call({}, {&given, 1});
        // The script may still hold the object, while the entry belongs to the transaction. From
        // here on its methods find no entry to change.
        changes->close();
        // Errors are ruled out first, so that an error text can't count as a true answer and keep
        // the step.
        return !is_error(answer) && answer.to_bool();
    });
    return is_error(answer) ? answer : tool::value(answer.to_bool());
}

}  // namespace html::behavior
