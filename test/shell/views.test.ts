/*
 * Serves small pages from a local HTTP server and checks how views and hidden windows load, guard
 * and draw them, along with the program's own page and a PDF file. The server notes each path in
 * visits, and the guard of preview() notes each address that it turns down in refused; both lists
 * last for the whole file. Colours are checked through colorAt, which has the main window's page
 * decode the picture, so that page must be loaded before any test runs.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { writeFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Contents, Shell, View, Window } from "@app/shell/shell";
import { content, newFolder, page, talk, testShell } from "./desk.ts";

let shell: Shell;
let window: Window;
const visits: string[] = [];
const refused: string[] = [];

const site = createServer((request, response) => {
  visits.push(request.url ?? "");
  // Another port is another origin, so this redirect leads out of what preview() allows.
  if (request.url === "/away") {
    response.writeHead(302, { Location: "http://127.0.0.1:9/" }).end();
    return;
  }
  // These headers forbid showing the page in a frame of another page. A view that still draws it
  // is not held back by them. The policy allows inline code because the page's style and script
  // are inline.
  response.writeHead(200, {
    "Content-Type": "text/html",
    "X-Frame-Options": "DENY",
    "Content-Security-Policy": "default-src 'self' 'unsafe-inline'; frame-ancestors 'none'",
  });
  response.end(`<!doctype html><style>body { margin: 0; background: rgb(0, 128, 0) }</style>
    <script>
      const here = ${JSON.stringify(request.url)};
      if (here === "/") location.href = "/next";
      if (here === "/talks") alert("Nobody is there to hear this");
    </script>`);
});

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which is why address() is a function and is called
  // only after this.
  await new Promise<void>((resolve) => site.listen(0, "127.0.0.1", resolve));
  shell = testShell();
  window = shell.createWindow({ ...content, title: "Views", width: 800, height: 600 });
  await window.contents.load(page);
});

afterAll(async () => {
  // The listener comes before destroy(), or the event could pass unheard and the wait would never
  // end.
  const closed = new Promise<void>((resolve) => window.on("closed", resolve));
  window.destroy();
  await closed;
  site.close();
});

const address = () => `http://127.0.0.1:${(site.address() as AddressInfo).port}`;

function preview(): View {
  const origin = address();
  const navigate = (url: string) => new URL(url).origin === origin || (refused.push(url), false);
  return shell.createView({ guards: { navigate } });
}

function happens(contents: Contents, event: "gone" | "loaded" | "loadFailed"): Promise<void> {
  // The cast only picks one overload for the compiler; the event itself is passed on unchanged.
  // Call this before the step that causes the event.
  return new Promise((resolve) => contents.on(event as "loaded", resolve));
}

async function colorAt(contents: Contents): Promise<string> {
  // Base64 lets the picture travel inside the script's text. The answer is the size and then red,
  // green, blue and alpha of the pixel at 5,5, such as "300x200 0,128,0,255".
  const picture = Buffer.from(await contents.capture()).toString("base64");
  const { run } = talk(window.contents);
  return String(
    await run(`(async () => {
      const bytes = Uint8Array.from(atob("${picture}"), (letter) => letter.charCodeAt(0));
      const picture = await createImageBitmap(new Blob([bytes], { type: "image/png" }));
      const canvas = new OffscreenCanvas(picture.width, picture.height).getContext("2d");
      canvas.drawImage(picture, 0, 0);
      return picture.width + "x" + picture.height + " " + canvas.getImageData(5, 5, 1, 1).data.join();
    })()`),
  );
}

test("a local site is drawn where it is put, follows its own links and no others", async () => {
  const view = preview();
  await view.contents.load({ url: address() });
  // The page at "/" moves on to "/next" by its own script, which may happen after load() has
  // settled.
  await expect.poll(() => view.contents.url()).toBe(`${address()}/next`);
  window.addView(view);
  view.setBounds({ x: 400, y: 100, width: 300, height: 200 });
  expect(await colorAt(view.contents)).toBe("300x200 0,128,0,255");
  window.removeView(view);

  // The way out is refused without a word, even to a load that the program began.
  let failures = 0;
  view.contents.on("loadFailed", () => failures++);
  await view.contents.load({ url: `${address()}/away` });
  // The list is shared, so this exact match holds only while no earlier test has had an address
  // refused.
  expect(refused).toEqual(["http://127.0.0.1:9/"]);
  expect(failures).toBe(0);
  view.contents.close();
});

test("a server that is not there is told as a failed load, and the view can try again", async () => {
  const view = preview();
  const failed = happens(view.contents, "loadFailed");
  // The load is not awaited, since the event is what this test is about; its listener is already
  // in place.
  void view.contents.load({ url: "http://127.0.0.1:9/" });
  await failed;
  await view.contents.load({ url: `${address()}/again` });
  expect(visits).toContain("/again");
  view.contents.close();
  expect(view.contents.destroyed()).toBe(true);
});

test("a page of the program in a view has its own bridge and its own storage", async () => {
  await talk(window.contents).run(`localStorage.setItem("who", "main"); 0`);
  const view = shell.createView({ ...content, partition: "apart" });
  const { run } = talk(view.contents);
  await view.contents.load(page);
  // The main window has stored "main" under this key, so null shows that the partition keeps its
  // storage apart.
  expect(await run(`localStorage.getItem("who")`)).toBeNull();
  expect(await run(`window.open("https://apart.invalid/")`)).toBeNull();
  view.contents.close();
});

test("a hidden window draws a site for a picture, whatever the site says", async () => {
  const hidden = shell.createWindow({
    title: "",
    width: 640,
    height: 480,
    hidden: true,
    guards: { navigate: () => true },
  });
  const closed = new Promise<void>((resolve) => hidden.on("closed", resolve));
  // An alert stops the page's script until it is answered, and nobody is there to answer. Load and
  // picture come through only if the dialog doesn't hold them up.
  await hidden.contents.load({ url: `${address()}/talks` });
  expect(await colorAt(hidden.contents)).toBe("640x480 0,128,0,255");
  hidden.destroy();
  await closed;
});

test("a PDF file is shown by the browser's own viewer", async () => {
  // The name brings a space, letters outside ASCII and an extension in capitals into the path.
  const file = path.join(newFolder(), "Hóa đơn.PDF");
  writeFileSync(
    file,
    "%PDF-1.1\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj 3 0 obj<</Type/Page/MediaBox[0 0 300 300]/Parent 2 0 R>>endobj\ntrailer<</Root 1 0 R>>\n%%EOF",
  );
  const view = shell.createView({
    guards: { navigate: () => false },
    partition: "file-view",
    csp: "default-src 'none'",
  });
  window.addView(view);
  view.setBounds({ x: 0, y: 0, width: 400, height: 400 });
  await view.contents.load({ file });
  // An empty page would be white at 5,5, so "400x400 255,255,255,255" doesn't match and polling
  // goes on until the viewer has drawn something there.
  await expect.poll(() => colorAt(view.contents)).toMatch(/^400x400 (?!255,255,255)/);
  view.contents.close();
});
