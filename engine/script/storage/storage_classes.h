// The module "@storage", and the classes of what it opens.
#pragma once

#include "script/storage/open_storage.h"

namespace qjs {

// Of one script object.
class script_index final : public tool::resource_x<script_index> {
public:
    script_index(open_storage& s, storage::oid number) : storage(&s), number(number) {}
    ~script_index() override { storage->forget_index(number); }

    tool::handle<open_storage> storage;
    storage::oid number;
    void* object = nullptr;                // the engine's
    std::optional<index_content> content;  // when its storage has closed
};

void declare_storage(JSContext*);
void declare_index_classes(JSContext*);
// Throws om::type_error for a type that keys can't have.
hvalue create_index(open_storage&, tool::wchars type, std::optional<bool> is_unique);

}  // namespace qjs
