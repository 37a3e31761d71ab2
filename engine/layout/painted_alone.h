// The element that is painted without the page around it, as for a picture of it.
#pragma once

namespace html {

class element;

// Whatever paints beside it there, in the order of the page, is a part of the picture.
class painted_alone {
public:
    explicit painted_alone(const element&);
    ~painted_alone();
    painted_alone(const painted_alone&) = delete;

    static bool is(const element&);

private:
    const element* const before_;
};

}  // namespace html
