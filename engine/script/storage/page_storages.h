// The databases that a page has open.
#pragma once

#include "foundation/linked_list.h"

namespace qjs {

class open_storage;

struct page_storages : tool::l2elem<open_storage> {
    ~page_storages();  // saves and closes them
};

}  // namespace qjs
