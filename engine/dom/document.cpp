#include "dom/document.h"

#include "dom/document_tables.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/element_timer.h"
#include "dom/element_walker.h"
#include "dom/event_demand.h"
#include "dom/script_links.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "layout/layout_flow.h"
#include "net/request.h"
#include "platform/application.h"
#include "style/style_bag.h"
#include "view/view.h"

namespace html {

document::tables::tables() = default;
document::tables::~tables() = default;

// Until its markup names a root element, the page only implies one.
document::document(tool::chars url, int tag_id)
    : resource_x(tag_id, layout_flow::of(flow_code::vertical)), url_(url), tables_(new tables) {
    style_attributes_are_runtime = true;
    set_flag(synthetic, true);
}

document::~document() {
    // Scripts of a page that no view has shown end here: they may still ask for it.
    if (extras_if_any()) std::exchange(extras().resources, {});
    if (tables_->dispatch) tables_->dispatch->close();
}

doc_style_bag& document::styles() const {
    if (!styles_) styles_ = new doc_style_bag(application::instance().get_master_style_bag());
    return *styles_;
}

tool::string document::debug_name() const {
    constexpr size_t kind = std::string_view("Element").size();
    return tool::string("Document") + element::debug_name().to_slice().skip(kind);
}

// A page of its own, with the same address and entities.
tool::handle<node> document::clone() const {
    tool::handle<document> copy = new document(url_.source, tag);
    copy->base_url_ = base_url_;
    copy->document_request = document_request;
    copy->rights = rights;
    copy->scripts_enabled = scripts_enabled;
    copy->written_by = written_by;
    copy->tables_->entities = tables_->entities;
    copy->init_attributes(attributes());
    copy->set_flag(synthetic, is_synthetic());
    copy->copy_children_from(nullptr, *this);
    if (html::view* same = view_.get()) copy->attach_view(same);
    return copy;
}

// ---- the view

// A frame that was taken out of its page still holds its own.
element* document::host_element() const {
    element* host = is_edited_page(*this) ? nullptr : parent();
    return host && host->get_document() ? host : nullptr;
}

view* document::view() const {
    const element* host = parent() && parent()->get_document() ? parent() : nullptr;
    return host && host->view() ? host->view() : view_.get();
}

void document::attach_view(html::view* view) {
    view_ = view;
    if (tables_->dispatch) tables_->dispatch->close();
    tables_->dispatch = view ? new tool::async::dispatch(tables_.get(), &view->dispatch()) : nullptr;
}

void document::unbind(html::view* view) {
    load_state = progress::unloaded;
    for (const tool::handle<element>& popup : std::exchange(tables_->popups, {})) popup->unbind(view);
    element::unbind(view);
    tables_->ids.clear();
    tables_->uids.clear();
    tables_->uids_known = false;
    clear();
    if (styles_) styles_->clear();
    tables_->being_evaluated.clear();
    tables_->image_waiters.clear();
    tables_->images.clear();
    tables_->image_maps.clear();
    tables_->cursors.clear();
    attach_view(nullptr);
}

tool::async::dispatch* document::dispatch() const { return tables_->dispatch.get(); }

// Timers on a document's loop belong to its elements.
bool document::tables::on_timer(const tool::async::timer_def_t& timer) {
    tool::handle<element> owner = static_cast<element*>(timer.owner.get());
    tool::handle<html::view> view = owner ? owner->view() : nullptr;
    if (const tool::handle<element_timer> own = tool::as<element_timer>(timer.payload.get()))
        return view && own->is_due(*view, *owner);
    if (!timer.id3) return view && view->on_element_timer(*owner, timer.id1);
    if (owner && timer.id1 == element::measuring_timer) owner->finish_deferred_measure(view.get());
    return false;
}

bool document::is_debug_mode() const {
    if (debug_mode) return true;
    if (const element* host = host_element()) return host->get_document()->is_debug_mode();
    return view() && view()->is_debug();
}

// ---- addresses

const tool::url& document::resolution_url() const { return base_url_.source.is_empty() ? url_ : base_url_; }

void document::set_base_url(tool::chars url) { base_url_.parse(url); }

tool::string document::resolve_url(tool::chars relative) const {
    return tool::url::combine(resolution_url().source, relative);
}

// ---- elements

namespace {

element& find_or_make(document& page, tool::weak_handle<element>& known, int tag) {
    element* found = known.get();
    if (!found || !found->is_attached() || found->parent() != &page) {
        found = page.first_element();
        while (found && found->tag != tag) found = found->next_element();
    }
    if (!found) page.append_child(found = new element(tag));
    known = found;
    return *found;
}

}  // namespace

element& document::get_body() { return find_or_make(*this, tables_->body, tag::body); }
element& document::get_head() { return find_or_make(*this, tables_->head, tag::head); }

element* document::find_by_id(tool::wchars id, const element* meant_by) const {
    const auto entry = tables_->ids.find(tool::ustring(id));
    if (entry == tables_->ids.end()) return nullptr;
    if (entry->second.size() == 1) return entry->second[0].get();
    element* first = nullptr;
    int nearest = 0;
    for (const auto& one : entry->second) {
        element* const e = one.get();
        if (!e) continue;
        const int distance = meant_by ? distance_in_names(*meant_by, *e) : int(is_edited_markup(*e));
        const bool is_beside = first && distance == nearest;
        if (first && (is_beside ? bookmark::compare({e, 0}, {first, 0}) > 0 : distance > nearest)) continue;
        first = e, nearest = distance;
    }
    return first;
}

void document::note_id(element& e, tool::wchars old, tool::wchars fresh) {
    if (!old.is_empty()) {
        auto entry = tables_->ids.find(tool::ustring(old));
        if (entry != tables_->ids.end()) {
            std::erase_if(entry->second, [&](const auto& one) { return !one.get() || one == &e; });
            if (entry->second.empty()) tables_->ids.erase(entry);
        }
    }
    if (!fresh.is_empty()) tables_->ids[tool::ustring(fresh)].push_back(&e);
}

namespace {

// The element and those below it, but for other pages.
template <class Note>
void for_subtree(element& top, Note&& note) {
    note(top);
    find_below(top, [&](element& e) { return note(e), false; });
}

void tell_scripts_of_page(element& e) {
    if (e.has_flag(followed_by_scripts) && script_links::current) script_links::current->page_changed(e);
}

}  // namespace

element* document::find_by_uid(int uid) const {
    if (!tables_->uids_known) {
        tables_->uids_known = true;
        for_subtree(const_cast<document&>(*this), [this](element& e) { tables_->uids[e.uid()] = &e; });
    }
    auto entry = tables_->uids.find(uid);
    element* found = entry == tables_->uids.end() ? nullptr : entry->second.get();
    if (found && found->uid() == uid) return found;
    // Few look for what a style has generated.
    found = nullptr;
    for_subtree(const_cast<document&>(*this), [&](element& e) {
        if (!e.generated()) return;
        for (const tool::handle<element>& one : e.children_with_generated()) {
            if (one->uid() == uid) found = one.get();
        }
    });
    return found;
}

// A frame that has got another page doesn't change its own.
static void for_elements_in(tool::slice<tool::handle<node>> nodes, const auto& function) {
    for (const tool::handle<node>& one : nodes) {
        if (element* top = one->as_element(); top && !top->is_document()) for_subtree(*top, function);
    }
}

void document::note_attached(tool::slice<tool::handle<node>> nodes, bool with_sheets) {
    tool::array<tool::handle<element>> sheets;
    uint32_t text = 0;  // what comes together from pages apart is one
    for_elements_in(nodes, [&](element& e) {
        if (written_by.made_in == authorship::page::apart)
            e.written_by.made_in = authorship::page::apart;
        else if (e.written_by.made_in != authorship::page::any && !e.written_by.text)
            e.written_by.text = text ? text : text = number_of_text();
        if (e.has_attribute(attr::id)) note_id(e, {}, e.get_attribute(attr::id));
        if (tables_->uids_known) tables_->uids[e.uid()] = &e;
        tell_scripts_of_page(e);
        const bool is_sheet =
            e.tag == tag::style || e.tag == tag::link || (e.extras_if_any() && e.extras_if_any()->is_sheet);
        if (with_sheets && is_sheet) sheets.push(&e);
    });
    if (!sheets.is_empty()) style_elements_changed(sheets);
}

void document::note_detached(tool::slice<tool::handle<node>> nodes) {
    if (load_state == progress::unloaded) return;  // all of them leave
    tool::array<tool::handle<element>> sheets;
    for_elements_in(nodes, [&](element& e) {
        if (e.has_attribute(attr::id)) note_id(e, e.get_attribute(attr::id), {});
        if (tables_->uids_known) tables_->uids.erase(e.uid());
        tell_scripts_of_page(e);
        if (e.extras_if_any() && !e.extras_if_any()->sheet_key.is_empty()) sheets.push(&e);
    });
    forget_sheets(sheets);
    restyle_for_sheets();
}

// ---- entities, media variables, evaluation

void document::define_entity(const tool::string& name, tool::ustring value) {
    if (!tables_->entities.find(name)) tables_->entities.push(name, std::move(value));
}

bool document::resolve_entity(tool::chars name, tool::ustring& out) const {
    if (tables_->entities.get(tool::string(name), out)) return true;
    if (const element* host = host_element()) return host->get_document()->resolve_entity(name, out);
    // How the keys of commands are called on this system.
    if (name == tool::chars("platform-cmd-mod")) return out = u"Ctrl", true;
    if (name == tool::chars("platform-shift-mod")) return out = u"Shift", true;
    return false;
}

bool document::get_media_variable(const tool::ustring& name, tool::value& out) const {
    if (tables_->media_variables.get(name, out)) return true;
    if (const element* host = host_element()) return host->get_document()->get_media_variable(name, out);
    const html::view* v = view();
    return v ? v->media_vars().get(name, out) : application::instance().media_vars().get(name, out);
}

void document::set_media_variables(const tool::dictionary<tool::ustring, tool::value>& all) {
    tables_->media_variables = all;
    ++media_vars_generation;
    if (load_state == progress::loaded) restyle_all();
}

int document::media_vars_generation_total() const {
    const element* host = host_element();
    return media_vars_generation + (host ? host->get_document()->media_vars_generation_total() : 0);
}

bool document::begin_evaluation(const element& e) {
    if (tables_->being_evaluated.contains(&e)) return false;
    tables_->being_evaluated.push(&e);
    return true;
}

void document::end_evaluation(const element& e) {
    int at = tables_->being_evaluated.index_of(&e);
    if (at >= 0) tables_->being_evaluated.remove(at);
}

}  // namespace html
