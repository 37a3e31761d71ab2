/*
 * Turns property names as scripts write them into numeric ids. Each capital of a camel-case name
 * becomes a hyphen and a small letter, then the registry is asked, and −1 stands for a name it has
 * no place for.
 */
#include "script/style/style_names.h"

#include <cstring>

namespace qjs {

int style_property(tool::chars name) {
    const int id = html::css_property::find_id(name);
    return html::css_property::place_of(id) < 0 ? -1 : id;
}

int script_style_property(tool::chars name) {
    char hyphenated[64];  // no property has a longer name
    size_t length = 0;
    for (char c : name) {
        // A capital takes two characters, so room for both is checked first.
        if (length + 2 > sizeof hyphenated) return -1;
        const bool is_capital = c >= 'A' && c <= 'Z';
        if (is_capital) hyphenated[length++] = '-';
        hyphenated[length++] = is_capital ? char(c - 'A' + 'a') : c;
    }
    return style_property({hyphenated, length});
}

int script_style_property(JSContext* c, JSAtom name) {
    const char* text = JS_AtomToCString(c, name);
    if (!text) return -1;
    const int id = script_style_property(tool::chars(text, std::strlen(text)));
    JS_FreeCString(c, text);
    return id;
}

}  // namespace qjs
