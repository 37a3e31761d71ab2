/*
 * Decides whether a container query holds for an element, and has elements restyled when a
 * container that was asked changes its size. holds() checks the enclosing query, finds the
 * container, records its size and runs the compiled condition, with container_environment
 * supplying the box's measures. recheck() later compares the recorded sizes with the present ones
 * and resets the styles below each box that differs.
 */
#include "style/container_query.h"

#include "css/css_script.h"
#include "dom/document.h"
#include "layout/layout_record.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "style/style_bag.h"
#include "view/view.h"

namespace html {

namespace {

using tool::value;

gool::size size_of(const element& box) {
    const layout_record& l = box.layout();
    return {gool::or_zero(l.width), gool::or_zero(l.height)};
}

class container_environment final : public tool::eval::environment {
public:
    container_environment(const document& page, const element& box) : page_(page), box_(box) {}
    bool get_name(const tool::ustring& name, value& out) override {
        const gool::size size = size_of(box_);
        // rare can be followed without a test because find_container() returns a box only when it
        // is set. A box of another type answers just for its width; names that need the height are
        // left undefined.
        const bool has_height = box_.used_style().rare->container_type == container_type::size;
        const tool::wchars asked = name.to_slice().starts_with(u":") ? name.to_slice().skip(1) : name.to_slice();
        if (asked == u"width" || asked == u"inline-size")
            out = value::make_length(int(length_unit::ppx), size.width);
        else if (has_height && (asked == u"height" || asked == u"block-size"))
            out = value::make_length(int(length_unit::ppx), size.height);
        else if (has_height && asked == u"aspect-ratio")
            out = size.height ? double(size.width) / size.height : 0.0;
        else if (has_height && asked == u"orientation")
            out = size.width > size.height ? u"landscape" : u"portrait";
        return out.is_defined();
    }
    bool to_pixels(const value& v, double& out) override {
        size_v length;
        if (!page_.view() || !length.set_from_value(v, bare_number::pixels)) return false;
        // Lengths are resolved against the container, not the element being styled.
        out = double(pixels(*page_.view(), box_, length).x());
        return true;
    }

private:
    const document& page_;
    const element& box_;
};

}  // namespace

container_query::container_query(tool::wchars text, tool::handle<const container_query> enclosing,
                                 const style_bag* constants, const tool::string& source, int line)
    : enclosing_(std::move(enclosing)) {
    text = text.trim();
    const int end = text.index_of(u"(");
    const tool::wchars first = text.sub(0, std::max(0, end)).trim();
    // For "card not (width > 300px)" the text before the bracket is "card not", so name_ becomes
    // "card" and "not (width > 300px)" is compiled. A lone "not" belongs to the condition and
    // names nothing.
    if (!first.is_empty() && !first.equals_ignore_case(u"not")) {
        tool::wchars rest = first;
        name_ = rest.chop(' ');
        text = text.skip(name_.length()).trim();
    }
    program_ = compile_condition(text.is_empty() ? tool::wchars(u"true") : text, constants, source, line);
}

bool container_query::holds(document& page, const element& e) const {
    if (!program_ || (enclosing_ && !enclosing_->holds(page, e))) return false;
    const element* box = find_container(e, name_);
    if (!box) return false;
    // Recorded before the condition runs, so that a query which is false now, or fails, is still
    // followed when the box changes size.
    page.styles().containers.add(*box);
    e.note_position_dependency();  // another one that looks like it may stand in a wider box
    try {
        container_environment environment(page, *box);
        return tool::eval::run(*program_, environment).get_bool();
    } catch (const tool::eval::error&) {
        return false;
    }
}

const element* find_container(const element& e, tool::wchars name) {
    // Starts at the parent, so an element is never its own container. The nearest match wins, and
    // an empty name accepts any container.
    for (const element* up = e.parent(); up; up = up->parent()) {
        const shared_group<rare_box_style>& rare = up->used_style().rare;
        if (!rare.is_set() || rare->container_type.or_default() == container_type::normal) continue;
        const tool::slice<value> names = rare->container_name.items();
        if (name.is_empty() || std::any_of(names.begin(), names.end(), [name](const value& one) {
                return one.is_string() && one.get_chars() == name;
            }))
            return up;
    }
    return nullptr;
}

void asked_containers::add(const element& box) {
    const bool is_known = std::any_of(all_.begin(), all_.end(), [&](const asked& one) { return one.box == &box; });
    // A box already known keeps its recorded size, the one that recheck() has to compare with.
    if (!is_known) all_.push({const_cast<element*>(&box), size_of(box)});
}

bool asked_containers::recheck(view& v) {
    bool any = false;
    // Emptying all_ first lets the loop refill it: boxes that are gone or disconnected drop out,
    // and the rest return with their present size, so a change from 300 to 500 is reported once.
    for (const asked& one : std::exchange(all_, {})) {
        const tool::handle<element> box = one.box.lock();
        if (!box || !box->is_connected()) continue;
        const gool::size now = size_of(*box);
        all_.push({box.get(), now});
        if (now == one.size) continue;
        any = true;
        for (const tool::handle<node>& child : tool::array<tool::handle<node>>(box->children())) {
            element* e = child->as_element();
            if (!e) continue;
            // The box itself isn't reset, since its own queries look at containers above it.
            e->reset_subtree_style(&v);
            v.request_restyle(*e);
        }
    }
    return any;
}

}  // namespace html
