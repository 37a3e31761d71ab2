// What a document keeps for its page, for the files that define html::document.
#pragma once

#include "dom/document.h"
#include "dom/early_files.h"
#include "foundation/dispatch.h"
#include "foundation/mounted_archives.h"
#include "graphics/cursor.h"
#include "net/request.h"
#include "style/effects/image_map.h"

#include <unordered_map>
#include <vector>

namespace html {

struct document::tables final : tool::async::timer_cb {
    tables();
    ~tables();
    bool on_timer(const tool::async::timer_def_t&) override;

    tool::handle<tool::async::dispatch> dispatch;  // while there is a view
    tool::weak_handle<element> head, body;
    tool::array<tool::handle<element>> popups;  // tooltips and menus that stand in no child list

    // Elements by their "id", all that have it; by their number only once somebody has asked.
    struct text_hash {
        size_t operator()(const tool::ustring& text) const { return text.hash(); }
    };
    std::unordered_map<tool::ustring, std::vector<tool::weak_handle<element>>, text_hash> ids;
    std::unordered_map<int, tool::weak_handle<element>> uids;
    bool uids_known = false;

    tool::dictionary<tool::string, tool::ustring> entities;
    tool::dictionary<tool::ustring, tool::value> media_variables;
    tool::mounted_archives archives;
    tool::array<const element*> being_evaluated;

    tool::dictionary<tool::string, tool::handle<image_rec>> images;  // the oldest first
    int images_to_come = 16;  // until the next look for those that nobody shows any more
    tool::dictionary<tool::string, tool::handle<gool::cursor>> cursors;
    tool::dictionary<tool::ustring, tool::handle<image_map>> image_maps;
    // While images are on their way: who shows them, and "picture.svg#part" for the whole picture.
    std::unordered_map<const image_rec*, std::vector<tool::weak_handle<element>>> image_waiters;
    tool::array<tool::handle<image_rec>> image_parts;

    struct sheet {
        tool::handle<element> from;
        tool::handle<request> load;  // none for text in the page
    };
    tool::array<sheet> sheets;                               // not read yet, in the order of the page
    tool::array<tool::weak_handle<element>> sheet_elements;  // whose sheets count, in the same order
    tool::array<tool::weak_handle<element>> doubled_sheets;  // of elements whose address another one has brought
    int loaded_sheets = 0;                                   // by address
    tool::array<tool::weak_handle<request>> outstanding;     // what "load" waits for
    std::unique_ptr<html::early_files> early;                // once somebody has asked
};

}  // namespace html
