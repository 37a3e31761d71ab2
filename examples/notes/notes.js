import { fs } from "@sys";
import { decode } from "@fenlow";
import { addNote, allTags, isReadable, notes, removeNote, save, settings, tagsOf, titleOf } from "./store.js";

const $ = selector => document.querySelector(selector);

// Whatever reads one of these is rendered again when it changes.
const search = Reactor.signal(""), tag = Reactor.signal("");
const current = Reactor.signal(notes.find(isReadable) ?? addNote("Welcome\nWrite here. What you write is kept as you type."));
const version = Reactor.signal(0);  // of what the list shows

// ---- The list

function isWanted(note) {
  return isReadable(note) && (!tag.value || tagsOf(note).includes(tag.value)) &&
         (note.text + note.tags).toLowerCase().includes(search.value.toLowerCase());
}

// Arrow keys look through the notes, and stay in the list; the mouse and Enter go on to the text.
function List() {
  version.value;
  const found = notes.filter(isWanted), lost = notes.filter(note => !isReadable(note)).length;
  const choose = function (event) {
    open(notes.find(note => isReadable(note) && note.id == this.value));
    if (event.reason == 0) write();
  };
  return <select id="list" size="2" aria-label="Notes" value={current.value.id} onchange={choose}
                 onkeydown={event => event.code == "Enter" && write()}>
    {found.map(note =>
      <option key={note.id} value={note.id}>
        <b>{titleOf(note)}</b>
        <small>{note.changed.toLocaleDateString(undefined, {dateStyle: "medium"})}</small>
      </option>)}
    {!found.length && <option disabled>No such note</option>}
    {lost > 0 && <option disabled>{lost} more can’t be read: the disk has damaged them</option>}
  </select>;
}

function Tags() {
  version.value;
  return <select id="tag" aria-label="Tag" value={tag.value} onchange={function () { tag.value = this.value; }}>
    <option value="">All tags</option>
    {allTags().map(name => <option value={name}>{name}</option>)}
  </select>;
}

function Search() {
  const follow = field => { search.value = field.value; };
  const openFirst = function (event) {
    if (event.code != "Enter") return false;
    follow(this);
    const found = notes.find(isWanted);
    if (found) show(found);
    return !!found;
  };
  return <input id="search" type="search" placeholder="Search" onkeydown={openFirst}
                oninput={function () { follow(this); }}/>;
}

// ---- The note

function Editor() {
  const note = current.value;
  return <section id="editor">
    <textarea id="text" aria-label="Note" key={note.id} value={note.text} oninput={function () { change(note, {text: this.value}); }}/>
    <div>
      <input id="tags" key={note.id} value={note.tags} placeholder="Tags, with commas between them"
             oninput={function () { change(note, {tags: this.value}); }}/>
      <output id="state" aria-live={problem ? "assertive" : "off"}>{problem ? `Not saved: ${problem}` : "Saved"}</output>
    </div>
  </section>;
}

let waiting = 0, problem;

// The window takes the page's title once, when that has been read.
function tellTitle() {
  $("title").textContent = Window.this.caption = (problem ? "Not saved: " : "") + titleOf(current.value) + " – Notes";
}

// What was typed last may still be on its way when another note is opened.
function change(note, what) {
  Object.assign(note, what, {changed: new Date()});
  ++version.value;
  tellTitle();
  if (!problem) $("#state").value = "…";
  waiting ||= setTimeout(keep, 500);  // also while people go on typing
}

// "Saved" is shown once the file has everything. Until then people see why it hasn't, and it is tried again.
function keep() {
  clearTimeout(waiting);
  waiting = 0;
  const before = problem;
  problem = save();
  $("#state").setAttribute("aria-live", problem ? "assertive" : "off");
  $("#state").value = problem ? `Not saved: ${problem}` : "Saved";
  $("#state").classList.toggle("problem", !!problem);
  if (problem) waiting = setTimeout(keep, 2000);
  if (problem != before) tellTitle();
}

function open(note) {
  keep();
  current.value = note;
  tellTitle();
}

function write() {
  document.post(() => $("#text").focus());  // once it has been rendered
  return true;
}

function show(note) {
  open(note);
  write();
}

// ---- Commands

function create(text) {
  show(addNote(text));
  ++version.value;
}

function copy() {
  const {text} = current.value, [title, ...rest] = text.split("\n");
  const html = <article><h1>{title}</h1>{rest.filter(line => line.trim()).map(line => <p>{line}</p>)}</article>;
  Clipboard.write({text, html: Element.create(html).outerHTML});
}

function remove() {
  const note = current.value;
  const answer = Window.this.modal({
    type: "question", caption: "Notes", content: `Delete “${titleOf(note)}”?`,
    buttons: [{id: "delete", text: "Delete", role: "default-button"}, {id: "cancel", text: "Cancel", role: "cancel-button"}]
  });
  if (answer != "delete") return;
  removeNote(note);
  ++version.value;
  show(notes.find(isReadable) ?? addNote());
}

function applySettings() {
  settings.theme == "desktop" ? document.removeAttribute("theme") : document.setAttribute("theme", settings.theme);
  document.style.fontSize = settings.size + "px";
}

function openSettings() {
  const apply = what => { Object.assign(settings, what); applySettings(); keep(); };
  new Window({url: "settings.html", parent: Window.this, alignment: -5, parameters: {settings, apply}});
}

const commands = {
  new: () => create(), copy, delete: remove, quit: () => Window.this.close(), settings: openSettings,
  search: () => { $("#search").focus(); $("#search").edit.selectAll(); }
};
document.on("click", "menu li[name]", (event, item) => { commands[item.getAttribute("name")](); });

// Text files become notes.
for (const name of ["dragaccept", "drag"]) document.on(name, () => true);
document.on("drop", event => {
  for (const address of event.data.file ?? []) create(decode(fs.sync.readFile(URL.toPath(address))));
  return true;
});

document.on("closerequest", event => {
  keep();
  const answer = problem && Window.this.modal({
    type: "question", caption: "Notes", content: `What you wrote last can’t be saved: ${problem}. Close all the same?`,
    buttons: [{id: "stay", text: "Don’t close"}, {id: "close", text: "Close without saving"}]
  });
  if (problem && answer != "close") event.preventDefault();
});

applySettings();
tellTitle();
$("main").content([
  <section id="side">
    <div><Search/><Tags/></div>
    <List/>
  </section>,
  <Editor/>
]);
$("#text").focus();
