import { CA_RETRY_DELAY } from '../../../constants/time';
import type { MailMessage } from '../../../types/mailMessage';
import type { SmimeCheckResult } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk, RootState } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { userActions } from '../../user/userSlice';
import { messagesActions } from '../messagesSlice';

interface RunningCheck {
  /** Requests another check after the current one, whose result may be outdated. */
  readonly repeat: (later: () => Promise<MailMessage>) => void;
  /** Resolves once no other check is requested, so that all callers get the result of the last one. */
  readonly result: Promise<MailMessage>;
}

/** The letters that are being checked now, by id. */
const underWay = new Map<number, RunningCheck>();

/** Whether an opened letter must be checked or decrypted. This is done once, because the stored result may be outdated. */
export const needsCheck = ({
  isSigned,
  reVerifyed,
  isDecrypted,
  decryptStatus,
  reDecrypted,
}: MailMessage): boolean => (isDecrypted && !decryptStatus && !reDecrypted) || (isSigned && !reVerifyed);

/** Updates a letter in all lists and tabs, and in the details of its signature. */
const note =
  (id: number, changes: Partial<MailMessage>): AppThunk =>
  (dispatch, getState) => {
    dispatch(messagesActions.changeMessage({ id, changes }));
    const { messageToShow } = getState().user;
    if (messageToShow?.id === id) dispatch(userActions.setMessageToShow({ ...messageToShow, ...changes }));
  };

const signatureChanges = (letter: MailMessage, result: SmimeCheckResult): Partial<MailMessage> => {
  // The signature may be inside the encrypted part. If that cannot be decrypted now, the signature cannot be checked.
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
  // Text that was decrypted earlier stays readable without the key.
  ...((decryptResult || !isEncrypted) &&
    contentHtml !== undefined && { preview: content, content: contentHtml, containFiles }),
});

/** Whether the letter was loaded again since its check began. */
const isShownAnew = ({ messages }: RootState, id: number): boolean =>
  Object.values(messages.messagesToView)
    .flat()
    .some((letter) => letter.id === id && !letter.isBeingChecked);

/**
 * Checks the signature of a stored letter again, decrypts it and returns the updated letter. With `isAsked` (the user has
 * requested the check), the CAs are asked again.
 */
export const verifyOrDecryptMessage =
  (route: string, letter: MailMessage, { isAsked = false } = {}): AppThunk<Promise<MailMessage>> =>
  (dispatch, getState) => {
    const { id } = letter;
    const isNew = isAsked || isShownAnew(getState(), id);
    dispatch(note(id, { isBeingChecked: true }));
    const running = underWay.get(id);
    if (running) {
      if (isNew) running.repeat(() => dispatch(verifyOrDecryptMessage(route, letter, { isAsked })));
      return running.result;
    }
    let again: (() => Promise<MailMessage>) | undefined;
    let repeat: RunningCheck['repeat'] = () => {};
    const isOutdated = new Promise<undefined>((resolve) => {
      repeat = (later) => {
        again = later;
        resolve(undefined);
      };
    });

    async function check(): Promise<MailMessage> {
      let found: Partial<MailMessage>;
      let isUnanswered = false;
      try {
        let { data, errorMsgs } = await invokeBackend('verifyDecryptSmimeMessage', { ...letter, isAsked });
        while (data?.isPreliminary && !again) {
          // Show the text already, while a CA has not answered yet.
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
        // The signature was not found invalid, but it must not be shown as valid either.
        found = { verifyStatus: false, checkFailure: '' };
        dispatch(notifyFailure(route, error));
      }
      underWay.delete(id);
      if (again) return again();
      const done = { isBeingChecked: false, reVerifyed: true, reDecrypted: true, checkFailure: undefined };
      dispatch(note(id, { ...done, ...found }));
      // A CA has not answered: after this time, the letter is checked again when it is viewed.
      if (isUnanswered) setTimeout(() => dispatch(note(id, { reVerifyed: false })), CA_RETRY_DELAY);
      return { ...letter, ...done, ...found };
    }
    const result = check();
    underWay.set(id, { repeat, result });
    return result;
  };
