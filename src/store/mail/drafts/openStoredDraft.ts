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
import { isStillEncrypted, decryptLetter } from '../letters/decryptLetter';
import { messagesActions } from '../messagesSlice';
import { type ChosenSign, MAIL_ROUTE } from '../messagesState';
import { loadDraftMetadata } from './draftMetadata';
import { withOwnPictures } from './letterPictures';
import { defaultOptionsOf, newMessageId, protectionOf } from './openNewLetter';
import { type Quote, quoteLetters } from './quoteLetters';
import { isOnItsWay, whenClosed } from './closeDraft';
import { savesOf } from './saveDraft';

const tabsOfLetters = ({ messages, user }: RootState) =>
  user.userTabs.flatMap((tab) => {
    const draft = /^\/message(Draft)?\//.test(tab.route) && messages.messageDrafts[tabKey(tab.route)];
    return draft ? [{ tab, message: draft.message }] : [];
  });

/** The tab in which the draft is open. Compares `message.id`, because the id in the route is outdated after the first save. */
const findOpenTab = (state: RootState, id: number) =>
  tabsOfLetters(state).find(({ message }) => message.id === id)?.tab;

/**
 * Waits for pending saves of the letter, or else its tab might not be found: while the server is slow, the database already has
 * the new row, but the tab does not know its id yet.
 */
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

/**
 * Returns the ids of the quoted letters, as named in the header of the draft. If one of those is missing or ambiguous, returns
 * `noted`, the ids from the metadata.
 */
async function quotedIn(draftId: number, noted?: readonly number[]): Promise<readonly number[]> {
  const named = await invokeBackend('findQuotedLetters', draftId);
  return named.length === 0 || named.includes(0) ? (noted ?? named) : named;
}

/** Quotes the letters as they are stored now. Deleted ones are left out and reported in `failures`. */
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
  // The id 0 stands for a quoted letter that was not found. The draft was written on another computer, so the letter may not have
  // arrived here yet.
  const mayCome = ids.includes(0) && {
    text: 'Если оно ещё не получено здесь, закройте черновик, получите письма и откройте его снова',
  };
  const about = { service: SECTION.mail, operation: 'Открытие черновика', timestamp: timestampOf() };
  const lost = { title, ...mayCome, ...about };
  return { ...quote, failures: [...(quote?.failures ?? []), lost] };
}

/** Prepares a stored letter for editing in a new tab. */
async function asNewLetter(state: RootState, letter: MailMessage, isDraft: boolean): Promise<MailMessage> {
  // Servers treat letters with the same Message-ID as one. So the draft needs a new Message-ID if it was already sent (it has no
  // draft flag), or if an open tab or another stored letter has the same.
  const isOpen = tabsOfLetters(state).some(({ message }) => message.Message_ID === letter.Message_ID);
  const isTaken = !isDraft || isOpen || (await isMessageIdShared(letter));
  return {
    ...letter,
    Message_ID: isTaken ? newMessageId(state) : letter.Message_ID,
    // A stored letter without recipients has one empty entry.
    To: letter.To?.filter(Boolean),
    content: withOwnPictures(letter.content ?? ''),
  };
}

/**
 * Loads a draft with its attachments and metadata. Rejects if the text or an attachment cannot be read, because saving the
 * incomplete draft would replace the intact one. Returns what went wrong with the quoted letters.
 */
const loadDraft =
  (index: string, id: number): AppThunk<Promise<Quote['failures']>> =>
  async (dispatch, getState) => {
    const [row, content] = await Promise.all([
      invokeBackend('getMessageById', id),
      invokeBackend('getMessageContentById', id),
    ]);
    const letter = await decryptLetter({
      ...previewToMail([row])[0]!,
      preview: row.plainText ?? '',
      content,
    });
    if (isStillEncrypted(letter)) throw [{ ...NOT_DECRYPTED, timestamp: timestampOf() }];
    const own = await carryAttachments(letter);
    if (own.failures.length > 0) {
      const title = 'Черновик не открыт: не удалось прочитать его вложения';
      throw own.failures.map((failure) => ({ ...failure, title }));
    }
    const isDraft = ((row.allFlags ?? 0) & MessageFlag.MessageFlagDraft) !== 0;
    const { quotedIds: noted, isTextSeen, sign: signature, protection } = await loadDraftMetadata(letter);
    // Trust `isTextSeen` (the text has no hidden parts) only for drafts stored by this program, which have no `verifyTime`. A
    // draft from the server may have other text, and a sent letter also contains what it quotes.
    const isOwn = isTextSeen && isDraft && Boolean(row.signingTime) && !row.verifyTime;
    const {
      files = [],
      failures = [],
      encrypt: isQuoteSecret,
      ...quoted
    } = await quoteAgain(isDraft ? await quotedIn(id, noted) : noted);
    const habits = defaultOptionsOf(selectAccount(getState(), letter.profileId));
    // A letter that was sent before keeps its signature and encryption when it is sent again.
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
    // The text of a sent letter already contains its mail signature.
    const params = signature ?? (isDraft ? undefined : NO_SIGNATURE);
    dispatch(messagesActions.changeChoosedSign({ index, params }));
    const data = [...own.files, ...files];
    dispatch(messagesActions.saveAttachedFiles({ index, data }));
    return failures;
  };

/**
 * Ids of drafts that are being opened. This takes a while with large files, and a second click must not overwrite what the user
 * has typed since.
 */
const opening = new Set<number>();

/**
 * Opens a draft for editing, or shows the tab in which it is open. That tab is found by the row id, because senders can choose
 * any Message-ID.
 */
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
      // If the window has crashed, it may have started to send the draft before.
      if (!open && (await invokeBackend('isBeingSent', id))) return tellOnItsWay();
      // The key of a draft in `messageDrafts` is the id that it had when its tab was opened. Saving may give the draft a new id,
      // but not a new key, so the key `id` may still belong to another tab. The new tab then gets a different key.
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
