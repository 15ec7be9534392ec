/** What a server does not do for a rule now, it may do a few minutes later. */
export const TRIED_AGAIN_AFTER_MS = 5 * 60_000;

export const sayingThatItIsTriedAgain = (cause: string): string =>
  `Через несколько минут программа попробует ещё раз. ${cause}`;
