/**
 * Flags are stored as bit masks. The bit of a flag depends on its position in these lists: 1 for the first flag, 2 for the
 * second, 4 for the third.
 */
const MESSAGE_FLAGS = [
  '\\Seen',
  '\\Answered',
  '\\Flagged',
  '\\Deleted',
  '\\Draft',
  '$MDNSent',
  '$Forwarded',
  '$SubmitPending',
  '$Submitted',
];

const FOLDER_FLAGS = [
  '\\Marked',
  '\\Unmarked',
  '\\Noselect',
  '\\Noinferiors',
  '\\Inbox',
  '\\Sent',
  '\\Flagged',
  '\\All',
  '\\Trash',
  '\\Drafts',
  '\\Junk',
  '\\Important',
  '\\Archive',
];

/** RFC 5258: \NonExistent implies \Noselect, because a folder that does not exist cannot be opened. */
const OTHER_NAMES: Readonly<Record<string, string>> = { '\\nonexistent': '\\noselect' };

const bitsOf = (known: readonly string[], flags: Iterable<string>): number => {
  const names = [...flags].map((flag) => flag.toLowerCase());
  const given = new Set(names.map((name) => OTHER_NAMES[name] ?? name));
  return known.reduce((sum, flag, place) => (given.has(flag.toLowerCase()) ? sum | (1 << place) : sum), 0);
};

const ALL = (1 << MESSAGE_FLAGS.length) - 1;

export const DELETED = bitsOf(MESSAGE_FLAGS, ['\\Deleted']);

export const messageBits = (flags: Iterable<string>): number => bitsOf(MESSAGE_FLAGS, flags);

export const messageFlags = (bits: number): string[] =>
  MESSAGE_FLAGS.filter((_, place) => bits & (1 << place));

/** The flags that a folder can store. Servers that do not list them, or accept any flag, store all. */
export const permanentFlagBits = (permanent: ReadonlySet<string> | undefined): number =>
  !permanent || permanent.has('\\*') ? ALL : messageBits(permanent);

export const folderBits = (flags: Iterable<string>): number => bitsOf(FOLDER_FLAGS, flags);

/** The special use of a folder, such as \Sent (RFC 6154). */
export const specialUseOf = (bit: number): string | undefined =>
  FOLDER_FLAGS.find((_, place) => bit === 1 << place);
