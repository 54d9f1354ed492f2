import type { PlatformPort, SpawnHandle } from "@app/platform/port";

export interface ChildTracker {
  wrap(platform: PlatformPort): PlatformPort;
  /** The children that still run. */
  live(): readonly SpawnHandle[];
}

/** Knows every child process that was started through a wrapped platform. */
export function trackChildren(): ChildTracker {
  const children = new Set<SpawnHandle>();
  return {
    wrap: (platform) => ({
      os: platform.os,
      paths: platform.paths,
      resolveCli: (tool) => platform.resolveCli(tool),
      pythonCandidates: () => platform.pythonCandidates(),
      spawn(request) {
        const handle = platform.spawn(request);
        children.add(handle);
        const forget = () => void children.delete(handle);
        handle.exit.then(forget, forget);
        return handle;
      },
    }),
    live: () => [...children],
  };
}
