import { SECTION } from '../../../constants/sections';
import type { MailMessage } from '../../../types/mailMessage';
import { queryDatabase } from '../../requests/database';
import { loadUserParam, saveUserParam } from '../../requests/userParams';
import type { ChosenSign, MessageDraft } from '../messagesState';

/**
 * Data that is stored beside a draft, because the draft itself lacks it: quoted letters and the mail signature are only added to
 * the text when the letter is sent.
 */
export interface DraftMetadata extends Pick<MessageDraft, 'quotedIds' | 'isTextSeen'> {
  readonly sign?: ChosenSign;
  /** Whether to sign and encrypt this letter, even if the defaults of its account change. */
  readonly protection?: Partial<Pick<MessageDraft, 'sign' | 'encrypt'>>;
}

/** Identifies a stored draft. The Message-ID alone is not enough, because several drafts can have the same one. */
type Row = Pick<MailMessage, 'id' | 'Message_ID'>;

interface Note extends DraftMetadata {
  readonly messageId: string;
  /** Row id of the stored draft; 0 while it is being stored for the first time. */
  readonly row: number;
}

const PARAM = 'besideDrafts';
/**
 * Maximum number of stored notes before those of deleted drafts are removed. A note (the metadata of one draft) stays when
 * another program deletes its draft.
 */
const MANY = 200;

const load = async (): Promise<readonly Note[]> =>
  JSON.parse((await loadUserParam(PARAM)) || '[]') as readonly Note[];

const lettersOf = (notes: readonly Note[]): Promise<{ readonly id: number; readonly messageId: string }[]> =>
  queryDatabase(
    `SELECT id, messageId FROM Preview
     WHERE id IN (SELECT value FROM json_each(?)) OR messageId IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(notes.map(({ row }) => row)), JSON.stringify(notes.map(({ messageId }) => messageId))],
    { service: SECTION.mail, operation: 'Сохранение черновика' },
  );

async function withoutVanished(notes: readonly Note[]): Promise<readonly Note[]> {
  if (notes.length <= MANY) return notes;
  const there = new Set((await lettersOf(notes)).flatMap(({ id, messageId }) => [id, messageId]));
  return notes.filter(({ row, messageId }) => there.has(row) || there.has(messageId));
}

let last: Promise<unknown> = Promise.resolve();

function change(
  write: (notes: readonly Note[]) => readonly Note[] | Promise<readonly Note[]>,
): Promise<void> {
  const changed = last.then(async () => {
    const before = await load();
    const notes = await write(before);
    if (JSON.stringify(notes) !== JSON.stringify(before))
      await saveUserParam(PARAM, JSON.stringify(await withoutVanished(notes)));
  });
  // Only log failures, because the draft itself is stored.
  const told = changed.catch((error: unknown) => console.error(error));
  last = told;
  return told;
}

const isOf =
  ({ id, Message_ID }: Row) =>
  ({ row, messageId }: Note): boolean =>
    row === id && messageId === (Message_ID ?? '');

/** Stores the metadata for the next time that the draft is opened. `replaced` is the previous version of the draft. */
export const saveDraftMetadata = (draft: Row, beside: DraftMetadata, replaced: Row = draft): Promise<void> =>
  change((notes) => {
    const note = { messageId: draft.Message_ID ?? '', row: draft.id, ...beside };
    const place = notes.findIndex(isOf(draft));
    if (place >= 0 && draft.id === replaced.id) return notes.with(place, note);
    return [...notes.filter((one) => !isOf(draft)(one) && !isOf(replaced)(one)), note];
  });

export const deleteDraftMetadata = (draft: Row): Promise<void> =>
  change((notes) => notes.filter((one) => !isOf(draft)(one)));

export async function loadDraftMetadata(draft: Row): Promise<DraftMetadata> {
  await last;
  const notes = await load();
  const own = notes.find(isOf(draft));
  if (own) return own;
  const alike = notes.filter(({ messageId }) => messageId && messageId === draft.Message_ID);
  if (alike.length === 0) return {};
  // This row has no note. If the server has renumbered its letters, the draft got a new row, and its note is the only one whose
  // row no longer exists. Otherwise the draft may be a copy made by another program, which never had a note.
  const there = new Set((await lettersOf(alike)).map(({ id }) => id));
  const [moved, ...others] = alike.filter(({ row }) => !there.has(row));
  const encrypt = alike.some(({ protection }) => protection?.encrypt);
  const known: Partial<Note> = moved && others.length === 0 ? moved : {};
  return encrypt ? { ...known, protection: { ...known.protection, encrypt } } : known;
}

/**
 * Returns the drafts among the letters that will be encrypted when they are sent. Until then they must not be stored on a
 * server, where others could read them.
 */
export async function findToEncrypt(letters: readonly MailMessage[]): Promise<ReadonlySet<MailMessage>> {
  await last;
  const notes = (await load()).filter(({ protection }) => protection?.encrypt);
  return new Set(notes.length > 0 ? letters.filter((letter) => notes.some(isOf(letter))) : []);
}
