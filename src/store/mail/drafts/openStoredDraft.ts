import { MessageFlag } from '../../../constants/mailFlags';
import { SECTION } from '../../../constants/sections';
import { previewToMail } from '../../../shared/mail/mailMessages';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailMessage } from '../../../types/mailMessage';
import { isMessageIdShared, newestVersion } from '../../requests/drafts';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk, RootState } from '../../state';
import { openWhenReady } from '../../user/openWhenReady';
import { tabKey } from '../../user/routes';
import { selectCurrentRoute } from '../../user/selectors';
import { notifySuccess } from '../../user/notifySuccess';
import { notifyFailure } from '../../user/notifyFailure';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { carryAttachments } from '../letters/carryAttachments';
import { isSealed, openSealed } from '../letters/openSealed';
import { messagesActions } from '../messagesSlice';
import { type ChosenSign, MAIL_ROUTE } from '../messagesState';
import { loadDraftMetadata } from './draftMetadata';
import { withOwnPictures } from './letterPictures';
import { habitsOf, newMessageId, protectionOf } from './openNewLetter';
import { type Quote, quoteLetters } from './quoteLetters';
import { isOnItsWay, whenClosed } from './closeDraft';
import { savesOf } from './saveDraft';

const tabsOfLetters = ({ messages, user }: RootState) =>
  user.userTabs.flatMap((tab) => {
    const draft = /^\/message(Draft)?\//.test(tab.route) && messages.messageDrafts[tabKey(tab.route)];
    return draft ? [{ tab, message: draft.message }] : [];
  });

/** The tab in which the draft is being written on; each save gives it another row. */
const findOpenTab = (state: RootState, id: number) =>
  tabsOfLetters(state).find(({ message }) => message.id === id)?.tab;

/** The store has a new row of a letter some seconds before its tab hears of it from a save that waits for a slow server. */
const whenSaved = (state: RootState, { Message_ID }: MailMessage): Promise<unknown> =>
  Promise.all(
    tabsOfLetters(state)
      .filter(({ message }) => message.Message_ID === Message_ID)
      .map(({ tab }) => savesOf(tabKey(tab.route))),
  );

const NO_SIGNATURE: ChosenSign = { id: '', html: '', beforeText: false };

const NOT_DECRYPTED = {
  title: 'Черновик не открыт: его не удалось расшифровать',
  text: 'Для этого нужен закрытый ключ сертификата, для которого он зашифрован.',
  service: SECTION.mail,
};

/** The header of a draft names the letters that it quotes. The noted rows count if one is missing there, or cannot be told from others. */
async function quotedIn(draftId: number, noted?: readonly number[]): Promise<readonly number[]> {
  const named = await invokeBackend('findQuotedLetters', draftId);
  return named.length === 0 || named.includes(0) ? (noted ?? named) : named;
}

/** Letters as the store has them now; those that were deleted are no longer quoted, and that is told. */
async function quoteAgain(
  ids: readonly number[] = [],
): Promise<Partial<Quote> & ReturnType<typeof protectionOf>> {
  const found = await Promise.allSettled(ids.map((id) => invokeBackend('getMessageById', id)));
  const letters = previewToMail(found.flatMap((one) => (one.status === 'fulfilled' ? [one.value] : [])));
  const quote =
    letters.length > 0 ? { ...(await quoteLetters(letters, false)), ...protectionOf(letters) } : undefined;
  if (letters.length === ids.length) return quote ?? {};
  const title = quote
    ? 'Некоторых исходных писем здесь нет, черновик открыт без них'
    : 'Исходного письма здесь нет, черновик открыт без него';
  // As it was written on another computer, the letter may still be on its way to this one.
  const mayCome = ids.includes(0) && {
    text: 'Если оно ещё не получено здесь, закройте черновик, получите письма и откройте его снова',
  };
  const about = { service: SECTION.mail, operation: 'Открытие черновика', timestamp: timestampOf() };
  const lost = { title, ...mayCome, ...about };
  return { ...quote, failures: [...(quote?.failures ?? []), lost] };
}

/** A stored letter as its tab begins with it. */
async function asNewLetter(state: RootState, letter: MailMessage, isDraft: boolean): Promise<MailMessage> {
  // Each letter goes out under a Message-ID of its own: servers take two letters with one for the same.
  // One without the mark of a draft may have gone out already, and was put back to be sent once more. An open tab may hold what
  // another computer has gone on with since: neither is a version of the other.
  const isOpen = tabsOfLetters(state).some(({ message }) => message.Message_ID === letter.Message_ID);
  const isTaken = !isDraft || isOpen || (await isMessageIdShared(letter));
  return {
    ...letter,
    Message_ID: isTaken ? newMessageId(state) : letter.Message_ID,
    // Where nobody was named, the stored letter has one recipient without an address.
    To: letter.To?.filter(Boolean),
    content: withOwnPictures(letter.content ?? ''),
  };
}

/**
 * Reads a draft with what belongs to it. One whose text or attachments cannot be read stays closed: its next version would take
 * the place of the sound one. Gives what the letter has to tell of those that it quotes.
 */
const loadDraft =
  (index: string, id: number): AppThunk<Promise<Quote['failures']>> =>
  async (dispatch, getState) => {
    const [row, content] = await Promise.all([
      invokeBackend('getMessageById', id),
      invokeBackend('getMessageContentById', id),
    ]);
    const letter = await openSealed({ ...previewToMail([row])[0]!, preview: row.plainText ?? '', content });
    if (isSealed(letter)) throw [{ ...NOT_DECRYPTED, timestamp: timestampOf() }];
    const own = await carryAttachments(letter);
    if (own.failures.length > 0) {
      const title = 'Черновик не открыт: не удалось прочитать его вложения';
      throw own.failures.map((failure) => ({ ...failure, title }));
    }
    const isDraft = ((row.allFlags ?? 0) & MessageFlag.MessageFlagDraft) !== 0;
    const { quotedIds: noted, isTextSeen, sign: signature, protection } = await loadDraftMetadata(letter);
    // A row that has come from the server since may hold another text, and one that has gone out holds what it quotes, too.
    // Letters from servers were checked when they came.
    const isOwn = isTextSeen && isDraft && Boolean(row.signingTime) && !row.verifyTime;
    const {
      files = [],
      failures = [],
      encrypt: isQuoteSecret,
      ...quoted
    } = await quoteAgain(isDraft ? await quotedIn(id, noted) : noted);
    const habits = habitsOf(selectAccount(getState(), letter.profileId));
    // One that has gone out signed may have been put back to be sent once more.
    const asBefore = {
      ...(letter.isSigned && { sign: true }),
      ...protectionOf([letter]),
      ...(isQuoteSecret && { encrypt: true }),
    };
    const { sign, encrypt } = { ...habits, ...asBefore, ...protection };
    const message = await asNewLetter(getState(), letter, isDraft);
    const isResend = quoted.resendContent !== undefined;
    const draft = { message, sign, encrypt, isTextSeen: isOwn, ...quoted, isResend };
    dispatch(messagesActions.saveMessageDraft({ index, draft }));
    // What has gone out ends in its signature already.
    const params = signature ?? (isDraft ? undefined : NO_SIGNATURE);
    dispatch(messagesActions.changeChoosedSign({ index, params }));
    const data = [...own.files, ...files];
    dispatch(messagesActions.saveAttachedFiles({ index, data }));
    return failures;
  };

/** Large files take a while: who clicks again gets no second copy over what he has begun to write. */
const opening = new Set<number>();

/** The user goes on with a draft. Its tab is known by the stored row: Message-IDs of others can be anything. */
export const openStoredDraft =
  (letter: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    if (opening.has(letter.id)) return;
    const tellOnItsWay = () => {
      const title = 'Письмо ещё отправляется. Если это не удастся, программа скажет об этом';
      dispatch(notifySuccess(MAIL_ROUTE, { title, operation: 'Открытие черновика' }));
    };
    if (isOnItsWay(letter)) return tellOnItsWay();
    opening.add(letter.id);
    const askedIn = selectCurrentRoute(getState());
    try {
      await whenClosed(letter);
      await whenSaved(getState(), letter);
      const id = await newestVersion(letter);
      const open = findOpenTab(getState(), id) ?? findOpenTab(getState(), letter.id);
      // A page that was lost has asked for that.
      if (!open && (await invokeBackend('isBeingSent', id))) return tellOnItsWay();
      // A tab keeps the name of the row that its letter stood in first, and that may hold another version by now.
      const isTaken = String(id) in getState().messages.messageDrafts;
      const index = isTaken ? newMessageId(getState()) : String(id);
      const failures = open ? [] : await dispatch(loadDraft(index, id));
      const route = `/messageDraft/:${index}`;
      dispatch(openWhenReady(open ?? { route, label: 'Черновик', parentRoute: MAIL_ROUTE }, askedIn));
      if (failures.length > 0) dispatch(notifyFailure(route, failures));
    } catch (error) {
      dispatch(notifyFailure(MAIL_ROUTE, error));
    } finally {
      opening.delete(letter.id);
    }
  };
