/*
 * Reduces a tree of inserted markup, in place, to what an edited text may hold. An element that
 * goes whole is removed at once. Of the others the children are cleaned first; then the element is
 * kept, turned into a DIV, replaced by its content, or spread over the blocks in it. The lists of
 * tags and attributes at the top decide which. Markup from outside also loses most attributes and
 * gets elements for some of its styles, which have to be read before they are removed.
 */
#include "controls/editor/commands/paste_cleaning.h"

#include "controls/editor/commands/markup_fragment.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"

#include <algorithm>

namespace html::behavior {

namespace {

template <size_t N>
bool is_among(const int (&ids)[N], int id) {
    return std::find(std::begin(ids), std::end(ids), id) != std::end(ids);
}

bool is_kept(int id) {
    using namespace tag;
    constexpr int kept[] = {
        i,        b,        u,        s,     q,     del,     ins,        abbr,    small,      sub,      sup,    em,
        strong,   dfn,      code,     samp,  kbd,   var,     cite,       br,      input,      output,   button, select,
        textarea, p,        ul,       ol,    dl,    menu,    pre,        div,     blockquote, dd,       dt,     li,
        form,     hr,       h1,       h2,    h3,    h4,      h5,         h6,      address,    a,        img,    map,
        body,     table,    td,       th,    tbody, thead,   tfoot,      caption, col,        colgroup, tr,     option,
        optgroup, fieldset, legend,   span,  label, picture, section,    article, aside,      header,   footer, main,
        nav,      mark,     progress, meter, time,  figure,  figcaption, details, summary,    video,    source};
    return is_among(kept, id);
}

// Added to the list above for markup from programs. IFRAME is here and also among those that go
// whole, so it stays when a program inserts it, and goes with its content when it comes from
// outside.
bool is_kept_of_programs(int id) {
    constexpr int kept[] = {tag::html, tag::head, tag::title, tag::style, tag::meta, tag::param, tag::iframe};
    return is_among(kept, id);
}

// Not even their text is for readers.
bool goes_whole(int id) {
    constexpr int gone[] = {tag::iframe, tag::frame, tag::frameset, tag::object, tag::svg, tag::canvas, tag::include};
    // Beyond the list, a tag of kind none goes whole, except HTML and MAP. One that is_kept names
    // stays all the same, as is_unwanted asks for that too.
    return is_among(gone, id) || (tag::get_kind(id) == tag::kind::none && id != tag::html && id != tag::map);
}

// Style, class and id are not in the list, so elements from outside lose them.
bool tells_meaning(int attribute) {
    using namespace attr;
    constexpr int kept[] = {href, src, alt, title, lang, dir, width, height, rowspan, colspan, start, type, value};
    return is_among(kept, attribute);
}

class markup_cleaner {
public:
    markup_cleaner(markup_origin origin, const tool::string& base_url)
        : is_foreign_(origin == markup_origin::outside), base_url_(base_url) {}

    void clean_children(element& around) {
        // Backwards, as the content of an unwrapped element takes its index: three nodes put at 2
        // stand at 2 to 4, and the walk goes on with 1. They were cleaned within their old parent
        // and need no second visit.
        for (int i = around.child_count(); i-- > 0;) {
            const tool::handle<element> e = around.children()[size_t(i)]->as_element();
            if (!e) continue;
            if (e->tag != tag::html && is_unwanted(*e)) {
                around.remove_children(i, i + 1);
                continue;
            }
            clean_children(*e);
            // Word processors put whole texts into a B that isn't.
            const tool::wchars weight = declared(*e, u"font-weight");
            const bool is_plain = is_foreign_ && e->tag == tag::b && (weight == u"normal" || weight == u"400");
            if (is_foreign_ && e->tag == tag::span && !has_blocks(*e)) mark_up_looks(*e, around.tag == tag::a);
            if (is_foreign_)
                clean_attributes(*e);
            else
                e->remove_attribute(attr::style);
            // Judged by what is left now. A SPAN with font-weight 700 has a B inside and no
            // attributes, so it is unwrapped and the B stays. A link left without attributes
            // becomes its text, and such an IMG vanishes.
            const bool is_known = is_kept(e->tag) || (!is_foreign_ && is_kept_of_programs(e->tag));
            // A DIV keeps the line boundary that would be lost by unwrapping an unknown block.
            if (!is_known && tag::get_kind(e->tag) == tag::kind::block)
                e->morph(tag::div);
            else if (!is_known || is_plain || says_nothing(*e))
                unwrap(around, *e, i);
            else if (is_foreign_ && is_inline_node(*e) && has_blocks(*e))
                replace(around, i, spread_over(*e, take_children(*e)));
        }
    }

private:
    bool is_unwanted(const element& e) const {
        return goes_whole(e.tag) && (is_foreign_ || !is_kept_of_programs(e.tag)) && !is_kept(e.tag);
    }

    bool says_nothing(const element& e) const {
        const bool is_mere_holder = e.tag == tag::span || e.tag == tag::a || e.tag == tag::img;
        return is_foreign_ && is_mere_holder && e.attributes().is_empty();
    }

    void clean_attributes(element& e) {
        attribute_bag kept;
        for (const attribute_item& a : e.attributes().items()) {
            if (!tells_meaning(a.id)) continue;
            // These two count only with an address that passes; an empty answer leaves the
            // attribute out.
            if (a.id != attr::href && a.id != attr::src) {
                kept.set(a.id, a.value, a.written_by);
            } else if (const tool::string address = clean_address(a.value, a.id == attr::src); !address.is_empty()) {
                kept.set(a.id, tool::utf8::to_wide_string(address), a.written_by);
            }
        }
        e.init_attributes(kept);
    }

    // Nothing for what would run, or read the files of whoever pastes it. Line ends and tabs in an address don't count.
    tool::string clean_address(tool::wchars written, bool is_picture) const {
        std::u16string one_line(written.trim());
        std::erase_if(one_line, [](char16_t c) { return c == '\t' || c == '\n' || c == '\r'; });
        // A relative address takes its scheme from the base, so it passes or fails the test below
        // together with the base.
        const tool::string address = tool::url::combine(base_url_, tool::utf8::from_wchars(one_line));
        // Picture data is let through for src alone; in an href, the scheme test refuses it.
        if (is_picture && address.to_slice().starts_with("data:image/")) return address;
        const tool::string scheme = tool::url(address).scheme;
        return scheme == "http" || scheme == "https" || scheme == "mailto" ? address : tool::string();
    }

    static tool::wchars declared(const element& e, tool::wchars property) {
        tool::tokens<char16_t> declarations(e.get_attribute(attr::style), u";");
        // The first declaration of the property answers. Without one the text is empty, which asks
        // for none of the looks.
        for (tool::wchars one, name, value; declarations.next(one);) {
            if (one.split_at(u':', name, value) && name.trim() == property) return value.trim();
        }
        return {};
    }

    // What word processors say by styles becomes elements, which stay. Links have a line anyway.
    static void mark_up_looks(element& span, bool is_link) {
        tool::wchars weight = declared(span, u"font-weight");
        // One declaration can name several lines: underline and line-through together give both a
        // U and an S.
        const auto lines = split_words(declared(span, u"text-decoration"));
        // Weights written as numbers are bold from here on: 600 and 700 give a B, 500 doesn't.
        constexpr int least_bold = 600;
        int number = 0;
        const struct {
            int tag;
            bool is_wanted;
        } looks[] = {
            {tag::b, weight.starts_with(u"bold") || (tool::parse_int(weight, number) && number >= least_bold)},
            {tag::i, declared(span, u"font-style") == u"italic"},
            {tag::u, !is_link && lines.contains(u"underline")},
            {tag::s, lines.contains(u"line-through")},
        };
        for (const auto& look : looks) {
            if (!look.is_wanted) continue;
            const tool::handle<element> marked = new element(look.tag);
            marked->insert_children_at(0, take_children(span));
            span.append_child(marked);
        }
    }

    using node_list = tool::array<tool::handle<node>>;

    static node_list take_children(element& e) {
        // The handles in this list keep the nodes alive while they have no parent.
        const node_list content(e.children());
        e.remove_children(0, e.child_count());
        return content;
    }

    static void replace(element& around, int index, const node_list& nodes) {
        around.remove_children(index, index + 1);
        around.insert_children_at(index, nodes);
    }

    static void unwrap(element& around, element& e, int index) { replace(around, index, take_children(e)); }

    static bool has_blocks(const element& e) {
        return std::any_of(e.children().begin(), e.children().end(), [](const auto& n) { return !is_inline_node(*n); });
    }

    // Blocks come out of an element that belongs into a line: it stands in each of them from then on.
    static node_list spread_over(const element& e, const node_list& content) {
        // A B that holds "one", a P with "two", and then "three" gives a B, a P with a B inside,
        // and another B. Inline nodes in a row share one copy, and a block ends the row.
        node_list all;
        tool::handle<element> part;
        for (const tool::handle<node>& n : content) {
            if (!is_inline_node(*n)) {
                element& block = *n->as_element();
                // Goes down through nested blocks until the copies stand around inline content.
                block.insert_children_at(0, spread_over(e, take_children(block)));
                all.push(n);
                part = nullptr;
            } else if (part || !n->is_space()) {
                // White space right after a block, or at the start, begins no copy and is left
                // out; within a row it is kept.
                if (!part) all.push(part = e.clone_element(false, true));
                part->append_child(n);
            }
        }
        return all;
    }

    const bool is_foreign_;
    // A reference, so the string has to outlive the cleaner; clean_markup uses the cleaner up
    // within one statement.
    const tool::string& base_url_;
};

}  // namespace

// The top itself is not judged and keeps its tag and attributes; the work starts with its
// children.
void clean_markup(element& top, markup_origin origin, const tool::string& base_url) {
    markup_cleaner(origin, base_url).clean_children(top);
}

}  // namespace html::behavior
