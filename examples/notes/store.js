// The notes and the settings, in a file that survives whatever happens to the program.
import { open } from "@storage";

const reason = error => error.message.replace("Storage error: ", "").trim();

function openFile() {
  try {
    const file = open(notesFile);
    file.root ??= {notes: [], lastId: 0, settings: {theme: "desktop", size: 15}};
    file.root.notes[0];  // read now: a disk may have lost the list
    return file;
  } catch (error) {
    const why = reason(error), isOpen = why.endsWith("is in use");
    Window.this.modal({
      type: isOpen ? "information" : "alert", caption: "Notes",
      content: isOpen ? "Your notes are open in another window." : `Your notes can’t be opened: ${why}. They are in ${notesFile}.`
    });
    Window.this.close();
    throw error;
  }
}

const file = openFile(), root = file.root;

export const notes = root.notes;
export const settings = root.settings;

// Whatever has been changed since the last time is safe when this returns nothing. Else it says why not; the changes are
// still here, and can be saved later.
export function save() {
  try {
    file.commit();
  } catch (error) {
    return reason(error);
  }
}

// What a disk has lost can't be read any more. All others can.
export function isReadable(note) {
  try {
    return typeof note.text == "string";
  } catch {
    return false;
  }
}

export function addNote(text = "") {
  const note = {id: ++root.lastId, text, tags: "", changed: new Date()};
  notes.unshift(note);
  return note;
}

export function removeNote(note) { notes.splice(notes.indexOf(note), 1); }

export const titleOf = note => note.text.trim().split("\n")[0] || "New note";
export const tagsOf = note => note.tags.split(",").map(tag => tag.trim()).filter(tag => tag);
export const allTags = () => [...new Set(notes.filter(isReadable).flatMap(tagsOf))].sort();
