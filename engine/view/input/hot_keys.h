// Key combinations that a window takes before its page hears of them.
#pragma once

#include <functional>
#include <map>

namespace html {

// Belongs to the keyboard of its view.
class hot_keys {
public:
    using handler = std::function<bool()>;  // whether it takes the key

    // Answers a number that is never given again. The modifiers are those of html::key_modifier.
    int add(int key, unsigned modifiers, handler);
    bool remove(int number);

    // Calls whoever waits for it, the newest first, until one has taken it.
    bool press(int key, unsigned modifiers);

private:
    struct entry {
        int key;
        unsigned modifiers;
        handler call;
    };
    std::map<int, entry> entries_;
    int last_ = 0;
};

}  // namespace html
