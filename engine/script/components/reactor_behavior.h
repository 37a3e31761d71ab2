// The behavior of <reactor>, by which markup places components.
#pragma once

namespace html::behavior {

void register_reactor();

}  // namespace html::behavior
