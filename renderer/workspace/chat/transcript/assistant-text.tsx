/*
 * Draws one answer of an AI: the provider's mark, a caption with provider and model, then the text
 * as Markdown. Links that parseFileLink accepts open through fileLinks; without fileLinks no link
 * is resolved. A card without a provider gets a gap for the mark and no caption.
 */
import { modelLabel } from "@app/shared/runs/model-labels";
import { useCallback } from "react";
import { MarkdownView } from "../../../foundation/markdown/markdown-view.tsx";
import { useFields } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import type { CardOf } from "../card-kinds.ts";
import type { ChatModel } from "../chat-model.ts";
import { ProviderMark } from "../provider-mark.tsx";
import { parseFileLink, type FileLinks } from "./file-link.ts";

export interface AssistantTextProps {
  readonly card: CardOf<"text">;
  readonly model: ChatModel;
  readonly fileLinks?: FileLinks;
}

/** What an AI answered. */
export function AssistantText({ card, model, fileLinks }: AssistantTextProps) {
  const t = useT();
  const { models, providerLogos } = useFields(model.store, "models", "providerLogos");
  const { provider, text } = card;
  // The card's own model goes before the default one; with neither, the caption uses the general
  // default wording.
  const used = card.model ?? card.defaultModel;
  // Keeps its identity until fileLinks changes, so that MarkdownView isn't handed a new function
  // with every render.
  const resolve = useCallback(
    (link: string) => {
      const path = fileLinks && parseFileLink(link, fileLinks.root);
      return path === undefined ? undefined : { path, open: () => fileLinks!.show(path) };
    },
    [fileLinks],
  );
  return (
    <article className="answer">
      {provider ? (
        <ProviderMark provider={provider} logos={providerLogos} />
      ) : (
        <i className="mark-gap" />
      )}
      <div className="stack-close grow">
        {provider && (
          <p className="caption muted">
            {t("ui.chat.assistantCaption", {
              provider: t(`ui.provider.${provider}`),
              model: used ? modelLabel(models[provider] ?? [], used) : t("ui.chat.model.default"),
            })}
          </p>
        )}
        <MarkdownView text={text} fileLink={fileLinks && resolve} />
      </div>
    </article>
  );
}
