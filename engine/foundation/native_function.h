// Native callables that values hold and scripts call.
#pragma once

#include "foundation/value.h"

namespace tool {

// Through this, scripts attach properties of their own to a native object.
class script_expando_interface {
public:
    static constexpr std::string_view interface_name = "script_expando.tool";
    virtual ~script_expando_interface() = default;
    // The script-side object of the native one; the script runtime makes it.
    virtual bool get_script_object(void* context, void* out);
};

class native_functor_holder : public resource_x<native_functor_holder>, public script_expando_interface {
public:
    std::string_view class_name() const override { return "tool.native_functor_holder"; }
    bool query_interface(std::string_view name, void** out) override;
    virtual value invoke(slice<value> arguments) = 0;
};

// Answers the undefined value when it holds no function.
class native_function final : public resource_x<native_function, native_functor_holder> {
public:
    explicit native_function(std::function<value(slice<value>)> call) : call_(std::move(call)) {}
    value invoke(slice<value> arguments) override { return call_ ? call_(arguments) : value(); }

private:
    std::function<value(slice<value>)> call_;
};

}  // namespace tool
