// import { open } from "@storage"
#include "foundation/scope.h"
#include "platform/engine_options.h"
#include "script/script_runtime.h"
#include "tests/script/script_page.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

// A file that isn't there reads as an empty string: inserting its unopened buffer adds nothing,
// and no error is raised. LeavesOtherFilesAlone leans on this when it compares the bytes before
// and after for a file that doesn't exist yet.
std::string content_of(const std::string& file) { return (std::ostringstream() << std::ifstream(file).rdbuf()).str(); }

// Each test has a folder of its own, so no database is shared between tests. The members are
// initialised in the order they stand in: `file` needs `folder`, and `markup` needs `file`, so
// they can't be moved past each other. What `again` does is the core of most tests: it closes the
// database and opens the file once more, so that values read after it come from the disk and not
// from the objects a script still holds.
struct Storage : testing::Test {
    const std::string folder = [] {
        // In memory where that can be: each commit waits for the disk.
        const bool has_memory = std::filesystem::is_directory("/dev/shm");
        // The six X are overwritten in place by mkdtemp with letters that make the name unique, so
        // it needs a string that may be written to.
        std::string made = (has_memory ? "/dev/shm/" : testing::TempDir()) + "storage.XXXXXX";
        return std::string(::mkdtemp(made.data()));
    }();
    // Only a name so far. The file comes into being when a script opens it, and some tests check
    // that it doesn't.
    const std::string file = folder + "/a.db";
    // Pages are locals of the test's body and so are gone before this runs, their databases with
    // them. Nothing is open in the folder when it is removed.
    ~Storage() override { std::filesystem::remove_all(folder); }

    // Its scripts have `open` and `file`, and `again(key)` opens the file anew.
    const std::string markup =
        "<script type=module>import { open } from '@storage'; globalThis.open = open; globalThis.file = '" + file +
        "'; globalThis.again = key => { if (globalThis.db) db.close(); return globalThis.db = open(file, true, key); }"
        "</script>";
};

TEST_F(Storage, KeepsEveryKindOfValue) {
    tests::script_page page(markup);
    // All is written in the first row and read back in the second from the reopened file. The 17
    // names include `missing`, whose value is undefined, as well as the empty name and one that
    // begins with a control character. The list has a hole at 1, which still counts for its length
    // of 3, and a text of 9000 letters.
    page.expect({
        {"again().root = {int: 7, real: 0.5, zero: -0, yes: true, none: null, missing: undefined, text: 'Zoë 😀', "
         "lone: '\\ud800', empty: '', marked: '\\u0000a', big: -(2n ** 63n), date: new Date(-1), bytes: new "
         "Uint8Array([1, 2]), 'no bytes': new ArrayBuffer(0), list: [1, , 'x'.repeat(9000)], '': 5, '\\u0001n': 6}; 1",
         "1"},
        {"r = again().root; Object.keys(r).length", "17"},
        {"[r.int, r.real, Object.is(r.zero, -0), r.yes, r.none, r.missing, r.text].join()", "7,0.5,true,true,,,Zoë 😀"},
        {"[r.lone == '\\ud800', r.empty === '', r.marked == '\\u0000a', r.big == -(2n ** 63n), +r.date].join()",
         "true,true,true,true,-1"},
        {"[new Uint8Array(r.bytes), r['no bytes'].byteLength, r.list.length, r.list[1], r.list[2].length].join('|')",
         "1,2|0|3||9000"},
        {"[r[''], r['\\u0001n']].join()", "5,6"},
    });
    EXPECT_EQ(page.take_messages(), "");
    // What has no stored form is left out, and said.
    page.expect(
        {{"db.root = [{f() {}, map: new Map, huge: 2n ** 64n, element: document.body, never: new Date(NaN), ok: 1}, "
          "Symbol()]; JSON.stringify(again().root)",
          R"([{"ok":1},null])"}});
    // Taken after the rows, as both saving and reading again happen in them. A name appears for
    // each value that was dropped; the Symbol is an item of the list, so it is named by its place,
    // [1], and is null when read.
    const std::string said = page.take_messages();
    for (const char* name : {"\"f\"", "\"map\"", "\"huge\"", "\"element\"", "\"never\"", "\"[1]\""})
        EXPECT_NE(said.find(name), std::string::npos) << said;
}

TEST_F(Storage, KeepsWhatScriptsChange) {
    // Stands before the page, whose second script imports the file functions that the random
    // changes need.
    const tool::auto_state features(platform::options().script_features, platform::engine_options::files);
    tests::script_page page(markup +
                            "<script type=module>import { fs } from '@sys'; globalThis.fs = fs.sync;</script>");
    page.eval(content_of(SOURCE_FOLDER "/tests/script/storage/random_changes.js").c_str());
    // The outcome lands in `said`: 'fine', or the error of the step that failed. The 1 at the end
    // makes the result of the evaluation a number rather than a promise.
    page.eval("randomChanges(open, fs, [file, file + '2'], {steps: 1500}).then(() => said = 'fine', e => said = e); 1");
    // The changes run in a promise, so `said` has no value to compare until this has let them
    // finish.
    page.settle();
    // The second row compares sizes: an object that came from the storage packs to as many bytes
    // as a plain one with the same content, so nothing of the storage gets into the packed form.
    page.expect({{"said", "fine"},
                 {"again().root = {a: {b: 1}}; new BJSON().pack(again().root.a).byteLength == new BJSON().pack({b: "
                  "1}).byteLength",
                  "true"}});
    EXPECT_EQ(page.take_messages(), "");
}

TEST_F(Storage, MakesItsFolder) {
    // Neither a.db.d nor e within it exists, so opening has to make two levels of folders before
    // the file.
    tests::script_page(markup).expect({{"open(file + '.d/e/b.db').close()", "true"}});
    EXPECT_TRUE(std::filesystem::exists(file + ".d/e/b.db"));
}

TEST_F(Storage, KnowsClassesAgain) {
    tests::script_page page(markup);
    // A class is registered with one opened database, not with the file: after `again` the object
    // is no Spot until registerClass is called anew. The frozen row reads `x` only after the
    // object is frozen, so filling it from the file has to work even then. Map is refused because
    // it is built in.
    page.expect({
        {"Spot = class Spot { constructor(x) { this.x = x } }; again().root = {p: new Spot(3)}; 1", "1"},
        {"again().root.p instanceof Spot", "false"},
        {"again().registerClass(Spot); db.root.p instanceof Spot", "true"},  // before anything has touched it
        {"db.root.p.x", "3"},
        {"Object.freeze(again().root.p).x", "3"},
        {"db.registerClass(Map)", "TypeError: reference to user defined class expected"},
    });
}

TEST_F(Storage, FindsObjectsByKeys) {
    tests::script_page page(markup);
    // `one` holds a single object for a key, `many` a list for it, with the latest first: 'odd'
    // gives 7,5,3,1, so its item 2 is the object 3. A taken key in `one` keeps its object and
    // answers false unless the third argument is true. Selecting from 3 to 7 with true, true,
    // false goes upwards, with 3 and without 7; selecting from null to 2 with false goes down from
    // 2. Key 3 is deleted before the loop over `one`, since its object has 'new' as `i` and the
    // loop deletes by that.
    page.expect({
        {"again().createIndex('text')", "TypeError: invalid Index type"},
        {"one = db.createIndex('integer'); many = db.createIndex('string', false); db.root = {one, many}; "
         "for (let i = 0; i < 9; i++) { one.set(i, {i}); many.set(i % 2 ? 'odd' : 'even', one.get(i)); }; one.length",
         "9"},
        {"one = again().root.one; many = db.root.many; [one.unique, one.type, many.unique, many.type].join()",
         "true,integer,false,string"},
        {"one === db.root.one && one.get(3) === many.get('odd')[2]", "true"},
        {"[one.get(5).i, one.get(9), many.get('odd').map(o => o.i), many.get('none').length].join('|')",
         "5||7,5,3,1|0"},
        {"[one.set(3, {i: 'new'}), one.get(3).i, one.set(3, {i: 'new'}, true), one.get(3).i].join()",
         "false,3,true,new"},
        {"[...one.select(3, 7, true, true, false)].map(o => o.i).join()", "new,4,5,6"},
        {"[...one.select(null, 2, false)].map(o => o.i).join()", "2,1,0"},
        {"JSON.stringify(one.select(8).next())", R"({"value":{"i":8},"done":false})"},
        {"[one.delete(3), one.delete(3), many.delete('odd', one.get(5)), many.get('odd').length].join()",
         "true,false,true,3"},
        {"for (const o of one) one.delete(o.i); one.length", "0"},
        {"one.set(1, [])", "TypeError: index can contain only plain objects"},
        {"one.delete()", "TypeError: no key to delete"},
        // Numbers fit where they keep their value.
        {"real = db.createIndex('float'); long = db.createIndex('long'); [real.set(1, {}), real.set(0.5, {}), "
         "long.set(2 ** 40, {}), long.set(1n, {}), one.set(2n, {})].join()",
         "true,true,true,true,true"},
    });
    // Empties the messages too, so that the four expected below come from the next rows alone.
    EXPECT_EQ(page.take_messages(), "");
    // A key of the wrong type makes `set` answer false and `get` undefined, which joins as
    // nothing, and the reason goes to the messages. From `select` the same mistake is an
    // exception.
    page.expect(
        {{"[one.set(0.5, {}), one.set('1', {}), one.get('1'), many.delete('odd')].join()", "false,false,,false"},
         {"one.select('1')", "InternalError: Storage error: Type of the key doesn't match index type\n"}});
    // Three lines for the two `set` and the `get`, and one for deleting from `many` without saying
    // which object. The text of `select` isn't here, as its exception has carried it.
    EXPECT_EQ(page.take_messages(),
              "Storage error: Type of the key doesn't match index type\n"
              "Storage error: Type of the key doesn't match index type\n"
              "Storage error: Type of the key doesn't match index type\n"
              "Storage error: Associated object should be specified to perform remove from non-unique index\n");
}

// A row of a list and its listener hold each other, and the listener holds what the row shows.
TEST_F(Storage, KeepsWhatOnlyGarbageHas) {
    tests::script_page page(markup);
    // Each round drops fifty rows that are reachable only from themselves and that lead to the
    // notes, so counting references never frees them; it takes the cycle collector. The 20000
    // objects give it cause to run while the notes are still wanted by the list. Then one note is
    // added, and all are counted by reading their texts.
    page.eval(R"(
        again().root = {notes: Array.from({length: 50}, (_, i) => ({text: 'note ' + i}))};
        db.commit();
        const count = () => db.root.notes.filter(n => String(n.text).startsWith('note')).length, counts = [];
        for (let round = 0; round < 5; ++round) {
          for (const note of db.root.notes) { const row = {click: () => [row, note]}; }
          const work = [];
          for (let i = 0; i < 20000; ++i) work.push({other: i});
          db.root.notes.push({text: 'note'});
          db.commit();
          counts.push(count());
        })");
    // Fifty notes and one more for each of the five rounds. The second row reads them from the
    // reopened file, to see that what was saved is whole as well.
    page.expect({{"counts.join()", "51,52,53,54,55"},
                 {"again(); [count(), JSON.stringify(db.root.notes[3])].join()", "55,{\"text\":\"note 3\"}"}});
    EXPECT_EQ(page.take_messages(), "");
}

TEST_F(Storage, LeavesWholeObjectsWhenItCloses) {
    tests::script_page page(markup);
    constexpr char closed[] = "InternalError: Storage error: Database not opened\n";
    // When the database closes, `r` has been fetched but nothing below it was read. Its parts must
    // still be there, and take changes, without the file: 5, 6, the list 1,2 and then nothing for
    // the root of the closed database. Indexes and walks do need it and throw. Later a getter
    // closes the database in the midst of saving, which is refused; `tries` lets it do so once
    // only. The last row stores `r` in the file opened anew, with the 5 that was set while it was
    // closed.
    page.expect({
        {"again().root = {a: {b: {n: 2}}, list: [1]}; db.createIndex('integer').set(1, db.root); 1", "1"},
        {"r = again().root; i = db.createIndex('integer'); walk = i.select(); db.close()", "true"},
        {"r.a.b.n = 5; r.c = 6; r.list.push(2); [r.a.b.n, r.c, r.list, db.root].join()", "5,6,1,2,"},
        {"db.commit()", closed},
        {"db.root = {}", closed},
        {"i.get(1)", closed},
        {"walk.next()", closed},
        {"db = open(file); tries = 0; db.root = {get a() { if (!tries++) db.close(); }, r}; db.commit()",
         "InternalError: Storage error: The database is in use\n"},
        {"db.root = r; db.commit(); again().root.a.b.n", "5"},
    });
    EXPECT_EQ(page.take_messages(), "");
}

TEST_F(Storage, SharesObjectsWithOthers) {
    {
        // The inner block ends this page before the next one opens the same two files, which are
        // refused while somebody has them open.
        tests::script_page page(markup);
        // An object in two databases is one object for scripts, and a change goes to those that
        // are open: 'Coffee' is set while both are and reaches both files, 'Cream' comes after the
        // copy was closed and reaches the first only. Hence the copy still has 'Milk'. The rows
        // build on each other, as each takes notes from lists that the rows before have left, so
        // their order matters.
        page.expect({
            {"again().root = {notes: [{text: 'Tea', tags: ['hot']}, {text: 'Milk', tags: ['cold']}]}; again(); "
             "copy = open(file + '2'); copy.root = {notes: db.root.notes}; copy.commit(); db.root.notes[0].text = "
             "'Coffee'; copy.close(); db.root.notes[1].text = 'Cream'; again().root.notes.map(n => n.text).join()",
             "Coffee,Cream"},
            {"copy = open(file + '2'); copy.root.notes.map(n => n.text).join()", "Coffee,Milk"},
            // Nobody has read its tags when the first one closes.
            {"copy.root.notes.push(db.root.notes.pop()); db.close(); copy.close(); copy = open(file + '2'); "
             "copy.root.notes[2].tags[0]",
             "cold"},
            // An index belongs to whoever is still open.
            {"copy.root.index = again().createIndex('string'); copy.root.index.set('a', {n: 1}); copy.commit(); "
             "copy.root.index.set('b', {n: 2}); db.close(); copy.root.index.set('c', {n: 3}); copy.close(); "
             "copy = open(file + '2'); [...copy.root.index].map(o => o.n).join()",
             "1,2,3"},
            {"all = copy.root; copy.close(); copy = open(file + '3'); copy.root = all; all.index.get('c').n = 4; "
             "copy.commit(); all.index.delete('a'); copy.close(); copy = open(file + '3'); "
             "[...copy.root.index].map(o => o.n).join()",
             "2,4"},
            {"copy.close(); copy = open(file + '2', false); again().root.notes.push(copy.root.notes[0]); "
             "copy.root.notes[0].text = 'Cocoa'; copy.close(); again().root.notes.pop().text",
             "Cocoa"},
            {"copy = open(file + '2'); 1", "1"},
            // The page closes both.
            {"again(); copy.root.notes.push(db.root.notes.pop()); 1", "1"},
        });
        EXPECT_EQ(page.take_messages(), "");
    }
    // The first file has lost its last note to the copy, whose list had three and now has a
    // fourth, at 3. Its tags were never read before the move, so 'hot' shows that they were
    // brought along when the page closed.
    tests::script_page(markup).expect(
        {{"[again().root.notes.length, open(file + '2').root.notes[3].tags[0]].join()", "0,hot"}});
}

// An error says so.
TEST_F(Storage, SavesTheRestOfWhatCantBeSaved) {
    constexpr char fails[] = "TypeError: cannot read property 'name' of undefined";
    {
        tests::script_page page(markup);
        // The getter of `odd` throws as soon as it is read for saving, since `this.file` is
        // undefined. A close that fails leaves the database open: the next row goes on with the
        // same `db`, takes `odd` out and commits. A name of 1022 bytes is one too long, and the
        // message quotes its first 40 letters.
        page.expect({
            {"again().root = {notes: []}; odd = {get title() { return this.file.name; }}; db.root.notes.push(odd); "
             "db.root.n = 1; db.commit()",
             fails},
            {"db.close()", fails},
            {"db.root.notes.pop(); db.root.n = 2; db.commit(); again().root.n", "2"},
            {"db.root.address = {['n'.repeat(1022)]: 1, ok: 1}; db.commit()",
             ("InternalError: Storage error: a name has more than 1021 bytes: " + std::string(40, 'n') + "…\n")
                 .c_str()},
            {"db.root.notes.push(odd, 3); 1", "1"},
        });
    }
    // The page before has ended with `odd` in the list again, and nobody was there to catch an
    // error. `odd` is stored without its title, while the 3 behind it, `n` and the short name in
    // `address` are all kept.
    tests::script_page(markup).expect(
        {{"JSON.stringify(again().root)", R"({"notes":[{},3],"n":2,"address":{"ok":1}})"}});
}

// Nobody tells when dates and buffers change.
TEST_F(Storage, SavesDatesAndBuffersThatChangeInPlace) {
    tests::script_page page(markup);
    // Calling setTime or writing to a buffer sets no property of a stored object, so commit and
    // close have to find the change for themselves. In the second row the root is let go while
    // `date` is held: reading it again must lead to that same date, with its 6. The last row
    // changes the date once after the commit and once more before closing, and 7 is what counts.
    page.expect({
        {"again().root = {date: new Date(0), list: [new Uint8Array(2)]}; db.commit(); db.root.date.setTime(5); "
         "new Uint8Array(db.root.list[0])[1] = 7; r = again().root; [+r.date, new Uint8Array(r.list[0])].join()",
         "5,0,7"},
        // The object may be gone by then, and be read again.
        {"date = r.date; bytes = new Uint8Array(r.list[0]); r = null; date.setTime(6); bytes[0] = 8; +db.root.date",
         "6"},
        {"db.commit(); date.setTime(7); r = again().root; [+r.date, new Uint8Array(r.list[0])].join()", "7,8,7"},
    });
}

TEST_F(Storage, ReusesTheSpaceOfWhatWasReplaced) {
    tests::script_page page(markup);
    // `kept` and the walk are fetched before the root is replaced twenty times. They have to
    // outlast that, so their space may not be given away while a script holds them. The walk has
    // already handed out 0, which leaves 1 to 4 behind the 1 of `kept.n`.
    page.expect({
        {"again().root = {kept: {n: 1}, index: db.createIndex('integer')}; kept = db.root.kept; "
         "for (let i = 0; i < 5; i++) db.root.index.set(i, {i}); walk = db.root.index.select(); walk.next().value.i",
         "0"},
        {"for (let i = 0; i < 20; i++) { db.root = {i, data: new ArrayBuffer(1e6)}; db.commit(); }; db.root.i", "19"},
        // What scripts hold is still there, though the root doesn't lead to it any more.
        {"[kept.n, ...walk].map(o => o.i ?? o).join()", "1,1,2,3,4"},
        {"db.root.kept = kept; again().root.kept.n", "1"},
    });
    // Twenty buffers of a million bytes each were stored in turn, 20 MB in all. The limit has room
    // for three at most, so the space of replaced ones must have been used again.
    EXPECT_LT(std::filesystem::file_size(file), 3'500'000u);
}

TEST_F(Storage, RefusesListsOfHoles) {
    tests::script_page page(markup);
    constexpr char refused[] =
        "InternalError: Storage error: a list has over a million holes; use an object for numbers so far apart\n";
    // 4e9 is still a valid index of a list, being less than 2 to the power of 32, so one item
    // makes a list of 4000000001. Closing is refused like the commit and leaves the database open
    // for the row that puts an object in the list's place, where 4e9 is a mere name.
    page.expect({
        {"again().root = {byId: [], text: 'a'}; db.root.byId[4e9] = {n: 1}; db.commit()", refused},
        {"db.close()", refused},
        {"db.root.byId = {4e9: {n: 1}}; db.commit(); again().root.byId[4e9].n", "1"},
    });
}

// As folders do that are synchronised.
TEST_F(Storage, SaysThatItsFileWasReplaced) {
    tests::script_page page(markup);
    page.expect({{"again().root = {n: 1}; db.commit()", ""}});
    std::filesystem::copy_file(file, file + "2");
    // The path now leads to another file with the same bytes, while the database still has the
    // first one open. Comparing contents wouldn't tell them apart.
    std::filesystem::rename(file + "2", file);
    constexpr char replaced[] =
        "InternalError: Storage error: The database file was removed, or replaced by another one\n";
    // The change can't be saved, yet it isn't lost to the script: `r` still has its 2, whereas the
    // file that has taken the place gives 1.
    page.expect({{"r = db.root; r.n = 2; db.commit()", replaced},
                 {"db.close()", replaced},
                 {"db = open(file); [db.root.n, r.n].join()", "1,2"}});
}

// Nobody holds the list between two steps. Read again each time, it would take seconds.
TEST_F(Storage, ReadsAListOnce) {
    tests::script_page page(markup);
    // Both the list and the loop have 4000 steps, so reading the whole list at each would come to
    // 16 million items. One reading stays far below the second allowed here.
    page.expect(
        {{"again().root = {list: Array.from({length: 4000}, (_, n) => ({n}))}; again(); start = Date.now();"
          "for (let i = 0; i < 4000; ++i) db.root.list[i].n; Date.now() - start < 1000",
          "true"}});
}

TEST_F(Storage, SavesWhenThePageCloses) {
    // Nobody holds the storage itself, and nobody commits.
    {
        // The page lives until the end of this statement, and its going is what saves. The root of
        // the second file is null, as a new database has none.
        tests::script_page(markup).expect(
            {{"open(file).root = {n: 1, date: new Date(0)}; r = open(file + '2').root", "null"}});
    }
    {
        // Here the database is held, but the date was changed in place, so the closing page must
        // notice that without being told.
        tests::script_page(markup).expect({{"globalThis.db = open(file); db.root.date.setTime(5)", "5"}});
    }
    EXPECT_FALSE(qjs::runtime::existing()) << "what was read goes with the page";
    tests::script_page page(markup);
    // Only `r` is kept, not what `open` returned, and still the second `open` finds the file in
    // use: an object that was read keeps its database open.
    page.expect(
        {{"r = open(file).root; [r.n, +r.date].join()", "1,5"},
         {"r.n = 2; open(file)",
          "InternalError: Storage error: Failed to create database file: this program or another one has it open, "
          "so it is in use\n"}});
}

// The application of examples/notes tells by the message what has happened.
TEST_F(Storage, TellsApplicationsThatAFileIsInUse) {
    // The lines written first stand in for what the application's own window would give: `modal`
    // notes the text of the message instead of showing it, and `close` does nothing. The stream is
    // closed at the end of the statement, so the file is complete before it is imported.
    std::ofstream(folder + "/store.js")
        << "const modal = box => { globalThis.said = box.content; }, Window = {this: {modal, close() {}}};\n"
        << "const notesFile = globalThis.file;\n"
        << content_of(SOURCE_FOLDER "/examples/notes/store.js");
    tests::script_page page(markup);
    // Opening the file first, and keeping it in `db`, is what makes the application's own attempt
    // fail. The import may be rejected after the message was shown, which is of no interest here.
    page.eval(("again(); import('file://" + folder + "/store.js').catch(() => {}); 1").c_str());
    page.settle();
    page.expect({{"said", "Your notes are open in another window."}});
}

// As a backup, or when the program was killed.
TEST_F(Storage, ReadsACopyOfAnOpenFile) {
    tests::script_page page(markup);
    // The 2 is never committed before the copy is made, so the copy must give 1, the last
    // committed value.
    page.expect({{"again().root = {n: 1}; db.commit(); db.root.n = 2", "2"}});
    std::filesystem::copy_file(file, file + "2");
    const std::string before = content_of(file + "2");
    page.expect({{"copy = open(file + '2', false); n = copy.root.n; copy.close(); n", "1"}});
    // With false as its second argument, opening leaves the bytes as they were, even for a copy
    // whose original was never closed.
    EXPECT_EQ(content_of(file + "2"), before);
}

TEST_F(Storage, LeavesOtherFilesAlone) {
    // Every attempt has a page of its own, so no database left open by one can be the reason for
    // the next refusal.
    const auto refuses = [&](const char* text, const char* problem) {
        const std::string before = content_of(file);
        tests::script_page(markup).expect(
            {{text, (std::string("InternalError: Storage error: ") + problem + "\n").c_str()}});
        EXPECT_EQ(content_of(file), before) << text;
    };
    // False as the second argument also means that a missing file isn't made.
    refuses("open(file, false)", "Failed to create database file: No such file or directory");
    refuses("open('/proc/a/b.db')", "Failed to create database file: its folder can't be made");
    refuses("open('/')", "Failed to create database file: this is a folder");
    refuses("open(file, true, 'abc')", "The key of a database has 4 to 56 bytes");
    // The comparison in `refuses` can't tell an empty file from none, so this makes sure that no
    // attempt has left one behind.
    EXPECT_FALSE(std::filesystem::exists(file));
    std::ofstream(file) << "Dear diary";
    refuses("open(file)", "Database file was corrupted: invalid root index");
    // Opening the stream empties the file first, so nothing of the text before is left among the
    // zeros.
    std::ofstream(file) << std::string(200000, '\0');
    refuses("open(file)", "This file is no database");

    // The zeros have to go, or the next `open` would refuse them rather than make a new database
    // with a key.
    std::filesystem::remove(file);
    tests::script_page(markup).expect({{"again('secret').close()", "true"}});
    EXPECT_EQ(std::filesystem::file_size(file), 90112u);
    tests::script_page(markup).expect({{"again('secret').root = {text: 'nobody reads this'}; db.close()", "true"}});
    // Looks into the raw bytes: what is stored under a key must not be readable there.
    EXPECT_EQ(content_of(file).find("nobody"), std::string::npos);
    refuses("open(file)", "Wrong key, or not a database");
    // Differs from the right key in one capital, and is answered just as no key is.
    refuses("open(file, true, 'Secret')", "Wrong key, or not a database");
    tests::script_page(markup).expect({{"open(file, false, 'secret').root.text", "nobody reads this"}});
}

TEST_F(Storage, IsForPagesThatMayUseFiles) {
    // Gives 'opened' or the text of the error, so the result is a string either way and an
    // unexpected success shows in the comparison.
    const std::string use = "import('@storage').then(m => m.open('" + file + "')).then(() => 'opened', String)";
    // The second argument gives the page an address on the web, which is all that sets it apart
    // from the pages above.
    tests::script_page remote("<body>", "http://example.com/");
    remote.eval((use + ".then(t => globalThis.said = t)").c_str());
    remote.settle();
    EXPECT_EQ(remote.eval("said"), "TypeError: file I/O is disabled");
    EXPECT_FALSE(std::filesystem::exists(file));
}

}  // namespace
