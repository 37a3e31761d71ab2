// What the texts of scripts go to while they are compiled: functions and a table that scripts have set.
#pragma once

#include "script/script_value.h"

namespace qjs {

class script_translation final : public ScriptTranslation {
public:
    script_translation() : ScriptTranslation{JS_UNDEFINED, JS_UNDEFINED, JS_UNDEFINED, nullptr, nullptr, 0} {}
    script_translation(const script_translation&) = delete;
    ~script_translation() { clear(); }
    void clear() {
        for (JSValue* value : {&translate_text, &translate_node, &translate_tags})
            hvalue(std::exchange(*value, JS_UNDEFINED));
    }
};

}  // namespace qjs
