/** A command or address as it will be run or opened, whole. */
export function CommandLine({ children }: { readonly children: string }) {
  return (
    // So that somebody without a mouse can scroll it.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
    <pre className="command-line" tabIndex={0}>
      {children}
    </pre>
  );
}
