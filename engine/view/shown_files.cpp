/*
 * Decides whether what was loaded is a page, and makes a small page around it if it isn't. type_of
 * finds the type by the name of a file or by what the server says; is_page compares it with the
 * types of markup and heeds a server that wants the answer saved. make_page_of_file then replaces
 * the data and the encoding in the request itself.
 */
#include "view/shown_files.h"

#include "foundation/encodings.h"
#include "foundation/mime_types.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "net/request.h"
#include "net/resource_loader.h"

#include <algorithm>

namespace html {

namespace {

bool is_file(const request& r) { return r.asked_by && tool::url(r.get_final_url()).is_local_file(); }

tool::chars type_of(const request& r) {
    const tool::url from(r.get_final_url());
    // A local file goes by its name alone, whatever mime_type holds.
    if (is_file(r)) return tool::type_of_file(local_file_at(from.source));
    // A server that names no type and forbids guessing gets plain text, so the name in its address
    // can't turn the answer into a page.
    if (r.mime_type.is_empty() && !may_guess_type(r)) return "text/plain";
    return r.mime_type.is_empty() ? tool::type_of_file(from.get_file_name()) : tool::chars(r.mime_type);
}

bool names(tool::chars type, std::string_view kind) { return type.view().find(kind) != std::string_view::npos; }

// Servers that take pictures or texts from anybody may take anything that is called so.
bool is_markup(std::string_view type) {
    // Equal, and not just contained as in names(): a longer type with "text/html" in it is no
    // markup.
    return type == "text/html" || type == "application/xhtml+xml" || type == "image/svg+xml";
}

}  // namespace

bool may_guess_type(const request& r) {
    const tool::string* asked = r.response_headers.find("X-Content-Type-Options");
    tool::tokens<char> words(asked ? asked->to_slice() : tool::chars(), ",");  // a proxy may have joined two of them
    for (tool::chars word; words.next(word);) {
        if (word.trim().equals_ignore_case("nosniff")) return false;
    }
    return true;
}

// All that it doesn't call "inline". It may say so twice.
bool is_attachment(const request& r) {
    const tool::string* meant = r.response_headers.find("Content-Disposition");
    bool is_quoted = false;  // as names of files, which may have commas
    std::string unquoted;
    for (const char c : meant ? meant->view() : std::string_view()) {
        if (c == '"') is_quoted = !is_quoted;
        // Everything within quotes becomes a quote, so commas in the name of a file split nothing.
        // Of inline; filename="a,b", attachment two pieces are left, and the second makes it an
        // attachment.
        unquoted += is_quoted ? '"' : c;
    }
    tool::tokens<char> all(tool::chars(unquoted), ",");
    for (tool::chars one; all.next(one);) {
        const tool::chars word = one.chop(';').trim();
        // A piece that starts with a parameter, like filename=x, doesn't say how the answer is
        // meant.
        if (!word.is_empty() && !word.contains('=') && !word.equals_ignore_case("inline")) return true;
    }
    return false;
}

bool is_page(const request& r) {
    if (r.is_markup_given) return true;
    const tool::chars type = type_of(r);
    // With no type at all, a server's answer is a page and a local file isn't.
    return (type.is_empty() ? !is_file(r) : is_markup(type.view())) && !is_attachment(r);
}

void make_page_of_file(request& r) {
    const tool::bytes file = r.data_bytes();
    tool::string page;
    if (names(type_of(r), "image/")) {
        page = "<img src=\"" +
               tool::utf8::from_wchars(tool::xml_escape(tool::utf8::to_wide_string(r.get_final_url()))) + "\">";
    } else if (std::ranges::count(file, 0) == 0) {
        // Escaped, so that markup in a text is shown as it is written. A file with a zero byte
        // doesn't get here, and its page stays empty.
        const tool::ustring text = tool::xml_escape(tool::decode_text(file, r.encoding));
        page = "<pre style=\"white-space: pre-wrap\">" + tool::utf8::from_wchars(text) + "</pre>";
    }
    // Not before the page is complete, as it is made from the old data and the old encoding.
    r.data = tool::array<tool::byte>(tool::bytes_of(page));
    r.encoding = "utf-8";
}

}  // namespace html
