/*
 * Tests the profile registry through its public methods, on top of the built-in accounts and a
 * store that lives in memory. Each registry test calls setUp for a fresh disk, registry and log,
 * changes accounts, then looks at the answers and at what reached the disk. The disk holds the
 * state after the built-in accounts were taken out, so its content differs from what list answers.
 * The last test checks pasted API keys and needs no registry.
 */
import { inspect } from "node:util";
import type { ProfileState } from "@app/shared/persisted/files/profiles";
import { expect, test } from "vitest";
import { checkApiKey } from "@app/shared/check-api-key";
import { withDefaultsStore } from "./built-in-profiles.ts";
import type { EnvPorts } from "./cli-env.ts";
import { ProfileError } from "./profile-error.ts";
import type { ProfileStore } from "./profile-store.ts";
import { createProfileRegistry } from "./profile-registry.ts";

/**
 * Without a config the registry gets none at all, which leaves the Google subscription switched
 * on.
 */
function setUp(config?: { googleSubscriptionEnabled?: boolean }) {
  const disk: { state: ProfileState | null } = { state: null };
  const store: ProfileStore = {
    load: async () => disk.state,
    save: async (state) => void (disk.state = state),
    // A null from the change means nothing to save, so the disk keeps what it had.
    update: async (change) => void (disk.state = change(disk.state) ?? disk.state),
  };
  const lines: string[] = [];
  const write = (event: string, fields = {}) =>
    void lines.push(`${event} ${JSON.stringify(fields)}`);
  // Both levels write to the same lines, so a test can search everything that was logged.
  const log = { info: write, warn: write };
  const registry = createProfileRegistry({
    store: withDefaultsStore(store),
    clock: { now: () => 0 },
    log,
    ...(config && { config }),
  });
  const login = (label: string, provider: "claude" | "codex" = "claude") =>
    registry.add({ provider, label, mode: "login", folder: `/p/${label}` });
  return { disk, registry, login, log, lines };
}

/**
 * Matches on name and code alone, so the ids that an error carries don't matter here.
 */
const refusal = (code: string) => expect.objectContaining({ name: "ProfileError", code });

test("ids come from labels, and no removed account's id is given again", async () => {
  const { registry, login, disk } = setUp();
  // The accents are stripped and each run of other characters becomes one hyphen; a second account
  // with the same label gets "-2".
  expect((await login("Công việc Đà Lạt")).id).toBe("claude:cong-viec-da-lat");
  expect((await login("Công việc Đà Lạt")).id).toBe("claude:cong-viec-da-lat-2");
  // This label has no letter or digit, so the id falls back to "profile".
  expect((await login("…")).id).toBe("claude:profile");
  // The built-in login already holds "claude:default", though nothing on the disk says so.
  expect((await login("default")).id).toBe("claude:default-2");
  await registry.remove("claude:profile");
  // The id was retired by the removal, so the next account of that name starts at 2.
  expect((await login("profile")).id).toBe("claude:profile-2");
  expect(disk.state?.retiredIds).toEqual(["claude:profile"]);
});

test("built-in accounts are there without a file, and stored only once they differ", async () => {
  const { registry, disk } = setUp();
  const ids = ["claude:default", "codex:default", "antigravity:subscription"];
  expect((await registry.list()).map(({ id }) => id)).toEqual(ids);
  await registry.rename("claude:default", " Nhà ");
  // Only the renamed account is stored, with its label trimmed; the other two still equal their
  // built-in form.
  expect(disk.state?.profiles.map(({ label }) => label)).toEqual(["Nhà"]);
  await registry.rename("claude:default", "default");
  // With its old label back, the account equals the built-in one again and leaves the disk.
  expect(disk.state?.profiles).toEqual([]);
  const second = { provider: "antigravity", label: "x", mode: "subscription" } as const;
  await expect(registry.add(second)).rejects.toEqual(refusal("subscription_exists"));
  // A subscription takes no folder, and that check comes before the look for an existing
  // subscription.
  await expect(registry.add({ ...second, folder: "/x" })).rejects.toEqual(
    refusal("invalid_profile"),
  );
});

test("a removed account leaves no binding, model or mark behind", async () => {
  const { registry, login, disk } = setUp();
  const { id } = await login("work");
  await registry.setModel(id, " opus ");
  await registry.setObservedModel(id, "claude-opus-5-6");
  await registry.setForProject("shop", id);
  await registry.setForRole("shop", "tester", id);
  await registry.setInUse(id, { lead: true });
  expect(await registry.forRole("shop", "pm")).toMatchObject({ id, model: "opus" });
  await registry.remove(id);
  expect(await registry.forRole("shop", "tester")).toBeNull();
  // The id may remain in retiredIds alone, so that list is cut out of the text before the search.
  expect(JSON.stringify(disk.state).replace(JSON.stringify([id]), "")).not.toContain(id);
  expect(await registry.lead()).toBe("claude"); // the built-in login is one
});

test("an account is not added when its key could not be kept", async () => {
  const { registry, disk } = setUp();
  const input = { provider: "codex", label: "key", mode: "apiKey", folder: "/k" } as const;
  // Stands for a secret store that fails, at the moment before the account is saved.
  const beforeSave = () => Promise.reject(new ProfileError("api_key_store_failed"));
  await expect(registry.add(input, { beforeSave })).rejects.toEqual(
    refusal("api_key_store_failed"),
  );
  expect(disk.state).toBeNull();
  const seen: string[] = [];
  // Both calls start at once with the same label. The queue makes the second plan its id after the
  // first is saved, giving codex:key and codex:key-2; otherwise both hooks would be told
  // codex:key.
  const [first, second] = await Promise.all([
    registry.add(input, { beforeSave: ({ id }) => void seen.push(id) }),
    registry.add(input, { beforeSave: ({ id }) => void seen.push(id) }),
  ]);
  expect(seen).toEqual([first.id, second.id]);
});

test("a duplicate account is blocked only by a login of the same tool that is not blocked itself", async () => {
  const { registry, login, disk } = setUp();
  for (const label of ["a", "b", "c"]) await login(label);
  await registry.setInUse("claude:b");
  // Only b to c survives: a points at b, which is itself blocked, c points at another tool's
  // login, and the default points at itself.
  expect(
    await registry.applyBlocked({
      "claude:a": "claude:b",
      "claude:b": "claude:c",
      "claude:c": "codex:default",
      "claude:default": "claude:default",
    }),
  ).toBe(true);
  expect(disk.state?.blocked).toEqual({ "claude:b": "claude:c" });
  // The account in use was b, so its place went to c.
  expect(await registry.inUse()).toEqual({ claude: "claude:c" });
  // The same map again changes nothing, which the answer false tells.
  expect(await registry.applyBlocked({ "claude:b": "claude:c" })).toBe(false);
  await registry.remove("claude:c");
  // With c gone the entry points at no account, and an empty map is left out of the state
  // altogether.
  expect(disk.state).not.toHaveProperty("blocked");
});

test("the Google plan runs only after its notice, and never when it is switched off", async () => {
  const id = "antigravity:subscription";
  const { registry } = setUp();
  await expect(registry.checkRun(id)).rejects.toEqual(refusal("google_notice_required"));
  await registry.acknowledgeGoogleNotice("2026-01-01T00:00:00.000Z");
  expect((await registry.checkRun(id)).id).toBe(id);
  // The notice is acknowledged here too, so the switch alone is what refuses the run.
  const off = setUp({ googleSubscriptionEnabled: false }).registry;
  await off.acknowledgeGoogleNotice("2026-01-01T00:00:00.000Z");
  await expect(off.checkRun(id)).rejects.toEqual(refusal("google_subscription_disabled"));
});

test("a damaged list shows no accounts and takes no change", async () => {
  const failing = () => Promise.reject(new ProfileError("profiles_unreadable"));
  const { log } = setUp();
  const store = withDefaultsStore({ load: failing, save: failing, update: failing });
  const registry = createProfileRegistry({ store, clock: { now: () => 0 }, log });
  // Reading turns this one error into an empty state, without even the built-in accounts, because
  // the wrapped load fails before they are added.
  expect(await registry.list()).toEqual([]);
  await expect(registry.setLead("codex")).rejects.toEqual(refusal("profiles_unreadable"));
});

test("a run sees its own account's folder and key, and no print shows the key", async () => {
  const { registry, log, lines } = setUp();
  // The settings file exists beforehand with a foreign entry, to see that it outlives the change.
  const disk = new Map([["/g/.gemini/antigravity-cli/settings.json", '{"theme":"dark"}']]);
  const secrets = new Map<string, string>();
  const ports: EnvPorts = {
    files: {
      join: (...parts) => parts.join("/"),
      readText: async (file) => disk.get(file) ?? null,
      writeText: async (file, text) => void disk.set(file, text),
      ensureDir: async () => {},
    },
    secrets: { get: async (name) => secrets.get(name) ?? null },
    log,
  };
  const folder = "/g";
  const { id } = await registry.add({
    provider: "antigravity",
    label: "key",
    mode: "apiKey",
    folder,
  });
  // No secret is stored yet, and the account itself was added without asking for one.
  await expect(registry.prepareRun(id, ports)).rejects.toEqual(refusal("api_key_missing"));
  secrets.set("gemini-api-key:antigravity:key", "s3cret");
  const run = await registry.prepareRun(id, ports);
  expect(run.env).toEqual({ USERPROFILE: folder, HOME: folder });
  expect(run.secretEnv.reveal()).toEqual({ GEMINI_API_KEY: "s3cret" });
  // Covers four ways to text: Node's inspect, JSON, string conversion and the log lines.
  expect(
    [inspect(run), JSON.stringify(run), `${run.secretEnv as unknown as string}`, ...lines].join(),
  ).not.toContain("s3cret");
  expect(JSON.parse([...disk.values()][0]!)).toEqual({ theme: "dark", modelProvider: "gemini" });
  // Valid JSON, but a list and not a record of settings, so it is refused.
  disk.set([...disk.keys()][0]!, "[]");
  await expect(registry.prepareRun(id, ports)).rejects.toEqual(refusal("agy_settings_unreadable"));
});

// Blanks around a key are cut off, one inside it is refused, and 513 characters are too many.
test.each([
  ["  sk-1 ", { ok: true, key: "sk-1" }],
  [" ", { ok: false, code: "api_key_empty" }],
  ["sk 1", { ok: false, code: "api_key_whitespace" }],
  ["k".repeat(513), { ok: false, code: "api_key_too_long" }],
])("a pasted key %#", (raw, answer) => expect(checkApiKey(raw)).toEqual(answer));
