/*
 * Checks what `joinContacts` keeps, fills in and moves to the note. The first test joins two full
 * contacts and compares the whole result, so a lost or additional value fails it. The table after
 * it takes one rule per row with contacts as small as possible, and compares only the fields that
 * the row names.
 */
import { expect, it } from 'vitest';
import { EMPTY_PHONE } from '../../constants/addressBooks';
import type { LocalContact } from '../../types/contacts';
import { joinContacts } from './joinContacts';

const values = (...list: string[]) => list.map((value) => ({ value }));

it('loses nothing of two people who share nothing but an address', () => {
  const anna: LocalContact = {
    id: '1.local',
    name: 'Анна',
    surname: 'Белова',
    emailArr: values('info@x.ru'),
    cityNumber: '+7 (495) 100-00-01',
    extension: '12',
    mobileNumber: values('+7 (916) 000-00-01'),
    organization: 'Завод',
    title: 'Инженер',
    city: 'Москва',
    address: 'ул. Мира, 1',
    note: 'Звонить утром',
    birthday: String(new Date(1990, 4, 1)),
  };
  // The second mobile number has the same digits as Anna's apart from the leading 8 instead of +7,
  // so it must not be added again. Months count from 0, which makes the birthday 31 January.
  const boris: LocalContact = {
    id: '2.local',
    name: 'Борис',
    emailArr: values('boris@x.ru', 'info@x.ru'),
    cityNumber: '+7 (495) 100-00-02',
    extension: '34',
    mobileNumber: values('8 916 000 00 02', '89160000001'),
    organization: 'Банк',
    organizationUnit: 'Касса',
    region: 'Тверская',
    postIndex: '170000',
    note: 'В отпуске',
    birthday: String(new Date(1985, 0, 31)),
  };
  // Anna's landline is taken, so that of Boris goes to the mobile numbers together with its
  // extension. His company, unit, address and birthday contradict hers and therefore appear in the
  // note. `certificates` is an empty list because the join sets it even if neither contact has
  // any.
  expect(joinContacts(anna, boris)).toEqual({
    ...anna,
    emailArr: values('info@x.ru', 'boris@x.ru'),
    mobileNumber: values('+7 (916) 000-00-01', '8 916 000 00 02', '+7 (495) 100-00-02 вн. 34'),
    certificates: [],
    note: [
      'Звонить утром',
      'В отпуске',
      'Из объединённого контакта: Борис; Банк; Касса; 170000, обл. Тверская; 31 января 1985 г.',
    ].join('\n'),
  });
});

// Each row holds the end of the test's title, the kept contact, the other one and the expected
// fields. `note: null` proves that nothing was reported as left over, and `mobileNumber: []` that
// the landline was not added a second time. In the row with "завод", the companies are equal apart
// from case, so the position is taken over while the spelling of the kept contact stays.
it.each<[string, LocalContact, LocalContact, LocalContact]>([
  [
    'a landline with its extension',
    { cityNumber: EMPTY_PHONE },
    { cityNumber: '1', extension: '2' },
    { cityNumber: '1', extension: '2' },
  ],
  [
    'the extension of the same landline',
    { cityNumber: '8 (495) 1000001' },
    { cityNumber: '+74951000001', extension: '2' },
    { cityNumber: '8 (495) 1000001', extension: '2', mobileNumber: [] },
  ],
  [
    'the text of a certificate',
    { certificates: [{ hash: 'a' }] },
    { certificates: [{ hash: 'a', x509: 'MII' }] },
    { certificates: [{ hash: 'a', x509: 'MII' }] },
  ],
  [
    'a whole address',
    {},
    { city: 'Тверь', address: 'ул. Мира' },
    { city: 'Тверь', address: 'ул. Мира', note: null },
  ],
  [
    'the rest of the same address',
    { city: 'ТВЕРЬ' },
    { city: 'Тверь', address: 'ул. Мира' },
    { address: 'ул. Мира', note: null },
  ],
  [
    'a position in the same firm',
    { organization: 'Завод' },
    { organization: 'завод', title: 'Мастер' },
    { organization: 'Завод', title: 'Мастер', note: null },
  ],
  [
    'no firm for another position',
    { title: 'Мастер' },
    { organization: 'Банк', title: 'Кассир' },
    { title: 'Мастер', note: 'Из объединённого контакта: Банк; Кассир' },
  ],
  [
    'a name made of an address',
    { emailArr: values('anna@x') },
    { name: 'anna' },
    { name: 'anna', note: null },
  ],
  ['no note twice', { note: 'Утром\nДнём' }, { note: 'днем' }, { note: 'Утром\nДнём' }],
  [
    'no name in another order',
    { name: 'Белова Анна' },
    { name: 'Анна', surname: 'Белова' },
    { name: 'Белова Анна', note: null },
  ],
])('takes over %s', (_, kept, other, joined) => {
  // `toMatchObject` ignores fields that a row leaves out, such as the empty lists that a join
  // adds.
  expect(joinContacts(kept, other)).toMatchObject(joined);
});
