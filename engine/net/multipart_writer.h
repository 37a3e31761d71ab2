// Forms with files, as "multipart/form-data".
#pragma once

#include "net/request.h"

namespace html {

// Writes into the data of a request, whose type it sets. Names are UTF-8.
class multipart_writer {
public:
    explicit multipart_writer(request&);
    void add_field(tool::chars name, tool::wchars value);
    void add_file(tool::chars name, tool::bytes content, tool::chars file_name, tool::chars mime_type);
    void finish();

private:
    void write(tool::chars);

    request& request_;
    const tool::string boundary_;
};

}  // namespace html
