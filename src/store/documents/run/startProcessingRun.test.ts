/*
 * These tests run `startProcessingRun` against a real store, with the main process, the backend
 * worker and the saved agreements replaced by objects in memory. A test shapes the files,
 * signatures and certificates through `worker` and `signers`, calls `attempt` for the tab in
 * `route`, and reads which questions were asked and which snapshots reached `started`. Nothing is
 * signed or encrypted, since the processing step only records its order. Time is played by small
 * dates: 0 is usually what the user has seen, and 1 or 2 is a newer version on the disk.
 * `beforeEach` builds a new store and a sign tab with one file and one certificate, and several
 * tests then point `route` at another tab.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { PowerOfAttorney, RowSignProps } from '../../../types/documents';
import type { APIParams } from '../../../types/webApi';
import { certificatesActions, certificatesSlice } from '../../certificates/certificatesSlice';
import { AddressBookType } from '../../../constants/addressBooks';
import { contactsActions, contactsSlice } from '../../contacts/contactsSlice';
import { toEntry } from '../../contacts/loadContacts';
import { type AppStore, createAppStore } from '../../createAppStore';
import { signProfilesSlice } from '../../signProfiles/signProfilesSlice';
import { userActions } from '../../user/userSlice';
import { webApiSlice } from '../../webApi/webApiSlice';
import { chooseFiles } from '../addFiles';
import { checkChangedOutside, checkSignatures } from '../checkSignatures';
import { documentsActions, documentsSlice } from '../documentsSlice';
import { tabKey } from '../../user/routes';
import { openDocument } from '../openDocument';
import { openFilesInTab, openFilesFromSystem, openSignTab } from '../openTabs';
import { refreshFileFacts } from '../refreshFileFacts';
import { selectRecipientProblem } from './recipients';
import { createRunSnapshot } from './createRunSnapshot';
import { makeRequests } from './makeRequests';
import type { RunSnapshot } from './run';
import { type RunQuestions, startProcessingRun } from './startProcessingRun';
import type { RunWarnings } from './warnings';

/**
 * Filled by the mock below and emptied in place by `beforeEach`. An order in it means that all
 * questions were passed and the run began.
 */
const started: RunSnapshot[] = [];
// Vitest moves `vi.mock` above the imports, before `started` has a value. That works because the
// array is touched only when the inner thunk runs, not when the factory does.
vi.mock('./runFileProcessing', () => ({
  runFileProcessing: (order: RunSnapshot) => () => void started.push(order),
}));

/** Signers that a check finds, by the path of the signature file. */
const signers = vi.hoisted((): Record<string, RowSignProps[] | Promise<never>> => ({}));
// Answers depend on the path. `/gone.xml` fails, `getMCHDFileProps` returns a date in 2020 for
// every other path, and all other requests return the signers of the path, or an empty list. The
// `await` lets a test put a promise into `signers` that rejects or never settles.
vi.mock('../../requests/requestMain', () => ({
  requestMain: async (name: string, file: { path?: string; filepath?: string; pathToMCHD?: string } = {}) =>
    file.pathToMCHD === '/gone.xml'
      ? {
          data: [],
          errorMsgs: [{ title: 'Не удалось получить свойства файла: /gone.xml', text: 'ENOENT: ' }],
        }
      : {
          data:
            name === 'getMCHDFileProps'
              ? [{ fileInfo: {}, xmlObject: '{"Срок":{"$":{"ДатаКонДовер":"2020-01-31"}}}' }]
              : ((await signers[file.filepath ?? file.path ?? '']) ?? []),
        },
}));

/** Responses of the backend worker, by function name. */
const worker = vi.hoisted((): Record<string, (params: never) => unknown> => ({}));
// A function that a test has not set answers `[]`. For `readFilesAnew` this means that no file was
// read, so `lookAgain` keeps the size and time of the row. For `getFolderStatus` it is truthy, so
// the folder counts as present.
vi.mock('../../requests/invokeBackend', () => ({
  invokeBackend: (name: string, params: never) => Promise.resolve(worker[name]?.(params) ?? []),
}));

/**
 * Agreements are compared by their JSON text. `beforeEach` does not empty this set, so an
 * agreement saved in one test still holds in later ones.
 */
const agreed = vi.hoisted(() => new Set<string>());
vi.mock('../../requests/agreements', () => ({
  isAgreed: (agreement: unknown) => Promise.resolve(agreed.has(JSON.stringify(agreement))),
  saveAgreements: (all: readonly unknown[]) => all.forEach((one) => agreed.add(JSON.stringify(one))),
}));

/**
 * Tabs get these objects as their own copies of the certificates. The list of the user's
 * certificates may hold another `status` for the same `hash`, and several tests depend on that
 * difference.
 */
const anna = { hash: 'a', status: true, subjectFriendlyName: 'Анна' };
const boris = { hash: 'b', status: true };
let store: AppStore;
let route: string;
/**
 * Answers yes to every question unless `ask` replaces the answer, so a test passes only the
 * question it is about. `route` is read at the time of the call, which lets a test assign another
 * tab to it and call this again.
 */
const attempt = (ask: Partial<RunQuestions>, signal?: AbortSignal) => {
  const yes = () => Promise.resolve(true);
  const drawStamp = () => Promise.reject(new Error());
  return store.dispatch(
    startProcessingRun({
      route,
      drawStamp,
      signal,
      ask: { hasReadDocuments: yes, usesDespite: yes, ...ask },
    }),
  );
};
const routes = () => store.getState().user.userTabs.map((tab) => tab.route);

// `started` and `worker` are emptied in place because the mocks hold these very objects. `signers`
// is not emptied, so an entry for a path outlasts the test that has set it.
beforeEach(() => {
  started.length = 0;
  for (const name of Object.keys(worker)) delete worker[name];
  store = createAppStore([
    ...[documentsSlice, signProfilesSlice, certificatesSlice, contactsSlice, webApiSlice],
  ]);
  store.dispatch(userActions.saveProviderInfo({ isCspAvailable: true }));
  // The list says that the certificate is invalid, while the tab gets the copy with `status:
  // true`. By default a run therefore has one certificate to warn of, and `usesDespite` is asked
  // unless a test changes the status.
  store.dispatch(certificatesActions.saveUserCerts([{ ...anna, status: false }]));
  route = store.dispatch(openSignTab({ files: [{ id: '/a', path: '/a', name: 'a' }] }));
  store.dispatch(documentsActions.setProcessOperations({ index: route, data: { sign: true } }));
  store.dispatch(documentsActions.changeSignCertificate({ index: route, cert: anna }));
});

it('leaves out no file that is still being read', async () => {
  // Not awaited on purpose: the first attempt has to meet a choice that is still pending, and must
  // begin nothing. The same attempt succeeds once the choice has ended.
  const choice = store.dispatch(chooseFiles(route));
  await attempt({});
  expect(started).toEqual([]);
  await choice;
  await attempt({});
  expect(started).toHaveLength(1);
});

it('runs what the tab held when the user asked for it, whatever changes while questions are open', async () => {
  // Changes the tab at the latest possible moment, while the question is on the screen. The
  // snapshot was taken before that, so the run still has certificate `a` and not `b`.
  const usesDespite = vi.fn(() => {
    store.dispatch(documentsActions.changeSignCertificate({ index: route, cert: boris }));
    return Promise.resolve(true);
  });
  await attempt({ usesDespite });
  // The tab's copy still says that the certificate is valid.
  expect(usesDespite).toHaveBeenCalledWith(
    { signCertificate: ['Личный сертификат недействительный.'] },
    'Использовать сертификат при подписи файлов?',
  );
  expect(started).toMatchObject([{ key: '0', settings: { signCertificate: { hash: 'a', status: false } } }]);
  // The result tab has taken the place of the sign tab. This is why tests that run twice from one
  // tab have to open it again with `createNewTab`.
  expect(routes()).toEqual([expect.any(String), '/processResult/:0']);
});

it('adds a signature to the detached one that is listed with its document, unless that is wrong or a service wants both', async () => {
  const signature = { id: '/a.sig', path: '/a.sig', name: 'a.sig', extname: '.sig' };
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data: [signature] }));
  const signed = { isDetached: true, originalFile: '/a' };
  // Pairs of `isValidSign` and `isOrdered`. Only the first, a valid signature without an order
  // from a service, drops `/a` from the files and passes it as a signed document instead. The
  // ordered case comes last because its question is added to the store and is not taken back here.
  for (const [isValidSign, isOrdered] of [
    [true, false],
    [false, false],
    [true, true],
  ]) {
    const order = { kind: 'signAndEncrypt', parsedURL: { key: tabKey(route) } } as APIParams;
    if (isOrdered) store.dispatch(webApiSlice.actions.addQuestion(order));
    const data = [{ ...signed, isValidSign, isValid: isValidSign }];
    const found = { routeName: 'processFileTab', fullRoute: route, fileId: '/a.sig', data };
    store.dispatch(documentsActions.updateFileInfo(found));
    await attempt({});
    // The attempt has closed the tab, so it is opened again for the next pair.
    store.dispatch(userActions.createNewTab({ route, label: '' }));
  }
  expect(started.map(({ files }) => files.map(({ path }) => path))).toEqual([
    ['/a.sig'],
    ['/a', '/a.sig'],
    ['/a', '/a.sig'],
  ]);
  // Only the first request names `/a` as already signed. In the other two cases `/a` is an
  // ordinary file of the run, so it must not appear here as well.
  expect(started.map((order) => makeRequests(order)[0]!.signedDocuments ?? [])).toEqual([['/a'], [], []]);
});

/**
 * `serialNumber` stands for the signer and `contentDigest` for what was signed. Two results with
 * the same digest have the same content, even if the signers differ. The default time 1 is that of
 * a changed file, and `listSigned` passes 0 for the state that the user has seen.
 */
const signedBy = (serialNumber: string, contentDigest: string, path: string, time = 1) => ({
  ...{ isValid: true, isValidSign: true, serialNumber, contentDigest },
  checkedFiles: [{ path, mtime: new Date(time) }],
});
/**
 * Lists the files as signed by signer 1 over content `aa` at time 0, then lets the worker report
 * all of them as changed. What they have become is up to the test, through `signers` and
 * `readFilesAnew`.
 */
const listSigned = (...paths: readonly string[]) => {
  const data = paths.map((path) => ({
    ...{ id: path, path, name: path, extname: '.sig', mtime: new Date(0), ctime: new Date(0) },
    signProps: [signedBy('1', 'aa', path, 0)],
  }));
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data }));
  worker.findChangedFiles = () => paths;
};

/** Events that update the rows before the user is told about the change. */
const RENEWALS: Readonly<Record<string, () => Promise<void>>> = {
  // The keys end up in the test titles. Whatever happens here, the run afterwards has to name the
  // same files, so a refreshed row must not pass for one that the user has seen.
  nothing: () => Promise.resolve(),
  'a look on his return': async () => {
    // The rows are read once and given to both calls, which run side by side. Afterwards
    // `findChangedFiles` reports nothing, so the run can know of the change only from what the
    // store has kept.
    const rows = store.getState().documents.uploadedForProcessFiles[route]!;
    const options = { isRoutine: true };
    await Promise.all([
      store.dispatch(checkChangedOutside(route, rows, options)),
      store.dispatch(refreshFileFacts(route, rows)),
    ]);
    worker.findChangedFiles = () => [];
  },
  'a later check, and a look on his return': async () => {
    // A function, because the check may replace the rows in the store and the refresh has to start
    // from the new ones.
    const rows = () => store.getState().documents.uploadedForProcessFiles[route]!;
    await store.dispatch(checkSignatures(route, rows()));
    await store.dispatch(refreshFileFacts(route, rows()));
    worker.findChangedFiles = () => [];
  },
  'a run that could not begin': async () => {
    // Without a certificate the attempt cannot begin a run. The certificate is put back
    // afterwards, so that the attempt in the test itself gets as far as the question.
    store.dispatch(documentsActions.changeSignCertificate({ index: route, remove: true }));
    await attempt({});
    store.dispatch(documentsActions.changeSignCertificate({ index: route, cert: anna }));
    worker.findChangedFiles = () => [];
  },
};

it.each(Object.keys(RENEWALS))(
  'names signed files that were exchanged, and none with further signers, after %s',
  async (name) => {
    listSigned('/exchanged.sig', '/joined.sig');
    // Signer 1 stays, but the digest goes from `aa` to `bb`, so the content is another one.
    // `/joined.sig` below keeps `aa` and gains signer 2, which is no reason to name it.
    signers['/exchanged.sig'] = [signedBy('1', 'bb', '/exchanged.sig')];
    signers['/joined.sig'] = ['1', '2'].map((signer) => signedBy(signer, 'aa', '/joined.sig'));
    // Both files get time 1 instead of 0. Judged by time alone both would be named, so the test
    // passes only if the digests decide.
    worker.readFilesAnew = (paths: readonly string[]) => paths.map((path) => ({ path, mtime: new Date(1) }));
    await RENEWALS[name]!();
    const hasReadDocuments = vi.fn(() => Promise.resolve(true));
    await attempt({ hasReadDocuments });
    expect(hasReadDocuments).toHaveBeenCalledWith(['/exchanged.sig']);
  },
);

it('takes over no signed file that was exchanged while it was read elsewhere, and names a plain one', async () => {
  listSigned('/exchanged.sig');
  signers['/exchanged.sig'] = [signedBy('1', 'bb', '/exchanged.sig')];
  const plain = { id: '/b', path: '/b', name: 'b', mtime: new Date(0), ctime: new Date(0) };
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data: [plain] }));
  worker.findChangedFiles = () => ['/exchanged.sig', '/b'];
  worker.readFilesAnew = (paths: readonly string[]) => paths.map((path) => ({ path, mtime: new Date(1) }));
  await RENEWALS['a look on his return']!();

  // `handOn` assigns the new tab to `route`, but has to take its rows from the first tab both
  // times.
  const source = route;
  // Gives the current tab its operation and certificate, runs it, and returns the calls of the
  // question. `[[['b']]]` reads as one call whose first argument is the list `['b']`.
  const asked = async () => {
    store.dispatch(documentsActions.setProcessOperations({ index: route, data: { sign: true } }));
    store.dispatch(documentsActions.changeSignCertificate({ index: route, cert: anna }));
    const hasReadDocuments = vi.fn((_: readonly string[]) => Promise.resolve(true));
    await attempt({ hasReadDocuments });
    return hasReadDocuments.mock.calls;
  };
  const handOn = async () => {
    const rows = store.getState().documents.uploadedForProcessFiles[source]!;
    await store.dispatch(openFilesInTab(source, rows, openSignTab));
    route = store.getState().user.userTabs.at(-1)!.route;
    return store.getState().documents.uploadedForProcessFiles[route]!.map(({ path }) => path);
  };
  // `/exchanged.sig` is held back at first because its content has changed without the user
  // knowing. The plain `/b` is handed on, and the question of the next run names it instead. On
  // the second try all three files pass.
  expect(await handOn()).toEqual(['/a', '/b']);
  expect(await asked()).toEqual([[['b']]]);
  // The user has been told about the change.
  expect(await handOn()).toEqual(['/a', '/exchanged.sig', '/b']);

  // The Archive is reloaded.
  worker.readFilesAnew = (paths: readonly string[]) => paths.map((path) => ({ path, mtime: new Date(2) }));
  // Time 1 is the version of `/b` that the user has already been told about, and time 2 is a newer
  // one. Saving both in turn shows that the second save does not count as seen, so `b` is named
  // again.
  for (const time of [1, 2]) {
    store.dispatch(documentsActions.saveLocalDocuments([{ ...plain, mtime: new Date(time) }]));
  }
  route = store.dispatch(openSignTab({ files: store.getState().documents.localDocuments }));
  expect(await asked()).toEqual([[['b']]]);
});

it('names a changed document until the user has opened it', async () => {
  const data = [{ id: '/b', path: '/b', name: 'b', mtime: new Date(0), ctime: new Date(0) }];
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data }));
  // Puts a version of `/b` with the given time on the disk and lets the tab notice it, as on a
  // return to the window.
  const renew = async (time: Date) => {
    worker.findChangedFiles = () => ['/b'];
    worker.readFilesAnew = () => [{ path: '/b', mtime: time, ctime: time }];
    await RENEWALS['a look on his return']!();
  };
  await renew(new Date(1));
  // The answer is no, so the run does not begin and the tab stays open for the second attempt.
  const hasReadDocuments = vi.fn(() => Promise.resolve(false));
  const open = async () => {
    const rows = store.getState().documents.uploadedForProcessFiles[route]!;
    await store.dispatch(openDocument(route, rows.at(-1)!));
    await attempt({ hasReadDocuments });
  };
  // Opening the document is made to fail below, and the error logged for it would clutter the
  // output. The spy swallows one call only.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  // A document that could not be opened has not been read, so `b` still has to be named after
  // this.
  signers['/b'] = Promise.reject(new Error('no program for it'));
  await open();
  expect(hasReadDocuments).toHaveBeenLastCalledWith(['b']);
  delete signers['/b'];
  await renew(new Date(2));
  await open();
  // The question is asked even when nothing has changed, with an empty list. The check is
  // therefore on the argument and not on whether a call was made.
  expect(hasReadDocuments).toHaveBeenLastCalledWith([]);
});

it('names a document that was exchanged after it was read in another list, and chosen from its folder since', async () => {
  const at = (name: string, time: number) => ({ id: name, path: name, name, mtime: new Date(time) });
  store.dispatch(documentsActions.saveLocalDocuments([at('/read', 0), at('/same', 0)]));
  // Against the list above, `/read` goes from time 0 to 1 and is named. `/same` stays at 0, and
  // `/new` has no earlier version that the user could have seen, so neither is named.
  // `readFilesAnew` is not set, so the times come from the rows alone.
  const data = [at('/read', 1), at('/same', 0), at('/new', 1)];
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data }));
  const hasReadDocuments = vi.fn(() => Promise.resolve(true));
  await attempt({ hasReadDocuments });
  expect(hasReadDocuments).toHaveBeenCalledWith(['/read']);

  // The user has been told about this change, even if the Archive shows it only now.
  store.dispatch(documentsActions.saveLocalDocuments([at('/read', 1), at('/same', 2)]));
  // `/read` comes with time 1, which the last question has covered. `/same` goes from 0 to 2 and
  // is the only one named.
  route = store.dispatch(openSignTab({ files: store.getState().documents.localDocuments }));
  store.dispatch(documentsActions.setProcessOperations({ index: route, data: { sign: true } }));
  store.dispatch(documentsActions.changeSignCertificate({ index: route, cert: anna }));
  await attempt({ hasReadDocuments });
  expect(hasReadDocuments).toHaveBeenLastCalledWith(['/same']);

  // The system's file manager passes a newer version of the file.
  await store.dispatch(
    openFilesFromSystem({ uploadedProcessFiles: [at('/new', 2)] as never, uploadedReverseProcessFiles: [] }),
  );
  // The newly opened tab is the last one. It holds `/new` with time 2, while the user has seen it
  // with time 1.
  route = store.getState().user.userTabs.at(-1)!.route;
  store.dispatch(documentsActions.setProcessOperations({ index: route, data: { sign: true } }));
  store.dispatch(documentsActions.changeSignCertificate({ index: route, cert: anna }));
  await attempt({ hasReadDocuments });
  expect(hasReadDocuments).toHaveBeenLastCalledWith(['/new']);
});

it('names no file that has changed by the signature of its user alone', async () => {
  const at = (time: number) => ({
    id: '/s.sig',
    path: '/s.sig',
    name: 's',
    extname: '.sig',
    mtime: new Date(time),
  });
  store.dispatch(documentsActions.saveLocalDocuments([at(0)]));
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data: [at(0)] }));
  // State objects are not changed in place, so these rows keep time 0 after the outcome below is
  // saved. That makes them fit to play the old rows of another tab.
  const listed = store.getState().documents.uploadedForProcessFiles[route]!;
  const fullRoute = '/processResult/:9';
  const order = { key: '9', files: [at(0)], operations: { sign: true }, settings: {}, pathToFileStorage: '' };
  store.dispatch(documentsActions.beginRun({ fullRoute, order }));
  store.dispatch(documentsActions.changeRun({ fullRoute, run: { order, state: 'running', outcomes: [] } }));
  // The outcome of the user's own run: the same file, now with time 1 and a signature. Saving it
  // has to count as seen, or every file would be named as changed after it was signed.
  const files = [{ ...at(1), signProps: [signedBy('1', 'aa', '/s.sig')] }];
  store.dispatch(
    documentsActions.saveOutcomes({ fullRoute, outcomes: [{ id: '/s.sig', files, errorMsgs: [] }] }),
  );
  signers['/s.sig'] = files[0]!.signProps;
  const hasReadDocuments = vi.fn(() => Promise.resolve(true));
  // Another tab refreshes its old rows from the disk.
  worker.findChangedFiles = () => ['/s.sig'];
  worker.readFilesAnew = () => [at(1)];
  const stale = listed.map((file) => ({ ...file, ctime: new Date(0) }));
  await store.dispatch(refreshFileFacts(route, stale));
  await attempt({ hasReadDocuments });
  expect(hasReadDocuments).toHaveBeenLastCalledWith([]);

  // The same holds when the signed file arrives by way of another list: time 1 is already known
  // from the outcome.
  store.dispatch(documentsActions.saveLocalDocuments([at(1)]));
  route = store.dispatch(openSignTab({ files: store.getState().documents.localDocuments }));
  store.dispatch(documentsActions.setProcessOperations({ index: route, data: { sign: true } }));
  store.dispatch(documentsActions.changeSignCertificate({ index: route, cert: anna }));
  await attempt({ hasReadDocuments });
  expect(hasReadDocuments).toHaveBeenLastCalledWith([]);
});

it('hands on a document that has failed and was exchanged, once its user has been told', async () => {
  const fullRoute = '/processResult/:8';
  const file = { id: '/x.sig', path: '/x.sig', name: 'x', extname: '.sig', mtime: new Date(0) };
  const files = [{ ...file, signProps: [signedBy('1', 'aa', '/x.sig', 0)] }];
  // The file went into the run with content `aa`, and `outcomes` stays empty below, so no result
  // replaces the file in the tab. The disk then holds content `bb`.
  const order = { key: '8', files, operations: { sign: true }, settings: {}, pathToFileStorage: '' };
  store.dispatch(userActions.createNewTab({ route: fullRoute, label: '' }));
  store.dispatch(documentsActions.beginRun({ fullRoute, order }));
  store.dispatch(documentsActions.changeRun({ fullRoute, run: { order, state: 'running', outcomes: [] } }));
  signers['/x.sig'] = [signedBy('1', 'bb', '/x.sig')];
  worker.findChangedFiles = () => ['/x.sig'];
  const open = vi.fn(openSignTab);
  const tries: number[] = [];
  // `tries` holds the number of calls so far, not the calls per round. `[0, 1]` means that the
  // first round opened nothing and the second one opened the tab.
  for (let i = 0; i < 2; i++) {
    // Read anew in each round, because the first one may have updated the files of the order.
    const shown = store.getState().documents.runs[fullRoute]!.order.files;
    await store.dispatch(openFilesInTab(fullRoute, shown, open));
    tries.push(open.mock.calls.length);
  }
  expect(tries).toEqual([0, 1]);
});

it('names signed files that have changed when nobody could check them', async () => {
  const odd = { id: '/odd.sig', path: '/odd.sig', name: 'odd', extname: '.sig', mtime: new Date(0) };
  // A failed check gives no digest to compare. Since `signProps` is present, `lookAgain` does not
  // count the file as unchecked either, so only the time, 0 and then 1, can reveal the change.
  const data = [{ ...odd, signProps: [{ verifyError: true }] }];
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data }));
  worker.readFilesAnew = () => [{ path: '/odd.sig', mtime: new Date(1) }];
  const hasReadDocuments = vi.fn(() => Promise.resolve(true));
  await attempt({ hasReadDocuments });
  expect(hasReadDocuments).toHaveBeenCalledWith(['odd']);
});

it('names a detached signature whose document was exchanged when nobody can tell what was signed', async () => {
  // There is no `contentDigest`, so the files that were checked are all there is to compare. The
  // time of `/a` among them goes from 0 to 1, while the signature file itself stays the same.
  const checked = (time: number) => {
    const checkedFiles = [{ path: '/a.sig' }, { path: '/a', mtime: new Date(time) }];
    return [{ serialNumber: '1', isDetached: true, originalFile: '/a', checkedFiles }];
  };
  const data = [{ id: '/a.sig', path: '/a.sig', name: 'a.sig', extname: '.sig', signProps: checked(0) }];
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data }));
  // The worker reports the document and not the signature. The signature still has to be checked
  // again and named, because it depends on `/a`.
  worker.findChangedFiles = () => ['/a'];
  signers['/a.sig'] = checked(1);
  const hasReadDocuments = vi.fn(() => Promise.resolve(true));
  await attempt({ hasReadDocuments });
  expect(hasReadDocuments).toHaveBeenCalledWith(['a.sig']);
});

it('names signed files that have changed when their check takes too long to be waited for', async () => {
  listSigned('/large.sig');
  // This check never ends. `lookAgain` gives up after `PATIENCE_MS` and then drops the signatures
  // from the comparison, which leaves size and time to decide.
  signers['/large.sig'] = new Promise(() => {});
  worker.readFilesAnew = () => [{ path: '/large.sig', mtime: new Date(1) }];
  const hasReadDocuments = vi.fn(() => Promise.resolve(true));
  // Has to come before the attempt, so that the timeout is set on the fake clock. Advancing it by
  // 3000 ms reaches `PATIENCE_MS` exactly, so both numbers have to change together.
  vi.useFakeTimers();
  const run = attempt({ hasReadDocuments });
  await vi.advanceTimersByTimeAsync(3000);
  // The real clock is back before the run is awaited, so that no later timer waits for a fake
  // clock that nobody advances.
  vi.useRealTimers();
  await run;
  expect(hasReadDocuments).toHaveBeenCalledWith(['/large.sig']);
});

it('begins with what the tab shows when it has been waited for, and names what has changed on the disk', async () => {
  const files = [
    { id: '/a', path: '/a', name: 'a', size: 3, mtime: '2027-01-01T10:00:00.000Z' },
    { id: '/b', path: '/b', name: 'b', size: 3, mtime: '2027-01-01T10:00:00.000Z' },
  ];
  store.dispatch(certificatesActions.saveUserCerts([anna, boris]));
  store.dispatch(documentsActions.deleteAllUploadedFiles(route));
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data: files }));
  store.dispatch(documentsActions.changeProcessSettings({ index: route, pathToSaveFile: '/slow' }));
  const looks: string[] = [];
  // On the first look the user switches from `a` to `b`, so the snapshots before and after differ
  // and `stabilizeRunSnapshot` starts again. On the second look `b` is already chosen, the
  // snapshots agree, and the loop ends. Hence two looks at the folder but one question.
  worker.getFolderStatus = (folder: string) => {
    looks.push(folder);
    store.dispatch(documentsActions.changeSignCertificate({ index: route, cert: boris }));
    return true;
  };
  // Only `/b` comes back with another time. The run gets this new time in its files too, because
  // `lookAgain` updates the rows before the final snapshot is taken.
  worker.readFilesAnew = () => [files[0], { ...files[1], mtime: new Date(5) }];
  const hasReadDocuments = vi.fn(() => Promise.resolve(true));
  await attempt({ hasReadDocuments });
  expect(looks).toEqual(['/slow', '/slow']);
  expect(hasReadDocuments).toHaveBeenCalledExactlyOnceWith(['b']);
  expect(started).toMatchObject([
    { settings: { signCertificate: { hash: 'b' } }, files: [files[0], { size: 3, mtime: new Date(5) }] },
  ]);
});

it('warns of a power of attorney that has expired', async () => {
  const data = { fileInfo: { path: '/m.xml' } } as PowerOfAttorney;
  store.dispatch(documentsActions.setMCHDFile({ fullRoute: route, data }));
  const usesDespite = vi.fn(() => Promise.resolve(false));
  await attempt({ usesDespite });
  const MCHD = expect.arrayContaining(['Срок действия доверенности истёк.']) as string[];
  const warnings = expect.objectContaining({ MCHD }) as object;
  expect(usesDespite).toHaveBeenCalledWith(warnings, expect.any(String));

  // If the tab has already asked, the run asks again only if the files have changed.
  store.dispatch(documentsActions.setSelectedSignAndEncyptDocuments({ fullRoute: route, MCHD: true }));
  // From here on the user's certificate is valid, so a further call of `usesDespite` could only be
  // about the power of attorney.
  worker.getCertStatus = () => ({ data: true });
  await attempt({ usesDespite });
  expect(usesDespite).toHaveBeenCalledTimes(1);
  expect(started).toMatchObject([{ checkedMCHD: [{ path: '/m.xml' }] }]);
  store.dispatch(userActions.createNewTab({ route, label: '' }));
  // The earlier consent in the tab was to the file as it was then. A changed `/m.xml` makes it
  // void, and the count goes from 1 to 2.
  worker.findChangedFiles = () => ['/m.xml'];
  await attempt({ usesDespite });
  expect(usesDespite).toHaveBeenCalledTimes(2);

  // The mock of `requestMain` fails for this path. The expected warning joins the title of the
  // error with a readable text in place of `ENOENT`.
  const gone = { fileInfo: { path: '/gone.xml' } } as PowerOfAttorney;
  store.dispatch(documentsActions.setMCHDFile({ fullRoute: route, data: gone }));
  store.dispatch(documentsActions.setSelectedSignAndEncyptDocuments({ fullRoute: route, MCHD: false }));
  await attempt({ usesDespite });
  const reason = 'Не удалось получить свойства файла: /gone.xml. Файл или папка не найдены.';
  expect(usesDespite).toHaveBeenLastCalledWith({ MCHD: [reason] }, expect.any(String));
});

it('warns of a revoked recipient whom the user has chosen while nobody could tell', async () => {
  // The tab's copy says that the status could not be proven, and the user has accepted the
  // certificate in that state, as the flag set below records.
  const certs = [{ ...boris, publicKeyAlgorithm: '1.2.643.7.1.1.1.1', status: false, isUnproven: true }];
  const { setSelectedSignAndEncyptDocuments, changeEncryptCertificates } = documentsActions;
  const data = { sign: false, encrypt: true };
  store.dispatch(documentsActions.setProcessOperations({ index: route, data }));
  store.dispatch(changeEncryptCertificates({ index: route, certs }));
  store.dispatch(setSelectedSignAndEncyptDocuments({ fullRoute: route, encryptionCertificate: true }));
  const usesDespite = vi.fn(() => Promise.resolve(false));
  // Now the certificate is known to be revoked, which the user has not accepted, so the question
  // comes. The next answer is merely unproven again: the count stays at 1 and the run begins.
  worker.getCertStatus = () => ({ data: false, isRevoked: true });
  await attempt({ usesDespite });
  expect(usesDespite).toHaveBeenCalledOnce();
  worker.getCertStatus = () => ({ data: false, isUnproven: true });
  await attempt({ usesDespite });
  expect(usesDespite).toHaveBeenCalledOnce();
  expect(started).toHaveLength(1);
});

it('warns of a power of attorney whose principal was revoked after it was chosen', async () => {
  const data = { fileInfo: { path: '/m.xml' } } as PowerOfAttorney;
  const sign = (isValid: boolean) => ({
    ...{ id: '/m.sig', path: '/m.sig', name: 'm.sig' },
    signProps: [{ isValid, isValidSign: true }],
  });
  store.dispatch(documentsActions.setMCHDFile({ fullRoute: route, data }));
  store.dispatch(documentsActions.setMCHDSigns({ fullRoute: route, data: [sign(true)] }));
  store.dispatch(documentsActions.setSelectedSignAndEncyptDocuments({ fullRoute: route, MCHD: true }));
  worker.getCertStatus = () => ({ data: true });
  // The tab holds the signature as valid, while a new check of `/m.xml` finds it invalid. The
  // expiry is not mentioned because the tab's consent covers it, so only the new fault is left in
  // the question.
  signers['/m.xml'] = [sign(false) as object];
  const usesDespite = vi.fn(() => Promise.resolve(false));
  await attempt({ usesDespite });
  const MCHD = ['Одна или несколько подписей доверенности недействительные.'];
  expect(usesDespite).toHaveBeenCalledExactlyOnceWith({ MCHD }, expect.any(String));
  // The user has accepted the power of attorney with its invalid signature.
  store.dispatch(documentsActions.setMCHDSigns({ fullRoute: route, data: [sign(false)] }));
  // The tab now holds the signature as invalid too, so the check finds nothing that the user does
  // not know.
  await attempt({ usesDespite });
  expect(usesDespite).toHaveBeenCalledTimes(1);
});

it('asks once about a power of attorney whose principal has an expired certificate, and again for another reason', async () => {
  const data = { fileInfo: { path: '/m.xml' } } as PowerOfAttorney;
  const sign = (reason: string) => ({
    ...{ id: '/m.sig', path: '/m.sig', name: 'm.sig' },
    signProps: [{ isValid: false, isValidSign: true, reason, certs: [{ notAfter: new Date(0) }] }],
  });
  store.dispatch(documentsActions.setMCHDFile({ fullRoute: route, data }));
  store.dispatch(documentsActions.setMCHDSigns({ fullRoute: route, data: [sign('')] }));
  worker.getCertStatus = () => ({ data: true });
  const faults: unknown[] = [];
  // `push` returns the new length, which is at least 1, so this notes the warnings and says yes at
  // once.
  const usesDespite = ({ MCHD }: RunWarnings) => Promise.resolve(Boolean(faults.push(MCHD)));
  // The second round repeats the reason of the first, to which the user has agreed, so the two
  // lines about the signature are gone. A third round with another reason brings them back. The
  // first two warnings come each time, as the tab's own consent is not set here.
  for (const reason of ['Срок истёк', 'Срок истёк', 'Отозван']) {
    signers['/m.xml'] = [sign(reason) as object];
    await attempt({ usesDespite });
    store.dispatch(userActions.createNewTab({ route, label: '' }));
  }
  const broken = 'Одна или несколько подписей доверенности недействительные.';
  const expired = 'Срок действия доверенности истёк.';
  const unknown = 'Не удалось определить вид доверенности.';
  expect(faults).toEqual([
    [expired, unknown, broken, 'Срок истёк.'],
    [expired, unknown],
    [expired, unknown, broken, 'Отозван.'],
  ]);
});

it('signs without a question when no authority can say at the moment whether the certificate is revoked', async () => {
  // In the list the certificate is plainly invalid, which would lead to a question. The new answer
  // only says that nobody could tell, and that alone must not stop or delay the run.
  worker.getCertStatus = () => ({ data: false, isUnproven: true });
  const usesDespite = vi.fn(() => Promise.resolve(false));
  await attempt({ usesDespite });
  expect([usesDespite.mock.calls.length, started.length]).toEqual([0, 1]);
});

it.each([
  ['asks before nobody here can read the files any more', 'b', 'Удалить исходные файлы?'],
  ['deletes sources without a question when the user is a recipient', 'a', undefined],
])('%s', async (_, hash, question) => {
  // The only certificate in the user's list is `a`. With `b` as the recipient nobody here could
  // open the results, so deleting the sources needs consent. With `a` it does not.
  const certs = [{ hash, publicKeyAlgorithm: '1.2.643.7.1.1.1.1' }];
  store.dispatch(certificatesActions.saveUserCerts([{ ...anna, ...certs[0], hash: 'a', key: 'key' }]));
  store.dispatch(
    documentsActions.setProcessOperations({ index: route, data: { sign: false, encrypt: true } }),
  );
  store.dispatch(documentsActions.changeProcessSettings({ index: route, deleteSourceFiles: true }));
  store.dispatch(documentsActions.changeEncryptCertificates({ index: route, certs }));
  const usesDespite = vi.fn(() => Promise.resolve(true));
  await attempt({ usesDespite });
  // Takes the second argument of each call, the text of the question. An empty list means that
  // nothing was asked.
  expect(usesDespite.mock.calls.map(([, asked]: unknown[]) => asked)).toEqual(question ? [question] : []);
  expect(started).toHaveLength(1);
});

it('begins nothing when the user says no, or closes the tab meanwhile', async () => {
  // This attempt and the next two must leave the tab open, as `routes()` shows further down. Only
  // the last one closes it, so it has to come last.
  await attempt({ hasReadDocuments: () => Promise.resolve(false) });
  await attempt({ usesDespite: () => Promise.resolve(false) });
  // Cancelled while certificates are checked: no question about them follows.
  const usesDespite = vi.fn();
  // The signal is aborted before the attempt starts. The invalid certificate would normally lead
  // to a question, so its absence shows that the signal was heeded.
  await attempt({ usesDespite }, AbortSignal.abort());
  expect(usesDespite).not.toHaveBeenCalled();
  expect(routes()).toContain(route);
  // The user says yes, but the tab is gone by then. Consent alone is not enough: a run needs the
  // tab it was asked for.
  await attempt({
    usesDespite: () => {
      store.dispatch(userActions.closeTab(route));
      return Promise.resolve(true);
    },
  });
  expect([started, routes()]).toEqual([[], [expect.any(String)]]);
});

describe('for chosen contacts', () => {
  const aCertificate = (hash: string) => ({ hash, x509: 'MII', publicKeyAlgorithm: '1.2.643.7.1.1.1.1' });
  const [shared, old, renewed] = [aCertificate('shared'), aCertificate('old'), aCertificate('renewed')];
  const expired = { ...old, notAfter: '2020-01-31T12:00:00.000Z' };
  const aContact = (id: number, name: string, ...certificates: object[]) =>
    toEntry(AddressBookType.local, { id, name, certificates });
  // Replaces the whole list of local contacts. A contact that is left out of a later call is no
  // longer known, even if a tab still has it among its choices.
  const know = (...contacts: ReturnType<typeof aContact>[]) =>
    store.dispatch(contactsActions.saveContacts({ type: AddressBookType.local, contacts }));
  const change = (what: object) =>
    store.dispatch(documentsActions.changeEncryptCertificates({ index: route, ...what }));
  const operate = (sign: boolean) =>
    store.dispatch(documentsActions.setProcessOperations({ index: route, data: { sign, encrypt: true } }));
  /** Returns the certificates that a run encrypts for. Opens the tab again, which keeps its settings. */
  const recipients = async () => {
    // Emptied first, so that `started[0]` belongs to this attempt. The result is `undefined` if no
    // run began, which is not the same as a run without recipients.
    started.length = 0;
    await attempt({});
    store.dispatch(userActions.createNewTab({ route, label: '' }));
    return started[0]?.recipients?.map(({ hash }) => hash);
  };
  // The problem is judged by what the store knows now. The contact passed in may be an older copy,
  // and some tests pass one on purpose.
  const problemOf = (contact: ReturnType<typeof aContact>) =>
    selectRecipientProblem(store.getState(), contact);
  beforeEach(() => void operate(false));

  it('encrypts with the certificates that they have by now, and for nobody else', async () => {
    const forOthers = { hash: 'rsa', publicKeyAlgorithm: '1.2.840.113549.1.1.1' };
    // `shared` belongs to both contacts. Removing Глеб has to take away `old` but leave `shared`,
    // which Вера still needs. Her first certificate has another key algorithm and is not used.
    const [vera, gleb] = [aContact(1, 'Вера', forOthers, shared), aContact(2, 'Глеб', shared, old)];
    know(vera, gleb);
    change({ contacts: [vera] });
    change({ contacts: [gleb] });
    change({ removeContacts: [gleb] });
    expect(await recipients()).toEqual(['shared']);
    // Another tab that begins with these settings must not keep the certificates of a contact that is removed there.
    const next = store.dispatch(openSignTab({ like: started[0] }));
    store.dispatch(documentsActions.changeEncryptCertificates({ index: next, removeContacts: [vera] }));
    expect(createRunSnapshot(store.getState(), tabKey(next)).recipients).toEqual([]);

    // The tab is given Глеб with `shared` and `old`, and then his entry changes to `renewed`. The
    // run has to follow the entry and not the copy in the tab.
    change({ contacts: [gleb], removeContacts: [vera] });
    know(vera, aContact(2, 'Глеб', renewed));
    expect(await recipients()).toEqual(['renewed']);

    change({ contacts: [vera] });
    // Leaves Вера without a certificate and Глеб without an entry. Both are chosen, so the run
    // does not begin, and the message names both.
    know(aContact(1, 'Вера'));
    expect(await recipients()).toBeUndefined();
    const lacking = 'Нет сертификата для шифрования: «Глеб», «Вера»';
    expect(JSON.stringify(store.getState().user)).toContain(lacking);
  });

  it('says whose certificate is not at hand, unless the same person has another', async () => {
    // The contact has only the name of this certificate, which was in the store of another computer.
    const lost = { ...old, x509: undefined };
    // Neither certificate has a subject name, so they count as belonging to one person, and
    // `renewed` can stand in for the lost one. Below, the lost one gets a name of its own and the
    // warning appears.
    const gleb = aContact(2, 'Глеб', lost, renewed);
    know(gleb);
    change({ contacts: [gleb] });
    expect(await recipients()).toEqual(['renewed']);

    // A company has certificates of several people, and one of them could not open the files.
    const ofOlga = { ...lost, subjectFriendlyName: 'Ольга' };
    const reason = '«Ольга»: Сертификата нет в хранилище.';
    know(aContact(2, 'Глеб', ofOlga, renewed));
    const usesDespite = vi.fn(() => Promise.resolve(false));
    await attempt({ usesDespite });
    expect(JSON.stringify(usesDespite.mock.calls)).toContain(reason);
    expect(problemOf(gleb)).toContain(reason);
    know(aContact(2, 'Глеб', ofOlga));
    expect(problemOf(gleb)).toContain(reason);
  });

  it('leaves out what only the check before a run finds to be stolen, for signatures alone or expired', async () => {
    // The hash decides the answer: `stolen…` is invalid, `signing…` is not for encryption, and all
    // others, `renewed` among them, are valid.
    worker.getCertStatus = ({ hash }: { hash: string }) => ({
      data: !hash.startsWith('stolen'),
      isNotForEncryption: hash.startsWith('signing') || undefined,
    });
    const gleb = aContact(2, 'Глеб');
    change({ contacts: [gleb] });
    // Each kind is tried with and without signing because `stabilizeRunSnapshot` checks recipients
    // in different places: `checkCertificatesOnce` if the run also signs, `findWarnings` if it
    // only encrypts. Each round has its own hash, such as `stolen true`, so no status from an
    // earlier round applies to it.
    for (const bad of ['stolen', 'signing', 'expired'])
      for (const sign of [true, false]) {
        operate(sign);
        // The revocation status was unknown when the contact was saved.
        const unproven = {
          ...{ ...aCertificate(`${bad} ${sign}`), status: false, isUnproven: true },
          ...(bad === 'expired' && { notAfter: expired.notAfter }),
        };
        // Both certificates are stored with `status: false`. The check before the run clears
        // `renewed` and rules out the other, so the stored status must not exclude a certificate
        // by itself.
        know(aContact(2, 'Глеб', unproven, { ...renewed, status: false }));
        expect(await recipients(), `${bad} ${sign}`).toEqual(['renewed']);
      }
    // Without `renewed` there is nothing to fall back on, so no run begins.
    know(aContact(2, 'Глеб', aCertificate('signing')));
    expect(await recipients()).toBeUndefined();
    // Showing the chain of the certificate does not test whether it is for encryption.
    store.dispatch(certificatesActions.setUserCertsStatuses([{ hash: 'signing', status: true }]));
    expect(problemOf(gleb)).toContain('нет сертификата для шифрования');
  });

  it('says what is wrong with somebody who has no good certificate', () => {
    // Вера has only an expired certificate. Глеб also has one stored as invalid without any
    // reason, which is not enough to call it bad, so no problem is reported for him at first.
    const [vera, gleb] = [
      aContact(1, 'Вера', expired),
      aContact(2, 'Глеб', expired, { ...renewed, status: false }),
    ];
    know(vera, gleb);
    expect(problemOf(vera)).toContain('истёк 31 января 2020');
    expect(problemOf(gleb)).toBeUndefined();
    // Records a later finding about `renewed`. Without an argument the certificate is revoked,
    // with `true` the revocation is unproven.
    const isKnownNow = (isUnproven?: boolean) =>
      store.dispatch(
        certificatesActions.setUserCertsStatuses([
          { hash: 'renewed', status: false, reason: 'Сертификат отозван', isUnproven },
        ]),
      );
    isKnownNow();
    expect(problemOf(gleb)).toContain('Сертификат отозван.');
    // An unproven status has to withdraw the earlier finding of a revocation. This is tried with
    // `renewed` absent from the saved list and with it listed under the category `AddressBook`.
    for (const listed of [[], [{ ...renewed, category: 'AddressBook' as const }]]) {
      store.dispatch(certificatesActions.saveUserCerts(listed));
      isKnownNow(true);
      expect(problemOf(gleb)).toBeUndefined();
    }
  });
});
