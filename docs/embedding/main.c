#include <fenlow.h>
#include <stdio.h>

static const struct api_table* fenlow;

// The page calls this by the name "greet", and gets a text.
static void greet(void* unused, uint32_t count, const fenlow_value* arguments, fenlow_value* answer) {
    const char16_t* name = u"";
    uint32_t length = 0;
    if (count) fenlow->ValueStringData(&arguments[0], &name, &length);
    printf("greet was called with %u characters\n", length);
    fflush(stdout);
    fenlow->ValueStringDataSet(answer, u"Hello from C", 12, 0);
    (void)unused;
}

int main(void) {
    fenlow = FenlowAPI();

    fenlow_value function;
    fenlow->ValueInit(&function);
    fenlow->ValueNativeFunctorSet(&function, greet, NULL, NULL);
    fenlow->FenlowSetVariable(NULL, "greet", &function);
    fenlow->ValueClear(&function);

    fenlow_window window = fenlow->FenlowCreateWindow(FENLOW_MAIN_WINDOW, NULL, NULL, NULL, NULL);
    if (!window || !fenlow->FenlowLoadFile(window, u"page.html")) return 1;

    fenlow_value number, sum;
    fenlow->ValueInit(&number);
    fenlow->ValueInit(&sum);
    fenlow->ValueIntDataSet(&number, 20, FENLOW_TYPE_INT, 0);
    int32_t result = 0;
    if (fenlow->FenlowCall(window, "double", 1, &number, &sum)) fenlow->ValueIntData(&sum, &result);
    printf("the page says %d\n", result);
    fflush(stdout);
    fenlow->ValueClear(&sum);

    return (int)fenlow->FenlowExec(FENLOW_RUN, 0, 0);
}
