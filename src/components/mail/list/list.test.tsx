// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import dayjs from 'dayjs';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { letterDate } from '../../../shared/text/dates';
import { contactsSlice } from '../../../store/contacts/contactsSlice';
import { type ContactEntry, initialContactsState } from '../../../store/contacts/contactsState';
import { type AppStore, createAppStore } from '../../../store/createAppStore';
import { mailAccountsActions, mailAccountsSlice } from '../../../store/mail/accounts/mailAccountsSlice';
import { messagesActions, messagesSlice } from '../../../store/mail/messagesSlice';
import { MAIL_ROUTE, type MailFolderEntry } from '../../../store/mail/messagesState';
import { userActions } from '../../../store/user/userSlice';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { MailMessage } from '../../../types/mailMessage';
import { AppTheme } from '../../theme/AppTheme';
import { letterColumns } from './letterColumns';
import { MessageList } from './MessageList';
import { personName, rowPeople } from './rowPeople';

/**
 * Vitest moves `vi.mock` above the imports, so the mock function has to be created in `vi.hoisted`
 * to exist when the factory uses it.
 */
const { ask } = vi.hoisted(() => ({ ask: vi.fn() }));
vi.mock('../../../store/requests/invokeBackend', () => ({ invokeBackend: ask }));

it('names people as the letter does, and first of all those in the address books', () => {
  const contact = { name: 'Пётр', surname: 'Орлов', email: 'petr@c.ru' } as ContactEntry;
  const known = new Map([['petr@c.ru', { contact, place: 0 }]]);
  const names = (letter: Parameters<typeof rowPeople>[0], showsRecipients = false) =>
    rowPeople(letter, showsRecipients, known).map(personName);
  const from = (From: string | null) => names({ From });
  // Splits even inside quotes: "Белова, Анна" arrives as two entries, which `rowPeople` has to
  // join again.
  const to = (To?: string) => names({ From: null, To: To?.split(', ') }, true);

  expect(from('"Белова, Анна" <anna@b.ru>')).toEqual(['Белова, Анна']);
  // A name that contains an address could pass for the sender, so the real address comes first and
  // the name follows in brackets. The next two cases hide the address in a longer name, once with
  // a full-width "＠".
  expect(from('"bank@b.ru" <anna@b.ru>')).toEqual(['anna@b.ru (bank@b.ru)']);
  expect(from('"Иван <ivan@b.ru>" <oleg@c.ru>')).toEqual(['oleg@c.ru (Иван)']);
  expect(from('"Иван ivan＠b.ru" <n@b.ru>')).toEqual(['n@b.ru (Иван ivan＠b.ru)']);
  expect(from('anna@b.ru')).toEqual(['anna@b.ru']);
  expect(from('"П. О." <Petr@c.ru>')).toEqual(['Пётр Орлов']);
  // Two contacts share one address. The finder looks at the whole entry and takes precedence over
  // the map, which knows only one of them.
  const wife = { name: 'Яна', surname: 'Орлова', email: 'petr@c.ru' } as ContactEntry;
  const findNamed = (entry: string) => (entry.startsWith('Яна') ? wife : undefined);
  expect(rowPeople({ From: 'Яна <petr@c.ru>' }, false, known, findNamed)).toEqual([wife]);
  // The known contact is last in the letter but first in the result.
  expect(to('"Белова, Анна" <anna@b.ru>, vera@b.ru, "П" <petr@c.ru>')).toEqual([
    'Пётр Орлов',
    'Белова, Анна',
    'vera@b.ru',
  ]);
  // Without `To`, the copy recipients are named, but not the hidden ones.
  expect(names({ From: null, Cc: ['copy@b.ru'], Bcc: ['hidden@b.ru'] }, true)).toEqual(['copy@b.ru']);
  expect(from('"Анна" <anna@b.ru>, "Борис" <boris@b.ru>')).toEqual(['Анна', 'Борис']);
  expect(to('Анна <anna@b.ru>, Вера <vera@b.ru>')).toEqual(['Анна', 'Вера']);
  expect(to('anna@b.ru, vera@b.ru')).toEqual(['anna@b.ru', 'vera@b.ru']);
  // Rendering all names in each row would take seconds.
  expect(to(Array.from({ length: 15_000 }, (_, i) => `client${i}@b.ru`).join(', ')).length).toBeLessThan(
    1000,
  );
  // An empty `To` and a missing one give the same text, so a row is not left without a name.
  expect([to(''), to()]).toEqual([['Получатель не указан'], ['Получатель не указан']]);
});

it('names whoever has signed a letter, when an address book gives his address to somebody else', () => {
  const contact = { name: 'Борис', surname: 'Громов', email: 'eve@c.ru' } as ContactEntry;
  const contacts = {
    ...initialContactsState,
    contacts: { ...initialContactsState.contacts, 1: { contact } },
  };
  // The signer has the address of the sender, but the address book calls this address "Борис
  // Громов".
  const certificate = {
    status: true,
    subjectFriendlyName: 'Ева Орлова',
    subjectName: 'CN=Ева Орлова\r\nE=eve@c.ru',
  };
  const letter = { isSigned: true, verifyStatus: true, certificate, preview: '' } as MailMessage;
  const [people] = letterColumns({ showsRecipients: false, isSent: false });
  const shown = (From: string) =>
    render(
      <Provider store={createAppStore([messagesSlice, mailAccountsSlice, contactsSlice], { contacts })}>
        {people!.cell({ ...letter, From })}
      </Provider>,
    ).container.querySelector('.people')!.textContent;
  // The names differ, so the signer comes first and the shown name follows in brackets. Without a
  // sender, in the next case, there is nothing to put in brackets and the signature is described
  // in words.
  expect(shown('"Ева Орлова" <eve@c.ru>')).toBe('Ева Орлова (Борис Громов)');
  expect(shown('')).toBe('Подписано: Ева Орлова');
});

it("names the recipients of a conversation whose newest letter is the user's own, by its folder alone", () => {
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice]);
  const sent = { id: 4, name: 'Sent', parsedFlags: { SentMail: true } } as MailFolderEntry;
  // Saved under profile 1, because the folder of a letter is looked up by its `profileId`.
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: [sent] }));
  const letter: Partial<MailMessage> = {
    From: 'olga@c.ru',
    To: ['anna@b.ru'],
    profileId: 1,
    preview: '',
  };
  const shown = (showsRecipients: boolean, Folder_ID: number) =>
    render(
      <Provider store={store}>
        {letterColumns({ showsRecipients, isSent: false })[0]!.cell({ ...letter, Folder_ID } as MailMessage)}
      </Provider>,
    ).container.querySelector('.people')!.textContent;
  // Folder 4 is for sent letters and gives the recipient. Folder 3 is not in the store, so the
  // letter counts as received. The prefix "Кому: " is needed only where the column is not called
  // so already, hence its absence in the next case.
  expect([shown(false, 4), shown(false, 3)]).toEqual(['Кому: anna@b.ru', 'olga@c.ru']);
  expect([shown(true, 4), shown(true, 3)]).toEqual(['anna@b.ru', 'olga@c.ru']);
});

it('says no more of a date than is needed', () => {
  // A fixed moment, so that the results do not depend on the day of the test run.
  const now = dayjs('2026-03-05T15:00');
  const dates = ['2026-03-05T09:07', '2026-03-04T23:59', '2025-12-31T10:00', 'soon'];
  // In order: the same day gives the time, the same year adds day and month, another year replaces
  // the time, and text that is no date gives an empty string.
  expect(dates.map((date) => letterDate(date, now))).toEqual(['09:07', '04 мар. 23:59', '31 дек. 2025', '']);
});

let store: AppStore;

beforeEach(() => {
  vi.useFakeTimers();
  // jsdom has no `ResizeObserver` and no layout, so elements would be 0 pixels high. A height of
  // 600 leaves room for about eleven rows of 52 pixels.
  vi.stubGlobal('ResizeObserver', class { observe() {} disconnect() {} }); // prettier-ignore
  vi.spyOn(Element.prototype, 'clientHeight', 'get').mockReturnValue(600);
  const row = (id: number) => ({ id, folderId: 3, accountId: 1, subject: `Письмо ${id}`, references: [] });
  // Counts and deletions are recognized by name before the shape of the request is examined. After
  // that, a list of ids gives rows, a single id gives one row, and anything else is a page.
  const answer = async (name: string, request: number | number[] | { offset: number; count: number }) => {
    if (name.endsWith('Count')) return { total: 200 };
    if (name === 'deleteMessage') return { data: { status: true } };
    if (Array.isArray(request)) return request.map(row);
    if (typeof request === 'number') return row(request);
    // Ids start at 1: offset 50 with count 50 gives letters 51 to 100, and the last of the 200
    // letters has id 200.
    return Array.from({ length: request.count }, (_, place) => row(request.offset + place + 1));
  };
  ask.mockReset().mockImplementation(answer);
  store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice]);
  // Account 1 and folder 3 are the ones that `row` puts into each letter.
  store.dispatch(mailAccountsActions.saveChoosedMailAccountId(1));
  store.dispatch(messagesActions.chooseFolder({ id: 3 }));
});
afterEach(() => {
  // Unmounts while the timers are still fake, so that components clear their timers on the clock
  // on which they were started.
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const show = () =>
  render(
    <Provider store={store}>
      <AppTheme>
        <MessageList />
      </AppTheme>
    </Provider>,
  );

it('names the recipients of sent letters, and the senders of what is found in all folders', async () => {
  const sent = { id: 3, name: 'Sent', parsedFlags: { SentMail: true } } as MailFolderEntry;
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: [sent] }));
  show();
  const title = () => screen.getAllByRole('columnheader')[0]!.textContent;
  expect(title()).toBe('Кому');
  // Folder 0 stands for a search in all folders, 3 for one in the folder of sent letters only.
  for (const [folder, found] of [
    [0, 'От'],
    [3, 'Кому'],
  ] as const) {
    await act(async () => void store.dispatch(messagesActions.saveFilterParams({ Subject: 'Акт', folder })));
    expect(title()).toBe(found);
  }
});

it('opens a clicked letter at once, and by keys the one at which they rest', async () => {
  show();
  // Even with 0 ms, this lets pending answers arrive and React render them.
  const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
  // The selected letter, the ticked ones and those in the first place of `messagesToView`.
  const state = () => {
    const { selectedMessageId, checkedMessagesIds, messagesToView } = store.getState().messages;
    return [selectedMessageId, checkedMessagesIds, messagesToView[0]?.map(({ id }) => id)];
  };
  const row = (name: string) => screen.getByText(name).closest<HTMLElement>('[role=row]')!;
  await settle();
  fireEvent.click(row('Письмо 2').querySelector('.tick')!);
  // A click on the checkbox ticks the letter without selecting or opening it.
  expect(state()).toEqual([0, [2], []]);
  fireEvent.click(row('Письмо 3'));
  await settle();
  expect(state()).toEqual([3, [2], [3]]);

  // Forgets the request for letter 3, so that only those caused by keys are counted.
  ask.mockClear();
  // The cursor passes letters 4 and 5 with pauses of 150 ms, too short to open them. Only letter
  // 200, where it rests for 350 ms, is requested.
  for (const key of ['ArrowDown', 'ArrowDown', 'End']) {
    fireEvent.keyDown(screen.getByRole('grid'), { key });
    await settle(150);
  }
  await settle(200);
  expect(state()).toEqual([200, [2], [200]]);
  expect(ask.mock.calls.filter(([name]) => name === 'getMessageById')).toEqual([['getMessageById', 200]]);

  const { setShowRightPanel, setSignDetailsRoute } = userActions;
  // Either action puts a panel beside the list, which leaves out the columns whose `besidePanel`
  // is false.
  for (const opened of [setSignDetailsRoute(MAIL_ROUTE), setShowRightPanel(true)]) {
    act(() => void store.dispatch(opened));
    expect(screen.getAllByRole('columnheader').map(({ textContent }) => textContent)).toEqual(['От', 'Дата']);
    act(() => void store.dispatch(setSignDetailsRoute(undefined)));
  }

  // The account has no trash, so the program asks first.
  act(() => void store.dispatch(messagesActions.setShowDeletionConsentDialog(true)));
  fireEvent.click(screen.getByRole('button', { name: 'Удалить' }));
  await settle();
  // The ticked letter 2 is deleted, not the opened letter 200.
  const messagesToRemove = [expect.objectContaining({ id: 2 })];
  expect(ask).toHaveBeenCalledWith('deleteMessage', { accountId: 1, folderId: 3, messagesToRemove });
});

it('deletes of a conversation what belonged to it when the question was asked', async () => {
  // With grouping, the list asks for conversations instead of letters, which the mock below
  // answers.
  const account = { id: 1, mailAccountCommonParams: { lettersGrouping: true } };
  store.dispatch(mailAccountsActions.saveMailAccount([account as unknown as MailAccountRecord]));
  // Ids of the letters in the conversation. The mock reads the variable at each request, so a
  // later assignment changes its answers.
  let thread = [1, 2];
  const row = (id: number) => ({
    id,
    folderId: 3,
    accountId: 1,
    threadId: 7,
    chainLength: 2,
    references: [],
  });
  ask.mockImplementation(async (name: string) => {
    if (name === 'getThreadsCount') return { total: 2 };
    if (name === 'getThreads')
      return [
        { ...row(2), subject: 'Акт' },
        { ...row(9), threadId: 8 },
      ];
    return name === 'getMessagesThreadsById' ? thread.map(row) : {};
  });
  show();
  await act(() => vi.advanceTimersByTimeAsync(0));
  fireEvent.click(screen.getByText('Акт').closest('[role=row]')!.querySelector('.tick')!);
  // The asynchronous `act` lets the letters of the conversation load while there are still two.
  // Two more arrive only after the dialog has opened.
  await act(async () => void store.dispatch(messagesActions.setShowDeletionConsentDialog(true)));
  thread = [1, 2, 3, 4];
  fireEvent.click(screen.getByRole('button', { name: 'Удалить' }));
  await act(() => vi.advanceTimersByTimeAsync(0));
  // The array has to match in length too, so letters 3 and 4 would make the test fail.
  const messagesToRemove = [1, 2].map((id) => expect.objectContaining({ id }));
  expect(ask).toHaveBeenCalledWith('deleteMessage', { accountId: 1, folderId: 3, messagesToRemove });
});
