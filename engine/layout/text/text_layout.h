// Laid-out text that hosts and scripts draw themselves: gool::graphics::draw_text.
#pragma once

#include "dom/element.h"
#include "foundation/color.h"

namespace html {
class text_flow;
}

namespace gool {

// Looks like text in the parent element would, and belongs to its view. Each change lays it out anew when it is next
// measured or drawn; without a view it measures nothing.
class text_layout : public tool::resource_x<text_layout> {
public:
    explicit text_layout(tool::wchars text = {}, html::element* parent = nullptr, tool::wchars class_name = {});
    std::string_view class_name() const override { return "gool.text_layout"; }

    void set_text(tool::wchars);
    tool::ustring get_text() const { return element_->get_text_content(); }
    void set_parent(html::element&);
    void set_class(tool::wchars);
    tool::ustring get_class() const;
    void set_style(tool::wchars declarations);
    tool::ustring get_style();
    void set_font(tool::wchars font);  // the value of a "font" property, in place of all other declarations
    tool::ustring get_font();
    void use_style(tool::handle<const html::style>);  // this one alone, and none of the parent's

    // As wide as the text and the style ask for, until it gets a width.
    void set_width(int);
    void set_height(int);
    size get_size();
    int min_width();
    int max_width();
    float natural_width();  // of its longest line in one piece, to the fraction of a pixel
    int min_height();
    // From the corner of the content.
    rect get_padding_box();
    rect get_border_box();

    struct line {
        int top, height, ascent;
        int start, length;  // in UTF-16 units of the text as it is shown
    };
    tool::array<line> get_lines();
    tool::ustring get_characters(const line&);

    void draw(graphics&, pointf at, argb color = argb::none);  // none leaves the style's colours

private:
    html::view* lay_out();  // null without a view
    html::text_flow* shaped();
    void changed();

    tool::handle<html::element> element_;
    tool::handle<html::element> parent_;  // kept alive: the text has its style from there
    int width_ = unset_int, height_ = unset_int;
    bool laid_out_ = false;
};

}  // namespace gool
