/*
 * Tells the user which account already holds a login and puts optional actions, passed as
 * children, below that sentence.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import type { ReactNode } from "react";
import { useT } from "../foundation/text.tsx";
import { profileLabel } from "./profile-facts.ts";

export interface BlockedByNoteProps {
  readonly profiles: readonly ProfileView[];
  /** The account that already holds the login. */
  readonly by?: string;
  readonly children?: ReactNode;
}

export function BlockedByNote({ profiles, by, children }: BlockedByNoteProps) {
  const t = useT();
  const keeper = profiles.find(({ id }) => id === by);
  // Covers both an undefined `by` and an id that matches no profile, so callers can render the
  // note without checking first.
  if (!keeper) return null;
  return (
    <div className="stack-close" data-duplicate-kept-by={keeper.id}>
      <p className="caption">{t("ui.accounts.blocked", { label: profileLabel(keeper, t) })}</p>
      {children && <div className="row row-wrap">{children}</div>}
    </div>
  );
}
