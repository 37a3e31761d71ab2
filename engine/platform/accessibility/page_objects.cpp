/*
 * Gives page nodes their ATK objects on demand, answers what readers ask of these, and signals
 * what has changed. A question enters through the functions that init_class sets, finds its
 * page_object, and is answered from the node as it stands at that moment. What readers have been
 * told is remembered beside it, so that the tell functions can compare it with the present and
 * signal the difference. The objects share the map in seen(), one content version that makes kept
 * lists of children stale, and the element last told as focused. A change in the tree therefore
 * has to reach content_changed() before children() is asked again, or the old list is taken for
 * current.
 */
#include "platform/accessibility/page_objects.h"

#include "dom/document.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "platform/accessibility/text_field.h"
#include "view/accessibility/names.h"
#include "view/accessibility/navigation.h"
#include "view/accessibility/roles.h"
#include "view/accessibility/table_places.h"
#include "view/focus/focus.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace atk {

namespace {

using namespace html::accessibility;
using html::element, html::element_state, html::node;

// The base has to come first: the same address is then passed to ATK as an AtkObject and cast back
// to an instance here. Two instances can share one page_object, its self and the item around it.
struct instance {
    AtkObject base;
    page_object* own;
};

// Holds one reference to the self of every object in it, given back by let_go(). The keys are bare
// addresses which a later node may get again, so of() checks what it finds. The map is made on the
// heap and not deleted, so no destructor runs on it when the process ends.
std::unordered_map<const node*, page_object*>& seen() {
    static auto* all = new std::unordered_map<const node*, page_object*>;
    return *all;
}
// Raised by content_changed(). A list of children built under another number is built again when
// next asked for, so one increment makes the kept lists of all objects stale without visiting
// them.
int content_version = 0;
// A drop-down keeps the focus while people are in its list, or readers wouldn't say that it has opened.
tool::weak_handle<element> told_focus, told_drop_down;

// Counts only when the list is a direct child of the drop-down. Null for no item, and for items of
// other lists.
element* drop_down_around(element* item) {
    element* const list = item ? list_around(*item) : nullptr;
    element* const owner = list ? list->parent() : nullptr;
    return owner && owner->role() == control_kind::drop_down ? owner : nullptr;
}

// Goes by what readers have been told, not by where the focus is now. The test for null comes
// first because an empty handle would otherwise equal a null element.
bool has_told_focus(const element* e) { return e && (e == told_focus.get() || e == told_drop_down.get()); }

// There is no default case, so a compiler that checks switches over enums can point out a role
// that is added later and has no line here.
AtkRole atk_role(role r) {
    switch (r) {
        case role::title_bar: return ATK_ROLE_TITLE_BAR;
        case role::menu_bar: return ATK_ROLE_MENU_BAR;
        case role::scroll_bar: return ATK_ROLE_SCROLL_BAR;
        case role::window: return ATK_ROLE_WINDOW;
        case role::client: return ATK_ROLE_FRAME;
        case role::menu: return ATK_ROLE_MENU;
        case role::menu_item: return ATK_ROLE_MENU_ITEM;
        case role::tooltip: return ATK_ROLE_TOOL_TIP;
        case role::pane: return ATK_ROLE_PANEL;
        case role::dialog: return ATK_ROLE_DIALOG;
        case role::group: return ATK_ROLE_GROUPING;
        case role::toolbar: return ATK_ROLE_TOOL_BAR;
        case role::status_bar: return ATK_ROLE_STATUSBAR;
        case role::table: return ATK_ROLE_TABLE;
        case role::row: return ATK_ROLE_TABLE_ROW;
        case role::cell: return ATK_ROLE_TABLE_CELL;
        case role::link: return ATK_ROLE_LINK;
        case role::list: return ATK_ROLE_LIST;
        case role::list_item: return ATK_ROLE_LIST_ITEM;
        case role::tree: return ATK_ROLE_TREE;
        case role::tree_item: return ATK_ROLE_TREE_ITEM;
        case role::tab: return ATK_ROLE_PAGE_TAB;
        case role::tab_list: return ATK_ROLE_PAGE_TAB_LIST;
        case role::picture: return ATK_ROLE_IMAGE;
        case role::static_text: return ATK_ROLE_STATIC;
        case role::paragraph: return ATK_ROLE_PARAGRAPH;
        case role::text: return ATK_ROLE_ENTRY;
        case role::password: return ATK_ROLE_PASSWORD_TEXT;
        case role::button: return ATK_ROLE_PUSH_BUTTON;
        case role::menu_button: return ATK_ROLE_PUSH_BUTTON_MENU;
        case role::check_box: return ATK_ROLE_CHECK_BOX;
        case role::toggle: return ATK_ROLE_TOGGLE_BUTTON;
        case role::radio_button: return ATK_ROLE_RADIO_BUTTON;
        case role::drop_down: return ATK_ROLE_COMBO_BOX;
        case role::progress: return ATK_ROLE_PROGRESS_BAR;
        case role::slider: return ATK_ROLE_SLIDER;
        case role::spin_button: return ATK_ROLE_SPIN_BUTTON;
        case role::heading: return ATK_ROLE_HEADING;
        case role::separator: return ATK_ROLE_SEPARATOR;
        case role::log: return ATK_ROLE_LOG;
        case role::alert: return ATK_ROLE_ALERT;
        case role::date: return ATK_ROLE_DATE_EDITOR;
        case role::calendar: return ATK_ROLE_CALENDAR;
        case role::form: return ATK_ROLE_FORM;
        case role::page: return ATK_ROLE_DOCUMENT_WEB;  // readers say when people leave a part of a document
    }
    // Reached only by a value that no case above names.
    return ATK_ROLE_UNKNOWN;
}

// One state and the test for it. tell_state() runs the test twice at one place, with the old and
// the new state_set, so a row that looks only at the place gives the same answer both times and
// isn't signalled there. Focus and the active window have their own signals, in
// page_object::tell_focus() and page_news.
struct state_row {
    AtkStateType state;
    bool (*holds)(const page_object::place&, const state_set&);
};
// Both atk_states() and tell_state() go through this table, so a row added here is answered when
// asked and compared when something changes. One fact may fill two rows, as is_shown does for
// visible and showing.
constexpr state_row state_rows[] = {
    {ATK_STATE_VISIBLE, [](const auto&, const state_set& s) { return s.is_shown; }},
    {ATK_STATE_SHOWING, [](const auto&, const state_set& s) { return s.is_shown; }},
    {ATK_STATE_ENABLED, [](const auto&, const state_set& s) { return s.is_enabled; }},
    {ATK_STATE_SENSITIVE, [](const auto&, const state_set& s) { return s.is_enabled; }},
    {ATK_STATE_FOCUSABLE, [](const auto&, const state_set& s) { return s.is_focusable; }},
    {ATK_STATE_FOCUSED, [](const auto& p, const state_set&) { return has_told_focus(p.e); }},
    {ATK_STATE_HAS_POPUP, [](const auto&, const state_set& s) { return s.opens_popup; }},
    {ATK_STATE_CHECKABLE, [](const auto&, const state_set& s) { return s.can_be_checked; }},
    {ATK_STATE_CHECKED, [](const auto&, const state_set& s) { return s.own.has(element_state::checked); }},
    {ATK_STATE_INDETERMINATE, [](const auto&, const state_set& s) { return s.own.has(element_state::mixed); }},
    {ATK_STATE_SELECTED, [](const auto&, const state_set& s) { return s.own.has(element_state::selected); }},
    {ATK_STATE_EXPANDED, [](const auto&, const state_set& s) { return s.own.has(element_state::expanded); }},
    {ATK_STATE_EXPANDABLE,
     [](const auto&, const state_set& s) { return s.own.has(element_state::expanded | element_state::collapsed); }},
    {ATK_STATE_PRESSED, [](const auto&, const state_set& s) { return s.own.has(element_state::active); }},
    {ATK_STATE_VISITED, [](const auto&, const state_set& s) { return s.own.has(element_state::visited); }},
    {ATK_STATE_READ_ONLY, [](const auto&, const state_set& s) { return s.own.has(element_state::read_only); }},
    {ATK_STATE_MANAGES_DESCENDANTS, [](const auto&, const state_set& s) { return s.is_in_list; }},
    {ATK_STATE_REQUIRED, [](const auto&, const state_set& s) { return s.is_required; }},
    {ATK_STATE_INVALID_ENTRY, [](const auto&, const state_set& s) { return s.own.has(element_state::invalid); }},
    {ATK_STATE_BUSY, [](const auto&, const state_set& s) { return s.own.has(element_state::busy); }},
    {ATK_STATE_EDITABLE, [](const auto& p, const state_set&) { return text_field::can_be_written(p); }},
    {ATK_STATE_SINGLE_LINE,
     [](const auto& p, const state_set&) { return text_field::is_one(p) && !text_field::has_lines(p); }},
    {ATK_STATE_MULTI_LINE, [](const auto& p, const state_set&) { return text_field::has_lines(p); }},
    {ATK_STATE_HORIZONTAL,
     [](const auto& p, const state_set&) {
         // Sliders lie flat unless they have the vslider behavior. Other controls don't get this
         // state.
         return p.e->role() == control_kind::slider && !p.e->find_behavior("vslider");
     }},
    {ATK_STATE_ACTIVE,
     [](const auto& p, const state_set&) { return p.e == p.view->root() && p.view->focus().is_active(); }},
};

// ---- What ATK asks of every object

page_object::place place_of(AtkObject* o) { return page_object::of(o).now(); }

// The returned pointer belongs to own.name and holds until the name is next computed. Keeping it
// also marks the name as heard: tell_name() is silent for objects whose name nobody has asked for.
// A node that has gone answers with an empty name and leaves the kept one alone.
const char* get_name(AtkObject* o) {
    page_object& own = page_object::of(o);
    const auto at = own.now();
    if (!at) return "";
    own.name = to_utf8(at.e ? name_of(*at.view, *at.e) : tool::ustring(at.node->chars().trim()));
    return own.name->c_str();
}

// Kept like the name, for the pointer and for tell_description(), but a node that has gone, or a
// text, stores an empty description.
const char* get_description(AtkObject* o) {
    page_object& own = page_object::of(o);
    const auto at = own.now();
    own.description = at && at.e ? to_utf8(description_of(*at.view, *at.e)) : std::string();
    return own.description->c_str();
}

// Declared ahead because the two need each other: get_parent() asks for the item, and the type of
// the item has get_parent() among its functions.
AtkObject* item_around(page_object& paragraph);

// For an item of a list with rich text the way up is paragraph, item, list: self answers with its
// item, and the item, which has the same page_object, goes on to the parent of the element. A
// connected node with no parent element hangs under the root of the program, and one that has gone
// has no parent.
AtkObject* get_parent(AtkObject* o) {
    page_object& own = page_object::of(o);
    if (AtkObject* item = o == own.self ? item_around(own) : nullptr) return item;
    const auto at = own.now();
    element* above = at ? parent_of(*at.view, *at.node) : nullptr;
    return above ? page_object::of(*above) : at ? functions().atk_get_root() : nullptr;
}

int get_n_children(AtkObject* o) { return int(page_object::of(o).children().size()); }

// The caller gets a reference of its own and has to give it back. An index outside the list, also
// a negative one, gives null.
AtkObject* ref_child(AtkObject* o, int index) {
    const auto& children = page_object::of(o).children();
    if (index < 0 || size_t(index) >= children.size()) return nullptr;
    return static_cast<AtkObject*>(functions().g_object_ref(children[size_t(index)].get()));
}

// A paragraph is the one child of its item and so has index 0. The item itself answers with the
// place in the list.
int get_index_in_parent(AtkObject* o) {
    page_object& own = page_object::of(o);
    return o == own.self && item_around(own) ? 0 : own.index_in_parent();
}

// The exceptions come before the plain table, and their order matters: each returns before
// atk_role() would give the general answer. A node that has gone is invalid, and a text is static.
AtkRole get_role(AtkObject* o) {
    const auto at = place_of(o);
    if (!at) return ATK_ROLE_INVALID;
    if (!at.e) return ATK_ROLE_STATIC;
    const role is = role_of(*at.view, *at.e);
    // Readers don't look for texts in there, which may be thousands.
    if (is == role::list && list_around(*at.e) == at.e) return ATK_ROLE_LIST_BOX;
    // Text of this kind that isn't a single block is told as a document, where atk_role() would
    // make it an entry.
    const bool is_mail = at.e->role() == control_kind::html_selection && !at.e->is_text_block();
    if (is_mail && is == role::text) return ATK_ROLE_DOCUMENT_TEXT;
    // Readers say "menu" of an item that has one.
    if (is == role::menu_item && states_of(*at.view, *at.e).opens_popup) return ATK_ROLE_MENU;
    // An item with a popup has already been called a menu above. The menu inside it becomes a
    // filler, so that readers meet one menu and not two nested ones.
    element* const owner = is == role::menu ? parent_of(*at.view, *at.e) : nullptr;
    if (owner && role_of(*at.view, *owner) == role::menu_item) return ATK_ROLE_FILLER;  // which is not said twice
    return atk_role(is);
}

// Of what has none but that it is there.
AtkStateSet* ref_plain_states(AtkObject* o) {
    // Serves texts, the items around paragraphs, and whatever has gone. The last have the defunct
    // state and none of the other four.
    const auto at = place_of(o);
    AtkStateSet* states = functions().atk_state_set_new();
    for (const AtkStateType s : {ATK_STATE_ENABLED, ATK_STATE_SENSITIVE, ATK_STATE_VISIBLE, ATK_STATE_SHOWING}) {
        if (at) functions().atk_state_set_add_state(states, s);
    }
    if (!at) functions().atk_state_set_add_state(states, ATK_STATE_DEFUNCT);
    return states;
}

AtkStateSet* ref_state_set(AtkObject* o) {
    const auto at = place_of(o);
    return at && at.e ? atk_states(at, states_of(*at.view, *at.e)) : ref_plain_states(o);
}

// Null is the empty list in GLib, so it is a complete answer for texts and for what has gone. The
// caller frees the list.
AtkAttributeSet* get_attributes(AtkObject* o) {
    const auto at = place_of(o);
    AtkAttributeSet* all = nullptr;
    if (!at || !at.e) return all;
    // Needs the tags h1 to h6 to be numbered in a row: h3 lies 2 behind h1, and 2 + 1 gives level
    // 3.
    if (at.e->tag >= html::tag::h1 && at.e->tag <= html::tag::h6)
        add_attribute(all, "level", std::to_string(at.e->tag - html::tag::h1 + 1));
    // Readers would take an empty field for 0.
    if (is_unwritten_number(at)) add_attribute(all, "valuetext", " ");
    // Cells are counted row by row from 0: in a table 4 wide, row 2 and column 1 give 2 * 4 + 1 =
    // 9.
    if (const auto cell = place_of_cell(*at.view, *at.e))
        add_attribute(all, "table-cell-index",
                      std::to_string(cell->row * table_size(*cell->table).width + cell->column));
    constexpr struct {
        int attribute;
        const char* name;
    } rows[] = {{html::attr::id, "id"}, {html::attr::class_, "class"}, {html::attr::role, "xml-roles"}};
    for (const auto& row : rows) {
        const tool::ustring& value = at.e->get_attribute(row.attribute);
        if (!value.is_empty()) add_attribute(all, row.name, to_utf8(value));
    }
    return all;
}

// Returns a new set that the caller owns, empty for texts and for what has gone. A target that is
// null is left out, and one that has no object yet gets it here.
AtkRelationSet* ref_relations(AtkObject* o) {
    AtkRelationSet* const all = functions().atk_relation_set_new();
    const auto at = place_of(o);
    auto add = [&](AtkRelationType relation, element* to) {
        if (to) functions().atk_relation_set_add_relation_by_type(all, relation, page_object::of(*to));
    };
    if (!at.e) return all;
    // Who has a whole letter read to them goes on from one paragraph to the next.
    add(ATK_RELATION_FLOWS_TO, next_paragraph(*at.view, *at.e, true));
    add(ATK_RELATION_FLOWS_FROM, next_paragraph(*at.view, *at.e, false));
    // By which readers count how deep it stands.
    if (role_of(*at.view, *at.e) == role::tree_item) add(ATK_RELATION_NODE_CHILD_OF, parent_of(*at.view, *at.e));
    return all;
}

// init_class() sets this once for every type from make_type(). They all derive directly from
// AtkObject, so it is the same class each time.
GObjectClass* base_class = nullptr;

// The page_object belongs to its self and goes with the last reference to it. A reader that still
// holds one after let_go() can therefore go on asking, and is answered from an empty place.
void finalize(GObject* o) {
    delete reinterpret_cast<instance*>(o)->own;
    base_class->finalize(o);
}

void init_class(void* made, void*) {
    auto& c = *static_cast<AtkObjectClass*>(made);
    base_class = static_cast<GObjectClass*>(functions().g_type_class_peek_parent(made));
    static_cast<GObjectClass*>(made)->finalize = finalize;
    c.get_name = get_name, c.get_description = get_description;
    c.get_parent = get_parent, c.get_n_children = get_n_children, c.ref_child = ref_child;
    c.get_index_in_parent = get_index_in_parent, c.ref_relation_set = ref_relations;
    c.get_role = get_role, c.ref_state_set = ref_state_set, c.get_attributes = get_attributes;
}

// GLib takes a type name once per process, so the results are kept in statics by type_for(). The
// interfaces are added before the first object is made, since GLib refuses them once the class is
// in use.
GType make_type(const char* name, std::initializer_list<void (*)(GType)> questions) {
    const GTypeInfo info{
        .class_size = sizeof(AtkObjectClass), .class_init = init_class, .instance_size = sizeof(instance)};
    const GType type =
        functions().g_type_register_static(functions().atk_object_get_type(), name, &info, GTypeFlags(0));
    for (const auto& add : questions) add(type);
    return type;
}

// The type of the objects that item_around() puts around paragraphs. It needs a finalize of its
// own: the page_object belongs to self, and deleting it here too would free it twice.
GType item_type() {
    static GObjectClass* base = nullptr;
    static const GTypeInfo info{
        .class_size = sizeof(AtkObjectClass),
        .class_init =
            [](void* made, void*) {
                auto& c = *static_cast<AtkObjectClass*>(made);
                base = static_cast<GObjectClass*>(functions().g_type_class_peek_parent(made));
                static_cast<GObjectClass*>(made)->finalize = [](GObject* o) {
                    // Gives back the reference taken in item_around(). It may be the last one, and
                    // then the page_object goes as well.
                    functions().g_object_unref(page_object::of(o).self);
                    base->finalize(o);
                };
                c.get_parent = get_parent, c.get_index_in_parent = get_index_in_parent;
                c.get_n_children = [](AtkObject*) { return 1; };
                // The paragraph is the only child, so any index but 0 gives null.
                c.ref_child = [](AtkObject* o, int index) {
                    return index ? nullptr : static_cast<AtkObject*>(functions().g_object_ref(page_object::of(o).self));
                };
                c.get_role = [](AtkObject*) { return ATK_ROLE_LIST_ITEM; };
                c.ref_state_set = ref_plain_states;
            },
        .instance_size = sizeof(instance)};
    static const GType type =
        functions().g_type_register_static(functions().atk_object_get_type(), "FenlowItem", &info, GTypeFlags(0));
    return type;
}

// Readers name the links in a paragraph, but not those in an item of a list. So what people write there is a paragraph,
// and the item lies around it. Null for others.
AtkObject* item_around(page_object& paragraph) {
    // The place is empty when the node has gone. The tag is then 0 and there is no item.
    const auto at = paragraph.now();
    const int tag = at.e ? int(at.e->tag) : 0;
    const bool is_item = tag == html::tag::li || tag == html::tag::dd || tag == html::tag::dt;
    if (!is_item || !rich_text_around(*at.e)) return nullptr;
    // Made once and kept, so readers meet the same object each time. The reference from
    // g_object_new stays with the paragraph until let_go(). The item in turn holds self, so the
    // page_object it points to lives as long as the item does, whoever holds it.
    if (!paragraph.item) {
        auto* made = static_cast<instance*>(functions().g_object_new(item_type(), nullptr));
        made->own = &paragraph, paragraph.item = &made->base;
        functions().g_object_ref(paragraph.self);
    }
    return paragraph.item;
}

// For its signals only.
void make_window(GType type) {
    // The empty info says that there are no functions to fill in. With the interface the type can
    // emit "activate" and "deactivate", which page_news sends from the root of a window.
    const GInterfaceInfo nothing{};
    functions().g_type_add_interface_static(type, functions().atk_window_get_type(), &nothing);
}

}  // namespace

// Asked once, when of() makes the object: a GObject keeps its type, so a role that changes later
// doesn't change which interfaces it has. The first call registers all the types. The outermost
// root is a page, while the root of a view inside a frame goes by its role like other elements.
GType type_for(html::node& n) {
    constexpr auto lies = add_place_questions, acts = add_action_questions;
    static const GType text = make_type("FenlowText", {lies}), plain = make_type("FenlowElement", {lies, acts}),
                       page = make_type("FenlowPage", {lies, acts, make_window}),
                       field = make_type("FenlowField", {lies, acts, add_text_questions}),
                       paragraph = make_type("FenlowParagraph", {lies, acts, add_text_questions, add_link_questions}),
                       cell = make_type("FenlowCell", {lies, acts, add_cell_questions}),
                       written_cell = make_type("FenlowWrittenCell", {lies, acts, add_text_questions,
                                                                      add_link_questions, add_cell_questions}),
                       table = make_type("FenlowTable", {lies, acts, add_table_questions}),
                       list = make_type("FenlowList", {lies, acts, add_selection_questions}),
                       number = make_type("FenlowNumber", {lies, acts, add_value_questions}),
                       typed_number =
                           make_type("FenlowTypedNumber", {lies, acts, add_value_questions, add_text_questions});
    element* e = n.as_element();
    if (!e) return text;
    if (e->is_view_root() && !e->view()->view_around()) return page;
    e->used_style(*e->view());  // brings the behaviors
    switch (role_of(*e->view(), *e)) {
        case role::text:
        case role::password:
        case role::date:
        case role::drop_down: return field;
        case role::slider:
        case role::progress:
        case role::scroll_bar: return number;
        case role::spin_button: return typed_number;
        case role::cell: return rich_text_around(*e) ? written_cell : cell;
        case role::table: return table;
        // Rich text comes before the list: an element that is both becomes a paragraph.
        default: return rich_text_around(*e) ? paragraph : list_around(*e) == e ? list : plain;
    }
}

// The set is new and belongs to the caller.
AtkStateSet* atk_states(const page_object::place& at, const state_set& s) {
    AtkStateSet* all = functions().atk_state_set_new();
    for (const state_row& row : state_rows) {
        if (row.holds(at, s)) functions().atk_state_set_add_state(all, row.state);
    }
    return all;
}

// Allocated with GLib throughout, because ATK frees the list and its strings with GLib's
// functions. The list is passed by reference since appending to an empty one gives it its first
// link.
void add_attribute(AtkAttributeSet*& all, const char* name, const std::string& value) {
    auto* one = static_cast<AtkAttribute*>(functions().g_malloc0(sizeof(AtkAttribute)));
    one->name = functions().g_strdup(name), one->value = functions().g_strdup(value.c_str());
    all = functions().g_slist_append(all, one);
}

std::string to_utf8(tool::wchars text) { return std::string(tool::valid_utf8(tool::utf8::from_wchars(text)).view()); }

// ---- The objects

namespace {

// Another one than the last time means that readers are to hear of it.
std::string shown_value(const page_object::place& at) {
    // Text and number are joined into one string, so a change in either makes it differ.
    return to_utf8(value_of(*at.view, *at.e)) + ' ' + std::to_string(number_of(at));
}

}  // namespace

// Removals run from the back, so that each old index still holds when it is signalled. From A B C
// D to A D E, C goes from 2, then B from 1, and E comes at 2. What is in both lists isn't
// signalled, even if its order has changed. The holds in the old list keep the removed objects
// alive meanwhile.
void tell_changed_list(AtkObject* list, const std::vector<object_hold>& before, const std::vector<object_hold>& now) {
    auto objects_of = [](const std::vector<object_hold>& all) {
        std::unordered_set<AtkObject*> objects;
        for (const object_hold& o : all) objects.insert(o.get());
        return objects;
    };
    const auto were_there = objects_of(before), are_there = objects_of(now);
    for (size_t i = before.size(); i-- > 0;) {
        if (!are_there.contains(before[i].get()))
            functions().g_signal_emit_by_name(list, "children-changed::remove", int(i), before[i].get());
    }
    for (size_t i = 0; i < now.size(); ++i) {
        if (!were_there.contains(now[i].get()))
            functions().g_signal_emit_by_name(list, "children-changed::add", int(i), now[i].get());
    }
}

// What holds at the start counts as told, so the first tell_state() or tell_value() signals only
// what has changed since the object was made.
page_object::page_object(AtkObject* self, node& n) : self(self), element_(n.as_element()) {
    if (!n.is_element()) text_ = &n;
    const place at = now();
    if (!at || !at.e) return;
    told_state_ = states_of(*at.view, *at.e);
    take_value(at);
}

// Marks the present value and text as told without a signal.
void page_object::take_value(const place& at) {
    told_value_ = shown_value(at);
    if (text_field::is_one(at)) told_text_ = text_field(at).text;
}

// The object is lent: seen() holds the reference, and a caller that keeps it takes its own. The
// reference into the map stays good while other nodes get entries, since an unordered_map doesn't
// move its elements.
AtkObject* page_object::of(node& n) {
    page_object*& known = seen()[&n];
    if (known && known->now().node != &n) {  // another node stood there, which has gone
        std::exchange(known, nullptr)->let_go();
        content_changed();  // its parent still lists it
    }
    if (!known) {
        auto* made = static_cast<instance*>(functions().g_object_new(type_for(n), nullptr));
        // Until this line own is null, so the constructor works from the node and must not go
        // through the AtkObject.
        known = made->own = new page_object(&made->base, n);
    }
    return known->self;
}

// Makes nothing, unlike of(). Null means that no reader knows the node, and the callers that tell
// changes then have nobody to tell.
page_object* page_object::find(const node& n) {
    const auto found = seen().find(&n);
    return found == seen().end() ? nullptr : found->second;
}

// The cast isn't checked: it has to be one of the objects made here. An item gives the page_object
// of its paragraph.
page_object& page_object::of(void* atk_object) { return *static_cast<instance*>(atk_object)->own; }

// Empty as soon as the node has gone, left its document or lost its view, so callers test it
// first. The place holds the node and the view, which keeps both, and the bare pointer e, alive
// while a caller works with it.
page_object::place page_object::now() const {
    element* e = element_.get();
    tool::handle<node> n = e ? tool::handle<node>(e) : text_;
    if (!n || !n->is_connected() || !n->view()) return {};
    return {n, tool::handle<html::view>(n->view()), e};
}

// Lets page_news drop most notices while no object has been made, which spares the work when
// nobody listens.
bool page_object::has_any() { return !seen().empty(); }

void page_object::content_changed() { ++content_version; }

// Entries leave the map before anything is signalled, because a handler may ask for objects and so
// change the map while it is being walked. The defunct state is told while the references are
// still held.
void page_object::forget_gone() {
    std::vector<page_object*> gone;
    std::erase_if(seen(), [&](const auto& one) {
        if (one.second->now()) return false;
        gone.push_back(one.second);
        return true;
    });
    for (page_object* one : gone) {
        for (AtkObject* o : {one->item, one->self}) {
            if (o) functions().atk_object_notify_state_change(o, ATK_STATE_DEFUNCT, true);
        }
        one->let_go();
    }
}

// The item goes first, and its finalize may give back its hold on self; the reference of the map
// keeps self alive until the last line. That line may delete this object, so nothing may follow
// it, and callers take the pointer out of the map beforehand.
void page_object::let_go() {
    if (AtkObject* around = std::exchange(item, nullptr)) functions().g_object_unref(around);
    functions().g_object_unref(self);
}

// True when the focus has changed, also to nothing; false when it is where it was, or has come
// back to a drop-down whose list closed. page_news then knows whether a description is read along
// with it.
bool page_object::tell_focus(element* now) {
    if (now ? told_focus == now : !told_focus.get() && !told_drop_down.get()) return false;
    element* const losers[] = {told_focus.get(), told_drop_down.get()};
    told_focus = now, told_drop_down = drop_down_around(now);
    for (element* e : losers) {
        page_object* const known = e && !has_told_focus(e) ? find(*e) : nullptr;
        if (known) functions().atk_object_notify_state_change(known->self, ATK_STATE_FOCUSED, false);
    }
    // With the choice that people have just heard; but they go on writing in the drop-down itself.
    const bool has_closed = now && now == losers[1] && &typed_part(*now) == now;
    if (!now || has_closed) return !has_closed;
    page_object& o = of(of(*now));
    if (const place at = o.now(); at.e) o.take_value(at);  // which is read then
    functions().atk_object_notify_state_change(o.self, ATK_STATE_FOCUSED, true);
    return true;
}

// The returned list lasts until it is next built, which a later call may do once the content
// version has moved on.
const std::vector<object_hold>& page_object::children() {
    if (children_known_ == content_version) return children_;
    // The version is noted before the list is built. of() may raise it on the way, and the list
    // then counts as stale and is built again next time.
    const bool is_known = std::exchange(children_known_, content_version) >= 0;
    std::vector<object_hold> fresh;
    if (const place at = now(); at.e) {
        for (const tool::handle<node>& child : children_of(*at.view, *at.e)) {
            AtkObject *const o = of(*child), *const item = item_around(of(o));
            fresh.emplace_back(item ? item : o);
            // The index is kept in the child, so index_in_parent() needs no search.
            of(fresh.back().get()).index_ = int(fresh.size()) - 1;
        }
    }
    // Only the oldest untold list is kept. If A became B and then C before tell_children(), the
    // signals compare A with C. A first list has nothing before it to compare.
    if (is_known && !told_children_ && fresh != children_) told_children_ = std::move(children_);
    return children_ = std::move(fresh);
}

int page_object::index_in_parent() {
    const place at = now();
    element* above = at ? parent_of(*at.view, *at.node) : nullptr;
    if (!above) return -1;
    // Asking the parent for its children brings index_ up to date. It is still compared with the
    // list, because a node that is no longer listed keeps its old number. An item counts as this
    // object, as both share the page_object.
    const auto& beside = of(of(*above)).children();
    const bool is_there = index_ >= 0 && size_t(index_) < beside.size() && &of(beside[size_t(index_)].get()) == this;
    return is_there ? index_ : -1;
}

// The root of a view counts although it may have no index, since it needs no parent that lists it.
bool page_object::is_in_tree() {
    const element* e = element_.get();
    return index_in_parent() >= 0 || (e && e->is_view_root());
}

void page_object::tell_state() {
    const place at = now();
    if (!at || !at.e) return;
    const state_set fresh = states_of(*at.view, *at.e), before = std::exchange(told_state_, fresh);
    for (const state_row& row : state_rows) {
        const bool is_now = row.holds(at, fresh);
        // Focus is left to tell_focus(), which knows about drop-downs that keep it while their
        // list is open.
        if (row.state != ATK_STATE_FOCUSED && is_now != row.holds(at, before))
            functions().atk_object_notify_state_change(self, row.state, is_now);
    }
}

// Whoever reads a list asks for its items anew: each of thousands would be a message.
void page_object::tell_children() {
    if (!has_told_children()) return;
    // Called for its effect: if the list has changed, the old one moves to told_children_. It is
    // taken from there even when no signal follows, so that the next comparison starts afresh.
    children();
    const auto before = std::exchange(told_children_, {});
    if (before && !told_state_.is_in_list) tell_changed_list(self, *before, children_);
}

void page_object::tell_name() {
    if (!name) return;
    const std::string before = *name;
    // Puts the present name into name, to be compared with the copy. If the node has gone, name
    // stays as it was and nothing is signalled.
    get_name(self);
    if (name != before) functions().g_object_notify(reinterpret_cast<GObject*>(self), "accessible-name");
}

// True if there was a signal; page_news then remembers the description as heard and doesn't read
// out the same text as news. False also while nobody has asked for a description.
bool page_object::tell_description() {
    if (!description) return false;
    const std::string before = *description;
    if (get_description(self) == before) return false;
    functions().g_object_notify(reinterpret_cast<GObject*>(self), "accessible-description");
    return true;
}

void page_object::tell_value() {
    const place at = now();
    if (!at || !at.e) return;
    // The text goes first, so readers have the new letters before they hear of a new value.
    if (text_field::has_caret(at)) tell_text();
    const std::string fresh = shown_value(at), before = std::exchange(told_value_, fresh);
    const role is = role_of(*at.view, *at.e);
    const bool has_value = is == role::spin_button || is == role::slider || is == role::progress ||
                           is == role::scroll_bar || is == role::drop_down;
    if (fresh != before && has_value) functions().g_object_notify(reinterpret_cast<GObject*>(self), "accessible-value");
}

void page_object::tell_text() {
    const std::u32string fresh = text_field(now()).text, before = std::exchange(told_text_, fresh);
    // What stands before and after a change is the same in both.
    size_t start = 0, same = 0;
    // The end is compared only as far as the start has left over. From "aa" to "aaa" the start
    // takes 2 and the end gets 0, so one "a" is inserted at 2; without that limit both would count
    // the same letters and the length below would fall under zero.
    const size_t shorter = std::min(fresh.size(), before.size());
    while (start < shorter && fresh[start] == before[start]) ++start;
    while (same < shorter - start && fresh[fresh.size() - 1 - same] == before[before.size() - 1 - same]) ++same;
    // From "hallo" to "hello", start is 1 and same is 3: "a" is removed at 1, then "e" inserted at
    // 1. Positions count whole code points, as ATK's offsets do. An empty part sends nothing, so
    // plain typing gives an insertion alone.
    auto tell = [&](const char* signal, const std::u32string& of) {
        const std::u32string changed = of.substr(start, of.size() - same - start);
        if (!changed.empty())
            functions().g_signal_emit_by_name(self, signal, int(start), int(changed.size()),
                                              text_field::to_utf8(changed).c_str());
    };
    tell("text-remove", before);
    tell("text-insert", fresh);
}

// After what was typed.
void page_object::tell_selection() {
    const place at = now();
    if (!at || !text_field::has_caret(at)) return;
    // Readers need the text before a caret that stands in it. If tell_value() has already told it,
    // the comparison finds no difference and nothing is sent twice.
    tell_text();
    const text_field field(at);
    if (std::exchange(told_caret_, field.caret) != field.caret)
        functions().g_signal_emit_by_name(self, "text-caret-moved", int(field.caret));
    // An empty selection counts as 0 to 0 wherever the caret is. Moving the caret from 3 to 4 then
    // signals the caret alone, while 2 to 5 shrinking to nothing signals the selection once.
    const bool is_some = field.selection.start < field.selection.end;
    const std::pair selected = is_some ? std::pair(field.selection.start, field.selection.end) : std::pair(0ul, 0ul);
    if (std::exchange(told_selection_, selected) != selected)
        functions().g_signal_emit_by_name(self, "text-selection-changed");
}

}  // namespace atk
