/*
 * Completes a request by trying its sources in a fixed order: a data address, the source set by
 * the program, the built-in archive, the network, and last a file. load_resource drives this, and
 * each branch ends the request with found or failed, except that the network takes it over and
 * answers for itself. The first network request chooses and creates its client; for libcurl there
 * are two, so that strangers' requests have a thread of their own. The program's source is guarded
 * by a lock, since it may be set and asked from different threads.
 */
#include "net/resource_loader.h"

#include "foundation/base64.h"
#include "foundation/encodings.h"
#include "foundation/file_names.h"
#include "foundation/mapped_file.h"
#include "foundation/mime_types.h"
#include "foundation/program_end.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "net/curl_library.h"
#include "net/http_client.h"
#include "net/network_options.h"
#include "net/system_client.h"
#include "platform/application.h"

#include <cerrno>
#include <climits>
#include <mutex>

#include <unistd.h>

namespace html {

namespace {

tool::handle<network_client>& chosen_client() {
    static tool::handle<network_client> client;
    return client;
}

tool::handle<system_client> start_system_client() {
    tool::handle<system_client> client = new system_client;
    // Before the libraries that its thread works with.
    tool::at_program_end([](void* c) { static_cast<system_client*>(c)->end(); }, client.get());
    return client;
}

// The system's begins a thread: who needs none, has none. What strangers let their servers wait for, and what they have
// unpacked, holds up nobody else.
tool::handle<network_client> network(const request& r) {
    // A client set by the program goes before everything, also before the options. Without one,
    // our own client serves when the options want it or libcurl can't be had.
    if (chosen_client()) return chosen_client();
    static const tool::handle<network_client> own = new http_client;
    if (get_network_options().uses_own_client || !curl().are_there()) return own;
    if (r.is_strangers()) {
        static const tool::handle<system_client> of_strangers = start_system_client();
        return of_strangers;
    }
    static const tool::handle<system_client> system = start_system_client();
    return system;
}

// Answers the system's error code, 0 for success.
int read_file(const tool::string& path, tool::array<tool::byte>& out, tool::readable what) {
    const auto resize = [&](size_t size) -> tool::byte* {
        // The array counts with int, so that a size above 1073741823 is turned down with null
        // before the cast.
        if (size > INT_MAX / 2) return nullptr;
        out.resize_unset(int(size));
        return out.data();
    };
    const int error = tool::read_file(path, resize, what).error;
    if (error) out.release();  // the rest was never written
    return error;
}

void read_data_url(request& r) {
    // For "data:text/plain;base64,SGk=" the header is "text/plain;base64" and the payload "SGk=",
    // which decodes to "Hi".
    tool::chars header, payload, rest = tool::chars(r.url).skip(5);
    if (!rest.split_at(',', header, payload)) return;
    const tool::content_type type = tool::read_content_type(header);
    r.mime_type = type.type, r.encoding = type.encoding;
    tool::string unescaped;
    // The payload is only a view, so the unescaped text lives outside of the condition. Escapes go
    // first, because base64 may come with its "=" written as "%3D".
    if (payload.contains('%')) payload = unescaped = tool::url::unescape(payload);
    if (header.like("*base64*"))
        r.data = tool::base64_decode(payload);
    else
        r.append_data(tool::bytes_of(payload));
}

std::mutex source_lock;
resource_source source;

tool::array<tool::byte> ask_source(const tool::string& url) {
    // The source is copied under the lock and called without it: it may take its time, or set
    // another source, and blocks nobody.
    std::unique_lock guard(source_lock);
    const resource_source asked = source;
    guard.unlock();
    return asked ? asked(url) : tool::array<tool::byte>();
}

}  // namespace

void set_resource_source(resource_source fresh) {
    std::lock_guard guard(source_lock);
    source = std::move(fresh);
}

void set_network_client(tool::handle<network_client> client) { chosen_client() = std::move(client); }

tool::string local_file_at(const tool::string& url) {
    const tool::string path = tool::file_at(url);
    // The search begins at 1, so a mark at the very start is no tail.
    const size_t tail = url.view().find_first_of("#?", 1);
    if (tail == std::string_view::npos) return path;
    const tool::string behind = tool::url::unescape(url.to_slice().skip(tail));
    // Looked for in the unescaped tail, so "%2e%2e" counts as well. Such a tail could lead to
    // another directory and is cut off without asking the disk.
    const bool leads_elsewhere = behind.view().find("..") != std::string_view::npos;
    // Only ENOENT means that there is no such file. After other errors, such as a forbidden
    // directory, the full name stays, and reading it reports the error.
    const bool is_there = !leads_elsewhere && (access(path.c_str(), F_OK) == 0 || errno != ENOENT);
    return is_there ? path : tool::file_at(url.to_slice().sub(0, int(tail)));
}

void load_resource(request& r) {
    // These hold whole pictures, and have no parts to look at.
    if (tool::chars(r.url).sub_range(0, 5).equals_ignore_case("data:")) {
        read_data_url(r);
        return r.found();
    }
    if (tool::array<tool::byte> given = ask_source(r.url); !given.is_empty()) {
        r.data = std::move(given);
        return r.found();
    }
    tool::url from(r.get_final_url());
    if (from.scheme == "fenlow") {
        tool::bytes item = application::instance().get_builtin_resource(tool::utf8::to_wide_string(from.path));
        r.data = tool::array<tool::byte>(item);
        return item.is_empty() ? r.failed(404) : r.found();
    }
    if (from.scheme == "http" || from.scheme == "https") return r.serve_by(network(r));
    if (!tool::names_file(from.source)) return r.failed(404);
    if (from.scheme == "home") r.content_url = tool::known_to_others(r.url);
    // Hosts may want to read from a pipe. What a page names is a file.
    const tool::readable what = r.asked_by ? tool::readable::files : tool::readable::anything;
    int error = read_file(local_file_at(r.get_final_url()), r.data, what);
    if (!error) return r.found();
    r.data.clear();
    // Here the number is the system's error code, while the other branches fail with 404.
    r.failed(error);
}

}  // namespace html
