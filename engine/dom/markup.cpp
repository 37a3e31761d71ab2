// The ways in which markup comes into a tree.
#include "dom/markup.h"

#include "dom/edited_text.h"
#include "dom/markup_tokenizer.h"
#include "dom/page_changes.h"
#include "dom/tree_builder.h"
#include "foundation/mime_types.h"
#include "foundation/unicode_case.h"
#include "foundation/url.h"
#include "net/request.h"

namespace html {

void parse_markup(element& target, tool::bytes data, const markup_source& source, view* view,
                  marked_selection* selection) {
    tree_builder(target, data, source, view, selection).read();
    if (view) request_full_relayout(*view, target);
}

namespace {

// Nobody reads all of a long text to find out that it has no declaration.
tool::bytes beginning_of(tool::bytes data) {
    constexpr int longest = 1 << 16;
    return data.sub(0, int(std::min<size_t>(data.size(), longest)));
}

// The first token that tells what kind of page this is.
markup_token find_beginning(markup_tokenizer& tokens) {
    for (;;) {
        const markup_token next = tokens.next();
        if (next != markup_token::text && next != markup_token::comment && next != markup_token::instruction)
            return next;
    }
}

// Nothing comes behind the drawing that the markup begins with. Letters of any encoding.
bool ends_with_drawing(tool::bytes data) {
    constexpr std::string_view end = "</svg>";
    size_t left = end.size();
    for (size_t i = data.size(); i-- && left;) {
        const char c = char(data[i]);
        const bool is_space = !c || c == ' ' || (c >= '\t' && c <= '\r');
        if (is_space && (!c || left == end.size())) continue;
        if (char(tool::uchar::to_lower(data[i])) != end[--left]) return false;
    }
    return !left;
}

}  // namespace

bool is_svg_markup(tool::bytes data, const markup_source& source) {
    istream in(beginning_of(data), source);
    markup_tokenizer tokens(in);
    const markup_token first = find_beginning(tokens);
    if (first == markup_token::start_tag) {
        // A page may begin with a drawing, too. Files of drawings may be cut off, or end with a remark.
        const bool is_file_of_drawing = source.url.view().starts_with("data:image/svg") ||
                                        tool::type_of_file(tool::url(source.url).get_file_name()) == "image/svg+xml";
        return tag::id_of_name(tokens.tag_name(), false) == tag::svg && (is_file_of_drawing || ends_with_drawing(data));
    }
    return first == markup_token::doctype && (tool::ustring(tokens.text()) + u" ").like(u"*svg *");
}

tool::ustring doctype_of(const document& page) {
    if (!page.document_request) return {};
    istream in(beginning_of(page.document_request->data_bytes()), {page.url().source, page.document_request->encoding});
    markup_tokenizer tokens(in);
    if (find_beginning(tokens) != markup_token::doctype) return {};
    return u"<!DOCTYPE" + tool::ustring(tokens.text()) + u">\n";
}

tool::handle<element> insert_markup(element& where, markup_place place, tool::bytes data, const markup_source& source,
                                    view& view) {
    tool::handle<element> place_holder = &where;
    bool is_inside = place <= markup_place::last;
    tool::handle<element> receiver = is_inside ? &where : where.parent();
    // One that only has an owner stands beside nothing.
    if (!receiver || (!is_inside && where.index() < 0)) return nullptr;

    if (place == markup_place::content) receiver->clear(&view);
    int index = place == markup_place::first   ? 0
                : place == markup_place::after ? where.index() + 1
                : is_inside                    ? receiver->child_count()
                                               : where.index();
    int behind = receiver->child_count() - index;
    tree_builder(*receiver, data, source, &view, nullptr).read(index);
    int end = receiver->child_count() - behind;

    tool::handle<element> made;
    for (int i = index; i < end && !made; ++i) made = receiver->children()[size_t(i)]->as_element();
    if (place == markup_place::replacement) where.remove(true, &view);
    bool replaces = place == markup_place::content || place == markup_place::replacement;
    if (receiver->stored_state().has(element_state::content_editable)) fill_empty_paragraphs(*receiver);
    receiver->children_changed(&view, element::content_added, index);
    if (replaces) mark_content_changed(view, *receiver, element::content_removed);
    return made;
}

}  // namespace html
