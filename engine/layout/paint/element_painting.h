// Paints elements: their layers in order, and what they contain between them.
#pragma once

#include "dom/element.h"

#include <functional>

namespace html {

// What a container holds besides its flow: positioned descendants below and above, floats, and outlines over all.
// The function paints the rest, with the place of the content's own origin.
void paint_contained(view&, element& container, gool::graphics&, gool::point origin,
                     const std::function<void(gool::point)>& paint_flow);

// Draws what a container paints apart from the flow in which it stands, and which may be hidden there.
void draw_apart(view&, const element& container, element& box, gool::graphics&, gool::point at);

// Room for letters that reach out of the lines of a text, whose box they would be cut at.
gool::rect with_hanging_letters(view&, element&, gool::rect box);

using item_painting = void(view&, element& item, gool::graphics&, gool::point at);
// The items in the flow of a container whose paint boxes can be seen.
void for_each_shown_item(view&, element& container, gool::graphics&, gool::point origin, item_painting*);

// The background and border of a block in the flow, and of the blocks in it: where blocks overlap, all these lie below
// the floats and the text. What is painted as a whole has its turn later.
void paint_backgrounds_ahead(view&, element&, gool::graphics&, gool::point at);
// For the next element that is drawn: that this has been done.
void set_backgrounds_painted(bool);
bool take_backgrounds_painted();

// Whether what says nothing of its "visibility" is hidden by an element around it.
bool is_in_hidden();
class hidden_scope {
public:
    explicit hidden_scope(bool is_hidden);
    ~hidden_scope();
    hidden_scope(const hidden_scope&) = delete;

private:
    const bool before_;
};

// What the flow of the element draws, as far as it can be seen; its background and borders aren't part of it.
void paint_content(view&, element&, gool::graphics&, gool::point origin);

}  // namespace html
