// Signals: values that tell whoever has read them when they change.
#pragma once

#include "dom/element.h"
#include "foundation/weak_list.h"
#include "script/binding/native_objects.h"
#include "script/script_calls.h"

#include <vector>

namespace qjs {

class render_frame;

// A source has a value that scripts set. A computed signal has what its function gives, and computes it anew when a
// signal that the function has read changes. An effect only runs its function then.
//
// Each has one script object, which keeps it alive. Who listens is held weakly.
class signal final : public tool::resource_x<signal>, public tool::weakable {
public:
    enum class kind : uint8_t { source, computed, effect };

    explicit signal(kind, hvalue value = {}, hvalue function = {});
    std::string_view class_name() const override { return "qjs.signal"; }

    // From now on whoever runs or renders hears of changes.
    hvalue read(const xcontext&);
    hvalue peek() const { return value_; }
    // False when nobody needs to know: the value is the same, isn't to be set, or is being told right now.
    // The control that has told the value isn't given it back.
    bool set(const xcontext&, JSValueConst, const html::element* told_by = nullptr);
    bool send(const xcontext&, JSValueConst);  // tells them also of the same value
    void run(const xcontext&);
    int changes() const { return changes_; }
    void dispose(const xcontext&);

    void add_observer(html::element&);       // a component that has read it
    void add_value_element(html::element&);  // it shows the value
    void remove_value_element(html::element&);
    using elements = tool::weak_list<html::element>;
    const elements& observers() const { return observers_; }
    const elements& value_elements() const { return value_elements_; }

    void mark(JSRuntime*, JS_MarkFunc*) const;

    void* object = nullptr;  // its script object

private:
    bool store(const xcontext&, hvalue, const html::element* told_by = nullptr);
    void forget_sources();

    const kind kind_;
    bool is_busy_ = false;
    int changes_ = 0;  // so many values has it had
    hvalue value_, function_;
    elements observers_, value_elements_;
    tool::weak_list<signal> dependents_, sources_;
};

template <>
struct native<signal> {
    static constexpr const char* expected = "Signal expected";
    static constexpr const char* deleted = expected;
    static bool held_as(const native_type* type) { return type == &native_type_of<signal>; }
    static signal* find(native_link link) { return static_cast<signal*>(link.stored); }
    static JSValue wrap(JSContext*, signal&);
};

tool::handle<signal> make_signal(hvalue initial);
// Both throw om::type_error for what is no function.
tool::handle<signal> make_computed(const xcontext&, JSValueConst function);
tool::handle<signal> make_effect(const xcontext&, JSValueConst function);
// The one that this place of the calling function has made for the element, or a new one.
tool::handle<signal> signal_of_element(const xcontext&, html::element&, hvalue initial);

// By its behaviors, also those that its style has yet to give it.
void show_value(html::element&, const tool::value&);
// The element shows the signal, and the signal follows what people change there. Null ends that, and the answer is
// whether there was anything to end.
bool bind_value(const xcontext&, html::element&, signal*);
void value_changed(const xcontext&, html::element&);

void declare_signal_class(JSContext*);

// What a page keeps for its signals and components.
struct reactive_state {
    signal* observer = nullptr;  // which runs right now
    render_frame* frame = nullptr;
    html::element* renders_again = nullptr;  // its component does, and nobody around it
    std::vector<hvalue> effects;
};

}  // namespace qjs
