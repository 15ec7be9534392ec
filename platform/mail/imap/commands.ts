import { createReadStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import type { FetchQueryObject, SearchObject } from 'imapflow';
import { brokenConnection, MailError } from '../connection/MailError';
import { writeNewFile } from '../connection/writeNewFile';
import { crlfPieces } from '../mime/crlf';
import { MAX_IN_MEMORY } from '../mime/LetterSource';
import { messageIdOf } from '../mime/messageId';
import type { ImapAnswer, ImapClient, ImapWord } from './connect';
import { DELETED, permanentFlagBits, messageBits, messageFlags } from './flags';
import { encodeNameFor, pathOf, withFolderName } from './folderPath';
import type {
  FolderNumbers,
  MessageIdentity,
  NewPlace,
  NewPlaces,
  ServerMessage,
  StoreFlagsKind,
} from './types';

/** The functions in this file run the commands of `IMAPSession`. UIDs refer to the folder that is open. */

export const BY_UID = { uid: true } as const;

export const atom = (value: string) => ({ type: 'ATOM', value });
const sequence = (uids: readonly number[]) => ({ type: 'SEQUENCE', value: uids.join() });

export const goneError = (client: ImapClient, uid: number): MailError =>
  new MailError('gone', `${client.host}: письма с номером ${uid} больше нет на сервере`);

/**
 * Fetches data of these letters. Drops entries without a size: these do not belong to the result, but report flag changes by
 * other programs, which the server may send at any time.
 */
export const fetchSized = async (client: ImapClient, uids: readonly number[], query: FetchQueryObject) =>
  (await client.fetchAll(uids.join(), { ...query, uid: true, size: true }, BY_UID)).filter(
    (letter): letter is typeof letter & { readonly size: number } => letter.size !== undefined,
  );

/** For letters too large for memory. The file must not exist yet. */
export async function fetchToFile(client: ImapClient, uid: number, file: string): Promise<void> {
  const options = { uid: true, chunkSize: MAX_IN_MEMORY };
  const { content } = await client.download(String(uid), undefined, options);
  if (!content) throw goneError(client, uid);
  await writeNewFile(file, content);
}

/**
 * Fetches the state of all folders by path with one command (LIST-STATUS, RFC 5819). The server may leave out some folders. The
 * result is empty if the server does not support the command.
 */
export async function fetchFolderNumbers(client: ImapClient): Promise<ReadonlyMap<string, FolderNumbers>> {
  const told = new Map<string, FolderNumbers>();
  if (!client.capabilities.has('LIST-STATUS')) return told;
  const note = async ({ attributes: [name, list] = [] }: ImapAnswer) => {
    const words = (list as readonly ImapWord[]).map(({ value }) => value);
    const pairs = words.flatMap((word, place) => (place % 2 ? [] : [[word, words[place + 1]]]));
    const { UIDNEXT, UIDVALIDITY, HIGHESTMODSEQ = 0 } = Object.fromEntries(pairs) as Record<string, string>;
    told.set(pathOf(client, name!.value!), {
      uidNext: Number(UIDNEXT),
      uidValidity: Number(UIDVALIDITY),
      highestModSeqValue: BigInt(HIGHESTMODSEQ),
    });
  };
  const items = [
    'UIDNEXT',
    'UIDVALIDITY',
    ...(client.capabilities.has('CONDSTORE') ? ['HIGHESTMODSEQ'] : []),
  ];
  const returned = [atom('STATUS'), items.map(atom)];
  (await client.exec('LIST', ['', '*', atom('RETURN'), returned], { untagged: { STATUS: note } })).next();
  return told;
}

export async function listMessages(
  client: ImapClient,
  range: string,
  changedSince?: bigint,
): Promise<ServerMessage[]> {
  const messages: ServerMessage[] = [];
  // Run no other command in this loop: it would wait for this one to end, and this one for the loop.
  for await (const { uid, flags } of client.fetch(
    range,
    { uid: true, flags: true },
    { uid: true, changedSince },
  ))
    if (uid) messages.push({ uid, flags: messageBits(flags ?? []) });
  return messages.sort((a, b) => a.uid - b.uid);
}

export async function identify(client: ImapClient, uids: readonly number[]): Promise<MessageIdentity[]> {
  if (uids.length === 0) return [];
  const found = await fetchSized(client, uids, { flags: true, headers: ['message-id'] });
  return found.map(({ uid, flags, size, headers }) => ({
    uid,
    flags: messageBits(flags ?? []),
    size,
    messageId: headers ? messageIdOf(headers) : '',
  }));
}

/**
 * Returns the error for a failed search. The library does not say whether the server has rejected the search or the connection
 * has just broken.
 */
const noSearch = (client: ImapClient): MailError =>
  client.usable
    ? new MailError('refused', `${client.host}: сервер не ищет письма`)
    : brokenConnection({ code: 'NoConnection' }, client.host);

async function search(client: ImapClient, queries: readonly SearchObject[]): Promise<MessageIdentity[]> {
  if (queries.length === 0) return [];
  const uids = await client.search({ or: [...queries] }, BY_UID);
  if (!uids) throw noSearch(client);
  return identify(client, uids);
}

/** Returns the wanted letters, and possibly others: servers also find longer Message-IDs that contain the wanted one. */
export async function findLetters(
  client: ImapClient,
  wanted: readonly Pick<MessageIdentity, 'messageId' | 'size'>[],
): Promise<MessageIdentity[]> {
  const named = wanted.filter(({ messageId }) => messageId);
  const found = await search(
    client,
    named.map(({ messageId }) => ({ header: { 'message-id': messageId } })),
  );
  const ids = new Set(found.map(({ messageId }) => messageId));
  // Servers do not find every Message-ID, such as one with spaces or non-ASCII characters. Search for these letters by size.
  const sizes = new Set(wanted.flatMap(({ messageId, size }) => (ids.has(messageId) ? [] : size || [])));
  const others = await search(
    client,
    [...sizes].map((size) => ({ larger: size - 1, smaller: size + 1 })),
  );
  const known = new Set(found.map(({ uid }) => uid));
  return [...found, ...others.filter(({ uid }) => !known.has(uid))];
}

const ITEMS: Readonly<Record<StoreFlagsKind, string>> = {
  StoreFlagsKindAdd: '+FLAGS',
  StoreFlagsKindSet: 'FLAGS',
  StoreFlagsKindRemove: '-FLAGS',
};

/** Returns for how many letters the server has reported the new flags. */
export async function storeFlags(
  client: ImapClient,
  uids: readonly number[],
  kind: StoreFlagsKind,
  flags: number,
): Promise<number> {
  const kept = client.mailbox ? permanentFlagBits(client.mailbox.permanentFlags) : flags;
  const names = messageFlags(flags & kept).map(atom);
  let told = 0;
  const count = async () => void told++;
  const done = await client.exec('UID STORE', [sequence(uids), atom(ITEMS[kind]), names], {
    untagged: { FETCH: count },
  });
  done.next();
  return told;
}

/** Rejects with `gone` if the letter is no longer in the folder. The server itself reports no error then. */
export async function storeFlagsOf(
  client: ImapClient,
  uid: number,
  kind: StoreFlagsKind,
  flags: number,
): Promise<void> {
  if ((await storeFlags(client, [uid], kind, flags)) > 0) return;
  if (!(await client.fetchOne(String(uid), { uid: true }, BY_UID))) throw goneError(client, uid);
}

/** The words of a response code, such as "COPYUID 17 304,319:320 3956:3958". */
const wordsOf = ({ attributes }: ImapAnswer): string[] =>
  attributes?.[0]?.section?.map(({ value }) => value ?? '') ?? [];

const UNKNOWN: NewPlace = { uid: 0, uidValidity: 0 };

/** The UID of an appended letter (APPENDUID, RFC 4315). */
function placeIn(answer: ImapAnswer): NewPlace {
  const [code = '', uidValidity, uid] = wordsOf(answer);
  return /^appenduid$/i.test(code) ? { uidValidity: Number(uidValidity), uid: Number(uid) } : UNKNOWN;
}

/** Expands a set of UIDs such as "304,319:320". `most` limits the result, as the server may send a huge range. */
function numbersIn(set: string, most: number): number[] {
  const numbers: number[] = [];
  for (const range of set.split(',')) {
    const ends = range.split(':').map(Number);
    for (let uid = Math.min(...ends); uid <= Math.max(...ends) && numbers.length < most; uid++)
      numbers.push(uid);
  }
  return numbers;
}

/** The new UIDs of copied or moved letters, by their old UIDs. */
function placesIn(answer: ImapAnswer, most: number): [number, NewPlace][] {
  const [code = '', uidValidity, from = '', to = ''] = wordsOf(answer);
  if (!/^copyuid$/i.test(code)) return [];
  const arrived = numbersIn(to, most);
  const left = numbersIn(from, most);
  if (left.length !== arrived.length) return [];
  return left.map((uid, index) => [uid, { uid: arrived[index]!, uidValidity: Number(uidValidity) }]);
}

export async function move(client: ImapClient, uids: readonly number[], to: string): Promise<NewPlaces> {
  const isAtOnce = client.capabilities.has('MOVE');
  const places: [number, NewPlace][] = [];
  const note = (answer: ImapAnswer) => void places.push(...placesIn(answer, uids.length));
  const done = await client.exec(
    isAtOnce ? 'UID MOVE' : 'UID COPY',
    [sequence(uids), atom(encodeNameFor(client, to))],
    {
      untagged: { OK: async (answer) => note(answer) },
    },
  );
  done.next();
  note(done.response);
  if (!isAtOnce) await remove(client, uids);
  return new Map(places);
}

const UIDS_AT_ONCE = 500;

/**
 * Deletes only these letters. Without UIDPLUS, a server can only delete all letters flagged as \Deleted, so the flag is removed
 * from the others for a moment.
 */
export async function remove(client: ImapClient, uids: readonly number[]): Promise<void> {
  if (client.capabilities.has('UIDPLUS'))
    return flagAndExpunge(client, uids, async () =>
      (await client.exec('UID EXPUNGE', [sequence(uids)])).next(),
    );
  const folder = `${client.host} ${client.mailbox && client.mailbox.path}`;
  const turn = (runningDeletions.get(folder) ?? Promise.resolve()).then(() =>
    flagAndExpunge(client, uids, () => expungeOnly(client, uids)),
  );
  const ended = turn.catch(() => {});
  runningDeletions.set(folder, ended);
  await turn.finally(() => runningDeletions.get(folder) === ended && runningDeletions.delete(folder));
}

/**
 * Running deletions without UIDPLUS, by server and folder. They must not overlap, or else they would remove each other's \Deleted
 * flags.
 */
const runningDeletions = new Map<string, Promise<unknown>>();

/**
 * Removes the \Deleted flags again if the server does not delete the letters, or else the next program that expunges the folder
 * would delete them.
 */
async function flagAndExpunge(
  client: ImapClient,
  uids: readonly number[],
  expunge: () => Promise<void>,
): Promise<void> {
  try {
    await storeFlags(client, uids, 'StoreFlagsKindAdd', DELETED);
    await expunge();
  } catch (error) {
    await storeFlags(client, uids, 'StoreFlagsKindRemove', DELETED).catch(() => {});
    throw error;
  }
}

async function expungeOnly(client: ImapClient, uids: readonly number[]): Promise<void> {
  const marked = await client.search({ deleted: true }, BY_UID);
  // Without this list, other letters could be deleted as well.
  if (!marked) throw noSearch(client);
  const others = marked.filter((other) => !uids.includes(other));
  const mark = async (kind: StoreFlagsKind) => {
    for (let start = 0; start < others.length; start += UIDS_AT_ONCE)
      await storeFlags(client, others.slice(start, start + UIDS_AT_ONCE), kind, DELETED);
  };
  try {
    await mark('StoreFlagsKindRemove');
    (await client.exec('EXPUNGE')).next();
  } finally {
    await mark('StoreFlagsKindAdd');
  }
}

interface NewLetter {
  readonly path: string;
  readonly flags: number;
  /** When the letter arrived. Some mail programs sort by it. */
  readonly date?: Date;
}

export async function append(
  client: ImapClient,
  { path, flags, date }: NewLetter,
  content: Uint8Array,
): Promise<NewPlace> {
  const place = await withFolderName(client, path, (name) =>
    client.append(name, content, messageFlags(flags), date),
  );
  // Without a UIDVALIDITY, the UID is only a guess by the library.
  if (!place || !place.uid || !place.uidValidity) return UNKNOWN;
  return { uid: place.uid, uidValidity: Number(place.uidValidity) };
}

/** Uploads a letter from a file to a folder, without loading it into memory. */
export async function appendFile(
  client: ImapClient,
  { path, flags, date }: NewLetter,
  file: string,
): Promise<NewPlace> {
  let size = 0;
  for await (const piece of crlfPieces(createReadStream(file))) size += piece.length;
  const send = async () => {
    try {
      await pipeline(createReadStream(file), crlfPieces, client.writeSocket, { end: false });
      client.writeSocket.write('\r\n');
    } catch {
      // Close the connection: the server still waits for the rest of the letter, and would take the next command for it.
      client.close();
    }
  };
  const done = await client.exec(
    'APPEND',
    [
      atom(encodeNameFor(client, path)),
      messageFlags(flags).map(atom),
      ...(date ? [{ type: 'STRING', value: internalDate(date) }] : []),
      { type: 'TEXT', value: `{${size}}` },
    ],
    // `send` is not awaited: until this callback ends, the library ignores timeouts of the server.
    { onPlusTag: async () => void send() },
  );
  done.next();
  return placeIn(done.response);
}

/** Date format of RFC 3501: "05-Mar-2024 10:00:00 +0000". */
function internalDate(date: Date): string {
  const [, day, month, year, time] = date.toUTCString().split(' ');
  return `${day}-${month}-${year} ${time} +0000`;
}
