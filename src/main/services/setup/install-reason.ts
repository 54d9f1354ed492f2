/** What winget's exit codes say; the last of the refusals is Windows' own "access denied". */
const CODES = {
  no_network: [0x8a150107, 0x8a150008, 0x8a15006b, 0x8a150086, 0x8a150045, 0x8a15004b],
  denied: [0x8a150019, 0x8a15003a, 0x8a15010f, 0x8a15001b, 0x8a15001c, 0x80070005],
  cancelled: [0x8a150005, 0x8a15010c, 0x8a150077],
  not_found: [0x8a150014],
} as const;

export type InstallReason = keyof typeof CODES | `exit_${number}`;

const REASONS = Object.keys(CODES) as readonly (keyof typeof CODES)[];

/** Why an install failed; null when it did not, or when nobody knows. */
export function installReason(code: number | null): InstallReason | null {
  if (code === null || code === 0 || !Number.isInteger(code)) return null;
  const unsigned = code >>> 0; // the same code comes signed or unsigned
  const named = REASONS.find((reason) => (CODES[reason] as readonly number[]).includes(unsigned));
  return named ?? `exit_${unsigned}`;
}

export const installFixKey = (reason: InstallReason): string =>
  `setup.install.${reason.startsWith("exit_") ? "exit_other" : reason}`;
