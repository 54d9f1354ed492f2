/*
 * Lists the files changed between the points `from` and `to` of a card and unfolds the diff of one
 * file at a time. A click on a path runs toggle, which fetches the patch through the model and
 * keeps it in the single `open` state. Diff then draws it under its row, with a look chosen by the
 * first character of the line. A row can also offer to open the file itself, if `show` is given.
 */
import type { ChangeEntry } from "@app/shared/ipc/chat-records";
import { useState } from "react";
import { useT } from "../../../foundation/text.tsx";
import { Button } from "../../../kit/button.tsx";
import { Card } from "../../../kit/card.tsx";
import { Text } from "../../../kit/text.tsx";
import type { CardOf } from "../card-kinds.ts";
import type { ChatModel } from "../chat-model.ts";
import { parseFileLink, type FileLinks } from "./file-link.ts";
import { patchLines } from "./patch-lines.ts";

export interface ChangesListProps {
  readonly card: CardOf<"changes">;
  readonly model: ChatModel;
  readonly show?: FileLinks["show"];
}

/**
 * Without a patch the diff is still being fetched, which Diff draws as nothing; null gets a
 * message instead.
 */
interface OpenDiff {
  readonly path: string;
  /** Null when it can't be shown. */
  readonly patch?: string | null;
}

/** The files that a turn changed, each with what changed in it. */
export function ChangesList({ card, model, show }: ChangesListProps) {
  const t = useT();
  const [open, setOpen] = useState<OpenDiff>();
  // `files` may be only a part: the title adds `more` to it, so 50 listed files and 12 more give
  // 62.
  const { from, to, files, more, shared } = card;
  // A diff needs both ends, and this check also narrows them to defined values for toggle below.
  if (from === undefined || to === undefined)
    return (
      <div data-changes="none">
        <Card compact>
          <Text textKey="ui.chat.changes.noBasis" muted />
        </Card>
      </div>
    );

  const toggle = async (path: string) => {
    // A second click on the open path closes it; its patch is dropped and fetched again the next
    // time.
    if (open?.path === path) return setOpen(undefined);
    // Set before the wait, so that the answer has an open path to be checked against.
    setOpen({ path });
    const patch = await model.changeDiff(from, to, path);
    // The answer counts only if its file is still the open one: if a.ts is clicked and then b.ts,
    // a late patch for a.ts leaves b.ts as it is. The updater form matters, since `open` in this
    // closure is the value from before the wait.
    setOpen((current) => (current?.path === path ? { path, patch } : current));
  };

  return (
    <div data-changes="list">
      <Card compact className="stack-close">
        <p className="label strong">
          {t("ui.chat.changes.title", { count: files.length + (more ?? 0) })}
        </p>
        <ul>
          {files.map((file) => (
            <li key={file.path}>
              <ChangeRow
                file={file}
                isOpen={open?.path === file.path}
                onToggle={() => void toggle(file.path)}
                show={show}
              />
              {open?.path === file.path && <Diff patch={open.patch} />}
            </li>
          ))}
        </ul>
        {more !== undefined && (
          <Text textKey="ui.chat.changes.more" vars={{ count: more }} caption muted />
        )}
        {shared && (
          <div data-changes="shared">
            <Text textKey="ui.chat.changes.shared" caption muted />
          </div>
        )}
      </Card>
    </div>
  );
}

interface ChangeRowProps {
  readonly file: ChangeEntry;
  readonly isOpen: boolean;
  readonly onToggle: () => void;
  readonly show?: FileLinks["show"];
}

function ChangeRow({ file, isOpen, onToggle, show }: ChangeRowProps) {
  const t = useT();
  const { path, status } = file;
  // The path goes to `show` as it stands, so the button appears only if parseFileLink gives it
  // back unchanged. Status D gets no button.
  const canShow = show && status !== "D" && parseFileLink(path, "") === path;
  return (
    <div className="change">
      <span className="change-letter" title={t(`ui.chat.changes.status.${status}`)}>
        {status}
      </span>
      <Button
        kind="ghost"
        size="sm"
        className="is-plain change-path"
        title={path}
        aria-expanded={isOpen}
        onClick={onToggle}
      >
        <span className="one-line">{path}</span>
      </Button>
      {canShow && (
        <Button
          kind="ghost"
          size="sm"
          iconAfter="next"
          className="push"
          title={path}
          onClick={() => show(path)}
          data-file-link={path}
        >
          {t("ui.chat.changes.open")}
        </Button>
      )}
    </div>
  );
}

function Diff({ patch }: Pick<OpenDiff, "patch">) {
  if (patch === undefined) return null;
  // A patch for which patchLines returns nothing ends in the same message as null.
  const lines = patch === null ? undefined : patchLines(patch);
  if (!lines) return <Text textKey="ui.chat.changes.denied" caption muted />;
  return (
    <pre
      className="diff"
      // It scrolls by the keyboard too.
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
      tabIndex={0}
      data-changes-patch
    >
      <code>
        {lines.map((line, at) => (
          // oxlint-disable-next-line react/no-array-index-key
          <span key={at} className={LINE_LOOKS[line[0] ?? ""]}>
            {line || " "}
          </span>
        ))}
      </code>
    </pre>
  );
}

/**
 * Lines that are empty or start with anything else find no entry and get no class.
 */
const LINE_LOOKS: Readonly<Partial<Record<string, string>>> = {
  "+": "added",
  "-": "removed",
};
