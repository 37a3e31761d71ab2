// The behaviors that come with the engine.
#pragma once

namespace html::behavior {

// Makes them known by their names. Done once, before the first page.
void register_controls();

}  // namespace html::behavior
