// Frames also show files that are no pages.
#pragma once

namespace html {

class request;

// Markup is what says so by its type or, as a file, by its name. All else may be anybody's, as attachments and what
// servers repeat are. Hosts have pages under any name.
bool is_page(const request&);
// The server has it saved, and not opened.
bool is_attachment(const request&);
// What it is, where the server doesn't say so.
bool may_guess_type(const request&);
// A text then stands there as it is, and a picture as one.
void make_page_of_file(request&);

}  // namespace html
