/*
 * Brings the spellings of a server's name to one. Names that aren't plain ASCII are unescaped and
 * converted first, then one dot at the end goes, and what reads as a numeric address is parsed and
 * printed again in its usual form.
 */
#include "foundation/server_names.h"

#include "foundation/url.h"

#include <arpa/inet.h>
#include <unicode/uidna.h>
#include <algorithm>

namespace tool {

namespace {

bool is_plain(const string& name) {
    return !name.is_empty() && std::ranges::all_of(name.view(), [](char c) {
        return (c >= '0' && c <= '9') || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || c == '-' || c == '.' || c == '_';
    });
}

// As name servers know it: "müller.de" is "xn--mller-kva.de" to them.
string in_ascii(const string& name) {
    UErrorCode failure = U_ZERO_ERROR;
    static const UIDNA* const rules = uidna_openUTS46(UIDNA_NONTRANSITIONAL_TO_ASCII, &failure);
    UIDNAInfo problems = UIDNA_INFO_INITIALIZER;
    char out[256];
    const int length =
        rules ? uidna_nameToASCII_UTF8(rules, name.c_str(), int(name.length()), out, sizeof out, &problems, &failure)
              : 0;
    // A result too long for the buffer is a failure too; the empty string isn't plain, so the
    // caller falls back to the spelling it was given.
    return U_FAILURE(failure) ? string() : string(out, size_t(length));
}

// Empty for what is no such number.
string written_again(int family, const string& number) {
    in6_addr address;
    char out[INET6_ADDRSTRLEN];
    const bool is_one = family == AF_INET ? inet_aton(number.c_str(), reinterpret_cast<in_addr*>(&address))
                                          : inet_pton(family, number.c_str(), &address) == 1;
    return is_one ? string(inet_ntop(family, &address, out, sizeof out)) : string();
}

}  // namespace

string one_name_of_server(const string& spelled) {
    const bool is_long_number = spelled.to_slice().contains(':');
    string name = is_long_number || is_plain(spelled) ? spelled : in_ascii(url::unescape(spelled));
    if (!is_long_number && !is_plain(name)) return spelled;
    // A lone "." stays, so that name[0] below has a character to look at.
    if (name.length() > 1 && name.to_slice().ends_with("."))
        name = string(name.to_slice().sub(0, int(name.length()) - 1));
    // A first digit is only a hint: "3d.example.org" fails to parse and stays a name.
    const bool may_be_number = is_long_number || (name[0] >= '0' && name[0] <= '9');
    const string number = may_be_number ? written_again(is_long_number ? AF_INET6 : AF_INET, name) : string();
    return number.is_empty() ? name : number;
}

}  // namespace tool
