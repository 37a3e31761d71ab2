// An editor can hold a page of its own, with an address and styles.
#include "controls/editor/commands/document_structure.h"
#include "controls/editor/rich_text_editor.h"
#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/writers.h"
#include "foundation/debug_output.h"
#include "view/document_events.h"
#include "view/events/event_way.h"
#include "view/input/keyboard.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/view.h"

namespace html::behavior {

element* htmlarea_ctl::root() const {
    element* e = root_element();
    document* page = e ? page_of(*e) : nullptr;
    return page ? &page->get_body() : e;
}

void htmlarea_ctl::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute == attr::src) load_source(v, e);
    if (attribute == attr::value) return void(set_value(v, e, e.get_attribute(attribute)));  // a text, also of digits
    html_selection_ctl::on_attribute_change(v, e, attribute);
}

void htmlarea_ctl::load_source(view& v, element& e) {
    if (e.view() != &v) return;
    const tool::string address = e.get_url_attribute(attr::src);
    const bool is_edited = is_edited_markup(e) || !e.get_document()->scripts_enabled;  // itself, in another one
    if (address.is_empty() || is_edited) return;
    // Its value is what it has read, which a form of strangers would send them.
    if (!is_from_anybody(e, attr::src)) return void(load_into(v, e, address, nullptr));
    debug_printf(debug_subsystem::markup, debug_severity::rejected,
                 "an HTMLAREA in a text that a script has set doesn't read \"%s\"\n",
                 tool::url(address).to_printable());
}

bool htmlarea_ctl::on_request(view&, element& e, request& r) {
    awaited_.note(e, r);
    return false;
}

bool htmlarea_ctl::on_data_arrived(view& v, element& e, request& r) {
    const awaited_page::arrival what = awaited_.take(e, r);
    const bool is_led_there = r.cause.is_assigned();  // by a link, which is no way to read a file
    const bool is_there = r.get_progress() == request::progress::succeeded && !is_led_there;
    if (what == awaited_page::arrival::to_be_shown && is_there && may_read(r) && load_page(v, r)) history.set_saved(v);
    return what != awaited_page::arrival::of_others;
}

// It has been read, and nobody has seen it yet.
void htmlarea_ctl::prepare_page(view& v) {
    normalize_document_structure(v, *root_element());
    root()->set_stored_state(element_state::content_editable, true);
    fill_empty_paragraphs(*root());
}

// Scripts of what is edited stay in its markup, wherever it lies: a draft holds what somebody has sent.
bool htmlarea_ctl::load_page(view& v, request& r) {
    const tool::handle<ctl> keep(this);
    const tool::handle<element> e(root_element());
    const bool had_focus = v.focus_element() && is_inside_in_view(*v.focus_element(), *e);
    const bool is_next = page_of(*e);
    if (is_composing_) v.keyboard().drop_composition(true);
    drop_composition(v);
    set_selection(v, {});
    unload_page(v, *e);
    history.clear();
    marked_selection marked;
    if (!root_element() || !read_page(v, *e, r, {.runs_scripts = false}, is_next, &marked) || !root_element())
        return false;
    auto is_there = [&](const bookmark& at) { return at.is_valid() && at.is_inside(*root()); };
    if (is_there(marked.start))
        set_selection(v, marked.start, is_there(marked.end) ? marked.end : bookmark());
    else
        set_selection(v, is_there(marked.end) ? marked.end : find_first_place(v));
    own_text_ = 0;
    if (!r.is_markup_given) note_own_text();
    if (had_focus) v.set_focus(e.get());
    check_spelling_soon();
    return true;
}

void htmlarea_ctl::note_own_text() {
    const document* page = page_of(*root_element());
    const bool is_own = page && !page->is_remote();
    const element* first = is_own ? find_below(*page, [](const element& e) { return is_quoted(e); }) : nullptr;
    own_text_ = first ? text_of(*first) : 0;
}

bool htmlarea_ctl::load_markup(view& v, tool::bytes markup, const tool::string& address, const char* encoding) {
    const tool::handle<request> r = new request(address, request::data_type::html);
    r->data = tool::array<tool::byte>(markup);
    r->is_markup_given = true;
    r->encoding = encoding;
    return load_page(v, *r);
}

}  // namespace html::behavior
