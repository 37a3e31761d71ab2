#include "css/known_blocks.h"

#include "foundation/dictionary.h"

namespace html::known_blocks {

namespace {

constexpr int most = 3000;  // the largest sheets have about two thousand rules
constexpr size_t longest = 1000;

struct known {
    tool::ustring text;
    tool::handle<const style_prop_list> declarations;
};
thread_local tool::array<known> all;
thread_local tool::hash_index index;

// Calls that mean the same everywhere: var(), rgb() and rgba().
bool is_plain_call(tool::wchars before) {
    return before.ends_with(u"var") || before.ends_with(u"rgb") || before.ends_with(u"rgba");
}

}  // namespace

tool::wchars find_text(tool::wchars rest) {
    for (size_t i = 0; i < std::min(rest.length(), longest); ++i) {
        switch (rest[i]) {
            case '}': return {rest.data(), i};
            case '(':
                if (!is_plain_call({rest.data(), i})) return {};
                break;
            case '{':
            case '@':
            case '/':
            case '\\':
            case '"':
            case '\'': return {};
        }
    }
    return {};
}

const style_prop_list* find(tool::wchars text) {
    const int at = index.find(tool::hash_text(text), [&](int i) { return all[i].text == text; });
    return at < 0 ? nullptr : all[at].declarations.get();
}

void add(tool::wchars text, const style_prop_list& declarations) {
    if (all.size() == most) all.clear(), index.clear();
    tool::handle<style_prop_list> copy = new style_prop_list(declarations);
    copy->owner_bag.reset();
    index.add(tool::hash_text(text), all.push({tool::ustring(text), copy}));
}

}  // namespace html::known_blocks
