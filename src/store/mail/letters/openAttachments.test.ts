/*
 * Runs `openAttachments` on a real store while the requests to the main process are mocked. The
 * first table checks which documents of a letter are written to disk together with a signature,
 * the second whether a click is handed to the system. Both judge by the parameters of the first
 * request that `ask` received.
 */
import { expect, it, vi } from 'vitest';
import { createAppStore } from '../../createAppStore';
import { documentsSlice } from '../../documents/documentsSlice';
import { signProfilesSlice } from '../../signProfiles/signProfilesSlice';
import { openAttachments } from './openAttachments';

interface Written {
  readonly filename: string;
}
/**
 * `vi.mock` is moved above the imports, so its factory can only use a mock that is hoisted as
 * well.
 */
const ask = vi.hoisted(() =>
  vi.fn<
    (name: string, params: { attachedFiles: readonly Written[]; justOpen?: boolean }) => Promise<unknown>
  >(),
);
vi.mock('../../requests/requestMain', () => ({ requestMain: ask }));

// Each row has the chosen file, the other files of the letter and then the documents expected
// beside it. The last row expects none, because its chosen file is not a signature.
it.each([
  ['счёт.pdf.sig', ['акт.pdf', 'счёт.pdf'], 'счёт.pdf'],
  ['счёт(1).pdf.sig', ['счёт.pdf'], 'счёт.pdf'],
  ['счёт(1).pdf.sig', ['счёт.pdf', 'счёт(1).pdf'], 'счёт(1).pdf'],
  // Both documents are taken along; which of them was signed is found out later.
  ['счёт.pdf.sig', ['счёт.pdf', 'счёт.pdf'], 'счёт.pdf', 'счёт.pdf'],
  // macOS writes names in decomposed Unicode form.
  ['мой.pdf.sig'.normalize('NFC'), ['мой.pdf'.normalize('NFD')], 'мой.pdf'.normalize('NFD')],
  ['счёт.pdf', ['счёт']],
])('takes the document of %s in a letter along', async (signature, others, ...documents) => {
  const files = [signature, ...others].map((filename, id) => ({ id, previewId: 1, filename, size: 1 }));
  ask
    .mockReset()
    .mockImplementation((_, { attachedFiles }) =>
      Promise.resolve(attachedFiles.map(({ filename }) => ({ path: `/tmp/${filename}`, name: filename }))),
    );
  const store = createAppStore([documentsSlice, signProfilesSlice]);
  await store.dispatch(openAttachments('/mail', [files[0]!] as never, 'verify', { files: files as never }));
  const [, { attachedFiles }] = ask.mock.calls[0]!;
  expect(attachedFiles.map(({ filename }) => filename)).toEqual([signature, ...documents]);
  // The document is written to disk, but only the signature itself is listed in the tab.
  const listed = Object.values(store.getState().documents.uploadedForProcessFiles).flat();
  expect(listed).toMatchObject([{ name: signature }]);
});

// The extension counts regardless of case, so `.SIG` is still a signature and opens in a tab.
it.each([
  ['счёт.pdf', true],
  ['счёт.pdf.SIG', false],
  ['счёт.pdf.enc', false],
])('leaves a click on %s to the system: %s', async (filename, justOpen) => {
  ask.mockReset().mockResolvedValue(undefined);
  const store = createAppStore([documentsSlice, signProfilesSlice]);
  await store.dispatch(openAttachments('/mail', [{ filename }], 'system'));
  // Requests for mere copies may lack the flag, which then counts as false.
  expect(ask.mock.calls[0]![1].justOpen ?? false).toBe(justOpen);
});
