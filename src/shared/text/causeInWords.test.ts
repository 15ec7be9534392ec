/*
 * Feeds journal texts to `causeInWords` and compares the result with the one sentence a user
 * should read. The rows cover system error codes, names of failed functions before the cause,
 * prefixes of syncs and service commands, and quotes with colons in them. They share one title,
 * which comes back only when a text has no part that starts like a sentence for the user.
 */
import { expect, it } from 'vitest';
import { causeInWords } from './causeInWords';

/**
 * Expected by the last two rows: "signFile: unexpected end" has no Russian part, and an undefined
 * text is treated as empty. A text such as "Не удалось сохранить: unexpected end" does not fall
 * back to it, because a sentence that merely repeats the failure is still used if there is no
 * better one.
 */
const title = 'Не удалось подписать файл договор.pdf';

// Two rows pin down how quotes are counted. In «Re: ООО «Ромашка»: Договор» a closing quote still
// follows, so the colons inside do not split the text. In "«Договор ООО «Ромашка»: Сертификат
// отозван" one quote stays open with no closing one after it, so the colon does split and the
// cause is found.
it.each([
  ["saveAsync: EACCES: permission denied, open '/сеть/договор.pdf.sig'", 'Не хватает прав на файл или папку'],
  [
    "encryptFile: ENOTCONN: socket is not connected, open '/флешка/договор.pdf.enc'",
    'Диск отключён или неисправен, проверьте его и повторите',
  ],
  ['addWidgetWithPicture: Штамп больше страницы', 'Штамп больше страницы'],
  [
    'loadAsync: В файле нет подписи, или она повреждена: Neither a binary structure nor Base64 text',
    'В файле нет подписи, или она повреждена',
  ],
  [
    'Не удалось выполнить синхронизацию: 127.0.0.1:8443 не принимает имя пользователя или пароль',
    '127.0.0.1:8443 не принимает имя пользователя или пароль',
  ],
  ['Не удалось сохранить: unexpected end', 'Не удалось сохранить'],
  [
    'signFile: Нет связи с tsp.office.ru: сервер не отвечает',
    'Нет связи с tsp.office.ru: сервер не отвечает',
  ],
  ['save: dav.office.ru отвечает: Forbidden (403)', 'dav.office.ru отвечает: Forbidden (403)'],
  ['Сервис office.ru не принял ответ: Ссылка устарела', 'Сервис office.ru не принял ответ: Ссылка устарела'],
  [
    'fetch: Нет связи с imap.office.ru: соединение прервано: Ошибка соединения. Code: 1',
    'Нет связи с imap.office.ru: соединение прервано',
  ],
  [
    'Ошибка синхронизации почтового аккаунта Пётр (email: petr@office.ru, id: 2) fetchMail: Нет связи с imap.office.ru: соединение прервано: Ошибка соединения. Code: 1',
    'Нет связи с imap.office.ru: соединение прервано',
  ],
  [
    'Ошибка синхронизации почтового аккаунта Пётр (email: petr@office.ru, id: 2) ENOSPC: no space left on device, write',
    'На диске нет места',
  ],
  [
    'moveMessages: Ошибка перемещения сообщения с id=20: Нет связи с imap.office.ru: сервер не отвечает',
    'Нет связи с imap.office.ru: сервер не отвечает',
  ],
  ['sendMessageOperation: socket closed: Ошибка соединения. Code error: 1', 'Ошибка соединения'],
  [
    'Во время обработки API запроса произошла ошибка:\nsignAndEncrypt.upload\nСервис office.ru не принял ответ (500)',
    'Сервис office.ru не принял ответ (500)',
  ],
  [
    'Во время обработки API запроса произошла ошибка:\nsignAndEncrypt.parameters\ngetTrustedServiceCertificates: CURL error:office.ru:8443 не отвечает 30 с',
    'office.ru:8443 не отвечает 30 с',
  ],
  [
    'Во время обработки API запроса произошла ошибка:\nsignAndEncrypt.parameters\nEFBIG: file too large, write',
    'Файл слишком велик для этого диска, сохраните его на другой',
  ],
  [
    "copy: Unknown system error -116: Unknown system error -116, open '/сеть/a'",
    'Папка на сетевом диске изменилась, откройте её заново и повторите',
  ],
  [
    "getFileInfo: ENOENT: no such file or directory, stat '/архив/\ufffd\ufffd.pdf'",
    'Имя записано в другой кодировке, переименуйте файл или папку',
  ],
  [
    'Оно ждёт в своей вкладке: «Re: ООО «Ромашка»: Договор»',
    'Оно ждёт в своей вкладке: «Re: ООО «Ромашка»: Договор»',
  ],
  [
    'signFile: Не удалось подписать «Договор ООО «Ромашка»: Сертификат отозван: Bad state',
    'Сертификат отозван',
  ],
  ['signFile: unexpected end', title],
  [undefined, title],
])('tells the user why, when the record says "%s"', (text, cause) => {
  expect(causeInWords({ title, text })).toBe(cause);
});
