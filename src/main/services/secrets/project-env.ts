import type { SecretStore } from "./secret-store.ts";

const prefixOf = (projectId: string) => `project:${projectId}:`;

/** The name under which a project's environment variable is kept. */
export function projectSecretName(projectId: string, variable: string): string {
  return `${prefixOf(projectId)}${variable}`;
}

/** The variables of a project's runs. One that cannot be read fails the whole call. */
export async function projectRunEnv(
  secrets: SecretStore,
  projectId: string,
): Promise<Readonly<Record<string, string>>> {
  const prefix = prefixOf(projectId);
  const env: Record<string, string> = {};
  for (const name of await secrets.names(prefix)) {
    const variable = name.slice(prefix.length);
    if (variable === "" || variable.includes(":")) continue;
    const value = await secrets.get(name);
    if (value !== null) env[variable] = value;
  }
  return env;
}
