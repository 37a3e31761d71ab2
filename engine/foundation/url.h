// Addresses: parsed, resolved against a base, and written again. All parts are UTF-8.
#pragma once

#include "foundation/text.h"

namespace tool {

class url {
public:
    url() = default;
    explicit url(chars text) { parse(text); }

    void parse(chars text);  // never fails; what isn't there stays empty
    string compose(bool path_only = false, bool without_anchor = false) const;
    string compose_origin() const;
    // For messages: without the password.
    string to_printable() const;

    bool is_complete() const;    // needs no base
    bool is_local_file() const;  // a path, with no scheme or "file"
    bool is_anchor_only() const;
    bool is_remote() const;  // http, https, ws, wss, ftp
    string path_and_query() const;
    string get_dir() const;
    string get_file_name() const;
    string get_extension() const;

    void resolve(const url& base);
    // Absolute and data addresses stay as they are; file paths get the handling of their own.
    static string combine(chars base, chars relative);
    static string path_to_file_url(wchars path);
    static ustring file_url_to_path(chars url);
    // The way from one file to another, as "../b/c.txt"; the target itself when they share no folder.
    static string relative_path(chars target, chars from);

    static string escape(chars);
    static string escape(wchars);
    static string escape_component(chars);
    static string escape_path(chars);
    static string unescape(chars);
    static ustring unescape_wide(chars);

    string source;
    string scheme;  // in lower case, as the host
    bool has_authority = false;
    string host;
    int port = 0;          // −1 for schemes without an authority
    int default_port = 0;  // 0 for schemes that nobody knows
    string path, query, anchor;
    string user, password;
};

}  // namespace tool
