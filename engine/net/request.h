// One load of a resource, from the question to the answer. It may be completed on any thread, and is always
// delivered on its view's.
#pragma once

#include "css/media_query.h"
#include "dom/element.h"
#include "foundation/dictionary.h"

namespace tool::async {
class dispatch;
}

namespace html {

class posted_work;

class request final : public tool::resource_x<request>, public tool::weakable {
public:
    enum class data_type { html, image, style, cursor, script, data, font, media };
    enum class progress { pending, succeeded, failed };

    request(tool::string url, data_type);
    ~request() override;

    // What is asked for.
    tool::string url;
    const data_type type;
    tool::string method = "GET";
    tool::dictionary<tool::string, tool::string> request_headers;
    tool::weak_handle<element> initiator;    // on whose behalf; a document for the page's own
    tool::weak_handle<document> page;        // whose load it delays; the view knows it
    tool::string origin_key;                 // of a style sheet: its place among the others
    tool::ustring media;                     // of a style sheet: its restriction
    tool::array<tool::string> import_chain;  // sheets that are being read around this one
    tool::handle<media_query> condition;     // of the block that imports a sheet
    bool quiet = false;                      // no message when it fails

    // What came back.
    tool::bytes data_bytes() const { return data; }
    tool::string get_final_url() const;
    progress get_progress() const;
    tool::array<tool::byte> data;
    tool::string content_url;  // after a redirect
    tool::string mime_type, encoding;
    tool::dictionary<tool::string, tool::string> response_headers;
    int status = 0;
    // Of a synchronous request: the loop that runs while its issuer waits. Connections for it live there.
    tool::handle<tool::async::dispatch> loop;

    // From any thread. A status from 200 to 299 is a success.
    void succeeded(int status = 200);
    void failed(int status);
    void abort();
    void append_data(tool::bytes);
    // Called once, the newest first, until one answers that it has consumed the response.
    void add_callback(std::function<bool(request&)>);
    bool invoke_callbacks();
    void attach_to_view(view&);
    // Who takes the data itself says so before it issues the request; then nobody else gets it.
    bool is_consumed() const { return consumed_; }
    void set_consumed() { consumed_ = true; }
    // False from the second call on.
    bool begin_delivery() { return !std::exchange(delivered_, true); }

private:
    enum : int { waiting, being_completed, completed };

    void complete(int status, bool ok);

    std::atomic<int> state_{waiting};
    bool ok_ = false, consumed_ = false, delivered_ = false;
    tool::array<std::function<bool(request&)>> callbacks_;
    tool::handle<posted_work> queue_;  // its view's
};

}  // namespace html
