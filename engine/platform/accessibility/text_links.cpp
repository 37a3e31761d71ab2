// The links in a text: readers name them where they come to them.
#include "platform/accessibility/text_field.h"
#include "view/accessibility/roles.h"

namespace atk {

namespace {

using place = page_object::place;

// GObject hands out pointers to the start of an instance, so base has to stay the first member:
// the casts between AtkHyperlink and link_instance rest on that. The reference to element is taken
// in get_link and given back in finalize.
struct link_instance {
    AtkHyperlink base;
    AtkObject* element;  // held
};

AtkObject* element_of(AtkHyperlink* link) { return reinterpret_cast<link_instance*>(link)->element; }

// In the text that it is a part of.
text_field::range range_of(AtkHyperlink* link) {
    // Looked up afresh with each question, since the page may have changed since the link was
    // handed out.
    const place at = page_object::of(element_of(link)).now();
    html::element* text = at ? at.e->parent() : nullptr;
    while (text && !html::accessibility::rich_text_around(*text)) text = text->parent();
    // An empty range contains no offset, so get_link_index passes over such a link.
    if (!text) return {0, 0};
    const html::accessibility::readable_text all(*at.view, *text);
    return {all.place_of(at.e->start_position()), all.place_of(at.e->end_position())};
}

GObjectClass* base_class = nullptr;

// Runs once, when GLib sets up the class. The parent class is kept because finalize has to go on
// to it after dropping the element: it is the parent that finishes the object.
void init_link(void* made, void*) {
    base_class = static_cast<GObjectClass*>(functions().g_type_class_peek_parent(made));
    static_cast<GObjectClass*>(made)->finalize = [](GObject* o) {
        functions().g_object_unref(reinterpret_cast<link_instance*>(o)->element);
        base_class->finalize(o);
    };
    auto& c = *static_cast<AtkHyperlinkClass*>(made);
    c.get_start_index = [](AtkHyperlink* link) { return int(range_of(link).start); };
    c.get_end_index = [](AtkHyperlink* link) { return int(range_of(link).end); };
    // With a single anchor, the index that get_object and get_uri receive makes no difference.
    c.get_n_anchors = [](AtkHyperlink*) { return 1; };
    c.get_object = [](AtkHyperlink* link, int) { return element_of(link); };
    c.is_valid = [](AtkHyperlink* link) -> gboolean { return bool(page_object::of(element_of(link)).now()); };
    c.get_uri = [](AtkHyperlink* link, int) {
        const place at = page_object::of(element_of(link)).now();
        // ATK's callers free this string, hence the copy. The temporary UTF-8 text lives until the
        // end of the whole expression, long enough for g_strdup to read it.
        return functions().g_strdup(at ? to_utf8(at.e->get_attribute(html::attr::href)).c_str() : "");
    };
}

// Collected anew for each question. Hidden links are left out here, so counts and indices from the
// functions below agree with each other as long as the page stays the same.
std::vector<AtkObject*> links_in(void* text) {
    std::vector<AtkObject*> links;
    const place at = page_object::of(text).now();
    if (!at) return links;
    for (const tool::handle<html::element>& link : at.e->select_all(u"[href]")) {
        if (link->is_visible_up_to(*at.view)) links.push_back(page_object::of(*link));
    }
    return links;
}

// Lent, as long as the text is there.
AtkHyperlink* get_link(AtkHypertext* o, int index) {
    // The instance size is that of link_instance, so that g_object_new leaves room for the element
    // behind the base.
    static const GTypeInfo info{
        .class_size = sizeof(AtkHyperlinkClass), .class_init = init_link, .instance_size = sizeof(link_instance)};
    static const GType type =
        functions().g_type_register_static(functions().atk_hyperlink_get_type(), "FenlowLink", &info, GTypeFlags(0));
    const std::vector<AtkObject*> links = links_in(o);
    if (index < 0 || size_t(index) >= links.size()) return nullptr;
    AtkObject* const element = links[size_t(index)];
    // A link made earlier for the same element is handed out again. As it holds its element, the
    // address can't pass to another object meanwhile, and comparing pointers is enough.
    std::vector<object_hold>& known = page_object::of(o).links;
    for (const object_hold& one : known) {
        auto* link = reinterpret_cast<AtkHyperlink*>(one.get());
        if (element_of(link) == element) return link;
    }
    auto* made = static_cast<link_instance*>(functions().g_object_new(type, nullptr));
    made->element = static_cast<AtkObject*>(functions().g_object_ref(element));
    known.emplace_back(reinterpret_cast<AtkObject*>(made));
    // Gives up the reference that came from g_object_new: the list on the text's page object now
    // keeps the link.
    functions().g_object_unref(made);
    return &made->base;
}

int get_n_links(AtkHypertext* o) { return int(links_in(o).size()); }

// Takes a character offset and answers with the first link around it. The end is exclusive: a link
// from 4 to 9 is found at 4 and at 8, but not at 9.
int get_link_index(AtkHypertext* o, int at) {
    for (int i = 0, count = get_n_links(o); i < count; ++i) {
        const text_field::range link = range_of(get_link(o, i));
        if (at >= int(link.start) && at < int(link.end)) return i;
    }
    return -1;
}

}  // namespace

void add_link_questions(GType type) {
    const GInterfaceInfo leading{.interface_init = [](void* made, void*) {
        auto& i = *static_cast<AtkHypertextIface*>(made);
        i.get_link = get_link, i.get_n_links = get_n_links, i.get_link_index = get_link_index;
    }};
    functions().g_type_add_interface_static(type, functions().atk_hypertext_get_type(), &leading);
}

}  // namespace atk
