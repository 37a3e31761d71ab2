// The hot keys that the scripts of a page have set: they go with the page.
#pragma once

#include "script/script_calls.h"
#include "view/view.h"

#include <vector>

namespace qjs {

class page_hot_keys {
public:
    page_hot_keys() = default;
    ~page_hot_keys();
    page_hot_keys(const page_hot_keys&) = delete;

    // In this window, which may be another one than that of the page. Answers its number there.
    int add(context& page, html::view& window, int key, unsigned modifiers, JSValueConst function);

private:
    struct entry {
        tool::weak_handle<html::view> window;
        int number;
    };
    std::vector<entry> entries_;
};

}  // namespace qjs
