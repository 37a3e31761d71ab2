// For tests whose views load from the test server.
#pragma once

#include "foundation/dispatch.h"
#include "tests/net/test_server.h"
#include "view/view.h"

#include <gtest/gtest.h>

namespace tests {

// The length is counted from the body, so callers must not give one. Each line in headers has to
// bring its own line end.
inline std::string answer(const std::string& body, const std::string& headers = {},
                          const std::string& status = "200 OK") {
    return "HTTP/1.1 " + status + "\r\n" + headers + "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" +
           body;
}

// Gives up after five seconds. A wait lasts at most 100 ms, so done is asked again even when
// nothing is dispatched.
template <class Done>
void update_until(html::view& v, Done done) {
    for (int64_t end = tool::async::clock_ms() + 5000; !done() && tool::async::clock_ms() < end;) {
        v.update();
        v.dispatch().wait(100);
    }
    EXPECT_TRUE(done());
}

}  // namespace tests
