// Stands in for the web pages on the way to a working AI: sign-in pages and download pages. The program
// opens the real addresses; the machine's own `xdg-open` brings them here.
import { createHash, randomBytes } from "node:crypto";
import { mkdirSync } from "node:fs";
import { createServer } from "node:http";
import { join } from "node:path";
import { writeWhole } from "./write-whole.mjs";

const SIGN_IN_HOSTS = {
  "claude.ai": "Claude",
  "auth.openai.com": "ChatGPT",
  "accounts.google.com": "Google",
};

/** What each download page offers. */
const DOWNLOADS = {
  "git-scm.com": "git",
  "nodejs.org": "node",
  "www.python.org": "python",
  "code.claude.com": "claude",
  "developers.openai.com": "codex",
  "antigravity.google": "agy",
};

/**
 * Quotes are replaced too (`"` becomes `&#34;`), because the result also lands inside quoted
 * attributes.
 */
const escaped = (text) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

/**
 * Title and body go in as they are, so a caller must pass text from an address through `escaped`
 * first.
 */
const page = (title, body) => `<!doctype html><meta charset="utf-8"><title>${title}</title>
<style>body{font:18px system-ui;max-width:32rem;margin:4rem auto}input,button{font:inherit;padding:.5rem}</style>
<h1>${title}</h1><p><small>This page stands in for the real one.</small></p>${body}`;

/** Leaves word for the tool that waits: it knows the name, nobody else can guess it. */
function leaveWord(folder, name, word) {
  mkdirSync(folder, { recursive: true });
  // The waiting tool hashes the same name to find this file; a hash also makes a valid file name
  // of whatever was typed.
  const file = `${createHash("sha256").update(name).digest("hex")}.json`;
  writeWhole(join(folder, file), JSON.stringify(word));
}

function signInPage(address) {
  // Either way the form sends a field `name`, under which the tool waits: typed by the person on a
  // device page, otherwise carried along from the address's `state`.
  const device = address.pathname.endsWith("/device");
  const code = device
    ? '<p><label>One-time code <input name="name" required></label></p>'
    : `<input type="hidden" name="name" value="${escaped(address.searchParams.get("state") ?? "")}">`;
  // `submitPage` finds the fields by a pattern that needs `name` before `value` in each tag.
  // `formnovalidate` lets a person refuse with the required fields empty.
  return page(
    `Sign in to ${SIGN_IN_HOSTS[address.hostname]}`,
    `<form method="post" action="/sign-in"><input type="hidden" name="host" value="${address.hostname}">
${code}<p><label>E-mail <input name="email" type="email" value="an@example.com" required></label></p>
<button>Allow</button> <button name="refuse" value="yes" formnovalidate>Refuse</button></form>`,
  );
}

function signIn(form, signIns) {
  const [host, email, name] = ["host", "email", "name"].map((field) => form.get(field) ?? "");
  if (form.has("refuse")) {
    // A word without an e-mail ends the waiting login as failed; with no word at all it would go
    // on waiting.
    leaveWord(signIns, name, {});
    return page("Refused", "<p>You can close this page.</p>");
  }
  if (host !== "accounts.google.com") {
    leaveWord(signIns, name, { email });
    return page("Signed in", "<p>You can close this page.</p>");
  }
  // Here the person carries a new code back to the tool, which looks for a typed code only once.
  // The word must therefore be written before the page shows the code.
  const code = randomBytes(6).toString("hex");
  leaveWord(signIns, code, { email });
  return page("Signed in", `<p>Copy this code into the app: <code>${code}</code></p>`);
}

/** `install` gets the name of the program that somebody asks for on a download page. */
export async function startWebPages({ signIns, install }) {
  const answer = async (request) => {
    const { pathname, searchParams } = new URL(request.url, "http://localhost");
    if (request.method === "POST") {
      let body = "";
      for await (const part of request) body += part;
      const form = new URLSearchParams(body);
      if (pathname === "/sign-in") return signIn(form, signIns);
      // Every POST to a path other than `/sign-in` counts as an install, and the page is built
      // only after `install` returns.
      install(form.get("program"));
      return page("Installed", "<p>Go back to the app and check again.</p>");
    }
    // A missing `url` becomes an empty string, which does not parse, and so ends at "Nothing
    // here".
    const wanted = searchParams.get("url") ?? "";
    const address = URL.canParse(wanted) ? new URL(wanted) : null;
    if (address && address.hostname in SIGN_IN_HOSTS) return signInPage(address);
    const program = address && DOWNLOADS[address.hostname];
    if (!program) return page("Nothing here", `<p>No stand-in for ${escaped(wanted)}.</p>`);
    const button = `<button name="program" value="${program}">Download and install</button>`;
    return page(`Get ${program}`, `<form method="post" action="/install">${button}</form>`);
  };
  const server = createServer((request, response) => {
    // An error thrown while answering, also one from `install`, becomes a 500 with its text
    // instead of an unhandled rejection.
    answer(request).then(
      (html) => response.setHeader("Content-Type", "text/html; charset=utf-8").end(html),
      (error) => response.writeHead(500).end(String(error)),
    );
  });
  // Port 0 lets the system pick a free one; `placeOf` can read it only once the server listens.
  await new Promise((done) => server.listen(0, "127.0.0.1", done));
  return {
    /** Where the stand-in for an address is found. */
    placeOf: (url) => `http://127.0.0.1:${server.address().port}/?url=${encodeURIComponent(url)}`,
    stop: () => {
      // `close` calls back only when every connection has ended, so open ones are cut first.
      server.closeAllConnections();
      return new Promise((done) => server.close(done));
    },
  };
}
