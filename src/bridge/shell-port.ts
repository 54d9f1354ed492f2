/** The page's side of the shell's channels; only a bridge script ever finds it. */
export interface ShellPort {
  request(channel: string, payload: unknown): Promise<unknown>;
  onMessage(listener: (channel: string, payload: unknown) => void): void;
}
