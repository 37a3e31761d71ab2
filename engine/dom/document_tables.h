// What a document finds by name.
#pragma once

#include "dom/document.h"
#include "graphics/cursor.h"
#include "style/effects/image_map.h"

namespace html {

struct document::tables {
    tables();
    ~tables();
    tables& operator=(tables&&) = default;

    tool::dictionary<tool::ustring, tool::weak_handle<element>> ids;
    tool::dictionary<tool::string, tool::ustring> entities;
    tool::dictionary<tool::ustring, tool::value> media_variables;
    tool::dictionary<tool::string, tool::handle<image_rec>> images;
    tool::dictionary<tool::string, tool::handle<gool::cursor>> cursors;
    tool::dictionary<tool::ustring, tool::handle<image_map>> image_maps;
    tool::dictionary<int, tool::string> sheet_keys;  // of style elements, by their uid
    tool::array<const element*> evaluating;
    int sheet_count = 0;
};

}  // namespace html
