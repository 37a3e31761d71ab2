// What pages may do beyond themselves: the record of each page's rights, and what others ask of it.
#pragma once

#include "foundation/resource.h"
#include "foundation/url.h"
#include "net/page_origin.h"

#include <functional>
#include <optional>

namespace html {

class document;
class element;
class node;
class request;
class view;

// Made when the page loads, and kept with it (document::rights).
struct page_rights final : tool::resource {
    page_origin origin;           // who has written it
    bool is_in_sandbox = false;   // by its frame, or one around that; or nobody knows whose it is
    bool runs_scripts = true;     // else it is a whole page all the same, which others may change and listen to
    bool may_read_pixels = true;  // its own: until it shows pictures that it may not read

    explicit page_rights(page_origin from)
        : origin(std::move(from)), is_in_sandbox(!origin.is_trusted && !tool::url(origin.server).is_remote()) {}
    bool is_trusted() const { return origin.is_trusted && !is_in_sandbox; }
};
page_rights& rights_of(const document&);  // of one that was never loaded, by its address

inline const page_origin& origin_of(const document& page) { return rights_of(page).origin; }
// Also what a sandboxed page frames.
inline bool is_in_sandbox(const document* page) { return page && rights_of(*page).is_in_sandbox; }
// What shows no page at all, as a picture or a text that is edited, has no `scripts_enabled`.
bool runs_scripts(const document&);
// It came with the program, and nobody has put it into a sandbox. So are programs, which have no page.
inline bool is_trusted(const document* page) { return !page || rights_of(*page).is_trusted(); }
// Features of platform::engine_options: the host allows them, and trusts the page.
bool may_use(const document*, unsigned features);
bool may_write_files(const element&);  // for the functions of controls

// Also what lies in the frames of its frames.
bool is_or_holds(const document& page, const document* other);
// The program's pages see all others. Strangers see the texts that they put into frames, and the pages of their server,
// but in a sandbox only what they frame of their own.
bool may_see(const document& page, const document& other);
// What a page says of its frame counts for what that shows, as a sheet for it or where its addresses lead, and it hears
// where people go there. Strangers say and hear nothing of the pages of others.
bool may_direct(const document* around, const document& framed);  // null: the frame has left its page
// The one around its frame, or that of the window which has opened its own.
const document* page_behind(const document&);
// The page itself, if it is trusted, or the first one behind it that is.
const document* find_program_around(const document&);
// Null unless the page may not see the one around its frame.
element* frame_of_stranger(const document&);
// What a stranger's page holds is copied into a trusted one, and not moved: its scripts may still listen at it. Within
// their pages, they move what they like.
bool may_move(const node&, const element& where);

// ---- What reaches beyond a page asks here. People, hosts and trusted scripts may do all of it.

// The script of a page that nobody trusts has called what runs now.
bool is_strangers_doing();
std::optional<const document*> acting_stranger();  // null once the page has gone
// Answers that where scripts run; null on other threads.
inline constinit thread_local std::optional<const document*> (*find_calling_stranger)() = nullptr;
// Such a script has the window to itself where its page may see the one that shows there,
bool may_use_window(const view&);
// and gets keys and mouse where people have come to a page that it may see: they press it, or it has the focus.
bool may_take_input(const view&);
// Who writes elsewhere holds keys, too: its events don't tell of these.
unsigned modifiers_known_in(const view&);
// It fills the clipboard, and holds the mouse, just after they have asked for something there: by a key, or the mouse.
bool was_just_asked();
// What was put off is still the doing of the stranger whose script has led there: around it, with its page, or null
// once that has gone. Whoever waits meanwhile, as for a dialog, has no part in it.
class put_off_by {
public:
    explicit put_off_by(document* author);  // or nobody's: the user's, or the program's
    explicit put_off_by(std::optional<const document*> stranger);
    ~put_off_by();
    put_off_by(const put_off_by&) = delete;
    static thread_local std::optional<const document*> now;
    static thread_local const void* since;  // on the stack: scripts above it wait

private:
    const std::optional<const document*> before_;
    const void* const since_before_;
    const tool::handle<document> page_;
};
std::function<void()> in_his_name(std::function<void()>);

// Of elements and canvases: a stranger's page may show such pictures.
bool may_read_pixels(const document&);
// It shows what its scripts may not read. Neither do those of the pages around it, by way of the frame.
void keep_pixels_from(document&);

}  // namespace html
