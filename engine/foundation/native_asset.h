// Native objects of hosts and behaviors, as scripts and values hold them: a pointer to a table of four operations.
#pragma once

#include <cstdint>

struct fom_asset_t;
struct fom_passport_t;

struct fom_asset_class_t {
    long (*add_ref)(fom_asset_t*);
    long (*release)(fom_asset_t*);
    long (*get_interface)(fom_asset_t*, const char* name, void** out);
    fom_passport_t* (*get_passport)(fom_asset_t*);
};

struct fom_asset_t {
    const fom_asset_class_t* isa;
};
