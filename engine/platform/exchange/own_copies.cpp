#include "platform/exchange/own_copies.h"

#include "dom/document.h"
#include "view/page_rights.h"

namespace html::clipboard {

static thread_local own_copy copies[2];
static thread_local int last_number = 0;

int last_own_copy() { return last_number; }

void forget_own_copy(copied_by how) { copies[int(how)] = {}; }

void note_own_copy(copied_by how, data& all, const element& from) {
    forget_own_copy(how);
    const document* page = from.get_document();
    const tool::handle<item> markup = all.resolve_item(clipboard_format::html);
    if (!markup || !page || is_in_sandbox(page)) return;
    copies[int(how)] = {static_cast<const html_item&>(*markup).content, from.base_url(), origin_of(*page),
                        ++last_number};
}

// On its way through the desktop, the markup may have got another header and frame. What is in them stays the same.
const own_copy* find_own_copy(const html_item& pasted, const document& into) {
    if (is_in_sandbox(&into)) return nullptr;
    for (const own_copy& own : copies) {
        const bool is_same_place = own.from.server.is_empty() || own.from.server == origin_of(into).server;
        const bool is_seen = is_same_place && own.from.is_trusted == is_trusted(&into);
        if (!own.markup.is_empty() && is_seen &&
            pasted.content.view().find(without_cf_html_header(own.markup).view()) != std::string_view::npos)
            return &own;
    }
    return nullptr;
}

tool::handle<item> given_to(const document& page, tool::handle<item> what) {
    if (!what || what->format != clipboard_format::html || is_trusted(&page)) return what;
    const html_item& markup = static_cast<const html_item&>(*what);
    return markup.url == page.url().source ? what : new html_item(markup.content);
}

}  // namespace html::clipboard
