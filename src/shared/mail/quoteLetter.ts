import type { MailMessage } from '../../types/mailMessage';

export const escaped = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** Nobody reads more, and the addresses of thousands would keep the window busy for seconds, in each answer anew. */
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

/** Of a letter of a conversation that is handed on as a whole. */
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

/** Where the text of a letter begins. In a letter that is no document a body is that of one it quotes, below its own text. */
export const findBodyTag = (content: string): RegExpExecArray | null =>
  IS_DOCUMENT.test(content) ? /<body(?:(?!<body)[^>])*>/i.exec(content) : null;

/** A letter as another one quotes it: with its head above the text. `moment` is its date as the head tells it. */
export function quoteLetter(letter: MailMessage, moment: string, isOneOfMany = false): string {
  const content = letter.content ?? '';
  const head = (isOneOfMany ? headOfOne : headOf)(letter, moment);
  const tag = findBodyTag(content);
  if (!tag) return `<body>${head}${content}</body>${END}`;
  return `${tag[0]}${head}${content.slice(tag.index + tag[0].length)}${END}`;
}
