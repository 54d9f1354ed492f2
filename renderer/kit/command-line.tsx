import { classNames } from "./class-names.ts";
import { dataPropsOf, type DataProps } from "./data-props.ts";

export interface CommandLineProps extends DataProps {
  readonly className?: string;
  readonly children: string;
}

/** A command, address or report as it will be run, opened or sent: whole, and to be read to its end. */
export function CommandLine({ className, children, ...data }: CommandLineProps) {
  return (
    <pre
      {...dataPropsOf(data)}
      className={classNames("command-line", className)}
      // So that somebody without a mouse can scroll it.
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
      tabIndex={0}
    >
      {children}
    </pre>
  );
}
