export const early = 1;
await new Promise(done => setTimeout(done, 30));
export const late = 2;
