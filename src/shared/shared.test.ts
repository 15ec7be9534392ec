/*
 * Checks the shared helpers: texts for the user, mail and web addresses, page ranges, sorting,
 * tree searches, folder names, stamps, quoted letters and telephone numbers. Each test passes
 * literal input to a helper and compares the result. The tests share only constants, so their
 * order does not matter. Many tables put a rule next to its nearest exception, and some inputs are
 * huge because the helper must also finish quickly on them. Dates to be shown are built from local
 * parts, so the expected texts do not depend on the time zone.
 */
import { describe, expect, it } from 'vitest';
import {
  bytesToSize,
  checkEmail,
  findNodeInTree,
  findXMLObjectKeyValue,
  getAddress,
  getDeclination,
  tallyContacts,
  getEmail,
  getPdfCertInfo,
  getTimeLeftString,
  isUrlValid,
  pageNumbersArrayToString,
  pageNumbersStringToArray,
  sortList,
  translateFolderNameToRu,
} from '.';
import type { PkiItem } from '../types/pkiItem';
import { initNewMessage } from './mail/mailMessages';
import { certificateInWords, certificatesInWords } from './certificates/certificateNames';
import { quoteLetter } from './mail/quoteLetter';
import {
  addressesIn,
  hasValidAddress,
  parseRecipient,
  splitAddresses,
  exposeLookalikeDomains,
} from './mail/addresses';
import { showDirectionMarks } from './text/showDirectionMarks';
import { signingTimeInWords } from './certificates/signingTimeInWords';
import { phoneDigits, phoneFinder } from './contacts/phoneDigits';
import { splitFullName } from './contacts/splitFullName';

/**
 * In milliseconds, the unit of the times passed to getTimeLeftString.
 */
const HOUR = 3_600_000;

describe('texts for the user', () => {
  // The addition in brackets appears only if it tells something new. In the second row CN already
  // names the person, although one spelling has ё and the other е, so even the position is left
  // out; in the third, O merely repeats CN.
  it.each([
    ['CN=ООО Ромашка\r\nSN=Щукин\r\nG=Пётр\r\nT=директор', 'ООО Ромашка (Щукин Пётр, директор)'],
    ['CN=Щукин Пётр Ильич\r\nSN=Щукин\r\nG=Петр Ильич\r\nT=директор', 'Щукин Пётр Ильич'],
    ['CN=ООО Ромашка\r\nO=ООО Ромашка', 'ООО Ромашка'],
    ['CN=Щукин Пётр\r\nO=ООО Ромашка', 'Щукин Пётр (ООО Ромашка)'],
  ])('tells the certificates of one firm or person apart: %s', (subjectName, text) => {
    // The dot does not match \r, so the group ends with the value of CN and takes nothing from the
    // next line.
    const subjectFriendlyName = /CN=(.*)/.exec(subjectName)![1];
    const certificate = { subjectName, subjectFriendlyName, notAfter: new Date(2027, 0, 3) };
    expect(certificateInWords(certificate)).toBe(`${text}, годен до 03.01.2027`);
    // Two certificates that were issued on the same day.
    const [one, other] = ['1a', '2b'].map((serial) => ({ ...certificate, serial, hash: serial }));
    // Describes the first certificate as one of a list that also holds the given others.
    const named = (list: PkiItem[]) => certificatesInWords([one!], [one!, ...list]).join();
    expect(named([])).not.toContain('1a');
    // Name and expiry date are the same for both, so only the serial number can tell them apart.
    expect(named([other!])).toContain('серийный номер 1a');
  });

  // The unit is chosen before rounding: 1,048,575 bytes are 1023.999 KB, shown as 1024.00 KB and
  // not as 1.00 MB. TB is the largest unit, so 1024 ** 5 stays at 1024 TB.
  it.each([
    [undefined, '0'],
    [1023, '1023 B'],
    [1024, '1.00 KB'],
    [1024 ** 2 - 1, '1024.00 KB'],
    [1024 ** 5, '1024.00 TB'],
  ])('shows %s bytes as %s', (bytes, text) => expect(bytesToSize(bytes)).toBe(text));

  // U+202E makes the text after it run from right to left, so the first name would look as if it
  // ended in "exe.pdf". Each such sign is replaced by a visible U+FFFD.
  it('leaves no sign unseen that would show a false ending of a file name, or a false sum', () => {
    expect(showDirectionMarks('договор\u202Efdp.exe')).toBe('договор\uFFFDfdp.exe');
    expect(showDirectionMarks('\u200F000 10\u200E')).toBe('\uFFFD000 10\uFFFD');
  });

  // The last digit picks the form, except from 11 to 14: 101 goes with 1, but 111 goes with 11.
  it.each([
    [1, 'день'],
    [11, 'дней'],
    [22, 'дня'],
    [101, 'день'],
    [111, 'дней'],
  ])('counts %s %s', (number, form) => expect(getDeclination(number, ['день', 'дня', 'дней'])).toBe(form));

  // A patronymic in second place shows that the surname comes last, even if that surname has the
  // same ending. Two words are left whole, since an ending like that of a patronymic does not
  // prove one.
  it.each([
    ['Соколова Елена Викторовна', 'Соколова', 'Елена', 'Викторовна'],
    ['Роман  Аркадьевич Абрамович', 'Абрамович', 'Роман', 'Аркадьевич'],
    ['Адам Мицкевич', undefined, 'Адам Мицкевич', undefined],
    ['Марина Ковалёва', undefined, 'Марина Ковалёва', undefined],
    ['ООО «Волна строй»', undefined, 'ООО «Волна строй»', undefined],
  ])('takes the names of %s apart', (whole, surname, name, middleName) => {
    const told = splitFullName({ name: whole });
    expect([told.surname, told.name, told.middleName]).toEqual([surname, name, middleName]);
  });

  // The verb has two forms where the noun has three: 21 takes the singular as 1 does, while 2 and
  // 11 share the other form.
  it('lets the verb agree, too', () => {
    const texts = [1, 2, 11, 21].map((number) => tallyContacts(number, ['Найден', 'Найдено']));
    expect(texts).toEqual([
      'Найден 1 контакт',
      'Найдено 2 контакта',
      'Найдено 11 контактов',
      'Найден 21 контакт',
    ]);
  });

  // More than 24 hours are rounded up to whole days, so 25 hours are 2 days. Up to 24 the hours
  // are rounded down, so half an hour is 0, and a time that has passed gives an empty text.
  it.each([
    [25 * HOUR, '2 дня'],
    [24 * HOUR, '24 часа'],
    [HOUR / 2, '0 часов'],
    [-1, ''],
  ])('tells the time left', (left, text) => expect(getTimeLeftString(left, 0)).toBe(text));

  it('writes the postal line with a capital only where it begins with region or city', () => {
    expect(getAddress({ city: 'Тверь' })).toBe('Г. Тверь');
    expect(getAddress({ postIndex: '170000', region: 'Тверская', city: 'Тверь' })).toBe(
      '170000, обл. Тверская, г. Тверь',
    );
    expect(getAddress({ address: 'ул. Мира' })).toBe('ул. Мира');
    expect(getAddress({})).toBe('');
  });
});

// The certificate is valid from the start of 2026, so a signature of 2011 is older than its
// certificate. An empty time gives an empty text without a remark.
it.each([
  [new Date(2026, 4, 2, 9), '2 мая 2026 г., 9:00'],
  ['', ''],
  [new Date(2011, 0, 1), '1 января 2011 г., 0:00 (сертификата тогда ещё не было)'],
  [new Date(2999, 0, 1), '1 января 2999 г., 0:00 (это время ещё не наступило)'],
])('tells the time %s of a signature, and what makes it impossible', (time, text) =>
  expect(signingTimeInWords(time, { notBefore: '2026-01-01T00:00:00Z' })).toBe(text),
);

describe('addresses', () => {
  // A name needs a space before the bracket, and a space in front of the address is refused, but a
  // dot at the end is accepted.
  it.each([
    ['ann@mail.ru', true],
    ['Анна <ann@mail.ru>', true],
    ['<ann@mail.ru>', true],
    ['Анна<ann@mail.ru>', false],
    [' ann@mail.ru', false],
    ['ann@mail', false],
    ["o'hara@mail.ru", true],
    ['ann@mail.ru.', true],
    ['a@b@c.ru', false],
  ])('%s is an address: %s', (text, isAddress) => expect(checkEmail(text)).toBe(isAddress));

  // A comma separates entries only outside a properly closed quotation. The piece before an
  // unquoted comma is dropped if it belongs to the name of the next address, but kept as an entry
  // if a bare address follows. The titles show the row number, because the texts are long.
  it.each([
    ['a@b.ru', ['a@b.ru']],
    [
      '"Белова, Анна" <anna@b.ru>; boris@b.ru\nvera@b.ru gleb@b.ru',
      ['anna@b.ru', 'boris@b.ru', 'vera@b.ru', 'gleb@b.ru'],
    ],
    ['Белова, Анна <anna@b.ru>, Борис boris@b.ru', ['anna@b.ru', 'boris@b.ru']],
    ['boss@b.ru <anna@b.ru>', ['anna@b.ru']],
    ['Анна Белова, boris@b.ru', ['Анна Белова', 'boris@b.ru']],
    [' ; ,', []],
    // A long company name that was cut off before its closing quote.
    ['ООО "Альфа <a@b.ru>; ООО "Бета <b@b.ru>, "Гамма" <c@b.ru>', ['a@b.ru', 'b@b.ru', 'c@b.ru']],
    ['"anna@x.ru <old@x.ru>, ООО" <anna@b.ru>', ['anna@b.ru']],
    ['mailto:anna@x.ru, пишите на boris@x.ru.', ['anna@x.ru', 'boris@x.ru']],
  ])('finds the addresses in a pasted text: %#', (text, addresses) =>
    expect(addressesIn(text)).toEqual(addresses),
  );

  // The domain may be Cyrillic but needs a dot and no space; the part before the @ may not be
  // Cyrillic.
  it.each([
    ['Анна <anna@пример.рф>', true],
    ['anna@пример', false],
    ['анна@пример.рф', false],
    ['anna@при мер.рф', false],
  ])('%s can get letters: %s', (entry, canGet) => expect(hasValidAddress(entry)).toBe(canGet));

  // An unclosed quote must not swallow the commas after it, or several recipients would merge into
  // one. Splitting the joined list has to give the same entries again.
  it('loses nobody of a stored list whose name was cut within its quotes', () => {
    const list = [
      'ООО "Альфа <a@b.ru>',
      'ООО "Бета <b@b.ru>',
      '"Белова, Анна" <c@b.ru>',
      'ООО "Гамма" <d@b.ru>',
    ];
    expect(splitAddresses(list.join(', '))).toEqual(list);
  });

  // The last pair of brackets holds the address; an earlier one belongs to the name, which may
  // itself look like an address.
  it('takes the address, not a name in brackets', () => {
    expect(getEmail('<boss@x.ru> <ann@y.ru>')).toBe('ann@y.ru');
    expect(getEmail('ann@y.ru')).toBe('ann@y.ru');
  });

  // Only a label that mixes alphabets is turned into its xn-- form. Labels written wholly in one
  // alphabet stay readable, even next to labels in another.
  it('shows an address whose domain passes for another one as servers know it', () => {
    expect(parseRecipient('director@officе.ru').shown).toBe('director@xn--offic-3we.ru');
    expect(exposeLookalikeDomains('Анна <анна@почта.рф>, b@ОФИС.office.ru')).toBe(
      'Анна <анна@почта.рф>, b@ОФИС.office.ru',
    );
  });

  // The two long texts would keep a pattern that backtracks busy for a very long time.
  it.each([
    ['https://почта.рф/вход', true],
    ['www.mail.ru', true],
    ['mail.ru', true],
    ['mail', false],
    ['.ru', true],
    ['-a.ru', false],
    ['a'.repeat(200_000), false],
    ['a.'.repeat(100_000), false],
  ])('web address: %#', (text, isAddress) => expect(isUrlValid(text)).toBe(isAddress));
});

it('reads page ranges and writes them back', () => {
  // The 4 that is named twice appears once, and the reversed range 10-8 is read as 8-10.
  expect(pageNumbersStringToArray('1, 3-5, 4, 10-8')).toEqual([1, 3, 4, 5, 8, 9, 10]);
  // Pages from 15,000 on are left out, so this range ends at 14,999 and the one below gives
  // nothing. Text that is no number is skipped without an error.
  expect(pageNumbersStringToArray('1-20000').length).toBe(14_999);
  expect(pageNumbersStringToArray('15000-16000, x')).toEqual([]);
  // Three pages in a row become a range, two are listed singly: 1-3, but 5, 6.
  expect(pageNumbersArrayToString([9, 1, 2, 3, 5, 6, 2])).toBe('1-3, 5, 6, 9');
});

it('sorts numbers by value, texts in Russian order, and keeps the order of anything else', () => {
  const sort = (values: unknown[], sortDirection: 'ASC' | 'DESC' = 'ASC') =>
    sortList({ sortBy: 'v', sortDirection, data: values.map((v) => ({ v })) }).map(({ v }) => v);
  // Compared as texts, 100 would come before 9.
  expect(sort([10, 9, 100])).toEqual([9, 10, 100]);
  // Ё counts as a form of Е, and numbers within texts go by value, so 9 comes before 10.
  expect(sort(['файл 10', 'Ёлка', 'файл 9', 'ель', 'Жук'])).toEqual([
    'Ёлка',
    'ель',
    'Жук',
    'файл 9',
    'файл 10',
  ]);
  // Values of different types are not compared, so even DESC leaves them in place.
  expect(sort([undefined, 3, 'а'], 'DESC')).toEqual(['а', 3, undefined]);
});

// The nested node with the id 2 comes first in the tree, so a search that went down into children
// at once would return 'deep'.
it('finds a node on its level before any deeper one', () => {
  const tree = [
    { id: 1, children: [{ id: 2, name: 'deep' }] },
    { id: 2, name: 'top' },
  ];
  expect(
    findNodeInTree<{ id: number; name?: string; children?: { id: number; name?: string }[] }>(tree, 2)?.name,
  ).toBe('top');
});

// The value '2' lies one level deeper and loses to both others; of those two, the later one wins.
it('finds the attribute of the last element that has it, before any deeper one', () => {
  const tree = { a: { $: { Дата: '1' } }, b: [{ c: { $: { Дата: '2' } } }], d: { $: { Дата: '3' } } };
  expect(findXMLObjectKeyValue('Дата', tree)).toBe('3');
});

it('translates folder names also inside longer ones', () => {
  // Newsletters has to be replaced before News, which would otherwise match its beginning and
  // leave "letters" behind.
  expect(translateFolderNameToRu('INBOX/Newsletters')).toBe('Входящие/Рассылки');
  expect(translateFolderNameToRu('Sent Items')).toBe('Отправленные');
  expect(translateFolderNameToRu('[Mail]/Sent Mail')).toBe('Отправленные');
  expect(translateFolderNameToRu('[Mail]')).toBe('[Mail]');
  expect(translateFolderNameToRu('[Mail]/constructor')).toBe('constructor');
});

// Three requisites are missing from the result: the organization has no value in the certificate,
// the edited value is empty and is not replaced by the real serial number, and the last one is not
// enabled. The place joins S and L.
it('prints the enabled requisites of a stamp that have a value', () => {
  const certificate = { subjectName: 'CN=Анна\r\nT=Директор\r\nS=69 Тверская\r\nL=Тверь', serial: '0A' };
  const on = { isEnabled: true };
  expect(
    getPdfCertInfo(certificate, [
      { ...on, title: 'Должность', dataKey: 'jobPosition' },
      { ...on, title: 'Место', dataKey: 'location' },
      { ...on, title: 'Организация', dataKey: 'organizationName' },
      { ...on, title: 'Пусто', dataKey: 'serial', isUsedEditedValue: true, editedValue: '' },
      { title: 'Номер', dataKey: 'serial' },
    ]),
  ).toEqual([
    ['Должность', 'Директор'],
    ['Место', '69 Тверская, Тверь'],
  ]);
});

// A stamp that names a firm also names the person from SN and G. If the certificate is already in
// that person's name, it is not repeated.
it.each([
  ['ООО Ромашка', 'ООО Ромашка, Щукин Пётр Ильич'],
  ['Щукин Пётр Ильич', 'Щукин Пётр Ильич'],
])('prints on the stamp of %s who has signed', (subjectFriendlyName, owner) => {
  const subjectName = 'SN=Щукин\r\nG=Пётр Ильич\r\nT=Директор';
  const requisites = [{ title: 'Владелец', dataKey: 'subjectFriendlyName', isEnabled: true }] as const;
  expect(getPdfCertInfo({ subjectName, subjectFriendlyName }, requisites)).toEqual([['Владелец', owner]]);
});

// The first text is no HTML document, so its inner body tag belongs to the quoted letter and
// everything is wrapped in a new body. The second is a document, so its own body tag is kept and
// the head is dropped.
it.each([
  ['<p>Ответ</p><blockquote><body><p>Вопрос</p></body></blockquote>', ['Ответ', 'Вопрос']],
  ['<html><head><title>x</title></head><body class="a"><p>Письмо</p></body></html>', ['Письмо']],
])('quotes all that was written, also above a quoted letter: %#', (content, texts) => {
  const quoted = quoteLetter({ ...initNewMessage({ Message_ID: '', profileId: 0 }), content }, '');
  // The header that quoteLetter adds has no p tags, so only paragraphs of the letter are
  // collected.
  expect(quoted.match(/(?<=<p>)[^<]*/g)).toEqual(texts);
  expect(quoted).toMatch(/^<body[^>]*><div>/);
  // Two more than the 500 recipients that a quotation names, so the last one named is number 499
  // and the rest are only counted.
  const To = Array.from({ length: 502 }, (_, i) => `${i}@b.ru`);
  const sent = quoteLetter({ ...initNewMessage({ Message_ID: '', profileId: 0, To }), content }, '');
  expect(sent).toContain(',499@b.ru и ещё 2<br />');
});

it('finds the extension behind a telephone number, and looks for none in a long text', () => {
  // The leading 8 becomes 7, and the extension 12 is appended to the eleven digits.
  expect(phoneDigits('8 (495) 123-45-67 доб. 12')).toBe('7495123456712');
  expect(phoneDigits('вн'.repeat(1_000_000))).toBe('');
  // Two million characters: the search has to give up at once instead of trying each place.
  expect(phoneFinder(`${'1 '.repeat(1_000_000)}б`)).toBeUndefined();
});
