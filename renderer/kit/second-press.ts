/** Many people press everything twice: the second press must not undo what the first has done. */
export const isSecondPress = (event: Event): boolean =>
  event instanceof MouseEvent && event.detail > 1;
