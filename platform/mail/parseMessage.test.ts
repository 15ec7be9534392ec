/*
 * Feeds whole letters to parseMessage and compares the header, the renderings and the lists of
 * attachments. One test composes a letter first and expects it back. The others write the source
 * by hand, with read for letters in UTF-8, part and mixed for multiparts, and buffers of their own
 * where the exact bytes or the charset matter. Many cases are huge or malformed on purpose: the
 * parser has to stay quick and still show the subject and something readable.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { encode } from 'iconv-lite';
import { expect, it } from 'vitest';
import { composeMessage, newMessageId, type NewMessage } from './mime/composeMessage';
import { parseMessage, type ParsedMessage } from './parseMessage';

const folder = mkdtempSync(join(tmpdir(), 'letters-'));

/**
 * The optional \r in the pattern keeps line ends that are already CRLF from getting a second
 * carriage return. The string becomes UTF-8, so letters in other charsets cannot be built with
 * this helper.
 */
const read = (letter: string): Promise<ParsedMessage> =>
  parseMessage({ content: Buffer.from(letter.replace(/\r?\n/g, '\r\n')) }, folder);

const names = ({ attachments }: ParsedMessage): string[] => attachments.map(({ filename }) => filename);

/**
 * A letter with a page and a boundary of its own. Attached to another letter, it must come back
 * byte for byte, and its page must not replace that of the outer letter.
 */
const ATTACHED = [
  'Subject: inner',
  'Content-Type: multipart/mixed; boundary=i',
  '',
  '--i',
  'Content-Type: text/html',
  '',
  '<b>inner</b>',
  '--i--',
  '',
].join('\r\n');

it.each([
  ['"x, anna@office.ru, y"@evil.org', '"x anna@office.ru y"@evil.org'],
  ['"x <anna@office.ru>"@evil.org', '"x anna@office.ru "@evil.org'],
  ['Анна <"a, anna@office.ru"@evil.org>', 'Анна <"a anna@office.ru"@evil.org>'],
])('finds no other address in %s', async (from, expected) => {
  const content = Buffer.from(`From: ${from}\r\n\r\nText`);
  expect((await parseMessage({ content }, folder)).header.from).toBe(expected);
});

it('reads a letter as it was written, with all that belongs to it', async () => {
  // The subject contains a line break followed by "Bcc:", which must stay part of the subject and
  // not become a field: the test expects an empty bcc list. The page names its picture as
  // "лого%401", the percent-encoded form of the content ID "лого@1", so the two match only after
  // decoding.
  const letter: NewMessage = {
    header: {
      date: new Date('2024-03-05T10:00:00Z'),
      sender: 'anna@office.ru',
      from: 'Иванова, Анна <anna@office.ru>',
      to: ['"Борис" <boris@x.ru>', 'вера@пример.рф'],
      cc: [],
      replyTo: ['anna@office.ru'],
      subject: 'Счёт\r\nBcc: victim@x.ru',
      userAgent: 'Mail',
      messageID: newMessageId('Анна <anna@office.ru>'),
      inReplyTo: ['1@x.ru'],
      references: ['0@x.ru', '1@x.ru'],
      extraHeaders: { 'Disposition-Notification-To': '<anna@office.ru>' },
    },
    htmlBody: '<p>Привет <img src="cid:лого%401"></p>',
    textBody: 'Другой текст',
    attachments: [
      { filename: 'Счёт № 17.pdf', content: Buffer.from('PDF') },
      { filename: 'письмо.eml', content: Buffer.from('Subject: a\n\nтекст\n'), mimeType: 'message/rfc822' },
      { filename: 'Договор.eml', content: Buffer.from(ATTACHED) },
      { filename: 'saved.eml', content: Buffer.from('Subject: a\n\ntext\n') },
      { filename: 'unseen.png', content: Buffer.from('PNG'), contentID: 'unseen' },
    ],
    relatedAttachments: [{ filename: 'logo.png', content: Buffer.from('PNG'), contentID: 'лого@1' }],
  };
  const source = await composeMessage(letter, folder);
  const message = await parseMessage(source, folder);
  // The lookup function is taken out because toEqual compares functions by identity, and no
  // expected value could equal it.
  const { extraHeaderValueForName, ...header } = message.header;
  expect(header).toEqual({
    date: letter.header.date,
    sender: 'anna@office.ru',
    // Lists are joined with ", ", so names must not contain it.
    from: 'Иванова Анна <anna@office.ru>',
    to: ['Борис <boris@x.ru>', 'вера@пример.рф'],
    cc: [],
    bcc: [],
    replyTo: ['anna@office.ru'],
    subject: 'Счёт Bcc: victim@x.ru',
    messageID: letter.header.messageID,
    inReplyTo: ['1@x.ru'],
    references: ['0@x.ru', '1@x.ru'],
  });
  // The name is asked for in lower case although the letter was composed with capitals.
  expect(extraHeaderValueForName('disposition-notification-to')).toBe('<anna@office.ru>');
  // The plain text comes from the page: "Привет" and not the "Другой текст" that was sent as
  // textBody.
  expect([message.HtmlRendering, message.PlainTextRendering]).toEqual([letter.htmlBody, 'Привет']);
  // The page never mentions the content ID of unseen.png, so the file is listed, and ahead of the
  // others although it was given last. logo.png is missing here because the page shows it.
  expect(names(message)).toEqual(['unseen.png', 'Счёт № 17.pdf', 'письмо.eml', 'Договор.eml', 'saved.eml']);
  expect(message.attachments.slice(2)).toMatchObject([
    // A letter with 8-bit characters is not attached as message/rfc822: servers could change it on its way.
    { content: Buffer.from('Subject: a\n\nтекст\n') },
    { content: Buffer.from(ATTACHED), mimeType: 'message/rfc822' },
    { content: Buffer.from('Subject: a\n\ntext\n') },
  ]);
  expect(message.htmlInlineAttachments).toMatchObject([{ filename: 'logo.png', contentID: 'лого@1' }]);
  const { content } = source as { content: Buffer };
  // As latin1, each byte is one character, so the pattern sees the real bytes. Servers expect
  // CRLF, so the bare line feeds of the attached letters must not appear in the source as they
  // are.
  expect(/[^\r]\n/.test(content.toString('latin1'))).toBe(false);
});

it('makes of plain text a page with links, and of a letter without a header the best it can', async () => {
  const message = await read('Subject: x\n\nСм. https://x.ru/a?b=1&c="2" <b>@anna</b>\n  а  б\n');
  // The address ends before the quotation mark, so "2" stays outside the link.
  expect(message.HtmlRendering).toContain(
    '<a href="https://x.ru/a?b=1&amp;c=">https://x.ru/a?b=1&amp;c=</a>',
  );
  // Of two blanks, the first becomes &nbsp; and the second stays: at the start of a line because
  // it is the first character, and between words because another blank follows it.
  expect(message.HtmlRendering).toContain('<br>\n&nbsp; а&nbsp; б</p>');
  expect(message.HtmlRendering).not.toMatch(/<b>|twitter/);
  expect((await read('\nтекст')).PlainTextRendering).toBe('текст');
  // Fields that are absent or unreadable give undefined, an empty string or an empty list, and the
  // letter is read all the same.
  expect((await read('Date: whenever\n\n')).header).toMatchObject({ date: undefined, messageID: '', to: [] });
});

// MSK is three hours ahead of UTC, so 09:07 becomes 06:07; EST is five hours behind, which gives
// 14:07. A zone that nobody knows counts as UTC, so the letter keeps a date.
it.each([
  ['Thu, 31 Dec 2026 09:07:00 MSK', '06:07'],
  ['Thu, 31 Dec 2026 09:07:00 +0300 (MSK)', '06:07'],
  ['31 Dec 2026 09:07 EST', '14:07'],
  ['Thu, 31 Dec 2026 09:07:00 XYZ', '09:07'],
])('reads the time of a letter that says "%s"', async (date, time) => {
  const { header } = await read(`Date: ${date}\n\n`);
  expect(header.date?.toISOString()).toBe(`2026-12-31T${time}:00.000Z`);
});

it('names everybody whom a letter names as its author, in whichever field', async () => {
  const from = 'From: Анна <anna@office.ru>\n';
  // The same author stands in two fields and must be named once, while the different one in the
  // third must not be lost.
  const message = await read(`${from}Subject: x\n${from}From: oleg@evil.ru\n\nx`);
  expect(message.header.from).toBe('Анна <anna@office.ru>, oleg@evil.ru');
});

it('reads a letter at once whose author has an address of nothing but blanks', async () => {
  const message = await read(`From: "a${' '.repeat(1_000_000)}b, c"@office.ru\n\nx`);
  // Runs of blanks are shortened before the comparison, so the test does not fix how many of them
  // remain.
  expect(message.header.from.replace(/ +/g, ' ')).toBe('"a b c"@office.ru');
});

// U+0301 is an accent that is drawn over the letter before it, so thousands of them would pile up
// on one "e". Thirty stay, and the text after them is kept.
it('leaves no more marks on a letter than languages have', async () => {
  const { header } = await read(`Subject: Йод e${'\u0301'.repeat(9000)}!\n\nx`);
  expect(header.subject).toBe(`Йод e${'\u0301'.repeat(30)}!`);
});

it('takes no day for another one', async () => {
  // This may be 5 January or 1 May, so no date is better than a wrong one. The ISO form below has
  // only one reading; month 0 is January.
  expect((await read('Date: 05.01.2026 09:07\n\n')).header.date).toBeUndefined();
  expect((await read('Date: 2026-01-05T09:07:00Z\n\n')).header.date?.getUTCMonth()).toBe(0);
});

/**
 * Further fields in `more` need their own line break at the end. The one after them makes the
 * blank line that ends the header; without it, the content would be read as a field.
 */
const part = (type: string, content = 'x', more = '') => `--b\nContent-Type: ${type}\n${more}\n${content}\n`;
const mixed = (parts: string) =>
  `Subject: Важно\nContent-Type: multipart/mixed; boundary=b\n\n${parts}--b--\n`;

// Only a part that an img tag refers to, and that is a PNG by its type or its name, is left out of
// the list. A link, a PDF or a TIFF keeps the part among the attachments, where the reader can
// open it.
it.each([
  ['<a href="cid:1">Договор</a>', 'application/pdf; name=1.pdf', true],
  ['<img src="cid:1">', 'application/pdf; name=1.pdf', true],
  ['<a href="cid:1">Схема</a>', 'image/png; name=1.png', true],
  ['<img src="cid:1">', 'image/tiff; name=1.tif', true],
  ['<img src="cid:1">', 'image/png', false],
  ['<img src="cid:1">', 'application/octet-stream; name=1.png', false],
])('lists beside a letter that says %s a part of type %s: %s', async (html, type, isListed) => {
  const message = await read(mixed(part('text/html', html) + part(type, 'x', 'Content-ID: <1>\n')));
  // Both lists are checked together, so a part can neither disappear nor turn up twice.
  expect([message.attachments.length, message.htmlInlineAttachments.length]).toEqual(
    isListed ? [1, 0] : [0, 1],
  );
});

// A page with no text, or with nothing but a remote picture, gives way to the plain text, while
// one with a cid: picture is kept. The long pages repeat unclosed tags, comments and brackets, and
// the text after them must still appear.
it.each([
  ['<html><body><br>&nbsp;</body></html>', 'Текст'],
  ['<p></p><img src="https://x.ru/seen" width="1" height="1">', 'Текст'],
  ['<img src="cid:1">', '<img'],
  [`${'<table><tr><td>'.repeat(50_000)}Итог`, 'Итог'],
  [`${'<b><div></b>'.repeat(100_000)}Итог`, 'Итог'],
  [`<p>${Array.from({ length: 900 }, (_, i) => `<b id=${i}>`).join('')}${'<p>x'.repeat(20_000)}`, '<p>x<br>'],
  [`<p ${Array.from({ length: 200_000 }, (_, i) => `a${i}`).join(' ')}>Итог`, '<p>Итог</p>'],
  [`<style>${'.a{/*}*/'.repeat(10_000)}</style>Итог`, '<p>Итог</p>'],
  [`<style>${'.a{/<!--*}*/'.repeat(10_000)}</style>Итог`, '<p>Итог</p>'],
  [`<style>${'{b:\\75 rl(/*)*/'.repeat(10_000)}</style>Итог`, '<p>Итог</p>'],
  [`<style>${String.raw`.m\:w-\(9\){background:url("x(\"{")}/*{*/`.repeat(3000)}</style>Итог`, '<style'],
  [`<p style="width:${'min&#40;'.repeat(10_000)}">Итог`, '<p>Итог</p>'],
  [`${'<p><font size=2>а<li>'.repeat(5000)}Итог`, '<font'],
])('shows in place of a page like %.40s what can be read: %s', async (html, shown) => {
  const alternatives = part('text/plain; charset=utf-8', 'Текст') + part('text/html; charset=utf-8', html);
  // Only the first "mixed" is replaced, which is the one in the header of the letter.
  const message = await read(mixed(alternatives).replace('mixed', 'alternative'));
  expect(message.HtmlRendering).toContain(shown);
  // HTML parsers reopen unclosed formatting tags in each new paragraph. Written out in full, 900
  // different b tags over 20,000 paragraphs would make 18,000,000 tags.
  expect(message.HtmlRendering.length).toBeLessThan(200_000);
});

/**
 * Each level opens a boundary of its own, b0, b1 and so on, and none is ever closed.
 */
const nested = (depth: number): string =>
  Array.from({ length: depth }, (_, n) => `Content-Type: multipart/mixed; boundary=b${n}\n\n--b${n}\n`).join(
    '',
  );

// Each case gives a title, the letter and the names of the attachments. Slashes in a name become
// hyphens, and a name of dots alone is replaced. Of two files with the same content ID, the first
// serves as the picture and the second is listed. 8,000 files are still listed one by one, whereas
// 50,000 parts give a single letter.eml, so a limit on parts has to lie between these numbers.
it.each<[string, string, string[]]>([
  [
    'names that lead elsewhere',
    mixed(part('text/x; name="../../.bashrc"') + part('text/x; name=".."')),
    ['..-..-.bashrc', 'attachment.txt'],
  ],
  ['a file of certificates', mixed(part('application/pkcs7-mime; name=ivanov.p7c')), ['ivanov.p7c']],
  [
    'texts that are files, although they are to be shown at once',
    mixed(
      part('application/pdf; name=план.pdf') +
        part('text/plain; name=letter') +
        part('text/plain; name=акт.txt', 'x', 'Content-Disposition: inline\n'),
    ),
    ['план.pdf', 'акт.txt'],
  ],
  [
    'files that have the id of a picture in the text',
    mixed(
      part('text/html', '<img src="cid:1">') +
        part('image/png; name=logo.png', 'x', 'Content-Id: <1>\n') +
        part('image/png; name=акт.png', 'x', 'Content-Id: <1>\n'),
    ),
    ['акт.png'],
  ],
  [
    'the same page for other programs',
    mixed(part('text/x-amp-html', '<b>x</b>') + part('text/html', '<b>x</b>')).replace(
      'mixed',
      'alternative',
    ),
    [],
  ],
  ['a name with control signs', mixed(part('text/x; name="=?utf-8?B?YQ0KAGIudHh0?="')), ['ab.txt']],
  [
    'parts that begin nowhere',
    'Subject: Важно\nContent-Type: multipart/mixed\n\n--b\n\nСчёт',
    ['letter.eml'],
  ],
  ['multiparts within one another without end', `Subject: Важно\n${nested(20_000)}`, ['letter.eml']],
  [
    'what looks like boundaries in multiparts within one another',
    `Subject: Важно\n${nested(9000)}\n${'--x\n'.repeat(300_000)}`,
    ['letter.eml'],
  ],
  [
    'thousands of files',
    mixed(part('text/x; name=a.x').repeat(8000)),
    Array.from({ length: 8000 }, () => 'a.x'),
  ],
  ['more parts than anybody sends', mixed(part('text/x').repeat(50_000)), ['letter.eml']],
  ['nothing but beginnings of parts', mixed('--b\n'.repeat(300_000)), ['letter.eml']],
  ['an endless header field', `Subject: Важно\nX-Long: ${'a '.repeat(1_000_000)}\n\nx`, []],
  ['thousands of fields', `Subject: Важно\n${'X-A: a\n'.repeat(100_000)}\nx`, []],
  ['thousands of recipients', `Subject: Важно\nTo: ${'a@x, '.repeat(50_000)}\n\nx`, []],
  [
    'millions of authors of a part',
    mixed(part('text/x; name=a.x', 'x', `From: ${'a@x, '.repeat(3_000_000)}\n`)),
    ['letter.eml'],
  ],
  [
    'tags within one another without end',
    `Subject: Важно\nContent-Type: text/html\n\n${'<b>'.repeat(1_000_000)}x`,
    [],
  ],
  ['more text than anybody reads', `Subject: Важно\n\n${'слово '.repeat(2_000_000)}`, ['letter.eml']],
])('is quick with %s, and shows what it can', async (_, letter, attachments) => {
  const message = await read(letter);
  // The subject must survive even where the body is too large or too deep to be taken apart.
  expect(message.header.subject).toBe('Важно');
  expect(names(message)).toEqual(attachments);
});

it.each([
  ['windows-1251', '; charset=windows-1251', 'Счёт.pdf'],
  ['windows-1251', '', 'Счёт.pdf'],
  ['koi8-r', '', 'Приложение.pdf'],
  ['utf-8', '', 'Счёт.pdf'],
])('reads names and texts that stand there as they are, in %s%s', async (charset, named, name) => {
  const text = 'Договор поставки и приложения к нему';
  const header = `Subject: ${text}\r\nFrom: Анна <anna@x>\r\n`;
  // The whole letter is encoded, header included, so the subject and the author are bare bytes of
  // that charset.
  const plain = encode(`${header}Content-Type: text/plain${named}\r\n\r\n${text}`, charset);
  expect(await parseMessage({ content: plain }, folder)).toMatchObject({
    header: { subject: text, from: 'Анна <anna@x>' },
    PlainTextRendering: text,
  });
  const file = `--b\r\nContent-Disposition: attachment; filename="${name}"\r\n\r\nx\r\n--b--`;
  // The multipart header names no charset, not even in the first case, so the file name has to be
  // recognised by its bytes.
  const withFile = encode(`${header}Content-Type: multipart/mixed; boundary=b\r\n\r\n${file}`, charset);
  expect(names(await parseMessage({ content: withFile }, folder))).toEqual([name]);
});

const LONG = 'Договор поставки и приложения к нему';
/**
 * Each function returns a string with one character per byte or pure ASCII, which survives the
 * conversion to latin1 below. In quoted-printable, padStart keeps two digits: byte 10 becomes
 * "=0A", not "=A".
 */
const CODINGS = {
  base64: (bytes: Buffer) => bytes.toString('base64'),
  'quoted-printable': (bytes: Buffer) =>
    [...bytes].map((byte) => `=${byte.toString(16).toUpperCase().padStart(2, '0')}`).join(''),
  '8bit': (bytes: Buffer) => bytes.toString('latin1'),
};

// The charset is missing, wrong, or named only in the meta tag of the page, and the text must come
// out right in each case.
it.each([
  ['windows-1251', 'text/plain', 'base64'],
  ['koi8-r', 'text/plain', 'quoted-printable'],
  ['windows-1251', 'text/plain; charset=us-ascii', '8bit'],
  ['windows-1251', 'text/plain; charset=utf-8', 'base64'],
  ['utf-8', 'text/html', 'base64'],
  ['ibm866', 'text/html', 'quoted-printable'],
] as const)('reads a text in %s that says "%s", in %s, beside a file', async (charset, type, coding) => {
  const text = type === 'text/html' ? `<meta charset="${charset}"><p>${LONG}</p>` : LONG;
  const body = CODINGS[coding](Buffer.from(encode(text, charset)));
  // latin1 cannot hold the Cyrillic subject that mixed writes, so a Latin one takes its place.
  const letter = mixed(
    part(type, body, `Content-Transfer-Encoding: ${coding}\n`) + part('application/pdf; name=a.pdf'),
  ).replace('Важно', 'x');
  // Written as UTF-8, as read does it, each byte above 127 of the 8bit case would become two. The
  // lines end with a bare line feed here, and the parts must be found all the same.
  const message = await parseMessage({ content: Buffer.from(letter, 'latin1') }, folder);
  expect(message).toMatchObject({ PlainTextRendering: LONG, attachments: [{ filename: 'a.pdf' }] });
});
