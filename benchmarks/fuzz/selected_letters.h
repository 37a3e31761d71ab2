// What people see of a selection: the letters that are blue are those that are selected.
#pragma once

#include "controls/selection/selection_model.h"
#include "graphics/bitmap.h"

#include <string>
#include <vector>

namespace fuzz {

struct letter {
    tool::handle<html::node> text;
    int at;
    char16_t character;
    const html::element* cell;  // around it
};

std::vector<letter> letters_in(const html::element&);
html::selection_model* selection_of(html::element&);  // null when nothing can be selected in it
bool is_selected(html::view&, html::selection_model&, const letter&);

tool::handle<gool::bitmap> paint(html::view&, gool::size);
// The first letter of the field that looks otherwise, and its place; empty when all is well.
std::string find_unlike_letter(html::view&, html::element& field, const gool::bitmap& shown);

}  // namespace fuzz
