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
// Also in the page that an editor has loaded.
bool is_in_editor(const element&);

// The part of an editor's text that holds the element, when somebody asks from further out. It may be anybody's text:
// what the one who asks means by a name stands around it.
const element* find_edited_part(const element&, const element& asking);

// With empty texts: they keep the height of a line, and a caret can stand there.
void fill_empty_paragraphs(element& top);

}  // namespace html
