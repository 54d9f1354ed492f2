import { TITLE_MAX } from "@app/shared/clean-title";
import type { ComponentProps } from "react";
import { TextInput } from "../../kit/text-fields.tsx";

/** Once, when the field appears: who comes back to it from another window wants to go on typing. */
const selectAll = (input: HTMLInputElement | null) => input?.select();

/** The field in which a project or a task gets another name. Its form reads it by `typedTitleOf`. */
export function TitleInput(props: Omit<ComponentProps<typeof TextInput>, "name" | "ref">) {
  return (
    <TextInput {...props} ref={selectAll} name="title" maxLength={TITLE_MAX} autoComplete="off" />
  );
}

export function typedTitleOf(form: HTMLFormElement): string {
  const field = form.elements.namedItem("title");
  return field instanceof HTMLInputElement ? field.value : "";
}
