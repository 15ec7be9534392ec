/*
 * Checks that a signature report is composed from the final verdict on the signature, with
 * requests and the PDF composer replaced.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { createAppStore } from '../../store/createAppStore';
import { documentsSlice } from '../../store/documents/documentsSlice';
import type { RowSignProps } from '../../types/documents';
import { printSignatureReport } from './printReport';

/**
 * Hoisted together with the `vi.mock` calls that use it. Otherwise the factories could run before
 * it exists.
 */
const ask = vi.hoisted(() => vi.fn<(name: string, request?: object) => Promise<unknown>>());
const compose = vi.hoisted(() => vi.fn<(report: object) => Promise<Uint8Array>>());
vi.mock('../../store/requests/requestMain', () => ({ requestMain: ask }));
vi.mock('./composeReport', () => ({ composeReport: compose }));

beforeEach(() => compose.mockReset().mockResolvedValue(new Uint8Array()));

it('prints what the signature is worth by now, and waits for an authority that has yet to answer', async () => {
  const store = createAppStore([documentsSlice]);
  const { route } = store.getState().user.homeTab;
  const known: RowSignProps[] = [{ isValid: true, isValidSign: true }];
  // The file arrives with a valid verdict, which the expected report must not repeat.
  const file = { id: '/a.sig', path: '/a.sig', name: 'a.sig', extname: '.sig', signProps: known };
  const answers = [
    { ...known[0], isPreliminary: true },
    { isValid: false, isValidSign: true },
  ];
  // Each `getSignProps` request takes the next answer from the list, so the final verdict is only
  // seen by asking twice.
  ask.mockImplementation((name) =>
    Promise.resolve(name === 'getSignProps' ? { data: [answers.shift()] } : undefined),
  );
  await store.dispatch(printSignatureReport(route, file));
  // Also fails if a report is composed for the preliminary answer, because the list must have
  // exactly one call.
  expect(compose.mock.calls).toMatchObject([[{ selectedFile: { signProps: [{ isValid: false }] } }]]);
});
