// The functions of api_table, by their slots. This list makes the table and the exports; fenlow.h includes it for that.

// clang-format off: it takes the stars of parameters for products.

// ---- The engine, and the data of its pages

// A constant, "fenlow-view".
FENLOW_FUNCTION(1, const char16_t*, FenlowClassName, (void));
// 0 and 1 are the version, 2 to 4 revisions and the build.
FENLOW_FUNCTION(2, uint32_t, FenlowVersion, (uint32_t index));
// Only while the window asks by FENLOW_LOAD_DATA: this is the data. It is copied.
FENLOW_FUNCTION(3, fenlow_bool, FenlowDataReady,
                (fenlow_window window, const char16_t* url, const void* data, uint32_t size));
// The data of a request that was answered with FENLOW_DELAYED; without one, data that nobody has asked for. Never
// waits.
FENLOW_FUNCTION(4, fenlow_bool, FenlowDataReadyAsync,
                (fenlow_window window, const char16_t* url, const void* data, uint32_t size, fenlow_request* request));
FENLOW_EMPTY(5);
// For windows that the host makes itself. Message 1 shows a page in an X11 window; others are types of X events, with
// the event's address in `second`. −1 for windows that aren't known.
FENLOW_TABLE_FUNCTION(6, intptr_t, WindowProcEntry,
                      (fenlow_window window, uint32_t message, uintptr_t first, intptr_t second, fenlow_bool* handled));

// ---- Documents

// Both answer whether there is a page, or will be: that of a server comes later, and so does one that waits for sheets.
FENLOW_FUNCTION(7, fenlow_bool, FenlowLoadFile, (fenlow_window window, const char16_t* path_or_url));
FENLOW_FUNCTION(8, fenlow_bool, FenlowLoadHtml,
                (fenlow_window window, const void* markup, uint32_t size, const char16_t* base_url));
// In place of the one before.
FENLOW_FUNCTION(9, void, FenlowSetCallback, (fenlow_window window, fenlow_callback callback, void* parameter));
// For all pages that are loaded from now on.
FENLOW_FUNCTION(10, fenlow_bool, FenlowSetMasterCSS, (const char* css, uint32_t size));
FENLOW_FUNCTION(11, fenlow_bool, FenlowAppendMasterCSS, (const char* css, uint32_t size));
// In place of all sheets of the page. The media type may be null.
FENLOW_FUNCTION(12, fenlow_bool, FenlowSetCSS,
                (fenlow_window window, const char* css, uint32_t size, const char16_t* base_url,
                 const char16_t* media_type));
FENLOW_FUNCTION(13, fenlow_bool, FenlowSetMediaType, (fenlow_window window, const char16_t* media_type));
// A map of names and values; without a window, for the whole process.
FENLOW_FUNCTION(14, fenlow_bool, FenlowSetMediaVars, (fenlow_window window, const fenlow_value* variables));
// In pixels: what the page needs at least, and how high it is at a width.
FENLOW_FUNCTION(15, uint32_t, FenlowGetMinWidth, (fenlow_window window));
FENLOW_FUNCTION(16, uint32_t, FenlowGetMinHeight, (fenlow_window window, uint32_t width));
// Calls a function of the page's scripts, by its name or path ("app.start"). False when there is none, or when it
// throws; the debug output tells which.
FENLOW_FUNCTION(17, fenlow_bool, FenlowCall,
                (fenlow_window window, const char* name, uint32_t count, const fenlow_value* arguments,
                 fenlow_value* out));
// True also when the script has thrown; then `out` is the error's text.
FENLOW_FUNCTION(18, fenlow_bool, FenlowEval,
                (fenlow_window window, const char16_t* script, uint32_t length, fenlow_value* out));
// Shows now what has changed.
FENLOW_FUNCTION(19, fenlow_bool, FenlowUpdateWindow, (fenlow_window window));
FENLOW_EMPTY(20);
// Options are named in fenlow.h. Without a window, for the whole process.
FENLOW_FUNCTION(21, fenlow_bool, FenlowSetOption, (fenlow_window window, uint32_t option, uintptr_t value));
FENLOW_FUNCTION(22, void, FenlowGetPPI, (fenlow_window window, uint32_t* x, uint32_t* y));
FENLOW_EMPTY(23);
FENLOW_EMPTY(24);
FENLOW_EMPTY(25);
FENLOW_EMPTY(26);
FENLOW_FUNCTION(27, fenlow_bool, FenlowGraphicsCaps, (uint32_t* capabilities));
// Where pages lie that the host brings without an address of their own.
FENLOW_FUNCTION(28, fenlow_bool, FenlowSetHomeURL, (fenlow_window window, const char16_t* url));
FENLOW_EMPTY(29);
FENLOW_EMPTY(30);
// Null when it can't be made. The frame may be null.
FENLOW_FUNCTION(31, fenlow_window, FenlowCreateWindow,
                (uint32_t flags, const fenlow_rect* frame, void* unused, void* unused_too, fenlow_window parent));
// Messages for developers: of a window, or of all that have no receiver. Null ends it.
FENLOW_FUNCTION(32, void, FenlowSetupDebugOutput,
                (fenlow_window window, void* parameter, fenlow_debug_receiver receiver));

// ---- Elements: finding them

FENLOW_FUNCTION(33, fenlow_result, Fenlow_UseElement, (fenlow_element* element));
FENLOW_FUNCTION(34, fenlow_result, Fenlow_UnuseElement, (fenlow_element* element));
FENLOW_FUNCTION(35, fenlow_result, FenlowGetRootElement, (fenlow_window window, fenlow_element** out));
FENLOW_FUNCTION(36, fenlow_result, FenlowGetFocusElement, (fenlow_window window, fenlow_element** out));
FENLOW_FUNCTION(37, fenlow_result, FenlowFindElement, (fenlow_window window, fenlow_point point, fenlow_element** out));
FENLOW_FUNCTION(38, fenlow_result, FenlowGetChildrenCount, (fenlow_element* element, uint32_t* count));
FENLOW_FUNCTION(39, fenlow_result, FenlowGetNthChild, (fenlow_element* element, uint32_t index, fenlow_element** out));
FENLOW_FUNCTION(40, fenlow_result, FenlowGetParentElement, (fenlow_element* element, fenlow_element** out));

// ---- Elements: content, attributes and styles

FENLOW_FUNCTION(41, fenlow_result, FenlowGetElementHtmlCB,
                (fenlow_element* element, fenlow_bool with_itself, fenlow_bytes_receiver receiver, void* parameter));
FENLOW_FUNCTION(42, fenlow_result, FenlowGetElementTextCB,
                (fenlow_element* element, fenlow_wide_text_receiver receiver, void* parameter));
FENLOW_FUNCTION(43, fenlow_result, FenlowSetElementText,
                (fenlow_element* element, const char16_t* text, uint32_t length));
FENLOW_FUNCTION(44, fenlow_result, FenlowGetAttributeCount, (fenlow_element* element, uint32_t* count));
FENLOW_FUNCTION(45, fenlow_result, FenlowGetNthAttributeNameCB,
                (fenlow_element* element, uint32_t index, fenlow_text_receiver receiver, void* parameter));
FENLOW_FUNCTION(46, fenlow_result, FenlowGetNthAttributeValueCB,
                (fenlow_element* element, uint32_t index, fenlow_wide_text_receiver receiver, void* parameter));
FENLOW_FUNCTION(47, fenlow_result, FenlowGetAttributeByNameCB,
                (fenlow_element* element, const char* name, fenlow_wide_text_receiver receiver, void* parameter));
// Null removes it.
FENLOW_FUNCTION(48, fenlow_result, FenlowSetAttributeByName,
                (fenlow_element* element, const char* name, const char16_t* value));
FENLOW_FUNCTION(49, fenlow_result, FenlowClearAttributes, (fenlow_element* element));
FENLOW_FUNCTION(50, fenlow_result, FenlowGetElementIndex, (fenlow_element* element, uint32_t* index));
// The tag's name, in lower case. It lives as long as the process.
FENLOW_FUNCTION(51, fenlow_result, FenlowGetElementType, (fenlow_element* element, const char** name));
FENLOW_FUNCTION(52, fenlow_result, FenlowGetElementTypeCB,
                (fenlow_element* element, fenlow_text_receiver receiver, void* parameter));
// The property as it is in use; "--name" and "var(name)" are variables.
FENLOW_FUNCTION(53, fenlow_result, FenlowGetStyleAttributeCB,
                (fenlow_element* element, const char* name, fenlow_wide_text_receiver receiver, void* parameter));
// Without a value, the property is as the sheets have it again; without a name, all of them are.
FENLOW_FUNCTION(54, fenlow_result, FenlowSetStyleAttribute,
                (fenlow_element* element, const char* name, const char16_t* value));

// ---- Elements: geometry and painting

FENLOW_FUNCTION(55, fenlow_result, FenlowGetElementLocation,
                (fenlow_element* element, fenlow_rect* out, uint32_t box_and_origin));
FENLOW_FUNCTION(56, fenlow_result, FenlowScrollToView, (fenlow_element* element, uint32_t flags));
FENLOW_FUNCTION(57, fenlow_result, FenlowUpdateElement, (fenlow_element* element, fenlow_bool paint_now));
FENLOW_FUNCTION(58, fenlow_result, FenlowRefreshElementArea, (fenlow_element* element, fenlow_rect area));
FENLOW_FUNCTION(59, fenlow_result, FenlowSetCapture, (fenlow_element* element));
FENLOW_FUNCTION(60, fenlow_result, FenlowReleaseCapture, (fenlow_element* element));
// The window that shows it: that of a popup, or the one of the page.
FENLOW_FUNCTION(61, fenlow_result, FenlowGetElementHwnd,
                (fenlow_element* element, fenlow_window* out, fenlow_bool of_page));
// Makes the address in the buffer absolute. The size counts the zero at its end.
FENLOW_FUNCTION(62, fenlow_result, FenlowCombineURL, (fenlow_element* element, char16_t* buffer, uint32_t size));

// ---- Elements: selectors and numbers

// All below the element that match, in their order. Each "<" before the selector begins one level higher.
FENLOW_FUNCTION(63, fenlow_result, FenlowSelectElements,
                (fenlow_element* element, const char* selector, fenlow_element_receiver receiver, void* parameter));
FENLOW_FUNCTION(64, fenlow_result, FenlowSelectElementsW,
                (fenlow_element* element, const char16_t* selector, fenlow_element_receiver receiver,
                 void* parameter));
// The element itself or the next above it that matches. The depth says how many are asked; 0 is no limit.
FENLOW_FUNCTION(65, fenlow_result, FenlowSelectParent,
                (fenlow_element* element, const char* selector, uint32_t depth, fenlow_element** out));
FENLOW_FUNCTION(66, fenlow_result, FenlowSelectParentW,
                (fenlow_element* element, const char16_t* selector, uint32_t depth, fenlow_element** out));
FENLOW_FUNCTION(67, fenlow_result, FenlowSetElementHtml,
                (fenlow_element* element, const void* markup, uint32_t size, uint32_t where));
FENLOW_FUNCTION(68, fenlow_result, FenlowGetElementUID, (fenlow_element* element, uint32_t* out));
FENLOW_FUNCTION(69, fenlow_result, FenlowGetElementByUID, (fenlow_window window, uint32_t uid, fenlow_element** out));

// ---- Elements: popups and states

FENLOW_FUNCTION(70, fenlow_result, FenlowShowPopup,
                (fenlow_element* element, fenlow_element* anchor, uint32_t placement));
FENLOW_FUNCTION(71, fenlow_result, FenlowShowPopupAt,
                (fenlow_element* element, fenlow_point point, uint32_t placement));
FENLOW_FUNCTION(72, fenlow_result, FenlowHidePopup, (fenlow_element* element));
FENLOW_FUNCTION(73, fenlow_result, FenlowGetElementState, (fenlow_element* element, uint32_t* state));
FENLOW_FUNCTION(74, fenlow_result, FenlowSetElementState,
                (fenlow_element* element, uint32_t set, uint32_t clear, fenlow_bool unused));

// ---- Elements: changing the tree

// The host has a reference to what it creates and clones. The text may be null.
FENLOW_FUNCTION(75, fenlow_result, FenlowCreateElement, (const char* tag, const char16_t* text, fenlow_element** out));
FENLOW_FUNCTION(76, fenlow_result, FenlowCloneElement, (fenlow_element* element, fenlow_element** out));
// Before the parent's child element of this index, or at the end. What a stranger's page holds isn't moved into a trusted
// one: clone it.
FENLOW_FUNCTION(77, fenlow_result, FenlowInsertElement,
                (fenlow_element* element, fenlow_element* parent, uint32_t index));
// A detached element can come back, with its behaviors and state; a deleted one can't.
FENLOW_FUNCTION(78, fenlow_result, FenlowDetachElement, (fenlow_element* element));
FENLOW_FUNCTION(79, fenlow_result, FenlowDeleteElement, (fenlow_element* element));

// ---- Elements: events, behaviors and requests

// Again and again, as long as a behavior handles it. 0 milliseconds end it.
FENLOW_FUNCTION(80, fenlow_result, FenlowSetTimer, (fenlow_element* element, uint32_t milliseconds, uintptr_t id));
FENLOW_FUNCTION(81, fenlow_result, FenlowDetachEventHandler,
                (fenlow_element* element, fenlow_element_procedure procedure, void* tag));
FENLOW_FUNCTION(82, fenlow_result, FenlowAttachEventHandler,
                (fenlow_element* element, fenlow_element_procedure procedure, void* tag));
// For all events of a window, before its elements get them and after.
FENLOW_FUNCTION(83, fenlow_result, FenlowWindowAttachEventHandler,
                (fenlow_window window, fenlow_element_procedure procedure, void* tag, uint32_t groups));
FENLOW_FUNCTION(84, fenlow_result, FenlowWindowDetachEventHandler,
                (fenlow_window window, fenlow_element_procedure procedure, void* tag));
// `handled` may be null.
FENLOW_FUNCTION(85, fenlow_result, FenlowSendEvent,
                (fenlow_element* source, uint32_t code, fenlow_element* target, uintptr_t reason,
                 fenlow_bool* handled));
FENLOW_FUNCTION(86, fenlow_result, FenlowPostEvent,
                (fenlow_element* source, uint32_t code, fenlow_element* target, uintptr_t reason));
// The record begins with the number of the method.
FENLOW_FUNCTION(87, fenlow_result, FenlowCallBehaviorMethod, (fenlow_element* element, void* record));
// The data comes to the behaviors of the element.
FENLOW_FUNCTION(88, fenlow_result, FenlowRequestElementData,
                (fenlow_element* element, const char16_t* url, uint32_t data_type, fenlow_element* initiator));
FENLOW_FUNCTION(89, fenlow_result, FenlowHttpRequest,
                (fenlow_element* element, const char16_t* url, uint32_t data_type, uint32_t request_type,
                 const struct fenlow_request_parameter* parameters, uint32_t count));

// ---- Elements: scrolling, sizes and order

FENLOW_FUNCTION(90, fenlow_result, FenlowGetScrollInfo,
                (fenlow_element* element, fenlow_point* position, fenlow_rect* visible, fenlow_size* content));
FENLOW_FUNCTION(91, fenlow_result, FenlowSetScrollPos,
                (fenlow_element* element, fenlow_point position, fenlow_bool smoothly));
FENLOW_FUNCTION(92, fenlow_result, FenlowGetElementIntrinsicWidths,
                (fenlow_element* element, int32_t* min_width, int32_t* max_width));
FENLOW_FUNCTION(93, fenlow_result, FenlowGetElementIntrinsicHeight,
                (fenlow_element* element, int32_t width, int32_t* height));
FENLOW_FUNCTION(94, fenlow_result, FenlowIsElementVisible, (fenlow_element* element, fenlow_bool* out));
FENLOW_FUNCTION(95, fenlow_result, FenlowIsElementEnabled, (fenlow_element* element, fenlow_bool* out));
// The child elements from the first index to before the second.
FENLOW_FUNCTION(96, fenlow_result, FenlowSortElements,
                (fenlow_element* element, uint32_t first, uint32_t end, fenlow_element_comparator comparator,
                 void* parameter));
FENLOW_FUNCTION(97, fenlow_result, FenlowSwapElements, (fenlow_element* a, fenlow_element* b));
FENLOW_FUNCTION(98, fenlow_result, FenlowTraverseUIEvent, (uint32_t kind, const void* record, fenlow_bool* handled));

// ---- Elements: scripts, values and behaviors. `out` may be null for the first three.

FENLOW_FUNCTION(99, fenlow_result, FenlowCallScriptingMethod,
                (fenlow_element* element, const char* name, const fenlow_value* arguments, uint32_t count,
                 fenlow_value* out));
FENLOW_FUNCTION(100, fenlow_result, FenlowCallScriptingFunction,
                (fenlow_element* element, const char* name, const fenlow_value* arguments, uint32_t count,
                 fenlow_value* out));
FENLOW_FUNCTION(101, fenlow_result, FenlowEvalElementScript,
                (fenlow_element* element, const char16_t* script, uint32_t length, fenlow_value* out));
// Null gives the X11 window back.
FENLOW_FUNCTION(102, fenlow_result, FenlowAttachHwndToElement, (fenlow_element* element, fenlow_window window));
FENLOW_FUNCTION(103, fenlow_result, FenlowControlGetType, (fenlow_element* element, uint32_t* type));
FENLOW_FUNCTION(104, fenlow_result, FenlowGetValue, (fenlow_element* element, fenlow_value* out));
FENLOW_FUNCTION(105, fenlow_result, FenlowSetValue, (fenlow_element* element, const fenlow_value* value));
// What scripts know the element by.
FENLOW_FUNCTION(106, fenlow_result, FenlowGetExpando,
                (fenlow_element* element, fenlow_value* out, fenlow_bool unused));
// These two always answer FENLOW_FAILED.
FENLOW_FUNCTION(107, fenlow_result, FenlowGetObject, (fenlow_element* element, void* out, void* unused));
FENLOW_FUNCTION(108, fenlow_result, FenlowGetElementNamespace, (fenlow_element* element, void* out));
FENLOW_FUNCTION(109, fenlow_result, FenlowGetHighlightedElement, (fenlow_window window, fenlow_element** out));
FENLOW_FUNCTION(110, fenlow_result, FenlowSetHighlightedElement, (fenlow_window window, fenlow_element* element));

// ---- Nodes: elements, texts and comments

FENLOW_FUNCTION(111, fenlow_result, FenlowNodeAddRef, (fenlow_node* node));
FENLOW_FUNCTION(112, fenlow_result, FenlowNodeRelease, (fenlow_node* node));
FENLOW_FUNCTION(113, fenlow_result, FenlowNodeCastFromElement, (fenlow_element* element, fenlow_node** out));
FENLOW_FUNCTION(114, fenlow_result, FenlowNodeCastToElement, (fenlow_node* node, fenlow_element** out));
FENLOW_FUNCTION(115, fenlow_result, FenlowNodeFirstChild, (fenlow_node* node, fenlow_node** out));
FENLOW_FUNCTION(116, fenlow_result, FenlowNodeLastChild, (fenlow_node* node, fenlow_node** out));
FENLOW_FUNCTION(117, fenlow_result, FenlowNodeNextSibling, (fenlow_node* node, fenlow_node** out));
FENLOW_FUNCTION(118, fenlow_result, FenlowNodePrevSibling, (fenlow_node* node, fenlow_node** out));
FENLOW_FUNCTION(119, fenlow_result, FenlowNodeParent, (fenlow_node* node, fenlow_element** out));
FENLOW_FUNCTION(120, fenlow_result, FenlowNodeNthChild, (fenlow_node* node, uint32_t index, fenlow_node** out));
FENLOW_FUNCTION(121, fenlow_result, FenlowNodeChildrenCount, (fenlow_node* node, uint32_t* count));
FENLOW_FUNCTION(122, fenlow_result, FenlowNodeType, (fenlow_node* node, uint32_t* type));
FENLOW_FUNCTION(123, fenlow_result, FenlowNodeGetText,
                (fenlow_node* node, fenlow_wide_text_receiver receiver, void* parameter));
FENLOW_FUNCTION(124, fenlow_result, FenlowNodeSetText, (fenlow_node* node, const char16_t* text, uint32_t length));
FENLOW_FUNCTION(125, fenlow_result, FenlowNodeInsert, (fenlow_node* node, uint32_t where, fenlow_node* inserted));
// Not for good: it can be put elsewhere at once, and later while the host holds it.
FENLOW_FUNCTION(126, fenlow_result, FenlowNodeRemove, (fenlow_node* node, fenlow_bool for_good));
// The host has a reference to the new node.
FENLOW_FUNCTION(127, fenlow_result, FenlowCreateTextNode, (const char16_t* text, uint32_t length, fenlow_node** out));
FENLOW_FUNCTION(128, fenlow_result, FenlowCreateCommentNode,
                (const char16_t* text, uint32_t length, fenlow_node** out));

// ---- Values. Types and units are those of fenlow_assets.h.

FENLOW_FUNCTION(129, fenlow_value_result, ValueInit, (fenlow_value* value));
FENLOW_FUNCTION(130, fenlow_value_result, ValueClear, (fenlow_value* value));
// −1 when they are equal, 0 when they differ.
FENLOW_FUNCTION(131, fenlow_value_result, ValueCompare, (const fenlow_value* a, const fenlow_value* b));
FENLOW_FUNCTION(132, fenlow_value_result, ValueCopy, (fenlow_value* to, const fenlow_value* from));
// Objects of scripts become plain maps and lists.
FENLOW_FUNCTION(133, fenlow_value_result, ValueIsolate, (fenlow_value* value));
FENLOW_FUNCTION(134, fenlow_value_result, ValueType, (const fenlow_value* value, uint32_t* type, uint32_t* units));
// Texts and bytes live as long as the value is as it was.
FENLOW_FUNCTION(135, fenlow_value_result, ValueStringData,
                (const fenlow_value* value, const char16_t** text, uint32_t* length));
// Scripts get an exception where a function answers a text with the units FENLOW_ERROR_TEXT.
FENLOW_FUNCTION(136, fenlow_value_result, ValueStringDataSet,
                (fenlow_value* value, const char16_t* text, uint32_t length, uint32_t units));
FENLOW_FUNCTION(137, fenlow_value_result, ValueIntData, (const fenlow_value* value, int32_t* out));
FENLOW_FUNCTION(138, fenlow_value_result, ValueIntDataSet,
                (fenlow_value* value, int32_t data, uint32_t type, uint32_t units));
// Dates count steps of 100 nanoseconds since the year 1601.
FENLOW_FUNCTION(139, fenlow_value_result, ValueInt64Data, (const fenlow_value* value, int64_t* out));
FENLOW_FUNCTION(140, fenlow_value_result, ValueInt64DataSet,
                (fenlow_value* value, int64_t data, uint32_t type, uint32_t units));
FENLOW_FUNCTION(141, fenlow_value_result, ValueFloatData, (const fenlow_value* value, double* out));
FENLOW_FUNCTION(142, fenlow_value_result, ValueFloatDataSet,
                (fenlow_value* value, double data, uint32_t type, uint32_t units));
FENLOW_FUNCTION(143, fenlow_value_result, ValueBinaryData,
                (const fenlow_value* value, const uint8_t** bytes, uint32_t* size));
FENLOW_FUNCTION(144, fenlow_value_result, ValueBinaryDataSet,
                (fenlow_value* value, const void* bytes, uint32_t size, uint32_t type, uint32_t units));
// The members of a script's object have no number: ValueEnumElements finds them, or ValueIsolate makes a map of them.
FENLOW_FUNCTION(145, fenlow_value_result, ValueElementsCount, (const fenlow_value* value, int32_t* count));
FENLOW_FUNCTION(146, fenlow_value_result, ValueNthElementValue,
                (const fenlow_value* value, int32_t index, fenlow_value* out));
FENLOW_FUNCTION(147, fenlow_value_result, ValueNthElementValueSet,
                (fenlow_value* value, int32_t index, const fenlow_value* item));
FENLOW_FUNCTION(148, fenlow_value_result, ValueNthElementKey,
                (const fenlow_value* value, int32_t index, fenlow_value* out));
FENLOW_FUNCTION(149, fenlow_value_result, ValueEnumElements,
                (const fenlow_value* value, fenlow_item_receiver receiver, void* parameter));
FENLOW_FUNCTION(150, fenlow_value_result, ValueSetValueToKey,
                (fenlow_value* value, const fenlow_value* key, const fenlow_value* item));
FENLOW_FUNCTION(151, fenlow_value_result, ValueGetValueOfKey,
                (const fenlow_value* value, const fenlow_value* key, fenlow_value* out));
// 0 plain text, 1 to 3 forms of JSON.
FENLOW_FUNCTION(152, fenlow_value_result, ValueToString, (fenlow_value* value, uint32_t how));
// 0 a plain value ("12px"), 1 or 3 JSON, 2 a list of JSON values. What can't be read becomes an error text.
FENLOW_FUNCTION(153, fenlow_value_result, ValueFromString,
                (fenlow_value* value, const char16_t* text, uint32_t length, uint32_t how));
// Calls the function in the value, with `self` as "this", which may hold nothing. A copy of a function that a script has
// given can be called later, until its page closes.
FENLOW_FUNCTION(154, fenlow_value_result, ValueInvoke,
                (const fenlow_value* value, fenlow_value* self, uint32_t count, const fenlow_value* arguments,
                 fenlow_value* out, const char16_t* url));
// Scripts can call it then. `release` may be null.
FENLOW_FUNCTION(155, fenlow_value_result, ValueNativeFunctorSet,
                (fenlow_value* value, fenlow_function call, fenlow_release release, void* tag));
FENLOW_FUNCTION(156, fenlow_bool, ValueIsNativeFunctor, (const fenlow_value* value));
FENLOW_EMPTY(157);
FENLOW_EMPTY(158);
FENLOW_EMPTY(159);
FENLOW_EMPTY(160);

// ---- Archives of resources, in memory that outlives them

// Null when the bytes are none, or have no item.
FENLOW_FUNCTION(161, fenlow_archive*, FenlowOpenArchive, (const void* bytes, uint32_t size));
FENLOW_FUNCTION(162, fenlow_bool, FenlowGetArchiveItem,
                (fenlow_archive* archive, const char16_t* path, const uint8_t** bytes, uint32_t* size));
FENLOW_FUNCTION(163, fenlow_bool, FenlowCloseArchive, (fenlow_archive* archive));

// ---- Notices, and the other tables

// Without a target, to every window. `handled` may be null.
FENLOW_FUNCTION(164, fenlow_result, FenlowFireEvent,
                (const struct fenlow_behavior_event* event, fenlow_bool later, fenlow_bool* handled));
FENLOW_FUNCTION(165, void*, FenlowGetCallbackParam, (fenlow_window window));
// The host's own callback gets both, on the window's thread, as FENLOW_POSTED. Never waits; answers 0.
FENLOW_FUNCTION(166, uintptr_t, FenlowPostCallback,
                (fenlow_window window, uintptr_t first, intptr_t second, uint32_t unused));
FENLOW_FUNCTION(167, const struct graphics_api_table*, FenlowGraphicsAPI, (void));
FENLOW_FUNCTION(168, const struct request_api_table*, FenlowRequestAPI, (void));
FENLOW_EMPTY(169);
FENLOW_EMPTY(170);
FENLOW_EMPTY(171);

// Drives a view without a window, by a record that begins with FENLOW_VIEW_…; on the thread that has created it.
FENLOW_FUNCTION(172, int32_t, FenlowProcX, (fenlow_window window, const void* record));

// ---- Names, native objects and script variables

// The number of a name: the same in the whole process.
FENLOW_FUNCTION(173, uint64_t, FenlowAtomValue, (const char* name));
FENLOW_FUNCTION(174, fenlow_bool, FenlowAtomNameCB, (uint64_t atom, fenlow_text_receiver receiver, void* parameter));
// Pages that this thread loads from now on see the object, under the name in its passport; strangers in frames don't.
FENLOW_FUNCTION(175, fenlow_bool, FenlowSetGlobalAsset, (fom_asset_t* asset));
FENLOW_FUNCTION(176, fenlow_result, FenlowGetElementAsset, (fenlow_element* element, uint64_t name, void** out));
// Without a window, for all pages that this thread loads from now on. Strangers in their frames don't get it: pages of
// other servers, and those in a sandbox.
FENLOW_FUNCTION(177, fenlow_result, FenlowSetVariable,
                (fenlow_window window, const char* name, const fenlow_value* value));
FENLOW_FUNCTION(178, fenlow_result, FenlowGetVariable, (fenlow_window window, const char* name, fenlow_value* out));
FENLOW_FUNCTION(179, fenlow_result, FenlowElementUnwrap, (const fenlow_value* value, fenlow_element** out));
FENLOW_FUNCTION(180, fenlow_result, FenlowElementWrap, (fenlow_value* out, fenlow_element* element));
FENLOW_FUNCTION(181, fenlow_result, FenlowNodeUnwrap, (const fenlow_value* value, fenlow_node** out));
FENLOW_FUNCTION(182, fenlow_result, FenlowNodeWrap, (fenlow_value* out, fenlow_node* node));
FENLOW_FUNCTION(183, fenlow_bool, FenlowReleaseGlobalAsset, (fom_asset_t* asset));

// ---- Commands, named in fenlow.h

FENLOW_FUNCTION(184, intptr_t, FenlowExec, (uint32_t command, uintptr_t first, uintptr_t second));
// −1 for an unknown command, −2 for an unknown window.
FENLOW_FUNCTION(185, intptr_t, FenlowWindowExec,
                (fenlow_window window, uint32_t command, uintptr_t first, uintptr_t second));

// ---- OpenGL and frames

// A function of OpenGL ES by its name.
FENLOW_TABLE_FUNCTION(186, void*, GLGetProcAddress, (const char* name));
// For elements with the behavior "glesarea". Their handlers hear of it as a behavior event with `first` as its code and
// `second` as its reason, and may use OpenGL until they return. Code 32 asks for a frame: what they draw is shown.
FENLOW_FUNCTION(187, fenlow_result, FenlowEGLSendEvent, (fenlow_element* element, uintptr_t first, uintptr_t second));
// The element gets this event every 16 ms, until nobody handles it.
FENLOW_FUNCTION(188, fenlow_result, FenlowRequestAnimationFrameEvent,
                (fenlow_element* element, uint32_t code, uintptr_t reason));
FENLOW_FUNCTION(189, fenlow_result, FenlowRequestPaint, (fenlow_element* element));

// clang-format on
