/*
 * Checks that reports on files print fresh data instead of what the store or the caller already
 * knows. Requests to the main process and the PDF composer are replaced, so the tests look only at
 * the contents given to `composeReport`.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { createAppStore } from '../../store/createAppStore';
import { documentsSlice } from '../../store/documents/documentsSlice';
import type { RowSignProps } from '../../types/documents';
import type { FileInfo } from '../../types/fileInfo';
import { printFileReport } from './printFileReport';

/**
 * Created with `vi.hoisted`, because `vi.mock` is moved above the imports and its factories need
 * these functions.
 */
const ask = vi.hoisted(() => vi.fn<(name: string, request?: object) => Promise<unknown>>());
const compose = vi.hoisted(() => vi.fn<(report: object) => Promise<Uint8Array>>());
vi.mock('../../store/requests/requestMain', () => ({ requestMain: ask }));
vi.mock('./composeReport', () => ({ composeReport: compose }));

// Removes the calls of the previous test, since the tests compare the whole list of calls.
beforeEach(() => compose.mockReset().mockResolvedValue(new Uint8Array()));

it('prints what the signature is worth by now, and waits for an authority that has yet to answer', async () => {
  const store = createAppStore([documentsSlice]);
  const { route } = store.getState().user.homeTab;
  const known: RowSignProps[] = [{ isValid: true, isValidSign: true }];
  const file = { id: '/a.sig', path: '/a.sig', name: 'a.sig', extname: '.sig', signProps: known };
  // Handed out in this order: a preliminary verdict that is still valid, then the final one, which
  // is not.
  const answers = [
    { ...known[0], isPreliminary: true },
    { isValid: false, isValidSign: true },
  ];
  ask.mockImplementation((name) =>
    Promise.resolve(name === 'getSignProps' ? { data: [answers.shift()] } : undefined),
  );
  await store.dispatch(printFileReport(route, file));
  // Exactly one report, with the second answer. A report made from the first one would show
  // `isValid: true`.
  expect(compose.mock.calls).toMatchObject([[{ selectedFile: { signProps: [{ isValid: false }] } }]]);
});

it('prints a signed power of attorney as it is now, with its verdict', async () => {
  const store = createAppStore([documentsSlice]);
  const { route } = store.getState().user.homeTab;
  const fileInfo = { id: '/a.xml', path: '/a.xml', name: 'a.xml', extname: '.xml' };
  // The caller's copy has the sum 100 and the file now has 900, so the report shows which one was
  // used.
  const xmlProps = { fileInfo: fileInfo as Partial<FileInfo> as FileInfo, xmlObject: { Сумма: '100' } };
  const read = { data: [{ fileInfo, xmlObject: '{"Сумма":"900"}' }] };
  const checked = { data: [{ isValid: false }] };
  // Answers by the name of the request. Other requests get undefined.
  ask.mockImplementation((name) =>
    Promise.resolve({ getMCHDFileProps: read, getSignProps: checked }[name as 'getSignProps']),
  );
  await store.dispatch(printFileReport(route, { ...fileInfo, xmlProps, signProps: [{ isValid: true }] }));
  expect(compose.mock.calls).toMatchObject([
    [{ selectedFile: { signProps: checked.data }, MCHDParams: { MCHD: { xmlObject: { Сумма: '900' } } } }],
  ]);
});
