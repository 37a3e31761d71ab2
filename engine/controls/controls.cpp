/*
 * Makes the controls known by name: register_controls() hands over one factory for each, and a
 * factory makes a new control whenever it is asked. One template serves them all, since they
 * differ here only in class and name. To add a control, include its header, because new needs the
 * complete class, and add a line with a name that isn't in the list yet.
 */
#include "controls/controls.h"

#include "controls/basic/buttons.h"
#include "controls/basic/checkable.h"
#include "controls/basic/column_resizer.h"
#include "controls/basic/drag_scrolling.h"
#include "controls/basic/expandable.h"
#include "controls/basic/hyperlink.h"
#include "controls/basic/label.h"
#include "controls/basic/marquee.h"
#include "controls/basic/output.h"
#include "controls/basic/progress.h"
#include "controls/basic/scroll_bar.h"
#include "controls/basic/slider.h"
#include "controls/dates/calendar.h"
#include "controls/dates/date_input.h"
#include "controls/dates/time_input.h"
#include "controls/editor/plain_text_editor.h"
#include "controls/files/file_thumbnail.h"
#include "controls/forms/file_input.h"
#include "controls/forms/form.h"
#include "controls/frames/frame.h"
#include "controls/frames/frame_set.h"
#include "controls/frames/navigation_history.h"
#include "controls/lists/checkmark_tree.h"
#include "controls/lists/drop_down.h"
#include "controls/lists/multiple_selection.h"
#include "controls/lists/virtual_list.h"
#include "controls/media/custom_video.h"
#include "controls/media/lottie.h"
#include "controls/media/video_control.h"
#include "controls/media/video_coordinator.h"
#include "controls/menus/menu.h"
#include "controls/menus/menu_bar.h"
#include "controls/menus/popup_menu.h"
#include "controls/printing/page_content.h"
#include "controls/printing/pager.h"
#include "controls/selection/selectable.h"
#include "controls/style_bag_control.h"
#include "controls/terminal/terminal_control.h"
#include "controls/text_input/masked_input.h"
#include "controls/text_input/numeric.h"
#include "controls/text_input/password.h"

namespace html::behavior {

namespace {

// Control has to derive from ctl, so that its pointer converts to the returned handle, and needs a
// constructor without arguments. The name goes to the inherited constructor, so this class adds no
// state of its own.
template <class Control>
class factory_of final : public ctl_factory {
public:
    using ctl_factory::ctl_factory;
    // The element goes unused: each call gives a fresh control with its starting values, so two
    // elements don't share a value or a drag. What depends on the element is read later, as
    // slider_ctl and calendar_ctl do in attached().
    tool::handle<ctl> create(element&) override { return new Control; }
};

}  // namespace

// Each call makes new factories for all the names, so a second one would register every name
// again. The factories are passed on as plain pointers, and none is kept here.
void register_controls() {
    register_ctl_factory(new factory_of<clickable>("clickable"));
    // button::name() returns the same word. The two are written separately, so a renaming has to
    // touch both.
    register_ctl_factory(new factory_of<button>("button"));
    // The string is the name that counts, not the class: checkbox is registered as "check".
    register_ctl_factory(new factory_of<checkbox>("check"));
    register_ctl_factory(new factory_of<radio>("radio"));
    // switch is a keyword of C++, so the class can't have the bare name that is registered.
    register_ctl_factory(new factory_of<switch_ctl>("switch"));
    register_ctl_factory(new factory_of<toggle>("toggle"));
    register_ctl_factory(new factory_of<label>("label"));
    register_ctl_factory(new factory_of<select_ctl>("select"));
    register_ctl_factory(new factory_of<select_multiple_ctl>("select-multiple"));
    register_ctl_factory(new factory_of<select_checkmarks_ctl>("select-checkmarks"));
    register_ctl_factory(new factory_of<select_switch_ctl>("select-switch"));
    register_ctl_factory(new factory_of<tree_ctl>("tree"));
    register_ctl_factory(new factory_of<tree_view_ctl>("tree-view"));
    register_ctl_factory(new factory_of<tree_checkmarks_ctl>("tree-checkmarks"));
    register_ctl_factory(new factory_of<dd_select_ctl>("dropdown-select"));
    register_ctl_factory(new factory_of<dd_multi_select_ctl>("dropdown-multi-select"));
    register_ctl_factory(new factory_of<masked_edit_ctl>("masked-edit"));
    // The same class serves a calendar on a page and one dropped down by a field; it finds out
    // from its parents which of them it is.
    register_ctl_factory(new factory_of<calendar_ctl>("calendar"));
    register_ctl_factory(new factory_of<date_ctl>("date"));
    register_ctl_factory(new factory_of<time_ctl>("time"));
    // Takes its direction from the type attribute or the class of the element, while the two names
    // after it belong to subclasses that fix it. The range, the steps and the events are the same
    // code for all three.
    register_ctl_factory(new factory_of<slider_ctl>("slider"));
    register_ctl_factory(new factory_of<hslider_ctl>("hslider"));
    register_ctl_factory(new factory_of<vslider_ctl>("vslider"));
    register_ctl_factory(new factory_of<progress_ctl>("progress"));
    register_ctl_factory(new factory_of<menu_bar_ctl>("menu-bar"));
    register_ctl_factory(new factory_of<menu_ctl>("menu"));
    register_ctl_factory(new factory_of<popup_menu_ctl>("popup-menu"));
    register_ctl_factory(new factory_of<popup_selector_ctl>("popup-selector"));
    register_ctl_factory(new factory_of<hyperlink_ctl>("hyperlink"));
    register_ctl_factory(new factory_of<lottie_ctl>("lottie"));
    register_ctl_factory(new factory_of<video_ctl>("video"));
    register_ctl_factory(new factory_of<custom_video_ctl>("custom-video"));
    register_ctl_factory(new factory_of<video_coordinator_ctl>("video-coordinator"));
    register_ctl_factory(new factory_of<swipe_ctl>("swipe"));
    register_ctl_factory(new factory_of<swipe_touch_ctl>("swipe-touch"));
    register_ctl_factory(new factory_of<scrollbar_ctl>("scroll-bar"));
    register_ctl_factory(new factory_of<marquee_ctl>("marquee"));
    register_ctl_factory(new factory_of<vlist_ctl>("virtual-list"));
    register_ctl_factory(new factory_of<output_ctl>("output"));
    register_ctl_factory(new factory_of<details_ctl>("details"));
    register_ctl_factory(new factory_of<expandable_ctl>("expandable-list"));
    register_ctl_factory(new factory_of<collapsible_ctl>("collapsible-list"));
    register_ctl_factory(new factory_of<frame_ctl>("frame"));
    register_ctl_factory(new factory_of<history_ctl>("history"));
    // The hyphen is part of the name only; an identifier in C++ can't hold one, so the class has
    // an underscore.
    register_ctl_factory(new factory_of<frame_set_ctl>("frame-set"));
    register_ctl_factory(new factory_of<form_ctl>("form"));
    register_ctl_factory(new factory_of<file_input_ctl>("file-input"));
    register_ctl_factory(new factory_of<style_bag_ctl>("style-bag"));
    register_ctl_factory(new factory_of<pager_ctl>("pager"));
    register_ctl_factory(new factory_of<page_box_ctl>("page-box"));
    register_ctl_factory(new factory_of<page_content_box_ctl>("page-content-box"));
    register_ctl_factory(new factory_of<edit_ctl>("edit"));
    register_ctl_factory(new factory_of<password_ctl>("password"));
    register_ctl_factory(new factory_of<textarea_ctl>("textarea"));
    // Name and class differ altogether here: look for "selectable" to find where it is asked for
    // by name.
    register_ctl_factory(new factory_of<html_selection_ctl>("selectable"));
    register_ctl_factory(new factory_of<htmlarea_ctl>("htmlarea"));
    register_ctl_factory(new factory_of<terminal_ctl>("terminal"));
    register_ctl_factory(new factory_of<column_resizer>("column-resizer"));
    // The template asks only for a ctl that can be made without arguments; the ending _ctl of
    // other classes plays no part.
    register_ctl_factory(new factory_of<file_icon>("file-icon"));
    register_ctl_factory(new factory_of<shell_icon>("shell-icon"));
    register_ctl_factory(new factory_of<file_thumbnail>("file-thumbnail"));
    register_ctl_factory(new factory_of<plaintext_ctl>("plaintext"));
    register_ctl_factory(new factory_of<numeric_ctl>("number"));
    register_ctl_factory(new factory_of<integer_ctl>("integer"));
    register_ctl_factory(new factory_of<decimal_ctl>("decimal"));
}

}  // namespace html::behavior
