/*
 * Joins both directions of data exchange on one connection. What this program owns is returned as
 * the object itself; for another owner, its list of targets is read at once and wrapped in an
 * object that fetches the bytes of a format later. The listener feeds events to the owning side
 * first and then to the reading side. The wrapped clipboard is kept until XFixes reports a new
 * owner, so getters first take in such news before they trust what is kept.
 */
#include "platform/exchange/x11_selections.h"

#include "platform/exchange/x11_formats.h"

#include <algorithm>

namespace x11 {

class offered_data final : public tool::resource_x<offered_data, wing::exchange_data> {
public:
    offered_data(selections& s, Atom selection, tool::slice<unsigned long> targets, Time time)
        : selections_(&s), selection_(selection), owner_(find_owner()), time_(time) {
        // The order of data_formats decides: the first format on offer for a kind is taken, and
        // later ones of that kind are passed over.
        for (const data_format& f : data_formats) {
            const Atom target = s.connection_.atom(f.name);
            if (has(f.kind) || !std::ranges::count(targets, target)) continue;
            set(f.kind, {});
            formats_.push_back(&f);
        }
    }
    bool is_remote() const override { return true; }

private:
    tool::array<tool::byte> fetch(wing::data_kind kind) override {
        selections* const s = selections_.get();
        // The targets were those of one owner. Under another window they may no longer hold, so
        // nothing is fetched.
        if (!s || find_owner() != owner_) return {};
        // The kind must be one that the constructor has set, since the result of the search is
        // used unchecked.
        const data_format& format = **std::ranges::find(formats_, kind, &data_format::kind);
        const tool::array<tool::byte> data = s->reader.read(selection_, s->connection_.atom(format.name), time_);
        return data.is_empty() ? tool::array<tool::byte>() : decode(format, data);
    }

    // Needs living selections; fetch() checks that before it calls.
    Window find_owner() const { return x().XGetSelectionOwner(selections_.get()->connection_.display, selection_); }

    // These two must stay declared before owner_, whose initializer calls find_owner() and reads
    // both.
    const tool::weak_handle<selections> selections_;
    const Atom selection_;
    const Window owner_;
    const Time time_;
    std::vector<const data_format*> formats_;  // the best one for each kind
};

selections::selections(connection& c) : owner(c), reader(c, owner), connection_(c) {
    c.watch_selection(owner.window(), c.atoms.CLIPBOARD);
    // The listener may outlive this object, so it holds a weak handle and then declines events.
    c.add_listener([self = tool::weak_handle<selections>(this)](XEvent& e) {
        selections* const s = self.get();
        return s && s->handle(e);
    });
}

bool selections::handle(XEvent& e) {
    if (e.type == connection_.fixes_events + XFixesSelectionNotify && e.xany.window == owner.window()) {
        clipboard_ = nullptr;
        return true;
    }
    return owner.handle(e) || reader.handle(e);
}

bool selections::put_on_clipboard(tool::handle<wing::exchange_data> data) {
    return owner.take(connection_.atoms.CLIPBOARD, std::move(data));
}

tool::handle<wing::exchange_data> selections::get_clipboard() {
    const Atom clipboard = connection_.atoms.CLIPBOARD;
    look_for_new_owner();
    if (wing::exchange_data* own = owner.data_of(clipboard)) return own;
    // A null answer isn't remembered: the next call asks again.
    if (!clipboard_) clipboard_ = ask_owner(clipboard);
    return clipboard_;
}

tool::handle<wing::exchange_data> selections::get_marked() {
    look_for_new_owner();
    // Nothing is kept here, because the constructor watches the clipboard alone and a new owner of
    // this selection would go unnoticed.
    wing::exchange_data* own = owner.data_of(XA_PRIMARY);
    return own ? own : ask_owner(XA_PRIMARY);
}

tool::handle<wing::exchange_data> selections::ask_owner(Atom selection) {
    if (!x().XGetSelectionOwner(connection_.display, selection)) return nullptr;
    const std::vector<unsigned long> targets = reader.read_targets(selection);
    return targets.empty() ? nullptr : offer(selection, {targets.data(), targets.size()});
}

tool::handle<wing::exchange_data> selections::offer(Atom selection, tool::slice<unsigned long> targets, Time time) {
    return new offered_data(*this, selection, targets, time);
}

// The news may have come, and wait for the next pump.
void selections::look_for_new_owner() {
    // After the round trip, events that the server had sent before are in the queue; false keeps
    // them there.
    x().XSync(connection_.display, false);
    static constexpr auto is_news = [](Display*, XEvent* e, XPointer self) -> int {
        const auto* s = reinterpret_cast<const selections*>(self);
        return e->xany.window == s->owner.window() &&
               (e->type == SelectionClear || e->type == s->connection_.fixes_events + XFixesSelectionNotify);
    };
    XEvent e;
    while (x().XCheckIfEvent(connection_.display, &e, is_news, reinterpret_cast<XPointer>(this))) handle(e);
    connection_.touch();
}

}  // namespace x11
