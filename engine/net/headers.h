// The headers of a question to a server, or of its answer.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

namespace html {

// In the order of their coming. Names count in any letter case; one that comes again has the later value.
class header_list {
public:
    struct item {
        tool::string name, value;
    };

    const tool::string* find(tool::chars name) const;  // null when there is none
    void set(tool::chars name, tool::string value);
    // As a server says it, perhaps not for the first time. What limits a page counts each time, of others the last.
    void add(tool::chars name, tool::string value);
    void go_on(tool::chars value);  // of the last one that was added, on another line
    bool remove(tool::chars name);
    void clear() { items_.clear(), last_added_ = -1; }

    int size() const { return items_.size(); }
    const item& at(int index) const { return items_.at(index); }
    const item* begin() const { return items_.begin(); }
    const item* end() const { return items_.end(); }

private:
    int index_of(tool::chars name) const;

    tool::array<item> items_;
    int last_added_ = -1;
};

}  // namespace html
