// What styles ask of the view: the outermost style, fonts, and the variables of media queries.
#include "css/keyword_tables.h"
#include "style/computed_style.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

tool::handle<const style> view::root_style() {
    if (!parts_->root_style) {
        tool::handle<style> outermost = new style;
        outermost->font_family = u"Verdana";
        outermost->font_size = size_v(length_unit::pt, 10'000);
        outermost->color = gool::color(0, 0, 0);
        parts_->root_style = outermost;
    }
    return parts_->root_style;
}

const tool::dictionary<tool::ustring, tool::value>& view::media_vars() const { return parts_->media_vars; }
void view::mark_viewport_dependent() { parts_->viewport_dependent = true; }

}  // namespace html
