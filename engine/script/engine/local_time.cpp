/*
 * Asks the platform for the user's distance from UTC, and turns what the clock shows back into a
 * time.
 */
#include "script/engine/local_time.h"

#include "foundation/date_time.h"
#include "platform/system_services.h"

#include <cmath>

int script_utc_offset(long long seconds) { return platform::system().utc_offset_minutes(seconds * 1000); }

double script_time_of_clock(double shown) {
    // Written as a negation so that NaN, which fails each comparison, also returns here before the
    // cast to int64_t.
    if (!(std::abs(shown) < 1e16)) return shown;  // no date of scripts
    return shown - tool::offset_of_clock(int64_t(shown)) * 60'000.;
}
