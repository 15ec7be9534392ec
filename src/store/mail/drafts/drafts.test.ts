/*
 * Runs the life of a letter being written against a real store: opening, autosaving, closing,
 * sending, and recovery after a crash. Requests to the worker and the main process are answered by
 * the two mocks below, which a test steers through module variables such as `saves`, `goesOut` and
 * `refusedNotes`. What was requested is collected in `heard`, and the order of its entries is
 * often the actual assertion. These variables outlive a test, so `heard` has to be emptied before
 * it is compared, and settings such as `named` and `refusedNotes` have to be reset after use.
 */
import { expect, it, vi } from 'vitest';
import { AddressBookType } from '../../../constants/addressBooks';
import { initNewMessage } from '../../../shared/mail/mailMessages';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { UnfinishedLetter, UnfinishedLetterUpdate } from '../../../types/mailRequests';
import type { LetterRequest } from '../../../types/webApi';
import type { DocumentList } from '../../documents/documentsState';
import { createAppStore } from '../../createAppStore';
import { contactsSlice } from '../../contacts/contactsSlice';
import { toEntry } from '../../contacts/loadContacts';
import { writeToGroup } from '../../contacts/writeToContacts';
import { userActions } from '../../user/userSlice';
import { abortTabSignal, tabSignal } from '../../user/tabSignals';
import { receiveQuestion } from '../../webApi/questions';
import { webApiSlice } from '../../webApi/webApiSlice';
import { mailAccountsActions, mailAccountsSlice } from '../accounts/mailAccountsSlice';
import { messagesActions, messagesSlice } from '../messagesSlice';
import { attachFiles, hasAllFiles } from './attachFiles';
import { checkBeforeSending } from './checkBeforeSending';
import { storePasted } from './insertedPictures';
import { openNewLetter } from './openNewLetter';
import { openStoredDraft } from './openStoredDraft';
import { changeSender } from './changeSender';
import { closeDraft, keepAllDrafts } from './closeDraft';
import { recoverDrafts } from './reopenDraft';
import { startAutosave, autosaveDraft, rememberDraft, saveDraftOnLeaving } from './saveDraft';
import { sendLetter } from './sendLetter';

/** Requests to the worker and to the main process, without database queries and prepared `saves`, and answers to web services. */
const heard: unknown[] = [];
/**
 * Ends the pending `sendMessage` request with success or failure. It is undefined until such a
 * request arrives, so `vi.waitFor(() => goesOut!(true))` throws and tries again until the letter
 * is really on its way.
 */
let goesOut: ((isSent: boolean) => void) | undefined;
let unfinished: UnfinishedLetter[] = [];
/** Results of the next requests to save a draft; all later ones succeed. */
let saves: (() => Promise<unknown>)[] = [];
/** The id that the database returns for the newest version of any draft. */
let newest = 0;
/** Other letters that the database returns for the Message-ID of a draft. */
let named: unknown[] = [];
const queries: unknown[] = [];
vi.mock('../../requests/requestMain', () => ({
  // Every database query gets the same kind of answer, whatever its SQL: a row with the id
  // `newest`, then the rows in `named`. Queries go to `queries`, so they never disturb comparisons
  // with `heard`.
  requestMain: (...request: unknown[]) =>
    Promise.resolve(
      request[0] === 'dbQuery'
        ? (queries.push(request[1]), [{ id: newest }, ...named])
        : void heard.push(request),
    ),
}));
/** If set, storing recovery notes fails, and their files are collected here. */
let refusedNotes: unknown[] | undefined;
vi.mock('../../requests/invokeBackend', () => ({
  // The order of the checks decides what `heard` contains. Refused notes, the query for unfinished
  // letters and saves answered from `saves` return early and leave no entry. A `saveMessageDraft`
  // in `heard` is therefore always a save beyond the prepared ones.
  invokeBackend: async (name: string, params: unknown) => {
    if (refusedNotes && name === 'noteUnfinishedLetter') {
      refusedNotes.push((params as UnfinishedLetterUpdate).enclosed);
      throw new Error('database or disk is full');
    }
    if (name === 'getUnfinishedLetters') return unfinished;
    const save = name === 'saveMessageDraft' && saves.shift();
    if (save) return save();
    // `sendMessage` stays open until the test calls `goesOut`, and is recorded only after that.
    // Other requests succeed at once.
    const status = name !== 'sendMessage' || (await new Promise<boolean>((resolve) => (goesOut = resolve)));
    heard.push(name);
    return { data: { status } };
  },
  replyToBackendListener: (_: string, answer: unknown) => heard.push(answer),
}));

const anAccount = { id: 1, mailAccountConnectionParams: { mail: 'a@b.ru' }, mailAccountSafetyParams: {} };
const anOrder: LetterRequest = {
  ...{ to: ['c@d.ru'], cc: [], bcc: [], subject: '', content: '', htmlContent: '', files: [] },
  ...{ deliveryReport: false, readReport: false, sign: false, encrypt: false },
};

/**
 * Opens a letter with account 1 as its sender. The subject is written after `rememberDraft`, so
 * the letter differs from its remembered state and there is something to save.
 */
function aLetter(index: string) {
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice, webApiSlice]);
  store.dispatch(mailAccountsActions.saveMailAccount([anAccount as MailAccountRecord]));
  store.dispatch(mailAccountsActions.saveChoosedMailAccountId(1));
  store.dispatch(openNewLetter({ key: index }));
  store.dispatch(rememberDraft(index));
  store.dispatch(messagesActions.saveMessageSubject({ index, subject: 'Счёт' }));
  return store;
}
/**
 * A failed save arrives as a normal answer with `errorMsgs`, not as a rejected promise. The test
 * with the dying worker covers the rejection.
 */
const diskIsFull = () => Promise.resolve({ errorMsgs: [{ title: 'Нет места' }] });

it('a letter that is to be encrypted does not go to somebody without a certificate', () => {
  const store = aLetter('secret');
  store.dispatch(userActions.saveProviderInfo({ isCspAvailable: true }));
  store.dispatch(openNewLetter({ key: 'secret', To: ['c@d.ru'], encrypt: true }));
  expect(checkBeforeSending(store.getState(), 'secret', {}, { encryptedFor: [] })).toMatchObject({
    notice: expect.stringContaining('у получателей: c@d.ru') as string,
  });
});

it('a letter to a group goes to whom it can reach, and names all others', () => {
  const store = aLetter('group');
  // The three contacts cover the possible cases: an address in `email`, no address at all, and an
  // address that is found only in `emailArr` because `email` is empty.
  const contacts = [
    { id: 1, name: 'Анна', email: 'anna@b.ru' },
    { id: 2, name: 'Пётр' },
    { id: 3, name: 'Олег', email: '', emailArr: [{ value: 'oleg@b.ru' }] },
  ].map((contact) => toEntry(AddressBookType.local, contact));
  store.dispatch(contactsSlice.actions.saveContacts({ type: AddressBookType.local, contacts }));
  store.dispatch(writeToGroup({ id: 0, name: 'Контакты' }));
  const { messages, user } = store.getState();
  const letters = Object.values(messages.messageDrafts).map(({ message }) => message);
  expect(letters.at(-1)).toMatchObject({
    groupName: ['Контакты'],
    To: ['"Анна" <anna@b.ru>', '"Олег" <oleg@b.ru>'],
  });
  // Searches the whole user state as text, so the test does not depend on where the notice about
  // Пётр is kept.
  expect(JSON.stringify(user)).toContain('Нет адреса электронной почты: Пётр');
});

it('a letter that cannot be kept holds the end of the program up once, and says why', async () => {
  heard.length = 0;
  const store = aLetter('full');
  store.dispatch(userActions.createNewTab({ route: '/journal', label: 'Журнал' }));
  // Both attempts to end the program may fail to save. Neither prepared answer is recorded, so a
  // third save would show up in `heard` as `saveMessageDraft`.
  saves = [diskIsFull, diskIsFull];
  await store.dispatch(keepAllDrafts());
  const { user } = store.getState();
  // The user stays in the current tab.
  expect(user.userTabs[user.currentTab]?.route).toBe('/journal');
  expect(user.globalErrors).toMatchObject([{ text: expect.stringContaining('«Счёт»') as string }]);
  expect(user.errors['/message/:full']).toMatchObject([{ title: 'Нет места' }]);
  await store.dispatch(keepAllDrafts());
  // The first attempt reports false, which holds the end of the program up. The second reports
  // true although the letter is still not stored, or else a full disk would keep the program open
  // forever.
  expect(heard).toEqual([
    ['pageIsDone', false],
    ['pageIsDone', true],
  ]);
});

it('stores no letter anew whose tab has been closed just before the end of the program', async () => {
  const store = aLetter('done');
  store.dispatch(userActions.closeTab('/message/:done'));
  await store.dispatch(closeDraft('done', '/message/:done'));
  heard.length = 0;
  await store.dispatch(keepAllDrafts());
  // Closing has already stored the letter, and `heard` was emptied after that. A second save here
  // would leave a duplicate draft.
  expect(heard).toEqual([['pageIsDone', true]]);
});

it('a letter that could not be kept comes back behind what the user writes now', async () => {
  const store = aLetter('first');
  saves = [diskIsFull];
  store.dispatch(userActions.closeTab('/message/:first'));
  // Not awaited, so that the second letter is opened while the first is still being saved. The
  // failure then arrives when the user is already writing something else.
  const closing = store.dispatch(closeDraft('first', '/message/:first'));
  store.dispatch(openNewLetter({ key: 'second' }));
  await closing;
  const { userTabs, currentTab } = store.getState().user;
  // The failed letter returns as the last tab and is marked with an error, but the current tab
  // stays with the second letter.
  expect(userTabs.at(-1)).toMatchObject({ route: '/message/:first', hasNewError: true });
  expect(userTabs[currentTab]?.route).toBe('/message/:second');
});

it('notes a letter behind another tab, too, when it could not be kept', async () => {
  // The fake clock must be in place before `startAutosave`, because timers that were started on
  // the real clock would not react to `advanceTimersByTimeAsync`.
  vi.useFakeTimers();
  heard.length = 0;
  const store = aLetter('behind');
  store.dispatch(startAutosave('behind'));
  saves = [diskIsFull];
  await store.dispatch(saveDraftOnLeaving('behind', '/message/:behind'));
  await vi.advanceTimersByTimeAsync(3000);
  // The failed save was a prepared one and left no entry, so the single entry is the recovery note
  // that autosave made within three seconds.
  expect(heard).toEqual(['noteUnfinishedLetter']);
  vi.useRealTimers();
});

it('remembers that a stored draft is to be signed also when nothing else has changed before a sudden end', async () => {
  const store = aLetter('signed');
  saves = [() => Promise.resolve({ data: { status: true, msgId: 5, messageId: 'a@b' } })];
  await store.dispatch(saveDraftOnLeaving('signed', '/message/:signed'));
  // Changes nothing but the flag for signing. The message itself stays equal to the stored one, so
  // a comparison of messages alone would miss this change.
  store.dispatch(messagesActions.changeSendSigned({ index: 'signed', value: true }));
  await store.dispatch(autosaveDraft('signed'));
  // The last query must write the metadata beside the drafts. Its parameter name is the one from
  // `draftMetadata.ts`, and the value is the JSON list of notes.
  expect(queries.at(-1)).toMatchObject({
    bindParams: ['besideDrafts', expect.stringContaining('"sign":true') as string],
  });
});

it('has a kept draft named anew before it goes out, once another computer has sent an earlier version', async () => {
  const store = aLetter('sentThere');
  store.dispatch(messagesActions.saveMessageText({ index: 'sentThere', text: 'К оплате', textHtml: '' }));
  saves = [() => Promise.resolve({ data: { status: true, msgId: 5, messageId: 'a@b' } })];
  await store.dispatch(saveDraftOnLeaving('sentThere', '/message/:sentThere'));
  heard.length = 0;
  // An earlier test may have left its own function here. Without the reset, `waitFor` would call
  // that one, succeed at once, and leave the new request waiting forever.
  goesOut = undefined;
  // From now on the database also finds row 9 with the Message-ID of this draft. `isOwn: 0` sets
  // that row apart from the draft stored as row 5.
  named = [{ id: 9, isOwn: 0 }];
  const sending = store.dispatch(sendLetter('sentThere', '/message/:sentThere'));
  await vi.waitFor(() => goesOut!(true));
  await sending;
  await store.dispatch(closeDraft('sentThere', '/message/:sentThere'));
  // Emptied again, because later tests share this list and would find row 9 for their drafts as
  // well.
  named = [];
  // The draft was already stored before `heard` was emptied, and its text has not changed since.
  // The save before `sendMessage` is thus an additional one, caused by the row in `named`.
  expect(heard).toEqual(['saveMessageDraft', 'sendMessage']);
});

it('takes a stored draft from its server as soon as it is to be encrypted', async () => {
  const store = aLetter('sealed');
  saves = [() => Promise.resolve({ data: { status: true, msgId: 5, messageId: 'a@b' } })];
  await store.dispatch(saveDraftOnLeaving('sealed', '/message/:sealed'));
  heard.length = 0;
  store.dispatch(messagesActions.changeSendEncrypted({ index: 'sealed', value: true }));
  await store.dispatch(autosaveDraft('sealed'));
  await store.dispatch(autosaveDraft('sealed'));
  // Two autosaves may lead to only one further save. None would leave the readable version where
  // it is, and two would mean that the letter is stored again at each autosave.
  expect(heard.filter((name) => name === 'saveMessageDraft')).toHaveLength(1);
});

it('hands over large pictures seldom while there is no room for them: the window stands still for that', async () => {
  vi.useFakeTimers();
  const store = aLetter('large');
  // The length of the content sets the delay after a failure: about 10,000,000 characters at 1000
  // per millisecond make about 10 seconds.
  const picture = { name: 'a.png', size: 1, path: '', content: 'x'.repeat(10_000_000), contentId: 'a' };
  store.dispatch(messagesActions.saveAttachedFiles({ index: 'large', data: [picture] }));
  refusedNotes = [];
  store.dispatch(startAutosave('large'));
  await vi.advanceTimersByTimeAsync(15_000);
  // Autosave tries every 3 seconds, so there are five attempts. The one at 3 s includes the
  // picture and fails, which blocks files until about 13 s. Those at 6, 9 and 12 s carry only the
  // letter, so `enclosed` is undefined. The one at 15 s includes the picture again.
  expect(refusedNotes.map(Boolean)).toEqual([true, false, false, false, true]);
  // Must be reset, or else recovery notes would be refused in the following tests too.
  refusedNotes = undefined;
  vi.useRealTimers();
});

it('lets the text name a pasted picture only when that is noted', async () => {
  const store = aLetter('pasted');
  const address = 'data:image/jpeg;base64,AA==';
  refusedNotes = [];
  // The note is refused, so there is no address that the text could use. A reference to a picture
  // that is not stored would be broken after a crash.
  expect(await store.dispatch(storePasted('pasted', address))).toBeUndefined();
  refusedNotes = undefined;
  store.dispatch(messagesActions.saveAttachedFiles({ index: 'pasted', data: [{ name: 'a.pdf' }] }));
  const named = await store.dispatch(storePasted('pasted', address));
  // `storePasted` has run twice with the same picture, but only one entry may exist beside the PDF
  // file.
  const [picture, ...others] = store.getState().messages.attachedFiles.pasted!;
  expect(others).toEqual([{ name: 'a.pdf' }]);
  expect(picture).toMatchObject({ name: 'image.jpeg', content: 'AA==' });
  expect(named).toBe(`cid:${picture!.contentId}`);
});

it('puts a letter that a sudden end has cut off beside its draft when its files are gone', async () => {
  const store = aLetter('other');
  const draft = {
    message: { ...initNewMessage({ Message_ID: 'a@b', profileId: 1 }), id: 7 },
    sign: false,
    encrypt: false,
    isQuoteSeen: true,
  };
  const files = [{ name: 'план.pdf', path: '/tmp/план.pdf' }];
  // The note is of the letter stored as row 7. It claims `isQuoteSeen: true`, which must not
  // survive the recovery, and names a file that can no longer be found.
  unfinished = [{ key: '7', letter: JSON.stringify({ draft }), enclosed: JSON.stringify({ files }) }];
  heard.length = 0;
  refusedNotes = [];
  await store.dispatch(recoverDrafts());
  const { user, messages } = store.getState();
  // The recovered letter is in the last tab. Its new key is not known beforehand, so it is cut out
  // of the route.
  const { route } = user.userTabs.at(-1)!;
  const index = route.slice('/message/:'.length);
  // The old note must stay until a new one is complete, because the text of the letter is stored without its files first.
  await store.dispatch(autosaveDraft(index));
  refusedNotes = undefined;
  await store.dispatch(autosaveDraft(index));
  expect(heard).toContain('noteUnfinishedLetter');
  // After the refusal, this autosave stores only the letter, because files wait for their delay.
  // The new copy is still incomplete, so the one under key 7 has to stay.
  expect(heard).not.toContain('forgetUnfinishedLetter');
  // The enclosed text is short, so its delay is below a millisecond. The next autosave after it
  // transfers the files too, and only then may the old note be deleted.
  await vi.waitFor(async () => {
    await store.dispatch(autosaveDraft(index));
    expect(heard.slice(-2)).toEqual(['noteUnfinishedLetter', 'forgetUnfinishedLetter']);
  });
  expect(user.userTabs[user.currentTab]?.route).toBe('/message/:other');
  // The recovered quotation may still have hidden text, so it must be cleaned again.
  const reopened = { message: { id: 0 }, isQuoteSeen: false };
  // The row id 0 shows that the letter was opened as a new one. Saving it will not replace the
  // stored draft 7.
  expect(messages.messageDrafts[route.slice('/message/:'.length)]).toMatchObject(reopened);
  expect(user.errors[route]).toMatchObject([{ title: expect.stringContaining('план.pdf') as string }]);
});

it('keeps what the user has taken back while the letter was being stored without it', async () => {
  const store = aLetter('undone');
  const route = '/message/:undone';
  await store.dispatch(saveDraftOnLeaving('undone', route));
  const write = (subject: string) =>
    store.dispatch(messagesActions.saveMessageSubject({ index: 'undone', subject }));
  let answer!: () => void;
  const stored = { data: { status: true, msgId: 7 } };
  // This save remains open until `answer` is called, which gives the test time to change the
  // letter in between.
  saves = [() => new Promise((resolve) => (answer = () => resolve(stored)))];
  write('');
  const leaving = store.dispatch(saveDraftOnLeaving('undone', route));
  // Restores the subject of the first save while the version with the empty subject is on its way.
  // Compared with the first save, nothing seems to have changed, but the database is about to hold
  // the empty subject.
  write('Счёт');
  heard.length = 0;
  const closing = store.dispatch(closeDraft('undone', route));
  await vi.waitFor(() => answer());
  await Promise.all([leaving, closing]);
  // The prepared save left no entry, so this is the additional one that stores the restored
  // subject.
  expect(heard).toEqual(['saveMessageDraft']);
});

it('keeps a letter of which only the signature was written', async () => {
  heard.length = 0;
  const store = aLetter('signature');
  // With its subject removed, the letter has nothing that is worth keeping, so closing it must not
  // create a draft.
  store.dispatch(messagesActions.saveMessageSubject({ index: 'signature', subject: '' }));
  await store.dispatch(closeDraft('signature', '/message/:signature'));
  expect(heard).toEqual([]);
  store.dispatch(openNewLetter({ key: 'signature' }));
  store.dispatch(rememberDraft('signature'));
  const params = { id: '1', html: '<p>Жду до пятницы</p>', beforeText: false };
  // The signature is kept outside the message, in `choosedSign`. A check that looks only at
  // subject and text would take this letter for an empty one and lose it.
  store.dispatch(messagesActions.changeChoosedSign({ index: 'signature', params }));
  await store.dispatch(closeDraft('signature', '/message/:signature'));
  expect(heard).toEqual(['saveMessageDraft']);
});

it('the end of the program waits for a letter whose tab was closed, also when the worker dies over it', async () => {
  heard.length = 0;
  const store = aLetter('closed');
  let die!: () => void;
  saves = [() => new Promise((_, reject) => (die = () => reject([{ title: 'Операция прервана' }])))];
  store.dispatch(userActions.closeTab('/message/:closed'));
  // Deliberately not awaited: the save has to be still open when `keepAllDrafts` starts.
  void store.dispatch(closeDraft('closed', '/message/:closed'));
  const ending = store.dispatch(keepAllDrafts());
  await vi.waitFor(() => die());
  await ending;
  // The save that died left no entry. The recorded one is a new attempt, and the program may end
  // only after it.
  expect(heard).toEqual(['saveMessageDraft', ['pageIsDone', true]]);
});

it.each([
  [
    'goes out all the same, and leaves no draft',
    true,
    ['saveMessageDraft', 'sendMessage', { isCanceled: false }],
  ],
  ['comes back when it cannot, and its service goes on waiting', false, ['saveMessageDraft', 'sendMessage']],
])('a letter whose tab is closed while it is being sent %s', async (_, isSent, expected) => {
  goesOut = undefined;
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice, webApiSlice]);
  store.dispatch(mailAccountsActions.saveMailAccount([anAccount as MailAccountRecord]));
  store.dispatch(mailAccountsActions.saveChoosedMailAccountId(1));
  const [index, route] = ['a42', '/message/:a42'];
  const parsedURL = { command: 'sendmail', key: index, hostname: 'https://a.example', isLocal: false };
  // The letter comes from a web service, which waits for an answer on its channel. `{ isCanceled:
  // false }` is that answer, and it is expected only when the letter has gone out.
  store.dispatch(receiveQuestion({ kind: 'newLetter', parsedURL, callbackChannel: '1', question: anOrder }));
  heard.length = 0;
  store.dispatch(rememberDraft(index));
  store.dispatch(messagesActions.saveMessageSubject({ index, subject: 'Счёт' }));

  const { message } = store.getState().messages.messageDrafts[index]!;
  const sending = store.dispatch(sendLetter(index, route));
  const closing = store.dispatch(closeDraft(index, route));
  // If the user opens the draft now, a notice appears at once, even if the server does not respond.
  await store.dispatch(openStoredDraft(message));
  // Sending is still open here, because `goesOut` is called only below. The notice must therefore
  // come without waiting for the server.
  expect(store.getState().user.errors['/mail']?.[0]?.title).toMatch(/^Письмо ещё отправляется/);
  await vi.waitFor(() => goesOut!(isSent));
  await Promise.all([sending, closing]);
  expect(heard).toEqual(expected);
});

it('opens no second tab for a letter whose draft was stored after its tab was closed, or is being stored', async () => {
  const [index, route] = ['once', '/message/:once'];
  const store = aLetter(index);
  store.dispatch(messagesActions.saveMessageText({ index, text: 'К оплате', textHtml: '' }));
  const { message } = store.getState().messages.messageDrafts[index]!;
  // Opens the draft from the list of letters. `newest` makes the database report this row as the
  // latest version, and the existing tab must become the current one without an error in the list.
  const open = async (id: number) => {
    newest = id;
    await store.dispatch(openStoredDraft({ ...message, id }));
    const { userTabs, currentTab, errors } = store.getState().user;
    expect([userTabs[currentTab]?.route, errors['/mail']]).toEqual([route, undefined]);
  };
  goesOut = undefined;
  saves = [() => Promise.resolve({ data: { status: true, msgId: 5 } })];
  const sending = store.dispatch(sendLetter(index, route));
  store.dispatch(userActions.closeTab(route));
  const closing = store.dispatch(closeDraft(index, route));
  // Sending fails after the tab was closed, so the letter returns to a tab, while its draft is
  // stored as row 5. Opening row 5 must lead to that tab.
  await vi.waitFor(() => goesOut!(false));
  await Promise.all([sending, closing]);
  await open(5);

  store.dispatch(messagesActions.saveMessageSubject({ index, subject: 'Счёт № 2' }));
  let answer!: () => void;
  saves = [() => new Promise((resolve) => (answer = () => resolve({ data: { status: true, msgId: 6 } })))];
  const saving = store.dispatch(saveDraftOnLeaving(index, route));
  // Row 6 is opened before the save has returned this id. The letter still knows itself as row 5,
  // so opening has to wait for the save to recognize it.
  const opening = open(6);
  await vi.waitFor(() => answer());
  await Promise.all([saving, opening]);
});

it('shows beside the list the version of a draft that was saved last', async () => {
  const store = aLetter('shown');
  store.dispatch(messagesActions.saveMessageId({ index: 'shown', id: 5 }));
  store.dispatch(messagesActions.changeSelectedMessageId(5));
  saves = [() => Promise.resolve({ data: { status: true, msgId: 6 } })];
  await store.dispatch(closeDraft('shown', '/message/:shown'));
  // The save has replaced row 5 by row 6. If the selection stayed at 5, it would point to a
  // version that is no longer current.
  expect(store.getState().messages.selectedMessageId).toBe(6);
});

it('waits for files on a slow drive, and says so when the letter was closed before they came', async () => {
  const store = aLetter('slow');
  const files: DocumentList = [{ id: '/net/план.pdf', name: 'план.pdf', path: '/net/план.pdf' }];
  // Collects one function for each call of `attach`, so the test decides when the files of each
  // call arrive.
  const come: (() => void)[] = [];
  const attach = () =>
    store.dispatch(
      attachFiles(
        'slow',
        '/message/:slow',
        () => new Promise((resolve) => come.push(() => resolve({ data: [...files] }))),
      ),
    );
  void attach();
  const isReady = vi.fn();
  void hasAllFiles('slow').then(isReady);
  await Promise.resolve();
  expect(isReady).not.toHaveBeenCalled();
  come[0]!();
  await vi.waitFor(() => expect(isReady).toHaveBeenCalledWith(true));
  expect(store.getState().messages.attachedFiles.slow).toEqual(files);

  const late = attach();
  // Taken before the tab is closed, so it belongs to this visit of the tab and not to a later one
  // with the same route.
  const visit = tabSignal('/message/:slow');
  store.dispatch(userActions.closeTab('/message/:slow'));
  abortTabSignal('/message/:slow');
  come[1]!();
  await late;
  // The tab of the letter is gone, so the message about the late file has to appear in the list of
  // letters.
  expect(store.getState().user.errors['/mail']).toMatchObject([
    { title: expect.stringContaining('план.pdf') as string },
  ]);
  expect(await store.dispatch(sendLetter('slow', '/message/:slow', [], visit))).toBe(false);
  store.dispatch(openNewLetter({ key: 'slow' }));
  // A new letter now has the same key and route. The signal of the earlier visit must still stop
  // the sending, or else the new letter would go out in place of the closed one.
  expect(await store.dispatch(sendLetter('slow', '/message/:slow', [], visit))).toBe(false);
});

it('leaves a letter what it was to be when another account sends it, which signs with its own name', () => {
  const index = 'private';
  const store = aLetter(index);
  const params = { id: '1', html: '<p>Директор</p>', beforeText: false };
  store.dispatch(messagesActions.changeChoosedSign({ index, params }));
  store.dispatch(messagesActions.changeSendEncrypted({ index, value: true }));
  store.dispatch(messagesActions.changeSendSigned({ index, value: true }));
  store.dispatch(messagesActions.changeReadReportStatus({ index, value: true }));
  const secretary = { ...anAccount, id: 2, mailAccountSignParams: [{ signTextHtml: '<p>Секретарь</p>' }] };
  store.dispatch(changeSender(index, secretary as unknown as MailAccountRecord));
  // Without a chosen signature the letter gets the default one of its account, here that of the
  // secretary. The signature of the director must not go out under another sender.
  expect(store.getState().messages.choosedSign.private).toBeUndefined();
  expect(store.getState().messages.messageDrafts.private).toMatchObject({
    encrypt: true,
    sign: true,
    message: { profileId: 2, enableReadReport: true },
  });
});

it('gives no letter up whose stored draft has gone with its account', async () => {
  const [index, route] = ['orphan', '/message/:orphan'];
  const store = aLetter(index);
  saves = [() => Promise.resolve({ data: { status: true, msgId: 5 } })];
  await store.dispatch(saveDraftOnLeaving(index, route));
  // Removes the account to which the letter and its stored draft belong, so closing the tab finds
  // no account to save with.
  store.dispatch(mailAccountsActions.saveMailAccount([]));
  store.dispatch(userActions.closeTab(route));
  await store.dispatch(closeDraft(index, route));
  const { user, messages } = store.getState();
  expect(user.errors[route]).toMatchObject([{ title: expect.stringContaining('аккаунт удалён') as string }]);
  expect(messages.messageDrafts[index]?.message.Subject).toBe('Счёт');
});

it('asks before a letter goes out that its sender will not be able to read', () => {
  const store = aLetter('lost');
  const mailAccountSafetyParams = { encryptOutgoingForMyself: true };
  store.dispatch(
    mailAccountsActions.saveMailAccount([{ ...anAccount, mailAccountSafetyParams } as MailAccountRecord]),
  );
  store.dispatch(userActions.saveProviderInfo({ isCspAvailable: true }));
  store.dispatch(openNewLetter({ key: 'lost', To: ['c@d.ru'], Subject: 'Счёт', encrypt: true }));
  const encryptedFor = [{ recipient: 'c@d.ru', certificates: [{ hash: '1' }] }] as never;
  const ask = (answers: object) => checkBeforeSending(store.getState(), 'lost', answers, { encryptedFor });
  expect(ask({})).toMatchObject({ question: 'notForSender' });
  expect(ask({ notForSender: '[1]' })).toBeUndefined();
});

it('leaves the pictures of a text when all files are taken out', () => {
  const store = aLetter('files');
  const picture = { name: 'logo.png', contentId: 'logo' };
  store.dispatch(messagesActions.saveAttachedFiles({ index: 'files', data: [{ name: 'a.pdf' }, picture] }));
  store.dispatch(messagesActions.deleteAttachedFiles({ index: 'files', fileIndex: 'listed' }));
  // `listed` removes the entries without a `contentId`, here a.pdf. The picture has one because
  // the text refers to it, and without its file the text would show a gap.
  expect(store.getState().messages.attachedFiles.files).toEqual([picture]);
});
