// Letters are the most of what a page paints.
#pragma once

namespace xskia {

// From now on, frames in memory get eight pixels of a letter at once, where the processor can do that. They look as the
// drawing library would make them.
void copy_letters_by_eights();

}  // namespace xskia
