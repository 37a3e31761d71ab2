// Elements that act while they are read: what they say changes how the rest of the markup is.
#include "css/css_parser.h"
#include "dom/early_files.h"
#include "dom/edited_text.h"
#include "dom/page_changes.h"
#include "dom/tree_builder.h"
#include "foundation/debug_output.h"
#include "foundation/mime_types.h"
#include "foundation/text_convert.h"
#include "net/request.h"
#include "view/file_types.h"
#include "view/request_rights.h"
#include "view/saved_pages.h"

namespace html {

// Whether the element is worth keeping.
bool tree_builder::apply_meta(const attribute_bag& attributes) {
    static const int http_equiv = attr::id_of_name("http-equiv"), content = attr::id_of_name("content"),
                     charset = attr::id_of_name("charset"), alias = attr::id_of_name("alias");
    tool::string encoding = tool::utf8::from_wchars(attributes.get(charset));
    if (attributes.get(http_equiv).to_slice().equals_ignore_case(u"content-type")) {
        const tool::string type = tool::utf8::from_wchars(attributes.get(content));
        if (const tool::string named = tool::read_content_type(type).encoding; !named.is_empty()) encoding = named;
    } else if (!attributes.has(charset)) {
        const tool::ustring& name = attributes.get(alias);
        if (!name.is_empty() && document_) {
            tool::string address = tool::utf8::from_wchars(attributes.get(attr::href));
            document_->string_properties.set(tool::utf8::from_wchars(name), document_->resolve_url(address));
        }
        return true;
    }
    if (!may_describe_page()) return false;
    in_.set_charset(encoding);
    request* const page = document_ ? document_->document_request.get() : nullptr;
    if (page && page->encoding.is_empty()) page->encoding = encoding;  // also for its sheets
    return false;
}

// The first one that has an address says what the page's relative addresses refer to.
void tree_builder::apply_base(const attribute_bag& attributes) {
    const tool::ustring& address = attributes.get(attr::href);
    if (address.is_empty()) return;
    if (&document_->resolution_url() != &document_->url()) return;
    document_->set_base_url(document_->resolve_url(tool::utf8::from_wchars(address)));
}

// Puts the text that the element names in its place. False when the element itself has to stand there.
bool tree_builder::include(const attribute_bag& attributes, bool is_empty) {
    const tool::ustring &address = attributes.get(attr::src), &media = attributes.get(attr::media);
    if (!view_ || !document_ || address.is_empty()) return is_empty;
    const bool is_edited =
        is_editor(target_) || is_edited_markup(target_) || target_.has_state(element_state::content_editable);
    if (is_edited || was_given() || !document_->scripts_enabled) return false;  // it stays in the text
    if (!media.is_empty() && !media_matches(*document_, media, in_.url(), in_.line())) return is_empty;

    const tool::string url = tool::url::combine(in_.url(), tool::utf8::from_wchars(address));
    if (!is_of_page_) {  // anybody may have written it, and would be shown any file
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     "\"%s\" isn't included: a text that a script has set reads no files\n",
                     tool::url(url).to_printable());
        return is_empty;
    }
    tool::handle<request> load = document_->early().find(*document_, url, request::data_type::data);
    if (!load) {
        load = new request(url, request::data_type::data);
        load->initiator = document_;
        issue_request(*view_, load, true);
    }
    if (load->get_progress() != request::progress::succeeded) return is_empty;
    if (!is_empty) skip_include();
    // What another server has for the page is a text there, as a mail.
    if (is_saved_mail(load->data_bytes()) || !has_brought_programs(*document_, *load)) return include_mail(*load), true;
    in_.push_include(url, tool::array<tool::byte>(load->data));  // it may be wanted again
    return true;
}

// It gets an element of its own: nothing that it says or leaves open is meant for the rest of the page.
void tree_builder::include_mail(const request& file) {
    leave_head();
    in_prolog_ = false;
    const markup_source source{.url = file.get_final_url(), .encoding = file.encoding};
    tree_builder(open(tag::div), file.data_bytes(), source, view_, nullptr).read();
    close();
}

// What stands in the element counts only where the text can't be had.
void tree_builder::skip_include() {
    for (int depth = 1; depth > 0;) {
        markup_token token = tokens_.next();
        if (token == markup_token::end) return;
        if (token != markup_token::start_tag && token != markup_token::end_tag) continue;
        int tag = tag::id_of_name(tokens_.tag_name());
        if (token == markup_token::end_tag) {
            depth -= tag == tag::include;
            continue;
        }
        bool is_empty;
        if (!read_attributes(nullptr, is_empty) || is_empty) continue;
        depth += tag == tag::include;
        if (tag::get_content(tag) == tag::content::raw) tokens_.read_raw_text(tokens_.tag_name());
    }
}

}  // namespace html
