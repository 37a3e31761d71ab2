#include "net/http_client.h"

#include "net/http_connection.h"

namespace html {

void http_client::send(request& r) {
    http_question question(r);
    if (!question.is_well_formed()) return r.failed(http_question::malformed);
    http_connection::ask(&r, std::move(question));
}

void http_client::abort(request& r) {
    r.post_to_dispatch([aborted = tool::handle<request>(&r)] { http_connection::abandon(*aborted); });
}

}  // namespace html
