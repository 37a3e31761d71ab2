// What the attributes of a virtual node do to its element.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/given_values.h"
#include "foundation/debug_output.h"
#include "foundation/flag_text.h"
#include "foundation/text_convert.h"
#include "script/components/element_building.h"
#include "script/components/signals.h"
#include "script/document_context.h"
#include "script/dom/element_stay.h"
#include "script/dom/kept_values.h"
#include "script/dom/new_nodes.h"
#include "script/dom/wrapper_cache.h"
#include "script/events/listeners.h"
#include "script/script_runtime.h"
#include "script/style/element_style.h"
#include "script/value_conversion.h"
#include "style/style_bag.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;

bool is_truth(const xcontext& c, JSValueConst value) {
    return JS_IsString(value) ? tool::says_yes(to_wstring(c, value)) : JS_ToBool(c, value) > 0;
}

// Of most attributes, it counts whether they are there. These have an answer "false".
bool can_be_false(std::u16string_view name) {
    for (const char16_t* one : {u"expanded", u"collapsed", u"contenteditable", u"draggable", u"spellcheck"}) {
        if (name == one) return true;
    }
    return name.starts_with(u"aria-") || name.starts_with(u"data-") || name.starts_with(u"window-");
}

class attribute_setter {
public:
    attribute_setter(const xcontext& c, element& e, const virtual_node& node)
        : c_(c),
          element_(e),
          node_(node),
          is_of_record_(JS_IsObject(node.attributes.get()) && !script_is_written(node.attributes.get())) {}

    void run() {
        if (JS_IsObject(node_.attributes.get())) {
            // A record may have a name in capitals, which the program has written behind it.
            const bool has_capitals = is_of_record_ && script_has_capitals(JS_GetRuntime(c_), node_.attributes.get());
            for_each_property(c_, node_.attributes.get(), [&](JSAtom name, const hvalue& value) {
                const tool::ustring text = to_wstring(c_, hvalue(JS_AtomToString(c_, name)).get());
                if (JS_IsFunction(c_, value.get())) return void(functions_.emplace_back(text, value));
                if (has_capitals) wanted_.remove(html::attr::id_of_name(text));
                take(has_capitals ? text.to_lower() : text, value.get());
            });
        }
        // Some give a value, which may replace what stands there.
        for (const auto& [name, function] : functions_) use_function(name, function);
        for (const auto& [name, is_on] : states_) set_state(name, is_on);
        set_attributes();
        declare_by_markup(c_, element_, style_.get(), is_of_record_);
        if (style_set_) use_style_set();
    }

private:
    const hvalue& object() {
        if (object_.is_empty()) object_ = object_to_keep(c_, element_);
        return object_;
    }

    void take(const tool::ustring& name, JSValueConst value) {
        const std::u16string_view n = name.view();
        if (n == u"value") return take_value(value);
        if (n.starts_with(u"state-")) {
            const tool::ustring state = name.to_slice().skip(6);
            if (html::is_given_anew(element_, html::element_state::named(tool::utf8::from_wchars(state)),
                                    is_truth(c_, value)))
                states_.emplace_back(state, hvalue::hold(value));
            return;
        }
        if (n == u"styleset" && take_style_set(value)) return;
        if ((JS_IsNull(value) || is_undefined(value)) && n != u"styleset") return;
        if (n == u"style") {
            style_ = hvalue::hold(value);
            return;
        }
        if (!JS_IsString(value) && !JS_IsNumber(value) && !JS_IsBool(value)) {
            const tool::string fault =
                tool::format("JSX:invalid property value of type %s for attribute %s of %s element",
                             kind_name(c_, value), name, node_.tag_name(c_));
            if (!is_of_record_) throw om::type_error(fault);
            // Whoever writes one record would empty the list that shows them all.
            return html::debug_printf(html::debug_subsystem::script, html::debug_severity::ignored, "%s\n", fault);
        }
        for (const char16_t* state : {u"disabled", u"readonly", u"checked", u"expanded", u"collapsed"}) {
            if (n == state && !is_state_kept(n, is_truth(c_, value)))
                states_.emplace_back(name, hvalue(JS_NewBool(c_, is_truth(c_, value))));
        }
        if (JS_IsBool(value) && !JS_VALUE_GET_BOOL(value) && !can_be_false(n)) return;
        add(name, value);
    }

    // The attribute tells how it was the last time, also of the many boxes in a long list.
    bool is_state_kept(std::u16string_view name, bool is_on) const {
        if (name == u"disabled" || name == u"readonly") return false;
        const int id = html::attr::id_of_name(name);
        if (!element_.has_attribute(id)) return !is_on && !can_be_false(name);
        return element_.attributes().get_bool(id) == is_on;
    }

    bool take_style_set(JSValueConst value) {
        html::style_bag* set = JS_IsObject(value) ? find_native<html::style_bag>(native_in(value)) : nullptr;
        if (!set) return false;
        style_set_ = set;
        return true;
    }

    // Attributes hold text; anything else becomes the value of the element.
    void take_value(JSValueConst value) {
        if (JS_IsObject(value))
            value_ = hvalue::hold(value);
        else if (!JS_IsNull(value) && !is_undefined(value))
            add(u"value", value);
    }

    void add(const tool::ustring& name, JSValueConst value) {
        const int id = html::attr::id_of_name(name);
        wanted_.set(id, to_wstring(c_, value), writer_of_attribute(!is_of_record_, id, value));
    }

    void use_function(const tool::ustring& name, const hvalue& function) {
        const std::u16string_view n = name.view();
        if (n.starts_with(u"window-on")) {
            if (const auto listeners = window_listeners_of(c_, element_))
                listeners->set_declared(name.to_slice().skip(9), function.get(), &element_);
        } else if (n.starts_with(u"on")) {
            object(), keeper_of(c_).make_listeners(c_, element_)->set_declared(name.to_slice().skip(2), function.get());
        } else if (n == u"var") {
            c_.call(function.get(), JS_NULL, {object()});
        } else if (const hvalue given = c_.call(function.get(), object().get(), {}); !JS_IsFunction(c_, given.get())) {
            take(name, given.get());
        }
    }

    void set_state(const tool::ustring& name, const hvalue& is_on) {
        const uint64_t mask = html::element_state::named(tool::utf8::from_wchars(name));
        if (!mask) return;
        element_.set_flag(element::state_kept, true);
        is_truth(c_, is_on.get()) ? element_.set_state(element_.view(), mask)
                                  : element_.clear_state(element_.view(), mask);
    }

    void set_attributes() {
        html::view* v = element_.view();
        const html::attribute_bag before = element_.attributes();
        for (const html::attribute_item& old : before.items()) {
            // A field isn't emptied for a date that takes the place of its text.
            const bool is_replaced = old.id == html::attr::value && !value_.is_empty();
            if (!wanted_.has(old.id)) element_.remove_attribute(old.id, is_replaced ? nullptr : v);
        }
        // The control comes last, and then its value: the others say whom they are for.
        const auto set = [&](const html::attribute_item& fresh) {
            // A record may say the same as the program did, and means less by it.
            const html::attribute_item* known = before.find(fresh.id);
            if (known && known->value == fresh.value && known->written_by == fresh.written_by) return;
            element_.set_attribute(fresh.id, fresh.value, v, fresh.written_by);
            if (fresh.id == html::attr::value && begins_alone() && !element_.behaviors())
                show_value(element_, fresh.value);
        };
        const int last[] = {html::attr::type, html::attr::value};
        for (const html::attribute_item& fresh : wanted_.items()) {
            if (std::ranges::find(last, fresh.id) == std::end(last)) set(fresh);
        }
        for (const int id : last) {
            if (const html::attribute_item* fresh = wanted_.find(id)) set(*fresh);
        }
        const bool had_text = before.has(html::attr::value) && element_.tag == html::tag::select;
        describe_value(had_text);
    }

    // Areas for writing begin with their content, and lists with their first option; once they are there, they follow
    // the attribute.
    bool begins_alone() const {
        const int tag = element_.tag;
        return tag == html::tag::textarea || tag == html::tag::htmlarea || tag == html::tag::select;
    }

    // What is no text. When none is given any more, the control is empty.
    void describe_value(bool was_given) {
        signal* const shown = find_native<signal>(native_in(value_.get()));
        was_given |= bind_value(c_, element_, shown);
        if (shown) return void(html::is_given_anew(element_, {}));
        const tool::value given = value_.is_empty() ? tool::value() : js_to_value(c_, value_.get());
        const bool is_new = html::is_given_anew(element_, given);
        const bool is_gone = given.is_undefined() && !wanted_.has(html::attr::value);
        if (is_gone ? is_new || was_given : is_new && given.is_defined()) show_value(element_, given);
    }

    // Rules that a script has written, for the element and all below it.
    void use_style_set() {
        tool::handle<html::style_set_holder>& own = element_.extras().style_set;
        if (own && own->bag == style_set_) return;
        own = new html::style_set_holder;
        own->bag = style_set_;
        if (html::document* page = c_.document(); page && style_set_) page->styles().note_set(*style_set_);
        element_.reset_subtree_style();
    }

    const xcontext& c_;
    element& element_;
    hvalue object_;  // made when it is needed
    const virtual_node& node_;
    const bool is_of_record_;
    html::attribute_bag wanted_;
    std::vector<std::pair<tool::ustring, hvalue>> functions_, states_;
    hvalue style_, value_;
    tool::handle<html::style_bag> style_set_;
};

}  // namespace

void apply_attributes(const xcontext& c, element& e, const virtual_node& node) { attribute_setter(c, e, node).run(); }

}  // namespace qjs
