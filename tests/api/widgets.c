// A native library of a host: a function for scripts, and the behavior "gauge".
#include "fenlow.h"

static const struct api_table* fenlow;

static void twice(void* tag, uint32_t count, const fenlow_value* arguments, fenlow_value* out) {
    int32_t number = 0;
    (void)tag;
    if (count) fenlow->ValueIntData(arguments, &number);
    fenlow->ValueIntDataSet(out, 2 * number, FENLOW_TYPE_INT, 0);
}

// Hosts have names of their own, also those of other libraries.
FENLOW_EXPORT unsigned crc32(const void* data, size_t size) { return data ? (unsigned)size : 0; }

FENLOW_EXPORT void FenlowLibraryInit(const struct api_table* table, fenlow_value* out) {
    fenlow = table;
    fenlow->ValueNativeFunctorSet(out, twice, NULL, NULL);
}

// Answers e.xcall("level").
static fenlow_bool gauge(void* tag, fenlow_element* element, uint32_t group, void* record) {
    (void)tag, (void)element;
    if (group != FENLOW_SCRIPT_CALL) return 0;
    fenlow->ValueIntDataSet(&((struct fenlow_script_call*)record)->result, 7, FENLOW_TYPE_INT, 0);
    return 1;
}

static fenlow_bool find_behavior(uint32_t reserved, const char* name, fenlow_element* element,
                                 fenlow_element_procedure* procedure, void** tag) {
    (void)reserved, (void)element, (void)tag;
    *procedure = name[0] == 'g' ? gauge : NULL;
    return *procedure != NULL;
}

FENLOW_EXPORT void FenlowBehaviorFactoryInit(const struct api_table* table, fenlow_behavior_factory* out) {
    fenlow = table;
    *out = find_behavior;
}
