#include "view/page_rights.h"

#include "dom/document.h"
#include "platform/engine_options.h"

namespace html {

bool is_in_sandbox(const document* page) {
    while (page && !page->sandboxed) page = page->host_element() ? page->host_element()->get_document() : nullptr;
    return page;
}

bool may_write_files(const element& e) {
    return platform::options().script_features & platform::engine_options::files && !is_in_sandbox(e.get_document());
}

}  // namespace html
