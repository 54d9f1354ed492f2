import { useEffect, useRef, type RefObject } from "react";

/**
 * Brings an element into sight when there is something new to read in it. What it said already when
 * it was drawn is not new.
 */
export function useNewsInSight<E extends HTMLElement>(news?: string): RefObject<E | null> {
  const element = useRef<E>(null);
  const known = useRef(news);
  useEffect(() => {
    if (news && news !== known.current) element.current?.scrollIntoView({ block: "nearest" });
    known.current = news;
  }, [news]);
  return element;
}
