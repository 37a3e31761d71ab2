// The types of files by their names.
#pragma once

#include "foundation/array.h"
#include "foundation/slice.h"

namespace tool {

// Of the text after the last dot, whose letters count as they are; empty when nobody knows it.
chars get_mime_type(chars file_name);
chars mime_type_of_extension(chars extension);
// The same for a file that is there: cameras write "IMG_1.JPG".
chars type_of_file(chars file_name);
array<chars> extensions_of(chars type);  // or of all such types, as "image/*"

}  // namespace tool
