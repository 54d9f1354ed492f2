// Shared by both fake APIs: picks the scripted step for a request and runs the HTTP server.
import { readFileSync, appendFileSync } from "node:fs";
import { createServer } from "node:http";

const [, , file, port = "0", log] = process.argv;
const asked = new Map(); // how often an `error` step with `times` was served, per scenario and step

/**
 * The prompt names its scenario as `[[name]]`; `done` is the number of model answers since that prompt.
 * `vars` fills `{{name}}` places in the step; its `result` is the text of the newest tool results.
 */
export function pickStep(prompt, done, vars) {
  const name = [...prompt.matchAll(/\[\[([\w-]+)\]\]/g)].at(-1)?.[1] ?? "default";
  const steps = JSON.parse(readFileSync(file, "utf8"))[name] ?? [{ say: `No scenario "${name}".` }];
  let at = done;
  for (;;) {
    const wanted = [steps[Math.min(at, steps.length - 1)]].flat();
    const step = wanted.find((s) => !s.when || new RegExp(s.when, "i").test(vars.result)) ?? {
      say: "No step fits.",
    };
    const key = `${name}:${at}`;
    if (step.times === undefined) return fill(step, vars);
    asked.set(key, (asked.get(key) ?? 0) + 1);
    if (asked.get(key) <= step.times) return fill(step, vars);
    at += 1; // a spent error step falls through to the one behind it
  }
}

const fill = (step, vars) =>
  JSON.parse(
    JSON.stringify(step).replace(/{{(\w+)}}/g, (all, name) =>
      JSON.stringify(vars[name]?.slice(0, 400) ?? all).slice(1, -1),
    ),
  );

export const sleep = (ms) => new Promise((done) => setTimeout(done, ms));

export function serve(answer) {
  const server = createServer((req, res) => void respond(req, res));
  // A CONNECT means that a tool tried to leave this machine through the proxy variables: note it and refuse.
  server.on("connect", (req, socket) => {
    if (log) appendFileSync(log, JSON.stringify({ method: "CONNECT", url: req.url }) + "\n");
    socket.on("error", () => {});
    socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
  });
  server.listen(Number(port), "127.0.0.1", () =>
    console.log(`http://127.0.0.1:${server.address().port}`),
  );

  async function respond(req, res) {
    let body = "";
    for await (const chunk of req) body += chunk;
    if (log)
      appendFileSync(
        log,
        JSON.stringify({ method: req.method, url: req.url, headers: req.headers, body }) + "\n",
      );
    const json = (status, value, headers = {}) => {
      res.writeHead(status, { "content-type": "application/json", ...headers });
      res.end(typeof value === "string" ? value : JSON.stringify(value));
    };
    const events = (headers = {}) => {
      res.writeHead(200, { "content-type": "text/event-stream", ...headers });
      return (type, data) =>
        res.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`);
    };
    try {
      await answer({
        path: req.url.split("?")[0],
        method: req.method,
        body: body.startsWith("{") ? JSON.parse(body) : {},
        json,
        events,
        res,
      });
    } catch (error) {
      console.error(error);
      res.destroy();
    }
  }
}
