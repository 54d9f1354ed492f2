/*
 * Answers the app, feedback, signals and home calls with fixed values or with what the seed holds.
 * Nothing is stored between calls: signals.setEnabled echoes its argument, while signals.state
 * goes on answering true.
 */
import type { BrandInfo } from "@app/shared/ipc/app";
import type { Handlers } from "@app/shared/ipc/channels";
import type { World } from "../world.ts";

export const FAKE_BRAND: BrandInfo = {
  id: "fake",
  productName: "App",
  companyName: "Company",
  colors: { primary: "#1F3B2D", accent: "#B08D57", background: "#F7F5F0", text: "#1A1A1A" },
  urls: { website: "https://app.test/" },
  support: {},
  logoDataUrl: null,
  defaultLocale: "vi",
  locales: ["vi"],
};

export function appAnswers({
  seed,
  brand,
}: World): Handlers<"app" | "feedback" | "signals" | "home"> {
  // Seeded values win over the defaults: busy starts from zeros and takes over just the counts
  // that the seed names, and the locale falls back to the brand's default. updateState answers an
  // empty object until the seed has an update ready. Unreadable files are handed out as copies,
  // and their folder opens only for an id in that seeded list.
  return {
    "app.info": () => ({ version: "0.0.0", buildId: "fake", contractVersion: 1, os: "win" }),
    "app.brand": () => brand,
    "app.locale": () => ({
      locale: seed.locale ?? brand.defaultLocale,
      messages: seed.messages ?? {},
    }),
    "app.openExternal": () => ({ opened: false }),
    "app.openLogFolder": () => ({}),
    "app.updateState": () => (seed.updateReady === undefined ? {} : { ready: seed.updateReady }),
    "app.restartToUpdate": () => ({}),
    "app.busy": () => ({ chats: 0, teams: 0, approvals: 0, ...seed.busy }),
    "app.quitAnswer": () => ({}),
    "app.unreadable": () => ({ files: (seed.unreadable ?? []).map((file) => ({ ...file })) }),
    "app.openUnreadableFolder": ({ id }) => ({
      opened: (seed.unreadable ?? []).some((file) => file.id === id),
    }),
    "app.reportMissingKey": () => ({}),

    "feedback.copyDiagnostics": () => ({}),
    "feedback.openGroup": () => ({ opened: false }),
    "signals.state": () => ({ enabled: true }),
    "signals.setEnabled": ({ enabled }) => ({ enabled }),
    "signals.preview": () => ({ text: "" }),
    "home.get": () => ({}),
  };
}
