/* The clock of the user, for the dates of scripts. */
#pragma once

#ifdef __cplusplus
extern "C" {
#endif

/* By how many minutes it is ahead of UTC, at a time in seconds since 1970. */
int script_utc_offset(long long seconds);

/* When it shows this: both in milliseconds, as if what it shows were UTC. */
double script_time_of_clock(double shown);

#ifdef __cplusplus
}
#endif
