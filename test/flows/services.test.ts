/*
 * Sends the worker of a running program a long table of calls and compares the answers with the
 * form expected for each function, on success and on failure. The first two tests share one
 * Workstation with its page and a folder of sample files; the third starts its own, because it has
 * to spoil the data folder before the start. Certificates are made by a call to the worker and
 * then looked up by name, so names must not repeat between tests. Within the table the order of
 * rows matters, since later rows expect what earlier ones have stored, changed or deleted.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { initNewMessage } from '../../src/shared/mail/mailMessages';
import type { CertificateRequestParams } from '../../src/types/certificates';
import type { CardDavAccountForm, LdapProfile } from '../../src/types/contacts';
import type { PkiItem } from '../../src/types/pkiItem';
import { answersTo, callWorker, type Call } from './requests';
import { waitFor, Workstation } from './workstation';

let station: Workstation;
let page: Page;
/**
 * Holds the sample files. Its Cyrillic name, and those of the files in it, take part in the test,
 * because the paths travel to the worker and come back in results and error titles.
 */
let folder: string;
beforeAll(async () => {
  station = new Workstation();
  page = await station.start();
  folder = join(station.home, 'Документы');
  // With `recursive`, `folder` itself is created along with its subfolder, so `aFile` can write
  // into it at once.
  mkdirSync(join(folder, 'папка'), { recursive: true });
});
afterAll(() => station.end());

/**
 * Writes a file into the shared folder, replacing one of the same name, and returns its full path.
 * The default content is a single byte, which the table relies on when it expects `size: 1` for
 * the document.
 */
const aFile = (name: string, content = 'x'): string => {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
};

/**
 * The container name is derived from the subject name: "Мария" gives the container "ключ Мария". A
 * second request with the same name therefore meets a container that is already taken, and the
 * table uses this to provoke `isContainerTaken`.
 */
const aRequest = (name: string): CertificateRequestParams => ({
  certificateRequests: { '2_5_4_3': name },
  CRKeyParametres: { digitalSignature: true, containerName: `ключ ${name}` },
  selfSigned: true,
});

/**
 * Has the worker create a certificate, then reads the list back and picks the entry by its subject
 * name. The tests so get the item exactly as the worker lists it and can pass it on to other
 * calls. `find` takes the first match, so a name must be used for one certificate per station.
 */
async function aCertificate(name: string): Promise<PkiItem> {
  await callWorker(page, 'certificateRequest', aRequest(name));
  const { data = [] } = await callWorker(page, 'getCerts', true);
  return data.find(({ subjectFriendlyName }) => subjectFriendlyName === name)!;
}

/**
 * Asks for the journal anew on every use, so that `waitFor` can call it repeatedly until a line
 * turns up.
 */
const titles = () => station.journal().map(({ title }) => title);

// The certificate and the files must exist before the table is built, because its rows contain
// their paths and properties.
it('answers each call once in the form of its function, whether it goes well or fails', async () => {
  const own = await aCertificate('Мария');
  // A copy of the real item with its identifying fields replaced, for the rows that expect a
  // failure. The issuer name is changed as well because it appears in an error title: "Ошибка при
  // получении Х509 сертификата Никто".
  const unknown: PkiItem = { ...own, x509: '', hash: '0'.repeat(40), issuerFriendlyName: 'Никто' };
  // `document` stays in place for the whole table, while `signed` is deleted by the last row.
  const [document, signed] = [aFile('договор.txt'), aFile('данные.BIN')];
  // Expects exactly one error message and compares nothing but its title. The result is an object,
  // so a row can spread it beside `result` or use it within `result`, depending on where the
  // function in question reports its errors.
  const failed = (title: string) => ({ errorMsgs: [expect.objectContaining({ title }) as object] });
  // Nothing creates this path, so rows can use it for a file or folder that does not exist.
  const missing = join(folder, 'нет');

  // This test adds no mail account, so the id 9 matches none here or in the other mail rows.
  const nowhere = { sourceAccountId: 9, sourceFolderId: 9, targetAccountId: 9, targetFolderId: 9 };

  // Pairs of a call and the fields expected in its answer besides `functionName` and `callId`.
  // Take care when moving rows: saving the CardDAV account returns the id 1, the next row changes
  // the password of account 1, the list must then show "тайна", and a later row deletes account 1.
  // In `findChangedFiles`, both paths are given with size 0; the document really has 1 byte and is
  // reported, the missing file is not.
  const cases: [Call, object][] = [
    [['getDocumentsDirectory'], { result: join(station.data, 'Documents') }],
    [['setupLogger'], { result: {} }],
    [['setGlobalOption', { option: 'strictZodeForMail', value: true }], { result: {} }],
    [
      ['setGlobalOption', { option: 'x', value: true }],
      { result: {}, ...failed('Ошибка сохранения настроек') },
    ],
    [['getGlobalOption', 'strictZodeForApi'], { result: false }],
    [['getGlobalOption', 'x'], { result: {}, ...failed('Ошибка получения значения настроек') }],
    [['handleAPICalls', { argv: ['--hidden'], key: 'x', areAllLocalAPICallsAllowed: false }], { result: {} }],
    [['saveContactsColumnsSettings', [{ id: 'name' }]], { result: {} }],
    [['saveCardDavAccount', { name: 'Телефон' } as CardDavAccountForm], { result: 1 }],
    [['modifyCardDavAccount', { id: 1, password: 'тайна' }], { result: true }],
    [
      ['modifyCardDavAccount', { id: 9, name: 'x' }],
      { result: {}, ...failed('Ошибка сохранения аккаунта cardDav') },
    ],
    [
      ['getCardDavAccounts'],
      { result: [expect.objectContaining({ name: 'Телефон', password: 'тайна' }) as object] },
    ],
    [
      ['fetchLdap', { id: 9, serverUrl: '' } as LdapProfile],
      { result: {}, ...failed('Не удалось подключиться к LDAP') },
    ],
    [['syncCardDavAccount', 9], { result: {}, ...failed('Ошибка синхронизации аккаунта cardDav') }],
    [
      ['saveCardDavContact', { contact: {}, addrBookId: 1, editMode: false }],
      { result: {}, ...failed('Ошибка изменения контактов cardDav') },
    ],
    [
      ['deletecardDavContact', ['x', '9.cardDav']],
      { result: {}, ...failed('Ошибка удаления контактов cardDav') },
    ],
    [['deleteCardDavAccount', 1], { result: true }],
    [['getCardDavContacts'], { result: [] }],
    [['cardDavContactsChangeBasketState', [{ id: '1.cardDav', isInTheBasket: true }]], { result: 1 }],

    [['getCerts', false], { result: { data: [own], errorMsgs: [] } }],
    [['getCertX509', own], { result: expect.stringMatching(/^-----BEGIN CERTIFICATE-----/) as string }],
    [['getCertX509', unknown], { result: '', ...failed('Ошибка при получении Х509 сертификата Никто') }],
    [
      ['getCertStatus', own],
      {
        result: {
          data: false,
          reason: expect.stringMatching(/^Сертификат выдан самому себе/) as string,
          isNotForEncryption: true,
        },
      },
    ],
    [['getCertStatus', unknown], { result: failed('Не удалось проверить сертификат') }],
    [['getCertChain', own], { result: { data: [expect.objectContaining({ hash: own.hash }) as PkiItem] } }],
    [['getCertChain', unknown], { result: failed('Не удалось построить цепочку') }],
    [['getCertChain', {}], { result: { data: [] } }],
    [['addCertToAddressBook', own], { result: { data: true } }],
    [['addCertToAddressBook', { x509: 'x' }], { result: failed('Не удалось сохранить сертификат') }],
    [
      ['certificateRequest', aRequest('Мария')],
      { result: { ...failed('Не удалось создать сертификат '), isContainerTaken: true } },
    ],
    [['clearDecryptedAttachesCache'], { result: {} }],
    [
      ['getContainers'],
      { result: { data: [expect.objectContaining({ friendlyName: 'ключ Мария' }) as object] } },
    ],
    [['installCertificateFromContainer', own.key!], { result: {} }],
    [
      ['installCertificateFromContainer', 'x'],
      { result: failed('Не удалось установить сертификат из контейнера x') },
    ],
    [['removeContainer', { name: 'x' }], { result: failed('Не удалось удалить контейнер x') }],
    [['removeContainerByCeritificate', unknown], { result: failed('Не удалось удалить контейнер ') }],
    [['removeCertificate', unknown], { result: failed('Не удалось удалить сертификат ') }],

    [['processFile', []], {}],
    [['stopProcessFile', 'x'], { result: {} }],
    [['reverseProcessFile', { files: [], unzipNeeded: false }], {}],
    [
      ['getPropertiesByFilePath', { file: document }],
      { result: { data: [expect.objectContaining({ id: document, size: 1 }) as object], errorMsgs: [] } },
    ],
    [
      ['getPropertiesByFilePath', { file: missing }],
      { result: { data: [], ...failed(`Не удалось получить свойства файла: ${missing}`) } },
    ],
    [
      ['getDroppedFiles', { paths: [missing, document] }],
      {
        result: {
          data: [expect.objectContaining({ id: document }) as object],
          ...failed(`Не удалось получить свойства файла: ${missing}`),
        },
      },
    ],
    [
      ['findChangedFiles', { files: [document, missing].map((path) => ({ path, size: 0 })) }],
      { result: [document] },
    ],
    [['getFolderStatus', document], { result: true }],
    [['getFolderStatus', missing], { result: false }],
    [['getMailAttachmentsCount'], { result: 0 }],
    [['getMailAttachmentsList', {}], { result: { data: [], mark: expect.any(String) } }],
    [['checkAttachmentFileAvailability', missing], { result: false }],
    [['findMissingAttachments', [{ path: missing, previewId: 1, wanted: missing }]], { result: [missing] }],
    [
      ['writeAttachments', { folder, attachedFiles: [{ filename: 'счёт.txt', content: 'eA==', size: 1 }] }],
      { result: [join(folder, 'счёт.txt')] },
    ],
    [
      ['writeAttachments', { folder, attachedFiles: [{ filename: 'счёт.txt', size: 1 }] }],
      { result: {}, ...failed('Не удалось сохранить вложения') },
    ],
    [['writeVCardFile', { path: join(folder, 'a.vcf'), contacts: [{ name: 'Анна' }] }], { result: 1 }],
    [['getContactPhoto', '1.local'], { result: null }],
    [['getContactPhoto', '9.cardDav'], { result: {}, ...failed('Не удалось прочитать фотографию контакта') }],
    [
      ['readVCardFile', { path: missing, id: 0, fullRoute: '/contacts' }],
      { result: {}, ...failed('Не удалось импортировать контакт') },
    ],

    [['processFlagChanges', []], { result: { data: true, errorMsgs: [] } }],
    [
      ['processFlagChanges', [{ accountId: 9, folderId: 9, previewId: 9, isViewed: true }]],
      { result: { data: false, ...failed('Не удалось обновить состояние флагов') } },
    ],
    [
      ['movingMessagesToFolders', { accountId: 9, messagesToMove: [], targetFolderId: 9 }],
      { result: failed('Не удалось найти папку назначения') },
    ],
    [
      ['moveMessagesBetweenAccounts', { ...nowhere, previewIds: [9] }],
      {
        result: {
          data: [expect.objectContaining({ status: false })],
          ...failed('Ошибка перемещения сообщения в другой аккаунт'),
        },
      },
    ],
    [
      ['deleteMessage', { accountId: 9, folderId: 9, messagesToRemove: [] }],
      { result: failed('Ошибка удалении письмем из корзины') },
    ],
    [
      ['appendMessagesToServer', [{ id: 9, accountId: 9, folderId: 9, messageId: 'x' }]],
      {
        result: [{ status: false, suberrors: failed('Ошибка при добавлении сообщения на сервер').errorMsgs }],
      },
    ],
    [
      ['removeThreadsFromServer', []],
      {
        result: {
          status: true,
          messagesChanged: 0,
          profileChanges: { accountId: 0, folderChanges: [] },
          suberrors: [],
        },
        errorMsgs: [],
      },
    ],
    [
      ['verifyDecryptSmimeMessage', initNewMessage({ Message_ID: 'x', profileId: 9 })],
      { result: failed('Сообщение не найдено') },
    ],
    [
      ['saveMessageToFile', { msgId: 9, folderId: 9, savePath: missing }],
      { result: failed('Не удалось получить содержимое сообщения') },
    ],
    [['getFilesFromFolder', missing], { result: { data: [], errorMsgs: [] } }],
    [
      ['removeFiles', [{ path: missing }, { path: signed }]],
      {
        result: [
          failed(`Не удалось удалить файл ${missing}`),
          { data: { path: signed, id: signed, size: 0, name: '' } },
        ],
      },
    ],
  ];
  // Gives a list of answers for each call, at the same index as the call in `cases`. The
  // comparison starts only when this has returned, so a wrong answer does not keep later calls
  // from being made.
  const answers = await answersTo(
    page,
    cases.map(([call]) => call),
  );
  // These two fields are in every answer. Here they may be any string; the name is compared
  // exactly in the loop below.
  const { functionName, callId } = {
    functionName: expect.any(String) as string,
    callId: expect.any(String) as string,
  };
  cases.forEach(([call, expected], i) => {
    // The expected list has one element, so a missing answer fails the test just as a second one
    // does. `toEqual` ignores undefined properties but not additional defined ones: a row that
    // expects `{}`, like `processFile` with an empty list, fails as soon as the answer carries a
    // result or errors. The joined call tells in the failure message which row it was.
    expect(answers[i], call.join(' ')).toEqual([{ functionName, callId, ...expected }]);
    expect(answers[i]![0]!.functionName).toBe(call[0]);
  });
  // The last row has merely shown that the worker reports the deletion. This looks at the disk.
  expect(existsSync(signed)).toBe(false);
});

// Both calls are handed over together, so the second does not wait in the test for the answer to
// the first. Each gets the same item, which was fetched while the certificate still existed.
it('removes a certificate and then its container, although nobody waits in between', async () => {
  const own = await aCertificate('Пётр');
  const answers = await answersTo(page, [
    ['removeCertificate', own],
    ['removeContainerByCeritificate', own],
  ]);
  // Lists must agree in length, so each call has given one answer. What the calls have done is
  // checked on the containers below.
  expect(answers).toMatchObject([[{ result: {} }], [{ result: {} }]]);
  const { data } = await callWorker(page, 'getContainers');
  // The container "ключ Мария" of the first test is still there, so the list cannot be expected to
  // be empty.
  expect(data!.map(({ friendlyName }) => friendlyName)).not.toContain('ключ Пётр');
  // The journal is polled, as the line may be written later than the answer is sent.
  await waitFor(() => titles().includes('Удалён контейнер ключ Пётр'), 'the journal line');
});

// Uses a Workstation of its own, so that the damage does not reach the other tests.
it('goes on without the folder of keys and certificates, and says so when it is needed', async () => {
  const other = new Workstation();
  try {
    // The data folder does not have to exist before the first start, so it is created here to hold
    // the obstacle.
    mkdirSync(other.data, { recursive: true });
    // As long as a regular file has this name, no folder can be created there. It must be written
    // before the program starts.
    writeFileSync(join(other.data, 'provider'), 'a file in the place of the folder');
    // The first and third call need the missing folder and must report it. The second must give an
    // empty list without errors, and the last shows that a setting can still be read.
    const calls: Call[] = [
      ['getCerts', true],
      ['getCerts', false],
      ['getContainers'],
      ['getGlobalOption', 'strictZodeForApi'],
    ];
    expect(await answersTo(await other.start(), calls)).toMatchObject([
      [{ result: { errorMsgs: [{ title: 'Не удалось загрузить сертификаты ' }] } }],
      [{ result: { data: [], errorMsgs: [] } }],
      [{ result: { errorMsgs: [{ title: 'Не удалось загрузить контейнеры' }] } }],
      [{ result: false }],
    ]);
  } finally {
    // `afterAll` ends only the shared station, so this one has to be ended here, even if the start
    // or a comparison fails.
    await other.end();
  }
});
