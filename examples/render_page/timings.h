// How long the engine takes for each of its steps, when everything is warm.
#pragma once

#include "view/view.h"

// Prints lines "name milliseconds". The view shows the page of this markup, and is changed by it.
void print_timings(html::view&, tool::bytes markup, gool::size);
