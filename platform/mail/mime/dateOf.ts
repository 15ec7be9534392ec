/** Zones that are written as words and mean one thing everywhere (RFC 5322, 4.3), and those of letters from Russia. */
const ZONES: Readonly<Record<string, string>> = {
  UT: '+0000',
  UTC: '+0000',
  GMT: '+0000',
  Z: '+0000',
  EST: '-0500',
  EDT: '-0400',
  CST: '-0600',
  CDT: '-0500',
  MST: '-0700',
  MDT: '-0600',
  PST: '-0800',
  PDT: '-0700',
  MSK: '+0300',
  MSD: '+0400',
};

/** "05.01.2026" is a day in January or in May, whoever reads it. */
const MONTH = /jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec|^\s*\d{4}-\d/i;

/** When a letter was written, as its field says it; nothing when that cannot be read. */
export function dateOf(value: string): Date | undefined {
  if (!MONTH.test(value)) return undefined;
  // RFC 5322: a word that nobody knows says nothing, and the time counts as universal.
  const text = value.replace(/(\d:\d\d)\s+([a-z]+)\s*(\(.*)?$/i, (all, time: string, word: string) =>
    /^[ap]m$/i.test(word) ? all : `${time} ${ZONES[word.toUpperCase()] ?? '+0000'}`,
  );
  const date = new Date(text);
  // Years of more than four figures, or before the first, can't stand in texts that are sorted, nor in what servers are
  // told.
  const hasUsualYear = date.getUTCFullYear() > 0 && date.getUTCFullYear() < 10_000;
  return hasUsualYear ? date : undefined;
}
