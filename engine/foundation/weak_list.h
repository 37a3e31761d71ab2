// Objects that may go, each once and in the order in which they came. Also thousands are found without a search.
#pragma once

#include "foundation/weak_handle.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

namespace tool {

template <class T>
class weak_list {
public:
    void add(T& one) {
        if (find(one) < items_.size()) return;
        // Before the list grows, those go that are gone: it may be long until somebody looks at it.
        if (items_.size() == items_.capacity()) drop_dead();
        if (items_.size() >= few) places_.emplace(one.get_proxy(), items_.size());
        items_.emplace_back(&one);
    }
    void remove(T& one) {
        const size_t at = find(one);
        if (at == items_.size()) return;
        places_.erase(one.get_proxy());
        items_[at].reset();
    }
    // In part they are gone.
    const std::vector<weak_handle<T>>& items() const { return items_; }
    std::vector<handle<T>> living() const {
        std::vector<handle<T>> found;
        for (const weak_handle<T>& item : items_) {
            if (T* object = item.get()) found.emplace_back(object);
        }
        return found;
    }

private:
    static constexpr size_t few = 16;  // which are searched one by one

    size_t find(T& one) const {
        const auto end = items_.begin() + std::ptrdiff_t(std::min(items_.size(), few));
        const auto first = std::find(items_.begin(), end, weak_handle<T>(&one));
        if (first != end) return size_t(first - items_.begin());
        const auto known = places_.find(one.get_proxy());
        return known == places_.end() ? items_.size() : known->second;
    }
    void drop_dead() {
        std::erase_if(items_, [](const weak_handle<T>& item) { return !item.get(); });
        places_.clear();
        for (size_t i = few; i < items_.size(); ++i) places_.emplace(items_[i].get()->get_proxy(), i);
        if (items_.size() > items_.capacity() / 2) items_.reserve(2 * items_.capacity());
    }

    std::vector<weak_handle<T>> items_;
    std::unordered_map<const weak::proxy*, size_t> places_;  // of those behind the first few
};

}  // namespace tool
