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

constinit const auto collator_members =
    members<self_or<"Collator instance required">>(tag("Collator"), method<compare>("compare", 2));

}  // namespace

constinit const script_class collator_class{.name = "Collator",
                                            .published_on = "Intl",
                                            .holds = holds<collator>,
                                            .constructor = made_by_or_called<make>,
                                            .members = collator_members};

}  // namespace qjs
