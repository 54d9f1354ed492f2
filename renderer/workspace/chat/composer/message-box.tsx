/*
 * Holds the field for the next message together with its suggestions, attachments and toolbar. The
 * text lives in a draft store outside React's state, so that send can read the newest value
 * whichever render it came from. Typing and picking both go through setText, which also starts or
 * ends the search for files; the suggestions are then worked out anew from the text in each
 * render. Keys go to composerKeyDown first and, if it doesn't take them, to handleComposerEnter,
 * which calls send.
 */
import {
  useEffect,
  useRef,
  useState,
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
} from "react";
import { useFields, useStore } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { IconButton } from "../../../kit/button.tsx";
import { Pill } from "../../../kit/card.tsx";
import { fileNameOf } from "../../../kit/file-name.ts";
import { OptionList } from "../../../kit/option-list.tsx";
import { TextArea } from "../../../kit/text-fields.tsx";
import { composerDraftOf, type ChatModel } from "../chat-model.ts";
import { composerKeyDown, handleComposerEnter } from "./composer-keys.ts";
import { ComposerToolbar } from "./composer-toolbar.tsx";
import { insertMention, mentionQuery, suggestionsFor, type Suggestions } from "./suggestions.ts";

export interface MessageBoxProps {
  readonly model: ChatModel;
  readonly locale: string;
  /** The chosen account has yet to get its user's consent. */
  readonly needsConsent: boolean;
}

/** What the user calls the file; in front of it stands what keeps two of one name apart. */
const attachedName = (ref: string): string => fileNameOf(ref).replace(/^[0-9a-f]{8}-/, "");

/** Where the user writes to the AI. */
export function MessageBox({ model, locale, needsConsent }: MessageBoxProps) {
  const t = useT();
  const draft = composerDraftOf(model);
  const text = useStore(draft);
  const { commands, files, profiles, profileId, planner, attachments } = useFields(
    model.store,
    "commands",
    "files",
    "profiles",
    "profileId",
    "planner",
    "attachments",
  );
  const [highlight, setHighlight] = useState(0);
  /** The draft on which the suggestions were closed. */
  const [closedOn, setClosedOn] = useState<string>();
  const field = useRef<HTMLTextAreaElement>(null);
  /** The message that is on its way: a second press must not send it twice. */
  const underWay = useRef<string>(undefined);

  useEffect(() => {
    // After a new project or an answered question the hands are free for the next message.
    const isFree = document.activeElement === document.body;
    // The model's wish takes the focus even from another field; without it the focus is taken only
    // when no element has it.
    if (model.wantsComposerFocus() || isFree) field.current?.focus();
  }, [model]);

  const suggestions = suggestionsFor(text, { commands, files, profileId });
  // Closing holds for one exact text: after Escape on "/co" the list stays away, "/com" brings it
  // back, and going back to "/co" hides it again.
  const rows = closedOn === text ? [] : suggestions.rows;
  // The highlight may outlast a longer list: 5 with 3 rows left becomes 2. With no rows it is 0
  // and not -1.
  const index = Math.min(highlight, Math.max(0, rows.length - 1));

  function setText(next: string): void {
    draft.set(next);
    const query = mentionQuery(next);
    // The second test looks at the text before the change. When an edit ends a mention, findFiles
    // must still be called, without a query, to clear the old list; text without a mention before
    // or after asks for nothing.
    if (query !== undefined || mentionQuery(text) !== undefined) void model.findFiles(query);
  }

  function pick(at: number): void {
    const row = rows[at];
    if (!row) return;
    setHighlight(0);
    const provider = profiles.find(({ id }) => id === profileId)?.provider;
    // A command replaces the whole text, while a file goes into the text where insertMention puts
    // it. Going through setText also ends or renews the file search.
    setText(
      suggestions.kind === "slash" ? `/${row.name} ` : insertMention(text, row.name, provider),
    );
  }

  async function send(): Promise<void> {
    // Read from the store and not from the rendered text, because the toolbar can hold a send from
    // an earlier render.
    const sent = draft.get();
    // The text itself is compared, so a different message typed in the meantime can still go out.
    if (sent === underWay.current) return;
    underWay.current = sent;
    model.setAway(false);
    try {
      // What was typed while the message was on its way is the next one.
      if ((await model.send(sent)) && draft.get() === sent) draft.set("");
    } finally {
      // Cleared on failure too; otherwise the same text could not be tried again.
      underWay.current = undefined;
    }
  }

  function attachFrom(event: ClipboardEvent | DragEvent, data: DataTransfer): void {
    // Without files the event keeps its default, so pasted or dropped text is left to the browser.
    if (data.files.length === 0) return;
    // Keeps the browser from handling the files itself, such as by opening a dropped one.
    event.preventDefault();
    void model.attachFiles([...data.files]);
  }

  function paste(event: ClipboardEvent): void {
    // Cells of a spreadsheet come as their text and as a picture of them: the text is meant.
    if (event.clipboardData.getData("text") === "") attachFrom(event, event.clipboardData);
  }

  function onKeyDown(event: KeyboardEvent): void {
    // Read at the moment of the key press: the box needs no subscription to the cards and isn't
    // redrawn for each new one.
    const { cards, activeRunId } = model.store.get();
    const taken = composerKeyDown(event, {
      text,
      lastSent: cards.findLast((card) => card.kind === "user")?.text,
      active: activeRunId !== undefined,
      setText,
      stop: () => void model.stop(),
      suggestions: {
        count: rows.length,
        index,
        move: setHighlight,
        pick,
        // Remembers the text instead of a flag, so nothing has to open the list again.
        close: () => setClosedOn(text),
      },
    });
    // Only a missing consent counts as busy. During a run Enter still sends, just as the toolbar's
    // button stays enabled.
    if (!taken) handleComposerEnter(event, needsConsent, () => void send(), text);
  }

  return (
    // Files may be dropped anywhere on the box; the button in it does the same.
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions
    <div
      className="message-box"
      onDragOver={(event) => event.preventDefault()}
      onDrop={(event) => attachFrom(event, event.dataTransfer)}
    >
      {rows.length > 0 && <SuggestionList suggestions={suggestions} index={index} onPick={pick} />}
      <TextArea
        ref={field}
        aria-label={t("ui.chat.composer")}
        placeholder={t(planner ? "ui.chat.placeholder.planner" : "ui.chat.placeholder")}
        minRows={2}
        maxRows={10}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={onKeyDown}
        onFocus={model.composerFocused}
        onPaste={paste}
        data-chat-composer
      />
      {attachments.length > 0 && (
        <ul className="attachments">
          {attachments.map((ref) => (
            <li key={ref}>
              <Pill tone="neutral">
                <span className="one-line" title={attachedName(ref)}>
                  {attachedName(ref)}
                </span>
                <IconButton
                  size="sm"
                  icon="close"
                  aria-label={`${t("ui.chat.attachRemove")}: ${attachedName(ref)}`}
                  onClick={() => model.removeAttachment(ref)}
                />
              </Pill>
            </li>
          ))}
        </ul>
      )}
      <ComposerToolbar model={model} locale={locale} needsConsent={needsConsent} onSend={send} />
    </div>
  );
}

interface SuggestionListProps {
  readonly suggestions: Suggestions;
  readonly index: number;
  readonly onPick: (index: number) => void;
}

function SuggestionList({ suggestions: { kind, rows }, index, onPick }: SuggestionListProps) {
  const t = useT();
  // The prefix is for show: what comes back from a choice is the row's position as a string, which
  // pick uses to find the bare name.
  const prefix = kind === "slash" ? "/" : "";
  return (
    <OptionList
      label={t(`ui.chat.${kind}.label`)}
      className="suggestions quiet-options"
      numbered={false}
      value={String(index)}
      onChoose={(value) => onPick(Number(value))}
      options={rows.map(({ name, description }, at) => ({
        value: String(at),
        text: `${prefix}${name}`,
        number: at + 1,
        content: (
          <>
            <span className="mono">
              {prefix}
              {name}
            </span>
            {description && <span className="option-note">{description}</span>}
          </>
        ),
      }))}
      data-slash-menu
    />
  );
}
