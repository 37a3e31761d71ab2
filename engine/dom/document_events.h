// Commands of the page: a button with a "command" attribute, the keys of an editor, a script.
#pragma once

#include "dom/document.h"

namespace html {

// Asks the target first whether it would, and answers whether it did.
bool exec_command(view&, element& source, element& target, const tool::ustring& command, const tool::value& parameter);

struct command_state {
    static constexpr int disabled = 2;
    bool is_known = false;
    tool::value state;  // "disabled", or what the target says
};
command_state query_command(view&, element& source, element& target, const tool::ustring& command,
                            const tool::value& parameter);

}  // namespace html
