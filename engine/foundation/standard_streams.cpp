#include "foundation/standard_streams.h"

#include <fcntl.h>
#include <unistd.h>

namespace tool {

void hold_standard_streams() {
    int opened;
    do opened = ::open("/dev/null", O_RDWR);  // it gets the lowest number that is free
    while (opened >= 0 && opened <= STDERR_FILENO);
    if (opened >= 0) ::close(opened);
}

}  // namespace tool
