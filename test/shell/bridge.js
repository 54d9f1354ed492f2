// What a program's bridge does: it passes on what the page may have.
Object.defineProperty(globalThis, "app", {
  value: Object.freeze({
    request: async (channel, payload) => shellPort.request(channel, await payload),
    onMessage: (listener) => shellPort.onMessage(listener),
  }),
});
