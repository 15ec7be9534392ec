/*
 * Runs the handlers for certificates and request files against the real certificate store, data
 * folder and journal; only the dialogs and the file manager are replaced. A test puts a path into
 * `chosen`, calls a handler through `ask`, and then looks at the answer, the store, the files or
 * the journal. The certificates come from a test authority made with openssl. The store and the
 * folders are set up once and shared, so each test also sees what earlier ones have left there.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type { FileDialog } from '../../platform/shell';
import { openssl, TestAuthority, testWorld, type TestWorld } from '../../platform/crypto/test/openssl';
import { trustWorld } from '../../platform/crypto/test/providerFolder';
import { openDataFolder } from '../../src/backend/dataFolder';
import { certStore } from '../../src/backend/singletons';
import {
  DEFAULT_REQUESTS_DIR,
  DEFAULT_TEMPLATES_SERT_DIR,
  PATH_TO_LOG_FILE,
} from '../../src/constants/paths';
import type { ImportedFile } from '../../src/types/certificates';
import type {
  CertificateRequests,
  Handlers,
  ParamsOf,
  RequestFileRequests,
  Result,
} from '../../src/types/messages';
import type { Application } from '../Application';
import { certificateHandlers } from './certificates';
import { requestFileHandlers } from './certificateRequestFiles';

const folder = mkdtempSync(join(tmpdir(), 'handlers.'));
let world: TestWorld;
type Requests = CertificateRequests & RequestFileRequests;
let handlers: Handlers<Requests>;

/** The path that the next dialog returns; undefined if the user cancels. */
let chosen: string | undefined;
/**
 * Stands for both the open and the save dialog. It reads `chosen` when it is called, so a test can
 * change the answer between two requests.
 */
const dialog = vi.fn((_: FileDialog) => Promise.resolve(chosen));
const revealPath = vi.fn(() => Promise.resolve());

beforeAll(async () => {
  world = testWorld();
  // The data folder has to be open before the handlers are used, because the journal, the requests
  // and the templates are kept in it.
  await openDataFolder();
  const app = {
    shell: { chooseFile: dialog, chooseSavePath: dialog, revealPath },
  } as unknown as Application;
  handlers = { ...certificateHandlers(app), ...requestFileHandlers(app) };
  trustWorld(world);
});
beforeEach(() => {
  chosen = undefined;
  // Forgets the recorded calls but keeps what the mocks return, so the dialog still answers with
  // `chosen`.
  vi.clearAllMocks();
});

/**
 * Being async, it turns an error that a handler throws at once into a rejection, so `rejects`
 * works for handlers with and without a promise.
 */
const ask = async <K extends keyof Requests>(name: K, ...[params]: ParamsOf<Requests, K>) =>
  (await handlers[name](params as never)) as Result<Requests, K>;

function aFile(name: string, content: string | Uint8Array): string {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
}

/**
 * Titles of the journal, oldest first. Each line is a JSON object of its own, and the line break
 * at the end must be trimmed, because an empty last line could not be parsed.
 */
const journal = () =>
  readFileSync(PATH_TO_LOG_FILE, 'utf8')
    .trim()
    .split('\n')
    .map((line) => (JSON.parse(line) as { title: string }).title);

it('imports and exports what the user chooses, and writes it into the journal', async () => {
  // Nothing is chosen yet, so this is the cancelled dialog: the answer is undefined, not an error.
  expect(await ask('importCertificate', { store: 'AddressBook', getBestStore: true })).toBeUndefined();
  chosen = aFile('иван.cer', world.ivan.certificate);
  const imported = await ask('importCertificate', { store: 'AddressBook', getBestStore: true });
  expect(imported).toMatchObject({ success: true, itemType: 'cer' });
  expect(journal().at(-1)).toMatch(/^Импортирован сертификат\. Субъект: CN=Иванов Иван/);

  const [ivan] = certStore.find({ category: ['AddressBook'] });
  // PEM text starts with its header line. DER starts with byte 0x30, the tag of an ASN.1 sequence,
  // which reads as the character "0" in latin1.
  for (const [encodingType, start] of [
    ['BASE-64', '-----BEGIN CERTIFICATE-----'],
    ['DER', '0'],
  ] as const) {
    chosen = join(folder, encodingType);
    expect(await ask('exportCertificate', { certificate: ivan!, encodingType })).toBe(true);
    expect(readFileSync(chosen, 'latin1').startsWith(start)).toBe(true);
  }
  expect(dialog).toHaveBeenLastCalledWith(expect.objectContaining({ startPath: 'Иванов Иван.cer' }));
  chosen = undefined;
  expect(await ask('exportCertificate', { certificate: ivan! })).toBe(false);
  // The cancelled export is written into the journal, too, right after the last successful one.
  expect(journal().slice(-2)).toEqual([
    `Экспортирован сертификат Выпускающий УЦ: ${ivan!.serial}`,
    'Экспорт сертификата отменен',
  ]);

  chosen = aFile('чужой.cer', 'текст');
  const failed = ask('importCertificate', {});
  await expect(failed).rejects.toMatchObject({ title: `Не удалось импортировать сертификат ${chosen}` });
  expect(journal().at(-1)).toBe(`Не удалось импортировать сертификат ${chosen}`);
});

it('trusts the root of a .pfx file, which cannot be read again without its password', async () => {
  const authority = new TestAuthority({ subject: '/CN=Новый УЦ' });
  const { certificateFile, keyFile } = authority.issue({ subject: '/CN=Вера' });
  // The file holds the certificate, its key and the authority's own certificate. That last one is
  // the root which the import returns.
  const files = ['-in', certificateFile, '-inkey', keyFile, '-certfile', authority.certificateFile];
  const path = aFile('вера.pfx', openssl(['pkcs12', '-export', ...files, '-passout', 'pass:1']));
  const { root } = (await ask('importCertificate', { path, password: '1' })) as ImportedFile;
  const categories = () => certStore.find({ hash: root!.hash }).map(({ category }) => category);
  expect(categories()).toEqual(['CA']);
  // Takes the root from the answer of the import, without path or password. The root leaves "CA"
  // for "ROOT" and is not listed twice, which is why the category is looked up again.
  await ask('trustRoot', root!);
  expect(categories()).toEqual(['ROOT']);
  expect(journal().at(-1)).toBe('Импортирован сертификат. Субъект: CN=Новый УЦ');
});

it('reads a certificate for a contact without importing it', async () => {
  const subject = '/CN=Анна Петрова/C=RU';
  const lastYear = world.issuer.issue({ subject, notBefore: new Date(2020, 0), notAfter: new Date(2021, 0) });
  // For contacts, certificates that can only sign are skipped.
  const forSigning = world.issuer.issue({ subject, extensions: ['keyUsage = digitalSignature'] });
  // One file with four certificates in a row: the issuer, one that ended in 2021, one for signing
  // only, and the suitable one. The suitable one stands last, so taking simply the first would
  // fail the test.
  const files = [world.issuer, lastYear, forSigning, world.anna512].map(
    ({ certificateFile }) => certificateFile,
  );
  chosen = aFile('анна.cer', files.map((file) => readFileSync(file, 'latin1')).join(''));
  const [item, count] = [await ask('requestCertificateFromFile', {}), certStore.items.length];
  expect(item!.x509).toBe(Buffer.from(world.anna512.certificate).toString('base64'));
  expect(item).not.toHaveProperty('status');
  expect(certStore.items).toHaveLength(count);

  // Three rows give two results and one error. The unreadable "нет" is dropped from the data and
  // becomes the error message, while the revoked certificate stays and gets the status false.
  const rows = [item!, { x509: 'нет' }, { x509: Buffer.from(world.revoked.certificate).toString('base64') }];
  const { data, errorMsgs } = await ask('convertCertificate', { data: rows, type: 'x509toObject' });
  expect(data).toMatchObject([{ status: true }, { status: false, x509: rows[2]!.x509 }]);
  expect(errorMsgs).toMatchObject([
    { title: 'Не удалось конвертировать сертификат ', operation: 'Получение' },
  ]);

  // Mail programs publish certificates in directories in this form.
  const { certificateFile, keyFile } = world.anna512;
  const signer = ['-signer', certificateFile, '-inkey', keyFile, '-certfile', world.issuer.certificateFile];
  // A signed CMS message that carries two certificates, the signer's and the issuer's. The content
  // is a single byte, because only the certificates matter. Converting it must give the signer's
  // certificate alone.
  const message = openssl(['cms', '-sign', '-nodetach', '-outform', 'DER', ...signer], {
    input: Buffer.of(0),
  });
  const published = await ask('convertCertificate', {
    data: [{ x509: message.toString('base64') }],
    type: 'x509toObject',
  });
  expect(published).toMatchObject({ data: [{ x509: item!.x509 }], errorMsgs: [] });
});

it('leads from a listed request to its file', async () => {
  const made = certStore.certificateRequest({
    certificateRequests: { '2_5_4_3': 'Пётр' },
    CRKeyParametres: { containerName: 'a\\b' },
  });
  const [certificate] = certStore.find({ hash: made.thumbprint });
  expect(await ask('getContainerNameByCertificate', certificate!)).toBe('a\\b');
  // Read before the next two files are added, so the only name in the folder is that of the new
  // request.
  const [name] = readdirSync(DEFAULT_REQUESTS_DIR);
  // The search has to get past a file that is no request at all, despite its extension, and past a
  // certificate with the right key that is not the request.
  writeFileSync(join(DEFAULT_REQUESTS_DIR, ' другой.req'), 'не запрос');
  // The certificate that the CA has issued has the same key as the request.
  writeFileSync(join(DEFAULT_REQUESTS_DIR, ' ответ.cer'), made.export());
  const path = await ask('getRequestPath', { certificate, showInFolder: true });
  expect(basename(path)).toBe(name);
  expect(await ask('getRequestPath', { fileName: name })).toBe(path);
  expect(revealPath).toHaveBeenCalledWith(path);
  chosen = join(folder, 'мой.req');
  await ask('exportRequest', path);
  expect(readFileSync(chosen)).toEqual(readFileSync(path));

  // The request above has already shown a folder, and that call must not count in the check below.
  revealPath.mockClear();
  // A missing file, a path that leads out of the requests folder, and an empty name. All three are
  // rejected before a folder is shown.
  for (const fileName of ['нет.req', '../db/quorvex_zode.db', '']) {
    await expect(ask('getRequestPath', { fileName, showInFolder: true })).rejects.toMatchObject({
      title: 'Не удалось найти необходимый файл в папке',
    });
  }
  expect(revealPath).not.toHaveBeenCalled();
});

it('keeps every template of the user, also when several change at once or the file is damaged', async () => {
  // A valid template; `more` comes last, so it can add fields or replace one with a broken value.
  const aTemplate = (FriendlyName: string, more: object = {}) => ({
    FriendlyName,
    RDN: [{ Oid: '2.5.4.3', Name: 'CN' }],
    Extensions: { ExtendedKeyUsage: [] },
    ...more,
  });
  const names = async () => (await ask('getUserCertificateTemplate')).map(({ FriendlyName }) => FriendlyName);
  expect(await names()).toEqual([]);
  const RDN = (DefaultValue: unknown) => [{ Oid: '1.2.643.100.4', Name: 'ИНН ЮЛ', DefaultValue }];
  // A number as default value must come back as text, 7701234567 as "7701234567", and the unknown
  // field `own` must be kept.
  const numbered = aTemplate('Б', { own: 1, RDN: RDN(7701234567) });
  chosen = aFile('a.json', JSON.stringify({ TEMPLATES: [aTemplate(''), numbered] }));
  // Both calls add the same two templates at the same time. If one overwrote the other's result,
  // two templates would be left, not four.
  const [first = []] = await Promise.all([
    ask('openDialogForTemplateFile'),
    ask('openDialogForTemplateFile'),
  ]);
  expect(first).toMatchObject([
    { FriendlyName: 'Пользовательский шаблон' },
    { FriendlyName: 'Б', own: 1, RDN: RDN('7701234567') },
  ]);
  await ask('removeUserCertificateTemplate', first[0]!.UID!);
  // Four minus one. The removed template had a twin of the same name, which stays because
  // templates are removed by their UID.
  expect((await names()).sort()).toEqual(['Б', 'Б', 'Пользовательский шаблон']);

  // Each of these breaks one field: RDN is no list, a default value is an object, the description
  // is a list. Together with "{}" and text that is no JSON, they are five files that must be
  // refused as a whole.
  const strange = [{ RDN: 1 }, { RDN: [{ Oid: '2.5.4.3', DefaultValue: { a: 1 } }] }, { Description: [] }];
  const files = strange.map((more) => JSON.stringify({ TEMPLATES: [aTemplate('В', more)] }));
  for (const content of ['{}', 'нет', ...files]) {
    chosen = aFile('b.json', content);
    await expect(ask('openDialogForTemplateFile')).rejects.toMatchObject({
      title: `Не удалось добавить шаблоны из файла: ${chosen}`,
    });
  }
  expect(await names()).toHaveLength(3);

  const own = join(DEFAULT_TEMPLATES_SERT_DIR, 'templates.json');
  // Cuts the file after 100 bytes, which leaves incomplete JSON. The first read fails and renames
  // the file, so its content is kept for the user, and the next read starts with an empty list.
  writeFileSync(own, readFileSync(own).subarray(0, 100));
  await expect(names()).rejects.toMatchObject({ title: 'Не удалось прочитать шаблоны запросов' });
  expect(readdirSync(DEFAULT_TEMPLATES_SERT_DIR)).toEqual([
    expect.stringMatching(/^templates\.json\.damaged-\d+$/),
  ]);
  expect(await names()).toEqual([]);
});

it('reads the data of a request from an XML file in whatever encoding it declares', async () => {
  // The escapes are the windows-1251 bytes of "Пётр". Writing the text as latin1 puts each of them
  // into the file unchanged, so only a reader that follows the declared encoding gets the name
  // back.
  const field = '<field><Oid>2.5.4.3</Oid><DefaultValue>\xcf\xb8\xf2\xf0</DefaultValue></field>';
  const text = `<?xml version="1.0" encoding="windows-1251"?>\n<person>\n ${field}\n ${field}<a b="1">x</a></person>`;
  chosen = aFile('данные.xml', Buffer.from(text, 'latin1'));
  const value = { Oid: '2.5.4.3', DefaultValue: 'Пётр' };
  // Shows the form of the tree: a repeated element becomes a list, attributes go under "$", and
  // the text beside them under "_". Line breaks between elements leave no trace.
  expect(await ask('openDialogForXmlFile')).toEqual({
    path: chosen,
    templateJsonData: { person: { field: [value, value], a: { $: { b: '1' }, _: 'x' } } },
  });
  chosen = aFile('другое.xml', '<people/>');
  const title = 'Не удалось загрузить данные из файла другое.xml';
  expect(await ask('openDialogForXmlFile')).toMatchObject({
    templateJsonData: { people: '' },
    errorMsg: { title },
  });
  // The root is "person" here, but the text refers to an entity outside the document. The request
  // is rejected, and no data is returned.
  chosen = aFile('другое.xml', '<!DOCTYPE person [<!ENTITY a SYSTEM "/etc/passwd">]><person>&a;</person>');
  await expect(ask('openDialogForXmlFile')).rejects.toMatchObject({ title });
});
