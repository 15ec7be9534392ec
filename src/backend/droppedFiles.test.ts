/*
 * Runs `droppedFiles` on a real temporary folder and checks the order of the files, what is left
 * out, and the error for a folder without files.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { droppedFiles } from './droppedFiles';

it('gives each file once: dropped ones as they came, those of folders by name, without links', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'dropped.'));
  const at = (...names: string[]) => join(folder, ...names);
  mkdirSync(at('договоры', 'архив'), { recursive: true });
  for (const name of [
    'договоры/10.pdf',
    'договоры/9.pdf',
    'договоры/архив/1.pdf',
    'договоры/.7-a-b.part',
    'я',
    'а',
  ])
    writeFileSync(at(name), '');
  // The link leads back to the parent folder, so following it would walk the same folders again.
  symlinkSync('..', at('договоры', 'круг'));

  const { files, errorMsgs } = await droppedFiles([at('я'), at('договоры'), at('а'), at('договоры/9.pdf')]);
  // 9 comes before 10, because numbers in names are compared by value. `9.pdf` was also dropped by
  // itself, but keeps its first place.
  const expected = ['я', 'договоры/9.pdf', 'договоры/10.pdf', 'договоры/архив/1.pdf', 'а'];
  expect([[...files], errorMsgs]).toEqual([expected.map((name) => at(name)), []]);

  mkdirSync(at('пустая', 'тоже'), { recursive: true });
  const title = `В папке ${at('пустая')} нет файлов`;
  expect((await droppedFiles([at('пустая')])).errorMsgs).toMatchObject([{ title }]);
});
