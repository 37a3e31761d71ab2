// Commands of the page: a button with a "command" attribute, the keys of an editor, a script.
#pragma once

#include "dom/document.h"

namespace html {

// Asks for a page, for a frame or for the view, whose document then receives it. The cause is whoever wants that, such
// as a link: it may be in another page, which gets nothing that it may not load itself. False for one in a mail that
// is answered or read in an editor: it replaces nothing around that.
bool load_into(view&, element& receiver, const tool::string& address, element* cause, bool is_of_given_text = false);
// What a text of somebody names takes the place of no program, whose window or frame shows it: people would take it for
// that. Says so.
bool may_replace(const element& shown, const document& page, const element& from, const tool::string& address);
// What a link of the page leads to. A handler may have taken the link away: the page asks for it all the same.
bool load_linked(view&, element& receiver, const tool::string& address, document& page, element* link);
// By programs of the desktop. A page from the network or in a sandbox, and links in a text that may be anybody's, only
// point them at the network. The scripts of strangers don't follow such links.
bool leads_to_desktop(const tool::ustring& target);
bool open_outside(const document&, const element* link, const tool::string& address);
// The place in the page that an address names behind "#"; null when there is none.
element* find_anchor(const document& page, tool::chars escaped_name, const element* link = nullptr);
// Of this id or name, in the page or in one around it.
element* find_frame(document& page, tool::wchars name, const element* link);

// By a click on the item.
bool may_give_command(const element& item, const tool::ustring& command);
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
