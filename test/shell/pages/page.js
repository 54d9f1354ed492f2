// A page as the program's own are: it knows `app`, which its bridge gives it, and nothing of the shell.
app.onMessage((channel, payload) => {
  if (channel === "run") app.request("ran", run(payload));
  else app.request("heard", { channel, payload });
});

function run(code) {
  return Promise.resolve()
    .then(() => globalThis.eval(code)) // oxlint-disable-line no-eval -- the tests send their own code
    .catch((error) => String(error));
}
app.request("started", { port: typeof shellPort });
