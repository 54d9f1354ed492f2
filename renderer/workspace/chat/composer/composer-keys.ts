/*
 * Turns key presses in the message box into actions. composerKeyDown goes first and takes the keys
 * that drive the suggestions, stop a run or recall the last message; handleComposerEnter is meant
 * for what it leaves, so that Enter picks from an open list and sends otherwise. Nothing is
 * remembered between presses: the text, the list and the callbacks come with each call.
 */
import type { KeyboardEvent } from "react";

type Key = Pick<
  KeyboardEvent,
  "key" | "keyCode" | "shiftKey" | "ctrlKey" | "metaKey" | "preventDefault"
> & { readonly nativeEvent: Pick<KeyboardEvent["nativeEvent"], "isComposing"> };

/** The list of suggestions over the message box. */
export interface SuggestionKeys {
  readonly count: number;
  readonly index: number;
  readonly move: (index: number) => void;
  readonly pick: (index: number) => void;
  readonly close: () => void;
}

export interface ComposerContext {
  readonly text: string;
  readonly lastSent?: string;
  /** An AI is at work. */
  readonly active: boolean;
  readonly setText: (text: string) => void;
  readonly stop: () => void;
  readonly suggestions: SuggestionKeys;
}

/** Vietnamese is typed by composing letters: those keys are the input method's. */
const isComposing = (event: Key): boolean => event.nativeEvent.isComposing || event.keyCode === 229;

/** Answers whether it has taken the key. */
export function composerKeyDown(event: Key, context: ComposerContext): boolean {
  if (isComposing(event)) return false;
  const act = keyAction(event, context);
  if (!act) return false;
  event.preventDefault();
  act();
  return true;
}

function keyAction(event: Key, context: ComposerContext): (() => void) | undefined {
  const { key } = event;
  const isPlain = !event.shiftKey && !event.ctrlKey && !event.metaKey;
  const { count, index, move, pick, close } = context.suggestions;
  if (count > 0) {
    if (key === "Escape") return close;
    // With a modifier held the key is left alone, so Ctrl+Enter still sends over an open list.
    if (!isPlain) return undefined;
    if (key === "ArrowDown") return () => move((index + 1) % count);
    // Adding count keeps the result from going negative: with 3 rows, up from 0 gives (0 - 1 + 3)
    // % 3 = 2.
    if (key === "ArrowUp") return () => move((index - 1 + count) % count);
    if (key === "Enter" || key === "Tab") return () => pick(index);
    return undefined;
  }
  if (key === "Escape" && context.active) return context.stop;
  const { lastSent } = context;
  // Only a blank box recalls; in written text the arrow must go on moving the caret.
  const recalls = key === "ArrowUp" && isPlain && context.text.trim() === "";
  return recalls && lastSent !== undefined ? () => context.setText(lastSent) : undefined;
}

/** Enter sends, Shift+Enter begins a line. While busy nothing is sent. */
export function handleComposerEnter(
  event: Key,
  busy: boolean,
  send: () => void,
  text: string,
): void {
  if (event.key !== "Enter" || isComposing(event)) return;
  // Ctrl or Meta sends even with Shift held or a blank text, but not while busy.
  const forced = event.ctrlKey || event.metaKey;
  if (event.shiftKey && !forced) return;
  event.preventDefault();
  if (!busy && (forced || text.trim() !== "")) send();
}
