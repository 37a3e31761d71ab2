// What pages may do beyond themselves, asked of the page and of those that hold it.
#pragma once

#include "dom/page_origin.h"
#include "foundation/resource.h"
#include "foundation/url.h"

#include <functional>
#include <optional>

namespace html {

class document;
class element;
class node;
class request;
class view;

page_origin origin_of(const document&);
// Also what a sandboxed page frames.
bool is_in_sandbox(const document*);
const document* find_sandboxed_page(const document*);  // the outermost one: its address is from outside
// It came with the program, and nobody has put it into a sandbox. So are programs, which have no page.
bool is_trusted(const document*);
// Features of platform::engine_options: the host allows them, and trusts the page.
bool may_use(const document*, unsigned features);
bool may_write_files(const element&);  // for the functions of controls

// The frame that shows the page, be it in a view of its own.
element* frame_of(const document&);
// Also what lies in the frames of its frames.
bool is_or_holds(const document& page, const document* other);
// Pages of this machine see all others, unless they are in a sandbox, and then see what they frame of their own. Those
// of a server see its pages, and the mails that they put into frames.
bool may_see_all(const document&);
bool may_see(const document& page, const document& other);
// What a page says of its frame counts for what that shows, as a sheet for it or where its addresses lead, and it hears
// where people go there. Strangers say and hear nothing of the pages of others.
bool may_direct(const document* around, const document& framed);  // null: the frame has left its page
// Scripts, and what leads to them, come from the page's own place: its server or, for the pages of this machine, from
// there.
bool is_own_place(const document&, const tool::string& address);
// The same for scripts and sheets that give classes and behaviors. What stands in an address itself may be anybody's.
bool may_bring_programs(const document&, const tool::string& address);
// What a text may name that could be anybody's: the page's own folder has it. Those below may be where a program keeps
// what it was sent.
bool lies_beside(const document&, const tool::string& address);
enum class folders { one, also_below };
bool is_in_folder_of(const tool::url& wanted, const tool::url& page, folders);
// The page itself, if it is trusted, or the one whose frame or window shows it.
const document* find_program_around(const document&);
// A mail that was given as a text has the address of the page around it, and others may lie beside that.
bool has_folder_of_its_own(const document&);
// Null unless the page may not see the one around its frame.
element* frame_of_stranger(const document&);
// The element, or the outermost such frame around it, up to the page that asks: what strangers show is no part of the
// window's own frame.
element* outside_of_strangers(element*, const document* asking = nullptr);
// For whoever asks in the page around it, what stands in an editor is the editor: that text may be anybody's, too.
element* seen_from(const element& asking, element* named);
// What a stranger's page holds is copied into a trusted one, and not moved: its scripts may still listen at it. Within
// their pages, they move what they like.
bool may_move(const node&, const element& where);
// All pages share their fonts. Those of a page that nobody trusts are known by names that no other page uses.
inline constexpr char16_t mark_of_own_font = 1;
tool::ustring own_name_of_font(const document&, tool::wchars family);

// ---- What reaches beyond a page asks here. People, hosts and trusted scripts may do all of it.

// The script of a page that nobody trusts has called what runs now.
bool is_strangers_doing();
std::optional<const document*> acting_stranger();  // null once the page has gone
// It gets neither text nor markup of pages that it may not see, as of those in its frames.
bool is_open_to_caller(const document&);
// Such a script has the window to itself where its page may see the one that shows there,
bool may_use_window(const view&);
// and gets keys and mouse where people have come to a page that it may see: they press it, or it has the focus.
bool may_take_input(const view&);
// It gives people something to drag where they hold it, and not when they press a mouse button elsewhere.
bool may_drag(const view&);
// It fills the clipboard, and holds the mouse, just after they have asked for something there: by a key, or the mouse.
bool was_just_asked();
// What was put off is still the doing of the stranger whose script has led there: around it, with its page, or null
// once that has gone.
class put_off_by {
public:
    explicit put_off_by(document*);
    ~put_off_by();
    put_off_by(const put_off_by&) = delete;
    static thread_local std::optional<const document*> now;

private:
    const tool::handle<document> page_;
    const std::optional<const document*> before_;
};
std::function<void()> in_his_name(std::function<void()>);

// Of elements and canvases: a stranger's page may show such pictures.
bool may_read_pixels(const document&);
// It shows what its scripts may not read. Neither do those of the pages around it, by way of the frame.
void keep_pixels_from(document&);

}  // namespace html
