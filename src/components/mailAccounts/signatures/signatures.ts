import { DEFAULT_SIGN_HTML } from '../../../constants/mailFooters';
import { uuidv4 } from '../../../shared/uuidv4';
import { releaseEditor } from '../../../store/richText/openEditors';
import type { AppThunk } from '../../../store/state';
import { selectAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import type { MailSignature } from '../../../types/mailAccount';

export const MOST_SIGNATURES = 10;
const NAME = 'Подпись';

/** Returns "Подпись", or "Подпись(3)" if there is a "Подпись(2)". */
function nextName(signatures: readonly MailSignature[]): string {
  const numbers = signatures
    .filter(({ name }) => name.includes(NAME))
    .map(({ name }) => Number(name.replace(/\D/g, '') || 1));
  return numbers.length === 0 ? NAME : `${NAME}(${Math.max(...numbers) + 1})`;
}

export const newSignature = (signatures: readonly MailSignature[]): MailSignature => ({
  id: uuidv4(),
  name: nextName(signatures),
  signTextHtml: DEFAULT_SIGN_HTML,
  default: false,
  addBeforeText: false,
});

/** Changes one signature. Only one can be the default, so a new default replaces the previous one. */
export const changeSignature = (
  signatures: readonly MailSignature[],
  id: string,
  changes: Partial<MailSignature>,
): readonly MailSignature[] =>
  signatures.map((one) => {
    if (one.id === id) return { ...one, ...changes };
    return changes.default && one.default ? { ...one, default: false } : one;
  });

export const editorKey = (accountId: number, signId: string): string => `sign:${accountId}:${signId}`;

/** Called when the settings of an account are closed. Releases the editors of its signatures. */
export const releaseSignatures =
  (accountId: number): AppThunk =>
  (_, getState) => {
    const signatures = selectAccount(getState(), accountId)?.mailAccountSignParams ?? [];
    for (const { id } of signatures) releaseEditor(editorKey(accountId, id));
  };
