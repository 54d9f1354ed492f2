/*
 * Reads the optional model lists and default models of a brand folder, keeping just the entries
 * that pass the checks. Both exported readers parse models.json afresh and walk PROVIDERS, so keys
 * of other providers are ignored. An unfit entry drops out alone and the rest stays.
 */
import { readFileSync } from "node:fs";
import path from "node:path";
import { recordOf } from "@app/shared/foreign-json";
import type { BrandModel } from "@app/shared/ipc/app";
import { isRunModelName } from "@app/shared/runs/model-labels";
import { PROVIDERS } from "@app/shared/runs/run-events";
import type { ProviderId } from "@app/shared/runs/run-events";

export interface BrandModelDefault {
  readonly model: string;
  readonly effort?: string;
  /** Where the default was read, and on which day. */
  readonly source: string;
  readonly read: string;
}

type Fields = Readonly<Record<string, unknown>>;

/** `models.json` is optional: without it, or when it is broken, there are no lists. */
function readModelFile(brandDir: string): Fields {
  try {
    const document: unknown = JSON.parse(readFileSync(path.join(brandDir, "models.json"), "utf8"));
    return recordOf(document);
  } catch {
    return {};
  }
}

/**
 * Builds a new object from named fields, so an extra one such as a price doesn't get through. An
 * id with outer blanks is refused, not trimmed: " sonnet" gives null.
 */
function toModel(entry: unknown): BrandModel | null {
  const { id, label, group, defaultEffort } = recordOf(entry);
  if (!isRunModelName(id) || id !== id.trim()) return null;
  // Spreading the label counts code points, so an emoji that takes two UTF-16 units counts once
  // towards the 100.
  if (typeof label !== "string" || label.trim() === "" || [...label].length > 100) return null;
  // An unknown group costs the whole model, while an unfit defaultEffort costs only that field.
  if (group !== undefined && group !== "current" && group !== "older") return null;
  return {
    id,
    label,
    ...(group !== undefined && { group }),
    ...(typeof defaultEffort === "string" && defaultEffort !== "" && { defaultEffort }),
  };
}

export function readBrandModels(brandDir: string): Record<ProviderId, readonly BrandModel[]> {
  const file = readModelFile(brandDir);
  const lists: Record<ProviderId, readonly BrandModel[]> = {
    claude: [],
    codex: [],
    antigravity: [],
  };
  for (const provider of PROVIDERS) {
    const entries = file[provider];
    if (!Array.isArray(entries)) continue;
    const byId = new Map<string, BrandModel>();
    // The first entry of an id wins and the file's order is kept.
    for (const model of entries.map(toModel))
      if (model && !byId.has(model.id)) byId.set(model.id, model);
    lists[provider] = [...byId.values()];
  }
  return lists;
}

export function readBrandDefaults(
  brandDir: string,
): Partial<Record<ProviderId, BrandModelDefault>> {
  const table = recordOf(readModelFile(brandDir).default);
  const defaults: Partial<Record<ProviderId, BrandModelDefault>> = {};
  for (const provider of PROVIDERS) {
    const { model, effort, source, read } = recordOf(table[provider]);
    // A default counts only with its source and day; both may be any string. Without a usable
    // effort it still stands.
    if (!isRunModelName(model) || typeof source !== "string" || typeof read !== "string") continue;
    defaults[provider] = {
      model,
      ...(typeof effort === "string" && effort !== "" && { effort }),
      source,
      read,
    };
  }
  return defaults;
}
