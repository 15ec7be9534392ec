/*
 * Dispatches actions and thunks to a store built from the documents and sign profile slices, then
 * compares the state that results. The cases follow a tab through its life: it opens with files,
 * its settings and file list change, a run reports outcomes for it, and it closes. The last two
 * cases read the file lists again and look at which signature verdicts survive. The order of the
 * dispatches matters, because later ones rely on tab numbers, ticks and verdicts left by earlier
 * ones in the same test. Small helpers build files and read the current state.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { DocumentFileEntry } from '../../types/documents';
import { certificateRemoved } from '../certificateRemoved';
import { type AppStore, createAppStore } from '../createAppStore';
import { deleteTabData } from '../deleteTabData';
import { signProfilesActions, signProfilesSlice } from '../signProfiles/signProfilesSlice';
import { documentsActions, documentsSlice } from './documentsSlice';
import { openSignTab, openVerifyTab } from './openTabs';
import type { ErrorMsg } from '../../types/errors';
import { failuresOf, remarksOf } from './run/failures';
import type { RunSnapshot } from './run/run';

/**
 * The id equals the path unless `more` overrides it, so tests can use one string for both. The
 * name is the path without its leading slash: "/a.sig" gives "a.sig".
 */
const aFile = (path: string, more: Partial<DocumentFileEntry> = {}): DocumentFileEntry => ({
  id: path,
  path,
  name: path.slice(1),
  ...more,
});

let store: AppStore;
/**
 * A function and not a value, because a dispatch replaces the state object and a stored reference
 * would keep showing the old one.
 */
const documents = () => store.getState().documents;
/**
 * Matches the route of the first verification tab, since `reverseProcessTabIndex` starts at 0.
 * Tests that open no tab use it simply as a key.
 */
const R = '/reverseProcessTab/:0';

beforeEach(() => {
  // The tab numbers live in the store, so a fresh one is needed for the fixed routes ending in
  // ":0" to hold in every test.
  store = createAppStore([documentsSlice, signProfilesSlice]);
});

describe('a sign tab', () => {
  it('is a copy of the default profile with the files that were ticked, and goes when it closes', () => {
    store.dispatch(
      signProfilesActions.saveAllProfiles({
        1: {
          id: 1,
          signatureStandard: 'CAdES',
          operationSign: true,
          isPathToSave: false,
          selectedPath: '/x',
        },
      }),
    );
    store.dispatch(documentsActions.saveLocalDocuments([aFile('/a'), aFile('/b')]));
    store.dispatch(documentsActions.addToListOfSelectedLocalDocuments('/b'));
    // Without `files` the tab takes the ticked rows, here "/b". An empty array counts as a choice
    // and gives an empty tab, although "/b" is still ticked. The two calls must run in this order
    // to get the numbers 0 and 1.
    const [first, second] = [store.dispatch(openSignTab()), store.dispatch(openSignTab({ files: [] }))];
    expect([first, second]).toEqual(['/processFileTab/:0', '/processFileTab/:1']);
    expect(documents().uploadedForProcessFiles).toEqual({ [first]: [aFile('/b')], [second]: [] });
    // The profile is translated, not copied literally: "CAdES" becomes "CAdES-XLT1", and "/x" is
    // dropped because `isPathToSave` is false.
    expect(documents().processProps[first]).toMatchObject({
      signProfile: '1',
      signatureStandard: 'CAdES-XLT1',
      pathToSaveFile: '',
    });
    expect(documents().processOperations[first]).toMatchObject({ sign: true, encrypt: false });
    store.dispatch(deleteTabData({ route: 'processFileTab', index: '0' }));
    expect(Object.keys(documents().processProps)).toEqual([second]);
  });

  it('keeps old values where a change is empty, but switches off what may be off', () => {
    const change = documentsActions.changeProcessSettings;
    store.dispatch(change({ index: R, signatureStandard: 'CAdES-T', deleteSourceFiles: true }));
    // An empty string leaves "CAdES-T" in place, whereas `false` is a real value and overwrites
    // `true`. The check must therefore not treat all falsy values alike.
    store.dispatch(change({ index: R, signatureStandard: '', deleteSourceFiles: false, pin: { a: '' } }));
    // Entries of `pin` are merged by key, so "b" joins "a" instead of replacing it. Their empty
    // strings are kept, unlike an empty `signatureStandard`.
    store.dispatch(change({ index: R, pin: { b: '' } }));
    const settings = { signatureStandard: 'CAdES-T', deleteSourceFiles: false, pin: { a: '', b: '' } };
    expect(documents().processProps[R]).toEqual(settings);
  });

  it('lets go of its own certificate when that is removed', () => {
    const [own, other] = ['a', 'b'].map((hash) => ({ hash, category: 'MY' as const }));
    const signer = () => documents().processProps[R]?.signCertificate;
    store.dispatch(documentsActions.changeSignCertificate({ index: R, cert: own }));
    // Neither another hash nor the same hash in another category may clear the certificate. Hash
    // and category have to match together, as in the last dispatch.
    store.dispatch(certificateRemoved(other!));
    store.dispatch(certificateRemoved({ ...own, category: 'AddressBook' }));
    expect(signer()).toEqual(own);
    store.dispatch(certificateRemoved(own!));
    expect(signer()).toBeUndefined();
  });
});

describe('the file list of a tab', () => {
  const { deleteUploadedForProcessFiles: remove } = documentsActions;
  // A given path wins over the ticks: "/a" goes while the ticked "/b" and "/c" stay. Without a
  // path the ticked files go and "/a" is left.
  it.each([
    ['the named file', { path: '/a' }, ['/b', '/c']],
    ['what is ticked', {}, ['/a']],
  ])('loses %s', (_, payload, left) => {
    const files = ['/a', '/b', '/c'].map((path) => aFile(path));
    store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: files }));
    // Saving the same list a second time must not produce duplicate rows; otherwise the remaining
    // paths would be listed twice.
    store.dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: R, data: files }));
    store.dispatch(documentsActions.addToListOfCheckedDocuments({ fullRoute: R, fileId: ['/b', '/c'] }));
    store.dispatch(remove({ fullRoute: R, ...payload }));
    expect(documents().uploadedForProcessFiles[R]?.map(({ path }) => path)).toEqual(left);
  });
});

it('shows what came out of what, and puts a check onto the row and into the tree', () => {
  store.dispatch(openVerifyTab({ files: [aFile('/a.zip')], staysClosed: true }));
  const { changeReverseDocs, changeReverseFileInfo, updateFileInfo } = documentsActions;
  store.dispatch(changeReverseDocs({ fullRoute: R, file: aFile('/b.sig'), parent: aFile('/a.zip') }));
  store.dispatch(changeReverseDocs({ fullRoute: R, file: aFile('/c'), parent: aFile('/b.sig') }));
  // Reporting a file that is already a root, now without a parent, must neither add a second root
  // nor drop its children. `toMatchObject` compares array lengths, so an extra root would fail the
  // test.
  store.dispatch(changeReverseDocs({ fullRoute: R, file: aFile('/a.zip') }));
  store.dispatch(changeReverseFileInfo({ fileId: '/a.zip', fullRoute: R, unzipStatus: true }));
  store.dispatch(
    updateFileInfo({
      routeName: 'reverseProcessTab',
      fileId: '/b.sig',
      fullRoute: R,
      data: [{ isValid: true }],
    }),
  );
  // The level grows by one for each parent, and `firstLevelId` names the root, not the direct
  // parent: "/c" lies under "/b.sig" but points to "/a.zip".
  expect(documents().reverseNodes[R]).toMatchObject([
    {
      level: 0,
      unzipStatus: true,
      error: false,
      state: { expanded: true },
      children: [
        {
          level: 1,
          signProps: [{ isValid: true }],
          children: [{ level: 2, firstLevelId: '/a.zip', children: [] }],
        },
      ],
    },
  ]);
});

describe('the progress of a run', () => {
  const RUN = '/processResult/:1';
  const begin = (count: number, operations: RunSnapshot['operations']) => {
    const files = Array.from({ length: count }, (_, place) => aFile(`/${place}`));
    const order: RunSnapshot = { key: '1', files, operations, settings: {}, pathToFileStorage: '/docs' };
    // `beginRun` comes first and `changeRun` then puts the run into the running state with no
    // outcomes yet. The ids are "/0", "/1" and so on, which `tell` relies on.
    store.dispatch(documentsActions.beginRun({ fullRoute: RUN, order }));
    store.dispatch(
      documentsActions.changeRun({ fullRoute: RUN, run: { order, state: 'running', outcomes: [] } }),
    );
    return files;
  };
  const tell = (id: string, outcome: { files?: DocumentFileEntry[]; errorMsgs?: ErrorMsg[] } = {}) => {
    // `outcome` is spread last, so it can replace the default result file. `failed` does so with
    // an empty list, while `unstamped` keeps the file and adds a message, which makes it a success
    // with a remark.
    const made = { id, files: [aFile(`${id}.sig`, { isFinal: true })], errorMsgs: [], ...outcome };
    store.dispatch(documentsActions.saveOutcomes({ fullRoute: RUN, outcomes: [made] }));
  };
  const failed = { files: [], errorMsgs: [{ title: 'Нет доступа к файлу' }] };
  const unstamped = { errorMsgs: [{ title: 'Документ подписан: 0', text: 'stampPdf: Нет такой страницы' }] };
  const line = () => documents().processingLine[RUN]!;

  it('counts each file once and reaches its end with the last one only', () => {
    const files = begin(400, { sign: true });
    for (const { id } of files.slice(0, 399)) tell(id);
    // A second outcome for "/0" must not count as a further step. At this point 399 of 400 files
    // are done, which is 99.75 percent; rounding that to a whole number would show 100 too early.
    tell('/0', failed);
    expect(line().percentsOfDone).toBeLessThan(100);
    tell('/399', failed);
    // "/0" stays a success despite its later failure, so 399 successes and one error add up to the
    // 400 files.
    expect(line()).toMatchObject({ percentsOfDone: 100, filesSuccess: 399, filesError: 1 });
    expect(documents().processedFiles[RUN]).toHaveLength(399);
  });

  it('is one step when nothing but an archive is made', () => {
    begin(3, { archiving: true });
    tell('/0');
    // The archive is the single step here, so an outcome for one of the three files leaves the
    // progress at 0.
    expect(line()).toMatchObject({ percentsOfDone: 0, filesArrayLength: 1 });
  });

  it('lists whatever is not in the result as failed, and says what else is missing', () => {
    const failures = () => failuresOf(documents().runs[RUN]!, line()).map(({ id, failure }) => [id, failure]);
    begin(2, { archiving: true });
    // No files and no messages is not a failure in a run that only archives, so just "/1" appears
    // in the expected list.
    tell('/0', { files: [] });
    tell('/1', failed);
    expect(failures()).toEqual([['/1', 'Нет доступа к файлу']]);
    // The result of a failed check is stored in the row, but not passed to another tab.
    const check = { routeName: 'processResult', fullRoute: RUN, fileId: '/1', data: [{ verifyError: true }] };
    store.dispatch(documentsActions.updateFileInfo(check));
    const rows = failuresOf(documents().runs[RUN]!, line());
    expect(rows).toMatchObject([{ signProps: [{ verifyError: true }] }]);
    const tab = store.dispatch(openSignTab({ files: rows }));
    // `toEqual` would fail on a leftover `failure` or `signProps`, so this proves that the new tab
    // gets the plain file.
    expect(documents().uploadedForProcessFiles[tab]).toEqual([aFile('/1')]);
    // Starting again under the same route discards the earlier outcomes and counts, which is why
    // `filesError` is 0 below.
    begin(1, { sign: true });
    tell('/0', unstamped);
    expect([failures(), line().filesError]).toEqual([[], 0]);
    // Remarks are keyed by the path of the result, not of the source. The text without its
    // "stampPdf:" prefix takes the place of the "0" at the end of the title.
    expect([...remarksOf(documents().runs[RUN]!)]).toEqual([
      ['/0.sig', 'Документ подписан: Нет такой страницы'],
    ]);
  });
});

it('the archive, read anew, keeps a verdict while signature and document are as they were checked', () => {
  const at = (path: string, ctime: string) => aFile(path, { ctime });
  const read = (...files: DocumentFileEntry[]) => store.dispatch(documentsActions.saveLocalDocuments(files));
  const checked = () => documents().localDocuments.map(({ signProps }) => signProps !== undefined);
  const [signature, document, other] = [at('/a.sig', '1'), at('/a', '1'), at('/b', '1')];
  read(signature, document, other);
  // The verdict depends on two files: the signature itself and the detached document named in
  // `originalFile`.
  const data = [{ isValid: true, isDetached: true, originalFile: '/a' }];
  const found = { routeName: 'documents', fullRoute: '/documents', fileId: '/a.sig', data };
  store.dispatch(documentsActions.updateFileInfo(found));
  store.dispatch(documentsActions.addToListOfSelectedLocalDocuments(['/a', '/b', '/attachment']));

  read(signature, document);
  expect(checked()).toEqual([true, false]);
  // "/b" loses its tick because it has left the list. "/attachment" was never in this list, so
  // reading the archive must not untick it.
  expect(documents().idsOfSelectedLocalDocuments).toEqual(['/a', '/attachment']);
  // The signature is unchanged, but its document has a new `ctime`, and that alone discards the
  // verdict.
  read(signature, at('/a', '2'));
  expect(checked()).toEqual([false, false]);
});

it('an attachment has no verdict of another letter whose file had the same path and size', () => {
  // Path and size are equal for both letters, so the id is the one thing that tells their files
  // apart.
  const ofLetter = (previewId: number) => aFile('/a.sig', { id: `${previewId}/a.sig`, size: 9 });
  store.dispatch(
    documentsActions.saveAttachedDocuments([{ ...ofLetter(1), signProps: [{ isValid: true }] }]),
  );
  const read = (previewId: number) => {
    store.dispatch(documentsActions.saveAttachedDocuments([ofLetter(previewId)]));
    return documents().attachedDocuments[0]?.signProps;
  };
  // The file read here carries no verdict of its own; it is taken over from the stored entry with
  // the same id. Letter 1 has to be read first, because reading letter 2 replaces that entry.
  expect([read(1), read(2)]).toEqual([[{ isValid: true }], undefined]);
});
