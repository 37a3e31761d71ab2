// What formatting functions of scripts are called with, perhaps after something else: (locales, options), or one of
// them.
#pragma once

#include "foundation/locale_format.h"
#include "script/binding/call.h"

namespace qjs {

// Nothing, null and an empty name mean the language of the page; of several locales the first one counts.
class locale_arguments {
public:
    explicit locale_arguments(call&, int first = 0);

    const tool::ustring& name() const { return name_; }
    tool::ustring option(const char* key) const;  // empty when it isn't given
    tool::locale::length length_option(const char* key) const;
    tool::locale::sensitivity sensitivity() const;
    // "timeZone"; empty for the user's own. Throws om::range_error for one that there isn't.
    tool::ustring time_zone() const;

private:
    const xcontext context_;
    tool::ustring name_;
    hvalue options_;
};

tool::locale::length length_of_name(tool::wchars);  // "short", "medium"; anything else means the full length
tool::ustring page_language(const xcontext&);
// What the clocks of the zone show then, as a local time: locales write no other.
tool::date_time time_in_zone(const tool::date_time&, const tool::ustring& zone);

}  // namespace qjs
