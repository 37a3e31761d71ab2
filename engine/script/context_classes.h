// Which classes and modules scripts find, and in which order a new context gets them.
#pragma once

namespace qjs {

class context;

void declare_classes(context&);

}  // namespace qjs
