// A stand-in for the Messages API that Claude Code talks to.
// node messages-api.mjs <scenarios.json> [port] [request log]
import { pickStep, serve, sleep } from "./scenario.mjs";

const texts = (content) =>
  typeof content === "string"
    ? content
    : (content ?? [])
        .filter((p) => p.type === "text")
        .map((p) => p.text)
        .join("\n");

/** What the request has got to: the prompt that names the scenario, the answers since, the newest tool results. */
function position(messages) {
  const start = messages.findLastIndex(
    (m) => m.role === "user" && /\[\[[\w-]+\]\]/.test(texts(m.content)),
  );
  const results = messages
    .slice(messages.findLastIndex((m) => m.role === "assistant") + 1)
    .flatMap((m) => m.content)
    .filter((p) => p.type === "tool_result")
    .map((p) => (typeof p.content === "string" ? p.content : texts(p.content)))
    .join("\n");
  const since = messages.slice(start + 1).filter((m) => m.role === "assistant").length;
  const all = messages.map((m) => texts(m.content)).join("\n");
  const planFile = all.match(/\S+[\\/]plans[\\/][\w-]+\.md/)?.[0]; // where plan mode wants its plan written
  const cwd = all.match(/working directory: (.+)/i)?.[1];
  return [
    start < 0 ? "" : texts(messages[start].content),
    since,
    { result: results, planFile, cwd },
  ];
}

/** Auto mode and plan mode ask the API for a verdict on every tool call; `flag` in a step refuses its calls. */
function verdicts(body, step, blocks) {
  if (!body.safeguards) return {};
  const verdict = { type: "evaluated", outcome: step.flag ? "flagged" : "not_flagged" };
  const calls = blocks
    .map(([b]) => b)
    .filter((b) => b.type === "tool_use")
    .map((b) => [b.id, verdict]);
  return {
    safeguard_results: [
      {
        type: "dangerous_tool_use",
        status: { type: "available", tool_uses: Object.fromEntries(calls) },
      },
    ],
  };
}

let ids = 0;
serve(async ({ path, body, json, events, res }) => {
  if (path.endsWith("/count_tokens")) return json(200, { input_tokens: 1000 });
  if (!path.endsWith("/v1/messages"))
    return json(404, { type: "error", error: { type: "not_found_error", message: "Not found" } });

  // Requests without tools are the tool's own side questions (a title, a summary), not the conversation.
  const step = body.tools?.length ? pickStep(...position(body.messages)) : { say: "ok" };
  await sleep(step.delayMs ?? 0);
  if (step.error) return json(step.error.status, step.error.body, step.error.headers);

  const usage = {
    input_tokens: 100,
    cache_creation_input_tokens: 0,
    cache_read_input_tokens: 0,
    output_tokens: 1,
    ...step.usage,
  };
  const blocks = [
    ...(step.think
      ? [
          [
            { type: "thinking", thinking: "", signature: "" },
            { type: "thinking_delta", thinking: step.think },
            { type: "signature_delta", signature: "c2ln" },
          ],
        ]
      : []),
    ...(step.say
      ? [
          [
            { type: "text", text: "" },
            ...step.say.match(/.{1,40}/gs).map((text) => ({ type: "text_delta", text })),
          ],
        ]
      : []),
    ...[step.call ?? []].flat().map((c) => [
      { type: "tool_use", id: `toolu_${++ids}`, name: c.name, input: {} },
      { type: "input_json_delta", partial_json: JSON.stringify(c.input) },
    ]),
  ];
  const stop_reason = step.stop ?? (step.call ? "tool_use" : "end_turn");
  const message = {
    id: `msg_${++ids}`,
    type: "message",
    role: "assistant",
    model: body.model,
    content: [],
    stop_reason: null,
    stop_sequence: null,
    usage,
  };
  if (!body.stream) {
    const content = blocks.map(([b, d]) =>
      b.type === "text"
        ? { type: "text", text: step.say }
        : b.type === "tool_use"
          ? { ...b, input: JSON.parse(d.partial_json) }
          : { ...b, thinking: step.think },
    );
    return json(
      200,
      { ...message, content, stop_reason, ...verdicts(body, step, blocks) },
      step.headers,
    );
  }
  const send = events(step.headers);
  send("message_start", { message });
  for (const [index, [content_block, ...deltas]] of blocks.entries()) {
    send("content_block_start", { index, content_block });
    for (const delta of deltas) {
      await sleep(step.chunkMs ?? 0);
      send("content_block_delta", { index, delta });
    }
    if (step.cut) return res.destroy(); // the connection breaks in the middle of an answer
    send("content_block_stop", { index });
  }
  if (step.breaks) send("error", { error: step.breaks }); // an error event in the middle of the stream
  else {
    send("message_delta", {
      delta: { stop_reason, stop_sequence: null, ...verdicts(body, step, blocks) },
      usage: { output_tokens: 20, ...step.usage },
    });
    send("message_stop", {});
  }
  res.end();
});
