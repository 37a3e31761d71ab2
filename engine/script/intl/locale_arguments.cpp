#include "script/intl/locale_arguments.h"

#include "dom/document.h"
#include "foundation/text_format.h"
#include "foundation/time_zones.h"
#include "script/scalar_conversion.h"

namespace qjs {

tool::ustring page_language(const xcontext& c) {
    const html::document* page = c.document();
    return page ? page->lang() : tool::ustring();
}

tool::locale::length length_of_name(tool::wchars name) {
    using enum tool::locale::length;
    return name == tool::wchars(u"short") ? brief : name == tool::wchars(u"medium") ? medium : full;
}

locale_arguments::locale_arguments(call& c, int first) : context_(c.context) {
    hvalue locales = hvalue::hold(c.argument(first));
    options_ = hvalue::hold(c.argument(first + 1));
    if (JS_IsArray(context_, locales.get()) > 0) locales = hvalue(JS_GetPropertyUint32(context_, locales.get(), 0));
    if (JS_IsObject(locales.get()))
        options_ = std::move(locales);
    else if (locales.is_defined() && !JS_IsNull(locales.get()))
        name_ = to_wstring(context_, locales.get());
    if (name_.is_empty()) name_ = page_language(context_);
}

tool::ustring locale_arguments::option(const char* key) const {
    if (!JS_IsObject(options_.get())) return {};
    const hvalue given(JS_GetPropertyStr(context_, options_.get(), key));
    if (JS_IsException(given.get())) throw exec_exception();
    return given.is_defined() ? to_wstring(context_, given.get()) : tool::ustring();
}

tool::locale::length locale_arguments::length_option(const char* key) const { return length_of_name(option(key)); }

tool::locale::sensitivity locale_arguments::sensitivity() const {
    using enum tool::locale::sensitivity;
    const tool::ustring name = option("sensitivity");
    return name == u"base" ? base : name == u"accent" ? accent : name == u"case" ? letter_case : variant;
}

tool::ustring locale_arguments::time_zone() const {
    const tool::ustring zone = option("timeZone");
    if (!zone.is_empty() && !tool::zone_offset_minutes(zone, 0))
        throw om::range_error(tool::format("Invalid time zone specified: %S", zone));
    return zone;
}

tool::date_time time_in_zone(const tool::date_time& when, const tool::ustring& zone) {
    const std::optional<int> minutes = zone.is_empty() ? std::nullopt : tool::zone_offset_minutes(zone, when.unix_ms());
    if (!minutes) return when.to_local();
    return when.to_offset(*minutes * tool::date_time::ticks_per_minute).as_local();
}

}  // namespace qjs
