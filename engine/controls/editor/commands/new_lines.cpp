#include "controls/editor/commands/new_lines.h"

#include "controls/editor/commands/table_rows.h"
#include "controls/editor/core/caret_place.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/tree_actions.h"

namespace html::behavior {

bookmark make_line(view& v, range_action& entry, const bookmark& where, const element& root) {
    const caret_place place(v, where, root);
    if (!where.is_valid() || place.has_line) return where;
    const bookmark& at = place.at;
    element& around = *at.node->as_element();
    if (around.tag == tag::tr) return insert_row_at(v, entry, at);
    const tag::kind kind = tag::get_kind(around.tag);
    if (kind == tag::kind::table || kind == tag::kind::table_body) return {};
    const int tag = around.tag == tag::dl ? tag::dt : is_list(around) ? tag::li : tag::p;
    const tool::handle<element> line = make_paragraph(tag);
    insert_node(v, entry, around, at.normalized().linear(), line);
    return line->children()[0]->start_position();
}

}  // namespace html::behavior
