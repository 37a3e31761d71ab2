// What assistive programs hold of a page: one lasting object for each node that somebody has seen. It answers from the
// page as that is at the moment.
#pragma once

#include "platform/accessibility/atk_library.h"
#include "view/accessibility/states.h"
#include "view/view.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace atk {

class object_hold {
public:
    explicit object_hold(AtkObject* o) : o_(static_cast<AtkObject*>(functions().g_object_ref(o))) {}
    object_hold(const object_hold& other) : object_hold(other.o_) {}
    object_hold(object_hold&& other) noexcept : o_(std::exchange(other.o_, nullptr)) {}
    object_hold& operator=(object_hold other) noexcept { return std::swap(o_, other.o_), *this; }
    ~object_hold() {
        if (o_) functions().g_object_unref(o_);
    }
    AtkObject* get() const { return o_; }
    friend bool operator==(const object_hold&, const object_hold&) = default;

private:
    AtkObject* o_;
};

// Tells readers what has come into a list, and what has left it.
void tell_changed_list(AtkObject* list, const std::vector<object_hold>& before, const std::vector<object_hold>& now);

class page_object {
public:
    // Borrowed; it is made for the first question.
    static AtkObject* of(html::node&);
    static page_object* find(const html::node&);  // null when nobody has seen the node
    static page_object& of(void* atk_object);     // one of ours
    static bool has_any();                        // or else nobody has seen anything yet
    static void content_changed();                // lists of children are asked for anew
    static void forget_gone();                    // after telling that they are
    static bool tell_focus(html::element*);       // whether it is news

    page_object(AtkObject* self, html::node&);

    // The node and its view while it stands in the page.
    struct place {
        tool::handle<html::node> node;
        tool::handle<html::view> view;
        html::element* e = nullptr;  // null for a text
        explicit operator bool() const { return bool(view); }
    };
    place now() const;

    const std::vector<object_hold>& children();
    bool has_told_children() const { return children_known_ >= 0; }
    int index_in_parent();
    bool is_in_tree();
    // What has changed since the last time
    void tell_state();
    void tell_children();
    void tell_name();
    bool tell_description();  // whether it is news
    void tell_value();        // also a text
    void tell_selection();

    AtkObject* const self;
    AtkObject* item = nullptr;                     // that a paragraph of a list lies in, once somebody has seen it
    std::string shortcut;                          // ATK borrows them
    std::optional<std::string> name, description;  // none while nobody has asked
    std::vector<object_hold> links;                // lent likewise

private:
    tool::weak_handle<html::element> element_;
    tool::handle<html::node> text_;  // instead
    void let_go();
    void tell_text();
    void take_value(const place&);  // as told

    std::vector<object_hold> children_;
    std::optional<std::vector<object_hold>> told_children_;  // when somebody has asked for them before they were told
    int children_known_ = -1, index_ = -1;
    // As somebody may have read it.
    html::accessibility::state_set told_state_;
    std::u32string told_text_;
    std::string told_value_;
    std::optional<size_t> told_caret_;
    std::pair<size_t, size_t> told_selection_;
};

// The kind of object for a node, with what can be asked of it: registered with the type system on first use.
GType type_for(html::node&);
void add_text_questions(GType), add_link_questions(GType), add_value_questions(GType), add_place_questions(GType),
    add_action_questions(GType), add_selection_questions(GType), add_table_questions(GType), add_cell_questions(GType);

// What a reader hears of a slider, a progress bar or a number.
double number_of(const page_object::place&);
bool is_unwritten_number(const page_object::place&);

// What has to be added to places in the view.
gool::point origin_of(const page_object::place&, AtkCoordType);

AtkStateSet* atk_states(const page_object::place&, const html::accessibility::state_set&);

void add_attribute(AtkAttributeSet*&, const char* name, const std::string& value);
std::string to_utf8(tool::wchars);

}  // namespace atk
