#include "style/evaluation_context.h"

#include "dom/document.h"

namespace html {

tool::async::dispatch* context::dispatch() const { return document() ? document()->dispatch() : nullptr; }

document_context::document_context(const node& n) : view_(n.view()), document_(n.get_document()) {}

element_context::element_context(html::element& e) : document_context(e), element_(e), style_(nullptr) {}

element_context::element_context(html::view* v, html::document* d, html::element& e, const html::style* being_computed)
    : document_context(v, d), element_(e), style_(being_computed) {}

}  // namespace html
