#include "dom/document.h"

#include "dom/document_tables.h"
#include "dom/element_extras.h"
#include "foundation/text_convert.h"
#include "layout/layout_flow.h"
#include "net/request.h"
#include "platform/application.h"
#include "style/style_bag.h"
#include "view/view.h"

namespace html {

document::tables::tables() = default;
document::tables::~tables() = default;

document::document(tool::chars url, int tag_id)
    : resource_x(tag_id, layout_flow::of(flow_code::vertical)), url_(url), tables_(std::make_unique<tables>()) {
    styles_ = new doc_style_bag(application::instance().get_master_style_bag());
    style_attributes_are_runtime = true;
    set_flag(synthetic, true);
}

document::~document() = default;

tool::string document::debug_name() const {
    tool::string name = element::debug_name();
    return tool::string("Document") + name.to_slice().skip(7);
}

view* document::view() const {
    const element* host = host_element();
    return host ? host->view() : view_.get();
}

element* document::host_element() const { return sandboxed || !parent() ? nullptr : parent(); }

void document::attach_view(html::view* v) { view_ = v; }

tool::handle<node> document::clone() const {
    tool::handle<document> copy = new document(url_.source, tag);
    copy->copy_children_from(nullptr, *this);
    copy->init_attributes(attributes());
    return copy;
}

void document::unbind(html::view* v) {
    load_state = progress::unloaded;
    element::unbind(v);
    clear();
    *tables_ = {};
    styles_->clear();
    view_.reset();
}

const tool::url& document::resolution_url() const { return base_url_.source.is_empty() ? url_ : base_url_; }
void document::set_base_url(tool::chars url) { base_url_.parse(url); }
tool::string document::resolve_url(tool::chars relative) const { return tool::url::combine(resolution_url().source, relative); }
bool document::is_remote() const { return url_.is_remote(); }

namespace {

element& child_of_tag(document& page, int tag_id) {
    for (const tool::handle<node>& child : page.children()) {
        if (element* e = child->as_element(); e && e->tag == tag_id) return *e;
    }
    tool::handle<element> made = new element(tag_id);
    page.append_child(made);
    return *made;
}

}  // namespace

element& document::get_body() { return child_of_tag(*this, tag::body); }
element& document::get_head() { return child_of_tag(*this, tag::head); }

// ---- Ids

// Of several elements with one id, the first in the document is meant; it is looked for when the known one has gone.
element* document::find_by_id(tool::wchars id) const {
    tool::weak_handle<element>* known = tables_->ids.find(tool::ustring(id));
    if (!known) return nullptr;
    element* e = known->get();
    if (e && e->get_attribute(attr::id) == id && e->get_document() == this) return e;
    e = element::find_by_id(id);
    *known = e;
    return e;
}

element* document::find_by_uid(int uid) const { return element::find_by_uid(uid); }

void document::note_id(element& e, tool::wchars, tool::wchars fresh) {
    if (fresh.is_empty()) return;
    tool::weak_handle<element>& known = tables_->ids[tool::ustring(fresh)];
    if (!known.get()) known = &e;
}

void document::note_attached(element& e) {
    if (e.has_attribute(attr::id)) note_id(e, {}, e.get_attribute(attr::id));
    for (const tool::handle<node>& child : e.children()) {
        if (element* below = child->as_element()) note_attached(*below);
    }
}

// Ids are checked when they are asked for; a removed element only has to be found no more.
void document::note_detached(element&) {}

// ---- Entities, archives, media, evaluations

bool document::resolve_entity(tool::chars name, tool::ustring& out) const { return tables_->entities.get(name, out); }

void document::define_entity(const tool::string& name, tool::ustring value) {
    if (!tables_->entities.find(name)) tables_->entities.set(name, std::move(value));
}

bool document::get_media_variable(const tool::ustring& name, tool::value& out) const {
    if (tables_->media_variables.get(name, out)) return true;
    if (const document* outer = host_element() ? host_element()->get_document() : nullptr) return outer->get_media_variable(name, out);
    if (const html::view* v = view()) return v->media_vars().get(name, out);
    return application::instance().media_vars().get(name, out);
}

int document::media_vars_generation_total() const {
    const element* host = host_element();
    const document* outer = host ? host->get_document() : nullptr;
    return media_vars_generation + (outer ? outer->media_vars_generation_total() : 0);
}

bool document::is_debug_mode() const {
    if (debug_mode) return true;
    if (const element* host = host_element()) return host->get_document() && host->get_document()->is_debug_mode();
    return view() && view()->is_debug();
}

tool::async::dispatch* document::dispatch() const { return view() ? &view()->dispatch() : nullptr; }

bool document::begin_evaluation(const element& e) {
    if (tables_->evaluating.contains(&e)) return false;
    tables_->evaluating.push(&e);
    return true;
}

void document::end_evaluation(const element& e) {
    int at = tables_->evaluating.index_of(&e);
    if (at >= 0) tables_->evaluating.remove(at);
}

}  // namespace html
