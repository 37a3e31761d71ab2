// What scripts find at an editor: `e.htmlarea.save("letter.html")`.
#include "controls/editor/commands/document_structure.h"
#include "controls/editor/script_transactions.h"
#include "controls/editor/source_text.h"
#include "dom/markup.h"
#include "foundation/encodings.h"
#include "foundation/file_names.h"
#include "foundation/file_writing.h"
#include "foundation/text_convert.h"
#include "view/document_events.h"
#include "view/events/script_members.h"
#include "view/page_rights.h"
#include "view/saved_pages.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// A script may leave out trailing arguments. An index past the end answers an empty value, so
// callers test types and need not count.
tool::value argument(tool::slice<tool::value> all, size_t i) { return i < all.size() ? all[i] : tool::value(); }

// Against the page around the editor.
tool::string address_in(const element& e, const tool::value& given) {
    return tool::url::combine(e.base_url(), given.to_string_utf8());
}

// Of the source. A text that begins with the sheet of a mail begins its body, or that would be the sheet of the page
// which is read again.
tool::ustring beginning_of(const element& e) {
    // With a page, beginning_to_save() decides. Without one, "<body>" goes in front if the first
    // child element is a head part; a text with no elements gets nothing.
    if (const document* page = page_of(e)) return beginning_to_save(*page);
    return e.first_element() && is_head_part(*e.first_element()) ? u"<body>" : u"";
}

tool::string whole_markup(const element& e) { return tool::utf8::from_wchars(beginning_of(e) + inner_markup(e)); }

}  // namespace

// Takes two forms: a single string is an address to request, while markup or bytes need a second
// argument, the address they are loaded under. No argument at all ends in the error below.
tool::value htmlarea_ctl::load(view& v, element& e, arguments given) {
    const tool::value what = argument(given, 0), address = argument(given, 1);
    if (what.is_string() && given.size() == 1) {
        // What lies on this machine is there when this returns.
        const tool::handle<request> r = new request(address_in(e, what), request::data_type::html);
        r->initiator = &e;
        v.issue_request(r, tool::names_file(r->url));
        // A request still under way has not failed, so for an address that is no file true may
        // come before anything has arrived.
        return r->get_progress() != request::progress::failed;
    }
    if (!address.is_string() || (!what.is_string() && !what.get_bytes().data()))
        return tool::value::make_error("html,url expected");
    const tool::string text = what.to_string_utf8();
    const bool is_done = what.is_string() ? load_markup(v, bytes_of(text), address_in(e, address), "utf-8")
                                          : load_markup(v, what.get_bytes(), address_in(e, address), "");
    // After a failed load the saved point stays where it was.
    if (is_done) history.set_saved(v);
    return is_done;
}

tool::value htmlarea_ctl::load_empty(view& v, element&, arguments) {
    load_markup(v, tool::bytes_of("<html><body><p></p></body></html>"), "about:blank", "utf-8");
    note_own_text();
    history.set_saved(v);
    return true;
}

// ---- Its markup, for an editor of the source

tool::value htmlarea_ctl::content_to_source(view& v, element& e, arguments) {
    const source_text source = write_source(e, anchor, caret);
    const tool::ustring beginning = beginning_of(e);
    // write_source() counts from the start of the inner markup, so the length of the beginning is
    // added: behind "<body>", 6 characters, an anchor at 10 becomes 16. A place that wasn't found,
    // -1, becomes an empty value.
    auto offset = [&](int at) { return at < 0 ? tool::value() : tool::value(beginning.length() + at); };
    // The order is that of the arguments of source_to_content(), so a script can hand the items
    // back as they are.
    const tool::value parts[] = {beginning + source.markup, get_url(v, e), offset(source.anchor), offset(source.caret)};
    return tool::value::make_array(parts);
}

// The selection is marked in the markup, where the reader finds it.
tool::value htmlarea_ctl::source_to_content(view& v, element& e, arguments given) {
    std::u16string markup(argument(given, 0).to_string().to_slice());
    // A missing offset counts as -1. After the swap it is the start, so the marks are set only if
    // both offsets were given.
    int start = argument(given, 2).get_int(-1), end = argument(given, 3).get_int(-1);
    if (start > end) std::swap(start, end);
    if (start >= 0 && !markup.empty()) {
        // The end goes in first, because a mark put at the start would shift it: "abcd" with 1 and
        // 3 gets its marks before "b" and before "d". With equal offsets the start mark still
        // comes out first. Offsets past the end are cut to the length.
        markup.insert(std::min(size_t(end), markup.size()), 1, u'\u0087');
        markup.insert(std::min(size_t(start), markup.size()), 1, u'\u0086');
    }
    return load_markup(v, bytes_of(tool::utf8::from_wchars(markup)), address_in(e, argument(given, 1)), "utf-8");
}

tool::value htmlarea_ctl::content_to_bytes(view&, element& e, arguments) {
    return tool::value::make_bytes(bytes_of(whole_markup(e)));
}

// Takes bytes, with an address that must be a string, and reads them as UTF-8. Unlike load(), it
// doesn't call history.set_saved().
tool::value htmlarea_ctl::bytes_to_content(view& v, element& e, arguments given) {
    const tool::value markup = argument(given, 0), address = argument(given, 1);
    if (!markup.get_bytes().data()) return tool::value::make_error("bad source");
    if (!address.is_string()) return tool::value::make_error("bad document url");
    load_markup(v, markup.get_bytes(), address_in(e, address), "utf-8");
    return true;
}

tool::value htmlarea_ctl::save(view& v, element& e, arguments given) {
    if (!may_write_files(e)) return tool::value::make_error("file I/O is disabled");
    const tool::string path = tool::file_at(argument(given, 0).to_string_utf8());
    const draft saved = draft_to_save(e, page_of(e) ? own_text_ : 0);
    tool::string markup = tool::utf8::from_wchars(beginning_of(e) + saved.markup);
    // A draft that quotes somebody is none of the program's pages, wherever it lies.
    if (saved.quotes_others && !is_saved_mail(bytes_of(markup))) markup = mark_of_mails + markup;
    // The byte order mark is added last, so it stands before mark_of_mails too and is_saved_mail()
    // has tested the markup without it. A failed write answers false, not an error text, and
    // leaves the saved point alone.
    if (!tool::write_file(path, bytes_of("\xEF\xBB\xBF" + markup))) return false;
    history.set_saved(v);
    return true;
}

tool::value htmlarea_ctl::update(view& v, element&, arguments given) {
    const tool::value name = argument(given, 1);
    return update_by_script(v, *this, argument(given, 0), name.is_string() ? name.to_string() : tool::ustring());
}

// ---- Properties

tool::value htmlarea_ctl::get_url(view&, element& e) {
    const document* page = page_of(e);
    return page ? tool::value::make_utf8(page->url().source) : tool::value(u"");
}

void htmlarea_ctl::set_url(view&, element& e, const tool::value& address) {
    // The address is taken as it is, not combined with the base address as in load(). Without a
    // page nothing happens.
    if (document* page = page_of(e)) page->set_url(address.to_string_utf8());
}

tool::value htmlarea_ctl::get_page(view&, element& e) { return tool::value::make_resource(page_of(e)); }

const script_members* htmlarea_ctl::members() const {
    // Static, because the caller gets a pointer into these tables that must outlive the call.
    static constexpr script_member rows[] = {
        script_method<&htmlarea_ctl::load>("load"),
        script_method<&htmlarea_ctl::load_empty>("loadEmpty"),
        script_method<&htmlarea_ctl::content_to_source>("contentToSource"),
        script_method<&htmlarea_ctl::source_to_content>("sourceToContent"),
        script_method<&htmlarea_ctl::content_to_bytes>("contentToBytes"),
        script_method<&htmlarea_ctl::bytes_to_content>("bytesToContent"),
        script_method<&htmlarea_ctl::save>("save"),
        script_method<&htmlarea_ctl::update>("update"),
        script_property<&htmlarea_ctl::get_url, &htmlarea_ctl::set_url>("url"),
        script_property<&htmlarea_ctl::get_is_modified>("isModified"),
        script_property<&htmlarea_ctl::get_body>("body"),
        script_property<&htmlarea_ctl::get_page>("document"),
    };
    static constexpr script_members all{"htmlarea", {rows, std::size(rows)}};
    return &all;
}

}  // namespace html::behavior
