// What scripts ask of an element that only its first behavior knows.
#pragma once

#include "view/events/behavior.h"

#include <functional>

namespace html {

// Behaviors that have something to say offer it by query_interface.
class script_answers {
public:
    static constexpr std::string_view interface_name = "script_answers.html";
    static script_answers* of(const element& e) {
        void* found = nullptr;
        if (e.behaviors()) e.behaviors()->query_interface(interface_name, &found);
        return static_cast<script_answers*>(found);
    }

    virtual element* content_element(element& e) { return &e; }     // where its children live
    virtual element* option_list(element&) { return nullptr; }      // the same for what can be chosen
    virtual element* reconciled_element(element& e) { return &e; }  // which scripts may describe anew; null for none
    virtual bool get_drawing_context(view&, element&, const tool::ustring& /*type*/, tool::value&) { return false; }
    virtual bool update_canvas(view&, element&, const std::function<bool(const tool::value&)>&) { return false; }
    virtual bool get_drawing_size(view&, element&, gool::sizef&) { return false; }
    virtual bool set_drawing_size(view&, element&, gool::sizef) { return false; }

protected:
    ~script_answers() = default;
};

}  // namespace html
