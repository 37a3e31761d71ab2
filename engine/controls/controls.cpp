#include "controls/controls.h"

#include "controls/buttons.h"
#include "controls/text_inputs.h"

namespace html::behavior {

namespace {

template <class Control>
class factory_of final : public ctl_factory {
public:
    using ctl_factory::ctl_factory;
    tool::handle<ctl> create(element&) override { return new Control; }
};

}  // namespace

void register_controls() {
    register_ctl_factory(new factory_of<button>("button"));
    register_ctl_factory(new factory_of<edit_ctl>("edit"));
    register_ctl_factory(new factory_of<password_ctl>("password"));
    register_ctl_factory(new factory_of<textarea_ctl>("textarea"));
}

}  // namespace html::behavior
