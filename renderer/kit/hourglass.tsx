/*
 * Draws a decorative hourglass as inline SVG, hidden from assistive technology. The sand shapes
 * are wider than the glass and are clipped to its bulbs, so they can move without showing outside.
 * The motion itself is left to the class names.
 */
import { useId } from "react";

const GLASS = "M16 8h32v12c0 11-14 16-14 24s14 13 14 24v12H16V68c0-11 14-16 14-24S16 31 16 20z";
/**
 * The upper half of GLASS, closed at the neck: y 44, the middle of the 88 high view box, from x 34
 * to 30. The lower clip uses the same path.
 */
const UPPER_BULB = "M16 8h32v12c0 11-14 16-14 24h-4c0-8-14-13-14-24z";
const GLINT = "M21.5 14v6";

/** A picture only: it turns once when it comes, and then rests while the sand runs out. */
export function Hourglass() {
  const id = `hourglass-${useId()}`; // several may stand on one page
  return (
    <svg className="hourglass" viewBox="0 0 64 88" aria-hidden focusable={false}>
      <clipPath id={`${id}-upper`}>
        <path d={UPPER_BULB} />
      </clipPath>
      <clipPath id={`${id}-lower`}>
        <path d={UPPER_BULB} className="hourglass-opposite" />
      </clipPath>
      <g className="hourglass-turn">
        <path d={GLASS} className="hourglass-glass" />
        <g clipPath={`url(#${id}-upper)`}>
          <path d="M10 14h44v32H10z" className="hourglass-sand" />
        </g>
        <g clipPath={`url(#${id}-lower)`}>
          <path d="M10 55q22-10 44 0v25H10z" className="hourglass-sand is-filling" />
        </g>
        <path d={GLASS} />
        <path d="M11 8h42M11 80h42" strokeWidth="4" />
        <path d={GLINT} strokeWidth="1.5" />
        <path d={GLINT} strokeWidth="1.5" className="hourglass-opposite" />
        <path d="M32 44v35" className="hourglass-stream" />
      </g>
    </svg>
  );
}
