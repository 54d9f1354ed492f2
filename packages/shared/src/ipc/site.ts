/** Websites and their hosting: what the pages ask for, and what they are answered. */
import { SITE_PROVIDERS, SITE_TOKEN_MAX } from "../site/hosting.ts";
import { SITE_OPEN_TARGETS } from "../site/live-site.ts";
import {
  isSiteAccountId,
  isSiteAttempt,
  isSiteHash,
  isSiteId,
  isVersionN,
} from "../site/site-formats.ts";
import { empty } from "./formats.ts";
import { literal, object, oneOf, str } from "./guard-kit.ts";

/** Sent only after the user agreed to what the request changes in public. */
const confirm = literal(true);
const provider = oneOf(SITE_PROVIDERS);
const oneSite = object({ siteId: isSiteId });

export const siteRequestValidators = {
  "site.list": empty,
  "site.create": object({ name: str() }, { projectId: str() }),
  "site.check": oneSite,
  "site.preview": object({ siteId: isSiteId, which: oneOf(["working", "live"]) }),
  "site.publish": object({
    siteId: isSiteId,
    hash: isSiteHash,
    connectionId: isSiteId,
    confirm,
  }),
  "site.versions": oneSite,
  "site.restore": object({ siteId: isSiteId, n: isVersionN, connectionId: isSiteId, confirm }),
  "site.domain.attach": object({ siteId: isSiteId, name: str(1, 253), confirm }),
  "site.dashboard": object({ siteId: isSiteId }, { refresh: literal(true) }),
  "site.open": object({ siteId: isSiteId, target: oneOf(SITE_OPEN_TARGETS) }),
  "site.handover": object({ siteId: isSiteId, hash: isSiteHash }),
  "site.profile.dismiss": oneSite,
  "site.host.set": object({ siteId: isSiteId, connectionId: isSiteId }),
  "site.connections.connect": object({ provider }),
  "site.connections.addToken": object({ provider, token: str(1, SITE_TOKEN_MAX) }),
  "site.connections.chooseAccount": object({ attempt: isSiteAttempt, accountId: isSiteAccountId }),
  "site.connections.cancel": object({ attempt: isSiteAttempt }),
  "site.connections.disconnect": object({ connectionId: isSiteId, confirm }),
};
