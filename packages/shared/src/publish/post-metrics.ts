import { isIsoUtc } from "../ipc/fields.ts";
import { arrayOf, literal, object, oneOf, str, where, whole } from "../ipc/guard-kit.ts";
import type { Guarded } from "../ipc/guard-kit.ts";

export const PUBLISH_METRICS_STATES = ["none", "ok", "unavailable"] as const;
export type PublishMetricsState = (typeof PUBLISH_METRICS_STATES)[number];

/** The scheduling service's names of the figures that can be shown, in the order of their tiles. */
export const POST_METRIC_NAMES = [
  "reach",
  "impressions",
  "reactions",
  "comments",
  "views",
  "clicks",
  "shares",
  "reposts",
  "saves",
  "follows",
  "quotes",
  "viewers",
] as const;
export type PostMetricName = (typeof POST_METRIC_NAMES)[number];

/** The scheduling service's own time of its figures, kept as it came. */
export const METRICS_TIME =
  /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d{1,9})?(?:Z|[+-]\d{2}:\d{2})$/;
export const metricsTime = where(
  str(1, 64),
  (text) => METRICS_TIME.test(text) && !Number.isNaN(Date.parse(text)),
);

export const positiveWhole = whole(1);

export const metricEntry = object({ name: oneOf(POST_METRIC_NAMES), value: positiveWhole });
export type PostMetric = Guarded<typeof metricEntry>;

/** Figures and the service's time belong to "ok" alone; without a connection nothing was fetched. */
export const isPublishMetricsView = where(
  object(
    {
      state: oneOf(PUBLISH_METRICS_STATES),
      windowDays: literal(30),
      metrics: arrayOf(metricEntry, POST_METRIC_NAMES.length),
    },
    { updatedAt: metricsTime, fetchedAt: isIsoUtc },
  ),
  ({ state, metrics, updatedAt, fetchedAt }) =>
    state === "ok"
      ? fetchedAt !== undefined && new Set(metrics.map(({ name }) => name)).size === metrics.length
      : metrics.length === 0 &&
        updatedAt === undefined &&
        (state === "unavailable" || fetchedAt === undefined),
);
export type PublishMetricsView = Guarded<typeof isPublishMetricsView>;
