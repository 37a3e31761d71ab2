// <reactor type="Clock" src="clock.js" interval="1000"/>: a component placed by markup. Its attributes and content are
// read as markup of a script, and what that gives takes the element's place.
#include "script/components/reactor_behavior.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/markup.h"
#include "dom/writers.h"
#include "foundation/json_writer.h"
#include "foundation/text_convert.h"
#include "foundation/unicode_case.h"
#include "script/components/element_building.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/module_loading.h"
#include "script/scalar_conversion.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html::behavior {

namespace {

using namespace qjs;

constexpr int mount_code = 241;  // posted to itself: the page is being laid out now

// As markup in a script can have it, of a component or an attribute.
bool is_name(const tool::ustring& text) {
    const std::u16string_view name = text.view();
    return !name.empty() && !tool::uchar::is_digit(name[0]) && name[0] != u'-' &&
           std::ranges::all_of(name, [](char16_t c) {
               return tool::uchar::is_letter_or_digit(c) || c == u'_' || c == u'$' || c == u'-';
           });
}

// Its attributes are read already, and become texts of a script or expressions in braces; its content is as it was
// written.
tool::ustring source_of(const element& e, const tool::ustring& tag_name) {
    tool::ustring head = u"<" + tag_name;
    for (const attribute_item& a : e.attributes().items()) {
        const tool::ustring name = tool::utf8::to_wide_string(attr::name_of_id(a.id));
        if (a.id == attr::type || !is_name(name)) continue;
        head += u" " + name;
        if (a.value.is_empty()) continue;
        const bool is_script = is_of_page(e, a) && is_in_braces(a.value);
        head += u"=" + (is_script ? a.value : tool::xjson::to_string(a.value, tool::xjson::dialect::strict));
    }
    const tool::ustring content = has_text_of_others(e) ? tool::ustring() : inner_markup(e);
    return content.is_empty() ? head + u"/>" : head + u">" + content + u"</" + tag_name + u">";
}

// What scripts have put there is no script, whatever it says.
virtual_node with_content_of(const xcontext& c, const element& e, const virtual_node& made) {
    if (!has_text_of_others(e)) return made;
    std::vector<hvalue> content;
    for (const tool::handle<node>& child : e.children())
        content.emplace_back(child->is_text() ? make_string(c, child->chars()) : wrap_node(c, child.get()));
    return virtual_node::make(c, made.tag, made.attributes, new_list(c, content));
}

// Its attributes are scripts. Markup that may be anybody's can give this behavior to any element by a style, and is
// known only of those that are made for it.
bool may_run(const element& e) { return is_written_as_script(e.tag) && !is_quoted(e) && !is_edited_markup(e); }

class reactor_ctl final : public ctl {
public:
    reactor_ctl() : ctl(event_group::behavior) {}
    tool::string name() const override { return "reactor"; }

    bool attached(view& v, element& e) override {
        if (!e.get_document() || !may_run(e)) return false;
        v.post_event({&e, &e, mount_code});
        return true;
    }

    bool handle_behavior_event(view&, element& e, event_behavior& event) override {
        if (event.code() != mount_code || event.is_sinking() || event.target != &e) return false;
        document* page = may_run(e) ? e.get_document() : nullptr;  // it may have come to another one
        // Of pages without scripts, nothing runs.
        if (qjs::context* scripts = page ? qjs::context::of(*page) : nullptr)
            reported(*scripts, [&] { mount(*scripts, *page, e); });
        return true;
    }

private:
    static void mount(const xcontext& c, document& page, element& e) {
        const tool::handle<element> keep(&e);
        tool::string address = tool::utf8::from_wchars(e.get_attribute(attr::src));
        if (!address.is_empty()) {
            address = page.resolve_url(address);
            const hvalue exports = import_module(c, address);
            if (!e.is_attached()) throw om::type_error("reactor: element destroyed");
            if (!exports.is_defined()) throw om::type_error("reactor: module '" + address + "' not found");
        }
        const tool::ustring given = e.get_attribute(attr::type), type = given.is_empty() ? u"content" : given;
        if (!is_name(type))
            throw om::type_error("reactor: '" + tool::utf8::from_wchars(type) + "' is no name of a component");
        const hvalue node = c.eval(tool::utf8::from_wchars(source_of(e, type)), address);
        const tool::handle<element> parent = e.is_attached() ? e.parent() : nullptr;
        if (!parent || !virtual_node::is_one(c, node.get())) return;

        node_list made;
        build(c, with_content_of(c, e, virtual_node(c, node.get())).object.get(), parent.get(), made);
        if (made.is_empty() || e.parent() != parent.get()) return;
        const int place = e.index();
        e.remove(true, e.view());
        parent->insert_children_at(place, made, parent->view());
    }
};

class reactor_factory final : public ctl_factory {
public:
    using ctl_factory::ctl_factory;
    tool::handle<ctl> create(element&) override { return new reactor_ctl; }
};

}  // namespace

void register_reactor() { register_ctl_factory(new reactor_factory("reactor")); }

}  // namespace html::behavior
