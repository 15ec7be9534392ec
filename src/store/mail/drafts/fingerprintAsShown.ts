import type { AppThunk } from '../../state';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { fingerprint, readLetter } from './saveDraft';
import { signatureOf } from './signature';

/**
 * Fingerprint of what the user sees of a letter, to notice changes while it is prepared for sending. Leaves out files, which
 * may still be loading; undefined if the letter is closed.
 */
export const fingerprintAsShown =
  (index: string): AppThunk<string | undefined> =>
  (dispatch, getState) => {
    const now = dispatch(readLetter(index));
    if (!now) return undefined;
    const { draft, sign: chosen } = now;
    // Ignore the addresses of pictures, because a pasted picture gets another one when it is stored.
    const content = (draft.message.content ?? '').replace(/(<img [^>]*?src=")[^"]*/g, '$1');
    const shown = { ...now, draft: { ...draft, message: { ...draft.message, content } }, files: [] };
    const account = selectAccount(getState(), draft.message.profileId);
    const signer = draft.sign && account?.mailAccountSafetyParams.certificate?.hash;
    const ending = (chosen ?? signatureOf(account))?.html;
    return JSON.stringify([fingerprint(shown), ending, draft.encrypt, signer]);
  };
