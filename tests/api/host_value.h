// A value of a host that clears itself.
#pragma once

#include "api/values.h"

namespace tests {

struct host_value : fenlow_value {
    host_value() { ValueInitImp(this); }
    explicit host_value(const char16_t* text) : host_value() {
        ValueStringDataSetImp(this, text, uint32_t(tool::wchars(text).length()), 0);
    }
    explicit host_value(int n) : host_value() { ValueIntDataSetImp(this, n, FENLOW_TYPE_INT, 0); }
    host_value(const host_value&) = delete;
    ~host_value() { ValueClearImp(this); }

    const tool::value& operator*() const { return api::own(this); }
    // As JSON, with what JSON has no words for.
    std::string text() const {
        host_value copy;
        ValueCopyImp(&copy, this);
        ValueToStringImp(&copy, 3);
        const tool::string utf8 = (*copy).to_string_utf8();
        return {utf8.c_str(), size_t(utf8.length())};
    }
};

}  // namespace tests
