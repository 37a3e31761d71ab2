/*
 * Maps keys to navigation commands and carries the commands out on a caret.
 * find_navigation_command() turns a key into a command name, and follow_navigation_command() looks
 * that name up as one or two caret moves, which the editor makes. The new place is only handed
 * back in "to": selecting it is left to the caller.
 */
#include "controls/selection/navigation_commands.h"

#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/input/key_codes.h"
#include "view/view.h"

namespace html::behavior {

namespace {

constexpr auto no_move = caret_move(-1);

// The first step leaves the end of a word or a paragraph that has been reached.
constexpr struct {
    const char16_t* command;
    caret_move first, then;
} ways[] = {
    {u"navigate:backward", caret_move::backward, no_move},
    {u"navigate:forward", caret_move::forward, no_move},
    {u"navigate:word-start", caret_move::previous, caret_move::word_start},
    {u"navigate:word-end", caret_move::next, caret_move::word_end},
    {u"navigate:up", caret_move::up, no_move},
    {u"navigate:down", caret_move::down, no_move},
    {u"navigate:page-up", caret_move::page_up, no_move},
    {u"navigate:page-down", caret_move::page_down, no_move},
    {u"navigate:line-start", caret_move::line_start, no_move},
    {u"navigate:line-end", caret_move::line_end, no_move},
    {u"navigate:para-start", caret_move::previous, caret_move::paragraph_start},
    {u"navigate:para-end", caret_move::next, caret_move::paragraph_end},
    {u"navigate:start", caret_move::start, no_move},
    {u"navigate:end", caret_move::end, no_move},
};

// Each command named here must also stand in the table above, or the key would be recognised and
// then do nothing.
constexpr struct {
    int key;
    const char16_t *plain, *with_ctrl, *with_meta;
} keys[] = {
    {key::right, u"navigate:forward", u"navigate:word-end", u"navigate:line-end"},
    {key::left, u"navigate:backward", u"navigate:word-start", u"navigate:line-start"},
    {key::down, u"navigate:down", u"navigate:para-end", u"navigate:down"},
    {key::up, u"navigate:up", u"navigate:para-start", u"navigate:up"},
    {key::page_down, u"navigate:page-down", u"navigate:page-down", u"navigate:page-down"},
    {key::page_up, u"navigate:page-up", u"navigate:page-up", u"navigate:page-up"},
    {key::home, u"navigate:line-start", u"navigate:start", u"navigate:line-start"},
    {key::end, u"navigate:line-end", u"navigate:end", u"navigate:line-end"},
};

const auto* find_way(const tool::ustring& command) {
    for (const auto& way : ways) {
        if (command == way.command) return &way;
    }
    // The cast gives null the same type as &way, as a function returning auto needs one type for
    // all its returns.
    return static_cast<decltype(&ways[0])>(nullptr);
}

}  // namespace

const char16_t* find_navigation_command(const event_key& k) {
    for (const auto& row : keys) {
        if (k.key_code != row.key) continue;
        // Ctrl is asked first and wins when meta is held too. Shift isn't looked at: extending is
        // a separate argument of follow_navigation_command.
        if (k.key_modifiers & key_modifier::ctrl) return row.with_ctrl;
        return k.key_modifiers & key_modifier::meta ? row.with_meta : row.plain;
    }
    return nullptr;
}

bool is_navigation_command(const tool::ustring& command) { return find_way(command); }

bool keeps_column(const tool::ustring& command) {
    const auto* way = find_way(command);
    // A range test on the enum's values, so it depends on the order of caret_move from up to
    // page_down.
    return way && way->first >= caret_move::up && way->first <= caret_move::page_down;
}

bool follow_navigation_command(view& v, editing_ctx& in, const tool::ustring& command, bool extend, gool::point goal,
                               bookmark& to) {
    const auto* way = find_way(command);
    to = in.get_caret();
    if (!way || !to.is_valid() || !in.root()) return false;
    // Left and right are those of the screen: text from the right runs the other way.
    const tool::handle<element> block = in.block_of_position(v, to);
    const bool is_rtl = (block ? *block : *in.root()).used_style(v).direction == direction::rtl;
    // In text from the right, Ctrl+Left sends word-start but has to go on in reading order, so the
    // two word commands change places.
    if (is_rtl && way->then == caret_move::word_start)
        way = find_way(u"navigate:word-end");
    else if (is_rtl && way->then == caret_move::word_end)
        way = find_way(u"navigate:word-start");
    const bookmark other = in.get_anchor();
    const bool gives_up = !extend && other.is_valid() && !(other == to);
    // With a selection that isn't extended, these two moves only go to one of its ends. From the
    // left, with the caret at 3 and the anchor at 8, forward gives 8 and backward stays at 3; from
    // the right it is the reverse.
    if (gives_up && (way->first == caret_move::forward || way->first == caret_move::backward)) {
        const bool to_later = (way->first == caret_move::forward) != is_rtl;
        if ((bookmark::compare(other, to) > 0) == to_later) to = other;
        return true;
    }
    if (!in.move_position(v, to, way->first, goal)) return false;
    // The result of the second step is ignored, since the first has already moved the caret.
    if (way->then != no_move) in.move_position(v, to, way->then, goal);
    return true;
}

}  // namespace html::behavior
