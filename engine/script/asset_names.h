// Where the members of a passport are found by the names of a runtime.
#pragma once

#include "foundation/native_object.h"
#include "script/script_value.h"

#include <memory>
#include <unordered_map>
#include <vector>

namespace qjs {

struct asset_member_place {
    enum kind : uint8_t { nowhere, method, property, iterator, text };
    kind what = nowhere;
    uint32_t index = 0;  // of the method or property in the passport
};

class asset_names {
public:
    asset_names(JSContext*, const fom_passport_t&);
    asset_member_place find(JSAtom) const;
    // Of methods and properties, in the passport's order.
    const std::vector<JSAtom>& listed() const { return listed_; }
    // The engine's own function for the method; null when there is none.
    tool::script_method_call direct_call(uint32_t method) const;

    const fom_passport_t& passport;

private:
    std::unordered_map<JSAtom, asset_member_place> places_;
    std::vector<JSAtom> listed_;
    std::vector<tool::script_method_call> direct_calls_;
};

// What a runtime knows of the passports that its scripts have met.
class asset_name_tables {
public:
    const asset_names* of(JSContext*, const fom_passport_t*);  // null without a passport

    hatom iterator, to_primitive;  // the symbols; set with the class

private:
    std::unordered_map<const fom_passport_t*, std::unique_ptr<asset_names>> tables_;
};

}  // namespace qjs
