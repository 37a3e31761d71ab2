// Holds on objects that stay on one thread, by those who may be on another one: hosts, and values that they pass on.
// The objects' own handles are counted without locks and never leave the thread. An object lives until both are gone.
#pragma once

#include "foundation/resource.h"

namespace tool::outside_holds {

// To be told once, before there are such objects.
void cover_class(type_id);
bool is_covered(const resource&);

// On any thread. Whoever adds one knows that the object lives: a new one has got a handle before.
void add(resource&);
// The last one ends an object without handles, on its own thread: with the next work that this does.
void drop(resource&);

// Asked when the last handle goes: the object lives on, and has one reference that the last hold gives back.
bool take_over(const resource&);

}  // namespace tool::outside_holds
