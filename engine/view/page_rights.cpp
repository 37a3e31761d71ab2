#include "view/page_rights.h"

#include "dom/document.h"
#include "dom/element_walker.h"
#include "dom/page_changes.h"
#include "foundation/scope.h"
#include "net/request.h"
#include "platform/engine_options.h"
#include "view/focus/focus.h"
#include "view/input/mouse.h"
#include "view/view.h"

namespace html {

// A page that is printed has the one that prints it around it.
static document* page_around(const document& page) {
    const element* owner = page.parent() ? page.parent() : page.view() ? page.view()->shown_for() : nullptr;
    return owner ? owner->get_document() : nullptr;
}

std::optional<const document*> acting_stranger() {
    return find_calling_stranger ? find_calling_stranger() : std::nullopt;
}

static bool may_act_on(const document* page) {
    const std::optional<const document*> stranger = acting_stranger();
    return !stranger || !page || (*stranger && may_see(**stranger, *page));
}

bool is_or_holds(const document& page, const document* other) {
    while (other && other != &page) other = page_around(*other);
    return other;
}

page_rights& rights_of(const document& page) {
    if (!page.rights) {
        const bool is_remote = page.url().is_remote();
        page.rights = new page_rights({is_remote ? page.url().compose_origin() : tool::string(), !is_remote});
    }
    return static_cast<page_rights&>(*page.rights);
}

bool document::is_remote() const { return !origin_of(*this).server.is_empty(); }
bool runs_scripts(const document& page) { return page.scripts_enabled && rights_of(page).runs_scripts; }

bool may_use(const document* page, unsigned features) {
    return platform::options().script_features & features && is_trusted(page);
}

bool may_write_files(const element& e) { return may_use(e.get_document(), platform::engine_options::files); }

bool may_see(const document& page, const document& other) {
    if (is_trusted(&page)) return true;
    if (is_trusted(&other)) return false;  // the program has put its own frame there
    const bool is_its_text = other.document_request && other.document_request->is_markup_given;
    if (is_its_text && page_around(other) == &page) return true;
    const bool is_its_own = !is_in_sandbox(&page) || is_or_holds(page, &other);
    const page_origin &own = origin_of(page), &its = origin_of(other);
    // What a stranger's page leads to on the program's server may have been sent there by anybody.
    const bool is_same = own.server == its.server && own.server != nobodys_server;
    return is_its_own && is_same && (own.is_trusted || !its.is_trusted);
}

bool may_direct(const document* around, const document& framed) { return around && may_see(*around, framed); }

const document* page_behind(const document& page) {
    const view* above = page.view() ? page.view()->parent_view() : nullptr;
    const document* around = page_around(page);
    return around || !above ? around : above->root();
}

const document* find_program_around(const document& page) {
    const document* at = &page;
    while (at && !is_trusted(at)) at = page_behind(*at);
    return at;
}

element* frame_of_stranger(const document& page) { return page.parent() ? nullptr : frame_of(page); }

bool may_move(const node& n, const element& where) {
    if (!may_act_on(n.get_document())) return false;
    const auto is_theirs = [](const element& e) { return e.written_by.made_in == authorship::page::apart; };
    const element* e = n.is_element() ? n.as_element() : n.parent();
    if (e && is_theirs(*e) && !is_theirs(where) && !is_strangers_doing()) return false;
    return !n.is_fragment() || std::ranges::all_of(n.children(), [&](const auto& c) { return may_move(*c, where); });
}

bool is_strangers_doing() { return acting_stranger().has_value(); }
document* readable_page_in(const element& frame) {
    document* page = page_in(frame);
    return may_act_on(page) ? page : nullptr;
}

bool may_use_window(const view& v) { return may_act_on(v.window().root()); }

static const element* find_people(const view& v) {
    return v.mouse().pressed() ? v.mouse().pressed() : v.focus().coming();
}

static bool are_people_in(const view& v) {
    for (const view *inner = &v, *around; (around = inner->view_around()); inner = around) {
        if (find_people(*around) != inner->frame()) return false;
    }
    return true;
}

bool may_take_input(const view& v) { return (!is_strangers_doing() || are_people_in(v)) && may_act_on(v.root()); }

unsigned modifiers_known_in(const view& v) {
    const bool may_know = is_trusted(v.root()) || (are_people_in(v) && v.window().focus().is_active());
    return may_know ? event::last_modifiers : 0;
}

bool was_just_asked() {
    const std::optional<const document*> stranger = acting_stranger();
    if (!stranger) return true;
    const view* v = *stranger ? (*stranger)->view() : nullptr;
    return v && !is_in_sandbox(*stranger) && may_take_input(*v) && v->focus().was_just_pressed(**stranger);
}

thread_local std::optional<const document*> put_off_by::now;
thread_local const void* put_off_by::since;

put_off_by::put_off_by(std::optional<const document*> stranger)
    : before_(std::exchange(now, stranger)),
      since_before_(std::exchange(since, this)),
      page_(const_cast<document*>(stranger.value_or(nullptr))) {}
put_off_by::put_off_by(document* author)
    : put_off_by(is_trusted(author) ? std::nullopt : std::optional<const document*>(author)) {}
put_off_by::~put_off_by() { now = before_, since = since_before_; }

std::function<void()> in_his_name(std::function<void()> step) {
    const std::optional<const document*> stranger = acting_stranger();
    if (!stranger) return step;
    return [step = std::move(step), page = tool::weak_handle<document>(const_cast<document*>(*stranger))] {
        const tool::handle<document> keep = page.lock();
        const put_off_by his(std::optional<const document*>(keep.get()));
        step();
    };
}

void keep_pixels_from(document& page) {
    for (document* one = &page; one; one = page_around(*one)) rights_of(*one).may_read_pixels = false;
}

// Where one page sees the other, either can hand on the pictures of both.
bool may_read_pixels(const document& page) {
    if (is_trusted(&page)) return true;
    for (const document* one = &page; one && !is_trusted(one); one = page_around(*one)) {
        const bool shares = one == &page || may_see(page, *one) || may_see(*one, page);
        if (shares && !rights_of(*one).may_read_pixels) return false;
    }
    return true;
}

}  // namespace html
