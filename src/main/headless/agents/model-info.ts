/*
 * Works out which models an account may choose from and which one its runs use. The account's own
 * files count before the lists and defaults passed in as deps. In createModelInfo, resolve builds
 * on choices, and the other two methods build on these; no result is kept, so each call asks for
 * the files again. A missing or broken file counts as one that says nothing.
 * createCodexModelReader stands apart, with a stricter reading of config.toml.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { ModelChoice } from "@app/shared/ipc/accounts";
import { isRecord } from "@app/shared/ipc/guard-kit";
import type { Profile } from "@app/shared/persisted/files/profiles";
import { isRunModelName, modelDefaultEffort, modelEntry } from "@app/shared/runs/model-labels";
import { EFFORTS } from "@app/shared/runs/run-events";
import type { ProviderId } from "@app/shared/runs/run-events";

/** The model that an account's runs use when nobody chooses one. */
export interface ResolvedModel {
  readonly model: string;
  readonly effort?: string;
  /** Told by the tool itself, by its own settings, or ours. */
  readonly from: "observed" | "settings" | "default";
}

type ModelProfile = Pick<Profile, "provider" | "folder" | "observedModel">;

export interface ModelInfo {
  choices(profile: ModelProfile): Promise<readonly ModelChoice[]>;
  resolve(profile: ModelProfile): Promise<ResolvedModel | null>;
  /** The efforts that the model offers; null when that is not known. */
  supportedEfforts(profile: ModelProfile, model: string | null): Promise<readonly string[] | null>;
  /** What to run in place of a model that is not offered; null when it is. */
  fallback(profile: ModelProfile, model: string): Promise<string | null>;
}

export interface ModelInfoDeps {
  /**
   * A function, not a value, so each call works with the lists as they are at that moment.
   */
  readonly models: () => Readonly<Record<ProviderId, readonly ModelChoice[]>>;
  readonly defaults: () => Readonly<
    Partial<Record<ProviderId, { readonly model: string; readonly effort?: string }>>
  >;
  /** Null for a file that cannot be read. */
  readonly read?: (file: string) => Promise<string | null>;
}

interface OwnSettings {
  readonly model?: string;
  readonly effort?: string;
}

/**
 * A name with outer blanks is refused, not trimmed.
 */
const validModel = (value: unknown): value is string =>
  isRunModelName(value) && value === value.trim();
const isEffort = (value: unknown): value is string =>
  (EFFORTS as readonly unknown[]).includes(value);

const readText = (file: string): Promise<string | null> => readFile(file, "utf8").catch(() => null);

function parseJson(text: string | null): unknown {
  try {
    return text === null ? null : JSON.parse(text);
  } catch {
    return null; // The tool's own file: as good as none.
  }
}

/**
 * Each field is judged alone, so an unfit model doesn't cost a sound effort.
 */
export function parseClaudeSettings(text: string | null): OwnSettings {
  const settings = parseJson(text);
  if (!isRecord(settings)) return {};
  const { model, effortLevel } = settings;
  return {
    ...(validModel(model) && { model }),
    ...(isEffort(effortLevel) && { effort: effortLevel }),
  };
}

/**
 * Takes only double-quoted values without a quote inside, with an optional comment behind. The
 * line `model = "abc" # usual` gives the key "model" and the value "abc"; a single-quoted value
 * doesn't match.
 */
const SETTING = /^\s*(model|model_reasoning_effort)\s*=\s*"([^"]*)"\s*(?:#.*)?$/;

/** The lines before the first table; the last sound one of a key counts. */
export function parseCodexConfig(text: string | null): OwnSettings {
  let own: OwnSettings = {};
  for (const line of (text ?? "").split(/\r?\n/)) {
    // In TOML a key below a table header belongs to that table, so a "model" there isn't the
    // general setting.
    if (/^\s*\[/.test(line)) break;
    // A line that doesn't match gives an empty array, which leaves key and value undefined and
    // both tests below false.
    const [, key, value] = SETTING.exec(line) ?? [];
    if (key === "model" && validModel(value)) own = { ...own, model: value };
    if (key === "model_reasoning_effort" && isEffort(value)) own = { ...own, effort: value };
  }
  return own;
}

/** The models that Codex itself offers this account; null without a usable list. */
export function parseCodexCache(text: string | null): readonly ModelChoice[] | null {
  const cache = parseJson(text);
  const items: readonly unknown[] =
    isRecord(cache) && Array.isArray(cache.models) ? cache.models : [];
  const found = items.flatMap((item) => {
    // Returning an empty array from flatMap drops the item. Only models marked "list" with a
    // usable slug go on.
    if (!isRecord(item) || item.visibility !== "list" || !validModel(item.slug)) return [];
    const { slug, display_name: name, default_reasoning_level: usual, priority } = item;
    const levels: readonly unknown[] = Array.isArray(item.supported_reasoning_levels)
      ? item.supported_reasoning_levels
      : [];
    // Levels with an unknown effort fall out here; repeated ones are merged by the Set below.
    const efforts = levels.map((level) => (isRecord(level) ? level.effort : null)).filter(isEffort);
    const choice: ModelChoice = {
      id: slug,
      label: typeof name === "string" && name.trim() !== "" && name.length <= 100 ? name : slug,
      efforts: [...new Set(efforts)],
      ...(isEffort(usual) && { defaultEffort: usual }),
    };
    // A model without a priority goes to the end.
    return [{ choice, rank: typeof priority === "number" ? priority : Number.POSITIVE_INFINITY }];
  });
  // The equality test comes first because Infinity minus Infinity is NaN, which is no order. Ranks
  // 2, none and 1 become 1, 2, none; equal ranks keep the file's order.
  const sorted = found.toSorted((a, b) => (a.rank === b.rank ? 0 : a.rank - b.rank));
  const byId = new Map<string, ModelChoice>();
  // This runs after sorting, so of two entries with the same slug the one with the lower rank
  // stays.
  for (const { choice } of sorted) if (!byId.has(choice.id)) byId.set(choice.id, choice);
  // Null, not an empty list, makes choices fall back to the list from deps.
  return byId.size > 0 ? [...byId.values()] : null;
}

/** Which models an account may choose from, and which one it uses now. */
export function createModelInfo(deps: ModelInfoDeps): ModelInfo {
  const { read = readText } = deps;
  // An account without a folder of its own has no file read for it: its settings are empty and its
  // choices come from deps.
  const own = (profile: ModelProfile, file: string): Promise<string | null> =>
    profile.folder?.trim() ? read(join(profile.folder, file)) : Promise.resolve(null);

  async function ownSettings(profile: ModelProfile): Promise<OwnSettings> {
    switch (profile.provider) {
      case "claude":
        return parseClaudeSettings(await own(profile, "settings.json"));
      case "codex":
        return parseCodexConfig(await own(profile, "config.toml"));
      case "antigravity":
        return {};
    }
  }

  async function choices(profile: ModelProfile): Promise<readonly ModelChoice[]> {
    const { provider } = profile;
    const offered =
      provider === "codex" ? parseCodexCache(await own(profile, "models_cache.json")) : null;
    return offered ?? deps.models()[provider];
  }

  async function resolve(profile: ModelProfile): Promise<ResolvedModel | null> {
    const { provider, observedModel } = profile;
    const list = await choices(profile);
    const settings = await ownSettings(profile);
    const usual = deps.defaults()[provider];
    // Only for Codex does the head of the list count as a choice: after sorting, that is the model
    // with the lowest priority number, or the first from deps when there is no cache.
    const first = provider === "codex" ? list[0]?.id : undefined;
    // What the tool reported goes before the account's settings, then comes the head of the Codex
    // list, and last the default.
    const model = observedModel ?? settings.model ?? first ?? usual?.model;
    if (model === undefined) return null;
    // An effort in the settings counts even when the model was observed. Next comes the listed
    // default of this model. The effort of the general default is used only when its model is the
    // one chosen, as it was set for that model.
    const effort =
      settings.effort ??
      modelDefaultEffort(list, model) ??
      (model === usual?.model ? usual.effort : undefined);
    // "default" also covers a model taken from the head of the Codex list.
    return {
      model,
      ...(effort !== undefined && { effort }),
      from:
        observedModel !== undefined
          ? "observed"
          : settings.model !== undefined
            ? "settings"
            : "default",
    };
  }

  return {
    choices,
    resolve,
    async supportedEfforts(profile, model) {
      // Without a model, the question is about the one that the account would use now.
      const id = model ?? (await resolve(profile))?.model;
      if (id === undefined) return null;
      return modelEntry(await choices(profile), id)?.efforts ?? null;
    },
    async fallback(profile, model) {
      const list = await choices(profile);
      // An empty list can't tell what is offered, so it gives no reason to replace the model.
      if (list.length === 0 || list.some(({ id }) => id === model)) return null;
      return deps.defaults().antigravity?.model ?? null;
    },
  };
}

/** Reads the model that Codex uses for an account when it is told none; null when nobody can tell. */
export function createCodexModelReader(
  home: string,
): (profile: ModelProfile) => Promise<string | null> {
  // Unlike the settings above, an account without its own folder is read from .codex in the home
  // folder.
  return async ({ provider, folder }) => {
    if (provider !== "codex") return null;
    const text = await readText(
      join(folder?.trim() ? folder : join(home, ".codex"), "config.toml"),
    );
    // Trimming also removes the carriage return of Windows line ends.
    for (const line of (text ?? "").split("\n").map((each) => each.trim())) {
      if (line.startsWith("[")) return null;
      const value = /^model\s*=\s*"([^"]*)"\s*(?:#.*)?$/.exec(line)?.[1];
      // The first model line decides: if its value is unfit the answer is null, and no later line
      // is tried, whereas parseCodexConfig takes the last sound one.
      if (value !== undefined) return /^[\w.:-]{1,100}$/.test(value) ? value : null;
    }
    return null;
  };
}
