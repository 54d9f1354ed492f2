import { appPorts, createPlatform } from "@app/platform/platform";
import type { AppPorts, Brand, Env, PlatformPort } from "@app/platform/port";

/** This computer, as the services see it. */
export interface Machine {
  readonly platform: PlatformPort;
  readonly ports: AppPorts;
  /** The environment as it is now. */
  env(): Env;
  /** Makes the tools known that were installed since the start. */
  reloadPath(): Promise<void>;
}

export interface MachineOptions {
  readonly brand: Brand;
  readonly env: Env;
  wrapPlatform(platform: PlatformPort): PlatformPort;
  readonly ports?: AppPorts;
}

/** On Windows a variable's name may be written in any case. */
const withPath = (env: Env, path: string): Env => ({
  ...Object.fromEntries(Object.entries(env).filter(([name]) => name.toUpperCase() !== "PATH")),
  PATH: path,
});

export function createMachine(options: MachineOptions): Machine {
  const { brand, wrapPlatform, ports = appPorts() } = options;
  let env: Env = { ...options.env };
  const build = () => wrapPlatform(createPlatform({ brand, env }));
  let current = build();
  return {
    ports,
    env: () => env,
    async reloadPath() {
      env = withPath(env, await ports.readRegistryPath(env));
      current = build();
    },
    platform: {
      get os() {
        return current.os;
      },
      paths: {
        appDataDir: () => current.paths.appDataDir(),
        profilesDir: () => current.paths.profilesDir(),
        defaultWorkspace: () => current.paths.defaultWorkspace(),
        isSafeProjectRoot: (folder) => current.paths.isSafeProjectRoot(folder),
        isSafeWorkspace: (folder) => current.paths.isSafeWorkspace(folder),
      },
      resolveCli: (id) => current.resolveCli(id),
      pythonCandidates: () => current.pythonCandidates(),
      spawn: (request) => current.spawn(request),
    },
  };
}
