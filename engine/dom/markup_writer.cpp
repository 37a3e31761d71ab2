// Nodes write themselves as markup that reads as the same nodes again.
#include "dom/markup_writer.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/fragment.h"
#include "dom/markup_tokenizer.h"
#include "dom/page_changes.h"
#include "dom/tree_builder.h"
#include "dom/writers.h"
#include "foundation/patience.h"
#include "foundation/text_convert.h"
#include "style/declared_properties.h"
#include "view/saved_pages.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace html {
namespace {

// Scripts can make an element of any name. One that readers would cut is that of another element.
void write_tag_name(ostream& out, const element& e) {
    const tool::string name = tag::name_of_id(e.tag);
    if (e.tag < tag::built_in_count) return out.write_ascii(name.view());
    const tool::ustring whole = tool::utf8::to_wide_string(name.to_slice());
    out.write(is_tag_name(whole) ? whole : tool::ustring(u"unknown"));
}

// Nor is an attribute written whose name would change what stands around it.
void write_attribute(ostream& out, int id, const tool::ustring& value) {
    const tool::string name = attr::name_of_id(id);
    const tool::ustring others = id < attr::built_in_count ? tool::ustring() : tool::utf8::to_wide_string(name);
    if (id >= attr::built_in_count && !is_attribute_name(others)) return;
    out.write_ascii(" ");
    others.is_empty() ? out.write_ascii(name.view()) : out.write(others);
    if (value.is_empty()) return;
    out.write_ascii("=\"");
    out.write_escaped(value);
    out.write_ascii("\"");
}

bool is_raw(const element* e) { return e && tag::get_content(e->tag) == tag::content::raw; }

// What readers pass by would hide the ends of what they read.
tool::ustring without_selection_marks(tool::wchars text) {
    tool::array<char16_t> left(text);
    left.remove_if(is_selection_mark);
    return tool::ustring(left.to_slice());
}

// As it is. What the reader would take for more than text goes into a section; "]]>" ends one, so it is divided.
void write_raw(ostream& out, tool::wchars text, int tag) {
    if (std::any_of(text.begin(), text.end(), is_selection_mark))
        return write_raw(out, without_selection_marks(text), tag);
    tool::ustring lower = tool::ustring(text).to_lower();
    tool::ustring end_tag = u"</" + tool::utf8::to_wide_string(tag::name_of_id(tag).to_slice());
    if (lower.to_slice().index_of(end_tag.to_slice()) < 0 && lower.to_slice().index_of(tool::wchars(u"<![cdata[")) < 0)
        return out.write(text);
    out.write_ascii("<![CDATA[");
    for (int at; (at = text.index_of(tool::wchars(u"]]>"))) >= 0; text = text.skip(size_t(at) + 2)) {
        out.write({text.data(), size_t(at) + 2});
        out.write_ascii("]]><![CDATA[");
    }
    out.write(text);
    out.write_ascii("]]>");
}

// Scripts may have put comments there, and texts that end the element only together. A PLAINTEXT has its lines in
// elements.
tool::ustring raw_text(const element& e) {
    tool::ustring all;
    for (const tool::handle<node>& child : e.children()) {
        const element* line = child->as_element();
        if (line && child != e.children()[0]) all.append(u"\n");
        if (child->is_text()) all.append(child->chars());
        for (int i = 0; line && i < line->child_count(); ++i) all.append(line->children()[size_t(i)]->chars());
    }
    return all;
}

// Of a text that is edited. In any other place, an empty paragraph takes no room.
bool is_blank_line(const element& e) {
    constexpr int paragraphs[] = {tag::p, tag::div, tag::text, tag::li, tag::h1, tag::h2, tag::h3, tag::h4};
    if (std::ranges::find(paragraphs, e.tag) == std::end(paragraphs)) return false;
    const element* above = e.parent();
    const bool is_empty = e.child_count() == 1 && e.children()[0]->is_text() && e.children()[0]->chars().is_empty();
    return is_empty && above && above->child_count() > 1;
}

void write_content(ostream& out, const element& e) {
    if (is_raw(&e) && !has_references(e.tag)) return write_raw(out, raw_text(e), e.tag);
    if (const document_fragment* apart = template_content(e)) write_content(out, *apart);
    if (out.is_edited_text && is_blank_line(e)) return out.write_ascii("<br/>");
    const bool was_edited_text = std::exchange(out.is_edited_text, out.is_edited_text || is_editor(e));
    bool first = true;
    for (const tool::handle<node>& child : e.children()) {
        if (tool::patience::is_over()) break;
        // A text area ends with a line of its own.
        if (e.tag == tag::textarea && !first && e.behaviors() && child->chars() == tool::wchars(u"\n")) continue;
        // Readers take a text area's content for text, whatever it holds until it shows that.
        if (has_references(e.tag) && !child->is_text()) {
            tool::array<char16_t> text;
            if (child->as_element()) child->collect_text(text, e.view(), true);
            out.write_escaped(text.to_slice());
        } else {
            child->emit_markup(out);
        }
        first = false;
    }
    out.is_edited_text = was_edited_text;
}

}  // namespace

void ostream::write_escaped(tool::wchars text) {
    // Readers pass by the marks of a selection, and what these divide would become one word.
    constexpr std::u16string_view special = u"\"&<>\u00A0\r\u0086\u0087";
    constexpr std::string_view references[] = {"&quot;", "&amp;", "&lt;",   "&gt;",
                                               "&nbsp;", "&#13;", "&#134;", "&#135;"};
    while (!text.is_empty()) {
        size_t length = std::min(text.view().find_first_of(special), text.length());
        if (length) write({text.data(), length});
        if (length == text.length()) return;
        write_ascii(references[special.find(text[length])]);
        text = text.skip(length + 1);
    }
}

void text::emit_markup(ostream& out) const {
    if (is_raw(parent()) && !has_references(parent()->tag))
        write_raw(out, chars(), parent()->tag);
    else
        out.write_escaped(chars());
}

// Readers know no references here, so only what would end the comment early is written as one.
void comment::emit_markup(ostream& out) const {
    out.write_ascii("<!--");
    const tool::ustring all = without_selection_marks(chars());
    const std::u16string_view text = all.view();
    for (std::u16string_view start : {u">", u"->", u"!>", u"-!>"}) {
        if (text.starts_with(start)) out.write_ascii(" ");
    }
    size_t done = 0;
    for (size_t at = 0; (at = text.find(u'>', at)) != text.npos; ++at) {
        const std::u16string_view before = text.substr(0, at);
        if (!before.ends_with(u"--") && !before.ends_with(u"--!")) continue;
        out.write(tool::wchars(text.data() + done, at - done));
        out.write_ascii("&gt;");
        done = at + 1;
    }
    out.write(tool::wchars(text.data() + done, text.size() - done));
    out.write_ascii("-->");
}

bool has_references(int tag) { return tag == tag::textarea; }
bool begins_on_next_line(int tag) { return tag == tag::pre || tag == tag::textarea; }

namespace {

void write_attributes_to_save(ostream& out, const element& e) {
    static const int srcdoc = attr::id_of_name("srcdoc");
    const document* shown = page_to_save_with(e);
    // The text of an editor stays as it is. Elsewhere, styles leave out what they may not name.
    const bool keeps_style = out.is_edited_text && e.has_attribute(attr::style);
    // A sheet counts for the page still, though somebody else has written there.
    const bool is_filled_sheet = e.tag == tag::style && !out.is_edited_text && !is_quoted(e) && is_brought_by_others(e);
    const bool is_marked = out.is_edited_text || (is_brought_by_others(e) && !is_filled_sheet);
    if (is_marked) {
        const int text = e.written_by.text;
        const std::string number = text ? " " + std::to_string(text) : std::string();
        write_attribute(out, writer_attribute, tool::ustring(name_of_others) + tool::widen_ascii(number));
    } else if (is_moved_by_readers(e)) {
        write_attribute(out, writer_attribute, name_of_page);
    }
    const auto is_of_record = [&](const attribute_item& a) { return !is_marked && a.written_by == writer::anybody; };
    const auto write = [&](bool of_record) {
        for (const attribute_item& item : e.attributes().items()) {
            if ((item.id != attr::style || keeps_style) && is_of_record(item) == of_record)
                write_attribute(out, item.id, item.value);
        }
    };
    write(false);
    const tool::ustring style = keeps_style ? tool::ustring() : e.style_text_to_save();
    if (!style.is_empty()) write_attribute(out, attr::style, style);
    if (shown) write_attribute(out, srcdoc, beginning_to_save(*shown) + markup_to_save(*shown));
    if (!is_filled_sheet && !std::ranges::any_of(e.attributes().items(), is_of_record)) return;
    write_attribute(out, writer_attribute, name_of_record);
    write(true);
}

}  // namespace

void write_start_tag(ostream& out, const element& e) {
    out.write_ascii("<");
    write_tag_name(out, e);
    if (out.is_page_to_save) {
        write_attributes_to_save(out, e);
    } else {
        if (out.saved_draft) out.saved_draft->quotes_others |= is_written_by_others(e, out.saved_draft->own_text);
        for (const attribute_item& item : e.attributes().items()) {
            // Scripts have set it as a text, which names no programs once it is shown.
            const bool is_given = out.saved_draft && item.id == attr::style && item.written_by == writer::program;
            write_attribute(out, item.id, is_given ? e.style_text_to_save() : item.value);
        }
        // What a style attribute said, and what scripts have changed since.
        if (const style_prop_map* own = e.runtime_style(); own && !e.has_attribute(attr::style)) {
            if (tool::ustring text = own->to_css_text(); !text.is_empty()) write_attribute(out, attr::style, text);
        }
    }
    out.write_ascii(tag::get_content(e.tag) == tag::content::void_ ? "/>" : ">");
    if (begins_on_next_line(e.tag) && e.child_count() && e.children()[0]->chars().starts_with(tool::wchars(u"\n")))
        out.write_ascii("\n");
}

void write_end_tag(ostream& out, const element& e) {
    if (tag::get_content(e.tag) == tag::content::void_) return;
    out.write_ascii("</");
    write_tag_name(out, e);
    out.write_ascii(">");
}

// Whoever reads the content makes it again.
bool is_implied(const element& e) {
    if (e.is_synthetic() || !e.stored_state().has(element_state::synthetic)) return e.is_synthetic();
    // Pages know of the groups that their rows are in, and of the menus that they open.
    return e.tag != tag::tbody && e.tag != tag::menu && (e.tag != tag::popup || e.get_attribute(attr::role) == u"list");
}

// Shows once more what its control holds, or opens it.
bool is_part_of_control(const element& e) {
    return e.stored_state().has(element_state::synthetic) &&
           (e.tag == tag::caption || e.tag == tag::button || e.tag == tag::var);
}

void element::emit_markup(ostream& out) const {
    if (is_part_of_control(*this)) return;
    if (is_implied(*this)) return write_content(out, *this);
    write_start_tag(out, *this);
    // A frame loads its page again. Who quotes somebody's text has no part in what its frames show.
    if (tag::get_content(tag) != tag::content::void_ && !shows_page(*this)) write_content(out, *this);
    write_end_tag(out, *this);
}

tool::ustring outer_markup(const node& n) {
    ustring_stream out;
    n.emit_markup(out);
    return tool::ustring(out.characters.to_slice());
}

tool::ustring inner_markup(const element& e) {
    ustring_stream out;
    write_content(out, e);
    return tool::ustring(out.characters.to_slice());
}

tool::ustring markup_to_save(const document& page) {
    ustring_stream out;
    out.is_page_to_save = true;
    page.emit_markup(out);
    return tool::ustring(out.characters.to_slice());
}

draft draft_to_save(const element& editor, int own_text) {
    draft saved{.own_text = own_text};
    ustring_stream out;
    out.saved_draft = &saved;
    write_content(out, editor);
    saved.markup = tool::ustring(out.characters.to_slice());
    return saved;
}

// ---- for people and tests

namespace {

std::string quoted(tool::wchars text) {
    std::string out = "\"";
    for (char c : tool::utf8::from_wchars(text)) {
        if (c == '\n')
            out += "\\n";
        else if (c == '"' || c == '\\')
            out += '\\', out += c;
        else
            out += c;
    }
    return out + '"';
}

void dump(std::string& out, const node& n, int level) {
    std::string indent(size_t(level) * 2, ' ');
    const element* e = n.as_element();
    if (!e) {
        out += indent;
        if (n.is_comment())
            out += "<!--" + std::string(tool::utf8::from_wchars(n.chars()).view()) + "-->\n";
        else
            out += quoted(n.chars()) + '\n';
        return;
    }
    out += indent + '<' + std::string(tag::name_of_id(e->tag).view()) + ">\n";
    std::vector<std::string> attributes;
    for (const attribute_item& item : e->attributes().items())
        attributes.push_back(std::string(attr::name_of_id(item.id).view()) + '=' + quoted(item.value));
    std::sort(attributes.begin(), attributes.end());
    for (const std::string& line : attributes) out += indent + "  " + line + '\n';
    if (const document_fragment* apart = template_content(*e)) {
        for (const tool::handle<node>& child : apart->children()) dump(out, *child, level + 1);
    }
    for (const tool::handle<node>& child : e->children()) dump(out, *child, level + 1);
}

}  // namespace

tool::string dump_tree(const node& n) {
    std::string out;
    dump(out, n, 0);
    return tool::string(out);
}

}  // namespace html
