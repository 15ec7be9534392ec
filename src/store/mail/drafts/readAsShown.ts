import type { AppThunk } from '../../state';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { fingerprint, readLetter } from './saveDraft';
import { signatureOf } from './signature';

/** What a user sees of a letter when he sends it, all but its files: they may still be coming. Nothing once it is closed. */
export const readAsShown =
  (index: string): AppThunk<string | undefined> =>
  (dispatch, getState) => {
    const now = dispatch(readLetter(index));
    if (!now) return undefined;
    const { draft, sign: chosen } = now;
    // A pasted picture gets another address when it is stored.
    const content = (draft.message.content ?? '').replace(/(<img [^>]*?src=")[^"]*/g, '$1');
    const shown = { ...now, draft: { ...draft, message: { ...draft.message, content } }, files: [] };
    const account = selectAccount(getState(), draft.message.profileId);
    const signer = draft.sign && account?.mailAccountSafetyParams.certificate?.hash;
    const ending = (chosen ?? signatureOf(account))?.html;
    return JSON.stringify([fingerprint(shown), ending, draft.encrypt, signer]);
  };
