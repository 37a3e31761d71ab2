// What a script context keeps for its page, for the files that work with it. All of it goes when the page closes, so
// that whoever adds a part may hold script values in it.
#pragma once

#include "api/fenlow_assets.h"
#include "script/components/signals.h"
#include "script/console.h"
#include "script/debugger/page_debugger.h"
#include "script/document_context.h"
#include "script/dom/style_bound_scripts.h"
#include "script/events/posted_functions.h"
#include "script/frame_animator.h"
#include "script/graphics/drawing_memory.h"
#include "script/language/script_translation.h"

#include "script/page_sounds.h"
#include "script/pending_promise.h"
#include "script/script_files.h"
#include "script/storage/page_storages.h"
#include "script/timers.h"
#include "script/values_of_page.h"
#include "script/window/page_hot_keys.h"

#include <array>
#include <map>
#include <unordered_map>

namespace qjs {

struct context::parts_of_page {
    explicit parts_of_page(context& page) : timers(page), console_listener(page) {}

    script_timers timers;
    posted_functions posted;
    page_hot_keys hot_keys;
    style_bound_scripts style_bound;
    tool::handle<script_frame_animator> frames;  // while there are any
    loaded_files files;
    std::vector<std::array<hvalue, 4>> late_imports;           // script/module_loading.cpp
    std::map<std::string, tool::string> names_resolved_early;  // likewise
    drawing_memory drawn;
    std::unordered_map<const html::element*, hvalue> loading_images;  // script/graphics/unseen_images.cpp
    std::unordered_map<const fom_method_t*, hvalue> direct_methods;   // script/asset_class.cpp
    values_of_page::list held_values;
    std::map<int, pending_promise> promised;  // to other pages: these hear nothing more (script/foreign_page.cpp)
    std::vector<hvalue> held_objects;  // script/dom/kept_values.cpp
    reactive_state reactive;
    hvalue module_url_resolver;      // of a page that may not set that of the thread
    script_translation translation;  // likewise
    qjs::console_listener console_listener;
    page_debugger debugger;
    tool::ustring entity;  // the last one that was found
    page_sounds sounds;
    page_storages storages;  // last, since they close first and may run scripts
};

}  // namespace qjs
