/*
 * Asks ICU for the offset of a zone at one moment, as the sum of its standard offset and its
 * summer time.
 */
#include "foundation/time_zones.h"

#include <unicode/ucal.h>

#include <iterator>

namespace tool {

std::optional<int> zone_offset_minutes(const ustring& zone, int64_t unix_ms) {
    if (zone == u"UTC") return 0;
    const bool is_offset = zone.to_slice().starts_with(u"+") || zone.to_slice().starts_with(u"-");
    // "+05:30" becomes "GMT+05:30", the form ICU knows for fixed offsets.
    const ustring id = is_offset ? u"GMT" + zone : zone;
    UErrorCode error = U_ZERO_ERROR;
    char16_t canonical[128];
    const wchars text = id.to_slice();
    ucal_getCanonicalTimeZoneID(text.begin(), int(text.length()), canonical, std::size(canonical), nullptr, &error);
    // Unknown names have to fail here, because ucal_open would take them for GMT without an error.
    if (U_FAILURE(error)) return {};
    UCalendar* const calendar = ucal_open(text.begin(), int(text.length()), "en", UCAL_GREGORIAN, &error);
    ucal_setMillis(calendar, double(unix_ms), &error);
    const int ms = ucal_get(calendar, UCAL_ZONE_OFFSET, &error) + ucal_get(calendar, UCAL_DST_OFFSET, &error);
    ucal_close(calendar);
    constexpr int minute = 60'000;
    return U_SUCCESS(error) ? std::optional(ms / minute) : std::nullopt;
}

}  // namespace tool
