// Names as numbers of the process, which passports and hosts use.
#include "api/fenlow.h"
#include "foundation/process_names.h"

uint64_t FenlowAtomValueImp(const char* name) {
    const int number = name ? tool::process_name(name) : -1;
    return uint64_t(number + 1);  // 0 is no name; scripts know the others by the number before
}

fenlow_bool FenlowAtomNameCBImp(uint64_t atom, fenlow_text_receiver receiver, void* parameter) {
    if (!atom || atom > INT32_MAX || !receiver) return false;
    const tool::string name = tool::process_name_text(int(atom - 1));
    receiver(name.c_str(), uint32_t(name.length()), parameter);
    return true;
}
