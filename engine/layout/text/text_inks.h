// The colours of a paragraph. It is shaped with numbers in their place, so that painting looks them up as they are now.
#pragma once

#include "foundation/array.h"
#include "foundation/weak_handle.h"
#include "style/computed_style.h"

namespace html {

// Elements in a line have no picture of their own that could be made transparent: their text is, and the boxes in it.
// Out of 255; the element may be none.
int opacity_in_line(const element*);

class text_inks {
public:
    enum class role : uint8_t { text, background, decoration, shadow, stroke };

    int add(element& owner, mark_set, tool::handle<const style> built, role, int index = 0);
    // Of a background: how high it is, as the font. Of underlines: how far below the baseline of all the line they are,
    // if not as usual. Of letters: how wide the line around them is, whose own ink comes next.
    struct measure {
        int ink;
        float pixels;
        float text_shift = 0;  // of underlined text, from that baseline
    };
    void set_measure(int ink, float pixels, float text_shift = 0) { measures_.push({ink, pixels, text_shift}); }
    const tool::array<measure>& measures() const { return measures_; }
    // 0xAARRGGBB for each number. Letters and the lines at them may all get one colour; 0 leaves them their own.
    tool::array<uint32_t> colors(uint32_t of_letters = 0) const;

private:
    struct ink {
        tool::weak_handle<element> owner;
        mark_set marks;                              // that the text is under
        mutable tool::handle<const style> of_owner;  // what they were last applied to
        mutable tool::handle<const style> built;
        role what;
        int index;  // of a shadow in its chain
    };
    static const style& style_of(const ink&, element* owner);

    tool::array<ink> inks_;
    tool::array<measure> measures_;
};

}  // namespace html
