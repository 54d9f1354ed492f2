/** The internal project in which the chats that write posts run. */
export const POSTING_PROJECT_ID = "posting";

/** The state of a post in the posting workspace's list. */
export const POSTING_POST_STATES = [
  "draft",
  "scheduled",
  "sent",
  "failed",
  "invalid",
  "held",
  "late",
] as const;
export type PostingPostState = (typeof POSTING_POST_STATES)[number];
