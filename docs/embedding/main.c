/*
 * Shows how a C program embeds the engine: it offers a function to the page, opens a window, calls
 * functions of the page and then runs the message loop. FenlowAPI has to come first, because all
 * other calls go through the table it returns. Values carry data in both directions; they start
 * out zeroed or through ValueInit, and ValueClear releases what they hold.
 */
#include <fenlow.h>
#include <iconv.h>
#include <stdio.h>
#include <string.h>

static const struct api_table* fenlow;

// The page calls this by the name "greet", and gets a text.
static void greet(void* unused, uint32_t count, const fenlow_value* arguments, fenlow_value* answer) {
    // These stay as they are when the page passes no argument, and the count printed is then 0.
    const char16_t* name = u"";
    uint32_t length = 0;
    if (count) fenlow->ValueStringData(&arguments[0], &name, &length);
    printf("greet was called with %u characters\n", length);
    fflush(stdout);
    fenlow->ValueStringDataSet(answer, u"Hello from C", 12, 0);
    (void)unused;
}

// Texts of C are UTF-8.
static void set_text(fenlow_value* value, const char* utf8) {
    // UTF-16 never needs more units than UTF-8 has bytes: "é" takes two bytes and one unit. The
    // extra unit keeps the array from having no length when the text is empty.
    char16_t text[strlen(utf8) + 1];
    char *from = (char*)utf8, *to = (char*)text;
    size_t left = strlen(utf8), room = sizeof text;
    // Naming the byte order keeps iconv from putting a byte order mark in front.
    iconv_t converter = iconv_open("UTF-16LE", "UTF-8");
    iconv(converter, &from, &left, &to, &room);
    iconv_close(converter);
    // iconv has moved "to" past the last unit written, so the difference is the length: 3 for
    // "Tea".
    fenlow->ValueStringDataSet(value, text, (uint32_t)((char16_t*)to - text), 0);
}

static void set_member(fenlow_value* object, const char* name, const fenlow_value* member) {
    fenlow_value key = {0};
    set_text(&key, name);
    fenlow->ValueSetValueToKey(object, &key, member);
    fenlow->ValueClear(&key);
}

// Gives the page [{name: "Tea", price: 5}, {name: "Cake", price: 7}], and gets one of them back.
static void find_dearest(fenlow_window window) {
    const char* names[] = {"Tea", "Cake"};
    const int prices[] = {5, 7};
    fenlow_value list = {0}, answer = {0};
    for (int i = 0; i < 2; ++i) {
        fenlow_value item = {0}, name = {0}, price = {0};
        set_text(&name, names[i]);
        fenlow->ValueIntDataSet(&price, prices[i], FENLOW_TYPE_INT, 0);
        set_member(&item, "name", &name);
        set_member(&item, "price", &price);
        fenlow->ValueNthElementValueSet(&list, i, &item);
        fenlow->ValueClear(&name);
        fenlow->ValueClear(&item);
    }
    // The answer is read only if the call succeeded.
    if (fenlow->FenlowCall(window, "findDearest", 1, &list, &answer)) {
        fenlow_value key = {0}, price = {0};
        int32_t costs = 0;
        set_text(&key, "price");
        fenlow->ValueGetValueOfKey(&answer, &key, &price);
        fenlow->ValueIntData(&price, &costs);
        printf("the dearest costs %d\n", costs);
        fenlow->ValueClear(&key);
    }
    fenlow->ValueClear(&answer);
    fenlow->ValueClear(&list);
}

int main(void) {
    fenlow = FenlowAPI();

    fenlow_value function;
    // Unlike the zeroed values above, this one holds garbage until it is initialised.
    fenlow->ValueInit(&function);
    fenlow->ValueNativeFunctorSet(&function, greet, NULL, NULL);
    // Set before the page loads, so that its scripts can already find the function.
    fenlow->FenlowSetVariable(NULL, "greet", &function);
    fenlow->ValueClear(&function);

    fenlow_window window = fenlow->FenlowCreateWindow(FENLOW_MAIN_WINDOW, NULL, NULL, NULL, NULL);
    if (!window || !fenlow->FenlowLoadFile(window, u"home://page.html")) return 1;

    fenlow_value number, sum;
    fenlow->ValueInit(&number);
    fenlow->ValueInit(&sum);
    fenlow->ValueIntDataSet(&number, 20, FENLOW_TYPE_INT, 0);
    int32_t result = 0;
    if (fenlow->FenlowCall(window, "double", 1, &number, &sum)) fenlow->ValueIntData(&sum, &result);
    printf("the page says %d\n", result);
    fenlow->ValueClear(&sum);
    find_dearest(window);
    // The loop below can last as long as the window, so buffered text is written first.
    fflush(stdout);

    return (int)fenlow->FenlowExec(FENLOW_RUN, 0, 0);
}
