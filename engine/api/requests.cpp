// The functions of request_api_table.
#include "api/request_table.h"
#include "foundation/text_convert.h"
#include "net/request.h"

using api::host_answer;
using html::request;
namespace table = api::request_table;

namespace {

constexpr fenlow_value_result ok = FENLOW_VALUE_OK, bad_parameter = FENLOW_VALUE_BAD_PARAMETER,
                              out_of_range = FENLOW_VALUE_INCOMPATIBLE;

// Shows the request, and answers what the reader does.
template <class Read>
fenlow_value_result read(fenlow_request* name, const void* required, Read&& reader) {
    const tool::handle<request> r = required ? table::find(name) : nullptr;
    return r ? reader(*r) : bad_parameter;
}

template <class Value>
fenlow_value_result read_into(fenlow_request* name, Value* out, Value (*get)(const request&)) {
    return read(name, out, [&](const request& r) { return *out = get(r), ok; });
}

fenlow_value_result read_text(fenlow_request* name, fenlow_text_receiver receiver, void* parameter,
                              tool::string (*get)(const request&)) {
    return read(name, reinterpret_cast<const void*>(receiver), [&](const request& r) {
        const tool::string text = get(r);
        receiver(text.c_str(), uint32_t(text.length()), parameter);
        return ok;
    });
}

fenlow_value_result read_wide(const tool::ustring& text, fenlow_wide_text_receiver receiver, void* parameter) {
    receiver(text.c_str(), uint32_t(text.length()), parameter);
    return ok;
}

fenlow_value_result read_parameter(fenlow_request* name, uint32_t index, fenlow_wide_text_receiver receiver,
                                   void* parameter, tool::ustring request::parameter::* part) {
    return read(name, reinterpret_cast<const void*>(receiver), [&](const request& r) {
        if (index >= uint32_t(r.parameters.size())) return out_of_range;
        return read_wide(r.parameters[int(index)].*part, receiver, parameter);
    });
}

// Until the request is complete, the headers of the answer are those that the host has set.
fenlow_value_result read_headers(fenlow_request* name, bool of_answer, const void* required,
                                 const std::function<fenlow_value_result(const html::header_list&)>& reader) {
    return read(name, required, [&](const request& r) {
        html::header_list headers = of_answer ? r.response_headers : r.request_headers;
        if (of_answer) table::with_answer(name, [&](request&, host_answer& a) { headers = a.headers; });
        return reader(headers);
    });
}

fenlow_value_result read_header(fenlow_request* name, bool of_answer, uint32_t index,
                                fenlow_wide_text_receiver receiver, void* parameter,
                                tool::string html::header_list::item::* part) {
    return read_headers(
        name, of_answer, reinterpret_cast<const void*>(receiver), [&](const html::header_list& headers) {
            if (index >= uint32_t(headers.size())) return out_of_range;
            return read_wide(tool::utf8::to_wide_string(headers.at(int(index)).*part), receiver, parameter);
        });
}

fenlow_value_result change(fenlow_request* name, const void* required,
                           const std::function<void(request&, host_answer&)>& change_answer) {
    if (!required || !table::find(name)) return bad_parameter;
    table::with_answer(name, change_answer);  // what is complete stays as it is
    return ok;
}

fenlow_value_result complete(fenlow_request* name, uint32_t status, const void* data, uint32_t size, bool succeeded) {
    if (data) {
        table::with_answer(name, [&](request&, host_answer& a) {
            a.data = tool::array<tool::byte>(tool::bytes(static_cast<const tool::byte*>(data), size));
        });
    }
    return table::complete(name, int(status), succeeded) ? ok : bad_parameter;
}

}  // namespace

fenlow_value_result RequestUse(fenlow_request* r) { return table::add_reference(r) ? ok : bad_parameter; }
fenlow_value_result RequestUnUse(fenlow_request* r) { return table::release_reference(r) ? ok : bad_parameter; }

// ---- What is asked for

fenlow_value_result RequestUrl(fenlow_request* r, fenlow_text_receiver receiver, void* parameter) {
    return read_text(r, receiver, parameter, [](const request& r) { return r.url; });
}
fenlow_value_result RequestContentUrl(fenlow_request* r, fenlow_text_receiver receiver, void* parameter) {
    return read_text(r, receiver, parameter, [](const request& r) { return r.get_final_url(); });
}
fenlow_value_result RequestGetRequestType(fenlow_request* r, const char** method) {
    return read_into<const char*>(r, method, [](const request& r) { return r.method.c_str(); });
}
fenlow_value_result RequestGetRequestedDataType(fenlow_request* r, uint32_t* data_type) {
    return read_into<uint32_t>(r, data_type, [](const request& r) { return uint32_t(r.type); });
}
fenlow_value_result RequestGetReceivedDataType(fenlow_request* name, fenlow_text_receiver receiver, void* parameter) {
    return read(name, reinterpret_cast<const void*>(receiver), [&](const request& r) {
        tool::string type = r.mime_type;
        table::with_answer(name, [&](request&, host_answer& a) { type = a.mime_type; });
        receiver(type.c_str(), uint32_t(type.length()), parameter);
        return ok;
    });
}
fenlow_value_result RequestGetNumberOfParameters(fenlow_request* r, uint32_t* count) {
    return read_into<uint32_t>(r, count, [](const request& r) { return uint32_t(r.parameters.size()); });
}
fenlow_value_result RequestGetNthParameterName(fenlow_request* r, uint32_t index, fenlow_wide_text_receiver receiver,
                                               void* parameter) {
    return read_parameter(r, index, receiver, parameter, &request::parameter::name);
}
fenlow_value_result RequestGetNthParameterValue(fenlow_request* r, uint32_t index, fenlow_wide_text_receiver receiver,
                                                void* parameter) {
    return read_parameter(r, index, receiver, parameter, &request::parameter::value);
}
fenlow_value_result RequestGetTimes(fenlow_request* name, uint32_t* started, uint32_t* ended) {
    if (!ended) return bad_parameter;
    return read(name, started, [&](const request& r) {
        *started = uint32_t(r.start_time);
        *ended = uint32_t(r.finish_time);
        return ok;
    });
}
fenlow_value_result RequestGetProxyHost(fenlow_request* r, fenlow_text_receiver receiver, void* parameter) {
    return read_text(r, receiver, parameter, [](const request& r) { return r.proxy_host; });
}
fenlow_value_result RequestGetProxyPort(fenlow_request* r, uint32_t* port) {
    return read_into<uint32_t>(r, port, [](const request& r) { return uint32_t(r.proxy_port); });
}
fenlow_value_result RequestGetRequestor(fenlow_request* name, fenlow_element** out) {
    return read(name, out, [&](const request& r) {
        html::element* asked_by = r.cause.get() ? r.cause.get() : r.initiator.get();
        if (asked_by) *out = reinterpret_cast<fenlow_element*>(asked_by);
        return ok;
    });
}

// ---- Headers

fenlow_value_result RequestGetNumberOfRqHeaders(fenlow_request* r, uint32_t* count) {
    return read_headers(r, false, count, [&](const html::header_list& h) { return *count = uint32_t(h.size()), ok; });
}
fenlow_value_result RequestGetNthRqHeaderName(fenlow_request* r, uint32_t index, fenlow_wide_text_receiver receiver,
                                              void* parameter) {
    return read_header(r, false, index, receiver, parameter, &html::header_list::item::name);
}
fenlow_value_result RequestGetNthRqHeaderValue(fenlow_request* r, uint32_t index, fenlow_wide_text_receiver receiver,
                                               void* parameter) {
    return read_header(r, false, index, receiver, parameter, &html::header_list::item::value);
}
fenlow_value_result RequestGetNumberOfRspHeaders(fenlow_request* r, uint32_t* count) {
    return read_headers(r, true, count, [&](const html::header_list& h) { return *count = uint32_t(h.size()), ok; });
}
fenlow_value_result RequestGetNthRspHeaderName(fenlow_request* r, uint32_t index, fenlow_wide_text_receiver receiver,
                                               void* parameter) {
    return read_header(r, true, index, receiver, parameter, &html::header_list::item::name);
}
fenlow_value_result RequestGetNthRspHeaderValue(fenlow_request* r, uint32_t index, fenlow_wide_text_receiver receiver,
                                                void* parameter) {
    return read_header(r, true, index, receiver, parameter, &html::header_list::item::value);
}
fenlow_value_result RequestSetRqHeader(fenlow_request* r, const char16_t* name, const char16_t* value) {
    return change(r, name && value ? r : nullptr, [&](request& r, host_answer&) {
        if (r.is_strangers()) return;  // hosts name the user by them
        r.request_headers.set(tool::utf8::from_wchars(name), tool::utf8::from_wchars(value));
    });
}
fenlow_value_result RequestSetRspHeader(fenlow_request* r, const char16_t* name, const char16_t* value) {
    return change(r, name && value ? r : nullptr, [&](request&, host_answer& a) {
        a.headers.set(tool::utf8::from_wchars(name), tool::utf8::from_wchars(value));
    });
}

// ---- The answer

fenlow_value_result RequestGetCompletionStatus(fenlow_request* name, uint32_t* state, uint32_t* status) {
    if (!status) return bad_parameter;
    return read(name, state, [&](const request& r) {
        *state = uint32_t(r.get_progress());  // 1 with data, 2 without
        *status = uint32_t(r.status);
        return ok;
    });
}
fenlow_value_result RequestSetSucceeded(fenlow_request* r, uint32_t status, const void* data, uint32_t size) {
    return complete(r, status, data, size, true);
}
fenlow_value_result RequestSetFailed(fenlow_request* r, uint32_t status, const void* data, uint32_t size) {
    return complete(r, status, data, size, false);
}
fenlow_value_result RequestAppendDataChunk(fenlow_request* r, const void* data, uint32_t size) {
    return change(r, data, [&](request& r, host_answer& a) {
        a.data.push_range(tool::bytes(static_cast<const tool::byte*>(data), size));
        r.report_progress(a.data.size(), a.expected_length);
    });
}
fenlow_value_result RequestSetReceivedDataType(fenlow_request* r, const char* mime_type) {
    return change(r, mime_type, [&](request&, host_answer& a) { a.mime_type = mime_type; });
}
fenlow_value_result RequestSetReceivedDataEncoding(fenlow_request* r, const char* encoding) {
    return change(r, encoding, [&](request&, host_answer& a) { a.encoding = encoding; });
}
fenlow_value_result RequestGetData(fenlow_request* name, fenlow_bytes_receiver receiver, void* parameter) {
    return read(name, reinterpret_cast<const void*>(receiver), [&](const request& r) {
        tool::array<tool::byte> collected;
        const bool is_pending = table::with_answer(name, [&](request&, host_answer& a) { collected = a.data; });
        const tool::bytes data = is_pending && !collected.is_empty() ? collected : r.data_bytes();
        receiver(data.data(), uint32_t(data.size()), parameter);
        return ok;
    });
}
