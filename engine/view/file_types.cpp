#include "view/file_types.h"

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

// Whether the server leaves it to others to say what it is.
bool may_guess_type(const request& r) {
    const tool::string* asked = r.response_headers.find("X-Content-Type-Options");
    tool::tokens<char> words(asked ? asked->to_slice() : tool::chars(), ",");  // a proxy may have joined two of them
    for (tool::chars word; words.next(word);) {
        if (word.trim().equals_ignore_case("nosniff")) return false;
    }
    return true;
}

std::string_view type_of(const request& r) {
    const tool::url from(r.get_final_url());
    if (is_file(r)) return tool::type_of_file(local_file_at(from.source)).view();
    if (r.mime_type.is_empty() && !may_guess_type(r)) return "text/plain";
    return r.mime_type.is_empty() ? tool::type_of_file(from.get_file_name()).view() : r.mime_type.view();
}

// All that the server doesn't call "inline" is to be saved, and not opened. It may say so twice.
bool is_attachment(const request& r) {
    const tool::string* meant = r.response_headers.find("Content-Disposition");
    bool is_quoted = false;  // as names of files, which may have commas
    std::string unquoted;
    for (const char c : meant ? meant->view() : std::string_view()) {
        if (c == '"') is_quoted = !is_quoted;
        unquoted += is_quoted ? '"' : c;
    }
    tool::tokens<char> all(tool::chars(unquoted), ",");
    for (tool::chars one; all.next(one);) {
        const tool::chars word = one.chop(';').trim();
        if (!word.is_empty() && !word.contains('=') && !word.equals_ignore_case("inline")) return true;
    }
    return false;
}

}  // namespace

bool is_called_so(const request& r) {
    const std::string_view type = type_of(r);
    switch (r.type) {
        case request::data_type::style: return type == "text/css";
        case request::data_type::script:
            return type.ends_with("/javascript") || type.ends_with("/x-javascript") || type.ends_with("/ecmascript");
        default: return type == "text/html" || type == "application/xhtml+xml" || type == "image/svg+xml";
    }
}

// The names of a program's own files say little: "start.part" is a drawing to others.
bool is_called_otherwise(const request& r) {
    if (is_called_so(r) || !may_guess_type(r)) return !is_called_so(r);
    const std::string_view type = type_of(r);
    if (r.mime_type.is_empty())
        return type.starts_with("image/") || type.starts_with("audio/") || type.starts_with("video/");
    // Pages come in archives, and so do sheets: "looks.zip#dark.css".
    const bool may_be_packed = r.type == request::data_type::html ||
                               (r.type == request::data_type::style && !tool::url(r.url).anchor.is_empty());
    return type != "text/plain" && !(may_be_packed && type == "application/zip");
}

bool is_disowned(const request& r) {
    const tool::string* policy = r.response_headers.find("Content-Security-Policy");
    if (!policy) return false;
    tool::tokens<char> rules(*policy, ";,");  // a comma begins another policy, which counts as well
    for (tool::chars rule, name; rules.next(rule);) {
        tool::tokens<char> words(rule.trim(), " \t\f");
        if (words.next(name) && name.equals_ignore_case("sandbox")) return true;
    }
    return false;
}

bool is_upload(const request& r) { return is_disowned(r) || is_attachment(r) || is_called_otherwise(r); }

bool is_page(const request& r) {
    if (r.is_markup_given) return true;
    return (type_of(r).empty() ? !is_file(r) : is_called_so(r)) && !is_attachment(r);
}

void make_page_of_file(request& r) {
    const tool::bytes file = r.data_bytes();
    tool::string page;
    if (type_of(r).starts_with("image/")) {
        page = "<img src=\"" +
               tool::utf8::from_wchars(tool::xml_escape(tool::utf8::to_wide_string(r.get_final_url()))) + "\">";
    } else if (std::ranges::count(file, 0) == 0) {
        const tool::ustring text = tool::xml_escape(tool::decode_text(file, r.encoding));
        page = "<pre style=\"white-space: pre-wrap\">" + tool::utf8::from_wchars(text) + "</pre>";
    }
    r.data = tool::array<tool::byte>(tool::bytes_of(page));
    r.encoding = "utf-8";
}

}  // namespace html
