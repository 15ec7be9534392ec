/*
 * Builds the HTML of a forwarded letter: a head with sender, recipients, date and subject, then
 * the letter's own content and a closing line.
 */
import dayjs from 'dayjs';
import 'dayjs/locale/ru';
import localizedFormat from 'dayjs/plugin/localizedFormat';
import type { MailMessage } from '../../../types/mailMessage';

dayjs.extend(localizedFormat);

/**
 * The ampersand must be replaced first. Otherwise "<" would become "&lt;" and then "&amp;lt;", and
 * the reader would see the entity instead of the sign.
 */
export const escaped = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** "среда, 7 июня 2023 г., 9:05+03:00" */
export const momentInWords = (moment?: string | null): string =>
  dayjs(moment ?? undefined)
    .locale('ru')
    .format('LLLLZ');

const head = ({ From, To = [], Date, Subject }: MailMessage): string =>
  [
    '<div>\r\n<br />\r\n-------- Пересылаемое сообщение --------<br />\r\n',
    `От кого: ${escaped(From ?? '')}<br />\r\n`,
    `Кому: ${escaped(To.join(','))}<br />\r\n`,
    `Дата: ${momentInWords(Date)}<br />\r\n`,
    `Тема: ${escaped(Subject ?? '')}<br /><br />\r\n</div>\r\n`,
  ].join('');

const END = '\r\n-------- Конец пересылаемого сообщения --------<br />\r\n';

/** A letter as another one quotes it: with its head above the text. */
export function buildResendContent(letter: MailMessage): string {
  const content = letter.content ?? '';
  const tag = /<body[^>]*>/i.exec(content);
  if (!tag) return `<body>${head(letter)}${content}</body>${END}`;
  // The head goes right after the letter's own body tag, whose attributes are kept. Whatever stood
  // before that tag is left out.
  return `${tag[0]}${head(letter)}${content.slice(tag.index + tag[0].length)}${END}`;
}
