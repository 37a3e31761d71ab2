#include "controls/editor/commands/markup_paste.h"

#include "controls/editor/commands/markup_fragment.h"
#include "controls/editor/commands/new_lines.h"
#include "controls/editor/commands/paragraph_breaks.h"
#include "controls/editor/commands/paste_cleaning.h"
#include "controls/editor/commands/pasted_cells.h"
#include "controls/editor/commands/text_insertion.h"
#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/positions.h"
#include "controls/editor/core/text_actions.h"
#include "controls/editor/core/tree_actions.h"
#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/markup.h"
#include "foundation/text_convert.h"
#include "graphics/image.h"
#include "platform/exchange/own_copies.h"
#include "view/events/event_records.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// Asks of a page, which may take over. Their source is what is about to come.
constexpr int paste_image_code = 141, paste_html_code = 143;

using node_list = tool::array<tool::handle<node>>;

// The items that the nodes are, or that their only list has; none when there is more among them.
node_list find_items(const node_list& nodes) {
    node_list items;
    for (const tool::handle<node>& n : nodes) {
        const element* e = n->as_element();
        if (n->is_space()) continue;
        if (!e || !items.is_empty()) {
            if (!e || e->tag != tag::li || items.back()->as_element()->tag != tag::li) return {};
            items.push(n);
        } else if (e->tag == tag::li) {
            items.push(n);
        } else if (is_list(*e) && nodes.size() == 1) {
            items = node_list(e->children());
            items.remove_if([](const tool::handle<node>& item) { return !item->is_element(); });
        } else {
            return {};
        }
    }
    return items;
}

// Rows that come without their table get one of their own.
node_list with_tables(const node_list& nodes) {
    node_list all;
    element* table = nullptr;
    for (const tool::handle<node>& n : nodes) {
        const tag::kind kind = n->is_element() ? tag::get_kind(n->as_element()->tag) : tag::kind::none;
        if (kind == tag::kind::table_body || kind == tag::kind::table_row) {
            if (!table) all.push(table = new element(tag::table));
            table->append_child(n);
        } else {
            if (!n->is_space()) table = nullptr;
            all.push(n);
        }
    }
    return all;
}

class fragment_inserter {
public:
    fragment_inserter(view& v, editing_ctx& editor, range_action& entry)
        : view_(v), editor_(editor), root_(*editor.root()), entry_(entry) {}

    bool insert(const node_list& nodes, const bookmark& at) {
        const tool::handle<element> block = editor_.block_of_position(view_, at);
        const tool::handle<element> item = find_item_around(*block, root_);
        const node_list items = item && is_list(*item->parent()) ? find_items(nodes) : node_list();
        if (!items.is_empty()) return insert_items(items, *item, at);
        if (!std::all_of(nodes.begin(), nodes.end(), [](const auto& n) { return is_inline_node(*n); }))
            return insert_blocks(nodes, at);
        return insert_inline(nodes, at).is_valid() && join_ends(nodes);
    }

    // Text that was copied from within a line to within another one joins those that it comes to.
    bool insert_lines(fragment copied, const bookmark& at) {
        const auto open = [&](const tool::handle<node>& paragraph) {
            element& e = *paragraph->as_element();
            const node_list content(e.children());
            e.remove_children(0, e.child_count());
            return content;
        };
        node_list &nodes = copied.nodes, before, behind;
        const bool are_two = copied.begins_in_line && copied.ends_in_line && nodes.size() == 2;
        if (copied.ends_in_line) behind = open(nodes.pop());
        if (copied.begins_in_line && !nodes.is_empty()) before = open(nodes[0]), nodes.remove(0);
        if (are_two) {
            const bookmark place = is_blank(before) ? at : insert_inline(before, at);
            if (!place.is_valid() || !insert_break_at(view_, editor_, entry_, {place, place})) return false;
            return is_blank(behind) || insert_inline(behind, entry_.caret).is_valid();
        }
        before.push_range(with_tables(nodes));
        before.push_range(behind);
        return !before.is_empty() && insert(before, at);
    }

    bool insert_rows(const node_list& nodes, const bookmark& at) {
        node_list rows;
        for (const tool::handle<node>& n : nodes) {
            const element* e = n->as_element();
            element* first = e ? e->find_by_tag(tag::tr, true) : nullptr;
            for (element* row = first; row; row = row->next_element()) rows.push(row);
            if (first) break;
        }
        if (rows.is_empty()) return false;
        const tool::handle<element> row = at.node->as_element();
        put(*row->parent(), row->index() + row->is_at_end(at), rows);
        return true;
    }

private:
    void put(element& around, int index, const node_list& nodes) {
        for (const tool::handle<node>& n : nodes) {
            if (n->parent()) n->remove();
            if (element* e = n->as_element()) fill_empty_paragraphs(*e);
        }
        insert_nodes(view_, entry_, around, index, nodes);
        entry_.caret = last_place(*nodes.back());
    }

    bool insert_items(const node_list& items, element& item, const bookmark& at) {
        const tool::handle<element> list = item.parent();
        if (is_empty_paragraph(item)) {
            put(*list, item.index(), items);
            delete_node(view_, entry_, item);
        } else {
            put(*list, split_up_to(view_, entry_, at, *list), items);
        }
        return true;
    }

    // Where formats go on in what has come, they are one again.
    bool join_ends(const node_list& nodes) {
        if (!has_formats(nodes)) return true;
        const tool::handle<element> around = nodes.front()->parent();
        const int index = nodes.front()->index();
        const tool::handle<node> next = nodes.back()->next_sibling();
        merge_at_boundary(view_, entry_, *around, index, true);
        entry_.caret = merge_at_boundary(view_, entry_, *around, next ? next->index() : around->child_count(), false);
        return true;
    }

    static bool has_formats(const node_list& nodes) {
        return std::any_of(nodes.begin(), nodes.end(), [](const tool::handle<node>& n) { return is_format(*n); });
    }

    // Answers the place behind them. What brings formats looks as it did: those around the place end there.
    bookmark insert_inline(const node_list& nodes, const bookmark& where) {
        const bookmark at = make_line(view_, entry_, where, root_);
        if (!at.is_valid()) return {};
        tool::handle<element> around = at.node->as_element() ? at.node->as_element() : at.node->parent();
        while (around != &root_ && is_format(*around) && has_formats(nodes)) around = around->parent();
        put(*around, split_up_to(view_, entry_, at, *around), nodes);
        relieve_spaces_around(view_, entry_, *nodes.front(), *nodes.back());
        return nodes.back()->position_in_parent(true);
    }

    // Text before the first block goes on in the paragraph, and text behind the last one in the rest of that.
    bool insert_blocks(const node_list& nodes, bookmark at) {
        int first = 0, last = nodes.size();
        while (is_inline_node(*nodes[first])) ++first;
        while (is_inline_node(*nodes[last - 1])) --last;
        const node_list before(nodes.to_slice().sub_range(0, first)),
            behind(nodes.to_slice().sub_range(last, nodes.size()));
        if (!is_blank(before)) at = insert_inline(before, at);
        const element* around = at.is_valid() ? at.node->as_element() : nullptr;
        if (around && holds_only_parts(*around)) at = make_line(view_, entry_, at, root_);
        if (!at.is_valid()) return false;

        at = hold_loose_text(view_, editor_, entry_, at);
        const tool::handle<element> block = editor_.block_of_position(view_, at);
        const bool replaces =
            can_be_parted(*block, root_) && !is_item(*block) && is_empty_paragraph(*block) && is_blank(before);
        tool::handle<element> holder = replaces ? block->parent() : block.get();
        while (!replaces && holder != &root_ && tag::get_content_model(holder->tag) == tag::content_model::inlines)
            holder = holder->parent();
        const int count = holder->child_count();
        const int index = replaces ? block->index() : split_up_to(view_, entry_, at, *holder);
        const bool is_parted = holder != block && !replaces && holder->child_count() > count;
        node_list blocks = with_paragraphs(nodes.to_slice().sub_range(first, last));
        put(*holder, index, blocks);
        if (replaces) delete_node(view_, entry_, *block);
        const int end = index + blocks.size();
        const node* const next = end < holder->child_count() ? holder->children()[size_t(end)].get() : nullptr;
        const bool is_before = !replaces && next == block && !is_blank(behind);  // all of the paragraph is the rest
        const tool::handle<element> rest =
            is_parted || is_before ? holder->children()[size_t(end)]->as_element() : nullptr;
        if (!is_blank(behind))
            rest ? put(*rest, 0, behind) : put(*holder, end, with_paragraphs(behind));
        else if (rest && is_empty_paragraph(*rest))
            delete_node(view_, entry_, *rest);
        return true;
    }

    // Loose text doesn't stand between blocks.
    static node_list with_paragraphs(tool::slice<tool::handle<node>> nodes) {
        node_list blocks;
        tool::handle<element> paragraph;
        for (const tool::handle<node>& n : nodes) {
            if (!is_inline_node(*n)) {
                paragraph = nullptr;
                blocks.push(n);
            } else if (paragraph || !n->is_space()) {
                if (!paragraph) blocks.push(paragraph = new element(tag::p));
                paragraph->append_child(n);
            }
        }
        return blocks;
    }

    view& view_;
    editing_ctx& editor_;
    const element& root_;
    range_action& entry_;
};

// A page that is never shown: nothing that it names is loaded, and none of its scripts run.
tool::handle<document> read_page(tool::bytes utf8, const tool::string& url) {
    const tool::handle<document> page = new document(url);
    page->scripts_enabled = false;
    parse_markup(*page, utf8, {url, "utf-8"});
    return page;
}

bool insert_page(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected, element& page) {
    const bookmark& start = selected.start;
    const element* around = start.is_valid() ? start.node->as_element() : nullptr;
    const bool in_list =
        start.is_valid() &&
        find_item_around(around ? const_cast<element&>(*around) : *start.node->parent(), *editor.root());
    const element& root = *editor.root();
    const element* only = root.child_count() == 1 ? root.children()[0]->as_element() : nullptr;
    fragment copied = take_fragment(page, {.in_list = in_list,
                                           .in_pre = start.is_valid() && is_in_pre(v, start),
                                           .in_cell = start.is_valid() && find_cell_within(*start.node, root),
                                           .in_empty_text = only && only->is_synthetic() && is_empty_paragraph(*only)});
    node_list& nodes = copied.nodes;
    auto ends_nothing = [](const node& n) {
        return n.is_space() || (n.as_element() && n.as_element()->tag == tag::br);
    };
    // A space between words that somebody has copied isn't one that merely stands in the markup.
    auto parts_words = [&] {
        const tool::wchars space = nodes.back()->is_text() ? nodes.back()->chars() : tool::wchars();
        return !space.is_empty() && !space.contains(u'\n') && is_inline_node(*nodes[nodes.size() - 2]);
    };
    while (nodes.size() > 1 && ends_nothing(*nodes.back()) && !parts_words()) nodes.pop();
    if (nodes.is_empty() || is_blank(nodes)) return false;
    fragment_inserter inserter(v, editor, entry);
    const bookmark at = replace_selection(v, editor, entry, selected);
    if (!at.is_valid()) return false;
    const element* cell = find_cell_within(*at.node, root);
    const auto rows = cell ? find_plain_rows(nodes) : tool::array<tool::handle<element>>();
    if (!rows.is_empty() && fill_cells(v, entry, *cell, rows)) return true;
    const bool is_beside_cells = at.node->is_element() && at.node->as_element()->tag == tag::tr;
    return is_beside_cells ? inserter.insert_rows(nodes, at) : inserter.insert_lines(std::move(copied), at);
}

tool::handle<element> element_at(const editing_ctx& editor, const bookmark& at) {
    if (!at.is_valid()) return editor.root();
    return at.node->as_element() ? at.node->as_element() : at.node->parent();
}

// Everything stays as it was written but for what runs, and addresses lead where they led.
void take_over(element& page, const tool::string& from, const tool::string& to) {
    tool::array<tool::handle<element>> scripts;
    element_walker walk(page);
    while (element* e = walk.next()) {
        if (e->tag == tag::script || e->tag == tag::reactor || e->tag == tag::component) scripts.push(e);
        for (const int id : {attr::href, attr::src}) {
            const attribute_item* address = from == to ? nullptr : e->attributes().find(id);
            if (!address) continue;
            const tool::string whole = tool::url::combine(from, tool::utf8::from_wchars(address->value));
            e->set_attribute(id, tool::utf8::to_wide_string(whole), nullptr, address->written_by);
        }
    }
    for (const tool::handle<element>& script : scripts) script->remove();
}

}  // namespace

bool insert_html(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected, tool::bytes utf8) {
    const tool::handle<document> page = read_page(utf8, {});
    clean_markup(*page, markup_origin::program, {});
    return insert_page(v, editor, entry, selected, *page);
}

bool paste_html(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected,
                const clipboard::html_item& item, const cut_text& cut_here) {
    const clipboard::own_copy* own = clipboard::find_own_copy(item, *editor.root()->get_document());
    const bool comes_back = own && cut_here.step && own->number == cut_here.copy;
    const tool::chars markup = clipboard::without_cf_html_header(own ? own->markup : item.content);
    const tool::handle<document> page =
        read_page({reinterpret_cast<const tool::byte*>(markup.data()), markup.length()}, item.url);
    if (own)
        take_over(*page, own->base_url, editor.root()->base_url());
    else
        clean_markup(*page, markup_origin::outside, item.url);

    event_behavior question(page.get(), element_at(editor, selected.start), paste_html_code);
    question.data = tool::value::make_map();
    const std::pair<const char*, const tool::string*> known[] = {
        {"url", &item.url}, {"title", &item.title}, {"generator", &item.generator}};
    for (const auto& [name, text] : known) {
        if (!text->is_empty()) question.data.set_item(name, tool::value::make_utf8(*text));
    }
    if (v.send_event(question)) return true;
    // The page may have put something else in its place.
    if (!editor.root() || !question.from) return false;
    if (comes_back && question.from == page && entry.put_back(v, editor, *cut_here.step)) return true;
    // A letter keeps what the program has found there.
    const tool::handle<node> given = may_move(*question.from, *editor.root()) ? question.from : question.from->clone();
    return insert_page(v, editor, entry, selected, *given->as_element());
}

bool paste_image(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected,
                 gool::image& picture) {
    const tool::handle<element> target = element_at(editor, selected.start);
    event_behavior question(target, target, paste_image_code);
    question.data = tool::value::make_resource(&picture);
    if (v.send_event(question)) return true;
    if (!editor.root()) return false;
    const tool::handle<element> shown = new element(tag::img);
    shown->set_attribute(attr::src, tool::utf8::to_wide_string(picture.get_data_url()));
    return insert_element(v, editor, entry, selected, shown);
}

}  // namespace html::behavior
