// What letters are made of. Each part answers markup, and notes its words by `say`, which makes every one of them unique.
let seed = 1;
export const random = below => {
  seed = (seed * 1103515245 + 12345) % 2147483648;
  return Math.floor(seed / 65536) % below;
};
const pick = (...all) => all[random(all.length)];
const many = (count, make) => Array.from({length: count}, (_, i) => make(i)).join("");

let number = 0, flows = [];
// Some words that people read one after the other. Those of another call may stand beside them.
const say = count => {
  const words = Array.from({length: count}, () => pick("Net", "Tee", "Off", "fi", "Tax") + "x" + ++number + "x");
  flows.push(words);
  return words;
};
const text = count => say(count).join(" ");
const lines = count => say(count).join("<br>");

const parts = {
  paragraph: () => `<p>${text(1 + random(120))}</p>`,
  heading: () => `<h2>${text(1 + random(5))}</h2>`,
  list: () => `<ol>${many(1 + random(30), () => `<li>${text(1 + random(12))}</li>`)}</ol>`,
  positions: () => `<table style="width: 100%"><thead><tr><th>${text(1)}<th>${text(1)}</thead>${
    many(1 + random(60), () => `<tr><td>${text(1 + random(20))}<td>${text(1)}`)}</table>`,
  "a long position": () => `<table><tr style="vertical-align: ${pick("top", "middle", "bottom")}"><td>${
    lines(1 + random(200))}<td>${text(1)}<td>${lines(1 + random(90))}</table>`,
  "joined cells": () => {
    const rows = 2 + random(20);
    return `<table>${many(1 + random(8), () => many(rows, i =>
      `<tr>${i ? "" : `<td rowspan=${rows}>${lines(1 + random(rows))}`}<td>${text(1)}`))}</table>`;
  },
  "several columns": () => `<div style="column-count: ${2 + random(2)}">${many(1 + random(80), () => `<p>${text(1 + random(9))}</p>`)}</div>`,
  "a note at the side": () => `<aside style="float: ${pick("left", "right")}; width: 150px">${text(1 + random(15))}</aside><p>${text(60)}</p>`,
  "a key": () => {
    const key = "K" + ++number + "x" + "0123456789abcdef".repeat(1 + random(20)) + "x";
    flows.push([key]);
    return `<p>${key}</p>`;
  },
  box: () => `<div style="border: 1px solid; padding: 10px; page-break-inside: ${pick("auto", "avoid")}">${many(1 + random(5), () => `<p>${text(1 + random(30))}</p>`)}</div>`,
  "a new sheet": () => `<p style="page-break-before: always">${text(3)}</p>`,
  "something that fades in": () => `<style>@keyframes in { from { opacity: 0; margin-left: 100% } }</style>
    <p style="animation: in 2s">${text(1 + random(40))}</p>`,
  "a late picture": server => `<img src="${server}picture-${++number}.svg" style="width: 100px; height: 50px">`,
  "a late font": server => `<style>@font-face { font-family: late${++number}; src: url(${server}font-${number}) }</style>
    <p style="font-family: late${number}">${text(20)}</p>`,
};

// The letter with this number, always the same: its markup, and what stands in it.
export function makeLetter(which, server) {
  seed = which * 7919 + 1, number = 0, flows = [];
  random(2);
  const names = Object.keys(parts), chosen = Array.from({length: 1 + random(5)}, () => names[random(names.length)]);
  const markup = chosen.map(name => parts[name](server)).join("");
  return {markup, chosen, flows};
}
