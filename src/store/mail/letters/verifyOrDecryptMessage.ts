import { ASK_AGAIN_AFTER } from '../../../constants/time';
import type { MailMessage } from '../../../types/mailMessage';
import type { SmimeCheckResult } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk, RootState } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { userActions } from '../../user/userSlice';
import { messagesActions } from '../messagesSlice';

type Checked = MailMessage | undefined;

/** Letters that are being checked now, each with how to tell of a later check: the answer may be older than that question. */
const underWay = new Map<number, (later: () => Promise<Checked>) => void>();

/** Opened letters are checked once; what the store says of them is of another day. */
export const needsCheck = ({
  isSigned,
  reVerifyed,
  isDecrypted,
  decryptStatus,
  reDecrypted,
}: MailMessage): boolean => (isDecrypted && !decryptStatus && !reDecrypted) || (isSigned && !reVerifyed);

/** Changes a letter wherever it stands, in the details of its signature too. */
const note =
  (id: number, changes: Partial<MailMessage>): AppThunk =>
  (dispatch, getState) => {
    dispatch(messagesActions.changeMessage({ id, changes }));
    const { messageToShow } = getState().user;
    if (messageToShow?.id === id) dispatch(userActions.setMessageToShow({ ...messageToShow, ...changes }));
  };

const signatureChanges = (letter: MailMessage, result: SmimeCheckResult): Partial<MailMessage> => {
  // What does not open now can have been signed inside.
  if (letter.isSigned && !result.isSigned)
    return { verifyStatus: false, checkFailure: 'Письмо не удалось расшифровать' };
  return {
    isSigned: result.isSigned,
    verifyStatus: result.verifyResult,
    verifyTime: result.verifyTime || letter.verifyTime,
    signingTime: result.signingTime ?? letter.signingTime,
    certificate: result.signer,
  };
};

const contentChanges = (
  letter: MailMessage,
  { isEncrypted, decryptResult, content, contentHtml, containFiles }: SmimeCheckResult,
): Partial<MailMessage> => ({
  decryptStatus: letter.decryptStatus || decryptResult,
  // What was opened on another day stays readable without the key.
  ...((decryptResult || !isEncrypted) &&
    contentHtml !== undefined && { preview: content, content: contentHtml, containFiles }),
});

/** Read from the store since its check began. */
const isShownAnew = ({ messages }: RootState, id: number): boolean =>
  Object.values(messages.messagesToView)
    .flat()
    .some((letter) => letter.id === id && !letter.isBeingChecked);

/**
 * Checks the signature of a stored letter again, and opens it when it is encrypted. When the user himself wants to know, the
 * authorities are asked again, whatever they have said. Gives the letter with what is known of it now; nothing while it is being
 * checked already.
 */
export const verifyOrDecryptMessage =
  (route: string, letter: MailMessage, { isAsked = false } = {}): AppThunk<Promise<Checked>> =>
  async (dispatch, getState) => {
    const { id } = letter;
    const isNew = isAsked || isShownAnew(getState(), id);
    dispatch(note(id, { isBeingChecked: true }));
    const tell = underWay.get(id);
    if (tell) {
      if (isNew) tell(() => dispatch(verifyOrDecryptMessage(route, letter, { isAsked })));
      return undefined;
    }
    let again: (() => Promise<Checked>) | undefined;
    const isOutdated = new Promise<undefined>((resolve) => {
      underWay.set(id, (later) => {
        again = later;
        resolve(undefined);
      });
    });
    let found: Partial<MailMessage>;
    let isUnanswered = false;
    try {
      let { data, errorMsgs } = await invokeBackend('verifyDecryptSmimeMessage', { ...letter, isAsked });
      while (data?.isPreliminary && !again) {
        // The text can be read meanwhile.
        dispatch(note(id, contentChanges(letter, data)));
        const settled = invokeBackend('verifyDecryptSmimeMessage', { ...letter, isPatient: true });
        ({ data, errorMsgs } = (await Promise.race([settled, isOutdated])) ?? {});
      }
      if (errorMsgs?.length) dispatch(notifyFailure(route, errorMsgs));
      isUnanswered = data?.signer?.isUnanswered ?? false;
      found = data
        ? { ...contentChanges(letter, data), ...signatureChanges(letter, data) }
        : { verifyStatus: false, checkFailure: errorMsgs?.[0]?.title ?? '' };
    } catch (error) {
      // Not checked is not the same as not valid, but nothing may say "valid" then.
      found = { verifyStatus: false, checkFailure: '' };
      dispatch(notifyFailure(route, error));
    }
    underWay.delete(id);
    if (again) return again();
    const done = { isBeingChecked: false, reVerifyed: true, reDecrypted: true, checkFailure: undefined };
    dispatch(note(id, { ...done, ...found }));
    // Whoever looks at the letter after that has it checked again.
    if (isUnanswered) setTimeout(() => dispatch(note(id, { reVerifyed: false })), ASK_AGAIN_AFTER);
    return { ...letter, ...done, ...found };
  };
