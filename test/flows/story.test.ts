/*
 * Takes a newly started program through one whole round: a certificate is obtained, a text is
 * signed, the signature is checked, and the text is taken out of it again. Each stage feeds the
 * next, because the certificate signs the file and the resulting `.sig` file is what the later
 * calls read. Orders go out as worker or main calls, while the outcome of processing arrives on
 * channels.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import type { ServiceResult } from '../../src/types/errors';
import type { ResultFileInfo } from '../../src/types/processing';
import { getOwnCertificate } from './ownCertificate';
import { askMain, callWorker, listen } from './requests';
import { Workstation } from './workstation';

it('leads from a fresh start to a signature that others can rely on', async () => {
  const station = new Workstation();
  try {
    const page = await station.start();
    const folder = join(station.home, 'Договоры');
    mkdirSync(folder);
    const aFile = (name: string, content: string | Uint8Array) => {
      writeFileSync(join(folder, name), content);
      return join(folder, name);
    };

    await getOwnCertificate(station, page, 'Мария Ёлкина');
    const { data = [] } = await callWorker(page, 'getCerts', true);
    const own = data.find(({ category }) => category === 'MY')!;
    expect(await callWorker(page, 'getCertStatus', own)).toEqual({ data: true });

    // The text has 13 characters per line, so 13,000 in all. Its `\r\n` ends would reveal a step
    // that rewrites line ends, since the last check compares the text exactly.
    const bytes = 'Договор № 1\r\n'.repeat(1000);
    const filePath = aFile('договор.txt', bytes);
    const tab = { tmpDirName: 'tab1', callbackChannel: '1' };
    // Listening starts before the order is sent, or else a quick result could be missed. The `1`
    // in both channel names is the `callbackChannel` of `tab`.
    const heard = await listen(page, 'processFile::result1', 'reverseProcessFile::1');
    await callWorker(page, 'processFile', [
      {
        ...tab,
        filePath,
        processOperations: { sign: true },
        signCert: own,
        signParams: { signType: 'attached', settingsCMS: {} },
        encryptParams: {},
      },
    ]);
    expect(await heard()).toMatchObject([[{}, { resultStatus: 'Операция выполнена успешно' }]]);
    const signature = `${filePath}.sig`;
    const checked = await askMain(page, 'getSignProps', { filepath: signature });
    // The list must have exactly three certificates, with the signer's own in first place.
    expect(checked.data).toMatchObject([{ isValid: true, certs: [{ hash: own.hash }, {}, {}] }]);
    // A `.bin` file is listed as signed only if it contains a signature.
    const [file, other] = [aFile('подпись.bin', readFileSync(signature)), aFile('данные.bin', bytes)];
    const { data: listed = [] } = await callWorker(page, 'getFilesFromFolder', folder);
    const signProps = (path: string) => listed.find((found) => found.path === path)!.signProps;
    expect([signProps(file), signProps(other)]).toMatchObject([[{ isValid: true }], undefined]);

    await callWorker(page, 'reverseProcessFile', {
      files: [{ ...tab, filePath: signature }],
      unzipNeeded: false,
    });
    const [, opened] = (await heard()).at(-1) as [string, ServiceResult<ResultFileInfo[]>];
    const document = opened.data!.find(({ isFinal }) => isFinal);
    expect(readFileSync(document!.path, 'utf8')).toBe(bytes);
  } finally {
    await station.end();
  }
});
