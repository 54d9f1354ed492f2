/** US dollars per million tokens. */
export interface ModelPrice {
  readonly inputPerMTok: number;
  readonly cachedInputPerMTok: number;
  readonly outputPerMTok: number;
  /** The provider's public price page, and the day it was read. */
  readonly sourceUrl: string;
  readonly readOn: string;
}

const price = (input: number, cached: number, output: number): ModelPrice => ({
  inputPerMTok: input,
  cachedInputPerMTok: cached,
  outputPerMTok: output,
  sourceUrl: "https://openai.com/api/pricing/",
  readOn: "2026-11-01",
});

/** The models whose cost the tool does not tell itself. */
export const MODEL_PRICES: Readonly<Record<string, ModelPrice>> = {
  "gpt-5.6-terra": price(2, 0.2, 12),
  "gpt-5.6-luna": price(0.2, 0.02, 1.2),
  "gpt-5.6-sol": price(4, 0.4, 20),
};

export interface TokenCounts {
  readonly inTok: number;
  readonly outTok: number;
  readonly cacheTok: number;
}

/** Null for a model without a price or counts that make no sense: an unknown cost is never 0. */
export function estimateCostUsd(model: string, tokens: TokenCounts): number | null {
  const id = model.trim().toLowerCase();
  if (!Object.hasOwn(MODEL_PRICES, id)) return null;
  const { inTok, outTok, cacheTok } = tokens;
  if (![inTok, outTok, cacheTok].every((count) => Number.isFinite(count) && count >= 0))
    return null;
  const { inputPerMTok, cachedInputPerMTok, outputPerMTok } = MODEL_PRICES[id]!;
  return (
    (inTok * inputPerMTok + cacheTok * cachedInputPerMTok + outTok * outputPerMTok) / 1_000_000
  );
}

/** Four decimals, with the comma of Vietnamese locales. */
export function formatCostUsd(usd: number, locale: string): string {
  const separator = locale.toLowerCase().startsWith("vi") ? "," : ".";
  // 0.00005 times 10,000 is a hair below one half: settle the product before rounding it.
  const units = Math.floor(Number((usd * 10_000).toPrecision(12)) + 0.5);
  if (usd > 0 && units === 0) return `<0${separator}0001`;
  const digits = String(units).padStart(5, "0");
  return `${digits.slice(0, -4)}${separator}${digits.slice(-4)}`;
}
