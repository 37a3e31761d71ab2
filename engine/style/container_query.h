// What @container asks of the nearest box around an element that says so: its width, as "(min-width: 400px)".
#pragma once

#include "css/expression_vm.h"
#include "foundation/weak_handle.h"
#include "graphics/geometry.h"

namespace html {

class document;
class element;
class style_bag;
class view;

// Values of container-type.
struct container_type {
    enum : int { normal = 0, inline_size = 1, size = 2 };
};

class container_query final : public tool::resource {
public:
    // The text may name the box first. Holds only while the enclosing query does.
    container_query(tool::wchars text, tool::handle<const container_query> enclosing, const style_bag* constants,
                    const tool::string& source, int line);

    bool holds(document&, const element&) const;

private:
    tool::ustring name_;
    tool::handle<const tool::eval::program> program_;
    tool::handle<const container_query> enclosing_;
};

// Boxes that were asked. Their sizes are only known once they are laid out, with the styles that this had led to.
class asked_containers {
public:
    void add(const element&);
    // Drops the styles below those that have another size now; whether there were any.
    bool recheck(view&);

private:
    struct asked {
        tool::weak_handle<element> box;
        gool::size size;
    };
    tool::array<asked> all_;
};

// Null where there is none. Without a name, any will do.
const element* find_container(const element&, tool::wchars name);

}  // namespace html
