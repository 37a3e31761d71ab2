#include "controls/text_input/edit_history.h"

namespace html::behavior {

tool::ustring edit_history::own_copy(tool::wchars text) const {
    tool::ustring copy(text);
    if (is_secret_) copy.make_secure();
    return copy;
}

void edit_history::add_insertion(int at, tool::wchars text, bool replaces) {
    edit_step* last = steps_.is_empty() ? nullptr : &steps_.back();
    const bool goes_on = last && !last->inserted.is_empty() && last->at + last->inserted.length() == at;
    if (goes_on)
        last->inserted.append(text);
    else if (replaces && last && last->inserted.is_empty() && last->at == at)
        last->inserted = own_copy(text);
    else
        steps_.push({at, {}, own_copy(text)});
}

void edit_history::add_removal(int at, tool::wchars text) {
    edit_step* last = steps_.is_empty() ? nullptr : &steps_.back();
    const bool was_removal = last && last->inserted.is_empty();
    if (was_removal && last->at == at) {
        last->removed.append(text);
    } else if (was_removal && last->at == at + int(text.length())) {
        tool::ustring all = own_copy(text);
        all.append(last->removed);
        *last = {at, all, {}};
    } else {
        steps_.push({at, own_copy(text), {}});
    }
}

}  // namespace html::behavior
