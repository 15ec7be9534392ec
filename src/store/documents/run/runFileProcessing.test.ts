/*
 * Runs `runFileProcessing` against a real store with a fake `window.quorvex` bridge, so no backend
 * worker is needed. The bridge records the latest call sent to the main process and keeps the
 * registered listeners by channel name. Each test starts a run, waits until its call is recorded,
 * and then plays the worker by passing messages to those listeners. The assertions read the store,
 * the recorded call or the listeners that are left.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { ProcessFileRequest } from '../../../types/batches';
import type { BackendCall } from '../../../types/messages';
import { workerReplyName } from '../../../types/messages/envelopes';
import { type AppStore, createAppStore } from '../../createAppStore';
import { deleteTabData } from '../../deleteTabData';
import { signProfilesSlice } from '../../signProfiles/signProfilesSlice';
import { userActions } from '../../user/userSlice';
import { webApiSlice } from '../../webApi/webApiSlice';
import { documentsSlice } from '../documentsSlice';
import type { RunSnapshot } from './run';
import { runFileProcessing } from './runFileProcessing';

/**
 * Must equal `resultRoute(order.key)`, because the run stores its progress under that route.
 */
const ROUTE = '/processResult/:7';
const listeners = new Map<string, (data: unknown) => void>();
/**
 * Holds only the latest call: a later one replaces it, and `requests` and `answer` then refer to
 * that one.
 */
let call: BackendCall | undefined;
let store: AppStore;

const files = ['/a.pdf', '/b.txt'].map((path) => ({ id: path, path, name: path.slice(1) }));
const order: RunSnapshot = {
  key: '7',
  files,
  operations: { sign: true },
  settings: { signCertificate: { hash: 'new' }, isAddStampToPdf: true },
  imageArea: { pagesSelection: 'last' },
  pathToFileStorage: '/docs',
};
const picture = { pdfToImg: 'AAAA', stampImage: '', scaleImage: 1, stampSize: { width: 1, height: 1 } };
const drawStamp = vi.fn(() => Promise.resolve({ picture, errorMsgs: [] }));

const requests = () => call!.params as ProcessFileRequest[];
/**
 * Sends the message for one file, by its place in the requests. Does nothing if the run has
 * stopped listening on that channel.
 */
const tell = (place: number, message: object) =>
  listeners.get(`processFile::${requests()[place]!.callbackChannel}`)?.(message);
/**
 * Settles the whole call, whereas `tell` reports a single file.
 */
const answer = (message: object) => listeners.get(workerReplyName('processFile', call!.callId))?.(message);
const documents = () => store.getState().documents;

beforeEach(() => {
  listeners.clear();
  call = undefined;
  store = createAppStore([documentsSlice, signProfilesSlice, webApiSlice]);
  // The run reports errors to its route only while this tab is open.
  store.dispatch(userActions.createNewTab({ route: ROUTE, label: '' }));
  vi.stubGlobal('window', {
    quorvex: {
      getFromMain: (name: string, listener: (data: unknown) => void) => listeners.set(name, listener),
      removeAllListeners: (name: string) => listeners.delete(name),
      listenerCount: (name: string) => Number(listeners.has(name)),
      sendToMain: (_: string, sent: BackendCall) => (call = sent),
    },
  });
});

it('draws the stamp for the certificate of the order and sends it once', async () => {
  void store.dispatch(runFileProcessing(order, drawStamp));
  await vi.waitFor(() => expect(call).toBeDefined());
  expect(drawStamp).toHaveBeenCalledWith(order.imageArea, { hash: 'new' });
  expect(requests().map(({ imageArea }) => imageArea?.pdfMarkedArea?.pdfToImg)).toEqual(['AAAA', undefined]);
});

it('has the archive read anew after copies have come there', async () => {
  // Replaces all settings of the order, so no stamp is drawn here.
  const settings = { resultFilesCreateCopy: true };
  const run = store.dispatch(runFileProcessing({ ...order, settings }, drawStamp));
  await vi.waitFor(() => expect(call).toBeDefined());
  answer({});
  await run;
  // The reload of the archive list comes after `processFile`, so its call is now the recorded one.
  expect(call!.functionName).toBe('getChangedFolder');
});

it('ends with a reason for every file of which a killed worker has not told', async () => {
  const run = store.dispatch(runFileProcessing(order, drawStamp));
  await vi.waitFor(() => expect(call).toBeDefined());
  tell(0, { data: [{ path: '/a.pdf.sig', name: 'a.pdf.sig' }] });
  answer({ errorMsgs: [{ title: 'Процесс завершился' }] });
  await run;
  // The empty object accepts any first outcome; the second was added for the file without a
  // message.
  expect(documents().runs[ROUTE]).toMatchObject({ state: 'finished', outcomes: [{}, { id: '/b.txt' }] });
  // Two files make two steps of 50 percent. One success and one error reach both, which sets
  // exactly 100.
  expect(documents().processingLine[ROUTE]).toMatchObject({
    percentsOfDone: 100,
    filesSuccess: 1,
    filesError: 1,
  });
  // No result message came, so the status is derived: one known outcome means errors, none would
  // mean complete failure.
  expect(documents().processResultStatus[ROUTE]).toBe('Операция выполнена с ошибками');
  expect(store.getState().user.errors[ROUTE]).not.toHaveLength(0);
  expect(listeners.size).toBe(0);
});

it.each([
  ['later than its tab', true],
  ['at once', false],
])('leaves nothing behind but a word when its tab is closed and it ends %s', async (_, endsLater) => {
  const forgetTab = () => store.dispatch(deleteTabData({ route: 'processResult', index: '7' }));
  const run = store.dispatch(runFileProcessing(order, drawStamp));
  await vi.waitFor(() => expect(call).toBeDefined());
  store.dispatch(userActions.closeTab(ROUTE));
  // With the data already deleted, late outcomes must not create it again.
  if (endsLater) forgetTab();
  tell(0, { data: [{ path: '/a.pdf.sig' }] });
  tell(1, { errorMsgs: [{ title: 'Остановлено' }] });
  answer({});
  await run;
  forgetTab();
  expect([documents().runs, documents().processingLine, documents().processedFiles]).toEqual([{}, {}, {}]);
  const { errors, globalErrors } = store.getState().user;
  expect(errors).toEqual({});
  // Only the message with `data` raises the count, so the stopped second file leaves it at 1 of 2.
  expect(globalErrors).toMatchObject([{ text: 'Вкладка закрыта, готово файлов: 1 из 2' }]);
});
