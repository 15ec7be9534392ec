/*
 * Checks which files a result tab lists, when a power of attorney is sent along with chosen
 * results, and how the verdicts of several signatures combine into one. The list cases run a real
 * store through a whole run, from its start to the archiving result, and read the rows back
 * through the selector. The other two tables call plain functions with hand-made entries and need
 * no store. Expected arrays are compared in order, so the list cases also cover sorting.
 */
import { describe, expect, it } from 'vitest';
import type { DocumentFileEntry, ProcessSettings } from '../../types/documents';
import { createAppStore } from '../createAppStore';
import { signProfilesSlice } from '../signProfiles/signProfilesSlice';
import { documentsActions, documentsSlice } from './documentsSlice';
import { powerOfAttorneyFor, selectProcessedDocuments } from './lists';
import type { RunSnapshot } from './run/run';
import { signatureVerdict } from './signatureVerdict';

const ROUTE = '/processResult/:1';
/**
 * `more` is spread last and can replace `path`, while `id` still comes from the name. Copies of a
 * file in two folders therefore share an id and differ by path.
 */
const aFile = (name: string, more: Partial<DocumentFileEntry> = {}) => ({
  id: `/${name}`,
  path: `/${name}`,
  name,
  ...more,
});
/**
 * Stored out of name order on purpose: `a.xml` comes last here but must precede `z.txt` once the
 * rows are sorted. Each entry has a different flag, so each takes a different way through the
 * filter.
 */
const RESULTS = [
  aFile('z.txt', { isOriginalFile: true }),
  aFile('z.txt.sig', { isFinal: true }),
  aFile('a.xml', { isMCHD: true }),
];

/**
 * Without `archives`, an archiving run gets one archive and other runs get none. An explicit empty
 * array is not replaced by the default, and so stands for archiving that failed.
 */
function shownAfter(
  operations: RunSnapshot['operations'],
  settings: ProcessSettings = {},
  isAllShown?: boolean,
  archives = operations.archiving ? [aFile('все.zip') as never] : [],
) {
  const store = createAppStore([documentsSlice, signProfilesSlice]);
  const order = { key: '1', files: [], operations, settings, pathToFileStorage: '' };
  store.dispatch(documentsActions.beginRun({ fullRoute: ROUTE, order }));
  store.dispatch(documentsActions.saveProcessedFiles({ fullRoute: ROUTE, data: RESULTS }));
  // Must follow the saving of results: the selector takes the archive from the end of the stored
  // rows.
  store.dispatch(
    documentsActions.setFileProcessResult({
      fullRoute: ROUTE,
      resultStatus: '',
      archives,
      isArchivingSuccessfull: archives.length > 0,
    }),
  );
  // When undefined, the choice made by the store itself stays in force. The detached case relies
  // on this: `z.txt` is not final, so it is listed only if all files are shown.
  if (isAllShown !== undefined) {
    store.dispatch(documentsActions.setShowAllFiles({ index: ROUTE, data: isAllShown }));
  }
  return selectProcessedDocuments(store.getState(), ROUTE).docs.map(({ name }) => name);
}

describe('a result tab lists', () => {
  // Columns are the title, operations, settings, the show-all switch and the expected names.
  // `a.xml` appears just in the last case, because a power of attorney is hidden unless it is
  // packed inside an archive.
  it.each([
    ['the signatures alone', { sign: true }, {}, false, ['z.txt.sig']],
    ['all files by name, but no power of attorney', { sign: true }, {}, true, ['z.txt', 'z.txt.sig']],
    [
      'documents beside their detached signatures',
      { sign: true },
      { signType: 'detached' as const },
      undefined,
      ['z.txt', 'z.txt.sig'],
    ],
    [
      'nothing beside the archives that hold both',
      { sign: true },
      { signType: 'detached' as const, separateArchivesForSignResults: true },
      undefined,
      ['z.txt.sig'],
    ],
    ['the archive alone', { sign: true, archiving: true }, {}, false, ['все.zip']],
    [
      'what an archive holds',
      { sign: true, archiving: true },
      {},
      true,
      ['все.zip', 'a.xml', 'z.txt', 'z.txt.sig'],
    ],
  ])('%s', (_, operations, settings, isAllShown, names) => {
    expect(shownAfter(operations, settings, isAllShown)).toEqual(names);
  });

  it('the archive and its copy, which lies elsewhere', () => {
    // The `isCopy` mark on the last row makes the selector take two rows from the end instead of
    // one.
    const archives = ['все.zip', 'копия.zip'].map(
      (name) => aFile(name, { isCopy: name === 'копия.zip' }) as never,
    );
    expect(shownAfter({ sign: true, archiving: true }, {}, false, archives)).toEqual([
      'все.zip',
      'копия.zip',
    ]);
  });

  it('nothing when the archive has failed: signatures without it go with the tab', () => {
    expect(shownAfter({ sign: true, archiving: true }, {}, false, [])).toEqual([]);
  });
});

// The fourth column names the chosen result, the fifth the expected paths. `z.txt` brings nothing
// because it has neither `isFinal` nor `signProps`.
it.each<[string, RunSnapshot['operations'], ProcessSettings, string, string[]]>([
  [
    'a signature: once, though each folder has a copy',
    { sign: true },
    {},
    'z.txt.sig',
    ['/a/м.xml', '/a/м.xml.sig'],
  ],
  ['no document that is sent without its signature', { sign: true }, {}, 'z.txt', []],
  ['nothing encrypted', { sign: true, encrypt: true }, {}, 'z.txt.sig', []],
  ['no archive that holds it', { sign: true }, { separateArchivesForSignResults: true }, 'z.txt.sig', []],
])('the power of attorney goes along with %s', (_, operations, settings, name, paths) => {
  const order = { key: '1', files: [], operations, settings, pathToFileStorage: '' };
  // Gives four files, two in `/a` and then the same two in `/b`. The folder of the first copy
  // wins, so the `/b` pair is dropped.
  const copies = ['/a', '/b'].flatMap((dirname) =>
    ['м.xml', 'м.xml.sig'].map((file) => aFile(file, { path: `${dirname}/${file}`, dirname, isMCHD: true })),
  );
  const results = [
    aFile('z.txt.sig', { isFinal: true, signProps: [{ isValid: true }] }),
    aFile('z.txt', { isOriginalFile: true }),
    ...copies,
  ];
  const chosen = results.filter((file) => file.name === name);
  // Paths are compared, since names could not tell the copies in `/a` from those in `/b`.
  expect(powerOfAttorneyFor(chosen, order, results).map(({ path }) => path)).toEqual(paths);
});

// Order of precedence matters here: a broken signature outweighs one still awaited. A partial
// signature that is itself correct does no harm beside a valid one, but is not enough alone.
it.each([
  ['not checked', undefined, undefined],
  ['no signer', [], undefined],
  ['all hold', [{ isValid: true }, { isValid: true }], 'valid'],
  ['one does not', [{ isValid: true }, { isValid: false }], 'broken'],
  ['the document is missing', [{ isDetached: true }], 'unverified'],
  ['an authority has yet to answer', [{ isValid: true, isValidSign: true, isPreliminary: true }], 'awaited'],
  [
    'another signature does not hold anyway',
    [{ isValid: true, isValidSign: true, isPreliminary: true }, { isValid: false }],
    'broken',
  ],
  ['one signer is unknown', [{ isValid: true }, { isValid: false, isOtherParams: true }], 'unknown'],
  [
    'nobody can tell whether a certificate was revoked',
    [{ isValid: false, isValidSign: true, certs: [{ status: false, isUnproven: true }] }],
    'unknown',
  ],
  [
    'another one has signed a part of what is signed as a whole',
    [{ isValid: true }, { isValid: false, isValidSign: true, isPartial: true, certs: [{ status: true }] }],
    'valid',
  ],
  [
    'the signature over a part is wrong',
    [{ isValid: true }, { isValid: false, isValidSign: false, isPartial: true, certs: [{ status: true }] }],
    'broken',
  ],
  [
    'only a part is signed',
    [{ isValid: false, isValidSign: true, isPartial: true, certs: [{ status: true }] }],
    'broken',
  ],
  ['the check has failed', [{ verifyError: true }], 'failed'],
])('the verdict on a file when %s', (_, signProps, verdict) => {
  expect(signatureVerdict(signProps)).toBe(verdict);
});
