/*
 * Leads the running program through the life of a certificate: one request per template, an answer
 * from a test authority, export, signing and deletion. The steps form a chain, so moving or
 * dropping one breaks those after it. The second request (index 1) is the one that gets an answer,
 * and its certificate and key serve the rest. File dialogs take their path from dialog.json, while
 * openssl and the program's database confirm what the window shows.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { openssl, testWorld } from '../../platform/crypto/test/openssl';
import { askMain, callWorker } from './requests';
import { waitFor, Workstation } from './workstation';

/** Values by the caption of their field. Each template shows some of these fields. */
const OWNER: Readonly<Record<string, string>> = {
  'Общее имя': 'АО «Ёлки & Палки»',
  Фамилия: 'Соколова',
  'Имя Отчество': 'Елена Викторовна',
  Организация: 'АО «Ёлки & Палки»',
  Подразделение: 'Отдел № 1',
  Должность: 'Руководитель отдела',
  Область: '78 Санкт-Петербург',
  Город: 'Санкт-Петербург',
  Адрес: 'ул. Ленина, д. 1/2',
  'Адрес E-Mail': 'sokolova@volnastroy.example',
  ОГРН: '1267800004174',
  ОГРНИП: '312780000004171',
  СНИЛС: '11223344595',
  'ИНН физического лица': '780000041705',
  'ИНН юридического лица': '7800000429',
};

/**
 * The order matters: a new form starts with the first name, and the position names the container,
 * key 0 to key 4. Position 1 is the request that is answered.
 */
const TEMPLATES = [
  'Шаблон по умолчанию',
  'Сертификат КЭП индивидуального предпринимателя',
  'Сертификат КЭП физического лица',
  'Сертификат КЭП юридического лица',
  'Шаблон с расширенным списком полей',
];

it('leads from a request over the answer of an authority to a signature, and removes exactly one key', async () => {
  const station = new Workstation();
  const folder = join(station.home, 'Запросы');
  mkdirSync(folder);
  const document = join(station.home, 'договор.txt');
  writeFileSync(document, 'Договор');
  /** Sets the path that the next file dialog returns. */
  const choose = (path: string) => writeFileSync(join(station.home, 'dialog.json'), JSON.stringify([path]));
  const { root, issuer, revocationLists } = testWorld();
  try {
    const page = await station.start([document]);
    // Without the exact match, a short name such as "Сертификаты" would also fit "Личные
    // сертификаты", and a click on several matches fails.
    const press = (name: string, role: 'button' | 'menuitem' | 'tab' | 'checkbox' = 'button') =>
      page.getByRole(role, { name, exact: true }).click();
    const field = (name: string) => page.getByRole('textbox', { name });
    const row = (text: string) => page.getByRole('row').filter({ hasText: text });
    const heading = (name: string) => page.getByRole('heading', { level: 1, name }).waitFor();
    // Imports share one path, so a call must be awaited before the next one overwrites the file.
    const bring = async (store: string, content: Uint8Array) => {
      const path = join(station.home, 'imported');
      writeFileSync(path, content);
      await askMain(page, 'importCertificate', { path, store });
    };
    // Wait until the program has switched to the tab with the opened document, or else it would interrupt the next steps.
    await row('договор.txt').waitFor();
    await bring('ROOT', root.certificate);
    await bring('CA', issuer.certificate);
    await press('Меню');
    await press('Сертификаты');
    await press('Списки отзыва');
    // After the first list (index 0) two rows are expected, after the second three. The wait also
    // keeps the next round from overwriting the file before it has been read.
    for (const [index, list] of revocationLists.entries()) {
      const path = join(station.home, 'список.crl');
      writeFileSync(path, list);
      choose(path);
      await press('Импорт из файла');
      // The header is a row, too.
      await waitFor(async () => (await page.getByRole('row').count()) === index + 2, 'the revocation list');
    }
    await press('Личные сертификаты');

    // The chosen path stays in force until it is replaced, so the rounds save into this folder
    // without setting it again.
    choose(folder);
    const requests = new Set<string>();
    for (const [index, template] of TEMPLATES.entries()) {
      await press('Добавить сертификат');
      await press('Создать запрос', 'menuitem');
      await press('Сохранить в: Папка не указана');
      await press(`Шаблон сертификата: ${TEMPLATES[0]}`);
      await press(template);
      await page.getByText('Выберите шаблон').waitFor({ state: 'hidden' });
      // Reads which fields this template offers instead of keeping a list per template. This does
      // not wait for anything, so the chooser must have closed before.
      const asked = await page
        .getByRole('textbox', { disabled: false })
        .evaluateAll((fields) => fields.map((one) => (one as HTMLInputElement).placeholder).filter(Boolean));
      // A template with a new caption needs an entry in OWNER, or else the value is undefined and
      // filling the field fails.
      const owner = asked.map((caption) => [caption, OWNER[caption]!] as const);
      for (const [caption, value] of owner) await page.getByPlaceholder(caption, { exact: true }).fill(value);
      await press('Параметры ключа', 'tab');
      await field('Контейнер').fill(`key ${index}`);
      // The errors need a container that exists already, and key 0 does since the first round. The
      // checkbox concerns the key that is exported after the loop.
      if (index === 1) {
        // Validation errors must not clear the form.
        await press('Пометить ключи как экспортируемые', 'checkbox');
        await field('Контейнер').fill('key 0');
        await press('Сохранить');
        await page.getByText('Контейнер с таким именем уже есть').waitFor();
        await field('Контейнер').fill('key 1');
        await press('Сведения о владельце', 'tab');
        // The last two digits are a checksum: 1·9+1·8+2·7+2·6+3·5+3·4+4·3+4·2+5·1 = 95, so 96 must
        // be refused.
        await field('СНИЛС').fill('11223344596');
        await press('Сохранить');
        await page.getByText('Не правильно введены данные').waitFor();
        // The number as it is printed, with a gap that is typed afterwards.
        await field('СНИЛС').fill('112-233-495');
        // The caret goes before the final 95, and 4, a space and 5 make 11223344595. If removing
        // the space threw the caret to the end, the result would be 11223344955.
        for (const key of ['ArrowLeft', 'ArrowLeft', '4', ' ', '5']) await page.keyboard.press(key);
        expect(await field('СНИЛС').inputValue()).toBe(OWNER['СНИЛС']);
      }
      await press('Сохранить');
      await heading('Сертификаты');

      // The new file is the one that earlier rounds have not recorded. Reading the folder does not
      // wait, so the heading above must have appeared first.
      const [name, ...others] = readdirSync(folder).filter((one) => !requests.has(one));
      expect(others).toEqual([]);
      requests.add(name!);
      const path = join(folder, name!);
      // The -verify option checks the request's signature with its own public key. The utf8 name
      // option keeps Cyrillic values readable, which the comparisons below need.
      const read = openssl(['req', '-in', path, '-verify', '-noout', '-text', '-nameopt', 'utf8']).toString();
      for (const [, value] of owner) expect(read).toContain(value);
      expect(read).toContain('Digital Signature, Non Repudiation, Key Encipherment, Data Encipherment');
      if (index !== 1) continue;

      const answer = join(station.home, 'ответ.cer');
      writeFileSync(answer, issuer.issueOn(readFileSync(path)));
      choose(answer);
      await press('Добавить сертификат');
      await press('Импорт из файла', 'menuitem');
      await row('Палки').getByRole('img', { name: 'Действителен' }).waitFor();
      // The dialog still points to the answer, and the next rounds save into the folder again.
      choose(folder);
    }

    const key = join(station.home, 'ключ.pfx');
    choose(key);
    await press('Экспортировать');
    await page.getByRole('combobox', { name: 'Экспорт закрытого ключа' }).click();
    await page.getByRole('option', { name: 'Экспортировать закрытый ключ', exact: true }).click();
    for (const name of ['Пароль', 'Подтверждение пароля']) {
      await page.getByPlaceholder(name, { exact: true }).fill('тайна');
    }
    await press('Выполнить');
    await waitFor(() => existsSync(key), 'the exported key');
    // With -nodes the key is written unencrypted. Otherwise the heading would be BEGIN ENCRYPTED
    // PRIVATE KEY and the check would fail.
    const exported = openssl(['pkcs12', '-in', key, '-nodes', '-passin', 'pass:тайна']).toString();
    expect(exported).toContain('BEGIN PRIVATE KEY');

    await press('Создать профиль подписи');
    await press('Сохранить');
    await heading('Сертификаты');
    const database = new Sqlite(join(station.data, 'db', 'quorvex_zode.db'));
    const signer = database
      .prepare("SELECT profile ->> '$.selectedCertificateOfSign' FROM sign_profiles WHERE id = 2")
      .pluck();
    const account = database.prepare('SELECT certificate FROM MailAccount').pluck();
    // The account gets the same text as the signing profile. The check that follows proves that a
    // certificate was there, so finding {} after the deletion means something.
    database.prepare('INSERT INTO MailAccount (certificate) VALUES (?)').run(signer.get());
    expect(account.get()).toContain('Палки');

    await page.getByRole('tab', { name: 'Подпись и шифрование' }).click();
    await page.getByRole('switch', { name: 'Подписать' }).click();
    await page.getByPlaceholder('Выбрать сертификаты').fill('Палки');
    await page.getByRole('option').filter({ hasText: 'Палки' }).click();
    await press('Выполнить');
    await press('Подтверждаю');
    await heading('Операция выполнена успешно');
    // No separate content is passed, so the text that openssl prints must come from within the
    // .sig file.
    const chain = ['-CAfile', root.certificateFile, '-certfile', issuer.certificateFile, '-purpose', 'any'];
    const signature = ['-inform', 'DER', '-in', `${document}.sig`];
    expect(openssl(['cms', '-verify', '-binary', ...signature, ...chain]).toString()).toBe('Договор');

    await page.getByRole('tab', { name: 'Сертификаты' }).click();
    await press('Удалить');
    await page.getByRole('checkbox', { name: 'Удалить связанный с сертификатом контейнер' }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click();
    await page.getByText('У вас пока нет личных сертификатов').waitFor();
    // The signing profile and the mail account lose the deleted certificate.
    await waitFor(() => account.get() === '{}' && signer.get() === '{}', 'profile and account');
    database.close();
    await press('Ключи');
    await row('key 0').waitFor();
    // Deleting the certificate took key 1 with it and must leave the containers of the unanswered
    // requests alone.
    expect(await page.getByRole('gridcell', { name: /^key/ }).allInnerTexts()).toEqual([
      'key 0',
      'key 2',
      'key 3',
      'key 4',
    ]);
    // The list also shows keys that are created elsewhere.
    await callWorker(page, 'certificateRequest', {
      certificateRequests: { '2_5_4_3': 'Анна' },
      CRKeyParametres: { containerName: 'key of Anna' },
    });
    await row('key of Anna').waitFor();
  } finally {
    await station.end();
  }
});
