import type { MailMessage } from '../../types/mailMessage';

export const escaped = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/**
 * Limit for the recipients in a quotation. Thousands of addresses would block the window for seconds, and again in each answer.
 */
const MOST_NAMED = 500;

function named(people: readonly string[]): string {
  const others = people.length - MOST_NAMED;
  return escaped(people.slice(0, MOST_NAMED).join(',')) + (others > 0 ? ` и ещё ${others}` : '');
}

const headOf = ({ From, To = [], Subject }: MailMessage, moment: string): string =>
  [
    '<div>\r\n<br />\r\n-------- Пересылаемое сообщение --------<br />\r\n',
    `От кого: ${escaped(From ?? '')}<br />\r\n`,
    `Кому: ${named(To)}<br />\r\n`,
    `Дата: ${moment}<br />\r\n`,
    `Тема: ${escaped(Subject ?? '')}<br /><br />\r\n</div>\r\n`,
  ].join('');

/** Header of each letter if a whole conversation is forwarded. */
const headOfOne = ({ From, To = [], Subject }: MailMessage, moment: string): string =>
  [
    '<div><br />\r\n-------- Пересылаемое сообщение --------<br />\r\n',
    `От кого: ${escaped(From ?? '')} <br />\r\n`,
    `Кому: ${named(To)} <br />\r\n`,
    `Дата: ${moment} <br />\r\n`,
    `Тема: ${escaped(Subject ?? '')} <br />\r\n</div>\r\n `,
  ].join('');

const END = '\r\n-------- Конец пересылаемого сообщения --------<br />\r\n';

const IS_DOCUMENT = /^[\s\uFEFF]*<(!|\?xml|html|head|meta|title|style|body)/i;

/**
 * Finds the body tag of a letter that is an HTML document. In other letters, a body tag belongs to a quoted letter below the
 * text.
 */
export const findBodyTag = (content: string): RegExpExecArray | null =>
  IS_DOCUMENT.test(content) ? /<body(?:(?!<body)[^>])*>/i.exec(content) : null;

/** Returns the HTML of a quoted letter, with its header above the text. `moment` is the date as the header shows it. */
export function quoteLetter(letter: MailMessage, moment: string, isOneOfMany = false): string {
  const content = letter.content ?? '';
  const head = (isOneOfMany ? headOfOne : headOf)(letter, moment);
  const tag = findBodyTag(content);
  if (!tag) return `<body>${head}${content}</body>${END}`;
  return `${tag[0]}${head}${content.slice(tag.index + tag[0].length)}${END}`;
}
