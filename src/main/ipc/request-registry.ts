import type { Contents } from "@app/shell/shell";
import type { RequestRegistry } from "./frame.ts";

type Answer = (sender: Contents, request: unknown) => Promise<unknown>;

export interface PageRequests extends RequestRegistry<Contents> {
  /** Serves this page's requests; a name that nobody registered is no channel. */
  serve(page: Contents): void;
}

/** The request channels, whichever page is being served. */
export function createRequestRegistry(): PageRequests {
  const answers = new Map<string, Answer>();
  return {
    handle: (channel, answer) => void answers.set(channel, answer),
    serve(page) {
      page.handle(async (channel, request) => {
        const answer = answers.get(channel);
        if (!answer) throw new Error("invalid_request");
        return answer(page, request);
      });
    },
  };
}
