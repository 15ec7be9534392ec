import { DEFAULT_SIGN_HTML } from '../../../constants/mailFooters';
import { uuidv4 } from '../../../shared/uuidv4';
import { releaseEditor } from '../../../store/richText/openEditors';
import type { AppThunk } from '../../../store/state';
import { selectAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import type { MailSignature } from '../../../types/mailAccount';

export const MOST_SIGNATURES = 10;
const NAME = 'Подпись';

/** "Подпись", and "Подпись(3)" when there is a "Подпись(2)". */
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

/** Changes one of them; only one can be the account's usual signature. */
export const changeSignature = (
  signatures: readonly MailSignature[],
  id: string,
  changes: Partial<MailSignature>,
): readonly MailSignature[] =>
  signatures.map((one) => {
    if (one.id === id) return { ...one, ...changes };
    return changes.default && one.default ? { ...one, default: false } : one;
  });

/** Under which the editor of a signature's text is kept while other tabs are shown. */
export const editorKey = (accountId: number, signId: string): string => `sign:${accountId}:${signId}`;

/** The settings of an account were closed. */
export const releaseSignatures =
  (accountId: number): AppThunk =>
  (_, getState) => {
    const signatures = selectAccount(getState(), accountId)?.mailAccountSignParams ?? [];
    for (const { id } of signatures) releaseEditor(editorKey(accountId, id));
  };
