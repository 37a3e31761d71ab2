// The sounds that a page plays.
#pragma once

#include "foundation/linked_list.h"

namespace qjs {

class script_audio;

struct page_sounds : tool::l2elem<script_audio> {
    ~page_sounds();  // ends them
};

}  // namespace qjs
