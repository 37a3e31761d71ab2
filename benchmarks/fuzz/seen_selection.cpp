// Somebody writes Arabic and English in one line, and selects, deletes, cuts and pastes there, by letters and by words,
// with the keys and the mouse: in fields, letters, articles and plain texts. After each step it compares
//   - what was painted again with the whole picture,
//   - the letters that are blue with those that are selected,
//   - what has gone with what was blue; without a selection, nothing goes from other cells;
//   - what was cut and pasted with what was there before.
//
//   ninja -C build/dev seen_selection && build/dev/bin/seen_selection SERIES [FOLDER]
// SERIES may also be 500-999. The pictures of those that differ go into FOLDER.
#include "benchmarks/fuzz/selected_letters.h"
#include "controls/selection/blinking_caret.h"
#include "dom/markup.h"
#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "graphics/image_codec.h"
#include "platform/application.h"
#include "tests/controls/control_page.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <random>

namespace {

using namespace html;
using fuzz::letter;
using picture = tool::handle<gool::bitmap>;
// The view and its pictures share this size, so that compare_pictures can walk two of them pixel
// by pixel.
constexpr gool::size size{400, 300};

constexpr const char* style = "<style>* { font: 16px sans-serif } #f { width: 300px }</style>";
// The number of the series picks the page: with seven pages, series 9 takes the third, as 9 % 7 is
// 2.
constexpr const char* pages[] = {
    "<input id=f value='كتاب The Old Man جيد'>",
    "<input id=f dir=rtl value='كتاب The Old Man جيد 12 x'>",
    "<textarea id=f rows=5>one كتاب two\nThe Old Man جيد and more\n\nend</textarea>",
    "<plaintext id=f>one كتاب two\nThe Old Man جيد and more\n\nend</plaintext>",
    "<article id=f selectable><p>The <b>Old كتاب</b> Man</p><ul><li>جيد one<li>two</ul><p dir=rtl>كتاب The Old Man",
    "<htmlarea id=f><p>The <b>Old كتاب</b> Man <i>جيد</i> end</p><ul><li>جيد one</li><li>two</li></ul><p>last line</p>"
    "</htmlarea>",
    "<htmlarea id=f dir=rtl><p>كتاب The Old Man جيد</p><table><tr><td>1 one</td><td>جيد two</td></tr><tr><td>3</td><td>"
    "</td></tr></table><p>Thanks شكرا</p></htmlarea>",
};

// What people do, each as often as it stands there.
constexpr std::u16string_view keys[] = {u"{ArrowLeft}",
                                        u"{ArrowRight}",
                                        u"{ArrowUp}",
                                        u"{ArrowDown}",
                                        u"{Home}",
                                        u"{End}",
                                        u"{Ctrl+ArrowLeft}",
                                        u"{Ctrl+ArrowRight}",
                                        u"{Ctrl+Home}",
                                        u"{Ctrl+End}",
                                        u"{Shift+ArrowLeft}",
                                        u"{Shift+ArrowLeft}",
                                        u"{Shift+ArrowRight}",
                                        u"{Shift+ArrowRight}",
                                        u"{Shift+ArrowUp}",
                                        u"{Shift+ArrowDown}",
                                        u"{Shift+Home}",
                                        u"{Shift+End}",
                                        u"{Shift+Ctrl+ArrowLeft}",
                                        u"{Shift+Ctrl+ArrowLeft}",
                                        u"{Shift+Ctrl+ArrowRight}",
                                        u"{Shift+Ctrl+ArrowRight}",
                                        u"{Ctrl+KeyA}",
                                        u"{Backspace}",
                                        u"{Delete}",
                                        u"{Ctrl+Backspace}",
                                        u"{Ctrl+Backspace}",
                                        u"{Ctrl+Delete}",
                                        u"{Ctrl+Delete}",
                                        u"{Ctrl+KeyX}{Ctrl+KeyV}",
                                        u"{Ctrl+KeyX}{Ctrl+KeyV}",
                                        u"{Ctrl+KeyZ}",
                                        u"{Ctrl+KeyY}",
                                        u"a",
                                        u" ",
                                        u"word ",
                                        u"ب",
                                        u"كلمة ",
                                        u"7",
                                        u"{Enter}"};

// What a window would show: the earlier picture, with only the dirty area painted anew. Places
// that changed without being marked dirty keep their old pixels, which is how compare_pictures
// finds them.
picture paint_changes(view& v, const picture& earlier) {
    const gool::rect area = v.dirty_area().intersect(gool::rect::at({}, size));
    const picture part = new gool::bitmap(*earlier);
    if (area.is_empty()) return part;
    // White first, like the ground that fuzz::paint starts from; otherwise the old letters would
    // stay below the new ones.
    part->fill_rect(area, 0xFFFFFFFFu);
    v.render(*v.application().create_graphics_for_image(*part, gool::application::keep_pixels), area);
    return part;
}

void save(const gool::bitmap& p, const std::string& path) {
    const auto png = gool::encode_png(const_cast<gool::bitmap&>(p));
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(png.data()), png.size());
}

// One series: a page, a field in it, and up to 40 random steps. The number of the series seeds the
// random numbers, so the same number makes the same choices again.
class writer {
public:
    // The unsigned product wraps around, which sets the generators of neighbouring series far
    // apart: series 0 starts from 1, series 1 from 2654435762.
    writer(unsigned seed, std::string folder)
        : random_(seed * 2654435761u + 1),
          folder_(std::move(folder)),
          seed_(seed),
          page_((style + std::string(pages[seed % std::size(pages)])).c_str()),
          view_(*page_.view),
          field_(*page_.find(u"#f")) {
        view_.on_activate(true);
        page_.click(u"#f");
        view_.update();
        field_.used_style(view_);
        selection_ = fuzz::selection_of(field_);
        // The first whole picture, on which the first step paints its changes.
        shown_ = fuzz::paint(view_, size);
    }

    // Whether all was right.
    bool work() {
        // Without a selection model there is nothing to compare, and step would follow a null
        // pointer.
        if (!selection_) return tell("has no selection"), false;
        constexpr int steps = 40;
        for (int i = 0; i < steps && is_right_; ++i) step();
        return is_right_;
    }

private:
    // From 0 to limit - 1; limit must be above 0. The generator stays below 2^31, so after the
    // shift the number fits into an int and can't be negative.
    int below(int limit) { return int(random_() >> 8) % limit; }
    // Braces evaluate from left to right, so x is drawn before y with every compiler, and a series
    // stays repeatable.
    gool::point any_place() { return {below(320), below(140)}; }

    // Marks the series as wrong, which ends the loop in work, and prints the page with the steps
    // so far, so that they can be done by hand.
    void tell(const std::string& what) {
        is_right_ = false;
        std::printf("series %u, %s\n  %s\n  %s\n", seed_, pages[seed_ % std::size(pages)], done_.c_str(), what.c_str());
    }

    std::vector<letter> letters() const { return fuzz::letters_in(field_); }
    bool is_selected(const letter& l) { return fuzz::is_selected(view_, *selection_, l); }

    // Leaves out spaces, line ends and no-break spaces, since editing may exchange one for
    // another. Only the letters that can be seen are compared.
    static std::string to_text(const std::vector<letter>& letters) {
        std::u16string all;
        for (const letter& l : letters) {
            constexpr char16_t no_break_space = 0xA0;
            if (l.character > ' ' && l.character != no_break_space) all += l.character;
        }
        return tool::utf8::from_wchars(all).c_str();
    }

    void step() {
        // All that describes the state before the step has to be taken here, as do_something
        // changes the markup and the selection. The letters hold their text nodes, which therefore
        // outlive being deleted.
        const std::vector<letter> before = letters();
        std::vector<letter> left, blue;
        for (const letter& l : before) (is_selected(l) ? blue : left).push_back(l);
        const bool had_range = selection_->is_range();
        const element* cell = selection_->caret.is_valid() ? find_cell(*selection_->caret.node) : nullptr;
        const std::string was = tool::utf8::from_wchars(inner_markup(field_)).c_str();

        const std::u16string_view what = do_something();
        // Compares addresses: field_ is a reference, and another element with the same id would
        // not be the one it refers to.
        if (page_.find(u"#f") != &field_) return tell("is gone");
        view_.update();
        const std::string text = to_text(letters());
        const bool is_editable = field_.tag != tag::article;
        const bool deletes =
            what == u"{Backspace}" || what == u"{Delete}" || what == u"{Ctrl+Backspace}" || what == u"{Ctrl+Delete}";
        // Deleting a range must leave just what wasn't selected: if "The" is blue in "The Old
        // Man", "OldMan" has to remain, as to_text drops the spaces.
        if (is_editable && deletes && had_range && text != to_text(left))
            return tell("was blue: " + to_text(blue) + ", left: " + text);
        if (is_editable && deletes && !had_range) {
            std::vector<letter> others, now = letters();
            // Outside of a table both cells are null, and so equal: then the letters outside of
            // cells may change, but those within cells may not.
            const auto is_own = [&](const letter& l) { return l.cell == cell; };
            std::erase_if(left, is_own), std::erase_if(now, is_own);
            if (to_text(left) != to_text(now)) return tell("deletes in other cells: " + to_text(now));
        }
        const std::string now = tool::utf8::from_wchars(inner_markup(field_)).c_str();
        // Cut and pasted at once, the markup must come out as it was, but for the kind of its
        // spaces. Without blue letters this is skipped, since the paste could bring something cut
        // earlier.
        if (is_editable && what == u"{Ctrl+KeyX}{Ctrl+KeyV}" && !blue.empty() && plain(was) != plain(now))
            return tell("was " + was + "\n  now " + now);
        // The order matters: this renews shown_, in which compare_letters then looks for blue.
        // Each further check runs only while all is right, so that one step tells one difference.
        compare_pictures();
        if (is_right_) compare_letters();
        if (is_right_) blink();
    }

    // A space that can't break looks the same.
    static std::string plain(std::string markup) {
        // Handles the entity and the character itself. The replacement contains neither, so the
        // search comes to an end.
        for (const std::string_view space : {"&nbsp;", "\u00A0"}) {
            for (size_t at; (at = markup.find(space)) != markup.npos;) markup.replace(at, space.size(), " ");
        }
        return markup;
    }

    // Does one thing and notes it in done_. Returns the keys that were written, or nothing for the
    // mouse, so that the checks for deleting and pasting in step pass over it.
    std::u16string_view do_something() {
        constexpr int by_mouse = 5;
        // Zero, one case in five, stands for the mouse; the other four write keys.
        if (below(by_mouse)) {
            const std::u16string_view what = keys[below(int(std::size(keys)))];
            done_ += tool::utf8::from_wchars(what).view();
            page_.write(what);
            return what;
        }
        const gool::point from = any_place(), to = any_place();
        const int presses = 1 + below(3);
        done_ += "<" + std::to_string(from.x) + "," + std::to_string(from.y) + " x" + std::to_string(presses);
        // The place is already noted, so a press that was left out stays in the list without its
        // closing ">".
        if (!is_inside(from)) return {};
        page_.mouse(mouse_code::move, from);
        // The earlier clicks are whole, and the last press is held: with 3 presses, two clicks
        // come before it. Only a single press goes on to select by dragging.
        for (int i = 1; i < presses; ++i) page_.click_at(from);
        page_.mouse(mouse_code::down, from, 1);
        if (presses == 1 && !is_on_selection(from)) {
            done_ += " to " + std::to_string(to.x) + "," + std::to_string(to.y);
            page_.mouse(mouse_code::move, to, 1);
        }
        done_ += ">";
        page_.mouse(mouse_code::up, to, 1);
        return {};
    }
    bool is_inside(gool::point at) {
        // Eight pixels inside the border box, which keeps the presses off its edges.
        return field_.get_border_box(view_, origin::view).deflated(gool::insets{8, 8, 8, 8}).contains(at);
    }
    // That would be dragged.
    bool is_on_selection(gool::point at) {
        const bookmark place = field_.position_at(view_, field_.view_to_local(view_, at));
        return selection_->is_range() && place.is_valid() && selection_->is_position_selected(view_, place);
    }

    // Below misspelt words it begins where the area does.
    static bool is_wave(uint32_t p) {
        // Red has to exceed blue by more than 60: pure red gives 255 and is a wave, while white
        // gives 0 and the blue of a selection less than that.
        constexpr int reddish = 60;
        return int(p >> 16 & 255) - int(p & 255) > reddish;
    }

    // Calls the timer of the caret directly instead of waiting for it, then compares once more, as
    // the change of the caret must be marked dirty too. The "*" notes it among the steps.
    void blink() {
        any_behavior(field_.behaviors(),
                     [&](ctl& c) { return c.on_timer(view_, field_, behavior::blinking_caret::timer); });
        done_ += "*";
        compare_pictures();
    }

    void compare_pictures() {
        // Has to come before the next line, since it starts from the earlier picture and from what
        // is still marked dirty.
        const picture part = paint_changes(view_, shown_);
        shown_ = fuzz::paint(view_, size);
        int differing = 0;
        gool::point first;
        for (int y = 0; y < size.height; ++y) {
            for (int x = 0; x < size.width; ++x) {
                const uint32_t a = part->row(y)[x], b = shown_->row(y)[x];
                // The count rises only when the tests before it hold, and its old value of zero
                // lets just the first difference set the place.
                if (a != b && !is_wave(a) && !is_wave(b) && !differing++) first = {x, y};
            }
        }
        constexpr int smoothing = 30;  // of letters that the area cuts, and of waves on blue
        if (differing <= smoothing) return;
        tell(std::to_string(differing) + " pixels weren't painted again, as at " + std::to_string(first.x) + "," +
             std::to_string(first.y));
        if (!folder_.empty()) save(*part, folder_ + "/" + std::to_string(seed_) + ".part.png");
        if (!folder_.empty()) save(*shown_, folder_ + "/" + std::to_string(seed_) + ".whole.png");
    }

    void compare_letters() {
        const std::string found = fuzz::find_unlike_letter(view_, field_, *shown_);
        if (found.empty()) return;
        tell(found);
        if (!folder_.empty()) save(*shown_, folder_ + "/" + std::to_string(seed_) + ".whole.png");
    }

    std::minstd_rand random_;
    const std::string folder_;
    const unsigned seed_;
    // Stands before view_ and field_, which refer into it: members are initialized in the order of
    // their declaration.
    tests::control_page page_;
    view& view_;
    element& field_;
    // Belongs to a behavior of the field, not to the writer.
    selection_model* selection_ = nullptr;
    picture shown_;
    std::string done_;
    bool is_right_ = true;
};

}  // namespace

int main(int count, char** words) {
    unsigned first = 0, end = 0;
    // "500-999" includes its last series, so end becomes 1000. A single number such as "40" fills
    // only first, which is then set back to 0, and series 0 to 39 run.
    if (count > 1 && std::sscanf(words[1], "%u-%u", &first, &end) == 2)
        ++end;
    else
        first = 0, end = count > 1 ? unsigned(std::atoi(words[1])) : 0;
    if (!end) return std::fprintf(stderr, "seen_selection SERIES [FOLDER]\n"), 2;
    unsigned wrong = 0;
    for (unsigned seed = first; seed < end; ++seed) wrong += !writer(seed, count > 2 ? words[2] : "").work();
    std::printf("%u of %u series went wrong\n", wrong, end - first);
    return wrong != 0;
}
