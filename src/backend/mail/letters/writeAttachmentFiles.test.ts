/*
 * Writes attachments with signatures made by openssl into temporary folders, then looks up the
 * document for each signature as the program does. All documents share one name, so only their
 * content and their letter tell which signature belongs to which.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, it } from 'vitest';
import { cms } from '../../../../platform/crypto';
import { openssl, testFile, testWorld } from '../../../../platform/crypto/test/openssl';
import { provideContent } from '../../crypto/detachedContent';
import { loadAsyncPromise } from '../../crypto/OstrelCryptoAPI';
import { writeAttachmentFiles } from './writeAttachmentFiles';

const document = (text: string, previewId = 1) => ({
  ...{ filename: 'договор.txt', previewId, body: { content: Buffer.from(text) } },
});
/**
 * Without `-nodetach`, openssl leaves the document out of the signature. `signs` keeps its text
 * for the comparison in the test.
 */
function signature(signs: string, previewId = 1) {
  const { certificateFile, keyFile } = testWorld().ivan;
  const signer = ['-signer', certificateFile, '-inkey', keyFile, '-in', testFile('document.txt', signs)];
  const content = openssl(['cms', '-sign', '-binary', '-outform', 'DER', ...signer]);
  return { filename: 'договор.txt.sig', previewId, body: { content }, signs };
}

async function textBeside(path: string): Promise<string | undefined> {
  const signedData = new cms.SignedData();
  await loadAsyncPromise(signedData, path);
  const found = await provideContent(signedData, path, undefined);
  return found && readFileSync(found, 'utf8');
}

// In the second case, the signature of Б is tried against А first, does not fit, and then goes to
// Б.
it.each([
  ['in their order', [document('А'), document('Б'), signature('А'), signature('Б')]],
  ['in another order', [signature('Б'), signature('А'), document('А'), document('Б')]],
  ['one of them alone', [document('А'), document('Б'), signature('Б')]],
  ['two of one document', [document('А'), signature('А'), signature('А'), document('Б')]],
  ['of several letters', [1, 2].flatMap((id) => [signature(`${id}`, id), document(`${id}`, id)])],
])('lays signatures beside their own documents of one name: %s', async (_, files) => {
  const folder = mkdtempSync(join(tmpdir(), 'saved-'));
  const paths = await writeAttachmentFiles(folder, files);
  // The returned paths have the order of the input, although documents are placed before
  // signatures.
  for (const [index, file] of files.entries()) {
    expect(readFileSync(paths[index]!).equals(file.body.content)).toBe(true);
    if ('signs' in file) expect(await textBeside(paths[index]!)).toBe(file.signs);
  }
});

it('leaves a broken signature beside its document, and hides no file', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'saved-'));
  // This older file fits the signature and holds the name `договор.txt`. The signature must still
  // stay with the document of its own letter, so both get `(1)`.
  writeFileSync(join(folder, 'договор.txt'), '100');
  // The direction mark stands between two dots, so it must go first. Otherwise only the first dot
  // would be removed.
  const hidden = { filename: '.\u202E.тайна', body: { content: Buffer.from('') } };
  const paths = await writeAttachmentFiles(folder, [signature('100'), document('999'), hidden]);
  expect(paths.map((path) => basename(path))).toEqual(['договор(1).txt.sig', 'договор(1).txt', 'тайна']);
});
