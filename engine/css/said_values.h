// What scripts and hosts say of an element's own style.
#pragma once

#include "dom/element.h"
#include "style/declared_properties.h"

namespace html {

// Also the properties that they remove.
class said_values final : public tool::resource_x<said_values, style_prop_list> {
public:
    void keep_text(int property, tool::wchars text, bool) override { texts.set(property, text); }

    tool::dictionary<int, tool::ustring> texts;
};

// A value that the property can't have leaves it as it was. The view may be null.
void declare(view*, element&, const said_values&, bool is_important = false);

}  // namespace html
