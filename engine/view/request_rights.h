// Who asks for a resource, what comes of that, and what a server hears of the user.
#pragma once

#include "foundation/resource.h"
#include "net/page_origin.h"

#include <optional>

namespace tool {
class url;
}

namespace html {

class document;
class element;
class header_list;
class request;
class view;

// Of the page that wants it; none when the host does.
std::optional<page_origin> find_asker(const request&);
// Notes that in the request when it is issued: the page may go meanwhile. Servers are told what strangers ask them for,
// and hear nothing else that only the engine says.
void note_asker(request&);
// Of the page that it brings.
page_origin origin_of_page(const request&);
// By the server that was asked, which may have led to another of its addresses, and not to another server.
bool is_answered_as_asked(const request&);
// Whether this machine gives the request what it asks for.
bool may_load(const request&);
// Whether the scripts of that page hear of it, who may answer it or lead it elsewhere; and of its answer.
bool may_hear_of(const document&, const request&);
// To the script that asks. Where the program's files lie tells who its user is: strangers learn what they are called.
tool::string address_to_tell(const tool::string&);
// As servers are told it: where the page comes from, or "null".
tool::string origin_name(const page_origin& of_asker);
tool::string origin_name(const document&);
// Whether that page's scripts may also read what has come. Strangers show the pictures of everybody, and read what
// their own server has, and what others say is for them.
bool may_read(const request&);
// What that server has answered, perhaps only to lead on.
bool may_read(const request&, const tool::url& server, const header_list& answer);
// Scripts and sheets are read by running and applying them: strangers get those of others only where these say that
// they are some. What they may not read has no data from then on.
void withhold_from_strangers(request&);
// By a stranger's page of another server.
bool is_framed_by_others(const document&);
// The cookies of that server, whose user they name: strangers ask in their own name, but at their own server.
bool may_carry_cookies(const request&, const tool::string& address, tool::chars method);

// ---- The consent of other servers (foreign_servers.cpp), for whatever no link or form of a stranger's page could send

bool needs_consent(const request&);
// Asks the server first where that is necessary. Any other way, such a request isn't sent.
void issue_with_consent(view&, const tool::handle<request>&);

// ---- Where things lie. Only what comes from a page's own place, its server or this machine, is as much its own as its
// markup.

// Whether scripts and sheets from there give classes and behaviors. What stands in an address itself may be anybody's.
bool may_bring_programs(const document&, const tool::string& address);
bool has_brought_programs(const document&, const request& sheet);  // it has arrived
// In the page's own folder. Those below may be where a program keeps what it was sent.
enum class folders { one, also_below };
bool lies_beside(const document&, const tool::string& address, folders = folders::one);
bool is_page_beside(const document&, const request&);
// Of an attribute that says so: a text that may be anybody's leads only to what lies beside the page.
bool is_led_away(const element&, int attribute, const tool::string& address);

}  // namespace html
