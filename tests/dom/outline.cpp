/*
 * Turns a one-line outline into an element tree and a tree back into such a line, so that tests
 * can write and compare trees as text. read_element takes its view by reference and cuts off what
 * it has read, so after a recursive call the caller goes on right behind the child. The two
 * outline_of functions call each other down the tree, one for a node and one for a list. Of the
 * attributes they print just id and class.
 */
#include "tests/dom/outline.h"

#include "foundation/text_convert.h"

namespace tests {

namespace {

tool::ustring wide(std::string_view text) { return tool::utf8::to_wide_string(tool::chars(text)); }
std::string narrow(tool::wchars text) { return std::string(tool::utf8::from_wchars(text).view()); }

std::string_view take_word(std::string_view& text) {
    // Without a delimiter find_first_of gives npos, and the word is the whole rest.
    std::string_view word = text.substr(0, text.find_first_of("#.() '"));
    text.remove_prefix(word.size());
    return word;
}

tool::handle<html::element> read_element(std::string_view& text) {
    std::string_view name = take_word(text);
    tool::handle<html::element> made;
    if (name == "fragment")
        made = new html::document_fragment;
    else
        made = new html::element(html::tag::id_of_name(name));
    // Classes are gathered first, as they share one attribute: ".a.b" becomes "a b".
    tool::ustring classes;
    while (!text.empty() && (text[0] == '#' || text[0] == '.')) {
        bool is_id = text[0] == '#';
        text.remove_prefix(1);
        std::string_view word = take_word(text);
        if (is_id)
            made->set_attribute(html::attr::id, wide(word));
        else
            classes = classes + (classes.is_empty() ? u"" : u" ") + wide(word);
    }
    if (!classes.is_empty()) made->set_attribute(html::attr::class_, classes);
    if (text.empty() || text[0] != '(') return made;
    text.remove_prefix(1);
    // The loop ends at a ')' alone, so brackets and quotes in an outline must be balanced.
    while (text[0] != ')') {
        if (text[0] == ' ') {
            text.remove_prefix(1);
        } else if (text[0] == '\'') {
            // For 'one' the closing quote is at 4: three characters are taken and five removed.
            // There is no escape, so a text can't hold a quote.
            size_t end = text.find('\'', 1);
            made->append_child(new html::text(wide(text.substr(1, end - 1))));
            text.remove_prefix(end + 1);
        } else {
            made->append_child(read_element(text));
        }
    }
    text.remove_prefix(1);
    return made;
}

}  // namespace

tool::handle<html::element> make_tree(std::string_view outline) { return read_element(outline); }

std::string outline_of(tool::slice<tool::handle<html::node>> nodes) {
    std::string text;
    for (const auto& n : nodes) text += (text.empty() ? "" : " ") + outline_of(*n);
    return text;
}

std::string outline_of(const html::node& n) {
    const html::element* e = n.as_element();
    if (!e) return "'" + narrow(n.chars()) + "'";
    std::string text(html::tag::name_of_id(e->tag).view());
    if (e->has_attribute(html::attr::id)) text += "#" + narrow(e->get_attribute(html::attr::id));
    for (tool::wchars one : e->attributes().classes()) text += "." + narrow(one);
    return e->has_children() ? text + "(" + outline_of(e->children()) + ")" : text;
}

}  // namespace tests
