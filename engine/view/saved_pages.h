// Pages of strangers that were saved: by lying on this machine, they get none of the rights of a program's own pages.
#pragma once

#include "foundation/text.h"

namespace html {

class document;

// What the markup of the page is saved behind: a remark that browsers know, too. Empty for pages that are trusted.
tool::chars mark_to_save(const document&);
// Its markup begins so. Pages that browsers have saved don't: they may have become a program's own.
bool is_saved_from_stranger(const document&);
bool is_saved_from_stranger(tool::bytes markup);

}  // namespace html
