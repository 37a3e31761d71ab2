// What one program hands to another, as bytes: everything that is copied or dragged passes through this form.
#pragma once

#include "foundation/array.h"
#include "foundation/resource.h"

#include <vector>

namespace wing {

enum class data_kind {
    files,  // addresses in lines
    html,   // with the header that programs put before markup
    link,   // the address, a zero byte, the caption
    json,
    image,  // a file of any type that the decoders know
    text,
};

// Lives on the thread of the windows.
class exchange_data : public tool::resource_x<exchange_data> {
public:
    bool has(data_kind) const;
    std::vector<data_kind> kinds() const;  // as they were first set
    // Empty when there is none. What another program holds is fetched when it is first wanted.
    tool::bytes get(data_kind);
    void set(data_kind, tool::array<tool::byte>);
    virtual bool is_remote() const { return false; }

protected:
    virtual tool::array<tool::byte> fetch(data_kind) { return {}; }

private:
    struct entry {
        data_kind kind;
        tool::array<tool::byte> bytes;
    };
    std::vector<entry> entries_;
};

}  // namespace wing
