// How pages and scripts call the frame of a window, what lies behind it, and its corners.
#pragma once

#include "foundation/keyword_table.h"
#include "view/window_base.h"

namespace html::window_words {

inline constexpr tool::keyword frame_pairs[] = {
    {iwindow::standard, u"standard"}, {iwindow::transparent_frame, u"transparent"},
    {iwindow::solid, u"solid"},       {iwindow::solid_with_shadow, u"solid-with-shadow"},
    {iwindow::extended, u"extended"}, {iwindow::standard, u"default"}};
inline constexpr tool::keyword_table frame{u"window-frame", frame_pairs};

// Several may be given; what they say is added up, and a 0 forgets those before it.
inline constexpr tool::keyword backdrop_pairs[] = {{0, u"none"},
                                                   {0x2, u"dark"},
                                                   {0x1, u"light"},
                                                   {0x3, u"auto"},
                                                   {0x10, u"ultra"},
                                                   {0, u"source-auto"},
                                                   {0x100, u"source-windows"},
                                                   {0x200, u"source-desktop"}};
inline constexpr tool::keyword_table backdrop{u"blur-behind", backdrop_pairs};

inline constexpr tool::keyword corner_pairs[] = {{0, u"auto"}, {1, u"none"}, {2, u"round-small"}, {3, u"round"}};
inline constexpr tool::keyword_table corner{u"window-corners", corner_pairs};

inline constexpr tool::keyword state_pairs[] = {{int(iwindow::state::hidden), u"hidden"},
                                                {int(iwindow::state::shown), u"shown"},
                                                {int(iwindow::state::minimized), u"minimized"},
                                                {int(iwindow::state::maximized), u"maximized"},
                                                {int(iwindow::state::full_screen), u"full-screen"}};
inline constexpr tool::keyword_table state{u"window-state", state_pairs};

}  // namespace html::window_words
