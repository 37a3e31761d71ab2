// Native objects that scripts, values and hosts share: an asset is anything that begins with a pointer to the table of
// its four operations. Its passport tells scripts what it can do.
#pragma once

#include <assert.h>
#include <stdint.h>
#ifndef __cplusplus
#include <uchar.h>
#endif

#ifdef __cplusplus
extern "C" {
#endif

typedef int32_t fenlow_bool;

// What all functions pass as a value. Begin with ValueInit, end with ValueClear, and look into it with the functions
// between them only.
struct fenlow_value {
    uint32_t type, units;
    uint64_t data;
};
static_assert(sizeof(struct fenlow_value) == 16, "");

enum {
    FENLOW_TYPE_UNDEFINED = 0,
    FENLOW_TYPE_NULL = 1,
    FENLOW_TYPE_BOOL = 2,
    FENLOW_TYPE_INT = 3,
    FENLOW_TYPE_FLOAT = 4,
    FENLOW_TYPE_STRING = 5,
    FENLOW_TYPE_DATE = 6,
    FENLOW_TYPE_INT64 = 7,
    FENLOW_TYPE_LENGTH = 8,
    FENLOW_TYPE_ARRAY = 9,
    FENLOW_TYPE_MAP = 10,
    FENLOW_TYPE_FUNCTION_CALL = 11,  // of a style: a name with parameters
    FENLOW_TYPE_BYTES = 12,
    FENLOW_TYPE_SCRIPT_OBJECT = 13,
    FENLOW_TYPE_RESOURCE = 15,  // an element, an image, a native function…
    FENLOW_TYPE_DURATION = 17,
    FENLOW_TYPE_ANGLE = 18,
    FENLOW_TYPE_COLOR = 19,
    FENLOW_TYPE_ENUMERATION = 20,
    FENLOW_TYPE_ASSET = 21
};
// The units of a string that tells of a failure.
enum { FENLOW_ERROR_TEXT = 1 };

struct fom_asset_t;
struct fom_passport_t;

// What get_interface of every asset of the engine knows.
#define FOM_ASSET_INTERFACE "asset.fenlow.api"

struct fom_asset_class_t {
    int32_t (*add_ref)(struct fom_asset_t*);  // both answer the new count
    int32_t (*release)(struct fom_asset_t*);
    // Whether it is what the name says; then `out`, unless it is null, gets it with a reference more.
    fenlow_bool (*get_interface)(struct fom_asset_t*, const char* name, void** out);
    const struct fom_passport_t* (*get_passport)(struct fom_asset_t*);  // null when it has none
};

struct fom_asset_t {
    const struct fom_asset_class_t* isa;
};

// Getters, setters and methods answer whether they have done it. Names are numbers, from FenlowAtomValue. A setter that
// refuses may put an error text in the place of the value; scripts throw it.
typedef fenlow_bool (*fom_getter)(struct fom_asset_t*, struct fenlow_value* out);
typedef fenlow_bool (*fom_setter)(struct fom_asset_t*, struct fenlow_value*);
typedef fenlow_bool (*fom_method)(struct fom_asset_t*, uint32_t count, const struct fenlow_value* arguments,
                                  struct fenlow_value* out);

enum { FOM_ACCESSOR = 0, FOM_INT = 1, FOM_INT64 = 2, FOM_FLOAT = 3, FOM_STRING = 4 };

struct fom_property_t {
    uint32_t kind, reserved;
    uint64_t name;
    union {
        struct {
            fom_getter get;
            fom_setter set;  // null for what can only be read
        } accessor;
        int32_t int_value;
        int64_t int64_value;
        double float_value;
        const char* string_value;
    } is;
};
static_assert(sizeof(struct fom_property_t) == 32, "");

struct fom_method_t {
    uint32_t reserved[2];
    uint64_t name;
    uint32_t parameter_count;
    fom_method call;
};
static_assert(sizeof(struct fom_method_t) == 32, "");

enum {
    FOM_EXTENSIBLE = 1,  // scripts may assign to names that match nothing
    FOM_HAS_LOOKUP = 2   // names are found by `find_member`
};

// Constant for as long as the process lives. What an object doesn't need is null.
struct fom_passport_t {
    uint32_t flags, reserved;
    uint64_t name;  // of the class
    const struct fom_property_t* properties;
    uint32_t property_count;
    const struct fom_method_t* methods;
    uint32_t method_count;
    // For all keys that the tables don't have.
    fenlow_bool (*get_item)(struct fom_asset_t*, const struct fenlow_value* key, struct fenlow_value* out);
    fenlow_bool (*set_item)(struct fom_asset_t*, const struct fenlow_value* key, const struct fenlow_value*);
    // The state is undefined at first, and belongs to the asset; false at the end.
    fenlow_bool (*next_item)(struct fom_asset_t*, struct fenlow_value* state, struct fenlow_value* out);
    void* unused[2];
    fenlow_bool (*find_member)(struct fom_asset_t*, uint64_t name, uint32_t* index, fenlow_bool* is_method);
};

#ifdef __cplusplus
}
#endif
