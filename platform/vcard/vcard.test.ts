/*
 * Runs vCard texts and byte buffers through `readVCards` and compares the resulting properties:
 * first whole cards as programs write them, then charsets, damaged input, writing and speed. Bytes
 * made with `encode` go through the detection of the file's charset, while a plain string skips
 * it. `textOf` and `componentsOf` undo the escapes where a test is about the text.
 */
import { encode } from 'iconv-lite';
import { describe, expect, it } from 'vitest';
import { readVCards } from './readVCards';
import { componentsOf, propertiesOf, property, structuredProperty, textOf, type VCard } from './VCard';
import { writeVCard } from './writeVCard';

const lines = (...all: string[]): string => all.join('\r\n');
const cardOf = (...all: string[]): VCard => readVCards(lines('BEGIN:VCARD', ...all, 'END:VCARD'))[0]!;
const texts = (card: VCard): [string, string][] => card.map((one) => [one.name, textOf(one)]);
/**
 * Escapes every byte, also ASCII ones, so each takes three characters: `И` in UTF-8 becomes
 * =D0=98.
 */
const quoted = (text: string, charset = 'utf8'): string =>
  [...encode(text, charset)].map((byte) => `=${byte.toString(16).toUpperCase().padStart(2, '0')}`).join('');
/**
 * 120 bytes give 160 base64 characters without padding. That is over the 100 that `isData` wants
 * before it takes a value without a named encoding for data.
 */
const DATA = Buffer.alloc(120, 'фото').toString('base64');

describe('cards as programs write them', () => {
  it('a phone, version 2.1: quoted-printable with soft breaks, a photo without indentation', () => {
    // Both cuts fall between escapes, as 45 and 99 are multiples of three. The first separates =0D
    // from =0A, after 14 bytes of letters, so line breaks can only be recognised once the pieces
    // are joined.
    const note = quoted('Звонить\r\nпосле 10; спросить Петра');
    const card = cardOf(
      'VERSION:2.1',
      `N;CHARSET=UTF-8;ENCODING=QUOTED-PRINTABLE:${quoted('Иванов')};${quoted('Иван')};;;`,
      'TEL;CELL;PREF:+79161234567',
      `NOTE;ENCODING=QUOTED-PRINTABLE;CHARSET=UTF-8:${note.slice(0, 45)}=`,
      `${note.slice(45, 99)}=`,
      note.slice(99),
      `PHOTO;ENCODING=BASE64;PNG:${DATA.slice(0, 60)}`,
      DATA.slice(60),
      '',
      'X-IRMC-LUID:1',
    );
    expect(texts(card)).toEqual([
      ['N', 'Иванов;Иван;;;'],
      ['TEL', '+79161234567'],
      ['NOTE', 'Звонить\nпосле 10; спросить Петра'],
      ['PHOTO', `data:image/png;base64,${DATA}`],
      ['X-IRMC-LUID', '1'],
    ]);
    expect(card[1]!.parameters).toEqual({ TYPE: ['CELL'], PREF: ['1'] });
  });

  it('a mail program, version 2.1 in windows-1251: folded text and certificate, an assistant’s card inside', () => {
    const text = lines(
      'BEGIN:VCARD',
      'VERSION:2.1',
      'FN:Пётр Щукин',
      'ADR;WORK:;;ул. Ленина, д. 5;Москва;;101000;',
      'NOTE:длинная заметка, которая',
      ' продолжается',
      'AGENT:',
      'BEGIN:VCARD',
      'VERSION:2.1',
      'FN:Секретарь',
      'END:VCARD',
      `KEY;X509;ENCODING=BASE64:`,
      `    ${DATA.slice(0, 72)}`,
      `    ${DATA.slice(72)}`,
      '',
      'END:VCARD',
    );
    // In windows-1251 these bytes are not valid UTF-8, so each value is decoded on its own. The
    // KEY line after the inner END shows that the person's card goes on, which keeps the
    // assistant's card inside AGENT.
    const [card, ...more] = readVCards(encode(text, 'windows-1251'));
    expect(more).toEqual([]);
    // Version 2.1 keeps the space of a folded text line, so the note has one between its words. In
    // the key, the first space goes with the fold and the other three when the data URL is built.
    expect(texts(card!)).toEqual([
      ['FN', 'Пётр Щукин'],
      ['ADR', ';;ул. Ленина, д. 5;Москва;;101000;'],
      ['NOTE', 'длинная заметка, которая продолжается'],
      ['AGENT', 'BEGIN:VCARD\nVERSION:2.1\nFN:Секретарь\nEND:VCARD'],
      ['KEY', `data:application/pkix-cert;base64,${DATA}`],
    ]);
  });

  it('an assistant in a card that was cut off, and the cards behind it', () => {
    const cardOfName = (name: string) => ['BEGIN:VCARD', 'VERSION:2.1', `FN:${name}`];
    const person = [...cardOfName('Пётр'), 'AGENT:', ...cardOfName('Секретарь'), 'END:VCARD', 'END:VCARD'];
    const others = ['Анна', 'Вера'].flatMap((name) => [...cardOfName(name), 'END:VCARD']);
    // Cuts the person's card after each line from FN on, up to all nine. Depending on the cut, the
    // assistant is missing, nested or a card of its own, so only the first and the last two names
    // are certain.
    for (let length = 3; length <= person.length; length++) {
      const cards = readVCards(lines(...person.slice(0, length), ...others));
      const names = cards.map((card) => textOf(propertiesOf(card, 'FN')[0] ?? property('FN', '')));
      expect([names[0], ...names.slice(-2)], `${length} lines`).toEqual(['Пётр', 'Анна', 'Вера']);
    }
  });

  it('an address book, version 3.0: groups, escapes, folds in the middle of a letter', () => {
    const text = Buffer.from(
      lines(
        'BEGIN:VCARD',
        'VERSION:3.0',
        'N:Смит\\;Джонс;Анна;Мария,Луиза;;',
        'ORG:ООО "Ромашка\\, и Ко";Отдел\\; кадров',
        'item1.EMAIL;type=INTERNET;type=pref:anna@example.ru',
        'item1.X-ABLabel:_$!<Other>!$_',
        `PHOTO;ENCODING=b;TYPE=JPEG:${DATA.slice(0, 40)}`,
        ` ${DATA.slice(40)}`,
        'NOTE:C:\\docs\\nвторая строка \\, Ждут',
        'END:VCARD',
      ),
    );
    // `Ж` has two bytes in UTF-8, and the fold goes between them. This makes the file as a whole
    // invalid UTF-8, so it must be unfolded as bytes and decoded afterwards.
    const middle = text.indexOf('Ждут') + 1;
    const folded = [text.subarray(0, middle), Buffer.from('\r\n '), text.subarray(middle)];
    const [card] = readVCards(Buffer.concat(folded));
    expect(componentsOf(card![0]!)).toEqual(['Смит;Джонс', 'Анна', 'Мария,Луиза', '', '']);
    expect(componentsOf(card![1]!)).toEqual(['ООО "Ромашка, и Ко"', 'Отдел; кадров']);
    expect(card![2]).toMatchObject({ group: 'item1', parameters: { TYPE: ['INTERNET'], PREF: ['1'] } });
    expect(card![3]).toMatchObject({ group: 'item1', name: 'X-ABLABEL', value: '_$!<Other>!$_' });
    expect(textOf(card![4]!)).toBe(`data:image/jpeg;base64,${DATA}`);
    expect(textOf(card![5]!)).toBe('C:\\docs\nвторая строка , Ждут');
  });
});

it.each(['utf8', 'utf-16', 'windows-1251', 'koi8-r', 'iso-8859-5'])(
  'reads a file in %s, whether its text is quoted or not',
  (charset) => {
    const name = 'Кузнецова Анна Сергеевна';
    const head = lines('BEGIN:VCARD', 'VERSION:2.1', '');
    const plain = encode(`${head}FN:${name}\r\nEND:VCARD\r\n`, charset);
    expect(texts(readVCards(plain)[0]!)).toEqual([['FN', name]]);
    if (charset === 'utf-16') return;
    const value = quoted(name, charset);
    const unnamed = `${head}FN;ENCODING=QUOTED-PRINTABLE:${value}\r\nEND:VCARD`;
    const named = `${head}FN;CHARSET=${charset};ENCODING=QUOTED-PRINTABLE:${value}\r\nEND:VCARD`;
    expect(texts(readVCards(`${unnamed}\r\n${named}`).flat())).toEqual(Array(2).fill(['FN', name]));
  },
);

it('reads a file with no more than a short name, whose letters pass for Hebrew', () => {
  const [card] = readVCards(encode('BEGIN:VCARD\nFN:Щукин Фёдор\nEND:VCARD\n', 'windows-1251'));
  expect(texts(card!)).toEqual([['FN', 'Щукин Фёдор']]);
});

// The second case labels a URL as base64, but its scheme gives it away. The fourth names no
// encoding and is taken for data by its length and characters.
it.each([
  ['PHOTO;VALUE=uri', 'https://example.ru/a.jpg', 'https://example.ru/a.jpg'],
  ['PHOTO;ENCODING=b', `data:image/png;base64,${DATA}`, `data:image/png;base64,${DATA}`],
  ['KEY;TYPE=PGP;ENCODING=b', DATA, `data:application/pgp-keys;base64,${DATA}`],
  ['KEY', DATA, `data:application/pkix-cert;base64,${DATA}`],
  ['NOTE;CHARSET=UTF-8;ENCODING=BASE64', Buffer.from('а\nб').toString('base64'), 'а\nб'],
])('understands %s', (head, value, text) => {
  expect(cardOf(`${head}:${value}`).map(textOf)).toEqual([text]);
});

it('reads files that were put together of different charsets', () => {
  const card = (name: string, charset: string) => encode(`BEGIN:VCARD\nFN:${name}\nEND:VCARD\n`, charset);
  const cards = readVCards(
    Buffer.concat([card('Анна Петрова', 'utf8'), card('Иван Сидоров', 'windows-1251')]),
  );
  expect(cards.map(texts).flat()).toEqual([
    ['FN', 'Анна Петрова'],
    ['FN', 'Иван Сидоров'],
  ]);
});

// END is tested before a soft break is continued, so `a=` does not swallow it. `???` comes before
// any property and is dropped, while a later line without a name continues FN. If a quote stays
// open, the very first colon ends the head.
it.each<[string, string[], string[]]>([
  ['a card without its end', ['BEGIN:VCARD', 'FN:a', 'BEGIN:VCARD', 'FN:b', 'END:VCARD'], ['a', 'b']],
  ['a file that was cut off', ['BEGIN:VCARD', 'FN:a', 'END:VCARD', 'BEGIN:VCARD', 'FN:b'], ['a', 'b']],
  ['a soft break before the end', ['BEGIN:VCARD', 'FN;QUOTED-PRINTABLE:a=', 'END:VCARD', 'rest'], ['a']],
  ['lines that are none', ['hello', 'BEGIN:VCARD', '???', 'FN:a', 'вторая', 'END:VCARD'], ['a\nвторая']],
  ['quotes without end', ['BEGIN:VCARD', 'FN;X="a:b', 'END:VCARD'], ['b']],
])('loses nothing else by %s', (_, all, names) => {
  expect(readVCards(lines(...all)).map((card) => propertiesOf(card, 'FN').map(textOf)[0])).toEqual(names);
});

it('refuses what holds no card', () => {
  for (const text of ['', 'Привет', 'END:VCARD']) expect(() => readVCards(text)).toThrow(/ни одной карточки/);
});

it('writes what it has read, also what it does not know, in lines of 75 bytes', () => {
  const card: VCard = [
    structuredProperty('N', ['Иванов; младший', 'Иван', '', '', '']),
    property('NOTE', `${'Очень длинная заметка, с запятой и \\ чертой 🖋️ '.repeat(5)}\r\nи строкой`),
    property('KEY', `data:application/pkix-cert;base64,${DATA}`),
    {
      ...property('X-OWN', 'a'),
      group: 'item1',
      parameters: { 'X-P': ['a:b', 'c'] },
    },
    { name: 'X-RAW', parameters: {}, value: 'a,b;c\\d' },
  ];
  const text = writeVCard(card);
  // Compares the stored values, not their text, so the escapes must survive, too. X-RAW has a
  // comma and a semicolon that are not escaped and must stay so.
  expect(readVCards(text)).toEqual([card]);
  expect(readVCards(writeVCard(readVCards(text)[0]!))).toEqual([card]);
  expect(Math.max(...text.split('\r\n').map((line) => Buffer.byteLength(line)))).toBeLessThanOrEqual(75);
  // Without the quotes, the colon in `a:b` would end the head when the line is read.
  expect(text).toContain('item1.X-OWN;X-P="a:b",c:a\r\n');
  expect(text).toContain('KEY:data:application/pkix-cert;base64\\,');
});

it('stays quick with large and hostile files', () => {
  const many =
    'BEGIN:VCARD\r\nVERSION:3.0\r\nN:Иванов;Иван;;;\r\nTEL;TYPE=CELL:+7916\r\nEND:VCARD\r\n'.repeat(20_000);
  expect(readVCards(Buffer.from(many))).toHaveLength(20_000);
  // At this size, a step that rescans the rest of the input for each repeat would need some 125
  // billion steps.
  const MANY = 500_000;
  for (const body of [
    'X;'.repeat(MANY),
    `X;${'a="'.repeat(MANY)}:`,
    `NOTE:${'\n a'.repeat(MANY)}`,
    `NOTE;QUOTED-PRINTABLE:${'=\n'.repeat(MANY)}`,
    `AGENT:\n${'BEGIN:VCARD\n'.repeat(MANY)}`,
    'BEGIN:VCARD\n'.repeat(MANY),
    `NOTE:${'\\'.repeat(MANY)}`,
    `PHOTO:${'A'.repeat(MANY)}!`,
    `NOTE:${'\xff='.repeat(MANY)}`,
  ]) {
    // As latin1, `\xff` becomes one byte that is invalid in UTF-8, so that body takes the path for
    // undecoded files. The others are plain ASCII.
    const cards = readVCards(Buffer.from(`BEGIN:VCARD\n${body}`, 'latin1'));
    // Reading does not split values into components, so the long run of backslashes gets to that
    // loop only through this call.
    cards.flat().forEach(componentsOf);
  }
});
