#include "view/page_rights.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/script_links.h"
#include "foundation/file_names.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "net/resource_loader.h"
#include "platform/engine_options.h"
#include "view/focus/focus.h"
#include "view/input/mouse.h"
#include "view/view.h"

namespace html {

element* frame_of(const document& page) {
    return page.parent() ? page.parent() : page.view() ? page.view()->frame() : nullptr;
}

// A page that is printed has the one that prints it around it.
static document* page_around(const document& page) {
    const element* owner = page.parent() ? page.parent() : page.view() ? page.view()->shown_for() : nullptr;
    return owner ? owner->get_document() : nullptr;
}

const document* find_sandboxed_page(const document* page) {
    const document* found = nullptr;
    for (; page; page = page_around(*page)) {
        if (page->sandboxed || page->is_from_sandbox) found = page;
    }
    return found;
}

std::optional<const document*> acting_stranger() {
    return script_links::current ? script_links::current->calling_stranger() : std::nullopt;
}

static bool may_act_on(const document* page) {
    const std::optional<const document*> stranger = acting_stranger();
    return !stranger || !page || (*stranger && may_see(**stranger, *page));
}

// Hosts have their own idea of ".." where the scheme is theirs.
bool is_in_folder_of(const tool::url& wanted, const tool::url& page, folders which) {
    const bool is_file = wanted.is_local_file();
    const auto path_of = [&](const tool::url& u) {
        return is_file ? tool::get_full_path(tool::text_of_file_name(local_file_at(u.source)))
                       : tool::url::unescape_wide(u.source.to_slice().chop('#').chop('?'));
    };
    const tool::ustring own = path_of(page), path = path_of(wanted);
    const std::u16string_view folder = own.view().substr(0, own.view().rfind(u'/') + 1);
    const bool leads_out = !is_file && path.view().find(u"..") != std::u16string_view::npos;
    // Servers on Windows take either.
    const bool is_below = path.view().find_first_of(u"/\\", folder.size()) != std::u16string_view::npos;
    return page.is_local_file() == is_file && !folder.empty() && path.view().starts_with(folder) && !leads_out &&
           (which == folders::also_below || !is_below);
}

bool is_or_holds(const document& page, const document* other) {
    while (other && other != &page) other = page_around(*other);
    return other;
}

bool is_in_sandbox(const document* page) { return page && (page->sandboxed || page->is_from_sandbox); }

page_origin origin_of(const document& page) {
    if (page.document_request) return page.document_request->origin;
    const bool is_remote = page.url().is_remote();
    return {is_remote ? page.url().compose_origin() : tool::string(), !is_remote};
}

bool is_trusted(const document* page) {
    if (!page || is_in_sandbox(page)) return !page;
    return page->document_request ? page->document_request->origin.is_trusted : !page->url().is_remote();
}

bool may_use(const document* page, unsigned features) {
    return platform::options().script_features & features && is_trusted(page);
}

bool may_write_files(const element& e) { return may_use(e.get_document(), platform::engine_options::files); }

bool may_see_all(const document& page) { return !page.is_remote() && !is_in_sandbox(&page); }

bool may_see(const document& page, const document& other) {
    const bool is_its_text = other.document_request && other.document_request->is_markup_given;
    if (may_see_all(page) || (is_its_text && page_around(other) == &page)) return true;
    const bool is_its_own = !is_in_sandbox(&page) || is_or_holds(page, &other);
    const page_origin own = origin_of(page), its = origin_of(other);
    // What a stranger's page leads to on the program's server may have been sent there by anybody.
    return is_its_own && own.server == its.server && (own.is_trusted || !its.is_trusted);
}

bool may_direct(const document* around, const document& framed) {
    return around && (is_trusted(around) || may_see(*around, framed));
}

bool is_own_place(const document& page, const tool::string& address) {
    const tool::url wanted(address);
    return !wanted.is_remote() || wanted.compose_origin() == origin_of(page).server;
}

bool may_bring_programs(const document& page, const tool::string& address) {
    return tool::url(address).scheme != "data" && is_own_place(page, address);
}

bool lies_beside(const document& page, const tool::string& address) {
    const tool::url wanted(address);
    return wanted.scheme != "data" && is_own_place(page, address) && is_in_folder_of(wanted, page.url(), folders::one);
}

// Or that of the window which has opened its own.
static const document* program_behind(const document& page) {
    const view* above = page.view() ? page.view()->parent_view() : nullptr;
    const document* around = page_around(page);
    return around || !above ? around : above->root();
}

const document* find_program_around(const document& page) {
    const document* at = &page;
    while (at && !is_trusted(at)) at = program_behind(*at);
    return at;
}

bool has_folder_of_its_own(const document& page) {
    const document* program = program_behind(page);
    while (program && !is_in_folder_of(program->url(), page.url(), folders::also_below))
        program = program_behind(*program);
    return !program;
}

// A frame that was taken out of its page has nobody around it.
element* frame_of_stranger(const document& page) {
    element* frame = frame_of(page);
    const document* around = frame ? frame->get_document() : nullptr;
    return around && !may_see(page, *around) ? frame : nullptr;
}

element* seen_from(const element& asking, element* named) {
    named = outside_of_strangers(named, asking.get_document());
    const element* part = named ? find_edited_part(*named, asking) : nullptr;
    return part ? part->parent() : named;
}

element* outside_of_strangers(element* e, const document* asking) {
    const document* page = e ? e->get_document() : nullptr;
    while (page && page != asking) {
        if (element* frame = frame_of_stranger(*page)) e = frame;
        const element* around = frame_of(*page);
        page = around ? around->get_document() : nullptr;
    }
    return e;
}

bool may_move(const node& n, const element& where) {
    constexpr auto strangers = element::made_by::strangers;
    const element* e = n.as_element();
    if (e && e->maker == strangers && where.maker != strangers && !is_strangers_doing()) return false;
    return !n.is_fragment() || std::ranges::all_of(n.children(), [&](const auto& c) { return may_move(*c, where); });
}

// Behind a line break, the family's name tells which characters a file has.
tool::ustring own_name_of_font(const document& page, tool::wchars family) {
    if (is_trusted(&page)) return tool::ustring(family);
    const tool::string whose = is_in_sandbox(&page) ? page.url().source : origin_of(page).server;
    tool::ustring name(family.chop(u'\n'));
    name += mark_of_own_font;
    name += tool::widen_ascii(std::to_string(std::hash<std::string_view>()(whose.view())));
    return family.is_empty() ? name : name + u"\n" + family;
}

bool is_strangers_doing() { return acting_stranger().has_value(); }
bool is_open_to_caller(const document& page) { return may_act_on(&page); }

bool may_use_window(const view& v) { return may_act_on(v.window().root()); }

static const element* find_people(const view& v) {
    return v.mouse().pressed() ? v.mouse().pressed() : v.focus().coming();
}

bool may_take_input(const view& v) {
    for (const view *inner = &v, *around; is_strangers_doing() && (around = inner->view_around()); inner = around) {
        if (find_people(*around) != inner->frame()) return false;
    }
    const element* at = find_people(v);
    return may_act_on(at ? at->get_document() : v.root());
}

bool may_drag(const view& v) {
    const element* at = v.mouse().pressed();
    return !is_strangers_doing() || (at && may_act_on(at->get_document()));
}

bool was_just_asked() {
    const std::optional<const document*> stranger = acting_stranger();
    if (!stranger) return true;
    const view* v = *stranger ? (*stranger)->view() : nullptr;
    return v && !is_in_sandbox(*stranger) && may_take_input(*v) && v->focus().was_just_pressed(**stranger);
}

thread_local std::optional<const document*> put_off_by::now;

put_off_by::put_off_by(document* page) : page_(page), before_(std::exchange(now, page)) {}
put_off_by::~put_off_by() { now = before_; }

std::function<void()> in_his_name(std::function<void()> step) {
    const std::optional<const document*> stranger = acting_stranger();
    if (!stranger) return step;
    return [step = std::move(step), page = tool::weak_handle<document>(const_cast<document*>(*stranger))] {
        const put_off_by turn(page.get());
        step();
    };
}

void keep_pixels_from(document& page) {
    for (document* one = &page; one; one = page_around(*one)) one->extras().shows_what_it_may_not_read = true;
}

bool may_read_pixels(const document& page) {
    return is_trusted(&page) || !page.extras_if_any() || !page.extras_if_any()->shows_what_it_may_not_read;
}

}  // namespace html
