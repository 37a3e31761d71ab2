// What pages may do beyond themselves.
#pragma once

namespace html {

class document;
class element;

// Also what a sandboxed page frames.
bool is_in_sandbox(const document*);

// For the functions of controls that save to a file: the host allows it, and their page is in no sandbox.
bool may_write_files(const element&);

}  // namespace html
