// Hosts let elements ask for data. It comes to their behaviors.
#include "api/elements/node_call.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "net/request.h"

using namespace api;
using html::element;
using html::request;
using html::view;

namespace {

// Answers FENLOW_FAILED when nobody even tries to bring the data.
constexpr auto issue = [](view& v, element& e, request* r, element* cause) -> fenlow_result {
    // Relative addresses are resolved against the element's document; without one the url stays as
    // given.
    if (html::document* page = e.get_document()) r->url = page->resolve_url(r->url);
    r->initiator = &e;
    r->cause = cause;
    v.issue_request(r);
    // Looks at the progress right after issuing, so a failure that comes later isn't seen here.
    return r->get_progress() == request::progress::failed ? FENLOW_FAILED : FENLOW_OK;
};

tool::handle<request> make_request(const char16_t* url, uint32_t data_type) {
    // The bound keeps the cast below within the known types. Callers turn the null into
    // FENLOW_BAD_PARAMETER.
    if (data_type > FENLOW_DATA_MEDIA) return nullptr;
    return new request(tool::utf8::from_wchars(tool::wchars(url)), request::data_type(data_type));
}

}  // namespace

fenlow_result FenlowRequestElementDataImp(fenlow_element* e, const char16_t* url, uint32_t data_type,
                                          fenlow_element* initiator) {
    if (!e) return FENLOW_NULL_HANDLE;
    const tool::handle<request> made = url ? make_request(url, data_type) : nullptr;
    if (!made) return FENLOW_BAD_PARAMETER;
    const fenlow_result result = call_element(issue, e, made.get(), initiator ? &own(initiator) : nullptr);
    // This function doesn't tell the host that nobody tried; FenlowHttpRequestImp does, for its
    // checked kinds.
    return result == FENLOW_FAILED ? FENLOW_OK : result;
}

fenlow_result FenlowHttpRequestImp(fenlow_element* e, const char16_t* url, uint32_t data_type, uint32_t request_type,
                                   const fenlow_request_parameter* parameters, uint32_t count) {
    if (!e) return FENLOW_NULL_HANDLE;
    const tool::handle<request> made = url ? make_request(url, data_type) : nullptr;
    if (!made || request_type > FENLOW_CHECKED_POST) return FENLOW_BAD_PARAMETER;
    // The other kinds keep the method a request starts with.
    if (request_type == FENLOW_POST || request_type == FENLOW_CHECKED_POST) made->method = "POST";
    // Null `parameters` means none, whatever `count` says.
    for (uint32_t i = 0; parameters && i < count; ++i)
        made->parameters.push({tool::ustring(parameters[i].name), tool::ustring(parameters[i].value)});
    // Relies on the checked kinds being numbered after the unchecked ones; the test above has
    // already set the upper end.
    const bool is_checked = request_type >= FENLOW_CHECKED_GET;
    const fenlow_result result = call_element(issue, e, made.get(), static_cast<element*>(nullptr));
    // Only a checked request lets FENLOW_FAILED through. For the others it becomes FENLOW_OK,
    // while further errors reach the host either way.
    return result == FENLOW_FAILED && !is_checked ? FENLOW_OK : result;
}
