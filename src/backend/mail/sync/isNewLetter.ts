const WEEK_MS = 7 * 24 * 3_600_000;

/**
 * Whether rules may answer and forward a letter. Nobody expects it of old ones that are only fetched now: those up to
 * `lastUid` were there before the last synchronisation. What has no number on its server can only be judged by its date.
 */
export function isNewLetter(
  lastUid: number,
  UID: number | null | undefined,
  date: Date | undefined,
): boolean {
  if (UID && (lastUid === 0 || UID <= lastUid)) return false;
  return !date || date.getTime() > Date.now() - WEEK_MS;
}
