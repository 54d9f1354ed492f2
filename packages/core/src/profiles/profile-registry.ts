/*
 * Keeps the list of AI accounts with their project and role bindings, models, accounts in use and
 * lead provider, and decides whether a run may start on one. Reads load the state afresh and don't
 * wait for changes. Changes go one after another through a queue to write, which applies a
 * function to the current state and saves the result unless it is the very same object. That
 * function works on plain state values and throws to refuse, so a refused change saves nothing.
 * Accounts are handed out through withModel, which joins in models stored apart from them.
 */
import type { EventLog } from "@app/shared/log";
import type { GoogleConfig } from "@app/shared/persisted/files/google-config";
import type { Profile, ProfileState } from "@app/shared/persisted/files/profiles";
import type { RunRole } from "@app/shared/runs/adapter";
import { isRunModelName } from "@app/shared/runs/model-labels";
import { PROVIDERS } from "@app/shared/runs/run-events";
import type { ProviderId } from "@app/shared/runs/run-events";
import {
  BUILT_IN_PROFILE_IDS,
  EMPTY_PROFILE_STATE,
  isGoogleSubscription,
} from "./built-in-profiles.ts";
import { cliEnvFor } from "./cli-env.ts";
import type { CliEnv, EnvPorts } from "./cli-env.ts";
import { cleanBlocked, withBlocked } from "./duplicate-profiles.ts";
import type { BlockedProfiles } from "./duplicate-profiles.ts";
import { checkNewProfile, modelNameOf, placeProfile } from "./new-profile.ts";
import type { NewProfile } from "./new-profile.ts";
import { ProfileError } from "./profile-error.ts";
import type { ProfileStore } from "./profile-store.ts";

export interface ProfileRegistry {
  list(): Promise<readonly Profile[]>;
  /**
   * Rejects with profile_not_found for an unknown id, as do the other methods that need an
   * existing account.
   */
  get(id: string): Promise<Profile>;
  /** `beforeSave` gets the account before anything is written; when it fails, nothing is. */
  add(
    input: NewProfile,
    hooks?: { readonly beforeSave?: (profile: Profile) => void | Promise<void> },
  ): Promise<Profile>;
  rename(id: string, label: string): Promise<Profile>;
  /** Leaves the configuration folder and the stored key alone. */
  remove(id: string): Promise<Profile>;
  /**
   * Null takes the binding away; any other id must belong to an account.
   */
  setForProject(projectId: string, id: string | null): Promise<void>;
  /**
   * Null when the project has no binding of its own.
   */
  forProject(projectId: string): Promise<Profile | null>;
  setForRole(projectId: string, role: RunRole, id: string | null): Promise<void>;
  /** The role's account, else the project's. */
  forRole(projectId: string, role: RunRole): Promise<Profile | null>;
  acknowledgeGoogleNotice(at: string): Promise<void>;
  googleNoticeAcknowledgedAt(): Promise<string | null>;
  /** The account, when a run may start on it. */
  checkRun(id: string): Promise<Profile>;
  prepareRun(id: string, ports: EnvPorts): Promise<CliEnv>;
  /**
   * Null or a blank name clears the model.
   */
  setModel(id: string, model: string | null): Promise<Profile>;
  /** Keeps the model that a run told; false when there is nothing new to keep. */
  setObservedModel(id: string, model: string): Promise<boolean>;
  /**
   * One account per provider is in use, so this replaces the provider's earlier one; antigravity
   * accounts are refused.
   */
  setInUse(id: string, options?: { readonly lead?: boolean }): Promise<Profile>;
  /**
   * Account ids by provider, without those whose account no longer exists.
   */
  inUse(): Promise<Readonly<Partial<Record<ProviderId, string>>>>;
  setLead(provider: ProviderId): Promise<ProviderId>;
  /**
   * Null when no lead is set or its provider has no account left.
   */
  lead(): Promise<ProviderId | null>;
  /** The account that is kept in place of this duplicate. */
  blockedBy(id: string): Promise<string | null>;
  /**
   * Replaces the whole map after cleaning it, and moves accounts in use off blocked ones; true
   * when that changed the stored state.
   */
  applyBlocked(map: BlockedProfiles): Promise<boolean>;
}

export interface ProfileRegistryDeps {
  readonly store: ProfileStore;
  readonly clock: { now(): number };
  readonly log: EventLog;
  /**
   * Only an explicit false for googleSubscriptionEnabled stops such runs; a missing config allows
   * them.
   */
  readonly config?: GoogleConfig;
}

/** A change answers the next state, or the very same one when there is nothing to save. */
interface Changed<T> {
  readonly state: ProfileState;
  readonly answer: T;
}

export function createProfileRegistry(deps: ProfileRegistryDeps): ProfileRegistry {
  const { store, clock, log, config } = deps;

  // The tail of the chain: each change starts when the one before has settled, so two calls can't
  // both build on the same old state.
  let queue: Promise<unknown> = Promise.resolve();
  function queued<T>(task: () => Promise<T>): Promise<T> {
    const result = queue.then(task);
    // The tail swallows a failure so that later changes still run; the caller gets it through
    // result.
    queue = result.catch(() => undefined);
    return result;
  }

  /** A damaged list shows no accounts; only changes are refused. */
  async function read(): Promise<ProfileState> {
    try {
      return (await store.load()) ?? EMPTY_PROFILE_STATE;
    } catch (error) {
      // Other load errors are passed on, so a passing read failure isn't taken for an empty list.
      if (error instanceof ProfileError && error.code === "profiles_unreadable")
        return EMPTY_PROFILE_STATE;
      throw error;
    }
  }

  async function write<T>(change: (state: ProfileState) => Changed<T>): Promise<T> {
    let changed: Changed<T> | null = null;
    const step = (stored: ProfileState | null): ProfileState | null => {
      const state = stored ?? EMPTY_PROFILE_STATE;
      changed = change(state);
      // The comparison is by identity: a change that copies the state is saved even when its
      // content is equal.
      return changed.state === state ? null : changed.state;
    };
    // The store's own update is preferred, as it reads and writes in one call; without it, the
    // queue alone keeps changes apart.
    if (store.update) await store.update(step);
    else {
      const next = step(await store.load());
      if (next) await store.save(next);
    }
    // Reached when a store's update returns without having called step, in which case there is no
    // answer to give.
    if (!changed) throw new Error("profiles_update_skipped_change");
    return (changed as Changed<T>).answer;
  }

  const change = <T>(step: (state: ProfileState) => Changed<T>): Promise<T> =>
    queued(() => write(step));

  /** A change of one account, which is answered as it is then. */
  const changeProfile = (
    id: string,
    step: (state: ProfileState, profile: Profile) => ProfileState,
  ): Promise<Profile> =>
    change((state) => {
      // Finding the account first makes an unknown id fail before the step runs.
      const next = step(state, find(state, id));
      return { state: next, answer: withModel(next, find(next, id)) };
    });

  const refuseRun = (profile: Profile, code: ProfileError["code"]): never => {
    log.warn("profiles.run_refused", { profileId: profile.id, code });
    throw new ProfileError(code, profile.id);
  };

  const registry: ProfileRegistry = {
    async list() {
      const state = await read();
      return state.profiles.map((profile) => withModel(state, profile));
    },

    async get(id) {
      const state = await read();
      return withModel(state, find(state, id));
    },

    async add(input, hooks) {
      // Faults that can be seen from the input alone are refused before the queue is entered.
      checkNewProfile(input);
      const createdAt = new Date(clock.now()).toISOString();
      // Planning, hook and write form one queued task, so no other change of this registry can
      // take the planned id in between.
      const profile = await queued(async () => {
        let announced: string | null = null;
        if (hooks?.beforeSave) {
          const planned = placeProfile(
            (await store.load()) ?? EMPTY_PROFILE_STATE,
            input,
            createdAt,
          );
          announced = planned.profile.id;
          await hooks.beforeSave(withModel(planned.state, planned.profile));
        }
        // Calls write directly, because change would queue a task behind this one and both would
        // wait for ever.
        return write((state) => {
          const placed = placeProfile(state, input, createdAt);
          // The id is worked out again from the state as it is at the write. If claude:work was
          // announced and claude:work-2 would now be placed, the add fails, since the hook has
          // acted on the first id.
          if (announced !== null && placed.profile.id !== announced)
            throw new ProfileError("invalid_profile", announced);
          return { state: placed.state, answer: withModel(placed.state, placed.profile) };
        });
      });
      const { id, provider, mode } = profile;
      log.info("profiles.added", { profileId: id, provider, mode });
      return profile;
    },

    async rename(id, label) {
      if (label.trim() === "") throw new ProfileError("invalid_profile", id);
      const profile = await changeProfile(id, (state) => ({
        ...state,
        profiles: state.profiles.map((each) =>
          each.id === id ? { ...each, label: label.trim() } : each,
        ),
      }));
      log.info("profiles.renamed", { profileId: id });
      return profile;
    },

    async remove(id) {
      const profile = await change((state) => {
        const removed = find(state, id);
        // The answer is built from the state before the removal, so it still carries the account's
        // models.
        return { state: withoutProfile(state, removed), answer: withModel(state, removed) };
      });
      log.info("profiles.removed", { profileId: id, folderKept: profile.folder !== undefined });
      return profile;
    },

    async setForProject(projectId, id) {
      await change((state) => {
        const { [projectId]: _old, ...others } = state.projectProfiles;
        if (id === null) return { state: { ...state, projectProfiles: others }, answer: null };
        find(state, id);
        return {
          state: { ...state, projectProfiles: { ...others, [projectId]: id } },
          answer: null,
        };
      });
      log.info("profiles.project_bound", { projectId, profileId: id });
    },

    async forProject(projectId) {
      return boundTo(await read(), projectId);
    },

    async setForRole(projectId, role, id) {
      await change((state) => {
        if (id !== null) find(state, id);
        // The map is read through own, so a project called "constructor" finds nothing instead of
        // an inherited member.
        const { [role]: _old, ...others } = own(state.roleProfiles, projectId) ?? {};
        const roles = id === null ? others : { ...others, [role]: id };
        return {
          state: { ...state, roleProfiles: { ...state.roleProfiles, [projectId]: roles } },
          answer: null,
        };
      });
      log.info("profiles.role_bound", { projectId, role, profileId: id });
    },

    async forRole(projectId, role) {
      const state = await read();
      const id = own(state.roleProfiles, projectId)?.[role];
      // A role bound to an account that is gone rejects with profile_not_found; it doesn't fall
      // back to the project's.
      return id === undefined ? boundTo(state, projectId) : withModel(state, find(state, id));
    },

    async acknowledgeGoogleNotice(at) {
      await change((state) => ({
        state: { ...state, googleNoticeAcknowledgedAt: at },
        answer: null,
      }));
      log.info("profiles.google_notice_acknowledged", { at });
    },

    googleNoticeAcknowledgedAt: async () => (await read()).googleNoticeAcknowledgedAt ?? null,

    async checkRun(id) {
      const state = await read();
      const profile = withModel(state, find(state, id));
      // The switch and the notice concern the Google subscription alone; other accounts pass once
      // they are found.
      if (!isGoogleSubscription(profile)) return profile;
      // Asked before the notice, so nobody is told to accept a notice for something that is
      // switched off.
      if (config?.googleSubscriptionEnabled === false)
        refuseRun(profile, "google_subscription_disabled");
      if (state.googleNoticeAcknowledgedAt === undefined)
        refuseRun(profile, "google_notice_required");
      return profile;
    },

    // The check comes first, so a refused run neither fetches a key nor touches a settings file.
    prepareRun: async (id, ports) => cliEnvFor(await registry.checkRun(id), ports),

    async setModel(id, model) {
      const name = model === null || model.trim() === "" ? null : modelNameOf(model, id);
      const profile = await changeProfile(id, (state) => {
        const { [id]: _old, ...others } = state.models ?? {};
        return { ...state, models: name === null ? others : { ...others, [id]: name } };
      });
      log.info("profiles.model_set", { profileId: id, cleared: name === null });
      return profile;
    },

    async setObservedModel(id, model) {
      const stored = await change((state) => {
        find(state, id);
        // Unlike setModel, this doesn't trim: a name with blanks around it is ignored. Answering
        // the same state makes write skip the save.
        if (!isPlainModelName(model) || own(state.observedModels, id) === model)
          return { state, answer: false };
        const observedModels = { ...state.observedModels, [id]: model };
        return { state: { ...state, observedModels }, answer: true };
      });
      if (stored) log.info("profiles.observed_model_set", { profileId: id });
      return stored;
    },

    async setInUse(id, options) {
      const profile = await changeProfile(id, (state, { provider }) => {
        if (provider === "antigravity") throw new ProfileError("invalid_profile", id);
        return {
          ...state,
          inUse: { ...state.inUse, [provider]: id },
          ...(options?.lead === true && { lead: provider }),
        };
      });
      log.info("profiles.in_use_set", { profileId: id, provider: profile.provider });
      return profile;
    },

    async inUse() {
      // Filtered when read, so an id left behind in the stored map isn't handed out.
      const { inUse, profiles } = await read();
      return Object.fromEntries(
        Object.entries(inUse ?? {}).filter(([, id]) => profiles.some((each) => each.id === id)),
      );
    },

    async setLead(provider) {
      // Checks the value at run time too, since the type alone can't hold back a caller with an
      // unchecked string.
      if (!PROVIDERS.includes(provider))
        throw new ProfileError("invalid_profile", String(provider));
      await change((state) => ({ state: { ...state, lead: provider }, answer: null }));
      log.info("profiles.lead_set", { provider });
      return provider;
    },

    async lead() {
      const { lead, profiles } = await read();
      // The stored lead stays as it is, and shows again once its provider has an account.
      return lead !== undefined && profiles.some(({ provider }) => provider === lead) ? lead : null;
    },

    async blockedBy(id) {
      const state = await read();
      // Cleaned against the present accounts on each call, so an entry whose account is gone or no
      // longer a login isn't answered.
      return own(cleanBlocked(state, state.blocked ?? {}), id) ?? null;
    },

    async applyBlocked(map) {
      const { dirty, entries, news, moved } = await change((state) => blockIn(state, map));
      // Logged only when the valid entries differ; a mere tidying of stale ones answers true but
      // isn't logged as new.
      if (news) log.info("profiles.blocked_set", { count: entries });
      for (const [profileId, by] of moved) log.info("profiles.inuse_moved", { profileId, by });
      return dirty;
    },
  };
  return registry;
}

/** An entry of a map whose keys come from elsewhere. */
const own = <T>(map: Readonly<Record<string, T>> | undefined, key: string): T | undefined =>
  map && Object.hasOwn(map, key) ? map[key] : undefined;

/**
 * Stricter than isRunModelName alone: " opus " fails here because trimming would change it.
 */
const isPlainModelName = (model: string | undefined): model is string =>
  isRunModelName(model) && model === model.trim();

function find(state: ProfileState, id: string): Profile {
  const profile = state.profiles.find((each) => each.id === id);
  if (!profile) throw new ProfileError("profile_not_found", id);
  return profile;
}

function boundTo(state: ProfileState, projectId: string): Profile | null {
  const id = own(state.projectProfiles, projectId);
  return id === undefined ? null : withModel(state, find(state, id));
}

/** The account as others see it: its models are kept apart from it. */
function withModel(state: ProfileState, profile: Profile): Profile {
  // Models written on the account itself are dropped; those in the state's maps take their place,
  // and without an entry the field is absent.
  const { model: _model, observedModel: _observed, ...rest } = profile;
  const model = own(state.models, profile.id);
  const observedModel = own(state.observedModels, profile.id);
  return {
    ...rest,
    ...(model !== undefined && { model }),
    ...(isPlainModelName(observedModel) && { observedModel }),
  };
}

const without = <T>(
  map: Readonly<Record<string, T>>,
  drop: (key: string, value: unknown) => boolean,
) => Object.fromEntries(Object.entries(map).filter(([key, value]) => !drop(key, value)));

/**
 * Builds the state without the account and without what refers to it. Bindings and accounts in use
 * are dropped by value, models by key.
 */
function withoutProfile(state: ProfileState, { id, provider }: Profile): ProfileState {
  const { lead, inUse, models, observedModels, retiredIds = [], ...rest } = state;
  const profiles = state.profiles.filter((profile) => profile.id !== id);
  // Built-in ids need no retiring, because freeId treats them as taken anyway.
  const retire = !BUILT_IN_PROFILE_IDS.has(id) && !retiredIds.includes(id);
  const retired = retire ? [...retiredIds, id] : retiredIds;
  const isIt = (_key: string, value: unknown) => value === id;
  const isOf = (key: string) => key === id;
  // The lead is kept unless it is the removed account's provider and no other account of that
  // provider remains.
  const next: ProfileState = {
    ...rest,
    profiles,
    projectProfiles: without(state.projectProfiles, isIt),
    roleProfiles: Object.fromEntries(
      Object.entries(state.roleProfiles).map(([project, roles]) => [project, without(roles, isIt)]),
    ),
    ...(models && { models: without(models, isOf) }),
    ...(observedModels && { observedModels: without(observedModels, isOf) }),
    ...(inUse && { inUse: without(inUse, isIt) }),
    ...(lead !== undefined &&
      (lead !== provider || profiles.some((each) => each.provider === provider)) && { lead }),
    ...(retired.length > 0 && { retiredIds: retired }),
  };
  // Cleaned against the new list: with c removed, an entry from b to c goes as well, and b is free
  // again.
  return withBlocked(next, cleanBlocked(next, next.blocked ?? {}));
}

/**
 * Works out the next state for a new map of duplicates, together with what the caller needs for
 * its answer and its log.
 */
function blockIn(state: ProfileState, map: BlockedProfiles) {
  const before = cleanBlocked(state, state.blocked ?? {});
  const after = cleanBlocked(state, map);
  const entries = Object.keys(after).length;
  // Equal counts aren't enough: {a: b} and {c: b} both have one entry, so each new entry is also
  // looked up in the old map.
  const news =
    entries !== Object.keys(before).length ||
    Object.entries(after).some(([id, by]) => own(before, id) !== by);
  // With b in use and b blocked by c, this gives the pair b, c. One step is enough, because
  // cleanBlocked leaves no target that is blocked itself.
  const moved = Object.values(state.inUse ?? {}).flatMap((id): (readonly [string, string])[] => {
    const by = own(after, id);
    return by === undefined ? [] : [[id, by]];
  });
  // Compares with the stored map as it is, uncleaned, so stale entries get written away. A move
  // counts by itself, as a blocked account may have been put in use after the map was saved.
  const dirty = moved.length > 0 || JSON.stringify(state.blocked ?? {}) !== JSON.stringify(after);
  const inUse = Object.fromEntries(
    Object.entries(state.inUse ?? {}).map(([provider, id]) => [provider, own(after, id) ?? id]),
  );
  const next = withBlocked(moved.length > 0 ? { ...state, inUse } : state, after);
  // Unless something is dirty, the original object goes back, which tells write not to save.
  return { state: dirty ? next : state, answer: { dirty, entries, news, moved } };
}
