import { type ChildProcess, execFileSync, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { connect, createServer, type AddressInfo } from 'node:net';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openssl, TestAuthority, testWorld } from '../../platform/crypto/test/openssl';
import { enclose, signXml } from '../../platform/documents/test/signXml';
import {
  aServerCertificate,
  aService,
  authority,
  type Heard,
} from '../../src/backend/webApi/service.fixture';
import { getOwnCertificate } from './ownCertificate';
import { askMain } from './requests';
import { seeNotice } from './seeNotice';
import { waitFor, Workstation } from './workstation';

const station = new Workstation();
let page: Page;
beforeAll(async () => {
  page = await station.start();
  await getOwnCertificate(station, page, 'Мария Ёлкина');
});
afterAll(() => station.end());

/**
 * The name must match exactly, and in contrast to `seen` hidden elements are not filtered out. The
 * roles already pass over what is hidden from assistive technology.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const heading = (name: string) => page.getByRole('heading', { level: 1, name }).waitFor();
/** Only visible text, because hidden tabs may contain the same. */
const seen = (text: string) => page.getByText(text).filter({ visible: true });
/** Waits until a file of a service is downloaded. The list shows the name before that, but the size only then. */
const comes = (name: string) =>
  page
    .getByRole('row')
    .filter({ hasText: name, visible: true })
    .getByText(/^\d+(\.\d+)? K?B$/)
    .waitFor();
const asksForAccess = () => page.getByRole('dialog').getByText('запрашивает доступ к').waitFor();

/** Starts a web service that returns commands by their id, and files by their name. */
async function aPlatform(
  files: Readonly<Record<string, string | Uint8Array>> = {},
  /** Handles results instead of accepting them at once. */
  take?: (response: ServerResponse) => void,
) {
  const orders: Record<string, object> = {};
  const service = await aService(({ url, method, id, params }: Heard, response) => {
    // A request with `params` is an answer from the program, one with just a `method` asks for the
    // order, and one with neither downloads a file. With `take`, the response stays open until the
    // caller ends it.
    if (params && take) return void take(response);
    if (method) return params ? {} : { id, result: orders[id!] };
    const name = decodeURIComponent(url.slice(1));
    if (name in files) response.end(files[name]);
    else response.writeHead(404).end('Нет такого файла');
    return undefined;
  });
  // The id may stand beside `params` or within them. The list is computed from `heard` at each
  // call, so that it can be polled.
  const answers = (id: string) =>
    service.heard.filter((one) => one.params && (one.id ?? one.params.id) === id);
  return {
    ...service,
    answers,
    files: Object.keys(files).map((name) => ({
      id: name,
      name,
      url: `${service.url}/${encodeURIComponent(name)}`,
    })),
    /** Stores a command and returns the link that starts it. `answerTo` waits for the program's answer. */
    order: (command: string, id: string, result: object): string => {
      orders[id] = result;
      // The id is encoded because tests use ids such as `../../a`, whose characters would
      // otherwise alter the link.
      return `quorvex://${command}/${service.url}/rpc?id=${encodeURIComponent(id)}`;
    },
    // Resolves to the first answer with this id. A test that uses an id twice has to read
    // `answers` for the second one.
    answerTo: async (id: string): Promise<Record<string, unknown>> =>
      (await waitFor(() => answers(id)[0], `the answer to ${id}`)).params,
  };
}

const open = (address: string): ChildProcess => station.launch([address]);

async function chooseSigner(): Promise<void> {
  await page.getByPlaceholder('Выбрать сертификаты').filter({ visible: true }).fill('Ёлкина');
  await page.getByRole('option').filter({ hasText: 'Ёлкина' }).click();
}

interface Result {
  readonly id: string;
  readonly out: string;
  readonly signValid: boolean;
}

/** Verifies a signature with openssl and returns the signed document. */
function signedContent({ out }: Pick<Result, 'out'>): Buffer {
  // Each call overwrites the same file. That does no harm when several results are checked
  // together, because writing and verifying happen without an `await` between them.
  const path = join(station.home, 'signature');
  writeFileSync(path, Buffer.from(out, 'base64'));
  const { root, issuer } = testWorld();
  // openssl trusts just the test root, and the issuer's certificate fills the gap between it and
  // the signer. Without `-purpose any`, openssl would demand a certificate that is meant for
  // signing mail.
  const chain = ['-CAfile', root.certificateFile, '-certfile', issuer.certificateFile, '-purpose', 'any'];
  return openssl(['cms', '-verify', '-binary', '-inform', 'DER', '-in', path, ...chain]);
}

it('signs the files of a web service that the user allows, and gives them back to it alone', async () => {
  const pdf = await PDFDocument.create();
  pdf.addPage();
  const bytes = await pdf.save();
  const platform = await aPlatform({ 'договор.pdf': bytes, 'акт.pdf': bytes });
  const props = { extra: { signEncoding: true }, files: platform.files };
  const order = (id: string) => platform.order('signandencrypt', id, { operation: ['SIGN'], props });

  const middle = await page.evaluate(() => [innerWidth / 2, innerHeight / 2] as const);
  // The pointer rests in the middle of the window before the dialog opens, so the press below
  // lands where the dialog appears.
  await page.mouse.move(...middle);
  // Open the link as a browser does: the program has registered itself for these links. `xdg-open` needs a DISPLAY. No
  // display has this number, or else the second start would replace the running program, which has no screen.
  const env = { ...station.env, DISPLAY: ':9999', DBUS_SESSION_BUS_ADDRESS: 'disabled:' };
  expect(spawnSync('/usr/bin/xdg-open', [order('a42')], { env, encoding: 'utf8' })).toMatchObject({
    status: 0,
  });
  await asksForAccess();
  // A click right after the dialog has appeared was meant for the page below. It must not close the dialog, even if it is long.
  await page.mouse.down();
  await page.waitForTimeout(600);
  await page.mouse.up();
  // Before the user consents, the service must not receive a single request, not even the one for
  // the order.
  expect(platform.heard).toEqual([]);
  await press('Сохранить');
  for (const { name } of platform.files) await comes(name);
  await chooseSigner();
  await press('Настройки операций');
  // Printed stamps are drawn before any file is signed. The user closes the window during that time.
  await page.getByRole('checkbox', { name: 'Добавить печатную форму' }).click();
  await press('Выполнить');
  // The user leaves the tab and closes the window as soon as the work has started. The service must still get its files.
  await page.getByRole('button', { name: 'Подтверждаю' }).evaluate((button) => {
    // The observer runs inside the page and reacts as soon as the result page appears, sooner than
    // separate calls from the test could. It disconnects first, since its own clicks change the
    // page again.
    const leave = new MutationObserver(() => {
      if (!document.querySelector('main[data-route^="/processResult"]')) return;
      leave.disconnect();
      document.querySelector<HTMLElement>('[role=tab]')!.click();
      document.querySelector<HTMLElement>('[aria-label="Закрыть окно"]')!.click();
    });
    // Observation begins before the click, or else the change of page could slip by unnoticed.
    leave.observe(document.body, { childList: true, subtree: true });
    (button as HTMLElement).click();
  });
  const { status, directResults } = await platform.answerTo('a42');
  const results = directResults as Result[];
  expect([status, results.map(({ id, signValid }) => [id, signValid])]).toEqual([
    'Completed',
    [
      ['договор.pdf', true],
      ['акт.pdf', true],
    ],
  ]);
  for (const result of results) expect(signedContent(result).equals(bytes)).toBe(true);

  // The second command does not ask for access again. The service is told when the user cancels it.
  open(order('a43'));
  // A new tab ignores clicks for a moment, because they may be meant for the same button of the previous tab.
  const taker = await page.waitForFunction(
    () => {
      const button = [...document.querySelectorAll('button')].find((one) => one.textContent === 'Выполнить');
      // Without the button, the empty rectangle has width 0 and polling goes on with the next
      // frame. Once the button is there, the result is the tag of whatever lies on top at its
      // centre.
      const { x, y, width, height } = button?.getBoundingClientRect() ?? new DOMRect();
      return width > 0 && document.elementFromPoint(x + width / 2, y + height / 2)?.tagName;
    },
    undefined,
    { polling: 'raf' },
  );
  // Something other than the button must receive a click at that place in the first frame in which
  // the button is laid out.
  expect(await taker.jsonValue()).not.toBe('BUTTON');
  await seen('акт.pdf').waitFor();
  await press('Отменить');
  expect(await platform.answerTo('a43')).toMatchObject({ ErrorDescription: 'Operation canceled' });

  // The permission was given while the service showed another certificate. With a new one at the
  // same address, the user must be asked again.
  platform.changeCertificate(aServerCertificate());
  const before = platform.heard.length;
  open(order('a44'));
  await asksForAccess();
  expect(platform.heard).toHaveLength(before);
  await press('Отменить');
  expect(await platform.answerTo('a44')).toMatchObject({ ErrorDescription: 'Access denied' });
  // One answer each for `a42`, `a43` and `a44`: a refusal is reported to the service too, but
  // nothing is sent twice.
  expect(platform.heard.filter(({ params }) => params)).toHaveLength(3);
});

it('packs and encrypts for whom a service names, and checks what others have signed', async () => {
  const { ivan, issuer } = testWorld();
  const signed = join(station.home, 'подписанный.txt');
  writeFileSync(signed, 'Текст');
  const signer = [
    '-signer',
    ivan.certificateFile,
    '-inkey',
    ivan.keyFile,
    '-certfile',
    issuer.certificateFile,
  ];
  const signature = openssl([
    'cms',
    '-sign',
    '-nodetach',
    '-binary',
    '-outform',
    'DER',
    '-in',
    signed,
    ...signer,
  ]);
  const platform = await aPlatform({
    'один.txt': 'Один',
    'два.txt': 'Два',
    'подписанный.txt.sig': signature,
  });
  const [one, two, toCheck] = platform.files;

  const encryptCertificates = [Buffer.from(ivan.certificate).toString('base64')];
  const props = { extra: { encryptEncoding: true, encryptCertificates }, files: [one, two] };
  open(platform.order('signandencrypt', 'enc', { operation: ['ARCHIVE', 'ENCRYPT'], props }));
  await asksForAccess();
  await press('Сохранить');
  for (const { name } of [one!, two!]) await comes(name);
  await seen('Иванов Иван').waitFor();
  await press('Выполнить');
  const { directResults } = await platform.answerTo('enc');
  // Two files went in, but archiving comes before encrypting, so a single result must come out.
  const [{ out }, ...others] = directResults as [Result];
  expect(others).toEqual([]);
  const encrypted = join(station.home, 'encrypted');
  writeFileSync(encrypted, Buffer.from(out, 'base64'));
  const key = ['-recip', ivan.certificateFile, '-inkey', ivan.keyFile];
  const archive = join(station.home, 'открытый.zip');
  openssl(['cms', '-decrypt', '-binary', '-inform', 'DER', '-in', encrypted, '-out', archive, ...key]);
  // `-Z1` prints one bare name per line. The names are sorted because their order in the archive
  // does not matter.
  const names = execFileSync('unzip', ['-Z1', archive], { encoding: 'utf8' }).trim().split('\n');
  expect(names.toSorted()).toEqual(['два.txt', 'один.txt']);

  // The signature contains its document. The other document that the service names must be ignored.
  const pair = { ...toCheck, urlDetached: one!.url };
  open(platform.order('signandencrypt', 'check', { operation: ['VERIFYSIGN'], props: { files: [pair] } }));
  // No access dialog is expected here, because the same service was allowed during the previous
  // order.
  await heading(`Проверка и расшифрование - ${platform.url}`);
  await page.getByRole('row').getByText('Подпись действительна').filter({ visible: true }).waitFor();
  await page.getByRole('row').filter({ hasText: toCheck!.name, visible: true }).dblclick();
  const opened = await waitFor(() => station.opened().at(-1), 'the signed document');
  expect(readFileSync(opened, 'utf8')).toBe('Текст');
  await press('Отправить');
  expect(await platform.answerTo('check')).toMatchObject({
    status: 'Completed',
    verifySignResults: [
      {
        id: toCheck!.id,
        signValid: true,
        signers: [{ signerCertificate: { subjectFriendlyName: 'Иванов Иван' } }],
      },
    ],
  });
});

it('takes certificates in, hands some over, makes a request and tells about the computer', async () => {
  const platform = await aPlatform();
  const certificateBase64 = Buffer.from(testWorld().anna512.certificate).toString('base64');
  // `word` is the command in the link. The default suits the certificate orders, while requests
  // and diagnostics pass their own.
  const command = (id: string, operation: unknown, props = {}, word = 'certificates') =>
    open(platform.order(word, id, { operation, props }));

  command('in', 'import', { certificateBase64 });
  await asksForAccess();
  await press('Сохранить');
  await heading(`Импорт сертификата - ${platform.url}`);
  await page.getByRole('img', { name: 'Действителен', exact: true }).waitFor();
  await press('Выполнить');
  expect(await platform.answerTo('in')).toEqual({ id: 'in', status: 'Completed' });

  command('out', 'export', { store: ['AddressBook'] });
  await page.getByText('Анна Петрова').click();
  await page.keyboard.press('Escape');
  await press('Выполнить');
  // The exported certificate must equal the imported one character for character, which shows that
  // the import above reached the address book.
  expect(await platform.answerTo('out')).toMatchObject({ certificates: [{ certificateBase64 }] });

  command('show', 'information', { certificateBase64 });
  await heading(`Информация о сертификате - ${platform.url}`);
  await page.keyboard.press('Control+w');
  // Closing the tab counts as completion here, since the user had nothing to do but look. For
  // orders that expect a result, closing means "Canceled".
  expect(await platform.answerTo('show')).toEqual({ id: 'show', status: 'Completed' });

  // If the user is typing when the form opens, their Enter key must not submit it.
  const RDN = [{ Oid: '2.5.4.3', Name: 'CN', LocalizedName: 'Имя' }];
  command('typed', '', { templateType: 'JSONTemplate', template: { RDN, Extensions: {} } }, 'certrequests');
  await heading(`Запрос на сертификат - ${platform.url}`);
  await page.keyboard.type('Ivan');
  // Text from an input method comes without key events.
  await page.keyboard.insertText('Иван');
  await page.keyboard.press('Enter');
  // If Enter had submitted the form, the answer would carry a request. The status "Canceled" shows
  // that the order was still open when the tab was closed.
  await page.keyboard.press('Control+w');
  expect(await platform.answerTo('typed')).toMatchObject({ status: 'Canceled' });

  command('request', '', { template: { certificateBase64 } }, 'certrequests');
  await heading(`Запрос на сертификат - ${platform.url}`);
  await press('Сохранить');
  const { certificaterequestBase64 } = await platform.answerTo('request');
  // `-nameopt utf8` makes openssl print Cyrillic letters as they are, where it would otherwise
  // escape them.
  const made = openssl(['x509', '-inform', 'DER', '-noout', '-subject', '-nameopt', 'utf8'], {
    input: Buffer.from(certificaterequestBase64 as string, 'base64'),
  });
  expect(made.toString()).toContain('Анна Петрова');

  command('about', ['VERSIONS'], {}, 'diagnostics');
  await press('Разрешить');
  expect(await platform.answerTo('about')).toMatchObject({
    VERSIONS: { quorvex: expect.any(String) as string },
  });
});

it('keeps two services with the same id apart, whatever the id is', async () => {
  // Both files have the same name, so just their contents tell whether an order was mixed up with
  // the other one.
  const platforms = [await aPlatform({ 'файл.txt': 'первой' }), await aPlatform({ 'файл.txt': 'второй' })];
  // The ids are an ordinary one, one that would lead out of a folder if it were used as a path,
  // and one that is far too long for a file name.
  for (const id of ['a42', '../../a', 'x'.repeat(100_000)]) {
    for (const { order, files } of platforms) {
      const props = { extra: { signEncoding: true }, files };
      open(order('signandencrypt', id, { operation: ['SIGN'], props }));
    }
    for (const _ of platforms) {
      // Both services are new in the first round and are remembered afterwards, so two dialogs
      // appear for `a42` and none for the other ids.
      if (id === 'a42') {
        await asksForAccess();
        await press('Сохранить');
      }
    }
    const tabs = page.getByRole('tab', { name: 'Подпись и шифрование' });
    await tabs.nth(1).waitFor();
    for (const count of [1, 2]) {
      // Which service owns the last tab is left open. The loop therefore counts the answers to
      // both: one after the first pass, two after the second.
      await tabs.last().click();
      await comes('файл.txt');
      await chooseSigner();
      await press('Выполнить');
      await press('Подтверждаю');
      await waitFor(() => platforms.flatMap(({ answers }) => answers(id)).length === count, 'an answer');
    }
    const contents = platforms.map(async ({ answerTo }) => {
      const { directResults } = await answerTo(id);
      return signedContent((directResults as [Result])[0]).toString();
    });
    expect(await Promise.all(contents)).toEqual(['первой', 'второй']);
  }
});

it('signs what its user has read, though the page orders something else by the same link', async () => {
  const documents: Record<string, string> = { 'платёж.txt': 'Плачу 100 рублей' };
  const taken: ServerResponse[] = [];
  // The responses are collected instead of ended, so the service seems to hesitate until the test
  // replies.
  const platform = await aPlatform(documents, (response) => void taken.push(response));
  const props = { extra: { signEncoding: true }, files: platform.files };
  const link = platform.order('signandencrypt', 'pay', { operation: ['SIGN'], props });
  const tabs = page.getByRole('tab', { name: 'Подпись и шифрование' });
  open(link);
  await asksForAccess();
  await press('Сохранить');
  await comes('платёж.txt');

  // From now on the service offers 900 roubles under the same address. The program has already
  // shown the user the text with 100, and that one must be signed.
  documents['платёж.txt'] = 'Плачу 900 рублей';
  await page.getByRole('tab').first().click();
  // Opening the link again must lead back to the existing tab from the other one, instead of
  // starting the order anew.
  open(link);
  await heading(`Подпись и шифрование - ${platform.url}`);
  await chooseSigner();
  await press('Выполнить');
  await press('Подтверждаю');
  await waitFor(() => taken.length === 1, 'the result');
  await tabs.waitFor({ state: 'detached' });
  // The service has not accepted the result yet, so the program asks before it quits.
  await press('Меню');
  await press('Выход');
  await press('Подождать');
  open(link);
  await seeNotice(page, 'ещё не подтвердил получение');
  // An empty JSON object is enough as an acceptance, and it ends the wait that the earlier notice
  // spoke of.
  taken[0]!.end('{}');
  await seeNotice(page, 'принял ответ');
  const { status, directResults } = await platform.answerTo('pay');
  expect(status).toBe('Completed');
  expect(signedContent((directResults as [Result])[0]).toString()).toBe('Плачу 100 рублей');
  await tabs.waitFor({ state: 'detached' });
  // Three openings of the link caused one request for the order, one download, which has no method
  // and so appears as `undefined`, and one result.
  expect(platform.methods()).toEqual([
    'signAndEncrypt.parameters',
    undefined,
    'signAndEncrypt.outDirectResults',
  ]);
});

it('checks a signature against the document of its own order, and XML too', async () => {
  const { ivan, issuer } = testWorld();
  const signer = [
    '-signer',
    ivan.certificateFile,
    '-inkey',
    ivan.keyFile,
    '-certfile',
    issuer.certificateFile,
  ];
  // Without `-nodetach` the signature leaves out the text, so the verdict depends on which
  // document the program puts beside it.
  const signature = openssl(['cms', '-sign', '-binary', '-outform', 'DER', ...signer], {
    input: Buffer.from('Сто рублей'),
  });
  const xml = '<Договор>Сто рублей</Договор>';
  const files: Record<string, string | Uint8Array> = {
    'док.txt.sig': signature,
    'док.txt': 'Сто рублей',
    'договор.xml': enclose(xml, signXml(xml, ivan)),
    'просто.xml': xml,
  };
  const platform = await aPlatform(files);
  // Every call uses the id `same` and takes the files as they are at that time, so the second
  // order differs from the first in content alone.
  const order = () =>
    open(
      platform.order('signandencrypt', 'same', {
        operation: ['VERIFYSIGN'],
        props: { files: platform.files },
      }),
    );
  const verdict = (name: string, text: string) =>
    page.getByRole('row').filter({ hasText: name, visible: true }).getByText(text).waitFor();
  order();
  await asksForAccess();
  await press('Сохранить');
  await verdict('док.txt.sig', 'Подпись действительна');
  await verdict('договор.xml', 'Подпись действительна');
  await page.getByRole('row').filter({ hasText: 'док.txt.sig', visible: true }).click();
  const details = page.getByRole('button', { name: 'Подробно' }).filter({ visible: true });
  await details.click();
  await seen('Проверяемые файлы').waitFor();
  // The document comes from the order, so the user is not offered another one. The panel has been
  // awaited before, otherwise a count of 0 would prove nothing.
  expect(await page.getByRole('button', { name: 'Заменить документ' }).count()).toBe(0);
  await details.click();
  await press('Отменить');
  expect(await platform.answerTo('same')).toMatchObject({ status: 'Canceled' });

  // The same name and address now deliver a different text. A copy kept from the cancelled order
  // would wrongly make the signature valid.
  files['док.txt'] = 'Девятьсот рублей';
  order();
  await verdict('док.txt.sig', 'Подпись недействительна');
  await verdict('договор.xml', 'Подпись действительна');
  await press('Отправить');
  // The first answer with this id is the cancellation from above, so the verdicts are the second
  // one.
  await waitFor(() => platform.answers('same').length === 2, 'the verdicts');
  const { status, verifySignResults } = platform.answers('same')[1]!.params;
  // Files without a signature are listed as well, but `signValid` is absent for them instead of
  // false.
  expect([status, (verifySignResults as Result[]).map(({ id, signValid }) => [id, signValid])]).toEqual([
    'Completed',
    [
      ['док.txt.sig', false],
      ['док.txt', undefined],
      ['договор.xml', true],
      ['просто.xml', undefined],
    ],
  ]);
});

it('is not deceived by a relay that shows one certificate and leads to another server', async () => {
  const path = join(station.home, 'root.cer');
  // With this root imported, the certificates of the ordinary test services count as valid. The
  // forger's root stays unknown to the program.
  writeFileSync(path, authority.certificate);
  expect(await askMain(page, 'importCertificate', { path, store: 'ROOT' })).toMatchObject({ success: true });
  const genuine = await aPlatform();
  const forger = new TestAuthority({ subject: '/CN=Подделка', key: 'ec' });
  const forged = await aService(() => ({}), aServerCertificate(undefined, forger));
  let connections = 0;
  const relay = createServer((socket) => {
    // The first connection reaches the server with the forged certificate, and later ones reach
    // the genuine server. A program that looked at the certificate again over a new connection
    // would see a valid one, so the verdict must stem from the first.
    const { url } = connections++ === 0 ? forged : genuine;
    const onward = connect(Number(new URL(url).port), '127.0.0.1');
    socket
      .on('error', () => undefined)
      .pipe(onward.on('error', () => undefined))
      .pipe(socket);
  });
  await new Promise<void>((resolve) => relay.listen(0, '127.0.0.1', resolve));
  const { port } = relay.address() as AddressInfo;
  for (const [url, verdict] of [
    [`https://127.0.0.1:${port}`, 'Сертификат ресурса недействителен'],
    [genuine.url, 'Сертификат ресурса действителен'],
  ]) {
    open(`quorvex://diagnostics/${url}/`);
    await page.getByRole('dialog').filter({ hasText: url }).getByText(verdict!).waitFor();
    await press('Отменить');
  }
  relay.close();
});

it('says how an order has ended that was not done, to the service and to the user', async () => {
  const sign = async () => {
    await chooseSigner();
    await press('Выполнить');
    await press('Подтверждаю');
  };
  const orderOf = ({ order, files, url }: Awaited<ReturnType<typeof aPlatform>>, id: string) => {
    // No file is stored under `missing`, so the service replies with 404 and the order can be
    // fulfilled only in part.
    const missing = { id: 'акт', name: 'акт.txt', url: `${url}/missing` };
    return order('signandencrypt', id, {
      operation: ['SIGN'],
      props: { extra: {}, files: [...files, missing] },
    });
  };

  const refusing = await aPlatform({ 'первый.txt': 'Текст' }, (response) => response.writeHead(500).end());
  open(orderOf(refusing, 'refused'));
  await asksForAccess();
  await press('Сохранить');
  await page.getByRole('dialog').getByText('акт.txt').waitFor();
  await press('Продолжить');
  await sign();
  await seeNotice(page, `Сервис ${new URL(refusing.url).host} не принял ответ (500)`);
  // The answer lists the missing file too, with `out` set to null, and the status for the whole is
  // "Error". The service has recorded this answer although it replied with 500.
  expect(await refusing.answerTo('refused')).toMatchObject({
    status: 'Error',
    directResults: [
      { id: 'первый.txt', signValid: true },
      { id: 'акт', out: null },
    ],
  });

  // A redirect to a login page is not an acceptance, even though the request itself went through.
  const closed = await aPlatform({ 'второй.txt': 'Текст' }, (response) =>
    response.writeHead(302, { location: '/login' }).end(),
  );
  open(orderOf(closed, 'login'));
  await asksForAccess();
  await press('Сохранить');
  await press('Продолжить');
  await sign();
  await seeNotice(page, 'направил на другую страницу (302)');
  // What the services did not take must remain with the user, in the documents folder.
  const kept = readdirSync(join(station.data, 'Documents'));
  expect(kept).toEqual(expect.arrayContaining(['первый.txt.sig', 'второй.txt.sig']));

  const stranger = await aPlatform({ 'чужой.txt': 'Текст' });
  const leading = await aService(({ params }: Heard, response) => {
    if (params) return {};
    response.writeHead(302, { location: stranger.url }).end();
    return undefined;
  });
  open(`quorvex://signandencrypt/${leading.url}/?id=away`);
  await asksForAccess();
  await press('Сохранить');
  await seeNotice(page, 'ответ оттуда не принимается');
  // The redirect must not be followed: the other server gets no request, and the order is not
  // taken from there.
  expect(stranger.heard).toEqual([]);
  for (const { heard } of [refusing, closed, leading]) {
    // Polling allows for an answer that is still on its way. There must be one per service, so a
    // refused answer is not sent again.
    await expect.poll(() => heard.filter(({ params }) => params)).toHaveLength(1);
  }
});

it('serves an order that stands in a file on this computer', async () => {
  const folder = join(station.home, 'итоги');
  mkdirSync(folder);
  const document = join(station.home, 'местный.txt');
  writeFileSync(document, 'Текст');
  const file = { id: 7, name: 'местный.txt', url: `file://${document}` };
  // In place of a web address, `uploader` names the folder that the result is written to.
  const props = { extra: { signEncoding: true }, files: [file], uploader: `file://${folder}` };
  const order = join(station.home, 'заказ.json');
  writeFileSync(order, JSON.stringify({ id: 'l1', result: { operation: ['SIGN'], props } }));
  open(`quorvex://signandencrypt/file://${order}`);
  await press('Разрешить');
  await comes('местный.txt');
  await chooseSigner();
  await press('Выполнить');
  await press('Подтверждаю');
  const written = join(folder, 'direct-result-l1.json');
  // A missing file and an empty one both give an empty string, so waiting goes on until there is
  // text to parse.
  const text = await waitFor(() => (existsSync(written) ? readFileSync(written, 'utf8') : ''), 'the result');
  const { params } = JSON.parse(text) as { params: { directResults: [Result] } };
  // The id 7 must come back as a number, not as the string "7".
  expect(params).toMatchObject({
    id: 'l1',
    status: 'Completed',
    directResults: [{ id: 7, signValid: true }],
  });
  expect(signedContent(params.directResults[0]).toString()).toBe('Текст');
});

it('answers an order once, however it ends', async () => {
  const platform = await aPlatform({ 'файл.txt': 'Текст' });
  // Every order goes to the same service, so access is asked for just once, at the first of them.
  const order = (id: string, files: readonly object[] = platform.files) =>
    open(platform.order('signandencrypt', id, { operation: ['SIGN'], props: { extra: {}, files } }));
  const isRefused = async (id: string, ErrorDescription: string) => {
    expect(await platform.answerTo(id)).toMatchObject({ status: 'Canceled', ErrorDescription });
    // The tab of the command is closed, too.
    await page.getByText('Подпись и шифрование -').waitFor({ state: 'detached' });
  };
  order('tab');
  await asksForAccess();
  await press('Сохранить');
  await seen('файл.txt').waitFor();
  await page.keyboard.press('Control+w');
  await isRefused('tab', 'Operation canceled');

  // A web service must not reach files on this computer. Its only file fails to load, so the order
  // ends without any action of the user.
  order('nothing', [{ id: 1, name: 'файл.txt', url: 'file:///etc/passwd' }]);
  await isRefused('nothing', 'Files for operation are not loaded');

  order('window');
  await seen('файл.txt').waitFor();
  await press('Закрыть окно');
  await isRefused('window', 'App closed');

  order('worker');
  await seen('файл.txt').waitFor();
  process.kill(station.worker('Backend'), 'SIGKILL');
  await isRefused('worker', 'App closed');

  // The killed worker is replaced, and the next step needs the process id of the new one.
  const worker = await waitFor(() => station.worker('Backend'), 'the next worker');
  // A stopped worker cannot begin the order. The second start still exits after handing over its
  // link, so the order is known to the program when the worker is killed, which also works on a
  // stopped process.
  process.kill(worker, 'SIGSTOP');
  const started = open(platform.order('signandencrypt', 'unbegun', {}));
  await new Promise((resolve) => started.once('exit', resolve));
  process.kill(worker, 'SIGKILL');
  await isRefused('unbegun', 'App closed');

  // The worker dies while it connects to the service to send the answer.
  let isDeadly = false;
  const relay = createServer((socket) => {
    // The flag is cleared at once, so just one connection costs a worker its life and a further
    // attempt gets through.
    if (isDeadly) process.kill(station.worker('Backend'), 'SIGKILL');
    isDeadly = false;
    const onward = connect(Number(new URL(platform.url).port), '127.0.0.1');
    for (const [from, to] of [
      [socket, onward],
      [onward, socket],
    ] as const) {
      // An error on one side closes the other, so that no half of a connection stays open.
      from.on('error', () => to.destroy()).pipe(to);
    }
  }).listen(0, '127.0.0.1');
  await once(relay, 'listening');
  const certificateBase64 = Buffer.from(testWorld().anna512.certificate).toString('base64');
  const told = platform.order('certificates', 'told', { operation: 'import', props: { certificateBase64 } });
  // The relay has another port than the service, so for the program this is a new address and it
  // asks for access again.
  open(told.replace(platform.url, `https://127.0.0.1:${(relay.address() as AddressInfo).port}`));
  await asksForAccess();
  await press('Сохранить');
  await page.getByRole('heading', { level: 1, name: 'Импорт сертификата' }).waitFor();
  // The relay lets everything pass until here, so the order is fetched normally and the next
  // connection is the one for the answer.
  isDeadly = true;
  await press('Отменить');
  expect(await platform.answerTo('told')).toMatchObject({ status: 'Canceled' });
  relay.close();

  order('program');
  await seen('файл.txt').waitFor();
  // The program is told to quit while it answers another command.
  const late = await aService(({ params }: Heard) => {
    // The signal arrives while this answer is being handled, and the order `program` is still open
    // in its tab. Both must be answered before the process ends.
    if (params) station.process.kill('SIGTERM');
    return { result: { operation: ['VERSIONS'] } };
  });
  open(`quorvex://diagnostics/${late.url}`);
  await asksForAccess();
  await press('Сохранить');
  await press('Разрешить');
  await station.hasEnded();
  expect(late.methods()).toEqual(['diagnostics.parameters', 'diagnostics.information']);
  const ids = ['tab', 'nothing', 'window', 'worker', 'unbegun', 'told', 'program'];
  // Counting comes after the program has ended, when no repeated answer can follow. Each of the
  // seven ids must have exactly one.
  expect(ids.map((id) => platform.answers(id).length)).toEqual(ids.map(() => 1));
  expect(platform.answers('program')[0]!.params).toMatchObject({ ErrorDescription: 'App closed' });
});

// The ends are functions because `station.process` has to be read when they are called. No program
// is running yet when this table is built.
it.each([
  ['ended', () => station.process.kill('SIGTERM')],
  ['was killed', () => station.kill()],
])('says at the next start what a service had not taken when the program %s', async (how, end) => {
  // The test before has ended the program, and so does each round of this one. The name of the
  // case is also the file name, so the second round cannot mistake the kept file of the first for
  // its own.
  page = await station.restart();
  let isOffered = false;
  // The handler notes that the results have arrived but does not end the response, so the program
  // has no confirmation when it stops.
  const platform = await aPlatform({ [`${how}.txt`]: 'Текст' }, () => (isOffered = true));
  const props = { extra: {}, files: platform.files };
  open(platform.order('signandencrypt', 'ended', { operation: ['SIGN'], props }));
  await asksForAccess();
  await press('Сохранить');
  await comes(`${how}.txt`);
  await chooseSigner();
  await press('Выполнить');
  await press('Подтверждаю');
  await waitFor(() => isOffered, 'the results');
  end();
  await station.hasEnded();
  // A foreign file among the undelivered results must neither hinder the notice at the next start
  // nor turn up in the journal.
  writeFileSync(join(station.data, 'Undelivered', '.DS_Store'), 'Заметки о папке');

  page = await station.start();
  await seeNotice(page, 'Результаты не переданы веб-сервису');
  expect(JSON.stringify(station.journal())).not.toContain('.DS_Store');
  expect(readdirSync(join(station.data, 'Documents'))).toContain(`${how}.txt.sig`);
});
