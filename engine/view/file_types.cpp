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

// Whether one part of a header is meant. It may have come twice; names of files stand in quotes, and may have commas.
bool says(const request& r, const char* header, bool (*is_meant)(tool::chars)) {
    const tool::string* told = r.response_headers.find(header);
    std::string text(told ? told->view() : std::string_view());
    bool is_quoted = false;
    for (char& c : text) {
        is_quoted ^= c == '"';
        if (is_quoted) c = '"';
    }
    tool::tokens<char> parts(tool::chars(text), ";,");
    for (tool::chars part; parts.next(part);) {
        if (is_meant(part.trim())) return true;
    }
    return false;
}

bool may_guess_type(const request& r) {
    return !says(r, "X-Content-Type-Options", [](tool::chars word) { return word.equals_ignore_case("nosniff"); });
}

// All that the server doesn't call "inline" is to be saved, and not opened.
bool is_attachment(const request& r) {
    return says(r, "Content-Disposition", [](tool::chars word) {
        return !word.is_empty() && !word.contains('=') && !word.equals_ignore_case("inline");
    });
}

std::string_view type_of(const request& r) {
    const tool::url from(r.get_final_url());
    if (is_file(r)) return tool::type_of_file(local_file_at(from.source)).view();
    if (r.mime_type.is_empty() && !may_guess_type(r)) return "text/plain";
    return r.mime_type.is_empty() ? tool::type_of_file(from.get_file_name()).view() : r.mime_type.view();
}

}  // namespace

// Servers that take pictures or texts from anybody may take anything that begins so.
bool is_called_so(const request& r) {
    const auto is = [type = type_of(r)](auto... names) { return ((type == names) || ...); };
    switch (r.type) {
        case request::data_type::style: return is("text/css");
        case request::data_type::script:
            return is("text/javascript", "application/javascript", "text/x-javascript", "application/x-javascript",
                      "text/ecmascript", "application/ecmascript");
        case request::data_type::media:
            return type_of(r).starts_with("audio/") || type_of(r).starts_with("video/") || is("application/ogg");
        default: return is("text/html", "application/xhtml+xml", "image/svg+xml");
    }
}

// The names of a program's own files say little: "start.part" is a drawing to others.
bool is_called_otherwise(const request& r) {
    const bool is_called = is_called_so(r);
    if (is_called || !may_guess_type(r)) return !is_called;
    const std::string_view type = type_of(r);
    // Servers call scripts and sheets many things, as "application/octet-stream" or "text/jsx".
    if (r.mime_type.is_empty() || r.type != request::data_type::html)
        return type.starts_with("image/") || type.starts_with("audio/") || type.starts_with("video/");
    const bool may_hold_pages = type == "application/zip" || type == "application/x-zip-compressed";
    return type != "text/plain" && !may_hold_pages;
}

static bool is_sandbox(tool::chars rule) {
    return tool::chars(rule.view().substr(0, rule.view().find_first_of(" \t\f"))).equals_ignore_case("sandbox");
}

bool is_disowned(const request& r) { return says(r, "Content-Security-Policy", is_sandbox); }

bool allows_scripts(const request& r) {
    return !says(r, "Content-Security-Policy", [](tool::chars rule) {
        tool::tokens<char> words(rule, " \t\f");
        for (tool::chars word; words.next(word);) {
            if (word.equals_ignore_case("allow-scripts")) return false;
        }
        return is_sandbox(rule);
    });
}

bool is_upload(const request& r) { return is_disowned(r) || is_attachment(r) || is_called_otherwise(r); }

// As browsers take it, whatever a program calls its pages.
static bool begins_as_page(const request& r) {
    const tool::bytes file = r.data_bytes();
    std::string_view markup(reinterpret_cast<const char*>(file.data()), file.size());
    markup.remove_prefix(std::min(markup.find_first_not_of("\xEF\xBB\xBF \t\r\n"), markup.size()));
    const auto begins = [&](std::string_view as) {
        return tool::chars(markup.substr(0, as.size())).equals_ignore_case(as);
    };
    return begins("<html") || begins("<!doctype html");
}

bool is_page(const request& r) {
    if (r.is_markup_given) return true;
    const bool is_unnamed_page = !is_file(r) || (!r.is_of_given_text && begins_as_page(r));
    return (type_of(r).empty() ? is_unnamed_page : is_called_so(r)) && !is_attachment(r);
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
