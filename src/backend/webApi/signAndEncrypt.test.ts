import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, it, vi } from 'vitest';
import { openssl, testFile, testWorld } from '../../../platform/crypto/test/openssl';
import { TEMP_DIR } from '../../constants/paths';
import type { ApiFiles } from '../../types/webApi';
import { openDataFolder } from '../dataFolder';
import { questions, sent } from './sent.fixture';
import { aService, type Heard } from './service.fixture';
import { ALLOWED, answerAs, open } from './test.fixture';

vi.mock('../channel/workerMessages', async () => (await import('./sent.fixture')).channel);

beforeAll(() => openDataFolder());

const DOWNLOADS = join(TEMP_DIR, 'APIDownload');
const filesSent = () =>
  sent.flatMap((one) =>
    one.type === 'channelPush' && one.channelName === 'apiFiles' ? [one.data as ApiFiles] : [],
  );

/** Gives the files of an order as they are asked for, and takes whatever is posted. */
const aPlatform = (result: (url: string) => object, files: Record<string, string | Buffer> = {}) => {
  const service = aService(({ url, method }: Heard, response) => {
    if (method?.endsWith('.parameters')) return { result: result(`https://${response.req.headers.host}`) };
    const path = url.split('?')[0]!;
    if (method) return {};
    if (path === '/silence') return undefined;
    if (path === '/away') response.writeHead(302, { location: 'file:///etc/passwd' }).end();
    else if (path in files) response.end(files[path]);
    else response.writeHead(404).end('<h1>Нет такого файла</h1>');
    return undefined;
  });
  return service;
};

it('has the files of a service signed, and gives back what came of them', async () => {
  const service = await aPlatform(
    (url) => ({
      operation: ['SIGN'],
      props: {
        extra: { token: 'тайна', signType: true, timestampOnSign: 'False' },
        files: [
          { id: 5, name: '../договор.pdf', url: `${url}/a` },
          { id: 5, name: '../договор.pdf', url: `${url}/b` },
          { id: 'passwd', name: 'passwd', url: 'file:///etc/passwd' },
          { id: 'away', name: 'away', url: `${url}/away` },
          { id: 'missing', name: 'missing.pdf', url: `${url}/missing` },
        ],
      },
    }),
    { '/a': 'первый', '/b': 'второй' },
  );
  const asked = await open(`quorvex://signandencrypt/${service.url}/?id=заказ`, {
    access: ALLOWED,
    signAndEncrypt: (question) => {
      void vi
        .waitUntil(() => filesSent()[0], { timeout: 10_000 })
        .then(({ files }) => {
          expect(files.map(({ path }) => readFileSync(path, 'utf8'))).toEqual(['первый', 'второй']);
          expect(files.map(({ name }) => name)).toEqual([expect.any(String), expect.any(String)]);
          const [first, second] = files;
          const resultFiles = [
            { id: first!.id, path: first!.path },
            { id: second!.id, path: '' },
          ];
          answerAs(question, { resultFiles, isCanceled: false });
        });
      return undefined;
    },
  });
  expect(asked).toEqual(['access', 'signAndEncrypt']);
  // Only what the order says is fixed.
  const timestamps = expect.objectContaining({ timestampOnSign: false }) as object;
  expect(questions().at(-1)?.question).toMatchObject({
    processProps: { signType: 'detached', settingsCMS: timestamps, settingsCAdES: timestamps },
  });
  const result = service.heard.at(-1);
  expect(result).toMatchObject({
    url: expect.stringContaining('accessToken=') as string,
    method: 'signAndEncrypt.outDirectResults',
    params: {
      id: 'заказ',
      status: 'Error',
      Error: true,
      directResults: [
        { id: 5, out: Buffer.from('первый').toString('base64') },
        { id: 5, out: null },
      ],
    },
  });
  expect(readdirSync(DOWNLOADS)).toEqual([]);
});

it('checks signatures without a question once the user has allowed it', async () => {
  const { ivan, chainFile } = testWorld();
  const document = testFile('document.txt', 'текст');
  const signer = ['-signer', ivan.certificateFile, '-inkey', ivan.keyFile, '-certfile', chainFile];
  const signature = openssl(['cms', '-sign', '-binary', '-in', document, '-outform', 'DER', ...signer]);
  const service = await aPlatform(
    (url) => ({
      operation: ['VERIFYSIGN'],
      props: {
        files: [{ id: 'x', name: 'document.txt.sig', url: `${url}/s`, urlDetached: `${url}/d` }],
      },
    }),
    { '/s': signature, '/d': 'текст' },
  );
  const access = { action: true, params: { verifySignBackgroundMode: true } } as const;
  expect(await open(`quorvex://signandencrypt/${service.url}`, { access })).toEqual(['access']);
  expect(service.heard.at(-1)).toMatchObject({
    method: 'signAndEncrypt.verifySignResults',
    params: {
      status: 'Completed',
      verifySignResults: [
        {
          id: 'x',
          signValid: false,
          signers: [{ signerCertificate: { subjectFriendlyName: 'Иванов Иван', rootCAMinComSvyaz: false } }],
          out: null,
        },
      ],
    },
  });
});

it('keeps the document of a detached signature beside it, whatever else the service sends', async () => {
  const service = await aPlatform(
    (url) => ({
      operation: ['VERIFYSIGN'],
      props: {
        files: [
          { id: 1, name: 'a.txt', url: `${url}/other` },
          { id: 2, name: 'a.txt.sig', url: `${url}/signature`, urlDetached: `${url}/signed` },
        ],
      },
    }),
    { '/other': 'другой', '/signature': 'x', '/signed': 'подписанный' },
  );
  const verify = (question: Parameters<typeof answerAs>[0]) => {
    void vi
      .waitUntil(() => filesSent()[0], { timeout: 10_000 })
      .then(({ files }) => {
        const documents = files.map(({ path }) => readFileSync(path.replace(/\.sig$/, ''), 'utf8'));
        expect(documents).toEqual(['другой', 'подписанный']);
        answerAs(question, { resultFiles: [], isCanceled: false });
      });
    return undefined;
  };
  await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED, verify });
  expect(service.heard.at(-1)).toMatchObject({ params: { status: 'Completed' } });
});

it('says what is wrong with an order', async () => {
  const file = { id: '1', name: 'a', url: 'file:///etc/passwd' };
  const cases: [object, string][] = [
    [{}, 'Property "operation" must not be empty'],
    [{ operation: ['VERIFYSIGN', 'SIGN'] }, 'Wrong parameters "operation"'],
    [{ operation: ['SIGN', 'UNZIP'] }, '"operation" includes Invalid value for concurrent parameters '],
    [{ operation: ['SIGN'] }, 'Property "props" must not be empty'],
    [
      { operation: ['SIGN'], props: { extra: {} } },
      'Property "files" must not be empty (Files for operation are not provided)',
    ],
    [
      { operation: ['VERIFYSIGN'], props: { archive: file } },
      'Archive processing is still not implemented for reverse operations',
    ],
    [{ operation: ['SIGN'], props: { archive: file } }, 'Archive with files for operations is not loaded'],
    [{ operation: ['SIGN'], props: { files: [file] } }, 'Files for operation are not loaded'],
    [{ operation: ['SIGN'], props: { files: [file], uploader: 'x' } }, 'Invalid URL'],
  ];
  for (const [result, ErrorDescription] of cases) {
    const service = await aPlatform(() => result);
    await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED });
    const answers = service.heard.filter(({ params }) => params);
    expect(answers).toMatchObject([{ params: { status: 'Canceled', ErrorDescription } }]);
  }
});

it('tells a service that its user does not want it, also while a file of it keeps silent', async () => {
  const service = await aPlatform((url) => ({
    operation: ['SIGN'],
    props: { files: [{ id: '1', name: 'a', url: `${url}/silence` }] },
  }));
  const signAndEncrypt = { resultFiles: [], isCanceled: true };
  await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED, signAndEncrypt });
  expect(service.heard.filter(({ params }) => params)).toMatchObject([
    { method: 'signAndEncrypt.outDirectResults', params: { ErrorDescription: 'Operation canceled' } },
  ]);
});

it('takes the files of a local caller where they lie, and writes each result into a file', async () => {
  const folder = join(homedir(), 'заказ');
  mkdirSync(folder);
  writeFileSync(join(folder, 'a.txt'), 'a');
  const props = {
    extra: {},
    files: [{ id: 'a/b', name: 'a.txt', url: `file://${folder}/a.txt` }],
    localResultParams: { savePath: `file://${folder}`, saveResultsSeparately: true },
  };
  const order = JSON.stringify({ id: '7', result: { operation: ['SIGN'], props } });
  writeFileSync(join(folder, 'order.json'), order);
  const signAndEncrypt = (question: Parameters<typeof answerAs>[0]) => {
    void vi
      .waitUntil(() => filesSent()[0])
      .then(({ files }) => answerAs(question, { resultFiles: files, isCanceled: false }));
    return undefined;
  };
  await open(`quorvex://signandencrypt/file://${folder}/order.json`, { signAndEncrypt }, true);
  expect(existsSync(join(folder, 'a.txt'))).toBe(true);
  expect(JSON.parse(readFileSync(join(folder, 'direct-result-7-a-b.json'), 'utf8'))).toEqual({
    jsonrpc: '2.0',
    method: 'signAndEncrypt.outDirectResults',
    params: { id: '7', status: 'Completed', directResults: [{ id: 'a/b', out: 'YQ==' }] },
  });
});
