// Texts that people edit within a page.
#pragma once

#include "dom/element.h"

namespace html {

// Its text is markup: an HTMLAREA, or the WIDGET that is one.
inline bool is_editor(const element& e) {
    return e.tag == tag::htmlarea || (e.tag == tag::widget && e.get_attribute(attr::type) == u"htmlarea");
}
// Below an editor of its page: scripts, sheets and frames in there are markup that is edited, and do nothing.
bool is_edited_markup(const element&);
// A page that an editor has loaded, which may be anybody's: names, variables and rules of either side end with it.
inline bool is_edited_page(const element& e) { return e.is_document() && e.parent() && is_editor(*e.parent()); }
// Of a frame: its child is a page of its own.
inline bool shows_page(const element& e) {
    return e.has_children() && e.children()[0]->is_document() && !is_editor(e);
}
// Also in such a page.
bool is_in_editor(const element&);
// Whose variables come down to the element.
inline element* variables_above(const element& e) { return is_edited_page(e) ? nullptr : e.style_parent(); }

// The editor that stands between `asking` and the element, or null. An edited text may be anybody's: names in it mean
// nothing to who asks from outside. In a template, nobody edits anything.
element* find_editor_between(const element& asking, const element&);
// What it means there: the editor, in place of all that stands in it.
element* seen_from(const element& asking, element* named);

// With empty texts: they keep the height of a line, and a caret can stand there.
void fill_empty_paragraphs(element& top);

}  // namespace html
