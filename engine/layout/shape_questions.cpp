/*
 * Answers a search from remembered questions and lets scripts settle the open ones between its
 * rounds. The caller keeps one object alive and searches again while ask_scripts answers true.
 */
#include "layout/shape_questions.h"

#include "dom/event_demand.h"
#include "dom/script_links.h"
#include "foundation/scope.h"
#include "view/view.h"

namespace html::layout {

bool shape_questions::is_outside(element& e, gool::point local) {
    if (!e.has_flag(has_script_shape) || !script_links::current) return false;
    for (const question& q : current->questions_) {
        if (q.of == &e && q.at == local) return q.is_outside;
    }
    current->questions_.push_back({&e, local, false});
    return false;
}

bool shape_questions::ask_scripts(view& v) {
    constexpr size_t most = 1000;  // a script may bring new shapes each time
    // Ends when the last round brought nothing new, or once more than 1000 are answered.
    if (answered_ == questions_.size() || answered_ > most) return false;
    // While scripts run, is_searching answers false.
    tool::auto_state<shape_questions*> search_of_scripts(current, nullptr);
    for (; answered_ < questions_.size(); ++answered_) {
        question& q = questions_[answered_];
        q.is_outside = !script_links::current->holds_point(*q.of, v.pixels_to_dips(float(q.at.x), float(q.at.y)));
    }
    return true;
}

}  // namespace html::layout
