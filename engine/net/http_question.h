// What goes out to a server for a request. Both clients ask it, and both follow redirects by the same rules.
#pragma once

#include "foundation/url.h"
#include "net/headers.h"

#include <cerrno>

namespace html {

class request;
struct server_answer;

class http_question {
public:
    // Takes the data that the request sends: from here on it holds the answer's.
    explicit http_question(request&);

    // What would end a line, or a word of it, would become part of the protocol.
    bool is_well_formed() const;
    static constexpr int malformed = -EINVAL;  // how such a request fails
    tool::string path() const;                 // with the query, as it stands in the first line
    tool::string address() const;
    static tool::string escape(tool::chars path);  // spaces, and letters beyond ASCII

    // Whether the answer sends us elsewhere; then this is the question for there.
    bool follow(const request&, const server_answer&);

    // Tells the answer where it came from, if that isn't what the request has asked for.
    void sign(server_answer&) const;

    tool::url target;
    tool::string method;
    header_list headers;
    tool::array<tool::byte> body;

private:
    bool has_moved_ = false, has_come_openly_ = true, is_for_one_server_;
    int redirect_count_ = 0;
};

// "host", or "host:8080" when it isn't the scheme's own port.
tool::string host_header(const tool::url&);

}  // namespace html
