/** Names of time zones that mean the same everywhere (RFC 5322, 4.3), and those in letters from Russia. */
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

/** Requires an unambiguous month: "05.01.2026" may be a day in January or in May. */
const MONTH = /jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec|^\s*\d{4}-\d/i;

/** Parses the Date field of a letter; undefined if it cannot be read. */
export function dateOf(value: string): Date | undefined {
  if (!MONTH.test(value)) return undefined;
  // RFC 5322: the time zone counts as UTC if its name is unknown.
  const text = value.replace(/(\d:\d\d)\s+([a-z]+)\s*(\(.*)?$/i, (all, time: string, word: string) =>
    /^[ap]m$/i.test(word) ? all : `${time} ${ZONES[word.toUpperCase()] ?? '+0000'}`,
  );
  const date = new Date(text);
  // Dates are sorted as text and sent to servers, so years must have four digits.
  const hasUsualYear = date.getUTCFullYear() > 0 && date.getUTCFullYear() < 10_000;
  return hasUsualYear ? date : undefined;
}
