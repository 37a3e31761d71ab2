// The style sheets of a page. They are asked for as soon as they are seen, and read in the order of the page.
#include "css/css_parser.h"
#include "dom/document_tables.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/writers.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "net/request.h"
#include "style/restyle_scope.h"
#include "style/style_bag.h"
#include "view/page_rights.h"
#include "view/view.h"

#include <unordered_set>

namespace html {
namespace {

// Sheets apply in the order of their keys. None begins with another one. Those that are loaded by address come behind
// all of them, or before.
constexpr const char *loaded_by_address = "z", *loaded_first = "-";
constexpr int key_length = 8;
tool::string order_key(int number) { return tool::format("%08d", number); }
int number_of(tool::chars key) {
    tool::chars digits = key.sub(0, key_length);
    int number = -1;
    return tool::parse_int(digits, number) ? number : -1;
}

// The last one that the test holds for, as it does for all before that; −1 for none. Some may have ended.
int find_last(const tool::array<tool::weak_handle<element>>& placed, const auto& test) {
    int found = -1;
    for (int low = 0, high = placed.size(); low < high;) {
        const int middle = (low + high) / 2;
        int at = middle;
        while (at > low && !placed[at].get()) --at;
        element* const e = placed[at].get();
        if (e && !test(*e)) {
            high = at;
        } else {
            if (e) found = at;
            low = middle + 1;
        }
    }
    return found;
}

// Whether the sheet is for the element's language.
bool speaks_its_language(const element& e, const tool::url& page) {
    const tool::ustring& wanted = e.get_attribute(attr::forlang);
    tool::ustring own = e.lang();
    if (wanted.is_empty() || own.is_empty()) return true;
    tool::tokens<char16_t> languages(wanted, u";,");
    for (tool::wchars one; languages.next(one);) {
        if (one.trim().equals_ignore_case(own)) return true;
    }
    debug_printf(debug_subsystem::css, debug_severity::ignored,
                 "style declaration skipped, language %S mismatch %S at (%s(%d))\n", own, wanted, page.source,
                 e.extras_if_any() ? e.extras_if_any()->source_line : 1);
    return false;
}

// They would hide what the scripts need.
bool is_for_scriptless_readers(const element& e) {
    static const int noscript = tag::id_of_name("noscript");
    const element* above = e.parent();
    while (above && above->tag != noscript) above = above->parent();
    return above;
}

bool is_sheet_link(const element& e) {
    bool is_sheet = false, is_other = false;
    for (tool::wchars word : split_words(e.get_attribute(attr::rel))) {
        is_sheet |= word.equals_ignore_case(u"stylesheet");
        is_other |= word.equals_ignore_case(u"alternate");
    }
    return is_sheet && !is_other;
}

bool is_css(const element& e) {
    const tool::ustring& type = e.get_attribute(attr::type);
    return type.is_empty() || type.to_lower().to_slice().index_of(u"css") >= 0;
}

// Sheets with a title are choices. The first title is the one that the page prefers.
bool is_other_choice(const element& e, const tool::array<tool::weak_handle<element>>& before) {
    const tool::ustring& title = e.get_attribute(attr::title);
    if (title.is_empty()) return false;
    for (const tool::weak_handle<element>& one : before) {
        const element* sheet = one.get();
        if (sheet && sheet != &e && !sheet->get_attribute(attr::title).is_empty())
            return !(sheet->get_attribute(attr::title) == title);
    }
    return false;
}

}  // namespace

style_bag* document::find_style_set(const tool::string& name) const {
    if (name == "none") return nullptr;
    tool::handle<style_bag> set = styles().get_style_set(name, get_document());
    if (!set) set = styles().master().get_style_set(name, get_document());
    return set.get();
}

const element* document::bringer_of_sheet(tool::chars key) const {
    const int at = find_last(tables_->sheet_elements,
                             [key](const element& one) { return one.extras_if_any()->sheet_key.view() <= key.view(); });
    const element* found = tables_->sheet_elements.at(at).get();
    return found && key.starts_with(found->extras_if_any()->sheet_key) ? found : nullptr;
}

// What a text brings that somebody has put into an element is for that text. It would read others by its selectors.
// Only one that is the body itself, or a part of the head, styles the page.
int document::text_of_sheet(tool::chars key) const {
    const element* at = bringer_of_sheet(key);
    const int text = at ? text_of(*at) : 0;
    while (at && text_of(*at) == text) at = at->parent();
    // Mails have a BODY, too, wherever they are shown.
    const bool is_of_page = at && !at->is_document() && at->parent() && at->parent()->is_document();
    const bool is_for_page = at && (at->is_document() || (is_of_page && (at->tag == tag::head || at->tag == tag::body)));
    return is_for_page ? 0 : text;
}

void document::style_elements_changed(tool::slice<tool::handle<element>> all) {
    if (load_state == progress::unloaded) return;
    forget_sheets(all);
    for (const tool::handle<element>& e : all) request_sheet(*e);
    restyle_for_sheets();
}

void document::style_element_changed(element& e) {
    const tool::handle<element> only(&e);
    style_elements_changed({&only, 1});
}

void document::forget_style_element(element& e) {
    const tool::handle<element> only(&e);
    if (load_state != progress::unloaded && forget_sheets({&only, 1})) restyle_for_sheets();
}

// In a page that an editor has loaded, the text may quote a mail. Its sheets would read what people write around it.
static bool is_part_of_edited_text(const element& e) {
    return is_edited_page(*e.get_document()) && e.parent()->tag != tag::head;
}

// For whoever names it. The sheets of a text are no programs, and count in it alone: others have theirs.
bool document::has_sheet(tool::chars address, const element* named_by) const {
    const int text = named_by ? text_of(*named_by) : 0;
    return std::ranges::any_of(styles().rules(), [&](const tool::handle<style_def>& rule) {
        if (rule->file != address) return false;
        const element* from = bringer_of_sheet(rule->origin);
        return from ? !is_given_sheet(*from) && text_of(*from) == text : !text;
    });
}

void document::request_sheet(element& e) {
    if (!styles_enabled || !e.uid() || !e.is_connected() || e.attributes().get_bool(attr::disabled) ||
        is_for_scriptless_readers(e) || is_edited_markup(e) || is_part_of_edited_text(e))
        return;
    if (e.tag == tag::link && !is_sheet_link(e)) return;
    if (!is_css(e) || is_other_choice(e, tables_->sheet_elements)) return;
    if (!speaks_its_language(e, url_)) return;

    tool::handle<request> load;
    if (!e.first_content_child()) {
        tool::string address = e.get_url_attribute(e.tag == tag::link ? int(attr::href) : int(attr::src));
        html::view* v = view();
        if (address.is_empty() || !v) return;
        if (has_sheet(address, &e)) {
            tables_->doubled_sheets.push(&e);
            return;
        }
        load = new request(address, request::data_type::style);
        load->initiator = this;
        load->media = e.get_attribute(attr::media);
        if (is_quoted(e)) load->import_chain.push(sheet_source::anybodys_text);
    }
    const tool::string key = place_sheet(e);
    int at = tables_->sheets.size();
    while (at && tables_->sheets[at - 1].from->extras().sheet_key.view() > key.view()) --at;
    tables_->sheets.insert(at, {&e, load});
    if (load) {
        load->origin_key = key;
        view()->issue_request(load);
    }
    read_ready_sheets();
}

// Where the element stands tells when its sheet applies. Those behind it make room.
tool::string document::place_sheet(element& e) {
    auto& placed = tables_->sheet_elements;
    const int before = find_last(placed, [&](element& one) { return bookmark::compare({&e, 0}, {&one, 0}) >= 0; });
    placed.insert(before + 1, &e);

    int last = before < 0 ? 0 : number_of(placed[before].get()->extras().sheet_key) + 1;
    tool::string& key = e.extras().sheet_key;
    key = order_key(last);
    tool::dictionary<tool::string, tool::string> renamed;
    int room = 1000;  // for those that come there next
    for (const tool::weak_handle<element>& one : placed.to_slice().skip(size_t(before) + 2)) {
        if (!one.get()) continue;
        tool::string& behind = one.get()->extras().sheet_key;
        if (number_of(behind) > last) break;
        const tool::string old = std::exchange(behind, order_key(last += std::exchange(room, 1)));
        renamed.push(old, behind);
    }
    if (!renamed.is_empty()) {
        styles().rename_sheets(renamed);
        for (const tool::weak_handle<request>& one : tables_->outstanding) {
            request* r = one.get();
            const tool::string* fresh =
                r ? renamed.find(tool::string(r->origin_key.to_slice().sub(0, key_length))) : nullptr;
            if (fresh) r->origin_key = *fresh + r->origin_key.to_slice().skip(key_length);
        }
    }
    return key;
}

bool document::forget_sheets(tool::slice<tool::handle<element>> from) {
    std::unordered_set<int> places;
    for (const tool::handle<element>& e : from) {
        const element_extras* extras = e->extras_if_any();
        if (extras && !extras->sheet_key.is_empty()) places.insert(number_of(std::exchange(e->extras().sheet_key, {})));
    }
    if (places.empty()) return false;
    const auto has_left = [](const element* e) { return !e || e->extras_if_any()->sheet_key.is_empty(); };
    tables_->sheets.remove_if([&](const tables::sheet& sheet) { return has_left(sheet.from.get()); });
    tables_->sheet_elements.remove_if([&](const auto& one) { return has_left(one.get()); });
    const auto is_theirs = [&](tool::chars origin) { return places.contains(number_of(origin)); };
    // What they were still waiting for, and what that would import.
    for (const tool::weak_handle<request>& one : tool::array(tables_->outstanding)) {
        tool::handle<request> r = one.lock();
        if (r && is_theirs(r->origin_key)) r->abort();
    }
    styles().forget_sheets(is_theirs);
    return true;
}

void document::restyle_for_sheets() {
    if (!styles_) return;
    // Whoever had brought the same sheet may have left.
    for (const tool::weak_handle<element>& one : std::exchange(tables_->doubled_sheets, {})) {
        if (tool::handle<element> e = one.lock()) request_sheet(*e);
    }
    const doc_style_bag::changes changes = styles().take_changes();
    html::view* v = view();
    if (!v || changes.is_empty()) return;
    // While the page loads, only those have a style that its scripts have asked about.
    if (load_state != progress::loaded) return has_style() ? restyle_all() : void();
    if (changes.defined_in) {
        // What stands behind may use them. It is read as if the page came anew.
        tool::array<tool::handle<element>> behind;
        for (const tool::weak_handle<element>& one : tables_->sheet_elements) {
            tool::handle<element> e = one.lock();
            if (e && e->first_content_child() && e->extras().sheet_key.view() > changes.defined_in->view())
                behind.push(e);
        }
        forget_sheets(behind);
        for (const tool::handle<element>& e : behind) request_sheet(*e);
        styles().take_changes();
    }
    if (changes.names || changes.defined_in)
        restyle_all();
    else if (!changes.rules.is_empty())
        restyle_scope::rules_changed(*v, *this, changes.rules);
}

// A sheet may refer to what those before it define.
bool document::read_ready_sheets() {
    bool any = false;
    while (!tables_->sheets.is_empty()) {
        const tool::handle<request>& next = tables_->sheets.front().load;
        if (next && next->get_progress() == request::progress::pending) break;
        tables::sheet sheet = tables_->sheets.remove(0);
        if (!sheet.load) {
            const element& e = *sheet.from;
            // Nearly always it is one text, which may be the largest part of the page.
            const tool::handle<node> only = e.child_count() == 1 ? e.children()[0] : nullptr;
            tool::ustring joined;
            for (const tool::handle<node>& child : e.children()) {
                if (!only && child->is_text()) joined.append(child->chars());
            }
            sheet_source source;
            source.url = resolution_url().source;
            source.line = std::max(1, e.extras_if_any()->source_line);
            source.origin_key = e.extras_if_any()->sheet_key;
            source.media = e.get_attribute(attr::media);
            if (is_given_sheet(e)) source.import_chain.push(sheet_source::anybodys_text);
            parse_style_sheet(styles(), *this, source, only && only->is_text() ? only->chars() : joined.to_slice());
        } else if (sheet.load->get_progress() == request::progress::succeeded) {
            sheet.load->set_consumed();
            if (html::view* v = view()) v->mount_archive_response(*sheet.load);
            parse_arrived_sheet(styles(), *this, *sheet.load);
        }
        any = true;
    }
    return any;
}

void document::sheet_arrived(request& r) {
    bool is_news = read_ready_sheets();
    bool waits = std::any_of(tables_->sheets.begin(), tables_->sheets.end(),
                             [&](const tables::sheet& sheet) { return sheet.load == &r; });
    if (!waits && !r.is_consumed() && r.get_progress() == request::progress::succeeded) {
        r.set_consumed();  // another sheet imports it
        parse_arrived_sheet(styles(), *this, r);
        is_news = true;
    }
    html::view* v = view();
    if (!is_news || load_state != progress::loaded || !v) return;
    // What a late sheet brings is how the page has always been meant: nobody sees it come about.
    restyle_for_sheets();
    const bool was_ready = stored_state().has(element_state::ready);
    set_stored_state(element_state::ready, false);
    resolve_subtree_styles(*v);
    set_stored_state(element_state::ready, was_ready);
}

bool document::has_unread_sheets() const { return !tables_->sheets.is_empty(); }

bool document::load_style_sheet(tool::chars address, element* named_by, style_bag* apart) {
    html::view* v = view();
    if (!v || !styles_enabled || (!apart && has_sheet(address, nullptr))) return false;
    tool::handle<request> load = early().find(named_by ? *named_by : *this, address, request::data_type::style);
    if (!load) {
        load = new request(address, request::data_type::style);
        load->initiator = this;
        if (named_by != this) load->cause = named_by;
        load->set_consumed();
        v->issue_request(load, true);
    }
    load->origin_key = named_by && named_by == frame_of(*this)
                           ? tool::string(loaded_first)
                           : loaded_by_address + order_key(++tables_->loaded_sheets);
    if (load->get_progress() != request::progress::succeeded) return false;
    parse_arrived_sheet(apart ? *apart : styles(), *this, *load);
    return true;
}

void document::add_first_sheet(const tool::string& address, element& frame) {
    html::view* v = view();
    if (is_at_hand(address) || !v || !styles_enabled) return void(load_style_sheet(address, &frame));
    tool::handle<request> load = new request(address, request::data_type::style);
    load->initiator = this;
    load->cause = &frame;
    load->origin_key = loaded_first;
    v->issue_request(load);
}

void document::restyle_all() {
    html::view* v = view();
    if (!v) return;
    reset_subtree_style();
    v->request_restyle(*this);
    v->request_full_relayout(*this);
}

void document::request_script(element& e) {
    tool::string address = e.get_url_attribute(attr::src);
    html::view* v = view();
    if (!runs_scripts(*this) || !v || is_for_scriptless_readers(e) || is_edited_markup(e)) return;
    const bool is_module = e.get_attribute(attr::type) == u"module";
    if (address.is_empty()) {
        const node* text = is_module ? e.first_content_child() : nullptr;
        if (text) early().ask_for_imports(text->chars(), url_.source);
        return;
    }
    tool::handle<request> load = new request(address, request::data_type::script);
    load->initiator = &e;
    if (is_module)
        load->add_callback([page = tool::weak_handle<document>(this), address](request& r) {
            const tool::handle<document> self = page.lock();
            if (self && r.get_progress() == request::progress::succeeded)
                self->early().ask_for_imports(tool::decode_text(r.data_bytes(), r.encoding), address);
            return false;
        });
    e.extras().resources.push(load);
    v->issue_request(load);
}

early_files& document::early() {
    if (!tables_->early) tables_->early = std::make_unique<html::early_files>(*this);
    return *tables_->early;
}

}  // namespace html
