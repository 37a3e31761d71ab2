/* The numbers of scripts as texts, and back: the same, whatever language the host has set for the C library. */
#pragma once

#ifdef __cplusplus
extern "C" {
#endif

/* Of a text that is a decimal number. */
double script_read_number(const char* text);

/* The digits of a positive number, rounded to so many; for 0, as few as tell it from all others. Answers how many there
   are; `point` is how many of them stand before the decimal point. Halves are rounded up. */
int script_write_digits(double number, int wanted, char* digits, int* point);

/* With so many decimals. Halves are rounded away from zero. */
void script_write_fixed(double number, int decimals, char* text, int room);

/* In another number system, from 2 to 36: with as few digits behind the point as tell it from all others. */
enum { script_radix_room = 2304 }; /* for the smallest number in the binary one */
void script_write_in_radix(double number, int radix, char* text);

#ifdef __cplusplus
}
#endif
