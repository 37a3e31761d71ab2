// The notes and the settings, in a file that survives whatever happens to the program.
import { open } from "@storage";

const file = open(notesFile);
const root = file.root ??= {notes: [], lastId: 0, settings: {theme: "desktop", size: 15}};

export const notes = root.notes;
export const settings = root.settings;

// Whatever has been changed since the last time is safe when this returns.
export function save() { file.commit(); }

export function addNote(text = "") {
  const note = {id: ++root.lastId, text, tags: "", changed: new Date()};
  notes.unshift(note);
  return note;
}

export function removeNote(note) { notes.splice(notes.indexOf(note), 1); }

export const titleOf = note => note.text.trim().split("\n")[0] || "New note";
export const tagsOf = note => note.tags.split(",").map(tag => tag.trim()).filter(tag => tag);
export const allTags = () => [...new Set(notes.flatMap(tagsOf))].sort();
