// A compiled condition of rules and sheets. It is evaluated once for each change of the media, not for each rule.
#pragma once

#include "foundation/dictionary.h"

namespace html {

class document;

class media_query : public tool::resource_x<media_query> {
public:
    // The answer of that document, from its cache while its media variables are the same.
    virtual bool evaluate(document&) const = 0;
    // Evaluates it again; whether the answer is another one than before.
    virtual bool has_changed(document&) const = 0;
};

// What a document has answered, by the number of each condition.
struct media_answer {
    int generation = -1;  // of the media variables
    bool holds = false;
};
using media_answers = tool::dictionary<int, media_answer>;

}  // namespace html
