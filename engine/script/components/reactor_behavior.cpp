// <reactor type="Clock" src="clock.js" interval="1000"/>: a component placed by markup. Its attributes and content are
// read as markup of a script, and what that gives takes the element's place.
#include "script/components/reactor_behavior.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/given_markup.h"
#include "dom/markup.h"
#include "foundation/json_writer.h"
#include "foundation/text_convert.h"
#include "script/components/element_building.h"
#include "script/document_context.h"
#include "script/module_loading.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html::behavior {

namespace {

using namespace qjs;

constexpr int mount_code = 241;  // posted to itself: the page is being laid out now

// Its attributes are read already, and become texts of a script or expressions in braces; its content is as it was
// written.
tool::ustring source_of(const element& e, const tool::ustring& tag_name) {
    tool::ustring head = u"<" + tag_name;
    for (const attribute_item& a : e.attributes().items()) {
        if (a.id == attr::type) continue;
        head += u" " + tool::utf8::to_wide_string(attr::name_of_id(a.id));
        const std::u16string_view value = a.value.view();
        const bool is_expression = value.size() > 1 && value.front() == u'{' && value.back() == u'}';
        if (!value.empty())
            head += u"=" + (is_expression ? a.value : tool::xjson::to_string(a.value, tool::xjson::dialect::strict));
    }
    const tool::ustring content = inner_markup(e);
    return content.is_empty() ? head + u"/>" : head + u">" + content + u"</" + tag_name + u">";
}

// Its attributes are scripts. Markup that may be anybody's can give this behavior to any element by a style, and is
// known only of those that are made for it.
bool may_run(const element& e) {
    const bool is_made_for_it = e.tag == tag::reactor || e.tag == tag::component;
    return is_made_for_it && !is_given_as_text(e) && !is_edited_markup(e);
}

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
        const tool::ustring type = e.get_attribute(attr::type);
        const tool::ustring source = source_of(e, type.is_empty() ? u"content" : type);
        const hvalue node = c.eval(tool::utf8::from_wchars(source), address);
        const tool::handle<element> parent = e.is_attached() ? e.parent() : nullptr;
        if (!parent || !virtual_node::is_one(c, node.get())) return;

        node_list made;
        build(c, node.get(), parent.get(), made);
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
