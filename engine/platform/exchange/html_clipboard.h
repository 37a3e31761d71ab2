// Markup as programs hand it to each other: behind a header of offsets, with comments around the copied part.
#pragma once

#include "dom/selection_ctx.h"
#include "platform/exchange/clipboard_items.h"

namespace html::clipboard {

class html_item final : public item {
public:
    explicit html_item(tool::string content) : item(clipboard_format::html), content(std::move(content)) {}
    tool::value value() const override;
    tool::chars markup() const;

    const tool::string content;  // with its header
    tool::string url, title, generator;
};

// Never fails: without a sound header, only the address is missing.
tool::handle<html_item> html_item_from_cf_html(tool::bytes);

struct cf_html_header {
    int start_html = 0, end_html = 0, start_fragment = 0, end_fragment = 0;
    tool::string source_url;
    bool is_valid = false;
};
cf_html_header read_cf_html_header(tool::chars);
// All that stands behind the header, or the whole text when it has none.
tool::chars without_cf_html_header(tool::chars);

// Empty for a fragment that has a comment at its start, but none at its end.
tool::string cf_html_from_fragment(tool::chars fragment, tool::chars source_url);
tool::string cf_html_from_range(const bookmark& start, const bookmark& end);
tool::string cf_html_from_selection(const selection_ctx&);
// Without the comments.
tool::ustring selection_html(const selection_ctx&);

}  // namespace html::clipboard
