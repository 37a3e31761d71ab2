// Images that are made when they are first asked for, and kept by name: the icons of file types and their like.
#pragma once

#include "foundation/dictionary.h"
#include "graphics/image.h"

#include <mutex>

namespace gool {

// May be asked by several threads.
class bitmap_list {
public:
    virtual ~bitmap_list() = default;

    // Null when none could be made; that is remembered too.
    tool::handle<image> get(const tool::string& name, gool::size size) {
        std::lock_guard guard(lock_);
        if (const tool::handle<image>* known = images_.find(name)) return *known;
        tool::handle<image> made = create(name, size);
        images_.set(name, made);
        return made;
    }

protected:
    virtual tool::handle<image> create(const tool::string& name, gool::size) = 0;

private:
    std::mutex lock_;
    tool::dictionary<tool::string, tool::handle<image>> images_;
};

}  // namespace gool
