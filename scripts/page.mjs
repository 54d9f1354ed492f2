// npm run page: the window's page in a plain browser, with an invented business behind it.
import { installPackages } from "./prepare.mjs";

installPackages();
const { createServer } = await import("vite");
const server = await createServer({ server: { open: process.stdout.isTTY && "/?world=shop" } });
await server.listen();
const [address] = server.resolvedUrls.local;
const { WORLDS } = await server.ssrLoadModule("/dev-bridge/worlds/worlds.ts");

for (const [name, { about }] of Object.entries(WORLDS))
  console.log(`${address}?world=${name}  ${about}`);
console.log(`${address}  an empty computer without texts; each text shows its key`);
