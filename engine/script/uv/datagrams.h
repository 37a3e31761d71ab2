// The class UDP of "@sys": sockets for datagrams.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class udp_class;

}  // namespace qjs
