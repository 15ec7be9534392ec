/*
 * Runs `signandencrypt` commands, mostly against HTTPS services on loopback, and checks what the
 * service hears, what the user is asked and what the window is told. `open` follows a link with
 * prepared answers and returns the names of the questions asked. An answer is an object, or a
 * function that replies later through `answerAs`. The mocked channel collects the worker's
 * messages in `sent`, from which `filesSent`, `notices` and `isWindowLeft` read. Requests in
 * `heard` that have `params` are results or cancellations; the others ask for parameters or files.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, it, vi } from 'vitest';
import { openssl, PERSON, testFile, testWorld } from '../../../platform/crypto/test/openssl';
import { trustWorld } from '../../../platform/crypto/test/providerFolder';
import { DEFAULT_DOCUMENTS_DIR, TEMP_DIR, UNDELIVERED_DIR } from '../../constants/paths';
import type { ApiFiles, APIParams } from '../../types/webApi';
import { openDataFolder } from '../dataFolder';
import { partialPathFor } from '../files/partialPathFor';
import { cancelCommandsOf } from './runningCommands';
import { backUpDuringUpload, recoverResults } from './commands/signAndEncrypt/resultBackups';
import { prepareFilesToSend } from './commands/signAndEncrypt/results';
import { questions, sent } from './sent.fixture';
import { aService, type Heard } from './service.fixture';
import { ALLOWED, answerAs, open } from './test.fixture';

// Vitest moves this call above the imports, so the factory has to import the fixture itself. It
// gets the same module instance as the import above, and therefore the same `sent` array.
vi.mock('../channel/workerMessages', async () => (await import('./sent.fixture')).channel);

beforeAll(() => openDataFolder());

const DOWNLOADS = join(TEMP_DIR, 'APIDownload');
const filesSent = () =>
  sent.flatMap((one) =>
    one.type === 'channelPush' && one.channelName === 'apiFiles' ? [one.data as ApiFiles] : [],
  );
/** Simulates the user's run. The results are the files themselves. */
const giveBack = (question: APIParams) => {
  // The files reach the window in a message of their own, so poll for them and answer afterwards.
  // Returning undefined leaves the question open until `answerAs` is called.
  void vi
    .waitUntil(() => filesSent()[0])
    .then(({ files }) => answerAs(question, { resultFiles: files, isCanceled: false }));
  return undefined;
};
/**
 * The data is JSON text, so a line break inside a notice appears as a backslash and an "n". Real
 * line breaks only separate notices.
 */
const notices = () =>
  sent.flatMap((one) => (one.type === 'commonPush' ? JSON.stringify(one.data) : [])).join('\n');
const isWindowLeft = () => !JSON.stringify(sent).includes('utilHideWindow');

/** A service that returns the files of a command. Posted results are accepted, or passed to `take`. */
const aPlatform = (
  result: (url: string) => object,
  files: Record<string, string | Buffer> = {},
  take?: (response: ServerResponse) => void,
) => {
  // Tells requests apart by their body. A download has an empty body, which `aService` reads as
  // `{}`, so it has neither `method` nor `params` and is answered by its path: `/a` returns
  // `files['/a']`, and an unknown path gets 404.
  const service = aService(({ url, method, params }: Heard, response) => {
    // The port is only known once the server listens, so the order is built for each request, with
    // the address taken from the `Host` header.
    if (method?.endsWith('.parameters')) return { result: result(`https://${response.req.headers.host}`) };
    const path = url.split('?')[0]!;
    // This must come before the check of `method`, because a posted result has both. `take` then
    // writes the response itself, or destroys it.
    if (params && take) return void take(response);
    if (method) return {};
    // Nothing is written, so this download stays open until the program gives it up.
    if (path === '/silence') return undefined;
    // Redirects to a file on the user's disk, whose content must not be passed off as a file of
    // the service.
    if (path === '/away') response.writeHead(302, { location: 'file:///etc/passwd' }).end();
    else if (path in files) response.end(files[path]);
    else response.writeHead(404).end('<h1>Нет такого файла</h1>');
    // Tells `aService` that the response has already been written here.
    return undefined;
  });
  return service;
};

// Covers an order of which only a part succeeds. Two files share both id and name, so neither can
// serve as a key inside the program, and three cannot be fetched: one names a local file, one
// redirects to it and one gets 404.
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
  // With `Infinity`, `slice` returns an empty list, so the check for `utilShowWindow` fails if the
  // user's answer was never reached.
  let answeredAfter = Infinity;
  // The id of the command comes from the query of the caller's address and has to return unchanged
  // in `params.id` of the result.
  const asked = await open(`quorvex://signandencrypt/${service.url}/?id=заказ`, {
    access: ALLOWED,
    missingFiles: { isCanceled: false },
    signAndEncrypt: (question) => {
      void vi
        .waitUntil(() => filesSent()[0])
        .then(({ files }) => {
          // Two contents in the right order show that the second file did not overwrite the first,
          // although both are called `../договор.pdf`.
          expect(files.map(({ path }) => readFileSync(path, 'utf8'))).toEqual(['первый', 'второй']);
          expect(files.map(({ name }) => name)).toEqual([expect.any(String), expect.any(String)]);
          const [first, second] = files;
          const resultFiles = [
            { id: first!.id, path: first!.path },
            { id: second!.id, path: '' },
          ];
          // The user has closed the window.
          answeredAfter = sent.length;
          answerAs(question, { resultFiles, isCanceled: false });
        });
      return undefined;
    },
  });
  // Looks only at messages after the answer: the window has to come back for the question about
  // missing files, even if it was shown before.
  expect(JSON.stringify(sent.slice(answeredAfter))).toContain('utilShowWindow');
  // The user is told about missing files only after dealing with the files that did arrive.
  expect(asked).toEqual(['access', 'signAndEncrypt', 'missingFiles']);
  expect(questions().at(-1)?.question).toEqual({
    names: ['passwd', 'away', 'missing.pdf'],
    reasons: expect.arrayContaining([`${new URL(service.url).host} отвечает: 404`]) as string[],
  });
  // Only the settings that the command specifies are fixed.
  const timestamps = expect.objectContaining({ timestampOnSign: false }) as object;
  // The service's loose values are normalized: `signType: true` becomes "detached", and the text
  // "False" becomes the boolean false, which a plain truth test would have read as true.
  expect(questions().at(-2)?.question).toMatchObject({
    processProps: { signType: 'detached', settingsCMS: timestamps, settingsCAdES: timestamps },
  });
  // The answer lists all five files in the order of the request and with the service's own ids. A
  // file without a result has `out: null`, and one such file is enough for the status "Error".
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
        { id: 'passwd', out: null },
        { id: 'away', out: null },
        { id: 'missing', out: null },
      ],
    },
  });
  // Nothing may remain of the downloads, including the file whose result was empty.
  expect(readdirSync(DOWNLOADS)).toEqual([]);
  expect(isWindowLeft()).toBe(true);
});

// Each row holds the end of the test's title, the way the service responds to the posted result,
// and words that the notice must contain. The title takes only the first of them.
it.each<[string, (response: ServerResponse) => void, string]>([
  ['refuses them', (response) => response.writeHead(500).end(), 'не принял ответ (500)'],
  [
    'says why it refuses them',
    (response) => response.writeHead(409).end('{"error":{"message":"Error: order 5 is closed"}}'),
    'не принял ответ: Error, order 5 is closed',
  ],
  [
    'asks for a login',
    (response) => response.writeHead(302, { location: '/login' }).end(),
    'направил на другую страницу (302)',
  ],
  ['breaks off', (response) => response.destroy(), 'соединение прервано'],
])(
  'keeps the results of a service that %s, says where, and tells it nothing else',
  async (name, take, why) => {
    // The row's name serves as file name and as content, so each case finds its own file in the
    // archive and not one left by an earlier case.
    const files = [{ id: 1, name: `${name}.txt`, url: '' }];
    const order = (url: string) => ({
      operation: ['SIGN'],
      props: { extra: {}, files: files.map((file) => ({ ...file, url: `${url}/a` })) },
    });
    const service = await aPlatform(order, { '/a': name }, take);
    await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED, signAndEncrypt: giveBack });
    // `toMatchObject` also compares the length of arrays, so this shows that no cancellation
    // followed the result. The service may have received the complete answer, and `answerFailure`
    // stops at `isAnswered` for that reason.
    expect(service.heard.filter(({ params }) => params)).toMatchObject([{ params: { status: 'Completed' } }]);
    // The redirect is reported as a refusal and not followed, so the results are not posted to a
    // login page.
    expect(service.heard.some(({ url }) => url === '/login')).toBe(false);
    expect(notices()).toContain(why);
    expect(notices()).toContain(`Файлы лежат в Архиве (${DEFAULT_DOCUMENTS_DIR})`);
    expect(readFileSync(join(DEFAULT_DOCUMENTS_DIR, `${name}.txt`), 'utf8')).toBe(name);
    expect(isWindowLeft()).toBe(true);
  },
);

// Has two parts: a copy that failed while the program was running, and one that was cut off
// halfway. In both, `recoverResults` must tell the user to sign again, because a result is
// missing.
it('says that results are lost whose copy had failed or was cut off when the program was killed', async () => {
  const kept = join(mkdtempSync(join(tmpdir(), 'results-')), 'первый.sig');
  writeFileSync(kept, 'Подпись');
  // The first file exists and the second does not, so one copy succeeds and the other fails.
  backUpDuringUpload('https://a.example/results', [{ path: kept }, { path: `${kept}.gone` }]);
  // The copies are made in the background, so wait until the first has appeared before recovering.
  await expect.poll(() => readdirSync(UNDELIVERED_DIR, { recursive: true }).join()).toContain('первый.sig');
  const [record] = await recoverResults();
  // A dot matches no line break, so the pattern needs two separate lines: the first says where the
  // saved results are, a later one that documents must be signed again.
  expect(record!.title).toMatch(/лежат в Архиве.*\n.*подпишите документы ещё раз/);

  const folder = join(UNDELIVERED_DIR, '1-a.example-aB3dE9');
  mkdirSync(folder);
  // Writes the beginning of a file under the name that is used while a copy is incomplete. This is
  // what remains on the disk if the program is killed during the copy.
  writeFileSync(await partialPathFor(join(folder, 'договор.sig')), 'Нач');
  expect(await recoverResults()).toMatchObject([
    { title: expect.stringContaining('подпишите документы ещё раз') as string },
  ]);
  // Recovery also clears the folder, so the next start does not report the same loss again.
  expect(readdirSync(UNDELIVERED_DIR)).toEqual([]);
});

it('ends the orders of a service whose permission is taken back, though they are signed', async () => {
  const service = await aPlatform(
    (url) => ({ operation: ['SIGN'], props: { extra: {}, files: [{ id: 1, name: 'a', url: `${url}/a` }] } }),
    { '/a': 'a' },
  );
  const signAndEncrypt = (question: APIParams) => {
    // `cancelCommandsOf` aborts the command before its first `await`, so the command is already
    // over when the answer arrives on the next line. Its promise is not awaited, because it waits
    // for the command to end. `service.url` has no path and therefore equals the command's
    // `hostname`.
    void cancelCommandsOf(service.url);
    answerAs(question, { resultFiles: [], isCanceled: false });
    return undefined;
  };
  await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED, signAndEncrypt });
  // The only message is the cancellation, with the reason given to `abort`; no result of the
  // signing is sent.
  expect(service.heard.filter(({ params }) => params)).toMatchObject([
    { params: { status: 'Canceled', ErrorDescription: 'Access denied' } },
  ]);
});

it('takes no order from a stranger to whom a service leads', async () => {
  const props = { extra: {}, files: [{ id: 1, name: 'a', url: 'https://127.0.0.1:1/a' }] };
  // The stranger offers a complete order, so following the redirect would lead to a question about
  // signing and not merely to an error.
  const stranger = await aService(() => ({ result: { operation: ['SIGN'], props } }));
  const service = await aService(({ params }: Heard, response) => {
    // The cancellation has `params` and is accepted; only the request for parameters is
    // redirected.
    if (params) return {};
    response.writeHead(303, { location: stranger.url }).end();
    return undefined;
  });
  expect(await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED })).toEqual(['access']);
  // The stranger is not even contacted: the redirect is refused before a request goes out.
  expect(stranger.heard).toEqual([]);
  const ErrorDescription = expect.stringContaining('ответ оттуда не принимается') as string;
  expect(service.heard.at(-1)).toMatchObject({ params: { status: 'Canceled', ErrorDescription } });
  expect(notices()).toContain(': ответ оттуда не принимается');
});

it('checks signatures without a question once the user has allowed it', async () => {
  const { ivan, chainFile } = testWorld();
  const document = testFile('document.txt', 'текст');
  const signer = ['-signer', ivan.certificateFile, '-inkey', ivan.keyFile, '-certfile', chainFile];
  // `openssl cms -sign` leaves the content out unless `-nodetach` is given. The order therefore
  // names the document separately, in `urlDetached`.
  const signature = openssl(['cms', '-sign', '-binary', '-in', document, '-outform', 'DER', ...signer]);
  const service = await aPlatform(
    (url) => ({
      operation: ['VERIFYSIGN'],
      props: {
        files: [
          { id: 'x', name: 'document.txt.sig', url: `${url}/s`, urlDetached: `${url}/d` },
          { id: 'y', name: 'другой.sig', url: `${url}/y` },
        ],
      },
    }),
    { '/s': signature, '/d': 'текст' },
  );
  // The permission itself allows checks in the background, so "access" has to remain the only
  // question.
  const access = { action: true, params: { verifySignBackgroundMode: true } } as const;
  expect(await open(`quorvex://signandencrypt/${service.url}`, { access })).toEqual(['access']);
  // A signature that is not valid still names its signer. The second file gets 404 and has an
  // entry without a verdict, so the service can tell "invalid" from "not checked".
  expect(service.heard.at(-1)).toMatchObject({
    method: 'signAndEncrypt.verifySignResults',
    params: {
      status: 'Error',
      verifySignResults: [
        {
          id: 'x',
          signValid: false,
          signers: [{ signerCertificate: { subjectFriendlyName: 'Иванов Иван', rootCAMinComSvyaz: false } }],
          out: null,
        },
        { id: 'y', out: null },
      ],
    },
  });
});

// Each row holds the operation, the question that the user gets for it, and the list in the result
// that has to contain the verdict.
it.each([
  ['VERIFYSIGN', 'verify', 'verifySignResults'],
  ['SIGN', 'signAndEncrypt', 'directResults'],
])(
  'tells a service nothing of a signature before a late authority has answered: %s',
  async (operation, question, list) => {
    const { issuer, root, ...world } = testWorld();
    // The certificate contains the port of this server, and the server's list contains the
    // certificate. This works because the callback reads `late` only when a request arrives, long
    // after it was issued below.
    const server = createServer((_, response) => {
      // The list revokes `late` but arrives after 3.5 seconds. A program that answered the service
      // earlier could not know of the revocation.
      setTimeout(() => response.end(issuer.revocationListWith(late, [])), 3500);
    });
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    const { port } = server.address() as AddressInfo;
    const address = `crlDistributionPoints = URI:http://127.0.0.1:${port}/list.crl`;
    const late = issuer.issue({ subject: '/CN=Отозван сегодня', extensions: [...PERSON, address] });
    trustWorld({ issuer, root, ...world });
    // `-nodetach` puts the text into the signature, so the order needs only one file.
    const signer = ['-signer', late.certificateFile, '-inkey', late.keyFile, '-nodetach'];
    const signature = openssl(['cms', '-sign', '-binary', '-outform', 'DER', ...signer], {
      input: Buffer.from('текст'),
    });
    const service = await aPlatform(
      (url) => ({
        operation: [operation],
        props: { extra: {}, files: [{ id: 'x', name: 'x.sig', url: `${url}/s` }] },
      }),
      { '/s': signature },
    );
    await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED, [question]: giveBack });
    server.close();
    // The user's run returned the files unchanged, so the negative verdict has to come from the
    // program's own wait for the list.
    expect(service.heard.at(-1)).toMatchObject({
      params: { [list]: [{ id: 'x', signValid: false }] },
    });
  },
);

// Each case has the parameters, the refusal that the service gets and the words that the user
// gets. A case without a refusal must reach the question about signing.
it('asks for nothing whose results could go nowhere, or over an open way that others could read', async () => {
  const file = (url: string) => ({ id: 1, name: 'a', url: `${url}/a` });
  const isOpenWay = 'plain http: a.example';
  const cases: [(url: string) => object, refusal?: string, told?: string][] = [
    [(url) => ({ extra: {}, files: [file(url)], uploader: 'http://a.example/' }), isOpenWay, 'без защиты'],
    [
      (url) => ({ extra: { token: 't' }, files: [file(url), file('http://a.example')] }),
      isOpenWay,
      'без защиты',
    ],
    [(url) => ({ extra: {}, files: [file(url)], uploader: 'file:///tmp' }), 'kind: file:', 'по адресу file:'],
    [(url) => ({ extra: {}, files: [file(url)], uploader: 'http://127.0.0.1:1/' })],
  ];
  for (const [props, refusal, told] of cases) {
    const service = await aPlatform((url) => ({ operation: ['SIGN'], props: props(url) }), { '/a': 'a' });
    const signAndEncrypt = { resultFiles: [], isCanceled: true };
    const asked = await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED, signAndEncrypt });
    expect(asked.includes('signAndEncrypt')).toBe(!refusal);
    // The accepted order is cancelled by the prepared answer, so it has no refusal to compare.
    if (!refusal) continue;
    const ErrorDescription = expect.stringContaining(refusal) as string;
    expect(service.heard.at(-1)).toMatchObject({ params: { status: 'Canceled', ErrorDescription } });
    expect(notices()).toContain(told);
  }
});

it('tells a service what a signature is worth now, not when its user opened the order yesterday', async () => {
  const { revoked } = testWorld();
  trustWorld(testWorld());
  const signer = ['-signer', revoked.certificateFile, '-inkey', revoked.keyFile, '-nodetach'];
  const signature = openssl(['cms', '-sign', '-binary', '-outform', 'DER', ...signer], {
    input: Buffer.from('текст'),
  });
  const service = await aPlatform(
    (url) => ({ operation: ['VERIFYSIGN'], props: { files: [{ id: 'x', name: 'x.sig', url: `${url}/s` }] } }),
    { '/s': signature },
  );
  const verify = (question: APIParams) => {
    void vi
      .waitUntil(() => filesSent()[0])
      .then(({ files }) => {
        // 86,400,000 milliseconds are one day. The window returns a favourable verdict that is a
        // day old, as if the order had stayed open since then.
        const yesterday = { isValid: true, isValidSign: true, verifyingTime: Date.now() - 86_400_000 };
        // `yesterday` is spread last and replaces the verdict that the worker had sent with the
        // file. The service must still get `signValid: false`, so the worker may not simply pass
        // on what the window returns.
        const resultFiles = files.map(({ id, signProps = [] }) => ({
          id,
          signProps: signProps.map((one) => ({ ...one, ...yesterday })),
        }));
        answerAs(question, { resultFiles, isCanceled: false });
      });
    return undefined;
  };
  await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED, verify });
  expect(service.heard.at(-1)).toMatchObject({ params: { verifySignResults: [{ signValid: false }] } });
});

it('calls a file validly signed only when all its signers are', async () => {
  // Calls the preparation of results directly, without a service. The cast allows an order with
  // just two fields, and the empty path means that there is no resulting file to read.
  const valid = async (...signers: boolean[]) => {
    const result = { id: 'x', path: '', signProps: signers.map((isValid) => ({ isValid })) };
    const [described] = await prepareFilesToSend([result], [], { files: [], isVerification: true } as never);
    return (described!.entry as { signValid?: boolean }).signValid;
  };
  // One invalid signer is enough: `[true, false]` gives false, just like a single invalid signer.
  expect([await valid(true, true), await valid(true, false), await valid(false)]).toEqual([
    true,
    false,
    false,
  ]);
});

// The first file has the very name that the document of `a.txt.sig` needs beside it. If both were
// saved as `a.txt` in one folder, the signature would be checked against the wrong document.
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
  const reasons: unknown[] = [];
  const verify = (question: Parameters<typeof answerAs>[0]) => {
    void vi
      .waitUntil(() => filesSent()[0])
      .then(({ files }) => {
        // Removing `.sig` from a path gives the document beside the signature. The first path has
        // no such ending, so that file is read itself.
        const documents = files.map(({ path }) => readFileSync(path.replace(/\.sig$/, ''), 'utf8'));
        expect(documents).toEqual(['другой', 'подписанный']);
        // Collected here and compared after the command has ended. The file that is no signature
        // must have a reason, and the ordinary document must have none.
        reasons.push(...files.map(({ whyUnchecked }) => whyUnchecked));
        answerAs(question, { resultFiles: [], isCanceled: false });
      });
    return undefined;
  };
  await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED, verify });
  expect(service.heard.at(-1)).toMatchObject({ params: { status: 'Completed' } });
  // The service has sent a file that is no signature.
  expect(reasons).toEqual([undefined, 'В файле нет подписи, или она повреждена']);
});

it('waits for no file of a service before it asks for the next, and names them in their order', async () => {
  let first: ServerResponse | undefined;
  const service = await aService(({ url, method }, response) => {
    // Keeps the response without writing to it. If the program waited for this file before asking
    // for the next, `/second` would never be requested and the test would time out.
    if (url === '/first') return void (first = response);
    if (url === '/second') {
      response.end('второй');
      // The first file is finished 100 ms after the second, so the order of arrival is the reverse
      // of the order in the request.
      setTimeout(() => first!.end('первый'), 100);
      return undefined;
    }
    const files = ['first', 'second'].map((id) => ({ id, name: 'акт.txt', url: `${service.url}/${id}` }));
    return method?.endsWith('.parameters') ? { result: { operation: ['SIGN'], props: { files } } } : {};
  });
  await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED, signAndEncrypt: giveBack });
  // The first file gets the plain name although it arrives last. Names are given by position in
  // the order, so they do not depend on the speed of the network.
  const names = filesSent()[0]!.files.map(({ path }) => path.split('/').at(-1));
  expect(names).toEqual(['акт.txt', 'акт(1).txt']);
  const { directResults } = service.heard.at(-1)!.params as { directResults: { id: string; out: string }[] };
  expect(directResults.map(({ id, out }) => [id, Buffer.from(out, 'base64').toString()])).toEqual([
    ['first', 'первый'],
    ['second', 'второй'],
  ]);
});

// Sixteen files are offered at once, and the service answers 503 as soon as more than six requests
// are open. A single excess request would therefore cost a file.
it('asks one server for no more files at a time than browsers do', async () => {
  let busy = 0;
  const service = await aService(({ url, method }, response) => {
    if (url.startsWith('/file')) {
      // The status is decided on arrival, but the response ends 50 ms later, so requests overlap
      // and `busy` counts them. The seventh simultaneous request would raise it to 7 and get 503.
      const { statusCode } = response.writeHead(++busy > 6 ? 503 : 200);
      setTimeout(() => {
        busy--;
        response.end(`${statusCode}`);
      }, 50);
      return undefined;
    }
    const files = Array.from({ length: 16 }, (_, id) => ({
      id,
      name: `${id}`,
      url: `${service.url}/file${id}`,
    }));
    return method?.endsWith('.parameters') ? { result: { operation: ['SIGN'], props: { files } } } : {};
  });
  // Only used if a download was refused: the command then ends and the count below shows the
  // failure.
  const missingFiles = { isCanceled: true };
  await open(`quorvex://signandencrypt/${service.url}`, {
    access: ALLOWED,
    signAndEncrypt: giveBack,
    missingFiles,
  });
  // All sixteen files arrived, so the limit was kept throughout and the waiting files were still
  // fetched.
  expect(filesSent()[0]?.files).toHaveLength(16);
});

it('says what is wrong with an order', async () => {
  // A web service cannot have a file of the user's disk loaded, so an order with only this file is
  // well formed but yields nothing.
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
    // Leaves out the request for parameters. Each faulty order must lead to exactly one answer,
    // with exactly this description.
    const answers = service.heard.filter(({ params }) => params);
    expect(answers).toMatchObject([{ params: { status: 'Canceled', ErrorDescription } }]);
  }
});

it('blames no service for a fault of the disk on which its files are saved', async () => {
  const service = await aService(({ method, params }, response) => {
    const files = [{ id: 1, name: 'a', url: `${service.url}/a` }];
    if (method) return params ? {} : { result: { operation: ['SIGN'], props: { files } } };
    // Removes the folder after the order was accepted and just before the file arrives. The
    // service answers correctly, and only saving fails.
    rmSync(DOWNLOADS, { recursive: true });
    response.end('a');
    return undefined;
  });
  await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED });
  expect(notices()).toContain('Не удалось получить ни одного файла. Файл или папка не найдены');
  // The notice names the fault of the disk and does not advise opening the link again or turning
  // to support, as neither would help.
  expect(notices()).not.toMatch(/поддержку|Откройте ссылку/);
});

it('asks nobody to sign an archive without files', async () => {
  const order = (url: string) => ({ operation: ['SIGN'], props: { archive: { url: `${url}/zip` } } });
  // A ZIP archive without files consists only of its end record: the four-byte signature and
  // zeros, 22 bytes in all. It is a valid archive, so this tests an empty one and not a damaged
  // one.
  const service = await aPlatform(order, { '/zip': 'PK\x05\x06'.padEnd(22, '\0') });
  await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED });
  const ErrorDescription = 'Archive with files for operations is empty';
  expect(service.heard.at(-1)).toMatchObject({ params: { status: 'Canceled', ErrorDescription } });
  // Takes the last notice, because earlier messages of the same type may concern other things.
  const notice = sent.findLast(({ type }) => type === 'commonPush');
  expect(JSON.stringify(notice)).toContain('В архиве веб-сервиса нет ни одного файла');
});

it('tells a service that its user does not want it, also while a file of it keeps silent', async () => {
  const service = await aPlatform((url) => ({
    operation: ['SIGN'],
    props: { files: [{ id: '1', name: 'a', url: `${url}/silence` }] },
  }));
  const before = readdirSync(DOWNLOADS);
  // A plain object is answered without waiting for files, which is needed here because the only
  // file never arrives.
  const signAndEncrypt = { resultFiles: [], isCanceled: true };
  await open(`quorvex://signandencrypt/${service.url}`, { access: ALLOWED, signAndEncrypt });
  // The cancellation names the step that would have returned the results, not the request for
  // parameters, and it is the only message.
  expect(service.heard.filter(({ params }) => params)).toMatchObject([
    { method: 'signAndEncrypt.outDirectResults', params: { ErrorDescription: 'Operation canceled' } },
  ]);
  // The downloaded files are deleted.
  await expect.poll(() => readdirSync(DOWNLOADS)).toEqual(before);
});

// Runs the same local order twice: first with a folder for the results, then with a path where
// nothing can be written.
it('takes the files of a local caller where they lie, and writes each result into a file', async () => {
  const folder = join(homedir(), 'заказ');
  mkdirSync(folder);
  writeFileSync(join(folder, 'a.txt'), 'a');
  // The id contains a slash, which cannot be part of a file name. The result file uses "a-b" for
  // it, while the JSON inside keeps "a/b".
  const props = {
    extra: {},
    files: [{ id: 'a/b', name: 'a.txt', url: `file://${folder}/a.txt` }],
    localResultParams: { savePath: `file://${folder}`, saveResultsSeparately: true },
  };
  const order = JSON.stringify({ id: '7', result: { operation: ['SIGN'], props } });
  writeFileSync(join(folder, 'order.json'), order);
  // The link names a file, so `readParameters` reads the order from it and takes the id "7" from
  // there. No answer for "access" is prepared.
  const command = `quorvex://signandencrypt/file://${folder}/order.json`;
  await open(command, { signAndEncrypt: giveBack }, true);
  // Unlike a download, the file belongs to the caller and must still exist after the command.
  expect(existsSync(join(folder, 'a.txt'))).toBe(true);
  // The "7" in the file name is the id of the order, and `YQ==` is "a" in Base64.
  expect(JSON.parse(readFileSync(join(folder, 'direct-result-7-a-b.json'), 'utf8'))).toEqual({
    jsonrpc: '2.0',
    method: 'signAndEncrypt.outDirectResults',
    params: { id: '7', status: 'Completed', directResults: [{ id: 'a/b', out: 'YQ==' }] },
  });
  expect(isWindowLeft()).toBe(false);

  // `$&` repeats the matched text, so `/a.txt` is added to `savePath`. The path now leads through
  // a regular file as if it were a folder, which the system refuses with ENOTDIR.
  writeFileSync(join(folder, 'order.json'), order.replace(`"savePath":"file://${folder}`, '$&/a.txt'));
  await open(command, { signAndEncrypt: giveBack }, true);
  expect(notices()).toContain('ENOTDIR: ');
  // The doubled backslash matches the escaped line break in the JSON text of `notices`. The title
  // tells the user where the files can be found after the failed save.
  expect(notices()).toContain(`Результаты не сохранены.\\nФайлы лежат в папке ${folder}`);
  expect(isWindowLeft()).toBe(true);
});
