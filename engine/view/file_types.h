// What a file is: as its server says or, where nobody does, by its name.
#pragma once

namespace html {

class request;

// A sheet, a script, or a sound or film, if one was asked for, or else markup.
bool is_called_so(const request&);
// Small servers call everything a text, or nothing at all. That may be what was asked for.
bool is_called_otherwise(const request&);

// The server says that somebody has sent it there, and that it is none of its own pages.
bool is_disowned(const request&);
bool allows_scripts(const request&);  // of such a page
// It may well be somebody's: it is no program then, and brings none.
bool is_upload(const request&);

// Whether a frame shows it as markup. All that isn't called so may be anybody's. Hosts have pages under any name.
bool is_page(const request&);
// A text then stands there as it is, and a picture as one.
void make_page_of_file(request&);

}  // namespace html
