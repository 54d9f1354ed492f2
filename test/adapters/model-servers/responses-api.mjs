// A stand-in for the Responses API that Codex talks to.
// node responses-api.mjs <scenarios.json> [port] [request log]
import { pickStep, serve, sleep } from "./scenario.mjs";

const texts = (content) =>
  typeof content === "string" ? content : (content ?? []).map((p) => p.text ?? "").join("\n");
// The answer to the account's usage question (a ChatGPT login asks it, `account/rateLimits/read` of the app server).
const USAGE = JSON.stringify({
  plan_type: "plus",
  rate_limit: {
    allowed: true,
    limit_reached: false,
    primary_window: {
      used_percent: 42,
      limit_window_seconds: 18000,
      reset_after_seconds: 3600,
      reset_at: 1900000000,
    },
    secondary_window: {
      used_percent: 7,
      limit_window_seconds: 604800,
      reset_after_seconds: 86400,
      reset_at: 1900500000,
    },
  },
});
const OUTPUT = /_output$/; // the items that carry a tool's result back

/** What the request has got to: the prompt that names the scenario, the answers since, the newest tool results. */
function position(input) {
  const start = input.findLastIndex(
    (i) => i.type === "message" && i.role === "user" && /\[\[[\w-]+\]\]/.test(texts(i.content)),
  );
  const since = input.slice(start + 1);
  const ours = (i) =>
    i && !OUTPUT.test(i.type) && !(i.type === "message" && i.role !== "assistant");
  const done = since.filter((item, at) => ours(item) && !ours(since[at - 1])).length; // one run of our items is one answer
  const fresh = since.slice(since.findLastIndex(ours) + 1).filter((i) => OUTPUT.test(i.type));
  return [
    start < 0 ? "" : texts(input[start].content),
    done,
    { result: fresh.map((i) => texts(i.output?.content ?? i.output)).join("\n") },
  ];
}

/** "Approve for me" asks the model itself whether an action may run; a scenario whose name ends in "-deny" is refused. */
function review(body) {
  const outcome = /\[\[[\w-]+-deny\]\]/.test(JSON.stringify(body.input)) ? "deny" : "allow";
  return {
    say: JSON.stringify({
      risk_level: outcome === "deny" ? "high" : "low",
      user_authorization: "high",
      outcome,
      rationale: "Scripted.",
    }),
  };
}

let ids = 0;
serve(async ({ path, method, body, json, events, res }) => {
  if (path.endsWith("/wham/usage")) return json(200, USAGE);
  if (path.endsWith("/models")) return json(200, { models: [], data: [], object: "list" });
  if (!path.endsWith("/responses"))
    return json(404, {
      error: { message: "Not found", type: "invalid_request_error", code: null },
    });

  if (method === "GET") return json(426, { error: { message: "Use HTTP." } }); // the built-in provider tries a WebSocket first

  const step = body.text?.format?.schema?.properties?.outcome
    ? review(body)
    : pickStep(...position(body.input));
  await sleep(step.delayMs ?? 0);
  if (step.resetsInSec)
    step.error.body.error.resets_at = Math.floor(Date.now() / 1000) + step.resetsInSec;
  if (step.error) return json(step.error.status, step.error.body, step.error.headers);

  const output = [
    ...(step.think
      ? [
          {
            type: "reasoning",
            id: `rs_${++ids}`,
            summary: [{ type: "summary_text", text: step.think }],
            encrypted_content: "x",
          },
        ]
      : []),
    ...(step.say
      ? [
          {
            type: "message",
            id: `msg_${++ids}`,
            role: "assistant",
            status: "completed",
            content: [{ type: "output_text", text: step.say, annotations: [] }],
          },
        ]
      : []),
    ...[step.call ?? []].flat().map((c) =>
      typeof c.input === "string" // a free-form tool takes plain text
        ? {
            type: "custom_tool_call",
            id: `ctc_${++ids}`,
            call_id: `call_${ids}`,
            name: c.name,
            input: c.input,
            status: "completed",
          }
        : {
            type: "function_call",
            id: `fc_${++ids}`,
            call_id: `call_${ids}`,
            name: c.name,
            arguments: JSON.stringify(c.input),
            status: "completed",
          },
    ),
  ];
  const usage = {
    input_tokens: 1200,
    input_tokens_details: { cached_tokens: 1000 },
    output_tokens: 50,
    output_tokens_details: { reasoning_tokens: 10 },
    total_tokens: 1250,
    ...step.usage,
  };
  const response = {
    id: `resp_${++ids}`,
    object: "response",
    model: body.model,
    status: "in_progress",
    output: [],
    usage: null,
  };
  const send = events(step.headers);
  send("response.created", { response });
  for (const [output_index, item] of output.entries()) {
    send("response.output_item.added", {
      output_index,
      item: item.type === "message" ? { ...item, content: [] } : item,
    });
    if (item.type === "message")
      for (const delta of step.say.match(/.{1,40}/gs)) {
        await sleep(step.chunkMs ?? 0);
        send("response.output_text.delta", {
          item_id: item.id,
          output_index,
          content_index: 0,
          delta,
        });
      }
    if (step.cut) return res.destroy(); // the connection breaks in the middle of an answer
    send("response.output_item.done", { output_index, item });
  }
  if (step.breaks)
    send("response.failed", { response: { ...response, status: "failed", error: step.breaks } });
  else
    send("response.completed", { response: { ...response, status: "completed", output, usage } });
  res.end();
});
