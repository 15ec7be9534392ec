import { expect, it } from 'vitest';
import { causeInWords } from './causeInWords';

const title = 'Не удалось подписать файл договор.pdf';

it.each([
  ["saveAsync: EACCES: permission denied, open '/сеть/договор.pdf.sig'", 'Не хватает прав на файл или папку'],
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
  ['signFile: unexpected end', title],
  [undefined, title],
])('tells the user why, when the record says "%s"', (text, cause) => {
  expect(causeInWords({ title, text })).toBe(cause);
});
