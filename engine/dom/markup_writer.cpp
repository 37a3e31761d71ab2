#include "dom/element_extras.h"
#include "dom/fragment.h"
#include "dom/markup.h"
#include "foundation/text_convert.h"

namespace html {

namespace {

class text_stream final : public ostream {
public:
    void write(tool::wchars text) override { out.push_range(text); }
    void write_ascii(std::string_view text) override {
        for (char c : text) out.push(char16_t(static_cast<unsigned char>(c)));
    }
    tool::array<char16_t> out;
};

// What holds its own end tag is kept apart from it.
void write_raw(ostream& out, tool::wchars text) {
    bool needs_section = text.index_of(tool::wchars(u"</")) >= 0 || text.index_of(tool::wchars(u"<![CDATA[")) >= 0;
    if (!needs_section) return out.write(text);
    // The end of a section can't stand in it: it is cut in two.
    while (!text.is_empty()) {
        int end = text.index_of(tool::wchars(u"]]>"));
        tool::wchars part = end < 0 ? text : text.sub(0, end + 2);
        out.write_ascii("<![CDATA[");
        out.write(part);
        out.write_ascii("]]>");
        text = text.skip(part.length());
    }
}

const document_fragment* template_content(const element& e) {
    if (e.tag != tag::template_ || !e.extras_if_any()) return nullptr;
    for (const tool::handle<tool::resource>& r : e.extras_if_any()->resources) {
        if (auto* content = tool::as<document_fragment>(r.get())) return content;
    }
    return nullptr;
}

void write_children(ostream& out, const element& e) {
    bool raw = tag::get_content(e.tag) == tag::content::raw;
    if (const document_fragment* content = template_content(e)) write_children(out, *content);
    for (const tool::handle<node>& child : e.children()) {
        if (raw && child->is_text())
            write_raw(out, child->chars());
        else
            child->emit_markup(out);
    }
}

}  // namespace

void ostream::write_escaped(tool::wchars text) {
    while (!text.is_empty()) {
        size_t plain = 0;
        const char* escape = nullptr;
        for (; plain < text.length() && !escape; ++plain) {
            switch (text[plain]) {
            case '"': escape = "&quot;"; break;
            case '&': escape = "&amp;"; break;
            case '<': escape = "&lt;"; break;
            case '>': escape = "&gt;"; break;
            case 0xA0: escape = "&nbsp;"; break;
            }
        }
        write(text.sub(0, int(plain - (escape != nullptr))));
        if (escape) write_ascii(escape);
        text = text.skip(plain);
    }
}

void text::emit_markup(ostream& out) const { out.write_escaped(chars()); }

void comment::emit_markup(ostream& out) const {
    out.write_ascii("<!--");
    out.write(chars());
    out.write_ascii("-->");
}

void element::emit_markup(ostream& out) const {
    if (is_synthetic() || state_.has(element_state::synthetic)) return write_children(out, *this);
    tool::string name = tag::name_of_id(tag);
    out.write_ascii("<");
    out.write(tool::utf8::to_wide_string(name.to_slice()));
    for (const attribute_item& item : attributes_.items()) {
        out.write_ascii(" ");
        out.write(attr::wide_name_of_id(item.id));
        if (item.value.is_empty()) continue;
        out.write_ascii("=\"");
        out.write_escaped(item.value);
        out.write_ascii("\"");
    }
    if (tag::get_content(tag) == tag::content::void_) return out.write_ascii("/>");
    out.write_ascii(">");
    write_children(out, *this);
    out.write_ascii("</");
    out.write(tool::utf8::to_wide_string(name.to_slice()));
    out.write_ascii(">");
}

tool::ustring outer_markup(const node& n) {
    text_stream out;
    n.emit_markup(out);
    return tool::ustring(tool::wchars(out.out.to_slice()));
}

tool::ustring inner_markup(const element& e) {
    text_stream out;
    write_children(out, e);
    return tool::ustring(tool::wchars(out.out.to_slice()));
}

namespace {

void dump(const node& n, int depth, tool::string& out) {
    tool::string indent;
    for (int i = 0; i < depth; ++i) indent.append("  ");
    out.append(indent);
    if (n.is_comment()) {
        out.append("<!--"), out.append(tool::utf8::from_wchars(n.chars())), out.append("-->\n");
    } else if (n.is_text()) {
        out.append("\""), out.append(tool::utf8::from_wchars(n.chars())), out.append("\"\n");
    } else {
        const element& e = *n.as_element();
        out.append("<"), out.append(tag::name_of_id(e.tag)), out.append(">\n");
        std::vector<std::pair<std::string, std::string>> attributes;
        for (const attribute_item& item : e.attributes().items())
            attributes.emplace_back(attr::name_of_id(item.id).to_slice().view(), tool::utf8::from_wchars(item.value).to_slice().view());
        std::sort(attributes.begin(), attributes.end());
        for (const auto& [name, value] : attributes) {
            out.append(indent), out.append("  ");
            out.append(tool::chars(name + "=\"" + value + "\"\n"));
        }
        if (const document_fragment* content = template_content(e)) {
            for (const tool::handle<node>& child : content->children()) dump(*child, depth + 1, out);
        }
        for (const tool::handle<node>& child : e.children()) dump(*child, depth + 1, out);
    }
}

}  // namespace

tool::string dump_tree(const node& n) {
    tool::string out;
    dump(n, 0, out);
    return out;
}

}  // namespace html
