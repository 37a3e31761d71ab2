/*
 * Turns the attributes and style of a shape into a path in the drawing's units. make_outline()
 * chooses by tag, takes lengths through shape_measures and has the add functions append to a new
 * path. Null stands for a tag without an outline, while a box or ellipse without extent gives an
 * empty path. Texts that follow a path use both find_referenced() and make_outline().
 */
#include "layout/svg/svg_shapes.h"

#include "dom/document.h"
#include "foundation/unicode_case.h"
#include "graphics/path_data.h"
#include "layout/svg/svg_lengths.h"
#include "platform/application.h"
#include "style/computed_style.h"

namespace html::svg {

namespace {

// The measures of a shape: a width or height that the style has comes before the attribute.
class shape_measures {
public:
    shape_measures(view& v, const element& e, gool::sizef box)
        : view_(v), element_(e), box_(box), attributes_(v, e, e.attributes(), box), style_(e.used_style()) {}

    float x(int attribute) const { return length(attribute, box_.width); }
    float y(int attribute) const { return length(attribute, box_.height); }
    bool has(int attribute) const { return element_.has_attribute(attribute); }

private:
    // The base also tells the axis. In a square box heights go through x() too, where both bases
    // are the same number.
    float length(int attribute, float base) const {
        const size_v* own = declared(attribute);
        if (!own) return base == box_.width ? attributes_.x(attribute) : attributes_.y(attribute);
        // 50% of a box 200 wide are 100 units.
        return own->is_percent() ? float(own->number() / 100) * base : to_units(view_, element_, *own);
    }
    const size_v* declared(int attribute) const {
        // Only width and height can come from the style; a value there that is neither a length
        // nor a share leaves the word to the attribute.
        if (attribute != attr::width && attribute != attr::height) return nullptr;
        const size_v& own = attribute == attr::width ? style_.width : style_.height;
        return own.is_definite_length() || own.is_share() ? &own : nullptr;
    }

    // Mostly references: the measures must not outlive the view, the element or its style.
    view& view_;
    const element& element_;
    const gool::sizef box_;
    const attribute_lengths attributes_;
    const style& style_;
};

void add_ellipse(gool::path& p, float cx, float cy, float rx, float ry) {
    if (rx <= 0 || ry <= 0) return;
    // From three o'clock, where dashes begin.
    p.start_figure(cx + rx, cy);
    // Two halves, because an arc that ends where it starts doesn't tell which ellipse is meant.
    p.arc_to(cx - rx, cy, rx, ry, 0, false, true);
    p.arc_to(cx + rx, cy, rx, ry, 0, false, true);
    p.close();
}

void add_box(gool::path& p, const shape_measures& lengths) {
    const gool::rectf box =
        gool::rectf::at({lengths.x(attr::x), lengths.y(attr::y)}, {lengths.x(attr::width), lengths.y(attr::height)});
    if (box.is_empty()) return;
    // A radius that isn't given is like the other one.
    const gool::pointf radii{lengths.x(lengths.has(attr::rx) ? attr::rx : attr::ry),
                             lengths.y(lengths.has(attr::ry) ? attr::ry : attr::rx)};
    if (radii.x <= 0 || radii.y <= 0) return p.add_rect(box);
    // A box of 100 by 20 with only an rx of 30 gets radii of 30 and 10.
    const gool::pointf fitted{std::min(radii.x, box.width() / 2), std::min(radii.y, box.height() / 2)};
    p.add_rounded_rect(box, {fitted, fitted, fitted, fitted});
}

void add_corners(gool::path& p, tool::wchars text, const attribute_lengths& lengths, gool::sizef box, bool is_closed) {
    // Cuts the next number off the front of the text and is false once nothing is left. A minus
    // begins a new number unless it comes first or follows an exponent: "1e-5-2" gives 1e-5 and
    // -2.
    auto take = [&text](tool::wchars& number) {
        auto separates = [](char16_t c) { return c == ',' || tool::uchar::is_space(c); };
        while (!text.is_empty() && separates(text.front())) text.pop_front();
        size_t length = 0;
        // "10-5" are two numbers.
        while (length < text.size() && !separates(text[length]) &&
               !(length && text[length] == '-' && (text[length - 1] | 0x20) != 'e'))
            ++length;
        number = text.sub(0, int(length));
        text = text.skip(length);
        return length > 0;
    };
    gool::pointf first, last;
    int count = 0;
    // A last number without a partner is dropped: "0,0 10,0 5" has two corners.
    for (tool::wchars across, down; take(across) && take(down); ++count) {
        last = {lengths.read(across, box.width), lengths.read(down, box.height)};
        if (count)
            p.line_to(last.x, last.y);
        else
            p.start_figure(last.x, last.y), first = last;
    }
    // A polyline is closed when its last corner is exactly the first; a lone corner would be equal
    // to itself, hence the count.
    if (count && (is_closed || (count > 1 && first == last))) p.close();
}

}  // namespace

element* find_referenced(const element& e) {
    static const int xlink_href = attr::id_of_name("xlink:href");
    tool::wchars target = e.get_attribute(e.has_attribute(attr::href) ? attr::href : xlink_href);
    const document* page = e.get_document();
    // Only references within the document are followed; a link to another file gives null.
    return page && target.starts_with(u"#") ? page->find_by_id(target.skip(1), &e) : nullptr;
}

tool::handle<gool::path> make_outline(view& v, const element& e, gool::sizef view_box) {
    const attribute_bag& attributes = e.attributes();
    const shape_measures lengths(v, e, view_box);
    tool::handle<gool::path> p = application::instance().create_path();
    switch (e.tag) {
        case tag::path:
            // The rule matters for outlines that may cross themselves, so box, circle, ellipse and
            // line do without it.
            p->set_fill_rule(e.used_style().svg->fill_rule.or_default());
            return parse_path_data(attributes.get(attr::d), *p), p;
        case tag::rect: return add_box(*p, lengths), p;
        case tag::circle:
            return add_ellipse(*p, lengths.x(attr::cx), lengths.y(attr::cy), lengths.x(attr::r), lengths.x(attr::r)), p;
        case tag::ellipse:
            // A radius that isn't given is like the other one.
            return add_ellipse(*p, lengths.x(attr::cx), lengths.y(attr::cy),
                               lengths.x(lengths.has(attr::rx) ? attr::rx : attr::ry),
                               lengths.y(lengths.has(attr::ry) ? attr::ry : attr::rx)),
                   p;
        case tag::line:
            p->start_figure(lengths.x(attr::x1), lengths.y(attr::y1));
            p->line_to(lengths.x(attr::x2), lengths.y(attr::y2));
            return p;
        case tag::polyline:
        case tag::polygon:
            p->set_fill_rule(e.used_style().svg->fill_rule.or_default());
            return add_corners(*p, attributes.get(attr::points), attribute_lengths(v, e, attributes, view_box),
                               view_box, e.tag == tag::polygon),
                   p;
        default: return nullptr;
    }
}

}  // namespace html::svg
