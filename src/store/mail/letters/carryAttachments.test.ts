/*
 * Dispatches the thunks on a real store and checks what becomes of attachments and of encrypted or
 * signed content when a stored letter is forwarded or reopened. The backend is replaced by `ask`,
 * which looks up its reply by request name; tests override single replies by spreading `found`
 * over `answers`. A forward goes ahead with what could be read and reports the rest in its new
 * tab, whereas a draft that cannot be read in full stays closed, with the reason under `/mail`.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { initNewMessage } from '../../../shared/mail/mailMessages';
import { type AppStore, createAppStore } from '../../createAppStore';
import { mailAccountsSlice } from '../accounts/mailAccountsSlice';
import { openStoredDraft } from '../drafts/openStoredDraft';
import { messagesActions, messagesSlice } from '../messagesSlice';
import { forwardMessages } from './answerLetter';

/**
 * Each file claims 3 bytes, so missing content means a lost file and not an empty one. The total
 * of 6 stays far below the limit at which `carryAttachments` would write temporary files instead
 * of calling `getAttachments`.
 */
const files = ['счёт.pdf', 'акт.pdf'].map((filename, id) => ({ id, previewId: 7, filename, size: 3 }));
/** The content of the second file is lost. */
const answers: Readonly<Record<string, unknown>> = {
  listAttachments: files,
  getAttachments: files.map((file, place) => ({ ...file, content: place ? null : 'UERG' })),
  getMessageById: { id: 7, containAttachments: 2, references: [], messageId: '7@a' },
  getMessageContentById: '',
  findQuotedLetters: [],
};
/**
 * Created through `vi.hoisted` because Vitest moves `vi.mock` calls above the imports, where an
 * ordinary constant would not be initialised yet.
 */
const ask = vi.hoisted(() => vi.fn());
vi.mock('../../requests/invokeBackend', () => ({ invokeBackend: ask }));
vi.mock('../../requests/drafts', () => ({
  newestVersion: ({ id }: { id: number }) => Promise.resolve(id),
  isMessageIdShared: () => Promise.resolve(false),
}));
vi.mock('../../requests/userParams', () => ({ loadUserParam: () => Promise.resolve('') }));

/**
 * `containFiles` has to agree with `listAttachments`: an empty list for a letter that should have
 * files counts as a read failure. Tests that list no attachments therefore set it to 0.
 */
const letter = { ...initNewMessage({ Message_ID: '7@a', profileId: 1 }), id: 7, containFiles: 2 };
let store: AppStore;
beforeEach(() => {
  ask.mockImplementation((name: string) => Promise.resolve(answers[name]));
  store = createAppStore([messagesSlice, mailAccountsSlice]);
});

it('hands on a letter without the files that cannot be read, and names them in the new tab', async () => {
  await store.dispatch(forwardMessages('/mail', [letter]));
  const { messages, user } = store.getState();
  expect(Object.values(messages.attachedFiles)).toMatchObject([[{ name: 'счёт.pdf', content: 'UERG' }]]);
  const { route } = user.userTabs[user.currentTab]!;
  expect(user.errors).toMatchObject({ [route]: [{ text: 'акт.pdf' }] });
});

it('says in the new tab that an encrypted letter could not be opened to be quoted', async () => {
  const sealed = { ...letter, containFiles: 0, isDecrypted: true, Subject: 'Смета' };
  // Decryption is the one request that rejects, and the forward still has to produce a draft,
  // itself marked for encryption.
  ask.mockImplementation((name: string) =>
    name === 'verifyDecryptSmimeMessage' ? Promise.reject(new Error('killed')) : Promise.resolve([]),
  );
  await store.dispatch(forwardMessages('/mail', [sealed]));
  const { messages, user } = store.getState();
  expect(Object.values(messages.messageDrafts)).toMatchObject([{ encrypt: true }]);
  const { route } = user.userTabs[user.currentTab]!;
  expect(user.errors).toMatchObject({
    [route]: [{ title: expect.stringContaining('не расшифровано') as string, text: 'Смета' }],
  });
});

it('misses a file also when another one has its name', async () => {
  // One of the twins is read and the other is not. The first lookup takes the single `скан.pdf`
  // out of the names and the second finds nothing, so one file counts as lost. A plain check by
  // name would find both and open the draft.
  const twins = files.map((file) => ({ ...file, filename: 'скан.pdf' }));
  const found = { listAttachments: twins, getAttachments: [{ ...twins[0], content: 'UERG' }, twins[1]] };
  ask.mockImplementation((name: string) => Promise.resolve({ ...answers, ...found }[name]));
  await store.dispatch(openStoredDraft(letter));
  expect(store.getState().messages.messageDrafts).toEqual({});
});

it('leaves a draft closed whose files cannot be read: saved again, it would lose them', async () => {
  await store.dispatch(openStoredDraft(letter));
  const { messages, user } = store.getState();
  // Comparing with the tabs of a fresh store shows that no tab was opened, which is why the error
  // is expected under `/mail`.
  expect([messages.messageDrafts, user.userTabs]).toEqual([{}, createAppStore([]).getState().user.userTabs]);
  expect(user.errors['/mail']).toMatchObject([{ text: 'акт.pdf' }]);
});

it('leaves a draft closed that cannot be decrypted: saved again, it would say only that', async () => {
  const sealed = {
    id: 7,
    references: [],
    messageId: '7@a',
    isEncrypted: 1,
    htmlBody: 'Сообщение зашифровано',
  };
  // Here decryption does not reject but resolves without any content, which must count as a
  // failure too. Otherwise the notice in `htmlBody` would become the text of the draft.
  const found = { listAttachments: [], getMessageById: sealed, verifyDecryptSmimeMessage: { data: {} } };
  ask.mockImplementation((name: string) => Promise.resolve({ ...answers, ...found }[name]));
  await store.dispatch(openStoredDraft({ ...letter, containFiles: 0 }));
  const { messages, user } = store.getState();
  expect(messages.messageDrafts).toEqual({});
  expect(user.errors['/mail']).toMatchObject([{ title: 'Черновик не открыт: его не удалось расшифровать' }]);
});

it('opens a draft for nobody without a recipient', async () => {
  const found = { listAttachments: [], getMessageById: { id: 7, to: '', references: [], messageId: '7@a' } };
  ask.mockImplementation((name: string) => Promise.resolve({ ...answers, ...found }[name]));
  await store.dispatch(openStoredDraft({ ...letter, containFiles: 0 }));
  expect(store.getState().messages.messageDrafts[7]?.message.To).toEqual([]);
});

it('signs a letter again that has gone out signed, and lets it end in its signature once', async () => {
  const sent = { id: 7, to: 'boris@b.ru', references: [], messageId: '7@a', isSigned: 1, allFlags: 1 };
  const found = { listAttachments: [], getMessageById: sent };
  ask.mockImplementation((name: string) => Promise.resolve({ ...answers, ...found }[name]));
  await store.dispatch(openStoredDraft({ ...letter, containFiles: 0 }));
  const { messageDrafts, choosedSign } = store.getState().messages;
  expect([messageDrafts[7]?.sign, choosedSign[7]?.html]).toEqual([true, '']);
});

it('opens a draft in a tab of its own whose row was that of another open one before', async () => {
  const found = {
    listAttachments: [],
    getMessageById: { id: 7, references: [], messageId: '7@a', allFlags: 16 },
  };
  ask.mockImplementation((name: string) => Promise.resolve({ ...answers, ...found }[name]));
  const open = () => store.dispatch(openStoredDraft({ ...letter, containFiles: 0 }));
  await open();
  store.dispatch(messagesActions.saveMessageText({ index: '7', text: 'Первое', textHtml: 'Первое' }));
  // The open draft is still addressed by its key 7 while its row becomes 8. Row 7 opened again
  // must not be taken for that key, or the two letters would share one tab and one text.
  store.dispatch(messagesActions.saveMessageId({ index: '7', id: 8, messageId: '8@a' }));
  await open();
  const { messages, user } = store.getState();
  expect(Object.values(messages.messageDrafts).map(({ message }) => message.content)).toEqual(['Первое', '']);
  expect(user.userTabs.filter(({ route }) => route.startsWith('/messageDraft/'))).toHaveLength(2);
});

it('opens a draft that another computer has gone on with as another letter than the open one', async () => {
  // Whatever id is asked for comes back as a row with the same `messageId`, so rows 7 and 9 look
  // like two saved versions of one letter.
  ask.mockImplementation((name: string, id: unknown) => {
    const row = { id, references: [], messageId: '7@a', allFlags: 16 };
    return Promise.resolve({ ...answers, listAttachments: [], getMessageById: row }[name]);
  });
  for (const id of [7, 9]) await store.dispatch(openStoredDraft({ ...letter, id, containFiles: 0 }));
  const { messageDrafts } = store.getState().messages;
  expect(messageDrafts[7]?.message.Message_ID).toBe('7@a');
  expect(messageDrafts[9]?.message).toMatchObject({
    id: 9,
    Message_ID: expect.not.stringMatching('7@a') as string,
  });
});
