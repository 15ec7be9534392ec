/*
 * Exercises the verifying tab against a real store whose backend is replaced by the single mock
 * `ask`. Thunks are dispatched, requests are answered or held back by the test, and the resulting
 * list, tree, ticks and errors are compared. Replies about extracted files arrive separately,
 * through listeners kept in `listeners`, just as the window bridge would deliver them. A fresh
 * store with an archive and an encrypted file is set up before each test, so the files that a test
 * adds come after these two.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { DocumentFileEntry, RowSignProps } from '../../../types/documents';
import type { FileFacts } from '../../../types/fileInfo';
import type { ReverseBatch } from '../../../types/messages';
import { certificatesActions, certificatesSlice } from '../../certificates/certificatesSlice';
import { type AppStore, createAppStore } from '../../createAppStore';
import { deleteTabData } from '../../deleteTabData';
import { DATA_PATHS } from '../../dataPaths';
import { messagesSlice } from '../../mail/messagesSlice';
import { signProfilesSlice } from '../../signProfiles/signProfilesSlice';
import { userActions } from '../../user/userSlice';
import {
  checkChangedOutside,
  isAnyOutdated,
  checkSignatures,
  checkWhenNeeded,
  removeExtractedFiles,
} from '../checkSignatures';
import { copyToArchive } from '../archive';
import { documentsActions, documentsSlice } from '../documentsSlice';
import { selectTempFolders } from '../keepTempFolders';
import { openVerifyTab } from '../openTabs';
import { addAttorneySigns, readAttorney, removeAttorney, selectAttorneySignsDraft } from '../powerOfAttorney';
import { refreshFileFacts } from '../refreshFileFacts';
import { noteOnScreen } from '../rowsOnScreen';
import { signatureVerdict } from '../signatureVerdict';
import { documentsOf, revalidateFiles } from '../revalidateFiles';
import { findDetail, openedEntries, stepBack } from '../tab/reportDetail';
import { canExpandReverseNode, reverseNodeStatus } from './nodeStatus';
import type { ReverseNode } from './reverseNode';
import { selectCanBeRemoved } from './selectCanBeRemoved';
import { addFileToReverseTab, extractContents } from './extractContents';
import { tickBranches } from './tickBranches';

/**
 * The `vi.mock` factories are hoisted above the imports, so the mock they hand out has to be
 * hoisted as well. Both request functions share it, which lets a test see calls to either in one
 * ordered record.
 */
const ask = vi.hoisted(() => vi.fn<(name: string, params: unknown) => Promise<unknown>>());
vi.mock('../../requests/requestMain', () => ({ requestMain: ask }));
vi.mock('../../requests/invokeBackend', () => ({ invokeBackend: ask }));

const R = '/reverseProcessTab/:0';
/**
 * The path doubles as the id, which lets tests compare ids with paths. The name is the path
 * without its first character, so a file in a folder keeps the folder in its name: `/tmp/b.txt`
 * becomes `tmp/b.txt`.
 */
const aFile = (path: string): DocumentFileEntry => ({
  id: path,
  path,
  name: path.slice(1),
  extname: path.slice(path.lastIndexOf('.')),
});
/**
 * Builds a collapsed top-level node that is its own head. `more` is spread last, so a test can
 * override any field.
 */
const aNode = (name: string, more: Partial<ReverseNode> = {}): ReverseNode => ({
  id: name,
  name,
  state: { expanded: false },
  children: [],
  signProps: [],
  level: 0,
  firstLevelId: name,
  ...more,
});

/**
 * Maps a channel name to its listener. An entry disappears when the code under test stops
 * listening, so a message sent after that reaches nobody.
 */
const listeners = new Map<string, (data: unknown) => void>();
let store: AppStore;
const documents = () => store.getState().documents;
/**
 * These take places 0 and 1 in the list and the tree of the tab. Assertions that use a fixed
 * index, such as 2 for the first added file, rely on this.
 */
const [zip, other] = [aFile('/a.zip'), aFile('/b.enc')];

beforeEach(() => {
  listeners.clear();
  // Drops recorded calls together with answers that an earlier test queued but did not use up.
  // Otherwise they would be given to the first request of the next test.
  ask.mockReset();
  store = createAppStore([documentsSlice, signProfilesSlice, certificatesSlice]);
  // `listenToMessage` reaches the main process through this bridge, so the stub has to be in place
  // before any extraction starts.
  vi.stubGlobal('window', {
    quorvex: {
      getFromMain: (name: string, listener: (data: unknown) => void) => listeners.set(name, listener),
      removeAllListeners: (name: string) => listeners.delete(name),
    },
  });
  // `staysClosed` leaves both files unextracted, so each test starts extraction itself and can
  // count requests from zero.
  store.dispatch(openVerifyTab({ files: [zip, other], staysClosed: true }));
});

/**
 * A detached signature whose document is known. Spread into a row with `isValid: false` it reads
 * as invalid, whereas the row with `isDetached` alone, without a document, reads as an error.
 */
const found = { isDetached: true, originalFile: '/a' };
// Each row gives a file name, the fields of its node, the expected status text and whether the
// node can be expanded. The pairs show what tips the balance: an unsigned `.p7s` is an error while
// an unsigned `.bin` shows nothing, an error outranks a finished decryption, and an archive on
// level 3 cannot be expanded although one on level 0 can. Extensions in capitals count too.
it.each<[string, Partial<ReverseNode>, string | undefined, boolean]>([
  ['a.sig', {}, 'Проверка подписи', false],
  ['a.sig', { signProps: [{ isValid: true, isDetached: false }] }, 'Подпись действительна', true],
  ['a.sig', { signProps: [{ isValid: true, isDetached: false }, {}] }, 'Подпись недействительна', true],
  ['a.sig', { signProps: [{ ...found, isValid: false }] }, 'Подпись недействительна', false],
  ['a.sig', { signProps: [{ isDetached: true }] }, 'Ошибка', false],
  ['a.SIG', { signProps: [{ verifyError: true }] }, 'Ошибка', false],
  ['a.p7s', { signProps: [{ isNotSigned: true }] }, 'Ошибка', false],
  ['a.bin', { signProps: [{ isNotSigned: true }] }, undefined, false],
  ['a.xml', { signProps: [{ signFormat: 'XMLDsig', isValid: false }] }, 'Подпись недействительна', false],
  ['a.xml', { signProps: [{ isOtherParams: true, isValid: false }] }, 'Подпись не проверена', false],
  ['a.enc', { encryptStatus: true }, 'Расшифрован', true],
  ['a.ENC', { encryptStatus: true, error: true }, 'Ошибка', true],
  ['a.zip', { unzipStatus: false }, 'Разархивирование', true],
  ['a.zip', { level: 3 }, undefined, false],
  ['a.txt', {}, undefined, false],
])('says of %s with %o: %s', (name, more, text, canExpand) => {
  const node = aNode(name, more);
  // Both answers are compared in one array, so that a failing row shows status and expandability
  // together.
  expect([reverseNodeStatus(node)?.text, canExpandReverseNode(node)]).toEqual([text, canExpand]);
});

// The first signer is merely unverifiable, the second one is refuted. The second decides the
// verdict, so its reason has to be shown, not that of the first in the list.
it('says why a signature does not hold in the words of the signer whose it is', () => {
  const unknown = { isValid: false, isOtherParams: true, reason: 'Нет сертификата подписчика' };
  const signProps = [unknown, { isValid: false, reason: 'Сертификат отозван' }];
  expect(reverseNodeStatus(aNode('a.sig', { signProps }))).toMatchObject({
    text: 'Подпись недействительна',
    reason: 'Сертификат отозван',
  });
});

/** Records the calls to the backend worker. `end` resolves a call, `die` rejects it. */
function aWorker() {
  // One entry for each batch, in the order of the requests. `extractContents` sends archives
  // before other files, so with both kinds the archives are call 0.
  const calls: { batch: ReverseBatch; end: () => void; die: () => void }[] = [];
  ask.mockImplementation(
    (name, batch) =>
      new Promise((end, refuse) => {
        // Other requests, such as signature checks, stay pending for good. A test that needs
        // answers to them has to wrap or replace this implementation.
        if (name !== 'reverseProcessFile') return;
        // The rejection is a list of messages, the form in which `runSteps` takes the reason and
        // passes it to the files that are still waiting.
        const die = () => refuse([{ title: 'Процесс завершился' }]);
        calls.push({ batch: batch as ReverseBatch, end: () => end(undefined), die });
      }),
  );
  // Answers for the first file of a batch. It has to be called before `end` or `die` takes effect,
  // because `runSteps` removes its listeners as soon as the request settles, and the message would
  // then be lost without an error.
  const tell = (call: number, data: readonly DocumentFileEntry[]) =>
    listeners.get(`reverseProcessFile::${calls[call]!.batch.files[0]!.callbackChannel}`)?.({ data });
  return { calls, tell };
}

it('puts what comes out of a file below it, once, and says which files a killed worker has not opened', async () => {
  const { calls, tell } = aWorker();
  // Everything up to the request runs synchronously, so both calls are already recorded, and both
  // nodes blocked, when the dispatch returns. The second click finds no node that is ready and
  // sends nothing.
  const work = store.dispatch(extractContents(R, [zip, other]));
  // A second click while the extraction is running.
  await store.dispatch(extractContents(R, [zip, other]));
  expect(calls.map(({ batch }) => [batch.unzipNeeded, batch.files.length])).toEqual([
    [true, 1],
    [false, 1],
  ]);
  // The answer also names the archive itself. `runSteps` drops entries with the path of the
  // source, so two children are expected instead of three.
  tell(0, [zip, aFile('/tmp/1.txt'), aFile('/tmp/2.txt')]);
  calls[0]!.end();
  // No message has arrived for the encrypted file, so it is still in `waiting` when the call
  // fails. It gets the reason of the failure and is unblocked, which allows another attempt.
  calls[1]!.die();
  await work;
  expect(documents().reverseNodes[R]).toMatchObject([
    { unzipStatus: true, error: false, state: { expanded: true }, children: [{ level: 1 }, { level: 1 }] },
    { error: true, reason: 'Процесс завершился', blockProcess: false, children: [] },
  ]);
  // The failure concerns the whole batch and is reported once. The ended step of the waiting file
  // carries no messages of its own, which prevents a second notice.
  expect(store.getState().user.errors[R]).toMatchObject([{ title: 'Процесс завершился' }]);

  // Index 2 is the first extracted file, behind the two files from the setup. Its head is the
  // archive, which is not among the chosen files, so it cannot be removed alone.
  const inner = documents().uploadedForProcessFiles[R]![2]!;
  expect(selectCanBeRemoved(store.getState(), R, [inner])).toBe(false);
  store.dispatch(
    documentsActions.addToListOfCheckedDocuments({ fullRoute: R, fileId: [inner.id, other.id] }),
  );
  // Removing the archive has to take its two extracted files out of the list and the tick of
  // `inner` with them, while the encrypted file keeps its row and its tick.
  store.dispatch(documentsActions.removeBranchInTree({ fullRoute: R, branchId: zip.id }));
  expect(documents().uploadedForProcessFiles[R]).toEqual([other]);
  expect(documents().idsOfCheckedDocuments[R]).toEqual([other.id]);
});

it('checks a signature only when its document, encrypted separately, is decrypted or cannot be', async () => {
  const { calls, tell } = aWorker();
  // `ask` receives every kind of request, so the signature checks are filtered out. Their order is
  // kept, and the tests below address them by position.
  const asked = () => ask.mock.calls.flatMap(([name, request]) => (name === 'getSignProps' ? [request] : []));
  const plain = aFile('/б.pdf.sig');
  // The encrypted file starts call 0. The plain signature beside it has no encrypted document in
  // the tab, so it is checked at once.
  store.dispatch(addFileToReverseTab(R, [aFile('/а.pdf.sig.enc'), plain]));
  store.dispatch(addFileToReverseTab(R, [aFile('/а.pdf.enc')]));
  tell(0, [aFile('/tmp/1/а.pdf.sig')]);
  calls[0]!.end();
  // Node 2 is the encrypted signature. Waiting for its child makes sure that the extraction has
  // been stored before the next line claims that no further check was asked for.
  await vi.waitFor(() => expect(documents().reverseNodes[R]![2]!.children).toHaveLength(1));
  // The decrypted signature is held back, because its document is still inside a file that is
  // being decrypted by call 1. A check now would report the document as missing.
  expect(asked()).toEqual([{ filepath: plain.path }]);
  // The message alone is enough: call 1 is not ended here, yet the signature is checked, and the
  // decrypted document is handed over with the request.
  tell(1, [aFile('/tmp/2/а.pdf')]);
  await vi.waitFor(() =>
    expect(asked()[1]).toMatchObject({ filepath: '/tmp/1/а.pdf.sig', decrypted: ['/tmp/2/а.pdf'] }),
  );
  const alone = aFile('/в.pdf.sig');
  // Signature and encrypted document arrive together, so the signature has to wait. The count
  // stays at two, which holds because extraction is started before the check in
  // `addFileToReverseTab`.
  store.dispatch(addFileToReverseTab(R, [alone, aFile('/в.pdf.enc')]));
  expect(asked()).toHaveLength(2);
  // A failed decryption must release the signature too. Otherwise it would be shown as being
  // checked for as long as the tab is open.
  calls[2]!.die();
  await vi.waitFor(() => expect(asked()[2]).toMatchObject({ filepath: alone.path }));
  // Names that a browser gives to second downloads.
  store.dispatch(addFileToReverseTab(R, [aFile('/а.pdf.sig (1).enc')]));
  store.dispatch(addFileToReverseTab(R, [aFile('/а.pdf (1).enc')]));
  tell(3, [aFile('/tmp/3/а (1).pdf.sig')]);
  tell(4, [aFile('/tmp/4/а (1).pdf')]);
  await vi.waitFor(() =>
    expect(asked().at(-1)).toMatchObject({
      filepath: '/tmp/3/а (1).pdf.sig',
      decrypted: ['/tmp/4/а (1).pdf'],
    }),
  );
});

it('checks a signature against the document that was encrypted without it, for as long as that is there', async () => {
  const { calls, tell } = aWorker();
  // Keeps the implementation that `aWorker` installed, so that the wrapper below can answer
  // signature checks and still pass extraction requests on to the recorded worker.
  const worker = ask.getMockImplementation()!;
  ask.mockImplementation((name, params) => {
    const { decrypted = [] } = params as { readonly decrypted?: readonly string[] };
    // The first candidate is taken as the document, so `originalFile` shows which decrypted file
    // the code prefers. Without candidates it is undefined, which stands for a missing document.
    const data = [{ isDetached: true, originalFile: decrypted[0] }];
    return name === 'getSignProps' ? Promise.resolve({ data }) : worker(name, params);
  });
  // The names differ by `(1)`, so the document is found by similarity and not by an exact match.
  const [signature, document] = [aFile('/а(1).pdf.sig'), aFile('/а.pdf.enc')];
  store.dispatch(addFileToReverseTab(R, [signature, document]));
  const row = () => documents().uploadedForProcessFiles[R]!.find(({ id }) => id === signature.id);
  // The first round uses the extraction that adding the files has started, the second one extracts
  // again after the contents were removed. The new path under `/tmp/2` shows that the old document
  // is not kept.
  for (const [call, originalFile] of ['/tmp/1/а.pdf', '/tmp/2/а.pdf'].entries()) {
    if (call > 0) void store.dispatch(extractContents(R, [document]));
    tell(call, [aFile(originalFile)]);
    calls[call]!.end();
    // The signature is marked as secret, because its document is sent with it.
    await vi.waitFor(() =>
      expect(row()).toMatchObject({ wasEncrypted: true, signProps: [{ originalFile }] }),
    );
    // After the second round the document stays extracted, because the steps that follow need it
    // as the similar candidate.
    if (call > 0) continue;
    // Taking the decrypted document away has to trigger a new check of the signature, which then
    // has no document. Otherwise a verdict would remain for a file that is gone.
    store.dispatch(removeExtractedFiles(R, [document.id]));
    await vi.waitFor(() => expect(row()!.signProps![0]!.originalFile).toBeUndefined());
  }
  // Now a document with the signed name appears: the signature must not be shown as valid for the first one.
  store.dispatch(addFileToReverseTab(R, [aFile('/а(1).pdf.enc')]));
  tell(2, [aFile('/tmp/3/а(1).pdf')]);
  calls[2]!.end();
  await vi.waitFor(() => expect(row()!.signProps![0]!.originalFile).toBe('/tmp/3/а(1).pdf'));
  // Returns the parameters of the latest signature check. `ask` also receives other requests, so
  // the last call as such may be a different one.
  const lastQuestion = () => ask.mock.calls.findLast(([name]) => name === 'getSignProps')![1];
  // An exact match replaces the similar candidate instead of being put in front of it:
  // `/tmp/2/а.pdf` is still extracted but is not offered.
  expect(lastQuestion()).toMatchObject({ decrypted: ['/tmp/3/а(1).pdf'] });
  // An unencrypted document beside the encrypted signature is tried first, then one with a similar name.
  store.dispatch(addFileToReverseTab(R, [aFile('/а(2).pdf.sig.enc')]));
  tell(3, [aFile('/tmp/4/а(2).pdf.sig')]);
  calls[3]!.end();
  await vi.waitFor(() => expect(lastQuestion()).toMatchObject({ decrypted: ['/а(2).pdf', '/tmp/2/а.pdf'] }));
});

it('remembers of what comes out of an encrypted file, and out of that, that it is secret', async () => {
  const { calls, tell } = aWorker();
  // Extracts one file and returns the entry that this adds. The dispatch has recorded its call by
  // the time it returns, so the last call belongs to this file, and the new entry is the last in
  // the list.
  const openAll = async (file: DocumentFileEntry, inside: DocumentFileEntry) => {
    const work = store.dispatch(extractContents(R, [file]));
    tell(calls.length - 1, [inside]);
    calls.at(-1)!.end();
    await work;
    return documents().uploadedForProcessFiles[R]!.at(-1)!;
  };
  const inner = await openAll(other, aFile('/tmp/b.zip'));
  // The inner archive is not of an encrypted type itself. The mark therefore has to come from its
  // own `wasEncrypted`, which proves that it is handed down over two levels.
  expect(await openAll(inner, aFile('/tmp/b.txt'))).toMatchObject({ name: 'tmp/b.txt', wasEncrypted: true });
  // For an ordinary archive the field must be absent, not false, since `runSteps` returns such
  // entries unchanged.
  expect(await openAll(zip, aFile('/tmp/a.txt'))).not.toHaveProperty('wasEncrypted');
});

it('ticks with a file all that is shown below it, and nothing that is folded away', () => {
  const branch = (expanded: boolean) => aNode('a', { state: { expanded }, children: [aNode('b')] });
  // Replaces the tree but leaves the ticks in the store, so each call compares its ids with the
  // result of the call before. The order of the expectations below is part of the test.
  const tick = (expanded: boolean, ids: readonly string[]) => {
    const reverseNodes = [branch(expanded), aNode('c')];
    store.dispatch(documentsActions.changeReverseDocs({ fullRoute: R, reverseNodes }));
    store.dispatch(tickBranches(R, ids));
    return documents().idsOfCheckedDocuments[R];
  };
  // The child is hidden, so ticking a does not reach b.
  expect(tick(false, ['a'])).toEqual(['a']);
  // a was ticked by the previous step and is now missing from the ids, so the change is an untick
  // and the list ends up empty.
  expect(tick(true, [])).toEqual([]);
  expect(tick(true, ['a'])).toEqual(['a', 'b']);
  expect(tick(true, ['a', 'b', 'c'])).toEqual(['a', 'b', 'c']);
  // a and b were ticked before. Leaving out a unticks the whole visible branch, so b goes as well
  // although it is among the ids, and c remains.
  expect(tick(true, ['b', 'c'])).toEqual(['c']);
  // Ticking a child does not affect its parent: b is added and a stays unticked. The order of the
  // given ids is kept.
  expect(tick(true, ['c', 'b'])).toEqual(['c', 'b']);
});

it('leaves nothing behind when its tab is closed meanwhile', async () => {
  const { calls, tell } = aWorker();
  const work = store.dispatch(extractContents(R, [zip]));
  // The tab is removed from the user's tabs, and the next line removes its data. The first makes
  // `selectIsOpen` false, the second leaves no tree for the late results to go into.
  store.dispatch(userActions.deleteTab(store.getState().user.userTabs.findIndex(({ route }) => route === R)));
  store.dispatch(deleteTabData({ route: 'reverseProcessTab', index: '0' }));
  // Result and failure both arrive after closing. The signature among the files would normally be
  // checked, and the failure would normally be reported.
  tell(0, [zip, aFile('/tmp/1.sig')]);
  calls[0]!.die();
  await work;
  // A slow network folder has been read after the tab was closed.
  store.dispatch(addFileToReverseTab(R, [other]));
  expect(calls).toHaveLength(1);
  // Empty objects, not empty lists, are expected: a late result must not create an entry for the
  // closed tab again.
  expect([documents().uploadedForProcessFiles, documents().reverseNodes]).toEqual([{}, {}]);
  expect(store.getState().user.errors).toEqual({});
  // The single request is the extraction from the start, so neither the late signature nor the
  // file added at the end has caused another one.
  expect(ask).toHaveBeenCalledTimes(1);
});

it('keeps the verdict of the last check, and any verdict when the choice of a document is cancelled', async () => {
  const file = aFile('/c.sig');
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: [file] }));
  // Holds the answer function of each request in order, so that a test can settle requests in an
  // order of its choice.
  const answers: ((answer: unknown) => void)[] = [];
  ask.mockImplementation(() => new Promise((answer) => answers.push(answer)));
  const check = (options = {}) => store.dispatch(checkSignatures(R, [file], options));
  const verdicts = () => documents().uploadedForProcessFiles[R]!.at(-1)!.signProps;

  // Two checks of one file overlap. The second is answered first, and the late answer to the first
  // must not overwrite it, even though it is the more favourable one.
  const checks = [check(), check()];
  // The details panel must not start another check.
  store.dispatch(checkWhenNeeded(R, file, true));
  answers[1]!({ data: [{ isValid: false }] });
  answers[0]!({ data: [{ isValid: true }] });
  await Promise.all(checks);
  expect(verdicts()).toEqual([{ isValid: false }]);

  // An answer without data stands for a cancelled dialog. Index 2 also shows that
  // `checkWhenNeeded` sent no request, since that would have taken this place.
  const choice = check({ showDialog: true });
  answers[2]!({});
  await choice;
  expect(verdicts()).toEqual([{ isValid: false }]);

  // An answer with messages but no data is a failed check, unlike the cancelled one, and replaces
  // the old verdict with an error and its reason.
  const failing = check();
  answers[3]!({ errorMsgs: [{ title: 'Файл повреждён' }] });
  await failing;
  expect(verdicts()).toEqual([{ verifyError: true, reason: 'Файл повреждён' }]);
});

it('asks once more, and waits, when an authority has not answered in time', async () => {
  const file = aFile('/d.sig');
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: [file] }));
  const open = {
    isValid: true,
    isValidSign: true,
    isPreliminary: true,
    isDetached: true,
    originalFile: '/d',
  };
  // The first answer is preliminary and has to cause a second, patient request. The queue holds
  // exactly these two answers.
  ask.mockResolvedValueOnce({ data: [open] }).mockResolvedValueOnce({ data: [{ isValid: false }] });
  await store.dispatch(checkSignatures(R, [file]));
  await vi.waitFor(() =>
    expect(documents().uploadedForProcessFiles[R]!.at(-1)!.signProps).toEqual([{ isValid: false }]),
  );
  // The repeated request names the document that the first check found, so that both are judged
  // against the same file. Comparing the whole list of later calls also excludes a third request.
  const request = { filepath: '/d.sig', isPatient: true, document: '/d' };
  expect(ask.mock.calls.slice(1)).toEqual([['getSignProps', request]]);
});

it('stays with the document that the user has chosen for a signature, though it has gone meanwhile', async () => {
  const file = aFile('/h.sig');
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: [file] }));
  const shown = () => documents().uploadedForProcessFiles[R]!.at(-1)!;
  const checked = { isValid: false, isDetached: true };
  // The first answer reports the document that was chosen in the dialog. All later ones lack
  // `originalFile`, as when that document can no longer be found.
  ask
    .mockResolvedValueOnce({ data: [{ ...checked, originalFile: '/elsewhere/h' }] })
    .mockResolvedValue({ data: [{ isDetached: true }] });
  await store.dispatch(checkSignatures(R, [file], { showDialog: true }));
  // The second round matters most: by then the row holds an answer without a document, and the
  // choice still has to be sent.
  for (let i = 0; i < 2; i++) {
    await store.dispatch(checkSignatures(R, [shown()], { isAsked: true }));
    const known = { document: '/elsewhere/h', isChosen: true };
    expect(ask).toHaveBeenLastCalledWith('getSignProps', { filepath: '/h.sig', isAsked: true, ...known });
  }
});

it('asks again by itself for an authority that was out of reach', async () => {
  vi.useFakeTimers();
  // Real timers are restored even if an expectation fails. Otherwise the following tests would
  // wait on a clock that stands still.
  try {
    const file = aFile('/offline.sig');
    store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: [file] }));
    const unanswered = { isValid: false, isValidSign: true, certs: [{ status: false, isUnanswered: true }] };
    ask.mockResolvedValueOnce({ data: [unanswered] }).mockResolvedValueOnce({ data: [{ isValid: true }] });
    await store.dispatch(checkSignatures(R, [file]));
    // Moves the clock by three minutes, within which exactly one repeated request has to be sent
    // without any action by the user.
    await vi.advanceTimersByTimeAsync(180_000);
    expect(ask).toHaveBeenCalledTimes(2);
    expect(documents().uploadedForProcessFiles[R]!.at(-1)!.signProps).toEqual([{ isValid: true }]);
  } finally {
    vi.useRealTimers();
  }
});

it('does the same for the signatures under a power of attorney', async () => {
  const open = { isValid: true, isValidSign: true, isPreliminary: true };
  const answer = (signProps: object) => ({
    data: [{ path: '/m.sig', name: 'm.sig', signProps: [signProps] }],
  });
  // The answers are used in order: the document itself, a preliminary verdict on its signature,
  // and the final one that the patient request brings.
  ask
    .mockResolvedValueOnce({ data: [{ fileInfo: { path: '/m.xml' }, xmlObject: '{}' }] })
    .mockResolvedValueOnce(answer(open))
    .mockResolvedValueOnce(answer({ isValid: false }));
  await store.dispatch(readAttorney(R));
  await store.dispatch(addAttorneySigns(R));
  const signs = () => selectAttorneySignsDraft(store.getState(), R);
  await vi.waitFor(() => expect(signs()).toMatchObject([{ signProps: [{ isValid: false }] }]));
  expect(ask).toHaveBeenLastCalledWith('getDetachedSignPropsForFile', {
    filepath: '/m.xml',
    signPaths: ['/m.sig'],
    isPatient: true,
  });
});

it('puts no signature under a power of attorney that was taken while it was checked', async () => {
  const attorney = (path: string) => ({ data: [{ fileInfo: { path }, xmlObject: '{}' }] });
  ask.mockResolvedValueOnce(attorney('/m.xml'));
  await store.dispatch(readAttorney(R));
  // Exchanges the document in the middle of the signature check. The answer for `/n.xml` is queued
  // inside, so that the nested `readAttorney` uses it, and the check then returns a signature that
  // belongs to `/m.xml`.
  ask.mockImplementationOnce(async () => {
    store.dispatch(removeAttorney(R));
    ask.mockResolvedValueOnce(attorney('/n.xml'));
    await store.dispatch(readAttorney(R));
    return { data: [{ path: '/m.sig', name: 'm.sig', signProps: [{ isValid: true }] }] };
  });
  await store.dispatch(addAttorneySigns(R));
  // The result was asked for another document, so it has to be dropped although it arrives without
  // an error.
  expect(selectAttorneySignsDraft(store.getState(), R)).toEqual([]);
});

it('checks again what has changed outside the program, against the same document', async () => {
  // Each signature remembers the facts of both files that took part in its check, its own and
  // those of its document.
  const files = ['/e', '/f'].map((originalFile) => {
    const checkedFiles = [`${originalFile}.sig`, originalFile].map((path) => ({ path, size: 5 }));
    const signProps = [{ isValid: true, isDetached: true, originalFile, checkedFiles }];
    return { ...aFile(`${originalFile}.sig`), signProps };
  });
  // Reports a change in the document alone. The signature file is untouched, but its verdict
  // depends on both and has to be renewed.
  ask.mockResolvedValueOnce(['/e']).mockResolvedValueOnce({ data: [{ isValid: false }] });
  await store.dispatch(checkChangedOutside(R, files));
  // All four files are asked about in one request. Only the affected signature is checked again,
  // and with the document it had before.
  expect(ask.mock.calls).toEqual([
    ['findChangedFiles', { files: ['/e.sig', '/e', '/f.sig', '/f'].map((path) => ({ path, size: 5 })) }],
    ['getSignProps', { filepath: '/e.sig', document: '/e', isTold: true }],
  ]);
});

it('does not say once more what is wrong with a document when only certificates have changed', async () => {
  const at = (size: number) => ({ checkedFiles: [{ path: '/partial.xml', size }] });
  // The same partial verdict serves as the state before and as the new answer, so that in the
  // first case nothing about the document has changed.
  const partial = { isValid: false, isPartial: true, ...at(5) };
  const remark = { title: 'Подпись охватывает не весь документ' };
  ask.mockImplementation((name) =>
    Promise.resolve(
      name === 'findChangedFiles' ? ['/partial.xml'] : { data: [partial], errorMsgs: [remark] },
    ),
  );
  // The certificates changed just now, while `verifyingTime: 1` lies far in the past, so each
  // verdict counts as older than the change.
  store.dispatch(certificatesActions.setStoresChangedAt(Date.now() - 1));
  // With the same size 5 and the same verdict the remark is already known and stays unsaid. In the
  // second case the size was 6 and the verdict valid, so the remark is news and is shown.
  for (const [before, told] of [
    [partial, []],
    [{ isValid: true, ...at(6) }, [remark]],
  ] as const) {
    const file = { ...aFile('/partial.xml'), signProps: [{ ...before, verifyingTime: 1 }] };
    const checked = await store.dispatch(checkChangedOutside(R, [file], { isRoutine: true }));
    // Both files are checked again. The silence in the first case therefore comes from withholding
    // the remark and not from skipping the check.
    expect(checked).toHaveLength(1);
    expect(store.getState().user.errors[R] ?? []).toMatchObject(told);
  }
});

it('leaves the verdict on a file that cannot be reached when certificates change, and judges it once it is back', async () => {
  const file = { ...aFile('/stick.sig'), signProps: [{ isValid: true, verifyingTime: 1 }] };
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: [file] }));
  store.dispatch(certificatesActions.setStoresChangedAt(Date.now() - 1));
  // The order matters: first the file is out of reach and has to keep its valid verdict, then it
  // is back and that verdict has to be replaced.
  for (const isThere of [false, true]) {
    ask.mockImplementation((name, params) => {
      const { files = [] } = params as { readonly files?: readonly FileFacts[] };
      // Any existing file is larger than -1.
      if (name === 'findChangedFiles')
        return Promise.resolve(isThere ? files.flatMap(({ path, size }) => (size === -1 ? path : [])) : []);
      return Promise.resolve(
        isThere ? { data: [{ isValid: false }] } : { errorMsgs: [{ title: 'Файла нет' }] },
      );
    });
    await store.dispatch(checkChangedOutside(R, [file], { isRoutine: true }));
    // While the file is missing the old `true` stays. Once it is there, the new answer `false` is
    // taken over, hence the negation.
    expect(documents().uploadedForProcessFiles[R]!.at(-1)!.signProps).toMatchObject([{ isValid: !isThere }]);
  }
});

it('notices that a certificate has expired since the signature was checked', () => {
  const now = Date.now();
  // The check took place two seconds ago, and the argument sets when the certificate expires.
  const isNoticed = (notAfter: number) => {
    const signProps = [
      { isValid: true, verifyingTime: now - 2000, certs: [{ notAfter: new Date(notAfter) }] },
    ];
    return store.dispatch(isAnyOutdated(R, [{ ...aFile('/a.sig'), signProps }]));
  };
  // Three seconds ago means it had already expired when checked, so the verdict took that into
  // account. One second ago lies between check and now and makes the verdict outdated. A minute
  // ahead changes nothing yet.
  expect([now - 3000, now - 1000, now + 60_000].map(isNoticed)).toEqual([false, true, false]);
});

it('looks anew at files that were still being copied, or whose documents were not there yet', async () => {
  // The first signature could not be read and changes itself. The second was readable but had no
  // document, so a change at `/part`, the name without `.sig`, has to be enough for a new check.
  for (const [before, changed] of [
    [{ verifyError: true }, '/part.sig'],
    [{ isDetached: true }, '/part'],
  ] as const) {
    const file = { ...aFile('/part.sig'), size: 5, ctime: new Date(0), signProps: [before] };
    ask.mockResolvedValueOnce([changed]).mockResolvedValueOnce({ data: [{ isValid: true }] });
    const checked = await store.dispatch(checkChangedOutside(R, [file]));
    expect(checked).toMatchObject([{ signProps: [{ isValid: true }] }]);
  }

  const packed = { ...aFile('/part.zip'), size: 5, ctime: new Date(0) };
  // The archive carries a finished but failed step, so it counts as opened even without children.
  const node = aNode(packed.id, { state: { expanded: true }, unzipStatus: true, error: true });
  store.dispatch(documentsActions.changeReverseDocs({ fullRoute: R, reverseNodes: [node] }));
  // The first answer names the changed file, the second gives its new facts. The failure belonged
  // to the old contents, so the row must show no status afterwards.
  ask.mockResolvedValueOnce(['/part.zip']).mockResolvedValueOnce([{ ...packed, size: 9 }]);
  await store.dispatch(refreshFileFacts(R, [packed]));
  expect(documents().reverseNodes[R]!.map(reverseNodeStatus)).toEqual([undefined]);
});

it('judges first what the user sees when certificates change, and calls nothing valid meanwhile that is still being checked', async () => {
  vi.useFakeTimers();
  const before = { isValid: true, isValidSign: true, verifyingTime: Date.now() - 1000 };
  const files = ['/1', '/2', '/3', '/4'].map((name) => {
    const path = `${name}.sig`;
    return { ...aFile(path), signProps: [{ ...before, checkedFiles: [{ path }] }] };
  });
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: files }));
  // Twenty further files stand in front of the four visible in the list, so that a check in plain
  // order would get to those four last.
  const many = Array.from({ length: 20 }, (_, i) => ({ ...files[0]!, id: `/m${i}.sig`, path: `/m${i}.sig` }));
  const asked: string[] = [];
  const answers: (() => void)[] = [];
  ask.mockImplementation((name, params) => {
    if (name !== 'getSignProps') return Promise.resolve([...many, ...files].map(({ path }) => path));
    asked.push((params as { filepath: string }).filepath);
    // The signature itself still holds but the verdict turns negative, which `signatureVerdict`
    // calls broken. This keeps a finished check distinguishable from `valid` and `awaited`.
    return new Promise((answer) => answers.push(() => answer({ data: [{ ...before, isValid: false }] })));
  });
  // Looks at the last four entries because the two files of the setup come first. The twenty
  // others were not saved in the tab.
  const verdicts = () =>
    documents()
      .uploadedForProcessFiles[R]!.slice(-4)
      .map((file) => signatureVerdict(file.signProps));
  noteOnScreen(R, ['/3.sig']);
  const work = store.dispatch(checkChangedOutside(R, [...many, ...files], { isRoutine: true }));
  await vi.advanceTimersByTimeAsync(500);
  // The file on screen is asked about first although 22 files precede it, and eight requests run
  // at once. The rest wait for a free place.
  expect([asked[0], asked.length]).toEqual(['/3.sig', 8]);
  // After half a second the old verdicts still stand, so that a quick check does not make the rows
  // flicker.
  expect(verdicts()).toEqual(['valid', 'valid', 'valid', 'valid']);
  // The user scrolls.
  noteOnScreen(R, ['/4.sig', '/2.sig']);
  // Answers the request for `/3.sig` and frees one place. The next file is picked by what is on
  // screen now, not by what was when the work began.
  answers.shift()!();
  await vi.advanceTimersByTimeAsync(600);
  expect(asked.at(-1)).toBe('/4.sig');
  // More than a second has passed, so files without a new verdict may no longer appear as valid,
  // while `/3.sig` already shows its result.
  expect(verdicts()).toEqual(['awaited', 'awaited', 'broken', 'awaited']);
  // Each answer lets another request start, which adds to `answers`. Advancing by zero runs the
  // pending promises, so the loop sees these before it tests the length again.
  while (answers.length > 0) {
    answers.shift()!();
    await vi.advanceTimersByTimeAsync(0);
  }
  await work;
  expect(verdicts()).toEqual(['broken', 'broken', 'broken', 'broken']);
  vi.useRealTimers();
});

it('keeps what was taken out in a closed tab until it is saved elsewhere', async () => {
  // This test needs the mail slice in addition to those of the setup, so it builds its own store,
  // without an open tab.
  store = createAppStore([documentsSlice, messagesSlice, signProfilesSlice, certificatesSlice]);
  Object.assign(DATA_PATHS, { TEMP_DIR: '/temp' });
  // Replaced by the real function once copying is requested, so that the test decides when the
  // copy is finished.
  let end = (): void => {};
  ask.mockImplementation((name) =>
    name === 'copyFiles'
      ? new Promise((answer) => (end = () => answer({ errorMsgs: [] })))
      : Promise.resolve({}),
  );
  const saving = store.dispatch(copyToArchive([{ path: '/temp/reverseProcessTab0/from-1/a' }], R));
  store.dispatch(deleteTabData({ route: 'reverseProcessTab', index: '0' }));
  // The tab is gone but the copy still reads from its folder, so the folder has to stay listed
  // until the copy ends.
  expect(selectTempFolders(store.getState())).toEqual(['/temp/reverseProcessTab0']);
  end();
  await saving;
  expect(selectTempFolders(store.getState())).toEqual([]);
});

it('hands on no document that was exchanged after its check, although a later check has begun', async () => {
  const checkedFiles = [{ path: '/k.sig' }];
  // The signature holds its document, so a change of this one file means that the content may have
  // been exchanged.
  const file = { ...aFile('/k.sig'), signProps: [{ isValid: true, isDetached: false, checkedFiles }] };
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: [file] }));
  const answers: ((answer: unknown) => void)[] = [];
  ask.mockImplementation((name) =>
    name === 'findChangedFiles'
      ? Promise.resolve(['/k.sig'])
      : new Promise((answer) => void answers.push(answer)),
  );
  const taking = store.dispatch(revalidateFiles(R, [file], 'не отправлен'));
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  // The list checks its files when the window gets the focus.
  const routine = store.dispatch(checkChangedOutside(R, [file], { isRoutine: true }));
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  for (const answer of answers) answer({ data: [{ isValid: false }] });
  await routine;
  // The outdated answer is negative as well, so nothing may be handed on, whichever check stores
  // its verdict.
  expect(await taking).toEqual([]);
});

it('checks a document anew before it is sent when the worker ends while it looks for changes', async () => {
  const file = { ...aFile('/l.sig'), signProps: [{ isValid: true, checkedFiles: [{ path: '/l.sig' }] }] };
  // The search for changes is rejected, so nothing is known about the file. It must then be
  // checked instead of being taken as unchanged, and the negative answer keeps it back.
  ask.mockRejectedValueOnce([]).mockResolvedValue({ data: [{ isValid: false }] });
  expect(await store.dispatch(revalidateFiles(R, [file], 'не отправлен'))).toEqual([]);
});

it('hands on a signed file with further signers, and none that was exchanged for another valid one', async () => {
  // Builds a valid signer. The serial number says who signed, the digest what was signed, and the
  // size is that of the file at the check.
  const signer = (serialNumber: string, contentDigest: string | undefined, size: number) => ({
    ...{ isValid: true, isValidSign: true, serialNumber, contentDigest },
    checkedFiles: [{ path: '/n.sig', size }],
  });
  const file = { ...aFile('/n.sig'), size: 5, signProps: [signer('1', 'aa', 5)] };
  // Without a digest the content cannot be compared directly, so the rows below accept the file at
  // the same size 5 and refuse it at size 6.
  const unnamed = { ...file, signProps: [signer('1', undefined, 5)] };
  // Signers that cannot be verified: the revocation status of the first is unknown, the certificate of the second is missing.
  const unproven = (...signers: readonly ReturnType<typeof signer>[]) =>
    signers.map((one) => ({ ...one, isValid: false }));
  const doubted = { ...file, signProps: unproven(signer('1', 'aa', 5), signer('2', undefined, 5)) };
  const renewed = { ...file, signProps: unproven(signer('1', 'bb', 6)) };
  // A signer whose certificate could not be proven, although nothing speaks against the signature.
  // It is accepted with the digest `aa` and refused with `bb`.
  const offline = (one: ReturnType<typeof signer>) => ({
    ...one,
    isValid: false,
    certs: [{ isUnproven: true }],
  });
  // Each row gives the file before, the signers found now, whether it is handed on, and the
  // version the user has seen if that differs. An added signer is fine as long as signer 1 and
  // digest `aa` remain. A missing signer 1 or digest `bb` is not.
  for (const [before, now, isTaken, seen = before] of [
    [file, [signer('2', 'aa', 6), signer('1', 'aa', 6)], true],
    [file, [signer('1', 'bb', 6)], false],
    [file, [signer('2', 'aa', 6)], false],
    [unnamed, [signer('1', undefined, 5)], true],
    [unnamed, [signer('1', undefined, 6)], false],
    [doubted, unproven(signer('1', 'aa', 6), signer('2', 'aa', 6)), true],
    [doubted, unproven(signer('1', 'bb', 6)), false],
    // A backup program has touched the file, and revocation services are unreachable.
    [file, [offline(signer('1', 'aa', 5))], true],
    [file, [offline(signer('1', 'bb', 6))], false],
    [{ ...file, signProps: [signer('1', 'bb', 6)] }, [offline(signer('1', 'bb', 6))], false, file],
    // The row was updated after the user had read the document.
    [renewed, renewed.signProps, false, doubted],
  ] as const) {
    // The comparison has to use the version that was seen. In the last rows the current entry
    // already matches the new content, and the file is refused all the same.
    store.dispatch(documentsActions.noteSeen({ files: [seen] }));
    ask.mockResolvedValueOnce(['/n.sig']).mockResolvedValueOnce({ data: now });
    const taken = await store.dispatch(revalidateFiles(R, [before], 'не отправлен'));
    // What is handed on carries the new size and signers, so that later steps work with the facts
    // of the latest check.
    expect(taken).toEqual(isTaken ? [{ ...file, size: now[0]!.checkedFiles[0]!.size, signProps: now }] : []);
  }
});

it('sends and saves the document of a signature under the name that the signature expects, another one under its own', async () => {
  ask.mockResolvedValue([]);
  // A chosen document is renamed only if the signature fits it: `Договор(1).pdf` becomes
  // `Договор.pdf`, while `Черновик.pdf` keeps its name. In the last row the number has merely
  // moved within the name, so nothing is renamed.
  for (const [signature, document, isChosen, isValidSign, name] of [
    ['/a/Договор.pdf.sig', '/b/Договор(1).pdf', true, true, 'Договор.pdf'],
    ['/a/Договор.pdf.sig', '/b/Черновик.pdf', true, false, 'Черновик.pdf'],
    ['/a/Договор.pdf.sig', '/a/Договор.pdf', false, false, 'Договор.pdf'],
    ['/a/Акт.pdf (1).sig', '/a/Акт (1).pdf', false, true, 'Акт (1).pdf'],
  ] as const) {
    const signProps = [{ isDetached: true, isValidSign, originalFile: document }];
    const file = { ...aFile(signature), signProps, ...(isChosen && { chosenDocument: document }) };
    // `documentOf` names the signature only where the name was changed. A document that keeps its
    // own name must leave it undefined.
    expect(await documentsOf([file])).toMatchObject([
      { path: document, name, documentOf: document.endsWith(`/${name}`) ? undefined : signature },
    ]);
  }
});

it('checks a signed file again that was changed before its document is taken out', async () => {
  const file = aFile('/g.sig');
  const checkedFiles = [{ path: '/g.sig' }];
  const shown = () => documents().uploadedForProcessFiles[R]!.at(-1)!;
  // Taken one by one: the first check finds the signature valid, and the one after extraction
  // finds it broken.
  const verdicts = [{ isValid: true, isDetached: false, checkedFiles }, { isValid: false }];
  ask.mockImplementation((name) => {
    if (name === 'findChangedFiles') return Promise.resolve(['/g.sig']);
    return Promise.resolve(name === 'getSignProps' ? { data: [verdicts.shift()] } : undefined);
  });
  store.dispatch(addFileToReverseTab(R, [file]));
  await vi.waitFor(() => expect(shown().signProps).toMatchObject([{ isValid: true }]));
  // Extraction itself gets no message here and ends as failed. The check that follows it has to
  // run anyway, since the file may have changed between the verdict and the extraction.
  await store.dispatch(extractContents(R, [shown()]));
  expect(shown().signProps).toEqual([{ isValid: false }]);
});

it('leaves nothing below a signed file that has changed since that was taken out', async () => {
  const signProps = [{ isValid: false, checkedFiles: [{ path: '/h.sig' }] }];
  const [file, inside] = [{ ...aFile('/h.sig'), signProps }, aFile('/tmp/h.txt')];
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: [file, inside] }));
  const node = aNode(file.id, { state: { expanded: true }, children: [aNode(inside.id)] });
  store.dispatch(documentsActions.changeReverseDocs({ fullRoute: R, reverseNodes: [node] }));
  ask.mockImplementation((name) =>
    Promise.resolve(name === 'findChangedFiles' ? ['/h.sig'] : { data: [{ isValid: true }] }),
  );
  await store.dispatch(checkSignatures(R, [file], { isAsked: true }));
  // The new verdict is valid, yet the branch has to be closed and emptied, because the extracted
  // file came from the former contents.
  const closed = { state: { expanded: false }, children: [], signProps: [{ isValid: true }] };
  expect(documents().reverseNodes[R]).toMatchObject([closed]);
  // The extracted file has to leave the list of the tab too, not just the tree.
  expect(documents().uploadedForProcessFiles[R]!.map(({ id }) => id)).not.toContain(inside.id);
});

it('opens an encrypted file anew that was replaced and added once more', async () => {
  const time = '2027-01-01T10:00:00.000Z';
  const file = { ...aFile('/i.enc'), size: 5, mtime: time, ctime: time };
  store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: [file] }));
  const node = aNode(file.id, { state: { expanded: true }, encryptStatus: true, children: [aNode('/old')] });
  store.dispatch(documentsActions.changeReverseDocs({ fullRoute: R, reverseNodes: [node] }));
  ask.mockResolvedValue([]);
  // Adding the same file with equal size and times must neither discard the extracted file nor
  // start another decryption.
  store.dispatch(addFileToReverseTab(R, [file]));
  expect(documents().reverseNodes[R]).toMatchObject([{ children: [{ id: '/old' }] }]);
  store.dispatch(addFileToReverseTab(R, [{ ...file, size: 6, ctime: '2027-01-01T11:00:00.000Z' }]));
  // `encryptStatus: false` means that decryption is running again, and the empty children show
  // that the old contents were removed first.
  expect(documents().reverseNodes[R]).toMatchObject([{ children: [], encryptStatus: false }]);
  // `seen` still describes the old version, which the user has read.
  expect(documents().uploadedForProcessFiles[R]!.at(-1)).toMatchObject({ size: 6 });
  expect(documents().seen[file.path]).toMatchObject({ size: 5 });
  expect(ask).toHaveBeenCalledWith('reverseProcessFile', expect.anything());
});

it('asks again for a check that is five hours old or knew a valid certificate, and for a document that was missing', () => {
  // The requests stay open, since only their number matters and no answer may change the state
  // between rows.
  ask.mockReturnValue(new Promise(() => {}));
  const hoursAgo = (hours: number): RowSignProps => ({ verifyingTime: Date.now() - hours * 3_600_000 });
  const missing = { ...hoursAgo(0), isDetached: true };
  // The certificate expired an hour ago. A check from two hours ago still knew it as valid and is
  // outdated, one from half an hour ago already took the expiry into account.
  const certs = [{ notAfter: new Date(Date.now() - 3_600_000) }];
  // Age counts from five hours on: 4.9 is still fresh. One outdated signer among several is
  // enough. A missing document is looked for again only when the row has just been shown.
  for (const [name, signProps, isJustShown, isAsked] of [
    ['/fresh.p7s', [hoursAgo(4.9)], true, false],
    ['/old.p7s', [hoursAgo(5)], false, true],
    ['/expired.p7s', [hoursAgo(0), { ...hoursAgo(2), certs }], false, true],
    ['/knownToBeExpired.p7s', [{ ...hoursAgo(0.5), certs }], false, false],
    ['/new.bin', undefined, false, true],
    ['/missing.sig', [missing], false, false],
    ['/shown.sig', [missing], true, true],
    ['/signed.xml', undefined, true, false],
  ] as const) {
    ask.mockClear();
    store.dispatch(checkWhenNeeded(R, { ...aFile(name), signProps }, isJustShown));
    // The name is compared along with the count, so that a failure tells which row it comes from.
    expect([name, ask.mock.calls.length]).toEqual([name, Number(isAsked)]);
  }
});

it('leads back from what was opened out of the report, and shows no older verdict than the last check', () => {
  const root = { id: 'root', hash: 'root' };
  // The certificate `root` occurs under both signers, so its id alone does not tell by which way
  // it was opened.
  const signers = [
    { signerIndex: 0, serialNumber: '1', isValid: true, certs: [{ id: 'own' }, root] },
    { signerIndex: 1, serialNumber: '2', isValid: true, ocsp: { certificates: [root] } },
  ];
  const shown = (now: readonly RowSignProps[] = signers) => findDetail(now, openedEntries(documents(), R));
  const { addCertInfo, addOpenCertificate, addOcsp, addData } = documentsActions;
  store.dispatch(addCertInfo({ fullRoute: R, info: signers[1]! }));
  store.dispatch(addOpenCertificate({ fullRoute: R, info: true }));
  // The opened entry has to be looked up in the current signers. It turns invalid with the new
  // check, and disappears if that signer no longer exists.
  const checkedAgain = [signers[0]!, { ...signers[1], isValid: false }];
  expect(shown(checkedAgain)).toMatchObject({ kind: 'signature', signature: { isValid: false } });
  expect(shown([signers[0]!])).toBeUndefined();

  store.dispatch(addOcsp({ fullRoute: R, info: signers[1]!.ocsp! }));
  store.dispatch(addData({ fullRoute: R, info: 'root' }));
  // Reads what is shown before each step back. The fourth reading finds nothing open, which means
  // that the report itself is visible again.
  const way = Array.from({ length: 4 }, () => {
    const kind = shown()?.kind;
    store.dispatch(stepBack(R));
    return kind;
  });
  expect(way).toEqual(['certificate', 'responder', 'signature', undefined]);

  // With a single signature, one step back leads to the report.
  store.dispatch(addOcsp({ fullRoute: R, info: signers[1]!.ocsp! }));
  store.dispatch(addData({ fullRoute: R, info: 'root' }));
  store.dispatch(stepBack(R));
  expect(shown()).toBeUndefined();
});
