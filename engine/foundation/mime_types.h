// The types of files: by their names, and as servers tell them.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

namespace tool {

// Of the text after the last dot, whose letters count as they are; empty when nobody knows it.
chars get_mime_type(chars file_name);
chars mime_type_of_extension(chars extension);
// The same for a file that is there: cameras write "IMG_1.JPG".
chars type_of_file(chars file_name);
array<chars> extensions_of(chars type);  // or of all such types, as "image/*"

// "text/html; charset=utf-8", as servers, pages and "data:" addresses say it.
struct content_type {
    string type;      // in small letters
    string encoding;  // empty when it isn't named
};
content_type read_content_type(chars);

}  // namespace tool
