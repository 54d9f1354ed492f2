/** Websites and their hosting: what the pages ask for, and what they are answered. */
import { empty, time } from "./fields.ts";
import {
  anyOf,
  arrayOf,
  bool,
  literal,
  matching,
  nullOr,
  num,
  object,
  oneOf,
  str,
  whole,
} from "./guard-kit.ts";
import type { Guard, Guarded } from "./guard-kit.ts";

/** The id of a site, and of a hosting connection. */
export const SITE_ID = /^[a-z0-9]{12}$/;
export const isSiteId = matching(SITE_ID);

/** The content hash of a checked site folder. */
export const SITE_HASH = /^[0-9a-f]{40}$/;
export const isSiteHash = matching(SITE_HASH);

/** One attempt to connect a hosting account. */
export const SITE_ATTEMPT = /^[A-Za-z0-9_-]{22}$/;
export const isSiteAttempt = matching(SITE_ATTEMPT);

/** An account of the hosting provider. */
export const SITE_ACCOUNT_ID = /^[0-9a-f]{32}$/;
export const isSiteAccountId = matching(SITE_ACCOUNT_ID);

/** The number of a site's published version. */
export const isVersionN = whole(1);

export const SITE_PROVIDERS = ["cloudflare"] as const;
export type SiteProvider = (typeof SITE_PROVIDERS)[number];

export const SITE_CONNECTION_STATUSES = ["ok", "reconnect"] as const;
export type SiteConnectionStatus = (typeof SITE_CONNECTION_STATUSES)[number];

/** How a hosting connection was made. */
export const SITE_CONNECTION_METHODS = ["oauth", "token"] as const;
export type SiteConnectionMethod = (typeof SITE_CONNECTION_METHODS)[number];

/** The state of a site's own domain. */
export const SITE_DOMAIN_STATES = ["pending", "active", "failed"] as const;
export type SiteDomainState = (typeof SITE_DOMAIN_STATES)[number];

/** The longest pasted hosting token, in UTF-16 units. */
export const SITE_TOKEN_MAX = 4_096;

/** What can be opened of a live site. */
export const SITE_OPEN_TARGETS = ["site", "contacts", "analytics"] as const;
export type SiteOpenTarget = (typeof SITE_OPEN_TARGETS)[number];

/** Whether a site's visits are counted. */
export const SITE_VISITS_STATES = ["on", "off", "unavailable"] as const;
export type SiteVisitsState = (typeof SITE_VISITS_STATES)[number];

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

const url = str(1, 2_048);
const count = whole(0);

/** One health check of a live site; `at` in milliseconds. */
export const health = object({
  at: num,
  answers: oneOf(["ok", "down"]),
  status: nullOr(num),
  cert: object({ valid: bool, daysLeft: nullOr(num) }),
  form: oneOf(["ok", "down", "off"]),
});
export type SiteHealthResult = Guarded<typeof health>;

/** A domain of the user's own, with the DNS record that they must set. */
export const domain = object({
  name: str(1, 253),
  state: oneOf(SITE_DOMAIN_STATES),
  cname: object({ name: str(0, 253), value: str(1, 253) }),
  at: time,
});
export type SiteDomain = Guarded<typeof domain>;

const isLiveVersion = object({ n: isVersionN, url, at: time });
export type LiveVersion = Guarded<typeof isLiveVersion>;

export const isSiteView = object({
  id: isSiteId,
  projectId: str(),
  name: str(),
  host: nullOr(
    object({ provider, connectionId: isSiteId, status: oneOf(SITE_CONNECTION_STATUSES) }),
  ),
  domain: nullOr(domain),
  live: nullOr(isLiveVersion),
  pending: bool,
  busy: bool,
  lastHealth: nullOr(health),
  profileChanged: bool,
});
export type SiteView = Guarded<typeof isSiteView>;

export const isConnection = object({
  id: isSiteId,
  provider,
  accountName: str(0, 200),
  method: oneOf(SITE_CONNECTION_METHODS),
  status: oneOf(SITE_CONNECTION_STATUSES),
  hasToken: bool,
});
export type SiteConnectionView = Guarded<typeof isConnection>;

/** What went wrong: a locale key, and the detail where there is one. */
export const isSiteFailure = object({ key: str(1, 100) }, { reason: str(1, 64) });
export type SiteFailure = Guarded<typeof isSiteFailure>;

/** The last good reading; `cause` says why a later one failed. */
const figure = <T>(value: Guard<T>) => object({ value, at: time }, { cause: isSiteFailure });

export const isDashboard = object({
  siteId: isSiteId,
  lastHealth: nullOr(health),
  domain: nullOr(domain),
  live: nullOr(isLiveVersion),
  visits: nullOr(figure(object({ d7: count, d30: count }))),
  contacts: nullOr(figure(count)),
  visitsState: oneOf(SITE_VISITS_STATES),
});
export type SiteDashboard = Guarded<typeof isDashboard>;

const isSiteProblem = object({ rule: str(1, 64) }, { path: str(1, 1_024) });
export type SiteProblem = Guarded<typeof isSiteProblem>;

const isSiteVersion = object({ n: isVersionN, at: time, live: bool });
export type SiteVersion = Guarded<typeof isSiteVersion>;

export const isSiteAccount = object({ id: isSiteAccountId, name: str() });
export type SiteAccount = Guarded<typeof isSiteAccount>;

const paths = arrayOf(str(1, 1_024), 10_000);
const site = isSiteView;
const connection = object({ connection: isConnection });

export const siteResponses = {
  "site.list": object(
    { sites: arrayOf(isSiteView), connections: arrayOf(isConnection) },
    { local: literal(true) },
  ),
  "site.create": object({ site }),
  "site.check": object({
    hash: isSiteHash,
    problems: arrayOf(isSiteProblem, 1_000),
    changes: object({ added: paths, changed: paths, removed: paths }),
  }),
  "site.preview": object({ url }),
  "site.publish": object({ site, result: oneOf(["published", "unchanged", "unknown"]) }),
  "site.versions": object({ versions: arrayOf(isSiteVersion, 1_000) }),
  "site.restore": object({
    site,
    result: oneOf(["restored", "unchanged", "unknown"]),
    reuploaded: bool,
  }),
  "site.domain.attach": object({ site }),
  "site.dashboard": isDashboard,
  "site.open": object({ opened: bool }),
  "site.handover": object({ files: count, bytes: count }),
  "site.profile.dismiss": object({ site }),
  "site.host.set": object({ site }),
  "site.connections.connect": object({ attempt: isSiteAttempt }),
  "site.connections.addToken": anyOf(
    connection,
    object({ attempt: isSiteAttempt, accounts: arrayOf(isSiteAccount, 50) }),
  ),
  "site.connections.chooseAccount": connection,
  "site.connections.cancel": empty,
  "site.connections.disconnect": empty,
};
