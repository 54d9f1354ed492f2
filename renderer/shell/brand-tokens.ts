import { useLayoutEffect } from "react";

type Colors = Readonly<Record<string, string>>;
type TokenStyle = Readonly<Record<`--${string}`, string>>;

/** Which of the brand's colours each colour of the interface takes. */
export const BRAND_TOKEN_MAP = {
  canvas: "background",
  rail: "well",
  surface: "card",
  sunken: "well-2",
  border: "well-rule",
  "border-soft": "card-rule",
  text: "well-ink",
  "text-soft": "day-muted",
  "text-muted": "well-muted",
  primary: "primary",
  "primary-hover": "accent-deep",
  "on-primary": "light",
  selected: "accent-soft",
  focus: "accent-lo",
  success: "success-ink",
  "success-soft": "success-soft",
  attention: "attention-ink",
  "attention-soft": "attention-soft",
  "attention-rule": "attention-rule",
  danger: "danger-ink",
  "danger-soft": "danger-soft",
  "danger-rule": "danger-rule",
  "neutral-soft": "neutral-soft",
  brass: "accent-2-lo",
} as const;

export function brandTokenStyle(colors: Colors): TokenStyle {
  const style: Record<`--${string}`, string> = {};
  for (const [name, value] of Object.entries(colors)) style[`--brand-${name}`] = value;
  for (const [token, name] of Object.entries(BRAND_TOKEN_MAP)) {
    const value = colors[name];
    if (value !== undefined) style[`--ui-${token}`] = value;
  }
  return style;
}

interface Claims {
  readonly held: TokenStyle[];
  applied: readonly string[];
}

/** Kept with the style it writes to, so that whoever claims later finds what was set before. */
const claimsOf = new WeakMap<CSSStyleDeclaration, Claims>();

function apply(style: CSSStyleDeclaration, claims: Claims): void {
  const wanted = claims.held.at(-1) ?? {};
  for (const name of claims.applied) if (!(name in wanted)) style.removeProperty(name);
  for (const [name, value] of Object.entries(wanted)) style.setProperty(name, value);
  claims.applied = Object.keys(wanted);
}

function claim(colors: Colors): () => void {
  const { style } = document.documentElement;
  const claims = claimsOf.get(style) ?? { held: [], applied: [] };
  claimsOf.set(style, claims);
  const entry = brandTokenStyle(colors);
  claims.held.push(entry);
  apply(style, claims);
  return () => {
    claims.held.splice(claims.held.indexOf(entry), 1);
    apply(style, claims);
  };
}

/** Colours the whole page for as long as the view stands; the latest claim counts. */
export function useBrandTokens(colors: Colors): void {
  useLayoutEffect(() => claim(colors), [colors]);
}
