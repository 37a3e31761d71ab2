// The places of a paragraph where a caret can stand, and how they are named in the tree.
//
// Place n lies before the n-th UTF-16 unit of the paragraph; the last one lies behind it all. The tree has several
// names for most of them, since white space that isn't shown and the edges of inline elements take no room.
#pragma once

#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"

namespace html {

class text_places {
public:
    // Shapes and breaks the text first when need be.
    text_places(view&, element& block);

    bool is_none() const { return !text_; }  // no text, or none that shows
    int last() const { return last_; }
    int of(const bookmark&, bool* shows = nullptr) const;  // and whether what is beside it in its node shows there
    // One name, wherever a caret comes from; none where it can't stand: inside a character, in generated text, beside a
    // float, behind the line break that ends the text. Where a line ends, it is the start of the next one if not told.
    bookmark name(int place, bool ends_line = false) const;
    bookmark name_in(const placed_line&, int place, bool ends_line = false) const;  // or the nearest one of the line
    bookmark name_by_next(int place) const;  // as the place before what follows it
    // Behind the blanks that people have written there. Those at which a line was wrapped hang out of it.
    int end_of(const placed_line&) const;
    // Over one character. False at the end.
    bool step(int& place, bool forwards) const;

    char16_t unit(int n) const { return n >= 0 && n < last_ ? flow_->characters[size_t(n)] : 0; }
    element* object(int n) const;  // what stands in the text as its n-th unit
    // The unit whose edge a position is. Behind the last of a line and before the first of the next are the same place,
    // but not on the same line.
    struct edge {
        int unit = 0;
        bool is_behind = false;
    };
    edge edge_of(const bookmark&) const;

    shaped_text& text() const { return *text_; }

private:
    const text_run* find_run_behind(const bookmark&) const;
    int find(const bookmark&, bool* shows) const;
    bool is_behind_room(int place) const;
    bool starts_line(int place) const;
    const text_run* nameable(int unit) const;

    view* view_;
    text_flow* flow_ = nullptr;
    shaped_text* text_ = nullptr;
    int last_ = 0;
};

}  // namespace html
