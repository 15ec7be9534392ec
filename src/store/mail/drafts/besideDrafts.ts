import { loadUserParam, saveUserParam } from '../../requests/userParams';
import type { ChosenSign, MessageDraft } from '../messagesState';

/** What belongs to a draft and is no part of it, neither here nor on its server: both are added when it is sent. */
export interface BesideDraft extends Pick<MessageDraft, 'quotedIds'> {
  readonly sign?: ChosenSign;
  /** Where the letter shall go out otherwise than its account has it. */
  readonly protection?: Pick<MessageDraft, 'sign' | 'encrypt'>;
}

const PARAM = 'besideDrafts';
/** Drafts may vanish without a word, as when another program deletes them. */
const MOST = 200;

type ByMessageId = Readonly<Record<string, BesideDraft>>;

const load = async (): Promise<ByMessageId> =>
  JSON.parse((await loadUserParam(PARAM)) || '{}') as ByMessageId;

let last: Promise<unknown> = Promise.resolve();

/** Notes it for the next time that the draft is opened. Without anything to note, the last note goes. */
export function noteBesideDraft(
  messageId: string,
  { quotedIds, sign, protection }: BesideDraft,
): Promise<void> {
  const noted = last.then(async () => {
    const { [messageId]: before, ...others } = await load();
    const isEmpty = !quotedIds && !sign && !protection;
    const note = { quotedIds, sign, protection };
    if (isEmpty ? !before : JSON.stringify(before) === JSON.stringify(note)) return;
    const entries = [...Object.entries(others), ...(isEmpty ? [] : [[messageId, note] as const])];
    await saveUserParam(PARAM, JSON.stringify(Object.fromEntries(entries.slice(-MOST))));
  });
  // The draft itself is safe without it.
  const told = noted.catch((error: unknown) => console.error(error));
  last = told;
  return told;
}

export async function findBesideDraft(messageId: string | null): Promise<BesideDraft> {
  await last;
  return (await load())[messageId ?? ''] ?? {};
}
