// The text of an element as it reads, and where in the page each of its characters stands.
#pragma once

#include "dom/element.h"

#include <string>
#include <vector>

namespace html::accessibility {

// As the page is at the moment. Places count characters.
class readable_text {
public:
    readable_text(view&, element&);

    const std::u32string& characters() const { return characters_; }
    size_t size() const { return characters_.size(); }
    bookmark position_of(size_t place) const;  // invalid where nothing can be written
    size_t place_of(const bookmark&) const;    // the nearest one

    struct range {
        size_t start, end;
    };
    range line_at(size_t place) const;  // as it is broken now, with the sign that ends it
    gool::rect box_of(range) const;     // in the view's coordinates
    range style_run_at(size_t place) const;
    element* element_at(size_t place) const;  // the nearest one around it

private:
    struct run {
        size_t start;  // its first character
        tool::handle<node> of;
        int unit;  // from there on in the node
    };
    void add(element&);
    void add_text(node&);
    void add_character(node&, int unit, char32_t);
    void end_block();
    size_t run_at(size_t place) const;

    view& view_;
    const tool::handle<element> element_;
    std::u32string characters_;
    std::vector<run> runs_;
    int next_unit_ = 0;                    // where the last run would go on
    const element* last_block_ = nullptr;  // that the text before belongs to
};

}  // namespace html::accessibility
