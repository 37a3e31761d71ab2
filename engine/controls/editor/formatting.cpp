/*
 * Answers which formats stand around the selection, and sets or removes inline ones. With a
 * selection, the tree is changed through editor.edit; with only a caret, the choice is kept in
 * editor.pending, which is_span_on takes into account. toggle_span asks for the state first and
 * then goes one of the two ways. The questions about lists and containers only read the tree.
 */
#include "controls/editor/formatting.h"

#include "controls/editor/commands/text_runs.h"
#include "foundation/text_convert.h"
#include "view/view.h"

namespace html::behavior {

// Names that give no known tag are left out. The order is kept, as toggle_span makes new spans
// with the first tag.
tag_list read_tags(tool::wchars names) {
    tag_list tags;
    tool::tokens<char16_t> words(names, u"|");
    for (tool::wchars word; words.next(word);) {
        const int tag = tag::id_of_name(tool::utf8::from_wchars(word));
        if (tag > 0) tags.push(tag);
    }
    return tags;
}

tag_list all_span_tags() {
    tag_list tags;
    for (int tag = tag::unknown + 1; tag < tag::built_in_count; ++tag) {
        const bool is_span = tag::get_kind(tag) == tag::kind::inline_ && tag::get_content(tag) == tag::content::normal;
        if (is_span && !tag::name_of_id(tag).to_slice().starts_with("::")) tags.push(tag);
    }
    return tags;
}

// ---- Spans

element* find_span(view& v, htmlarea_ctl& editor, tool::slice<int> tags, const attribute_bag& wanted) {
    // An empty value in the wanted attributes asks only that the attribute is there, and an empty
    // bag fits every element.
    auto has_all = [&](const element& e) {
        return std::all_of(wanted.items().begin(), wanted.items().end(), [&](const attribute_item& item) {
            return e.has_attribute(item.id) && (item.value.is_empty() || e.get_attribute(item.id) == item.value);
        });
    };
    return editor.find_around_selection(
                     v, [&](const element& e) { return tags.contains(e.tag) && has_all(e); }, true)
        .at(0)
        .get();
}

bool is_span_on(view& v, htmlarea_ctl& editor, tool::slice<int> tags, const attribute_bag& wanted) {
    const pending_spans& next = editor.pending;
    auto is_meant = [&](int tag) { return tags.contains(tag); };
    // The pending choice outweighs the tree: without a span around, an applied tag turns it on,
    // and with one, a removed tag turns it off.
    if (!find_span(v, editor, tags, wanted)) return std::any_of(next.applied.begin(), next.applied.end(), is_meant);
    return std::none_of(next.removed.begin(), next.removed.end(),
                        [&](const tag_list& set) { return std::any_of(set.begin(), set.end(), is_meant); });
}

namespace {

bool tell_pending(view& v, htmlarea_ctl& editor, bool has_changed) {
    element* e = editor.root_element();
    // The selection hasn't moved, but what is_span_on answers has changed, so the same event is
    // sent.
    if (has_changed) v.post_event(event_behavior(e, e, behavior_code::selection_change));
    return has_changed;
}

}  // namespace

bool set_span(view& v, htmlarea_ctl& editor, int tag, const attribute_bag& attributes) {
    if (editor.is_collapsed()) return tell_pending(v, editor, editor.pending.apply(tag));
    const int tags[] = {tag};
    // Looked up by tag alone, so a span with other attributes is replaced, not nested.
    const bool replaces = find_span(v, editor, tags);
    return editor.edit(v, u"apply span", [&](range_action& entry, bookmark_range range) {
        if (replaces && remove_span(v, editor, entry, range, tags) && entry.caret.is_valid()) {
            // Removing the span may have changed the nodes that the old range points to, so the
            // range is read anew from the entry. Its anchor may stand behind its caret, while a
            // range goes from front to back.
            const bool in_order = bookmark::compare(entry.anchor, entry.caret) <= 0;
            range = in_order ? bookmark_range{entry.anchor, entry.caret} : bookmark_range{entry.caret, entry.anchor};
        }
        return apply_span(v, editor, entry, range, tag, attributes);
    });
}

bool remove_spans(view& v, htmlarea_ctl& editor, tool::slice<int> tags) {
    if (editor.is_collapsed()) return tell_pending(v, editor, editor.pending.remove(tags));
    return editor.edit(v, u"remove spans", [&](range_action& entry, const bookmark_range& range) {
        return remove_span(v, editor, entry, range, tags);
    });
}

bool toggle_span(view& v, htmlarea_ctl& editor, tool::slice<int> tags, const attribute_bag& attributes) {
    if (tags.is_empty()) return false;
    // All tags of the list count as the same format: with "b|strong", text in a strong loses it,
    // and plain text gets a b.
    return is_span_on(v, editor, tags) ? remove_spans(v, editor, tags) : set_span(v, editor, tags[0], attributes);
}

// ---- Blocks

bool is_in_list(view& v, htmlarea_ctl& editor, int list_tag) {
    // The item must be a direct child of such a list, so an item of an inner list of another kind
    // doesn't count by itself.
    auto is_meant = [&](const element& e) { return is_item(e) && e.parent() && e.parent()->tag == list_tag; };
    return !editor.find_around_selection(v, is_meant, true).is_empty();
}

std::optional<bool> are_wrapped(view& v, htmlarea_ctl& editor, int tag) {
    const element* container = nullptr;
    bool is_wrapped = false;
    for (const text_run& run : find_text_runs(v, *editor.root(), editor.ordered_range())) {
        // Paragraphs and items are judged by their parent, other blocks by themselves. Two
        // paragraphs in the same blockquote give true for its tag; if one of them stands outside,
        // the containers differ and there is no answer. Without any runs, the answer is false.
        const bool stands_in_another = run.is_paragraph() || is_item(*run.block);
        const element* around = stands_in_another ? run.block->parent() : run.block.get();
        if (container && container != around) return {};
        container = around;
        is_wrapped = is_wrapped || run.block->tag == tag || around->tag == tag;
    }
    return is_wrapped;
}

}  // namespace html::behavior
