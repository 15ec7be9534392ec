/*
 * Creates a power of attorney with openssl and adds it through the window, as a step that signing
 * tests can share. The signing tab must be open already. Both files are picked through
 * dialog.json, which is rewritten before each dialog and removed at the end.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { type Holder, openssl, testWorld } from '../../platform/crypto/test/openssl';
import type { Workstation } from './workstation';

/** Chooses the power of attorney "мчд.xml" and its signature in the open signing tab. Returns the principal who has signed it. */
export async function choosePowerOfAttorney({ home }: Workstation, page: Page): Promise<Holder> {
  const { issuer } = testWorld();
  const principal = issuer.issue({ subject: '/CN=Доверитель' });
  const [path, dialog] = [join(home, 'мчд.xml'), join(home, 'dialog.json')];
  // The end date lies far ahead, so the status awaited below does not expire with time.
  const text = '<Доверенность><Срок ДатаКонДовер="2999-01-31"/></Доверенность>';
  writeFileSync(path, `<?xml version="1.0" encoding="utf-8"?>${text}`);
  const keys = ['-signer', principal.certificateFile, '-inkey', principal.keyFile];
  const files = ['-in', path, '-out', `${path}.sig`, '-certfile', issuer.certificateFile];
  // Without -nodetach the signature does not contain the document, so the program needs both
  // files.
  openssl(['cms', '-sign', '-binary', '-outform', 'DER', ...files, ...keys]);

  await page.getByRole('button', { name: 'Выбрать доверенность' }).click();
  writeFileSync(dialog, JSON.stringify([path]));
  await page.getByRole('button', { name: /^Добавить доверенность/ }).click();
  await page.getByRole('button', { name: 'Удалить доверенность' }).waitFor();
  // The first file must have been taken before this, as the same dialog.json now names the second
  // one.
  writeFileSync(dialog, JSON.stringify([`${path}.sig`]));
  await page.getByRole('button', { name: /^Добавить файл подписи/ }).click();
  await page.getByText('Действительна', { exact: true }).waitFor();
  rmSync(dialog);
  await page.getByRole('button', { name: 'Добавить', exact: true }).click();
  await page.getByText('Файл доверенности').waitFor({ state: 'detached' });
  return principal;
}
