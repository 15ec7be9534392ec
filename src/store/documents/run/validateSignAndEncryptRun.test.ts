/*
 * Checks two pure functions against tables of cases: which problem, if any, keeps a run from
 * starting, and how the question about warnings is worded. Small builders produce an order and an
 * environment that pass validation for signing or encrypting, and a row changes just what its case
 * is about. The validator returns the first problem in its list, so a row must not bring in an
 * earlier one by accident. Nothing is mocked or dispatched, and the shared constants are spread
 * into new objects, not changed.
 */
import { expect, it } from 'vitest';
import type { ProcessOperations } from '../../../types/batches';
import type { ProcessSettings } from '../../../types/documents';
import { initialUserState } from '../../user/userState';
import type { RunSnapshot } from './run';
import { type RunEnvironment, validateSignAndEncryptRun } from './validateSignAndEncryptRun';
import { warningQuestion } from './warnings';

/**
 * The folder check compares `dirname`, so it is derived from the path: '/a/1.pdf' gives name
 * '1.pdf' and dirname '/a'. The path needs a forward slash, or `cut` is -1 and `dirname` merely
 * loses the last character of the path.
 */
const aFile = (path: string, fromTmpDir?: boolean) => {
  const cut = path.lastIndexOf('/');
  return { id: path, path, name: path.slice(cut + 1), dirname: path.slice(0, cut), fromTmpDir };
};
const ZODE = { publicKeyAlgorithm: '1.2.643.7.1.1.1.1' };
/**
 * Has a name because the refusal of an unsuitable signer quotes `subjectFriendlyName`.
 */
const RSA = { publicKeyAlgorithm: '1.2.840.113549.1.1.1', subjectFriendlyName: 'Иван' };
const TSP = 'http://tsp.example';

/**
 * `settings` is spread over the default signer, so an explicit `signCertificate: undefined`
 * removes it, while leaving the key out keeps it. `more` replaces whole top-level fields, such as
 * `files` or `recipients`.
 */
const anOrder = (operations: ProcessOperations, settings: ProcessSettings = {}, more = {}): RunSnapshot => ({
  key: '0',
  files: [aFile('/a/1.pdf')],
  operations,
  settings: { signCertificate: ZODE, ...settings },
  recipients: [ZODE],
  pathToFileStorage: '/docs',
  ...more,
});

const { providerInfo } = initialUserState.aboutInfo;
const all = { ...providerInfo, isCspAvailable: true, cadesEnabled: true, tspStatus: true, ocspStatus: true };
/**
 * The TSP and OCSP modules are checked on 'linux' only, so with another platform the rows that
 * lack them would find no problem.
 */
const around = { platform: 'linux', isFolderMissing: false, areFilesToCome: false };
const place: RunEnvironment = { providerInfo: all, ...around };
/**
 * Starts again from `all`, because a row replaces `providerInfo` as a whole and the other modules
 * must stay available.
 */
const without = (missing: object): Partial<RunEnvironment> => ({ providerInfo: { ...all, ...missing } });

const signed = (settings: ProcessSettings) => anOrder({ sign: true }, settings);
/**
 * `TSP` comes before the spread so that a row can blank it with `TSP: ''`.
 */
const stamped = (signatureStandard: string, settingsCAdES = {}, signCertificate: object = ZODE) =>
  signed({ signatureStandard, settingsCAdES: { TSP, ...settingsCAdES }, signCertificate });
const PROXY = { useProxy: true, proxyAdress: 'p', proxyPort: '3128' };
/**
 * Carries its own `TSP` because it is used in `settingsCMS`, which `stamped` does not fill.
 * Without it, the missing service address would be reported before the missing port.
 */
const HALF_PROXY = { TSP, useProxy: true, proxyAdress: 'p' };
const onTwoDisks = { files: [aFile('/a/1.pdf'), aFile('/b/2.pdf')] };
const ofLetter = { files: [aFile('/tmp/x/1.pdf', true)] };

// Each row holds a title, an order, changes to the environment and the expected message, where
// undefined means that the run may start. The first row has two problems, no files and no
// operation, and expects the one about files because that is checked earlier.
it.each<[string, RunSnapshot, Partial<RunEnvironment>, RegExp | undefined]>([
  ['no files and nothing to do', anOrder({}, {}, { files: [] }), {}, /хотя бы один документ/],
  ['nothing to do', anOrder({}), {}, /хотя бы одну операцию/],
  ['a chosen folder that is gone', anOrder({ sign: true }), { isFolderMissing: true }, /не найдена/],
  ['a typed folder without its place', signed({ pathToSaveFile: 'Готово' }), {}, /полный путь/],
  ['a typed folder', signed({ pathToSaveFile: 'D:\\Готово' }), {}, undefined],
  ['no signer', signed({ signCertificate: undefined }), {}, /сертификат подписи/],
  ['a missing signer', anOrder({ sign: true }, {}, { isSignerMissing: true }), {}, /нет в хранилище/],
  [
    'missing recipients',
    anOrder({ encrypt: true }, {}, { missing: ['Вера'] }),
    {},
    /нет .+ получателей: «Вера»/,
  ],
  ['one that has nothing to do', anOrder({ encrypt: true }, {}, { isSignerMissing: true }), {}, undefined],
  ['a plain signature with any key', signed({ signCertificate: RSA }), {}, undefined],
  [
    'the same and half a proxy that it does not use',
    signed({ settingsCMS: { useProxy: true } }),
    {},
    undefined,
  ],
  ['its stamp without a service', signed({ settingsCMS: { timestampOnData: true } }), {}, /адрес службы/],
  [
    'its stamp behind half a proxy',
    signed({ settingsCMS: { ...HALF_PROXY, timestampOnSign: true } }),
    {},
    /порт/,
  ],
  ['CAdES-T of a self-signed owner', stamped('CAdES-T', {}, { ...ZODE, isSelfSigned: true }), {}, undefined],
  ['CAdES-A of the same', stamped('CAdES-A', {}, { ...ZODE, isSelfSigned: true }), {}, /не подходит/],
  ['CAdES-T with a foreign key', stamped('CAdES-T', {}, RSA), {}, /"Иван" не подходит/],
  ['CAdES-T without a service', stamped('CAdES-T', { TSP: '' }), {}, /адрес службы штампов/],
  ['CAdES-T behind half a proxy', stamped('CAdES-T', { useProxy: true }), {}, /адрес прокси/],
  ['CAdES-T behind a proxy without a login', stamped('CAdES-T', PROXY), {}, undefined],
  ['half a login', stamped('CAdES-T', { ...PROXY, proxyLogin: 'я' }), {}, /пароль/],
  ['no stamps on this system', stamped('CAdES-T'), without({ tspStatus: false }), /\(TSP\)/],
  ['no status answers for CAdES-T', stamped('CAdES-T'), without({ ocspStatus: false }), undefined],
  ['none for CAdES-XLT1', stamped('CAdES-XLT1'), without({ ocspStatus: false }), /\(OCSP\)/],
  ['no recipients', anOrder({ encrypt: true }, {}, { recipients: [] }), {}, /сертификат получателя/],
  ['a foreign recipient', anOrder({ encrypt: true }, {}, { recipients: [ZODE, RSA] }), {}, /только с/],
  [
    'a recipient whose key is for signatures alone',
    anOrder({ encrypt: true }, {}, { recipients: [{ ...ZODE, isNotForEncryption: true }] }),
    {},
    /не предназначен для шифрования/,
  ],
  ['an archive from two folders', anOrder({ archiving: true }, {}, onTwoDisks), {}, /Укажите папку/],
  ['signatures in two folders', anOrder({ sign: true }, {}, onTwoDisks), {}, undefined],
  ['a file of a letter', anOrder({ sign: true }, {}, ofLetter), {}, /Укажите папку/],
  ['the same with a copy', anOrder({ sign: true }, { resultFilesCreateCopy: true }, ofLetter), {}, undefined],
  ['signing without the provider', anOrder({ sign: true }), without({ isCspAvailable: false }), /провайдера/],
  ['packing without it', anOrder({ archiving: true }), without({ isCspAvailable: false }), undefined],
])('knows whether a run can begin with %s', (_, order, more, title) => {
  const told = validateSignAndEncryptRun(order, { ...place, ...more });
  // Both branches are needed: `toMatch` fails if no problem was returned, and `toBeUndefined`
  // fails if a valid order was refused.
  if (title) expect(told).toMatch(title);
  else expect(told).toBeUndefined();
});

// Only the presence of a warning list affects the wording, not its entries. In the last row, one
// default recipient plus the signer makes two certificates, hence the plural, and archiving is
// named before encryption.
it.each([
  [{ signCertificate: ['!'] }, { sign: true }, 'Использовать сертификат при подписи файлов?'],
  [
    { MCHD: ['!'] },
    { sign: true, encrypt: true },
    'Использовать доверенность при подписи и шифровании файлов?',
  ],
  [
    { MCHD: ['!'], encryptCertificates: ['!'], signCertificate: ['!'] },
    { sign: true, archiving: true, encrypt: true },
    'Использовать сертификаты и доверенность при подписи, архивировании и шифровании файлов?',
  ],
])('asks about %o', (warnings, operations, question) => {
  expect(warningQuestion(anOrder(operations), warnings)).toBe(question);
});
