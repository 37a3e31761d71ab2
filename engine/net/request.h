// One load of a resource, from the question to the answer. It may be completed on any thread, and is always
// delivered on its view's.
#pragma once

#include "css/media_query.h"
#include "dom/element.h"
#include "foundation/dictionary.h"
#include "net/headers.h"
#include "net/page_origin.h"

#include <optional>

namespace tool::async {
class dispatch;
}

namespace html {

class network_client;
class posted_work;
struct server_answer;

class request final : public tool::resource_x<request>, public tool::weakable {
public:
    enum class data_type { html, image, style, cursor, script, data, font, media };
    enum class progress { pending, succeeded, failed };
    struct parameter {
        tool::ustring name, value;
    };

    request(tool::string url, data_type);
    ~request() override;

    // What is asked for.
    tool::string url;
    const data_type type;
    tool::string method = "GET";
    tool::array<parameter> parameters;  // of a form; names may repeat
    header_list request_headers;
    tool::weak_handle<element> initiator;  // who gets the answer; a document for the page's own
    tool::weak_handle<element> cause;      // whom hosts see in its place, if somebody else made it ask
    tool::weak_handle<document> page;      // whose load it delays; the view knows it
    std::optional<page_origin> asked_by;   // of the page that wants it; none for the host. The view knows it, too
    bool is_strangers() const { return asked_by && !asked_by->is_trusted; }
    tool::string origin_key;                 // of a style sheet: its place among the others
    tool::ustring media;                     // of a style sheet: its restriction
    tool::array<tool::string> import_chain;  // sheets that are being read around this one
    tool::handle<media_query> condition;     // of the block that imports a sheet
    bool is_markup_given = false;            // by who wants to show it: the address is only a name
    bool quiet = false;                      // no message when it fails
    bool bypass_caches = false;
    bool is_for_one_server = false;    // no other has agreed to get such a request: a redirect doesn't lead there
    bool has_consent = false;          // and this one has
    bool is_visit = false;             // people see the page that comes in place of the last one
    bool is_of_given_text = false;     // somebody's text has named the address, which may lead on
    bool is_in_editor = false;         // of a picture: a text that people edit shows it
    bool is_anybodys = false;          // a stranger's page or somebody's text wants it
    bool is_framed_by_others = false;  // the page that wants it: people may not know where they are
    bool asks_user = true;             // whether to connect to a server that nobody vouches for
    bool is_offered = false;           // to scripts, who may answer it or lead it elsewhere, and then sent
    tool::string proxy_host;           // empty for the system's own
    int proxy_port = 0;

    // What came back.
    tool::bytes data_bytes() const { return data; }
    tool::string get_final_url() const;
    progress get_progress() const;
    tool::array<tool::byte> data;  // before it is sent, what it sends
    // For whom it is delivered to: a copy only where somebody else has the request, as scripts and hosts may.
    tool::array<tool::byte> take_data();
    tool::string content_url;  // after a redirect
    int redirect_count = 0;
    bool has_come_openly = true;       // who asks may read what has led there, too
    tool::string mime_type, encoding;  // before it is sent, the type is that of what it sends
    header_list response_headers;
    int status = 0;  // from the network; also an error's code
    int64_t expected_length = -1;
    const int64_t start_time;  // by tool::async::clock_ms()
    int64_t finish_time = 0;
    // Of a synchronous request: the loop that runs while its issuer waits. Connections for it live there.
    tool::handle<tool::async::dispatch> loop;
    bool held_by_host = false;  // who completes it, at any time

    // From any thread. A status from 200 to 299 is a success.
    void succeeded(int status = 200);
    void failed(int status);
    void found();  // on this machine, where nobody gives a status
    void answered(server_answer&&);
    void abort(int status = 0);
    void append_data(tool::bytes);
    // Asked before so much more of its answer is kept. All that anybody wants is never more than strangers may keep.
    bool has_room(size_t more);
    // From who asked: it has failed, and nothing has come.
    static constexpr int withheld = 603, too_long = 413;  // is its status then; servers know none above 599
    void withhold(int status = withheld);
    void report_progress(int64_t loaded, int64_t expected);  // a negative one isn't known

    // Called once, the newest first, until one answers that it has consumed the response.
    void add_callback(std::function<bool(request&)>);
    bool invoke_callbacks();
    // Called now and then while data arrives; the expected length is 0 when nobody knows it.
    using progress_callback = std::function<void(request&, int64_t loaded, int64_t expected)>;
    void add_progress_callback(progress_callback);

    // ---- net/request_body.cpp
    // GET has the fields of a form in its address, others in what they send, if there is nothing else to send.
    bool sends_parameters_in_address() const;
    tool::string encode_parameters() const;  // "name=value&name=value"
    void prepare_headers();                  // and the data

    // The first view counts.
    void attach_to_view(view&);
    // The loop on which connections for it live, on the thread of its view.
    tool::handle<tool::async::dispatch> owner_dispatch() const;
    void post_to_dispatch(std::function<void()>);  // from any thread, unless somebody waits for the request
    // Who serves it, and is told when it is aborted.
    void serve_by(tool::handle<network_client>);

    // Who takes the data itself says so before it issues the request; then nobody else gets it.
    bool is_consumed() const { return consumed_; }
    void set_consumed() { consumed_ = true; }
    // False from the second call on.
    bool begin_delivery();

private:
    enum : int { waiting, being_completed, completed };

    tool::handle<network_client> complete(int status, bool ok, server_answer* = nullptr);
    bool decode_content();
    void notify_progress(int64_t loaded, int64_t expected);

    std::atomic<int> state_{waiting};
    std::atomic<bool> wants_progress_{false}, is_progress_posted_{false};
    std::atomic<size_t> on_the_way_{0};  // of what anybody wants: bytes
    bool ok_ = false, consumed_ = false, delivered_ = false;
    tool::array<std::function<bool(request&)>> callbacks_;
    tool::array<progress_callback> progress_callbacks_;
    tool::weak_handle<view> view_;
    tool::handle<posted_work> queue_;  // its view's
    tool::handle<network_client> client_;
};

}  // namespace html
