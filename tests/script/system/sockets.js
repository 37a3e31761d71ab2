// Sockets for streams and datagrams, pipes, names.
import {TCP, Pipe, UDP, TTY, dns} from "@sys";

const text = bytes => String.fromCharCode(...new Uint8Array(bytes));
const error = f => { try { return f() } catch (e) { return e.errno || String(e) } };
const local = port => ({ip: "127.0.0.1", port});

const server = new TCP();
server.bind(local(0));
server.listen();
const address = server.getsockname();
console.log(address.family, address.ip, address.port > 0);

// Who calls before anybody accepts gets an answer, too, and so do many at once.
const callers = Array.from({length: 20}, () => new TCP());
await Promise.all(callers.map(c => c.connect(address)));
for (const [i, caller] of callers.entries()) caller.write("from " + i);
const heard = [];
for (const _ of callers) {
  const client = await server.accept();
  heard.push(text(await client.read()));
  client.write("x".repeat(1 << 20)).then(() => client.close());
}
console.log(new Set(heard).size);
let size = 0;
for (let chunk; chunk = await callers[0].read(1 << 18);) size += chunk.byteLength;
console.log(size == 1 << 20);

const waiting = server.accept();
console.log(error(() => server.accept()));
server.close();
console.log(await waiting, error(() => server.listen()));
console.log(await new TCP().connect(address).catch(e => e.errno), error(() => new TCP().connect({ip: "localhost"})));

// A server that has died leaves its file behind; the next one takes its place.
const name = "fenlow/test-" + Math.random(), pipe = new Pipe();
pipe.bind(name);
pipe.listen();
const [there, here] = [new Pipe(), pipe.accept()];
await there.connect(name);
(await here).write("over the pipe");
console.log(text(await there.read()), error(() => new Pipe().bind(name)), error(() => new Pipe().bind("/" + "x".repeat(200))));
pipe.close();

const receiver = new UDP(), sender = new UDP();
receiver.bind(local(0));
sender.send("datagram", receiver.getsockname());
const datagram = await receiver.recv(4);
console.log(text(datagram.data), datagram.flags, datagram.addr.ip);
const last = receiver.recv();
receiver.close();
console.log((await last).data, error(() => sender.send(new ArrayBuffer(1), address)));

const [first] = await dns.getaddrinfo("127.0.0.1", {family: 2, socktype: 1, service: "80", flags: dns.AI_NUMERICHOST});
console.log(first.addr.ip, first.addr.port, error(() => new TTY(-1)));
console.log(await dns.getaddrinfo("no such host", {flags: dns.AI_NUMERICHOST}).catch(e => e.errno));
