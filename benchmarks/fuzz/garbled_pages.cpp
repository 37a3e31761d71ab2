// Cuts pages off, mixes and garbles them at random, and uses what comes of it: nothing may crash or hang. Prints which
// took long; the page at work lies in OUTPUT, if the program ends early.
//   ninja -C build/dev garbled_pages && build/dev/bin/garbled_pages FIRST_SEED LAST_SEED OUTPUT.html PAGE.html…
#include "dom/document.h"
#include "tests/graphics/canvas.h"
#include "tests/layout/laid_out_page.h"
#include "view/events/event_records.h"
#include "view/input/key_codes.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>
#include <sstream>
#include <string>
#include <vector>

namespace {

// Splits at white space, so no entry of the lists below can contain a space.
std::vector<std::string> words_of(const char* text) {
    std::istringstream words(text);
    return {std::istream_iterator<std::string>(words), {}};
}

// Makes one page out of parts of the given ones. All choices come from one generator, so that the
// same program makes the same page again from the same seed and the same pages in the same order.
// It keeps only a reference to the pages, which must outlive it.
class garbler {
public:
    garbler(const std::vector<std::string>& pages, unsigned seed) : pages_(pages), random_(seed) {}
    std::string make_page();

private:
    // A number from 0 to count - 1, and 0 if count is 0, which avoids a division by zero for an
    // empty page. A list given to any() must have an entry, though.
    size_t pick(size_t count) { return count ? random_() % count : 0; }
    template <class List>
    const auto& any(const List& list) {
        return list[pick(std::size(list))];
    }
    // Two times in three the part begins where the page does, so that its head and styles are
    // often kept. It has 1 to longest bytes, or fewer where the page ends; the start never lies
    // past the end, where substr would throw.
    std::string pick_part(const std::string& of, size_t longest) {
        return of.substr(pick(3) ? 0 : pick(of.size()), 1 + pick(longest));
    }

    void garble(std::string& page) {
        static const std::vector<std::string> numbers = words_of("0 -1 1e9 99999999999 0.00001 100% -9999px NaN");
        static const std::vector<std::string> markup =
            words_of("< > \" ' </ &# <!-- <table> <td> <tr> <svg> <style> <b> </div> </p> <select> <li> <frameset>");
        static const std::vector<std::string> styles = words_of(
            "} { ( ) /* \\ calc( display:none; display:inline; display:flex; display:grid; display:table; columns:3; "
            "display:contents; position:absolute; position:fixed; float:left; overflow:auto; height:100%; width:*; "
            "flow:horizontal; transform:scale(0); filter:blur(9px); content:'a';");
        // The place lies inside the page, or is 0 if that is empty. The length is below 20 or
        // below 2000, with even chances, and never reaches past the end.
        const size_t at = pick(page.size()), length = std::min(page.size() - at, pick(pick(2) ? 20 : 2000));
        switch (pick(8)) {
            case 0: page.resize(at); break;
            case 1: page.erase(at, length); break;
            case 2: page.insert(pick(page.size()), page.substr(at, length)); break;
            case 3: page.insert(at, pick_part(any(pages_), 2000)); break;
            // Puts a random byte in the place of one, or inserts it if length is 0. It may break a
            // UTF-8 sequence.
            case 4: page.replace(at, std::min<size_t>(length, 1), 1, char(random_())); break;
            case 5: page.insert(at, any(markup)); break;
            case 6:
                // Right after a brace or semicolon a declaration is likely to be read as one;
                // without either in the rest of the page nothing changes.
                if (const size_t style = page.find_first_of("{;", at); style != page.npos)
                    page.insert(style + 1, any(styles));
                break;
            case 7:
                // Replaces a number from its first digit that isn't 0: "10px" may become "-1px".
                // If the number ends the page, the search gives npos, and replace cuts the huge
                // count down to what is left.
                if (const size_t digit = page.find_first_of("123456789", at); digit != page.npos)
                    page.replace(digit, page.find_first_not_of("0123456789.", digit) - digit, any(numbers));
                break;
        }
    }

    const std::vector<std::string>& pages_;
    std::mt19937 random_;
};

std::string garbler::make_page() {
    std::string page = pick_part(any(pages_), 40'000);
    // 1 to 12 changes, each made to what the earlier ones have left.
    for (size_t changes = 1 + pick(12); changes--;) garble(page);
    return page;
}

// Sends one random input: the wheel, a letter, a key pressed and released, or a click that may
// drag. It draws from the caller's generator, so that the seed also fixes the inputs.
void use(html::view& v, std::mt19937& random) {
    using namespace html::key;
    static constexpr int keys[] = {tab,   enter, escape, backspace, del, left,   up,
                                   right, down,  home,   end,       a,   a + 21, a + 25};
    const gool::point at = {int(random() % 400), int(random() % 300)};
    // No modifier in two of three cases, else ctrl or shift with even chances.
    const unsigned modifiers = random() % 3 ? 0 : random() % 2 ? html::key_modifier::ctrl : html::key_modifier::shift;
    switch (random() % 4) {
        case 0: v.on_mouse(html::mouse_code::wheel, random() % 2 ? 240 : unsigned(-240), 0, at); break;
        case 1: v.on_key(html::event_key::character, int('a' + random() % 26), 0); break;
        case 2:
            for (int code : {html::event_key::down, html::event_key::up})
                v.on_key(code, keys[random() % std::size(keys)], modifiers);
            break;
        default:
            // The mouse moves there first, as a real one would, so that the press meets an element
            // already hovered. One time in three it is dragged by 30 and 20 pixels before the
            // release.
            v.on_mouse(html::mouse_code::move, 0, 0, at);
            v.on_mouse(html::mouse_code::down, random() % 5 ? 1 : 2, modifiers, at);
            if (random() % 3 == 0) v.on_mouse(html::mouse_code::move, 1, modifiers, at + gool::point{30, 20});
            v.on_mouse(html::mouse_code::up, 1, modifiers, at);
    }
}

void show(const std::string& markup, std::mt19937& random) {
    tests::laid_out_page page(markup, {400, 300});
    tests::canvas canvas({400, 300});
    html::view& v = *page.view;
    auto draw = [&] {
        v.update();
        v.render(*canvas.graphics, {});
    };
    // A usual, a very narrow and a wide window, each laid out and drawn. The view stays 1200 wide
    // for the inputs below.
    for (int width : {400, 90, 1200}) {
        v.on_size({width, 300});
        draw();
    }
    // The root is checked before each input, since an earlier one may have left the view without a
    // page.
    for (int i = 0; i < 20 && v.root(); ++i) {
        use(v, random);
        // Draws after inputs 0, 4, 8, 12 and 16 only, so that the others meet a view that hasn't
        // been updated since the last one.
        if (i % 4 == 0) draw();
    }
    // What an element leaves behind.
    for (int i = 0; i < 5 && v.root(); ++i) {
        // Selects anew each time, as an element takes its descendants with it when it is removed.
        auto all = v.root()->select_all(u"body *");
        if (all.is_empty()) break;
        all[int(random() % unsigned(all.size()))]->remove(true, &v);
        draw();
    }
}

}  // namespace

// Needs at least one page, since the garbler picks from the list without checking that it has any.
int main(int count, char** words) {
    if (count < 5) return std::fputs("usage: garbled_pages FIRST_SEED LAST_SEED OUTPUT.html PAGE.html…\n", stderr), 2;
    std::vector<std::string> pages;
    for (int i = 4; i < count; ++i) {
        std::stringstream text;
        // A file that is empty or can't be read becomes an empty page, which the garbler can work
        // with.
        text << std::ifstream(words[i]).rdbuf();
        pages.push_back(text.str());
    }
    // Both seeds are included: 5 and 7 make three pages.
    for (unsigned seed = unsigned(std::atoi(words[1])); seed <= unsigned(std::atoi(words[2])); ++seed) {
        const std::string page = garbler(pages, seed).make_page();
        // The stream is a temporary and closes at the end of this statement, so the page is in the
        // file before it is shown. Each seed overwrites the one before.
        std::ofstream(words[3]) << "<!-- seed " << seed << " -->" << page;
        const auto start = std::chrono::steady_clock::now();
        // A generator of its own, so that the inputs don't depend on how many numbers making the
        // page took.
        std::mt19937 random(seed);
        show(page, random);
        const auto took = std::chrono::steady_clock::now() - start;
        // Flushed at once, so that the line isn't lost if a later page ends the program.
        if (took > std::chrono::seconds(5))
            std::printf("seed %u took %d ms\n", seed, int(took / std::chrono::milliseconds(1))), std::fflush(stdout);
    }
}
