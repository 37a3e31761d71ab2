// The functions of request_api_table, by their slots. FenlowRequestAPI answers it. A host sees the requests of its
// pages in notifications, and completes those that it has taken, from any thread.

// clang-format off: it takes the stars of parameters for products.

FENLOW_FUNCTION(0, fenlow_value_result, RequestUse, (fenlow_request* request));
FENLOW_FUNCTION(1, fenlow_value_result, RequestUnUse, (fenlow_request* request));

// ---- What is asked for

FENLOW_FUNCTION(2, fenlow_value_result, RequestUrl,
                (fenlow_request* request, fenlow_text_receiver receiver, void* parameter));
// Where the data has come from, after redirects.
FENLOW_FUNCTION(3, fenlow_value_result, RequestContentUrl,
                (fenlow_request* request, fenlow_text_receiver receiver, void* parameter));
// "GET", "POST" and so on.
FENLOW_FUNCTION(4, fenlow_value_result, RequestGetRequestType, (fenlow_request* request, const char** method));
FENLOW_FUNCTION(5, fenlow_value_result, RequestGetRequestedDataType, (fenlow_request* request, uint32_t* data_type));
FENLOW_FUNCTION(6, fenlow_value_result, RequestGetReceivedDataType,
                (fenlow_request* request, fenlow_text_receiver receiver, void* parameter));
FENLOW_FUNCTION(7, fenlow_value_result, RequestGetNumberOfParameters, (fenlow_request* request, uint32_t* count));
FENLOW_FUNCTION(8, fenlow_value_result, RequestGetNthParameterName,
                (fenlow_request* request, uint32_t index, fenlow_wide_text_receiver receiver, void* parameter));
FENLOW_FUNCTION(9, fenlow_value_result, RequestGetNthParameterValue,
                (fenlow_request* request, uint32_t index, fenlow_wide_text_receiver receiver, void* parameter));
// In milliseconds of the engine's clock.
FENLOW_FUNCTION(10, fenlow_value_result, RequestGetTimes,
                (fenlow_request* request, uint32_t* started, uint32_t* ended));
FENLOW_FUNCTION(11, fenlow_value_result, RequestGetNumberOfRqHeaders, (fenlow_request* request, uint32_t* count));
FENLOW_FUNCTION(12, fenlow_value_result, RequestGetNthRqHeaderName,
                (fenlow_request* request, uint32_t index, fenlow_wide_text_receiver receiver, void* parameter));
FENLOW_FUNCTION(13, fenlow_value_result, RequestGetNthRqHeaderValue,
                (fenlow_request* request, uint32_t index, fenlow_wide_text_receiver receiver, void* parameter));

// ---- What has come

FENLOW_FUNCTION(14, fenlow_value_result, RequestGetNumberOfRspHeaders, (fenlow_request* request, uint32_t* count));
FENLOW_FUNCTION(15, fenlow_value_result, RequestGetNthRspHeaderName,
                (fenlow_request* request, uint32_t index, fenlow_wide_text_receiver receiver, void* parameter));
FENLOW_FUNCTION(16, fenlow_value_result, RequestGetNthRspHeaderValue,
                (fenlow_request* request, uint32_t index, fenlow_wide_text_receiver receiver, void* parameter));
// The state is 0 while it isn't complete, 1 with data, 2 without.
FENLOW_FUNCTION(17, fenlow_value_result, RequestGetCompletionStatus,
                (fenlow_request* request, uint32_t* state, uint32_t* status));
FENLOW_FUNCTION(18, fenlow_value_result, RequestGetProxyHost,
                (fenlow_request* request, fenlow_text_receiver receiver, void* parameter));
FENLOW_FUNCTION(19, fenlow_value_result, RequestGetProxyPort, (fenlow_request* request, uint32_t* port));

// ---- What the host has got for it. The first completion counts; data may be null when it is there already.

FENLOW_FUNCTION(20, fenlow_value_result, RequestSetSucceeded,
                (fenlow_request* request, uint32_t status, const void* data, uint32_t size));
FENLOW_FUNCTION(21, fenlow_value_result, RequestSetFailed,
                (fenlow_request* request, uint32_t status, const void* data, uint32_t size));
FENLOW_FUNCTION(22, fenlow_value_result, RequestAppendDataChunk,
                (fenlow_request* request, const void* data, uint32_t size));
FENLOW_FUNCTION(23, fenlow_value_result, RequestSetRqHeader,
                (fenlow_request* request, const char16_t* name, const char16_t* value));
FENLOW_FUNCTION(24, fenlow_value_result, RequestSetRspHeader,
                (fenlow_request* request, const char16_t* name, const char16_t* value));
FENLOW_FUNCTION(25, fenlow_value_result, RequestSetReceivedDataType, (fenlow_request* request, const char* mime_type));
FENLOW_FUNCTION(26, fenlow_value_result, RequestSetReceivedDataEncoding,
                (fenlow_request* request, const char* encoding));
FENLOW_FUNCTION(27, fenlow_value_result, RequestGetData,
                (fenlow_request* request, fenlow_bytes_receiver receiver, void* parameter));
// Left as it is when nobody has asked for it.
FENLOW_FUNCTION(28, fenlow_value_result, RequestGetRequestor, (fenlow_request* request, fenlow_element** out));
// clang-format on
