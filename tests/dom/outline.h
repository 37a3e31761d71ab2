// Small trees as text, both ways: ul#list(li.odd('one') li('two')).
#pragma once

#include "dom/fragment.h"

#include <string>

namespace tests {

tool::handle<html::element> make_tree(std::string_view outline);
std::string outline_of(const html::node&);
std::string outline_of(tool::slice<tool::handle<html::node>>);

}  // namespace tests
