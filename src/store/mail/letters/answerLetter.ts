/*
 * Prepares answers and forwarded letters, and sends read receipts. The first two collect
 * recipients, subject and thread ids, wait for the quoted text and then hand a `NewLetter` to
 * `openNewLetter`. A receipt opens no draft: it goes straight to the backend, and `confirmedIds`
 * in the store keeps it from being sent twice.
 */
import { authorsOf, getEmail } from '../../../shared/mail/addresses';
import { timeWithOffset } from '../../../shared/text/dates';
import { initNewMessage } from '../../../shared/mail/mailMessages';
import { escaped } from '../../../shared/mail/quoteLetter';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { selectCurrentRoute } from '../../user/selectors';
import { notifyFailure } from '../../user/notifyFailure';
import { selectAccount, selectAccountByAddress, selectChosenAccount } from '../accounts/mailAccountsSlice';
import { type NewLetter, newMessageId, openNewLetter, protectionOf } from '../drafts/openNewLetter';
import { quoteLetters } from '../drafts/quoteLetters';
import { messagesActions } from '../messagesSlice';

/**
 * The prefix is looked for anywhere and with its exact case: `Re: Plan` stays as it is, while `RE:
 * Plan` becomes `Re: RE: Plan`.
 */
const withPrefix = (prefix: string, subject: string | null): string =>
  subject?.includes(prefix) ? subject : `${prefix} ${subject ?? ''}`;

/**
 * Falls back to the chosen account if the letter's own one is no longer in the store.
 */
const inTheNameOf =
  (letter: MailMessage): AppThunk<number | undefined> =>
  (_dispatch, getState) =>
    (selectAccount(getState(), letter.profileId) ?? selectChosenAccount(getState()))?.id;

/**
 * Opens an answer to the sender (`replyToOne`) or to everybody who got the letter. An answer to the user's own letter goes to
 * the recipients of that letter.
 */
export const replyToMessage =
  (route: string, letter: MailMessage, replyToOne: boolean): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    // Read before `quoteLetters` is awaited, because the user may move to another tab meanwhile.
    const askedIn = selectCurrentRoute(getState());
    const profileId = dispatch(inTheNameOf(letter));
    const own = selectAccount(getState(), profileId ?? 0)?.mailAccountConnectionParams.mail.toLowerCase();
    const isOwn = (entry: string): boolean => getEmail(entry).toLowerCase() === own;
    const others = (letter.To ?? []).filter((entry) => entry && !isOwn(entry));
    const authors = authorsOf(letter.From);
    // A letter may have been addressed through Cc or Bcc alone, which leaves `others` empty.
    const hasOnlyCopies = !letter.To?.some(Boolean) && letter.Cc.length + letter.Bcc.length > 0;
    // True if the user wrote the letter and somebody else got it. A letter that users sent only to
    // themselves fails this test, so its answer goes back to the author.
    const goesOn = authors.every(isOwn) && (others.length > 0 || hasOnlyCopies);
    // Copies are dropped for a reply to one, except where they are the only recipients. Answering
    // one's own letter to B with Cc C gives To B and no Cc, but if it had only Bcc D, D is kept,
    // since the answer would otherwise have no recipient.
    const isForOne = replyToOne && !(goesOn && hasOnlyCopies);
    // Some letters have only In-Reply-To, and automatic ones from the user are stored without References.
    const earlier = letter.References.length > 0 ? letter.References : [letter.In_Reply_To ?? ''];
    const answer: NewLetter = {
      askedIn,
      profileId,
      To: [...(goesOn ? [] : authors), ...(replyToOne && !goesOn ? [] : others)].filter(Boolean),
      Cc: isForOne ? [] : letter.Cc,
      Bcc: isForOne ? [] : letter.Bcc,
      Subject: withPrefix('Re:', letter.Subject),
      In_Reply_To: letter.Message_ID,
      References: [...earlier, letter.Message_ID ?? ''].filter(Boolean),
      ...protectionOf([letter]),
      ...(await quoteLetters([letter], false)),
    };
    dispatch(openNewLetter(answer, route));
  };

/** Forwards a letter with all its attachments, or only the texts of a whole conversation, the newest first. */
export const forwardMessages =
  (route: string, letters: readonly MailMessage[]): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    // The thread ids and report settings come from the first letter, so callers must pass the
    // newest one first.
    const [newest] = letters;
    if (!newest) return;
    const askedIn = selectCurrentRoute(getState());
    const { In_Reply_To, References, enableDeliveryReport, enableReadReport } = newest;
    const forwarded: NewLetter = {
      askedIn,
      ...{ In_Reply_To, References, enableDeliveryReport, enableReadReport },
      profileId: dispatch(inTheNameOf(newest)),
      Subject: withPrefix('Fwd:', newest.Subject),
      ...protectionOf(letters),
      ...(await quoteLetters(letters, letters.length === 1)),
    };
    dispatch(openNewLetter(forwarded, route));
  };

/** Sends a read receipt from each of the user's accounts that the letter was addressed to. */
export const sendReadConfirmation =
  (route: string, letter: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const confirmed = () => getState().messages.confirmedIds;
    if (confirmed().includes(letter.id)) return;
    // Marked before the first `await`, so that a second call during sending returns at the check
    // above.
    dispatch(messagesActions.setConfirmedIds([...confirmed(), letter.id]));
    let isTold = false;
    try {
      const entries = [...(letter.To ?? []), ...letter.Cc];
      // Keyed by lower-case address, so an address found in both To and Cc gets one receipt. The
      // later entry wins, and its text is the one named in the receipt.
      const recipients = new Map(entries.map((entry) => [getEmail(entry).toLowerCase(), entry]));
      for (const [address, entry] of recipients) {
        const account = selectAccountByAddress(getState(), address);
        if (!account?.id) continue;
        const { data, errorMsgs } = await invokeBackend('sendMessage', {
          message: {
            ...initNewMessage({ Message_ID: newMessageId(getState()), profileId: account.id }),
            To: [letter.From ?? ''],
            Subject: 'Уведомление о прочтении',
            In_Reply_To: letter.Message_ID,
            mailRead: true,
            content: confirmation(entry, letter.Subject ?? ''),
          },
          attaches: [],
          sign: false,
          encrypted: false,
          recipients: [],
          isDraft: false,
        });
        if (errorMsgs?.length) dispatch(notifyFailure(route, errorMsgs));
        // One receipt that went out is enough to keep the mark, even if another account fails
        // afterwards.
        if (data?.status || errorMsgs?.some(({ sent }) => sent)) isTold = true;
      }
    } catch (error) {
      dispatch(notifyFailure(route, error));
    } finally {
      // Taking the mark off lets the user try again, also when no account matched. The list is
      // read anew, because other letters may have been marked during the sending.
      if (!isTold) dispatch(messagesActions.setConfirmedIds(confirmed().filter((id) => id !== letter.id)));
    }
  };

/**
 * The reader entry and the subject come from the letter and are put into HTML, hence the escaping.
 */
function confirmation(reader: string, subject: string): string {
  const when = timeWithOffset(Date.now());
  return `<p>${escaped(reader)} прочитал письмо «${escaped(subject)}» в приложении Кворвекс ГОСТ: ${when}</p>`;
}
