// The machine, its user and the process.
import * as env from "@env";
import process, {pid} from "@process";
import {getenv, spawn} from "@sys";

const error = f => { try { return f() } catch (e) { return String(e) } };
console.log(env.OS, env.PLATFORM, env.DEVICE, env.CPU, env.userName() != "", env.machineName() != "", env.drives()[0].type);
console.log(env.path("documents").endsWith("/"), env.path("documents", "a/../b.txt").endsWith("/b.txt"), error(() => env.path("Documents")));
console.log(env.homeURL("x").startsWith("file:///"), env.home("/x") == env.home("x"), env.arguments().length);

// What scripts change is there for all of them, and for new programs.
env.variable("FENLOW_TEST", "1");
console.log(env.variable("FENLOW_TEST"), getenv("FENLOW_TEST"), process.env.FENLOW_TEST, env.variable("FENLOW_TEST", null) == "",
  getenv("FENLOW_TEST"), error(() => env.variable("FENLOW_TEST", 5)));
console.log(env.exec("true"), env.exec("/none/such"), error(() => env.exec()), env.launch(""));

console.log(process.browser, pid == process.pid, process.cwd() != "", process.argv.length, process.title != "", process.env != process.env);
