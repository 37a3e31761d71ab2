// What a long search by selectors has found out. Some selectors ask the same of an element again and again, as ":has"
// in another ":has" does, and would never come to an end in deep pages.
#pragma once

#include "dom/element.h"

#include <memory>
#include <unordered_map>

namespace html {

// Of one question: whether an element matches a selector. Most are answered long before anything is worth keeping.
class search_memory {
public:
    // To search many elements is one question, too: nothing changes meanwhile.
    static unsigned new_question() {
        static thread_local unsigned last = 0;
        return ++last;
    }
    search_memory() = default;
    explicit search_memory(unsigned question) : question_(question) {}
    // For a question of its own. It has no number until something is kept for it: most rules need nothing of the kind.
    static search_memory of_one_rule() { return search_memory(without_number); }
    unsigned question() { return question_ == without_number ? question_ = new_question() : question_; }

    // Answers from memory, or by `make`. Nothing is kept before the question has taken many steps, nor answers that
    // took fewer than the least.
    template <class Make>
    auto recall(const element& e, const void* asked, Make&& make, int least_steps = 0) -> decltype(make()) {
        using answer = decltype(make());
        constexpr int short_search = 500, most_answers = 1 << 21;
        if (++steps_ < short_search) return make();
        if (!answers_) answers_ = std::make_unique<answer_map>();
        const key k{&e, asked};
        if (const auto known = answers_->find(k); known != answers_->end()) return answer(known->second);
        const int before = steps_;
        const answer made = make();
        if (!answers_ || steps_ - before < least_steps)
            return made;  // `make` may have searched itself, and emptied this
        if (answers_->size() == most_answers) answers_->clear();
        answers_->emplace(k, int(made));
        return made;
    }

    void clear() {
        steps_ = 0;
        answers_ = nullptr;
    }

private:
    static constexpr unsigned without_number = ~0u;
    struct key {
        const element* of;
        const void* asked;
        bool operator==(const key&) const = default;
    };
    struct by_hash {
        size_t operator()(const key& k) const { return tool::hash_uint64(uint64_t(k.of) * 31 + uint64_t(k.asked)); }
    };
    using answer_map = std::unordered_map<key, int, by_hash>;

    unsigned question_ = 0;
    int steps_ = 0;
    std::unique_ptr<answer_map> answers_;
};

}  // namespace html
