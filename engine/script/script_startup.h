// How the scripts of a page come to run.
#pragma once

#include "script/script_calls.h"

namespace html {
class document;
class element;
}  // namespace html

namespace qjs {

// All of them, in the order of the page. Ends when the view closes, or shows another page.
void run_page_scripts(html::view&, html::document&);

// Every new page runs it before its own scripts, as "fenlow:init". Empty for none. From any thread.
void set_init_script(tool::string);
void run_init_script(context&);

// Reports what goes wrong, and answers whether all went well.
bool eval_in_page(const xcontext&, const tool::string& text, const tool::string& url, bool is_module,
                  int first_line = 1);

}  // namespace qjs
