/*
 * Keeps the graphics lent on each thread as a chain, innermost first, so that nested callbacks can
 * use outer ones; loans must end in reverse order, since the destructor reinstates its
 * predecessor.
 */
#include "api/drawing/lent_graphics.h"

namespace api {

namespace {

thread_local const lent_graphics* innermost;

}  // namespace

lent_graphics::lent_graphics(gool::graphics& g)
    : target(g),
      guard_(g),
      state_depth_(g.state_depth()),
      layer_count_(g.layer_count()),
      outer_(std::exchange(innermost, this)) {}

lent_graphics::~lent_graphics() { innermost = outer_; }

const lent_graphics* lent_graphics::find(const fenlow_graphics* name) {
    const lent_graphics* lent = innermost;
    while (lent && lent->name() != name) lent = lent->outer_;
    return lent;
}

}  // namespace api
