/*
 * Checks that merging an edited contact into its old card alters only the edited properties. The
 * tests share one parsed card, which each call converts to a contact, changes, writes as a new
 * card and merges with the old one. Results are compared as sorted lines, so property order does
 * not count.
 */
import { expect, it } from 'vitest';
import { readVCards } from '../../../../platform/vcard/readVCards';
import type { VCard } from '../../../../platform/vcard/VCard';
import { writeVCard } from '../../../../platform/vcard/writeVCard';
import { convertVcardToLocalContacts } from './convertVcardToLocalContacts';
import { cardOf } from './localContactsTovCard';
import { mergeUnsupportedFieldsFromOldCardToNewCard } from './mergeCards';

const PHOTO = `data:image/jpeg;base64,${Buffer.alloc(120, 'фото').toString('base64')}`;
/**
 * The cell and fax numbers are equal on purpose, and the birthday has a placeholder year, so the
 * contact gets no birthday.
 */
const lines = [
  'UID:urn:uuid:1',
  'N:Иванов;Иван ;;г-н;',
  'FN:Иван Иванов',
  'TEL;TYPE=HOME:tel:+7-495-1',
  'item1.TEL;TYPE=CELL:+79161234567',
  'item1.X-ABLABEL:Дача',
  'TEL;TYPE=FAX:+79161234567',
  'EMAIL;TYPE=WORK:ivan@x.ru',
  'ORG:Завод;Цех\\; сборка;',
  'ADR;TYPE=HOME:;;ул. Мира\\, 1;Тверь;;;Россия',
  'ADR;TYPE=WORK:;;ул. Ленина;Москва;;;',
  'NOTE:первая\\nстрока',
  'BDAY;X-APPLE-OMIT-YEAR=1604:1604-05-01',
  `PHOTO:${PHOTO.replace(',', '\\,')}`,
  'KEY:data:application/pgp-keys;base64\\,AAAA',
  'X-OWN;X-P=a:b,c;d',
];
const [old] = readVCards(['BEGIN:VCARD', 'VERSION:4.0', ...lines, 'END:VCARD'].join('\r\n')) as [VCard];
/**
 * Joins folded lines first, or else the long photo would be split into several entries.
 */
const sorted = (card: VCard): string[] => writeVCard(card).replace(/\r\n /g, '').split('\r\n').sort();

async function edited(change: object): Promise<string[]> {
  const [contact] = await convertVcardToLocalContacts([old]);
  return sorted(mergeUnsupportedFieldsFromOldCardToNewCard(cardOf({ ...contact, ...change }), old));
}

it('changes in a card what the user has changed, and nothing else', async () => {
  const was = sorted(old);
  expect(await edited({})).toEqual(was);
  const change = {
    surname: 'Петров',
    mobileNumber: ['+79161234567', '+79161234567', '112'].map((value) => ({ value })),
    address: 'ул. Мира, 2',
    organization: null,
    birthday: new Date(1990, 4, 1),
  };
  const is = await edited(change);
  // 112 stands third, where the old card has the fax number. That number is still in use, so 112
  // inherits nothing and the HOME line disappears.
  expect(was.filter((line) => !is.includes(line))).toEqual([
    'ADR;TYPE=HOME:;;ул. Мира\\, 1;Тверь;;;Россия',
    expect.stringContaining('BDAY'),
    'FN:Иван Иванов',
    'N:Иванов;Иван ;;г-н;',
    'ORG:Завод;Цех\\; сборка;',
    'TEL;TYPE=HOME:tel:+7-495-1',
  ]);
  // The hidden "г-н" and "Россия" survive, while FN is rewritten because N changed.
  expect(is.filter((line) => !was.includes(line))).toEqual([
    'ADR;TYPE=HOME:;;ул. Мира\\, 2;Тверь;;;Россия',
    'BDAY:19900501',
    'FN:Петров Иван',
    'N:Петров;Иван;;г-н;',
    'ORG:;Цех\\; сборка',
    'TEL:112',
  ]);
});

it('leaves a corrected number its kind and label, and gives them to no other', async () => {
  const phones = async (...numbers: string[]) => {
    const is = await edited({ mobileNumber: numbers.map((value) => ({ value })) });
    return is.filter((line) => /TEL|ABLABEL/.test(line));
  };
  const [cell, fax] = ['item1.TEL;TYPE=CELL:', 'TEL;TYPE=FAX:'];
  const label = 'item1.X-ABLABEL:Дача';
  // Both cards have three numbers, so 112 takes over the type of the first old one, which is gone.
  expect(await phones('112', '+79161234567', '+79161234567')).toEqual(
    ['TEL;TYPE=HOME:112', `${fax}+79161234567`, `${cell}+79161234567`, label].sort(),
  );
  // Four numbers against three cannot be paired by position, so 112 stays without a type.
  expect(await phones('tel:+7-495-1', '+79161234567', '112', '113')).toContain('TEL:112');
});
