// Archives that answer for the addresses below them, as if they were folders.
#pragma once

#include "foundation/zip_cabinet.h"

namespace tool {

class mounted_archives {
public:
    // The address gets a "/" at its end when it has none. What was mounted there before gives way.
    void mount(chars address, handle<cabinet>);
    // True for every address below an archive, without data for what the archive lacks. The archive keeps the data.
    bool find(chars url, bytes& data) const;

private:
    dictionary<string, handle<cabinet>> archives_;  // by address
};

}  // namespace tool
