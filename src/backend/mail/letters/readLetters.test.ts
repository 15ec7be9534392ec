/*
 * Puts letters signed or encrypted with openssl into the mailbox of a server fixture, fetches them
 * as new mail and expects what the store, the check of an opened letter and the saved attachments
 * say about them. The tests share one store, one certificate store and the trust settings that
 * `trustOnly` puts in place, so each uses an account of its own, and those that change the trust
 * end with the trust of `world` again. Verdicts are read from the stored preview, which shows
 * whether a result was saved and not merely returned. Some tests damage files or rows of the store
 * on purpose to see what is fetched again from the server.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { forceRevocationRefresh, pki } from '../../../../platform/crypto';
import {
  openssl,
  PERSON,
  TestAuthority,
  testFile,
  testWorld,
  type TestWorld,
} from '../../../../platform/crypto/test/openssl';
import { installHolder } from '../../../../platform/crypto/test/providerFolder';
import { DATA_PATHS, DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import { letterVerdict, signersOf } from '../../../shared/mail/letterVerdict';
import { previewToMail } from '../../../shared/mail/mailMessages';
import { certificateFunctions } from '../../backendDriver/functions/certificates';
import { letterFunctions } from '../../backendDriver/functions/letters';
import { removeContainer } from '../../crypto/keyContainers';
import { trustOnly } from '../../crypto/signing.fixture';
import { certStore, dataBase } from '../../singletons';
import { fetchNew, useMailServer, type StoredAccount } from '../mailServer.fixture';
import { resumeInterruptedLetters } from '../sync/processing/resumeInterruptedLetters';
import { getAttachments } from './attachments';
import { reverifySigners, scheduleSignerVerification } from './reverifySigners';
import { letterSource } from './letterSource';
import { checkAttachmentFileAvailability } from './reloadAttachments';
import { writeAttachments } from './writeAttachments';

const { anAccount } = useMailServer();

/**
 * Filled in before the first test. The default arguments of `sign` and `encrypt` read it at each
 * call, so these two can be called inside tests but not while the module loads.
 */
let world: TestWorld;
beforeAll(() => {
  world = testWorld();
  trustOnly(world);
});

/**
 * Holds one part of each kind: the text, a picture that the text shows through `cid:logo`, and a
 * real attachment. Only `plan.txt` counts as a file (`containFiles: 1` below), while
 * `getAttachments` returns both, the plan before the picture.
 */
const CONTENT = [
  'Content-Type: multipart/mixed; boundary=b',
  '',
  '--b',
  'Content-Type: text/html; charset=utf-8',
  '',
  '<p>Тайна</p><img src="cid:logo">',
  '--b',
  'Content-Type: image/png',
  'Content-ID: <logo>',
  '',
  'secret picture',
  '--b',
  'Content-Type: text/plain; name=plan.txt',
  'Content-Disposition: attachment',
  '',
  'secret plan',
  '--b--',
  '',
].join('\r\n');

/**
 * Without `-nodetach`, openssl leaves the content readable beside the signature, so a test can
 * alter the text of a signed letter with a plain `replace`. `-certfile` sends the issuer's
 * certificate along, from which the receiver can build the chain to the signer.
 */
const sign = (content: string, holder = world.ivan, issuer = world.issuer): string => {
  const { certificateFile, keyFile } = holder;
  const keys = ['-signer', certificateFile, '-inkey', keyFile, '-certfile', issuer.certificateFile];
  return openssl(['cms', '-sign', ...keys, '-in', testFile('content.txt', content)]).toString();
};
/**
 * Encrypts to the public key in the certificate, so that only the matching private key opens the
 * letter. Around the output of `sign` it hides the signature too: before decryption nothing shows
 * that the letter is signed.
 */
const encrypt = (content: string, { certificateFile } = world.ivan): string =>
  openssl([
    'cms',
    '-encrypt',
    '-gost89',
    '-in',
    testFile('content.txt', content),
    certificateFile,
  ]).toString();

/**
 * `content` must begin with its own header lines, because it is joined to the two headers here
 * without a blank line. The match on `results` also demands exactly one new letter, so a test must
 * not leave an appended letter unfetched before it calls this.
 */
async function receive(account: StoredAccount, messageId: string, content: string): Promise<number> {
  const letter = { content: Buffer.from(`Message-ID: <${messageId}>\r\nMIME-Version: 1.0\r\n${content}`) };
  await account.session.appendMessageAsync('INBOX', letter, 1);
  const results = await fetchNew(account);
  expect(results).toMatchObject([{ suberrors: [] }]);
  return results[0]!.previewId!;
}

/**
 * Opens a letter as the window would, with only the three fields that are given here; `as never`
 * silences the type, which wants more. The result is returned even if it carries errors, so the
 * caller has to look at it.
 */
async function check(id: number) {
  const { messageId, folderId } = dataBase.getPreviewById(id)!;
  const letter = { id, Message_ID: messageId, Folder_ID: folderId } as never;
  const { result } = await letterFunctions.verifyDecryptSmimeMessage(letter);
  return result;
}

/**
 * Content that could not be loaded turns into an empty string and does not throw, so an expected
 * `''` below stands for an attachment without content.
 */
const contentsOf = async (id: number) =>
  (await getAttachments(id)).map(({ content }) => Buffer.from(content ?? '', 'base64').toString());

it('opens an encrypted letter once its key is there, and leaves nothing of it on the disk', async () => {
  const anna = await anAccount('anna@x');
  const id = await receive(anna, 'secret@x', encrypt(sign(CONTENT)));
  // The signature lies inside the encryption, hence `isSigned: 0` as long as no key is there.
  const closed = { isEncrypted: 1, decryptStatus: 0, isSigned: 0, htmlBody: 'Сообщение зашифровано' };
  expect(dataBase.getPreviewById(id)).toMatchObject(closed);
  expect(await check(id)).toMatchObject({
    data: { isEncrypted: true, decryptResult: false, content: 'Сообщение зашифровано' },
  });
  // The key arrives only after the letter was received and checked once in vain, so the same check
  // must now succeed on a letter that is already stored.
  installHolder(world.ivan);
  expect(await check(id)).toMatchObject({
    data: {
      decryptResult: true,
      verifyResult: true,
      signCertStatus: true,
      contentHtml: expect.stringContaining('Тайна'),
      containFiles: 1,
    },
  });
  const signingTime = expect.stringMatching(/^\d{4}-/) as string;
  // Built on `closed`: after the letter was opened, the preview gains the findings on signature
  // and attachments but keeps `decryptStatus: 0` and the placeholder as its text. The decrypted
  // text is in the result of the check and not in the store.
  const checked = { ...closed, containAttachments: 1, isSigned: 1, verifyStatus: 1, signingTime };
  expect(dataBase.getPreviewById(id)).toMatchObject(checked);
  const plain = ['secret plan', 'secret picture'];
  expect(await contentsOf(id)).toEqual(plain);
  // The attachments must come back with the same content after the cache is emptied, so the cache
  // may not be the only place they can be had from.
  await dataBase.clearDecryptedAttachesCache();
  expect(await contentsOf(id)).toEqual(plain);

  // Here the key is present on arrival. The signature is then already judged when the letter is
  // received, without any call of `check`.
  const later = await receive(anna, 'later@x', encrypt(sign(CONTENT)));
  expect(dataBase.getPreviewById(later)).toMatchObject({ isSigned: 1, verifyStatus: 1, decryptStatus: 0 });
  expect(await contentsOf(later)).toEqual(plain);
  // grep exits with 0 for a hit, 1 for none and 2 for an error. The search for `later@x` proves
  // that the letters do lie in this folder, and the 1 of the second search that it ran and found
  // nothing. The pattern says `secret pl` because `secret` alone would hit the Message-ID
  // `secret@x`.
  const find = (text: string) => spawnSync('grep', ['-rlE', text, DATA_PATHS.PATH_TO_APP_DATA_DIR]).status;
  expect([find('later@x'), find('secret pl|Тайна')]).toEqual([0, 1]);
  // With this setting of the account the decrypted text does go into the store. It has to come
  // after the search above, which would otherwise find the text.
  dataBase.run('UPDATE MailAccount SET inDecryptedForm = 1 WHERE id = ?', anna.accountId);
  await check(id);
  expect(dataBase.getPreviewById(id)).toMatchObject({ decryptStatus: 1, plainText: 'Тайна' });
});

it('tells of each letter by itself whether its signature holds, whatever Message-ID it bears', async () => {
  const boris = await anAccount('boris@x');
  const signed = sign(CONTENT);
  const real = await receive(boris, 'same@x', signed);
  // Same Message-ID and same signature, but one letter of the text differs, so the digest no
  // longer fits. If results were looked up by Message-ID, one of the two would get the verdict of
  // the other.
  const forged = await receive(boris, 'same@x', signed.replace('Тайна', 'Тайны'));
  expect(await check(forged)).toMatchObject({ data: { isSigned: true, verifyResult: false } });
  expect(await check(real)).toMatchObject({ data: { verifyResult: true, signCertStatus: true } });
  // Read before the stored result of `real` is overwritten with broken JSON; the last expectation
  // parses the signer from this earlier copy.
  const stored = [real, forged].map((id) => dataBase.getPreviewById(id));
  expect(stored).toMatchObject([{ verifyStatus: 1 }, { verifyStatus: 0 }]);
  // A damaged result of an earlier check must not matter.
  dataBase.messageSigningCertificateSave(real, '{"status":tr');
  expect(await check(real)).toMatchObject({ data: { verifyResult: true, signCertStatus: true } });
  expect(JSON.parse(stored[0]!.signerCert!)).toMatchObject({ status: true, x509: expect.any(String) });
});

it('judges the signer of a letter as that of a document', async () => {
  const galina = await anAccount('galina@x');
  const branch = new TestAuthority({ subject: '/CN=Филиал УЦ' }, world.issuer);
  // The trust set up from `world` has no revocation list of the new branch, so it is added here.
  // The certificate of the branch itself comes with the letter, as the third argument of `sign`.
  certStore.add(pki.CRL.import(branch.revocationList()), 'CA');
  const letter = sign(CONTENT, branch.issue({ subject: '/CN=Галина' }), branch);
  const found = await check(await receive(galina, 'branch@x', letter));
  expect(found).toMatchObject({ data: { verifyResult: true, signCertStatus: true } });
  const { result: chain } = await certificateFunctions.getCertChain(found!.data!.signer!);
  // Four certificates: the signer, the branch, `world.issuer` and the root.
  expect(chain?.data?.map(({ status }) => status)).toEqual([true, true, true, true]);

  // A certificate whose key usage allows only key encipherment. The signature itself fits the
  // text, so `verifyResult` is true, but the certificate may not be used to sign, so
  // `signCertStatus` is false.
  const extensions = ['keyUsage = keyEncipherment'];
  const forOthers = world.issuer.issue({ subject: '/CN=Шифрование', extensions });
  const refused = await check(await receive(galina, 'key@x', sign(CONTENT, forOthers)));
  expect(refused).toMatchObject({ data: { verifyResult: true, signCertStatus: false } });
  // The owner of the certificate is told before signing.
  const statusFor = (isForSigning: boolean) =>
    certificateFunctions.getCertStatus({ ...refused!.data!.signer!, isForSigning });
  expect([await statusFor(false), await statusFor(true)]).toMatchObject([
    { result: { data: true } },
    { result: { data: false } },
  ]);
  const x509 = Buffer.from(world.stampService.certificate).toString('base64');
  // `toEqual` rejects additional fields, which `toMatchObject` above would let pass.
  expect(await certificateFunctions.getCertStatus({ x509 })).toEqual({
    result: { data: true, isNotForEncryption: true },
  });
});

it('knows of a letter that nobody has opened what a late authority has said', async () => {
  const daria = await anAccount('daria@x');
  const server = createServer((_, response) => {
    // Answers 3.5 seconds after the request, so the authority is silent at first. `revoked` is
    // declared further down, which works because this callback reads it only when a request comes,
    // and nobody knows the address before the certificate is issued.
    setTimeout(() => response.end(world.issuer.revocationListWith(revoked, [])), 3500);
  });
  // Port 0 lets the system choose a free one. The server must listen before the certificate is
  // issued, since the port becomes part of the address inside it.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const list = `crlDistributionPoints = URI:http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const revoked = world.issuer.issue({ subject: '/CN=Дарья', extensions: [...PERSON, list] });
  const id = await receive(daria, 'late@x', sign(CONTENT, revoked));
  const verdict = () => letterVerdict(previewToMail([dataBase.getPreviewById(id)!])[0]!).status;
  // Polled because nothing here calls `check`: the verdict has to change in the store by itself.
  await expect.poll(verdict).toBe('bad');
  server.close();
});

it('keeps a signature good that was there before its certificate expired, and none that came later', async () => {
  const fyodor = await anAccount('fyodor@x');
  const notAfter = new Date(Date.now() + 3_600_000);
  const holder = world.issuer.issue({ subject: '/CN=Фёдор', notAfter });
  const letter = sign(CONTENT, holder);
  const inTime = await receive(fyodor, 'early@x', letter);
  // Moves the clock to one second after `notAfter`. Only `Date` is faked, so timers and the
  // network go on as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: notAfter.getTime() + 1000 });
  onTestFinished(() => void vi.useRealTimers());
  // Exactly the same signed text as `inTime`. The two differ in when they were received, so the
  // verdict has to rest on that and cannot come from the signature alone.
  const late = await receive(fyodor, 'late@x', letter);
  const verdicts = () =>
    [inTime, late].map((id) => letterVerdict(previewToMail([dataBase.getPreviewById(id)!])[0]!).status);
  expect(verdicts()).toEqual(['good', 'bad']);
  await reverifySigners();
  expect(verdicts()).toEqual(['good', 'bad']);
  for (const [id, signCertStatus] of [
    [inTime, true],
    [late, false],
  ] as const)
    expect(await check(id)).toMatchObject({ data: { verifyResult: true, signCertStatus } });
  // Asked again because opening a letter may store a new verdict, and this one must agree with the
  // earlier one.
  expect(verdicts()).toEqual(['good', 'bad']);

  // The root certificate of the signers is missing for a while.
  trustOnly({ ...world, root: new TestAuthority({ subject: '/CN=Другой УЦ' }) });
  // Without a path to a trusted root even the early letter is bad. Once the root is back, the next
  // pass must make it good again, so this verdict may not be kept as final.
  await reverifySigners();
  expect(verdicts()).toEqual(['bad', 'bad']);
  trustOnly(world);
  await reverifySigners();
  expect(verdicts()).toEqual(['good', 'bad']);

  // The signer was suspended for a while. Then the old certificate of the CA was revoked, because a new one had replaced it.
  for (const list of [
    world.issuer.revocationListWith(holder, ['-crl_hold', 'holdInstructionNone']),
    world.root.revocationListWith(world.issuer, ['-crl_reason', 'superseded']),
  ]) {
    // Each list is added alone and then withdrawn. A suspension and a superseded CA certificate
    // spoil the verdict only while the list says so, in contrast to the revocation further down.
    trustOnly({ ...world, revocationLists: [...world.revocationLists, list] });
    await reverifySigners();
    expect(verdicts()).toEqual(['bad', 'bad']);
    trustOnly(world);
    await reverifySigners();
    expect(verdicts()).toEqual(['good', 'bad']);
  }

  // The next revocation list no longer names the signer.
  const list = world.issuer.revocationListWith(holder, []);
  // The first pass revokes the signer without a reason such as a hold, the second takes that list
  // away again. The letter must stay bad in the second pass, so the revocation has to be
  // remembered. The second pass also leaves the trust of `world` in place for the next test.
  for (const revocationLists of [[...world.revocationLists, list], world.revocationLists]) {
    trustOnly({ ...world, revocationLists });
    await reverifySigners();
    expect(verdicts()).toEqual(['bad', 'bad']);
  }
});

it("judges a person's letters apart when they bring along different authorities", async () => {
  const gena = await anAccount('gena@x');
  const authority = new TestAuthority({ subject: '/CN=Ещё один УЦ' }, world.root);
  const holder = authority.issue({ subject: '/CN=Гена' });
  trustOnly({ ...world, root: new TestAuthority({ subject: '/CN=Другой УЦ' }) });
  // Same person, same certificate. The first letter brings `world.issuer` along by default, which
  // did not issue this certificate; only the second contains `authority`.
  const ids = [
    await receive(gena, 'without@x', sign(CONTENT, holder)),
    await receive(gena, 'with@x', sign(CONTENT, holder, authority)),
  ];
  const verdicts = () =>
    ids.map((id) => letterVerdict(previewToMail([dataBase.getPreviewById(id)!])[0]!).status);
  expect(verdicts()).toEqual(['bad', 'bad']);
  // The proper root and the list of `authority` are now known, but its certificate still comes
  // only with the second letter. A verdict shared between letters of one signer would be wrong for
  // one of the two.
  trustOnly({ ...world, revocationLists: [...world.revocationLists, authority.revocationList()] });
  await reverifySigners();
  expect(verdicts()).toEqual(['bad', 'good']);
  trustOnly(world);
});

it('forgets nobody who has signed a letter with others', async () => {
  const egor = await anAccount('egor@x');
  const signBoth = (content: string, more: readonly string[] = []) => {
    // openssl pairs each `-inkey` with the `-signer` before it, so the letter gets two signatures,
    // one by a revoked person and one by a person in good standing.
    const keys = [world.revoked, world.ivan].flatMap((one) => [
      ...['-signer', one.certificateFile],
      ...['-inkey', one.keyFile],
    ]);
    return openssl(['cms', '-sign', ...keys, ...more, '-in', testFile('content.txt', content)]).toString();
  };
  const id = await receive(egor, 'both@x', signBoth(CONTENT));
  const [stored] = previewToMail([dataBase.getPreviewById(id)!]);
  const { data } = (await check(id))!;
  // Both signatures fit the text, but a single bad signer is enough to make the status of the
  // certificates false.
  expect(data).toMatchObject({ verifyResult: true, signCertStatus: false });
  // The signers are compared once as stored on arrival and once as returned by the check. The maps
  // make their order irrelevant.
  for (const certificate of [stored!.certificate, data!.signer]) {
    const status = signersOf(certificate).map((one) => [one.subjectFriendlyName, one.status]);
    expect(new Map(status as [string, boolean][])).toEqual(
      new Map([
        ['Иванов Иван', true],
        ['Отозванный', false],
      ]),
    );
  }
  expect(letterVerdict(stored!)).toMatchObject({ status: 'bad' });

  // `-nocerts` leaves out the certificates of the signers, and `-certfile` puts only that of
  // `world.ivan` back. The other signer cannot be identified, and the good one must not hide that.
  const onlyOne = ['-nocerts', '-certfile', world.ivan.certificateFile];
  const missing = await receive(egor, 'one@x', signBoth(CONTENT, onlyOne));
  const [letter] = previewToMail([dataBase.getPreviewById(missing)!]);
  expect(letterVerdict(letter!)).toMatchObject({ status: 'bad', reasons: ['Сертификат не указан'] });
});

it('looks again for a signer who could not be found out when his letter came', async () => {
  const inna = await anAccount('inna@x');
  // Only the first lookup throws; later calls reach the real method again. That is why the letter
  // is left with a warning at first and `resumeInterruptedLetters` can then bring it to good.
  const get = vi.spyOn(certStore, 'getCertificate').mockImplementationOnce(() => {
    throw new Error('database is locked');
  });
  const id = await receive(inna, 'busy@x', sign(CONTENT));
  const verdict = () => letterVerdict(previewToMail([dataBase.getPreviewById(id)!])[0]!);
  expect(verdict()).toMatchObject({ status: 'warning', text: 'Не удалось проверить подпись' });
  await resumeInterruptedLetters(inna.accountId);
  expect(verdict()).toMatchObject({ status: 'good' });

  // From here on every lookup throws, also during the resumption, until `mockRestore` gives the
  // real method back.
  get.mockImplementation(() => {
    throw new Error('unreadable');
  });
  const never = await receive(inna, 'never@x', sign(CONTENT));
  await resumeInterruptedLetters(inna.accountId);
  get.mockRestore();
  // Nothing is left to do for this letter.
  expect(dataBase.getPreviewById(never)).toMatchObject({ containAttachments: 1 });
});

it('fetches again what the store has lost, but never another letter in its place', async () => {
  const vera = await anAccount('vera@x');
  const id = await receive(vera, 'lost@x', CONTENT);
  const source = await dataBase.getSourceMessage(id);
  // Removes only the file with the source. The row in the store stays, and with it what is needed
  // to find the letter on the server.
  const lose = () => rmSync(dataBase.getSourceFile(id)!);
  lose();
  expect(await letterSource(id)).toEqual({ file: dataBase.getSourceFile(id) });
  expect(await dataBase.getSourceMessage(id)).toEqual(source);

  const [attachment] = await getAttachments(id);
  const path = join(DEFAULT_ATTACHMENTS_DIR, attachment!.contentPath!);
  rmSync(path);
  // Answers true although the file was just deleted, so asking also brings it back. The unknown
  // name below belongs to no attachment and gives false.
  expect(await checkAttachmentFileAvailability(path)).toBe(true);
  expect(await contentsOf(id)).toEqual(['secret plan', 'secret picture']);
  expect(await checkAttachmentFileAvailability(join(DEFAULT_ATTACHMENTS_DIR, 'no.txt'))).toBe(false);

  // A power cut may leave files empty or cut off that have just been written.
  for (const rest of ['', 'secret']) {
    const [file] = dataBase.getAttachesInfo(id);
    // Leaves 0 or 6 of the 11 characters of `secret plan`. The file exists in both cases, so a
    // test for existence would not notice. It is cut a second time so that reading must notice it
    // as well as saving.
    const cut = () => writeFileSync(join(DEFAULT_ATTACHMENTS_DIR, file!.contentPath!), rest);
    cut();
    const [saved] = await writeAttachments({
      attachedFiles: [file!],
      folder: mkdtempSync(join(tmpdir(), 'saved-')),
    });
    expect(readFileSync(saved!, 'utf8')).toBe('secret plan');
    cut();
    expect(await contentsOf(id)).toEqual(['secret plan', 'secret picture']);
  }

  const other = await receive(vera, 'other@x', CONTENT);
  // Frees UID 2 for the next statement. Then the row of `id` points to `other@x` on the server,
  // while its own letter, UID 1, is deleted there. `letterSource` must find nothing rather than
  // return the letter that now answers to the UID.
  dataBase.run('UPDATE Preview SET UID = 9 WHERE id = ?', other);
  dataBase.run('UPDATE Preview SET UID = 2 WHERE id = ?', id);
  await vera.session.deleteMessageAsync('INBOX', 1);
  lose();
  expect(await letterSource(id)).toBeUndefined();
  expect(await check(id)).toMatchObject({ errorMsgs: [{ title: 'Сообщение не найдено' }] });
  expect(await contentsOf(id)).toEqual(['secret plan', 'secret picture']);
  const [, picture] = dataBase.getAttachesInfo(id);
  const pictureFile = join(DEFAULT_ATTACHMENTS_DIR, picture!.contentPath!);
  // Now neither the file nor the server can supply the whole picture, so its content is empty
  // instead of the cut-off `secret`. The plan beside it is unaffected.
  writeFileSync(pictureFile, 'secret');
  expect(await contentsOf(id)).toEqual(['secret plan', '']);
  writeFileSync(pictureFile, 'secret picture');

  // A file that cannot be read must fail only its archive, not the process.
  const attachedFiles = dataBase.getAttachesInfo(id);
  const unreadable = join(DEFAULT_ATTACHMENTS_DIR, attachedFiles[0]!.contentPath!);
  rmSync(unreadable);
  // A folder in place of the file makes reading fail whatever rights the user of the tests has.
  mkdirSync(unreadable);
  const folder = mkdtempSync(join(tmpdir(), 'saved-'));
  const saved = writeAttachments({ attachedFiles, folder, isArchive: true });
  await expect(saved).rejects.toThrow(unreadable);
  // The failed archive must not leave a partly written file behind.
  expect(readdirSync(folder)).toEqual([]);
});

it('writes the thousands of files of one letter without reading their list for each', async () => {
  const zoya = await anAccount('zoya@x');
  const texts = Array.from({ length: 2000 }, (_, number) => `${number}`);
  const parts = texts.map(
    (text) => `--b\r\nContent-Disposition: attachment; filename=${text}.txt\r\n\r\n${text}`,
  );
  const content = `Content-Type: multipart/mixed; boundary=b\r\n\r\n${parts.join('\r\n')}\r\n--b--\r\n`;
  const id = await receive(zoya, 'thousands@x', content);
  const folder = mkdtempSync(join(tmpdir(), 'saved-'));
  const attachedFiles = dataBase.getAttachesInfo(id);
  // The spy starts after the list was read for the test itself, so that reading is not counted. It
  // still calls the real method.
  const reading = vi.spyOn(dataBase, 'getAttachesInfo');
  const written = await writeAttachments({ attachedFiles, folder });
  expect(written.map((path) => readFileSync(path, 'utf8'))).toEqual(texts);
  // One reading for all 2000 files. A reading for each file would let the work grow with the
  // square of their number.
  expect(reading).toHaveBeenCalledTimes(1);
  reading.mockRestore();
});

it('fetches a letter without a Message-ID again as well, if it is still the one of that time', async () => {
  const ida = await anAccount('ida@x');
  const date = (day: number) => `Date: ${day} Mar 2026 10:00:00 +0000\r\n`;
  for (const day of [1, 2])
    await ida.session.appendMessageAsync('INBOX', { content: Buffer.from(`${date(day)}\r\nDay ${day}`) }, 1);
  const [first, second] = (await fetchNew(ida)).map(({ previewId }) => previewId!);
  for (const id of [first!, second!]) rmSync(dataBase.getSourceFile(id)!);
  expect(await letterSource(first!)).toBeDefined();
  // The row of the second letter now points to the letter of day 1. There is no Message-ID to
  // compare, so the difference must be noticed by something else in the letter.
  dataBase.run('UPDATE Preview SET UID = 1 WHERE id = ?', second!);
  expect(await letterSource(second!)).toBeUndefined();
});

it('tells attachments that are alike from each other, also once the store has lost one', async () => {
  const gleb = await anAccount('gleb@x');
  // Both attachments are called `a.sig` and have equal headers and sizes; only the content, 1 or
  // 2, tells which is which.
  const twin = (text: string) => `--b\r\nContent-Disposition: attachment; filename=a.sig\r\n\r\n${text}\r\n`;
  const content = `Content-Type: multipart/mixed; boundary=b\r\n\r\n${twin('1')}${twin('2')}--b--\r\n`;
  const id = await receive(gleb, 'twins@x', content);
  const attachedFiles = dataBase.getAttachesInfo(id);
  const folder = mkdtempSync(join(tmpdir(), 'saved-'));
  const written = async (files: typeof attachedFiles) =>
    (await writeAttachments({ attachedFiles: files, folder })).map((path) => readFileSync(path, 'utf8'));
  rmSync(join(DEFAULT_ATTACHMENTS_DIR, attachedFiles[1]!.contentPath!));
  expect(await written(attachedFiles)).toEqual(['1', '2']);
  // The window still uses the ids from before.
  expect(await written(attachedFiles.slice(1))).toEqual(['2']);
  // If the store knows neither of the two, it must not return one for the other.
  await dataBase.deleteAttachmentsAsync(id);
  await expect(written(attachedFiles.slice(1))).rejects.toThrow('Содержимое вложения не загружено');
  // Deleted once more, but this time both are asked for together, and each must get its own
  // content.
  await dataBase.deleteAttachmentsAsync(id);
  expect(await written(attachedFiles)).toEqual(['1', '2']);

  // Large attachments of encrypted letters are not stored.
  const { subjectFriendlyName, serialNumber } = installHolder(world.anna512);
  // 70 characters and a line break, 60,000 times: 4,320,000 bytes for each attachment. The final
  // line break of each keeps the next boundary at the start of a line.
  const [one, two] = ['1', '2'].map((text) => `${text.repeat(70)}\r\n`.repeat(60_000));
  const large = content.replace('\r\n1\r\n', `\r\n${one}`).replace('\r\n2\r\n', `\r\n${two}`);
  const secret = await receive(gleb, 'secret-twins@x', encrypt(large, world.anna512));
  expect((await contentsOf(secret)).map((text) => text[0])).toEqual(['1', '2']);
  // With the key gone, saving must fail. It would succeed if the decrypted attachments had been
  // kept.
  removeContainer({ name: `${subjectFriendlyName} ${serialNumber}` });
  await expect(written(dataBase.getAttachesInfo(secret))).rejects.toThrow('Не удалось расшифровать письмо');
});

// Must stay the last test: `scheduleSignerVerification` keeps running.
it('knows of all letters of somebody who turns out to be revoked when one of them is opened', async () => {
  scheduleSignerVerification();
  const zlata = await anAccount('zlata@x');
  // The server reads this variable at each request, so assigning a new list changes its answer
  // without a restart.
  let list = world.issuer.revocationList();
  const server = createServer((_, response) => void response.end(list));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const address = `crlDistributionPoints = URI:http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const holder = world.issuer.issue({ subject: '/CN=Злата', extensions: [...PERSON, address] });
  const ids = [
    await receive(zlata, 'one@x', sign(CONTENT, holder)),
    await receive(zlata, 'two@x', sign(CONTENT, holder)),
  ];
  const verdicts = () =>
    ids.map((id) => letterVerdict(previewToMail([dataBase.getPreviewById(id)!])[0]!).status);
  expect(verdicts()).toEqual(['good', 'good']);
  list = world.issuer.revocationListWith(holder, []);
  forceRevocationRefresh();
  // Opens only the first letter. The second has the same signer and must turn bad without being
  // opened, which the poll waits for.
  expect(await check(ids[0]!)).toMatchObject({ data: { signCertStatus: false } });
  await expect.poll(verdicts).toEqual(['bad', 'bad']);

  // The revocation list may also be fetched for the certificate of another person.
  const colleague = world.issuer.issue({ subject: '/CN=Яна', extensions: [...PERSON, address] });
  const other = await receive(zlata, 'three@x', sign(CONTENT, colleague));
  const third = world.issuer.issue({ subject: '/CN=Ян', extensions: [...PERSON, address] });
  // `verdicts` reads `ids` at each call and so covers this letter from now on, as its third entry.
  ids.push(await receive(zlata, 'four@x', sign(CONTENT, third)));
  expect(verdicts()).toEqual(['bad', 'bad', 'good']);
  list = world.issuer.revocationListWith(third, []);
  forceRevocationRefresh();
  // The opened letter stays good, because the new list names `third` and not `colleague`. But both
  // certificates point to the same address, so the list fetched for one must also change the
  // verdict on the other.
  expect(await check(other)).toMatchObject({ data: { signCertStatus: true } });
  await expect.poll(() => verdicts()[2]).toBe('bad');
  server.close();
});
