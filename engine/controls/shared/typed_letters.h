// Letters that lead to a line of a list or a menu.
#pragma once

#include "controls/shared/typing_pace.h"
#include "dom/element.h"

#include <functional>

namespace html::behavior {

// Capitals are no others.
bool begins_with(const element& line, const tool::ustring& letters);

// Those that are typed without a pause are the beginning of one line. The same one again leads on, through all lines
// that begin with it.
class typed_letters {
public:
    // Behind the current line, and round.
    using find_next = std::function<element*(const tool::ustring& beginning)>;

    // Answers the line that they lead to, which may be the current one; null for none.
    element* add(const tool::ustring& letter, element* current, const find_next&);
    void end() { letters_ = {}; }

private:
    tool::ustring letters_;
    typing_pace pace_;
};

}  // namespace html::behavior
