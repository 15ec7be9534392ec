/*
 * Runs commands of a web service through a real store, from the question to the answer, and checks
 * what the service is told. Replies to the backend are collected in `answers` instead of being
 * sent, so a test can also prove that there was just one reply or none. All commands use the same
 * key, which links the question, its tab, its files and its run. The store and the list of answers
 * start afresh before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { ApiQuestionKind, ApiQuestions, APIParams } from '../../types/webApi';
import { certificatesSlice } from '../certificates/certificatesSlice';
import { answerImport } from '../certificates/importCertificate';
import { type AppStore, createAppStore } from '../createAppStore';
import { documentsActions, documentsSlice } from '../documents/documentsSlice';
import { messagesActions, messagesSlice } from '../mail/messagesSlice';
import type { FileOutcome } from '../documents/run/run';
import { signProfilesSlice } from '../signProfiles/signProfilesSlice';
import { userActions } from '../user/userSlice';
import { acceptExport, acceptImport, addForExport } from './certificateCommands';
import { cancelCommandOfClosedTab, selectCommand, selectFixedSettings } from './commandTabs';
import { answerWithChecks, answerWithRun, receiveFiles } from './documentCommands';
import { endCommand, receiveQuestion, showCommand } from './questions';
import { webApiSlice } from './webApiSlice';

const answers: unknown[] = [];
// Vitest moves this call above the imports. That works because `answers` is read only when a reply
// is sent, and by then it has been initialised.
vi.mock('../requests/invokeBackend', () => ({
  replyToBackendListener: (_: string, params: unknown) => answers.push(params),
}));
// Every request to the main process gets `false`, so no test depends on a running one.
vi.mock('../requests/requestMain', () => ({ requestMain: () => Promise.resolve(false) }));

const KEY = 'a42';
const RESULT = `/processResult/:${KEY}`;
let store: AppStore;
/**
 * Opens a command in the way the backend does. The type of `question` follows from `kind`, but the
 * whole message is cast, because the tests give only the fields they need. The host name matters
 * too: it appears in the question about root certificates.
 */
const ask = <K extends ApiQuestionKind>(kind: K, question: Parameters<ApiQuestions[K]>[0]) => {
  const parsedURL = { command: '', key: KEY, hostname: 'https://a.example', isLocal: false };
  store.dispatch(
    receiveQuestion({ kind, parsedURL, callbackChannel: KEY, question } as unknown as APIParams),
  );
};
const routes = () => store.getState().user.userTabs.map(({ route }) => route);
/**
 * Delivers downloaded files whose names equal their paths. Since all ids are the same, only the
 * path can tell the files apart, and the tests would notice if results were matched by id.
 */
const bring = (...paths: string[]) =>
  // The service gives all files the same id.
  store.dispatch(
    receiveFiles({ key: KEY, files: paths.map((path) => ({ id: '1', path, name: path })) as never }),
  );

beforeEach(() => {
  // Empties the array in place, because the mocked reply function keeps pushing to this same one.
  answers.length = 0;
  store = createAppStore([webApiSlice, documentsSlice, messagesSlice, signProfilesSlice, certificatesSlice]);
});

/**
 * `signType` is given twice with different values on purpose, to show whether the demand or the
 * proposal wins.
 */
const askForSignatures = () =>
  ask('signAndEncrypt', {
    files: [{ id: '1', name: 'a' }],
    processOperations: { sign: true, archiving: false, encrypt: false },
    processProps: { signType: 'detached' },
    proposedProps: { signType: 'attached', signCertificate: { hash: 'own' } },
  });

/**
 * Puts a finished run into the store without signing anything. The result tab first takes over
 * from the tab with the files, then the run is begun and replaced by its finished state.
 * `answerWithRun` must come last, because it does nothing unless the run under the result route is
 * finished.
 */
const endRun = (outcomes: readonly FileOutcome[], archives: readonly string[] = []) => {
  const order = { key: KEY, files: [], operations: {}, settings: {}, pathToFileStorage: '' };
  store.dispatch(
    userActions.createNewTab({ route: RESULT, label: '', takesOver: `/processFileTab/:${KEY}` }),
  );
  store.dispatch(documentsActions.beginRun({ fullRoute: RESULT, order }));
  const result = {
    resultStatus: 'Операция выполнена с ошибками',
    archive: { archives: archives.map((path) => ({ path })), errors: [] },
    isArchivingSuccessfull: archives.length > 0,
  };
  const run = { order, state: 'finished', outcomes, result } as never;
  store.dispatch(documentsActions.changeRun({ fullRoute: RESULT, run }));
  store.dispatch(answerWithRun(KEY));
};

it('answers a service file by file in its order, once, and closes the tab', () => {
  askForSignatures();
  bring('/a', '/b', '/c');
  const made = (path: string, isFinal = true) => ({ id: path, path, name: path, isFinal });
  // The outcomes come as c, a, b, but the answer must follow the files as a, b, c. For `/a` the
  // first final file counts, so `/a` itself is passed over and `/a.stamped.pdf` is not reached.
  // `/b` has made nothing and gets an empty path.
  endRun([
    { id: '/c', files: [made('/c.sig')], errorMsgs: [] },
    { id: '/a', files: [made('/a', false), made('/a.sig'), made('/a.stamped.pdf')], errorMsgs: [] },
    { id: '/b', files: [], errorMsgs: [{ title: 'Нет ключа' }] },
  ]);
  // The question is already gone, so this cancellation must not add a second answer.
  store.dispatch(cancelCommandOfClosedTab({ route: 'processResult', index: KEY }));
  expect(answers).toMatchObject([
    {
      isCanceled: false,
      resultFiles: [
        { id: '1', path: '/a.sig' },
        { id: '1', path: '' },
        { id: '1', path: '/c.sig' },
      ],
    },
  ]);
  expect(routes()).not.toContain(RESULT);
  // The tab that showed the error is closed, so the error has to appear among the global ones.
  expect(store.getState().user.globalErrors).toMatchObject([{ title: 'Нет ключа' }]);
});

it.each([
  ['the archive alone when everything is in it', [], []],
  ['the archive and what is missing in it', [{ title: 'Нет доступа' }], [{ id: '1', path: '' }]],
])('answers with %s', (_, errorMsgs, missing) => {
  askForSignatures();
  bring('/a', '/b');
  const outcomes = [
    { id: '/a', files: [], errorMsgs: [] },
    { id: '/b', files: [], errorMsgs },
  ];
  // Of the two archives, the last one is sent. In the second case `/b` has an error, so its id
  // follows with an empty path.
  endRun(outcomes, ['/all.zip', '/all.zip.enc']);
  expect(answers).toEqual([{ isCanceled: false, resultFiles: [{ path: '/all.zip.enc' }, ...missing] }]);
});

it('tells a service that the user has closed its tab, and never what becomes of the run after that', () => {
  askForSignatures();
  // The key is right, but a sign command does not open this kind of tab, so closing it must not
  // cancel the command.
  store.dispatch(cancelCommandOfClosedTab({ route: 'trustedServiceSettings', index: KEY }));
  expect(answers).toEqual([]);
  store.dispatch(cancelCommandOfClosedTab({ route: 'processFileTab', index: KEY }));
  // The run ends after the refusal. Its question is no longer in the state, so the service hears
  // nothing more.
  endRun([]);
  expect(answers).toEqual([{ isCanceled: true, resultFiles: [], areFilesInUse: false }]);
});

it('closes the tab of a command that has ended by itself, and answers nobody', () => {
  askForSignatures();
  // A key that belongs to no open command must leave the tab alone.
  store.dispatch(endCommand('another'));
  expect(routes()).toContain(`/processFileTab/:${KEY}`);
  store.dispatch(endCommand(KEY));
  expect(routes()).not.toContain(`/processFileTab/:${KEY}`);
  expect(answers).toEqual([]);
});

it('brings up the tab of a command as it is when its link is pressed once more', () => {
  askForSignatures();
  bring('/a');
  // Moves the tab of the command to the background, so that the first click has to switch tabs and
  // the second finds it shown.
  store.dispatch(userActions.createNewTab({ route: '/settings', label: '' }));
  for (const _ of ['from another tab', 'in its own']) store.dispatch(showCommand(KEY));
  const { user, documents } = store.getState();
  // 1 for the new tab, and 1 for the link that was clicked in another tab. The second click changes nothing, because the tab is
  // already shown.
  expect(user.userTabs[user.currentTab]).toMatchObject({ route: `/processFileTab/:${KEY}`, timesUnasked: 2 });
  // The downloaded file is still listed, so showing the tab again has not put back the bare names
  // of the pending files.
  expect(documents.uploadedForProcessFiles[`/processFileTab/:${KEY}`]).toMatchObject([{ path: '/a' }]);
});

it('begins a tab with what the service says and what is proposed, and fixes the former alone', () => {
  askForSignatures();
  const route = `/processFileTab/:${KEY}`;
  expect(store.getState().documents.processProps[route]).toMatchObject({
    signType: 'detached',
    signCertificate: { hash: 'own' },
  });
  // `toEqual` is needed here: it fails if the proposed certificate is also among the settings that
  // the user cannot change.
  expect(selectFixedSettings(store.getState(), route)).toEqual({ signType: 'detached' });
});

it('opens a tab also when the window cannot be drawn at that moment, and draws it later', async () => {
  // The subscriber stands for the drawing of the window. It throws at the first notification only,
  // while the command is being received.
  const draw = vi
    .fn(() => undefined)
    .mockImplementationOnce(() => {
      throw new Error('Too many updates');
    });
  store.subscribe(draw);
  askForSignatures();
  expect(routes()).toContain(`/processFileTab/:${KEY}`);
  // Counted before anything deferred can run, so the one further call must be the later attempt to
  // draw.
  const calls = draw.mock.calls.length;
  await vi.waitUntil(() => draw.mock.calls.length === calls + 1);
});

/**
 * `dirname` decides the cases below, because files count as in use elsewhere if their folder is.
 */
const FILES = [
  { id: '1', path: '/a.sig', dirname: '/', name: 'a.sig', signProps: [{ isValid: true }] },
] as never;
// The files are used by nobody else, by another tab, by a letter, or are still being saved for
// this same command. The tab and the letter have key 0, since entries under the command's own key
// do not count.
it.each([
  [undefined],
  [documentsActions.saveUploadedForProcessFiles({ fullRoute: '/processFileTab/:0', data: FILES })],
  [messagesActions.holdFiles({ index: '0', files: FILES })],
  [documentsActions.setSavingRoutes([`/reverseProcessTab/:${KEY}`])],
])('sends what the check of signatures has found out; files taken over: %o', (takeOver) => {
  const order = { files: [{ id: '1', name: 'a.sig' }] };
  ask('verify', order);
  store.dispatch(receiveFiles({ key: KEY, files: FILES }));
  if (takeOver) store.dispatch(takeOver);
  const areFilesInUse = takeOver !== undefined;
  store.dispatch(answerWithChecks(KEY));
  const resultFiles = [{ id: '1', signProps: [{ isValid: true }] }];
  expect(answers).toEqual([{ isCanceled: false, resultFiles, areFilesInUse }]);

  // Asks again in the same store, where the takeover is still in effect. Canceling must therefore
  // report the same `areFilesInUse` as answering did.
  ask('verify', order);
  store.dispatch(receiveFiles({ key: KEY, files: FILES }));
  store.dispatch(cancelCommandOfClosedTab({ route: 'reverseProcessTab', index: KEY }));
  expect(answers[1]).toEqual({ isCanceled: true, resultFiles: [], areFilesInUse });
});

it.each([
  [false, ['b']],
  [true, ['a', 'b']],
])('hands over the chosen certificates; several: %s', (multy, hashes) => {
  ask('exportCertificates', { store: ['MY'], multy });
  // Chooses a and then b. Without `multy` the second replaces the first, so only b is handed over.
  for (const hash of ['a', 'b']) store.dispatch(addForExport({ hash }, KEY));
  store.dispatch(acceptExport(selectCommand(store.getState(), 'exportCertificates', KEY)!));
  expect(answers).toEqual([{ isCanceled: false, certs: hashes.map((hash) => ({ hash })) }]);
});

it.each([
  ['CaAndRoot', 'CA', 'CaAndRoot'],
  ['', 'AddressBook', 'AddressBook'],
] as const)('imports into the store "%s" without a further question', async (storeName, category, chosen) => {
  ask('importCertificate', { cert: { hash: 'a', category }, storeName, bestStore: category });
  // Nobody calls `answerImport` here, so the import has to finish without asking the user.
  await store.dispatch(acceptImport(selectCommand(store.getState(), 'importCertificate', KEY)!));
  expect(answers).toEqual([{ isCanceled: false, store: chosen }]);
});

it('has a root trusted only when the user knows which one, and what that means', async () => {
  const cert = { hash: 'a', category: 'ROOT' } as const;
  ask('importCertificate', { cert, storeName: 'CaAndRoot', bestStore: 'ROOT' });
  // The import is not awaited at once, because it waits for the user. The question is checked
  // first, then answered, and only then can the import end. Calling this without an answer means
  // that the user declines.
  const accept = async (answer?: { store: string }) => {
    const accepted = store.dispatch(acceptImport(selectCommand(store.getState(), 'importCertificate', KEY)!));
    const about = { about: 'root', certificate: cert, service: 'https://a.example' };
    expect(store.getState().certificate.importQuestion).toMatchObject(about);
    answerImport(answer);
    await accepted;
  };
  await accept();
  // Declining sends nothing and leaves the command open, which is why it can be accepted once more
  // below.
  expect(answers).toEqual([]);
  await accept({ store: 'ROOT' });
  // The consent names `ROOT`, but the service still gets the store that it asked for.
  expect(answers).toEqual([{ isCanceled: false, store: 'CaAndRoot' }]);
});

// Both orders have the same key, so only the certificate differs. The consent arrives after the
// first order has ended and the second has come in, and it must count for neither.
it('gives up the question about a root when its order has ended, and trusts no later one for it', async () => {
  const order = (hash: string) =>
    ask('importCertificate', {
      cert: { hash, category: 'ROOT' },
      storeName: 'CaAndRoot',
      bestStore: 'ROOT',
    });
  order('a');
  const accepted = store.dispatch(acceptImport(selectCommand(store.getState(), 'importCertificate', KEY)!));
  store.dispatch(endCommand(KEY));
  order('b');
  answerImport({ store: 'ROOT' });
  await accepted;
  expect(store.getState().certificate.importQuestion).toBeUndefined();
  expect(answers).toEqual([]);
});
