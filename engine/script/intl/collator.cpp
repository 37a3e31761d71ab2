// new Intl.Collator("de", {sensitivity: "base"}): the order of texts.
#include "script/intl/intl_object.h"
#include "script/intl/locale_arguments.h"

namespace qjs {

namespace {

struct collator {
    tool::locale locale;
    tool::locale::sensitivity sensitivity;
};

collator make(call& c) {
    const locale_arguments wanted(c);
    return {tool::locale(wanted.name()), wanted.sensitivity()};
}

int compare(const collator& c, tool::wchars a, tool::wchars b) { return c.locale.compare(c.sensitivity, a, b); }

using self = self_or<"Collator instance required">;

constinit const auto collator_members = members<self>(tag("Collator"), getter<bound_method<compare, self>>("compare"));

}  // namespace

constinit const script_class collator_class{.name = "Collator",
                                            .published_on = "Intl",
                                            .holds = holds<collator>,
                                            .constructor = made_by_or_called<make>,
                                            .members = collator_members};

}  // namespace qjs
