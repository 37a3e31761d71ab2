// How long the engine takes for each of its steps, when everything is warm.
#pragma once

#include "view/view.h"

// Prints lines "name milliseconds" for the page that the view shows, which is changed by it.
void print_timings(html::view&, gool::size);
