/* Long texts within others. The engine compares them anew at each place, which texts made for it turn into hours. */

/* Counted from the end that the search begins at. */
static int script_letter(JSString *text, int from, int at, int step) { return string_get(text, from + step * at); }

/* The first place between two, going up or down, where the needle lies in the text; −1 for none. Each letter of the text is
   looked at twice at most: what has been found to fit isn't compared again (Knuth, Morris, Pratt). */
static int script_find_text(JSString *text, JSString *needle, int start, int stop, int step) {
    const int length = needle->len, last = length - 1;
    const int text_begin = step > 0 ? start : start + last, needle_begin = step > 0 ? 0 : last;
    /* The engine counts what scripts keep, and not what is gone at once: hence the parentheses. How much of the needle's begin is also the end of what fits so far. */
    int *again = (malloc)(length * sizeof *again);
    if (!again) return -1;
    again[0] = 0;
    for (int i = 1, fits = 0; i < length; again[i++] = fits) {
        const int letter = script_letter(needle, needle_begin, i, step);
        while (fits && script_letter(needle, needle_begin, fits, step) != letter) fits = again[fits - 1];
        fits += script_letter(needle, needle_begin, fits, step) == letter;
    }
    const int end = step * (stop - start) + length;
    int found = -1;
    for (int i = 0, fits = 0; i < end && found < 0; i++) {
        const int letter = script_letter(text, text_begin, i, step);
        while (fits && script_letter(needle, needle_begin, fits, step) != letter) fits = again[fits - 1];
        fits += script_letter(needle, needle_begin, fits, step) == letter;
        if (fits == length) found = start + step * (i - last);
    }
    (free)(again);
    return found;
}
