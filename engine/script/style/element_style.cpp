/*
 * Lets scripts read the styles in force on an element and change those that it declares itself. An
 * access such as style.color goes through the exotic hooks to read() and write(), which end in
 * used_value and declare(); the methods take the same ways, except that names with two dashes go
 * to find_variable and declare_variable. The style object is only a companion: all state lies in
 * the element, in its runtime style and its extras. Text that the script hasn't spelled out itself
 * loses foreign programs before it reaches the element. Declarations from markup come in through
 * declare_by_markup, which remembers the last ones to find what has changed.
 */
#include "script/style/element_style.h"
#include "script/object_properties.h"

#include "css/css_parser.h"
#include "css/program_declarations.h"
#include "css/said_values.h"
#include "css/values/value_evaluation.h"
#include "dom/element_extras.h"
#include "foundation/patience.h"
#include "foundation/text_convert.h"
#include "graphics/cursor.h"
#include "layout/paint/backgrounds.h"
#include "script/document_context.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/style/style_names.h"
#include "style/color_value.h"
#include "style/computed_style.h"
#include "style/declared_properties.h"
#include "style/length_resolution.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;
using html::style_prop_list;
using html::style_prop_map;
using tool::value;

// ---- What scripts declare

// For the addresses in values.
struct text_source {
    // Stands before base, whose initializer reads it: members are initialized in the order of
    // their declaration. It is null when neither the element nor the context has a document.
    html::document* page;
    tool::string base;
    text_source(const xcontext& c, const element& e)
        : page(e.get_document() ? e.get_document() : c.document()),
          base(page ? page->resolution_url().source : tool::string()) {}
};

// null empties, as an empty text does, and so does what was read where nobody had said anything.
tool::ustring declared_text(JSContext* c, JSValueConst v) {
    return JS_IsNull(v) || JS_IsUndefined(v) ? tool::ustring() : to_wstring(c, v);
}

// Strangers and servers may have given the name of a property with its text, and pages run no programs of theirs: the
// script spells out one of them.
void declare(const xcontext& c, element& e, int property, JSValueConst given, bool is_important, bool is_name_written) {
    // The text is parsed into a list of its own first, so that programs can be taken out before
    // the element sees any of it.
    const text_source from(c, e);
    auto said = tool::make_handle<html::said_values>();
    html::set_style_property_text(*said, property, from.page, from.base, declared_text(c, given));
    // One of the two is enough: a property name written out in the script, or a text spelled out
    // there. setProperty and the setter functions pass false for the name, so with them only the
    // text counts.
    if (!is_name_written && !script_is_written_text(given)) html::leave_out_foreign_programs(*said);
    html::declare(c.view(), e, *said, is_important);
}

// In place of all that the element has of its own.
void replace_declarations(const xcontext& c, element& e, tool::handle<style_prop_map> fresh) {
    e.adopt_style_attribute();
    // Held to the end, so that the old map outlives both the exchange and the invalidation.
    const tool::handle<style_prop_map> old = e.runtime_style();
    // Nothing before and nothing now: no extras are touched and no style is worked out again.
    if (!old && !fresh) return;
    e.extras().runtime_style = std::move(fresh);
    e.invalidate_style(c.view());
}

// ---- Variables. Style sheets write --name for what is called `name` here; names of properties have the dashes.

bool is_variable(const tool::string& property) { return property.view().starts_with("--"); }
// "--accent" becomes "accent". It cuts two characters without looking, so callers ask is_variable
// first or know that the dashes are there.
tool::string variable_name(const tool::string& property) { return property.to_slice().skip(2); }

// As the reader of a saved page finds it there: any other text would say more, or take what stands behind it.
bool is_one_declaration(const tool::string& variable, const tool::ustring& text) {
    // Puts a probe behind the text and counts what the parser finds. For --x, "red" gives two
    // declarations, "--x:red" and the probe, and passes. "red;color:blue" gives three and is
    // refused. An open bracket swallows the probe and leaves one, which is refused as well.
    const tool::ustring name = tool::utf8::to_wide_string(variable), next = u"--next:1";
    std::vector<tool::ustring> said;
    html::for_each_declaration(name + u":" + text + u";" + next,
                               [&](int, bool, tool::wchars one) { said.emplace_back(one); });
    return said.size() == 2 && said[0].to_slice().starts_with(name) && said[1] == next;
}

// A string is read as CSS first. What the parser makes nothing of, and whatever isn't a string,
// such as the number 5, is converted as a plain script value instead.
value variable_value(const xcontext& c, element& e, JSValueConst given) {
    const text_source from(c, e);
    const value parsed =
        JS_IsString(given) ? html::parse_css_variable(from.page, from.base, to_wstring(c, given)) : value();
    return parsed.is_undefined() ? js_to_value(c, given) : parsed;
}

// The style may come from a sheet of the program, and the script be a stranger's.
value to_tell(value v) {
    // For other callers the value passes unchanged. For strangers only texts with the unit url are
    // rewritten; the rest stay as they are.
    if (!html::is_strangers_doing()) return v;
    return v.replace_texts([](const value& text) {
        if (text.units() != value::url) return text;
        return value::make_utf8(html::address_to_tell(tool::utf8::from_wchars(text.get_chars())), value::url);
    });
}

value find_variable(element& e, const tool::string& name) {
    html::element_context context(e);
    value found;
    // find_id can answer with a negative number for a name, and the variable is then undefined;
    // the functions that set one use id_of_name, whose answer needs no such test. to_tell comes
    // last, so that it also sees addresses that evaluation has brought in.
    const int id = html::attr::find_id(name);
    return id >= 0 && e.get_variable(context, id, found) ? to_tell(html::evaluate_value(found, context)) : value();
}

// Sets the variable on the element directly, outside its declarations, so it doesn't show in
// cssText. declare_variable is the way for what should.
void set_variable(const xcontext& c, element& e, const tool::string& name, value v) {
    e.set_variable(c.view(), html::attr::id_of_name(name), std::move(v));
}

// Among the declarations of the element, as if its "style" attribute said it. What "variable" has set has no text, and
// goes: the last word counts.
void declare_variable(const xcontext& c, element& e, const tool::string& name, value v, tool::wchars text,
                      bool is_important = false) {
    const int id = html::attr::id_of_name(name);
    // Setting an undefined value isn't the end of it: an entry left in the list would still be
    // reported by variables(), so it is removed too.
    if (e.extras().variables.find(id)) {
        e.set_variable(c.view(), id, value());
        e.extras().variables.remove(id);
    }
    // The last argument tells that the edit only takes something away. It is worked out before the
    // call begins, thus before the function inside moves v out.
    e.edit_runtime_style(
        c.view(), [&](style_prop_map& own) { return own.set_variable(id, std::move(v), text, is_important); },
        v.is_undefined());
}

// ---- Members

tool::ustring get_property_value(element& e, tool::string name) {
    // style_property answers below zero for a name it doesn't know, and used_value turns that into
    // undefined.
    return is_variable(name) ? used_variable(e, name) : used_value(e, style_property(name)).to_string();
}

// False means that nothing was changed: the name is unknown, or the text for a variable is more or
// less than one declaration. Any priority that counts as true makes the declaration important, not
// only the word.
bool set_property(const xcontext& c, element& e, tool::string name, JSValueConst text, JSValueConst priority) {
    if (is_variable(name)) {
        const tool::ustring said = declared_text(c, text);
        // An empty text takes the variable back, so it isn't checked. The check needs the name
        // with its dashes, as a style sheet has it; declare_variable gets it without them.
        if (!said.is_empty() && !is_one_declaration(name, said)) return false;
        declare_variable(c, e, variable_name(name), said.is_empty() ? value() : variable_value(c, e, text), said,
                         to_bool(c, priority));
        return true;
    }
    const int property = style_property(name);
    if (property < 0) return false;
    declare(c, e, property, text, to_bool(c, priority), false);
    return true;
}

// Adds to the list and leaves the element alone; callers apply the result. Names that are no style
// property are passed over without an error.
void read_properties(const xcontext& c, element& e, JSValueConst properties, style_prop_list& out) {
    const text_source from(c, e);
    for_each_property(c, properties, [&](JSAtom name, const hvalue& given) {
        const int property = script_style_property(c, name);
        if (property >= 0)
            html::set_style_property_text(out, property, from.page, from.base, declared_text(c, given.get()));
    });
    // Where a text was expected, strangers and servers may have given an object: it names no more programs than that.
    if (!script_is_written(properties)) html::leave_out_foreign_programs(out);
}

// All properties are collected first and reach the element in one call. Anything but an object
// changes nothing and still answers true.
bool set(const xcontext& c, element& e, JSValueConst properties) {
    if (!JS_IsObject(properties)) return true;
    auto said = tool::make_handle<html::said_values>();
    read_properties(c, e, properties, *said);
    html::declare(c.view(), e, *said);
    return true;
}

// Takes away all of the runtime style, with the variables declared in it. Those that were set with
// "variable" lie in the extras and stay.
bool remove_properties(const xcontext& c, element& e) {
    replace_declarations(c, e, nullptr);
    return true;
}

// Answers what was in force until now.
tool::ustring remove_property(const xcontext& c, element& e, tool::string name) {
    // Read before the change, as afterwards the value would be gone. It is the value in force, so
    // it may come from a style sheet, and removing the element's own declaration doesn't end that
    // one.
    const tool::ustring old = get_property_value(e, name);
    if (is_variable(name))
        declare_variable(c, e, variable_name(name), {}, {});
    else if (const int property = style_property(name); property >= 0)
        declare(c, e, property, JS_NULL, false, false);
    return old;
}

// Undefined for a value that is neither a color nor a color function, and for one of these that
// can't be turned into a color.
value color_of(element& e, tool::string name) {
    const value used = used_value(e, style_property(name));
    if (!used.is(value::kind::color) && !html::is_color_function_value(used)) return {};
    html::color_v color;
    return color.from_value(used) ? color.to_value() : value();
}

// Percentages are those of the element's own content.
JSValue pixels_of(element& e, tool::string name) {
    // Undefined without a view or for a value that is no length. The length is resolved in device
    // pixels and answered in dips: 50% in a content box 200 pixels wide is 100 pixels, or 50 where
    // a dip is two pixels.
    html::view* v = e.view();
    if (!v) return JS_UNDEFINED;
    e.ensure_geometry(*v);
    const value used = used_value(e, style_property(name));
    if (!used.is(value::kind::length) && !html::is_length_function_value(used)) return JS_UNDEFINED;
    const gool::size content = e.get_content_box(*v).size();
    const html::size_v length(used);
    const int pixels = html::pixels(*v, e, length, content.width, content.height).get_px_x();
    return make_number(double(v->pixels_to_dips(float(pixels), 0).x));
}

tool::handle<gool::image> image_of(element& e, tool::string name) {
    html::view* v = e.view();
    // Without a view this is -1, which matches none of the three properties below, so v isn't used
    // when it is null.
    const int property = v ? style_property(name) : -1;
    if (property == int(html::css_property_id::background_image))
        return html::get_shown_image(*v, e, html::image_place::background);
    if (property == int(html::css_property_id::foreground_image))
        return html::get_shown_image(*v, e, html::image_place::foreground);
    return property == int(html::css_property_id::list_style_image) ? e.used_style(*v).list_style_image.image()
                                                                    : nullptr;
}

// With the point of the picture that points. Anything but an Image takes it back.
bool set_cursor(const xcontext& c, element& e, JSValueConst picture, int x, int y) {
    auto* image = find_native<gool::image>(native_in(picture));
    // Without a bitmap there is no cursor, and the edit below then declares an undefined value,
    // which takes the earlier cursor back.
    const tool::handle<gool::cursor> made =
        image && image->is_bitmap() ? gool::cursor::create_custom(image, {x, y}) : nullptr;
    e.edit_runtime_style(
        c.view(),
        [&](style_prop_map& own) {
            return own.add_declaration(int(html::css_property_id::cursor),
                                       made ? value::make_resource(made.get()) : value());
        },
        !made);
    // Comes after the edit, so that the pointer changes at once and not only when the mouse next
    // moves.
    if (c.view()) c.view()->recheck_mouse();
    return true;
}

// With an object sets its properties as variables, else lists those that the element doesn't merely inherit.
JSValue variables(const xcontext& c, element& e, JSValueConst given) {
    // Names are taken as they stand, without dashes: {accent: "red"} sets what a style sheet calls
    // --accent.
    if (JS_IsObject(given)) {
        for_each_property(c, given, [&](JSAtom name, const hvalue& item) {
            const hvalue text(JS_AtomToString(c, name));
            set_variable(c, e, to_string(c, text.get()), variable_value(c, e, item.get()));
        });
        return JS_UNDEFINED;
    }
    // Without a prototype the object has only the variables in it, and a name such as toString
    // isn't found by accident.
    hvalue all(JS_NewObjectProto(c, JS_NULL));
    html::element_context context(e);
    auto add = [&](const html::named_value_list& list, const html::named_value_list* inherited) {
        for (const html::named_value_list::item& item : list.items()) {
            // Compared by value: when the parent has accent red and size 1, and this element
            // accent red and size 2, only size is listed. An element that declares the same value
            // as its parent is therefore left out as well.
            const value* above = inherited ? inherited->find(item.name) : nullptr;
            if (above && *above == item.value) continue;
            JS_DefinePropertyValueStr(c, all.get(), html::attr::name_of_id(item.name).c_str(),
                                      value_to_js(c, to_tell(html::evaluate_value(item.value, context))),
                                      JS_PROP_C_W_E);
        }
    };
    if (html::view* v = e.view()) {
        const html::shared_values own = e.used_style(*v).variables;
        element* above = e.style_parent();
        const html::shared_values inherited = above ? above->used_style(*v).variables : nullptr;
        if (own) add(own->list, inherited ? &inherited->list : nullptr);
    }
    // Comes last, so that what was set with "variable" replaces an entry of the same name from the
    // style. It is listed even when the parent has the same value, and also without a view.
    add(e.extras().variables, nullptr);
    return all.release();
}

value variable(const xcontext& c, element& e, tool::string name, JSValueConst given) {
    // Only undefined reads. null is a value like others and is set.
    if (is_undefined(given)) return find_variable(e, name);
    set_variable(c, e, name, variable_value(c, e, given));
    return {};
}

tool::ustring css_text(element& e) {
    // Only the element's own declarations are written out, not what style sheets add to them.
    e.adopt_style_attribute();
    const style_prop_map* own = e.runtime_style();
    return own ? own->to_css_text() : tool::ustring();
}

// An empty text, null or undefined leaves no new map, and replace_declarations then drops the old
// one.
void set_css_text(const xcontext& c, element& e, JSValueConst given) {
    const tool::ustring text = declared_text(c, given);
    tool::handle<style_prop_map> fresh;
    if (!text.is_empty()) {
        const text_source from(c, e);
        fresh = new style_prop_map;
        fresh->read(from.page, from.base, text);
        // Done for each text here, even one that the script has spelled out, unlike in declare().
        fresh->leave_out_foreign_programs();
    }
    replace_declarations(c, e, std::move(fresh));
}

// ---- Properties: style.backgroundColor = "red"

JSValue read(JSContext* c, JSValueConst style, int property) {
    tool::patience::note_call();
    return guarded(c, [&] {
        const value used = used_value(unwrap<element>(style), property);
        // Libraries only move what isn't undefined.
        return used.is_undefined() ? make_string_utf8(c, "") : value_to_js(c, used);
    });
}
// An assignment has no place for a priority, so what it declares is never important; setProperty
// is the way to that.
JSValue write(JSContext* c, JSValueConst style, int property, JSValueConst given, bool is_name_written) {
    tool::patience::note_call();
    return guarded(c, [&] {
        declare(c, unwrap<element>(style), property, given, false, is_name_written);
        return JS_UNDEFINED;
    });
}

// The engine leaves the whole lookup to this hook, so it has to go on to the prototype itself.
// Style properties come first and hide members of the same name. The receiver is passed on
// unchanged, so that accessors such as cssText work on the style object and not on the prototype.
JSValue get_property(JSContext* c, JSValueConst style, JSAtom name, JSValueConst receiver) {
    const int property = script_style_property(c, name);
    if (property >= 0) return read(c, style, property);
    const hvalue prototype(JS_GetPrototype(c, style));
    return JS_IsObject(prototype.get()) ? JS_GetPropertyInternal(c, prototype.get(), name, receiver, false)
                                        : JS_UNDEFINED;
}

int set_property_by_name(JSContext* c, JSValueConst style, JSAtom name, JSValueConst given, JSValueConst receiver,
                         int flags) {
    const int property = script_style_property(c, name);
    // Whether the script has the name in its own source, as in style.color, or has worked it out.
    // declare() needs it to decide about programs in the text.
    const bool is_written = flags & SCRIPT_NAME_IS_WRITTEN;
    if (property >= 0) return JS_IsException(write(c, style, property, given, is_written)) ? -1 : 1;
    const hvalue prototype(JS_GetPrototype(c, style));
    // JS_SetPropertyInternal uses up the reference it is given, while this function only borrows
    // the value; hence one more is taken and released into the call.
    return JS_SetPropertyInternal(c, prototype.get(), name, hvalue::hold(given).release(), receiver, flags);
}

// Functions are only made for those who ask for the descriptor.
JSValue getter_function(JSContext* c, JSValueConst self, int, JSValueConst*, int place) {
    // The place in the property table travels as the function's magic number, and id_at turns it
    // back into the property.
    return read(c, self, html::css_property::id_at(place));
}
JSValue setter_function(JSContext* c, JSValueConst self, int count, JSValueConst* arguments, int place) {
    // Called without an argument, the setter gets null, which empties the property.
    return write(c, self, html::css_property::id_at(place), count ? arguments[0] : JS_NULL, false);
}

// The number of an unknown name goes on untested, so place_of has to answer below zero for it as
// well. Reads and assignments have hooks of their own and don't come here. The two functions are
// made anew each time, so those from two descriptors aren't the same objects.
int get_own_property(JSContext* c, JSPropertyDescriptor* out, JSValueConst, JSAtom name) {
    const int place = html::css_property::place_of(script_style_property(c, name));
    if (place < 0) return 0;
    if (out) {
        *out = {JS_PROP_GETSET, JS_UNDEFINED,
                JS_NewCFunctionMagic(c, getter_function, "style::getter", 0, JS_CFUNC_generic_magic, place),
                JS_NewCFunctionMagic(c, setter_function, "style::setter", 0, JS_CFUNC_generic_magic, place)};
    }
    return 1;
}

constinit const JSClassExoticMethods hooks{
    .get_own_property = get_own_property, .get_property = get_property, .set_property = set_property_by_name};

// Where native code takes a value, a style object stands for its element.
value to_value(JSContext*, JSValueConst style) { return value::make_resource(find_native<element>(native_in(style))); }

// ---- Tables

constinit const auto rows = members<self_or<"Element was deleted">>(
    tag("Element.Style"), method<get_property_value>("getPropertyValue", 1), method<set_property>("setProperty", 3),
    method<set>("set", 1), method<remove_properties>("removeProperties", 0),
    method<remove_property>("removeProperty", 1), method<color_of>("colorOf", 1), method<pixels_of>("pixelsOf", 1),
    method<image_of>("imageOf", 1), method<set_cursor>("setCursor", 3), method<variables>("variables", 1),
    method<variable>("variable", 2), accessor<css_text, set_css_text>("cssText", listed));

hvalue style_of(const xcontext& c, element& e) { return hvalue(new_companion(c, element_style_class, &e)); }
// Makes element.style = "color:red" the same as an assignment to cssText: it replaces all that the
// element had of its own.
void set_style_of(const xcontext& c, element& e, JSValueConst text) { set_css_text(c, e, text); }

constinit const auto element_rows = members(accessor<style_of, set_style_of>("style", hidden),
                                            accessor<style_of, set_style_of>("elementStyle", hidden));

}  // namespace

constinit const script_class element_style_class{.name = "Style",
                                                 .published_on = "Element",
                                                 .holds = holds<element>,
                                                 .constructor = unbound,
                                                 .members = rows,
                                                 .to_value = to_value,
                                                 .finalizer = finalize_companion,
                                                 .exotic = &hooks};

// Applies what markup says of the style now, compared with what it said last time. Anything but an
// object or a string means that it says nothing any more, and its former declarations are taken
// back. Changes that scripts have made meanwhile stay, as long as no variables are involved.
void declare_by_markup(const xcontext& c, element& e, JSValueConst given, bool is_of_record) {
    // Asks extras_if_any first, so that an element without extras gets none merely by being looked
    // at.
    const tool::handle<style_prop_map> before = e.extras_if_any() ? e.extras().said_by_markup : nullptr;
    tool::handle<style_prop_map> now;
    const bool is_written = JS_IsObject(given) ? script_is_written(given) : script_is_written_text(given);
    if (JS_IsObject(given)) {
        now = new style_prop_map;
        read_properties(c, e, given, *now);
    } else if (JS_IsString(given)) {
        const text_source from(c, e);
        now = new style_prop_map;
        now->read(from.page, from.base, to_wstring(c, given));
        if (!is_written) now->leave_out_foreign_programs();
    }
    if (now && is_of_record && !is_written) html::leave_out_behaviors(*now);
    // Nothing to do when both are missing or both say the same. Markup that is rendered again with
    // an equal style thus costs no new styling.
    if (now ? before && now->says_the_same(*before) : !before) return;
    e.extras().said_by_markup = now;

    const style_prop_map* own = e.runtime_style();
    // The comparison further down goes through the lists of declarations and knows nothing of
    // variables, so a variable on either side means replacing the whole map, with the changes made
    // by scripts.
    const bool has_variables = (now && !now->variables.is_empty()) || (before && !before->variables.is_empty());
    // The element gets a copy: scripts may edit its map later, and said_by_markup must still have
    // what markup said, or the next comparison would be wrong.
    if (!own || !own->is_edited || has_variables)
        return replace_declarations(c, e, now ? new style_prop_map(*now) : nullptr);
    e.edit_runtime_style(e.view(), [&](style_prop_map& all) {
        // Goes through what one side has and the other lacks, and either adds it or, with an
        // undefined value, takes it back. Plain and important declarations are compared apart.
        // From "color:red;width:1px" to "color:blue;width:1px", red is taken back, blue is added,
        // and width is left as it is, even if a script has changed it.
        auto take = [&](const style_prop_map* from, const style_prop_map* other, bool adds) {
            for (const bool is_important : {false, true}) {
                auto list = is_important ? &style_prop_list::important_declarations : &style_prop_list::declarations;
                for (const html::declaration& d : from ? from->*list : tool::array<html::declaration>()) {
                    if (other && (other->*list).contains(d)) continue;
                    all.add_declaration(d.property, adds ? d.value : value(), is_important);
                    if (adds) all.keep_text(d.property, from->text_of(d, is_important), is_important);
                }
            }
        };
        // Taking back comes first. The other way round, taking back the old color would also
        // remove the new one, as both are the same property.
        take(before.get(), now.get(), false);
        take(now.get(), before.get(), true);
        return true;
    });
}

// Undefined without a view and for a negative number, so callers can pass on the result of a name
// lookup untested.
value used_value(element& e, int property) {
    html::view* v = e.view();
    return v && property >= 0 ? to_tell(e.used_style(*v).get_property_value(property)) : value();
}

// Expects the name with its two dashes, which are cut off unseen.
tool::ustring used_variable(element& e, const tool::string& name) {
    return find_variable(e, variable_name(name)).to_string();
}

constinit const member_rows style_members = element_rows;

}  // namespace qjs
