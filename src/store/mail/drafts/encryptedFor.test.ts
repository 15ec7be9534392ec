/*
 * Checks which certificates a letter is encrypted with for each of its recipients, when the user
 * is asked first, and what he is told if none will do. Each test gets a new store from aLetter,
 * with one account and one open letter, then fills address books through know, and find runs the
 * search and boils the answer down to hashes, doubt and fault. Nothing real is asked: the backend
 * and directory loaders are mocked, and the hash of a certificate decides how its check turns out.
 * Books must be filled before find runs, since a test compares what the store holds at that
 * moment.
 */
import { expect, it, vi } from 'vitest';
import { AddressBookType } from '../../../constants/addressBooks';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { PkiItem } from '../../../types/pkiItem';
import { certificatesActions, certificatesSlice } from '../../certificates/certificatesSlice';
import { contactsSlice } from '../../contacts/contactsSlice';
import { createAppStore } from '../../createAppStore';
import { mailAccountsActions, mailAccountsSlice } from '../accounts/mailAccountsSlice';
import { messagesActions, messagesSlice } from '../messagesSlice';
import { findEncryptedFor } from './encryptedFor';
import { openNewLetter } from './openNewLetter';
import { likeness, selectPersonOf, selectShownAs } from './peopleByAddress';
import { addRecipients, certificateOfAccount } from './recipients';

// Resolves with nothing, so a thunk that awaits the main process simply goes on.
vi.mock('../../requests/requestMain', () => ({ requestMain: () => Promise.resolve() }));
// Whatever the command, the answer follows from the hash alone. 'valid for signatures' gives data
// true together with isNotForEncryption, 'distrusted' gives data false with a reason, and a hash
// such as 'expired' or 'named' gives a bare false. A new certificate in a test therefore needs a
// hash with the right beginning or end.
vi.mock('../../requests/invokeBackend', () => ({
  // A certificate is called after what a check finds out about it.
  invokeBackend: async (_: string, { hash = '' }: PkiItem) => ({
    data: hash.startsWith('valid'),
    ...(hash.startsWith('unproven') && { isUnproven: true }),
    ...(hash.startsWith('revoked') && { isRevoked: true, reason: 'Сертификат отозван' }),
    ...(hash.endsWith('signatures') && { isNotForEncryption: true }),
    ...(hash.startsWith('distrusted') && { reason: 'Корневого сертификата нет' }),
  }),
}));
// The real module is kept and three loaders are replaced, so the rest of it works as usual in
// these tests.
vi.mock('../../requests/contacts', async (original) => ({
  ...(await original<object>()),
  // The answer depends on the row number alone, not on the address that the test gave the entry.
  loadLdapContactEmails: (row: number) =>
    Promise.resolve([{ email: row === 1 ? 'peter@b.ru' : 'boris@b.ru' }]),
  loadLdapContactPhones: () => Promise.resolve([]),
  // The row goes into the hash, so that a test can tell which entry was asked: row 3 gives 'valid
  // of 3'. Row 9 stands for an entry whose certificates cannot be read.
  loadLdapContactCertificates: (row: number) =>
    row === 9
      ? Promise.reject([{ title: 'Не читается' }])
      : Promise.resolve([aCertificate(`valid of ${row}`, 'boris@b.ru')]),
}));

/**
 * The subject has one part per line, and the E line is left out when no email is given, which
 * makes a certificate that can be matched by its owner's name only. By default it belongs to the
 * person on the boris card.
 */
function aCertificate(hash: string, email?: string, owner = 'Белов Борис'): PkiItem {
  const subjectName = [`CN=${owner}`, ...(email ? [`E=${email}`] : [])].join('\n');
  // Compared as a whole, unlike the prefixes in the backend mock: 'expired' ends in 2020, but a
  // hash such as 'expired at home' would last until 2090. The same holds for 'rsa' below.
  const notAfter = hash === 'expired' ? '2020-01-01T00:00:00Z' : '2090-01-01T00:00:00Z';
  return {
    ...{ hash, subjectName, notAfter, subjectFriendlyName: owner },
    publicKeyAlgorithm: hash === 'rsa' ? '1.2.840.113549.1.1.1' : '1.2.643.7.1.1.1.1',
  };
}

/**
 * Has a work and a home address, the first of them both in email and in emailArr. There are no
 * certificates here, so each test adds its own.
 */
const boris = {
  id: '1',
  name: 'Борис',
  middleName: 'Ильич',
  surname: 'Белов',
  email: 'boris@b.ru',
  emailArr: [{ value: 'boris@b.ru' }, { value: 'boris@home.ru' }],
};
/**
 * Her card also lists the work address of boris, so a search by that address comes upon her, too.
 * That makes her the somebody else whose certificate must not be used without a question.
 */
const eve = {
  id: '2',
  name: 'Ева',
  surname: 'Белова',
  email: 'eve@b.ru',
  emailArr: [{ value: 'boris@b.ru' }],
};
/**
 * This and the next one share a hash and an owner and differ only in whether the subject names an
 * address. The doubt text shows the difference: the address stands in brackets after the name if
 * there is one.
 */
const ofEve = aCertificate('valid Eve', 'eve@b.ru', 'Белова Ева');
const namelessOfEve = aCertificate('valid Eve', undefined, 'Белова Ева');

/**
 * What the two cards hold and what find must return for the default letter. A doubt or fault that
 * is left out must be undefined in the result as well, because toEqual treats a missing key and an
 * undefined one alike.
 */
interface Case {
  /**
   * Certificates on the user's own card of boris. An empty list still makes a card, one without
   * certificates.
   */
  readonly own?: readonly PkiItem[];
  /** On cards of a book that others can write into. */
  readonly shared?: readonly PkiItem[];
  /**
   * Hashes in the order in which they are returned; toEqual compares the order, too.
   */
  readonly found: readonly string[];
  /**
   * The question to the user before the letter is encrypted, which comes along with the
   * certificates in found.
   */
  readonly doubt?: string;
  /**
   * Why there is nothing to encrypt with. Where an expired and a revoked one are both refused, it
   * is the reason of the revoked one that is told.
   */
  readonly fault?: string;
}

/**
 * Each key completes the title 'encrypts for %s'. The order of preference shows where cases are
 * compared: a certificate that fits by address or by name is taken silently, and a doubtful one is
 * offered only if there is none. For example, a distrusted one for the noted home address loses to
 * a valid one for an address that the card lacks, yet the latter brings a question. If the
 * distrusted one is all there is, it is offered, and the question ends with the reason.
 */
const cases: Record<string, Case> = {
  'the valid one of several': {
    own: ['rsa', 'expired', 'revoked', 'distrusted', 'valid for signatures', 'valid'].map((hash) =>
      aCertificate(hash, 'boris@b.ru'),
    ),
    found: ['valid'],
  },
  'one of which nobody can tell whether it was revoked': {
    own: [aCertificate('unproven', 'Boris@b.ru')],
    found: ['unproven'],
  },
  'one without an address that is his by name': { own: [aCertificate('valid')], found: ['valid'] },
  'one that names another address which the user has noted': {
    own: [aCertificate('valid', 'boris@home.ru')],
    found: ['valid'],
  },
  'nobody of another name whose address stands on his card, too': {
    own: [aCertificate('valid', 'boris@b.ru'), aCertificate('valid Oleg', 'boris@home.ru', 'Гостев Олег')],
    found: ['valid'],
  },
  'his new one that names no address beside the one before': {
    own: [aCertificate('valid before', 'boris@b.ru'), aCertificate('valid')],
    found: ['valid before', 'valid'],
  },
  'the one on his card beside one that others publish': {
    own: [aCertificate('valid')],
    shared: [aCertificate('valid shared', 'boris@b.ru')],
    found: ['valid', 'valid shared'],
  },
  'the one that names the address beside one for another address of his': {
    own: [aCertificate('valid at home', 'boris@home.ru')],
    shared: [aCertificate('valid at work', 'boris@b.ru')],
    found: ['valid at home', 'valid at work'],
  },
  'none that has expired or was revoked, and tells why': {
    own: [aCertificate('expired', 'boris@b.ru'), aCertificate('revoked', 'boris@b.ru')],
    found: [],
    fault: 'Сертификат отозван',
  },
  'nobody else while his own is valid': {
    own: [aCertificate('valid')],
    shared: [ofEve, namelessOfEve],
    found: ['valid'],
  },
  'somebody else only with consent, whatever his card holds': {
    own: [aCertificate('expired', 'boris@b.ru')],
    shared: [ofEve],
    found: ['valid Eve'],
    doubt: 'Для boris@b.ru есть только сертификат «Белова Ева» (eve@b.ru).',
  },
  'somebody whose certificate names no address only with consent': {
    own: [],
    shared: [namelessOfEve],
    found: ['valid Eve'],
    doubt: 'Для boris@b.ru есть только сертификат «Белова Ева».',
  },
  'the one that names his firm, not another that a card has for him, with consent': {
    own: [aCertificate('valid firm', undefined, 'ООО Ромашка')],
    shared: [namelessOfEve],
    found: ['valid firm'],
    doubt: 'Для boris@b.ru есть только сертификат «ООО Ромашка».',
  },
  'another one of his name only with consent': {
    own: [aCertificate('valid', undefined, 'Белов Борис Львович')],
    found: ['valid'],
    doubt: 'Для boris@b.ru есть только сертификат «Белов Борис Львович».',
  },
  'a valid one of his with consent rather than one that nobody vouches for': {
    own: [aCertificate('distrusted', 'boris@home.ru'), aCertificate('valid', 'boris@club.ru')],
    found: ['valid'],
    doubt: 'Для boris@b.ru есть только сертификат «Белов Борис» (boris@club.ru).',
  },
  'one that is not valid only with consent, which tells why': {
    own: [aCertificate('distrusted', 'boris@b.ru')],
    found: ['distrusted'],
    doubt: 'Для boris@b.ru есть только сертификат «Белов Борис» (boris@b.ru). Корневого сертификата нет.',
  },
};

/**
 * Taken from the action itself, so that the cast in know follows any change to its payload.
 */
type Contacts = Parameters<typeof contactsSlice.actions.saveContacts>[0];

/**
 * The letter has key '1', which find and addRecipients rely on, and belongs to account 1, which is
 * saved before the letter is opened. The default recipient carries just a first name, which fits
 * the boris card without giving a surname.
 */
function aLetter(to = '"Борис" <boris@b.ru>') {
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice, certificatesSlice]);
  const mailAccountConnectionParams = { mail: 'a@b.ru', name: 'Анна Белова' };
  const account = { id: 1, mailAccountConnectionParams, mailAccountSafetyParams: {} };
  store.dispatch(mailAccountsActions.saveMailAccount([account as MailAccountRecord]));
  store.dispatch(openNewLetter({ key: '1', profileId: 1, To: [to], encrypt: true }));
  // Marks each card with the type of its book, so one object can be put into different books. The
  // cast lets tests leave out fields that a full contact would have.
  const know = (type: AddressBookType, ...contacts: readonly object[]) =>
    store.dispatch(
      contactsSlice.actions.saveContacts({
        type,
        contacts: contacts.map((contact) => ({ ...contact, type })),
      } as unknown as Contacts),
    );
  // Gives one element per recipient whom the search tells apart, not one per entry in the To
  // field. Certificates are cut down to their hashes to keep expectations short.
  const find = async () =>
    (await store.dispatch(findEncryptedFor('1'))).map(({ certificates, doubt, fault }) => ({
      found: certificates.map(({ hash }) => hash),
      doubt,
      fault,
    }));
  return { store, know, find };
}

// The card of eve is saved in the shared book in every case, even without certificates, so that
// somebody else is always found at the address.
it.each(Object.entries(cases))('encrypts for %s', async (_, { own, shared = [], ...expected }) => {
  const { know, find } = aLetter();
  know(AddressBookType.cardDav, { ...eve, certificates: shared });
  // An empty list is truthy, so `own: []` still saves the card.
  if (own) know(AddressBookType.local, { ...boris, certificates: own });
  expect(await find()).toEqual([expected]);
});

// The shared card has the same name but another id. Its certificate names no address and is taken
// because the name fits, next to the one on the user's card.
it('encrypts also for what others publish of him without an address, where his card has one for another address', async () => {
  const { know, find } = aLetter();
  know(AddressBookType.cardDav, { ...boris, id: '3', certificates: [aCertificate('valid at work')] });
  know(AddressBookType.local, { ...boris, certificates: [aCertificate('valid at home', 'boris@home.ru')] });
  expect(await find()).toEqual([{ found: ['valid at home', 'valid at work'] }]);
});

// In the first row the letter names somebody whom the user's own card at this address does not
// describe, so 'valid at home' must stay out. In the second it names the owner of that card, and
// both certificates count.
it.each([
  ['whom the letter names, though only a book of others has him', 'Глеб', 'Жуков', ['valid at work']],
  [
    'the address also when the certificate names his firm',
    'Борис',
    'Белов',
    ['valid at home', 'valid at work'],
  ],
])('encrypts for %s', async (_, name, surname, found) => {
  const { know, find } = aLetter(`"${name} ${surname}" <boris@b.ru>`);
  // The second row has a firm as the owner, so there the address in the certificate has to do what
  // the name cannot.
  const owner = name === 'Глеб' ? 'Жуков Глеб' : 'ООО Ромашка';
  const certificates = [aCertificate('valid at work', 'boris@b.ru', owner)];
  know(AddressBookType.cardDav, { id: '3', name, surname, email: 'boris@b.ru', certificates });
  const atHome = [aCertificate('valid at home', 'boris@home.ru')];
  know(AddressBookType.local, { ...boris, middleName: '', certificates: atHome });
  expect(await find()).toEqual([{ found }]);
});

// A row without a third value expects no question: a short form of the first name and Latin
// spelling both pass for the same person, while a wholly different name does not.
it.each([
  ['Глеб', 'Жуков', 'Для boris@b.ru есть только сертификат «Белов Борис» (boris@b.ru).'],
  ['Боря', 'Белов'],
  ['Boris', 'Belov'],
])(
  'asks before somebody of another name reads what is for %s %s, whichever books have them',
  async (name, surname, doubt?: string) => {
    const { local, LDAP, cardDav } = AddressBookType;
    const reader = { ...boris, certificates: [aCertificate('valid', 'boris@b.ru')] };
    // Has the address and the name from the letter but no certificate, so the one on the reader's
    // card is all that can be found.
    const addressee = { id: '2', email: 'boris@b.ru', name, surname, certificates: [] };
    // The same answer is expected whichever of the two is in the user's own book, in a shared one
    // or in a directory.
    for (const [ofReader, ofAddressee] of [
      [local, cardDav],
      [cardDav, local],
      [LDAP, local],
    ] as const) {
      const { know, find } = aLetter(`"${name} ${surname}" <boris@b.ru>`);
      know(
        ofReader,
        ofReader === LDAP ? { ...reader, name: 'Белов Борис', surname: '', middleName: '' } : reader,
      );
      know(ofAddressee, addressee);
      expect(await find()).toEqual([{ found: ['valid'], doubt }]);
    }
  },
);

// Four people share one address and none of their certificates names it, so the name in the letter
// alone decides. Word order, a remark in brackets, a missing surname and Latin letters must not
// get in the way.
it.each([
  ['whom the letter names, not for his namesake', 'Иван Павлович Жуков', ['valid Павлович']],
  ['whom the letter names otherwise than his card does', 'Белов, Борис Ильич (склад)', ['valid Борис']],
  ['whom letter and card name with more words each', 'Иван Павлович (склад)', ['valid Павлович']],
  ['whom the letter names in Latin letters', 'Boris Belov', ['valid Борис']],
  [
    'whom only a book of others has, too, with consent',
    'Ева Белова',
    ['valid Ева'],
    'Для home@b.ru есть только сертификат «Белова Ева».',
  ],
])('encrypts of people who share an address for %s', async (_, name, found, doubt?: string) => {
  const { store, know, find } = aLetter('');
  // The hash bears a label of its own because the two namesakes have certificates with the same
  // owner, and nothing else would tell them apart in the result.
  const at = (id: string, names: object, owner: string, hash: string) => ({
    ...{ id, email: 'home@b.ru', ...names },
    certificates: [aCertificate(`valid ${hash}`, undefined, owner)],
  });
  know(AddressBookType.cardDav, at('1', { name: 'Ева', surname: 'Белова' }, 'Белова Ева', 'Ева'));
  know(
    AddressBookType.local,
    ...['Петрович', 'Павлович'].map((middleName, place) =>
      at(`${place + 2}`, { name: 'Иван', middleName, surname: 'Жуков' }, 'Жуков Иван', middleName),
    ),
    at('4', { name: 'Борис' }, 'Белов Борис', 'Борис'),
  );
  store.dispatch(addRecipients('1', 'To', [`"${name}" <home@b.ru>`]));
  expect(await find()).toEqual([{ found, doubt }]);
});

// Two cards of the named person each add their certificate, in the order of the cards. The
// colleague's stays out although it names the very same address.
it('encrypts of people who share an address for whom the letter names, with all that he has in several books', async () => {
  const { know, find } = aLetter('"Борис Белов" <boris@b.ru>');
  const colleague = { id: '3', name: 'Глеб', surname: 'Жуков', email: 'boris@b.ru' };
  know(
    AddressBookType.local,
    { ...colleague, certificates: [aCertificate('valid Gleb', 'boris@b.ru', 'Жуков Глеб')] },
    { ...boris, certificates: [aCertificate('valid old', 'boris@b.ru')] },
    { ...boris, id: '4', certificates: [aCertificate('valid new', 'boris@b.ru')] },
  );
  expect(await find()).toEqual([{ found: ['valid old', 'valid new'] }]);
});

// In each row the name starts with whom the letter means and ends with somebody else, be it in
// another field, after a long title or behind 40 non-breaking spaces. The certificate belongs to
// the one at the end, so its fit with the card must not silence the question.
it.each([
  ['Гостев', 'Олег', 'Жуков Иван Петрович'],
  ['', 'Олег Гостев, ведущий специалист отдела снабжения Жуков Иван Петрович', ''],
  ['', `Олег Гостев${'\u00a0'.repeat(40)}Жуков Иван`, ''],
])(
  'asks before somebody reads a letter whom a shared book names out of view: %s %s %s',
  async (surname, name, middleName) => {
    const { know, find } = aLetter('"Олег Гостев" <guest@b.ru>');
    const guest = { id: '1', email: 'guest@b.ru', surname, name, middleName };
    const [ofJukov, ofGuest] = ['Жуков Иван Петрович', 'Гостев Олег'].map((owner) =>
      aCertificate(`valid ${owner}`, undefined, owner),
    );
    know(AddressBookType.cardDav, { ...guest, certificates: [ofJukov] });
    const doubt = 'Для guest@b.ru есть только сертификат «Жуков Иван Петрович».';
    expect(await find()).toEqual([{ found: [ofJukov!.hash], doubt }]);
    // Once the card also holds a certificate of the person whom the letter names, that one alone
    // is used and the question is gone.
    know(AddressBookType.cardDav, { ...guest, certificates: [ofJukov, ofGuest] });
    expect(await find()).toEqual([{ found: [ofGuest!.hash] }]);
  },
);

// The certificate names the address in all three rows. Only the first, where letter and card both
// give another name than the certificate, leads to a question.
it.each([
  ['"Олег Гостев" <eve@b.ru>', 'Для eve@b.ru есть только сертификат «Белова Ева» (eve@b.ru).'],
  ['"Белова Ева" <eve@b.ru>'],
  ['eve@b.ru'],
])(
  'asks before somebody reads a letter at her address whom a shared book calls otherwise: %s',
  async (to, doubt?: string) => {
    const { know, find } = aLetter(to);
    // Without a doubt to expect, both names stay undefined and the card has nothing but the name
    // of a firm.
    const [name, surname] = doubt ? ['Олег', 'Гостев'] : [];
    const card = { id: '1', name, surname, organization: 'ООО Ромашка', email: 'eve@b.ru' };
    know(AddressBookType.cardDav, { ...card, certificates: [ofEve] });
    expect(await find()).toEqual([{ found: ['valid Eve'], doubt }]);
    // A directory that knows her by her right name changes nothing: it neither takes the question
    // away in the first row nor adds one in the others.
    know(AddressBookType.LDAP, { id: '2', name: 'Белова Ева', email: 'eve@b.ru', certificates: [ofEve] });
    expect(await find()).toEqual([{ found: ['valid Eve'], doubt }]);
  },
);

// The letter holds the address alone, so there is no name in it that the certificate could
// contradict. How the shared card calls the owner does not matter then, not even when it is the
// name of a department.
it.each(['Боря Белов', 'Бухгалтерия', 'Boris Belov'])(
  'asks nothing where the certificate of %s, whom only a shared book has, names the address',
  async (name) => {
    const { know, find } = aLetter('boris@b.ru');
    const certificates = [aCertificate('valid', 'boris@b.ru')];
    know(AddressBookType.cardDav, { id: '1', name, email: 'boris@b.ru', certificates });
    expect(await find()).toEqual([{ found: ['valid'] }]);
  },
);

// Letter and shared card agree on a name, but the user's own card outweighs both: no question is
// asked, and the name shown is the one from that card.
it.each(['Гостев', 'Oleg Gostev'])(
  "shows whom the user's own book has at an address, not what a shared one may call her: %s",
  async (name) => {
    const to = `"${name}" <eve@b.ru>`;
    const { store, know, find } = aLetter(to);
    know(AddressBookType.cardDav, { id: '1', name, email: 'eve@b.ru' });
    know(AddressBookType.local, { ...eve, certificates: [ofEve] });
    expect(await find()).toEqual([{ found: ['valid Eve'] }]);
    expect(selectShownAs(store.getState(), to)).toBe('Ева Белова');
  },
);

// Length by itself is no reason to ask: letter, card and certificate bear the same long name
// throughout, unlike the long names above that end in somebody else's.
it('encrypts without a question for a firm of a long name that only a shared book has', async () => {
  const name = 'Государственное бюджетное учреждение здравоохранения «Городская больница № 1»';
  const { know, find } = aLetter(`"${name}" <info@b.ru>`);
  const certificates = [aCertificate('valid', 'info@b.ru', name)];
  know(AddressBookType.cardDav, { id: '1', name, email: 'info@b.ru', certificates });
  expect(await find()).toEqual([{ found: ['valid'] }]);
});

// The results match the number of words that fit: surname and both initials give 3, surname and
// first initial give 2 when the father's name is absent. Swapped initials or another surname give
// 0, not a partial score. A number is not shortened like a name, so 1 does not fit 12.
it('takes initials for a name, but not for that of his father', () => {
  const names = ['Борис Иванович Белов', 'Иван Борисович Белов', 'Белова Б. И.', 'Белов Борис'];
  expect(names.map((name) => likeness('Белов Б.И.', name))).toEqual([3, 0, 0, 2]);
  expect(likeness('Касса 1', 'Касса 12')).toBe(0);
});

// The directory has two entries at the address and the user's own book has one. A name in the
// letter can lead to a directory entry, while the bare address leads to the user's own card.
it.each([
  ['only for whom it knows there', '"Глеб Жуков" <b.belov@b.ru>', ['valid Gleb'], 'Глеб Жуков'],
  [
    "for the user's own card where the letter has the address alone",
    'b.belov@b.ru',
    ['valid Boris'],
    'Борис',
  ],
])('encrypts, where a directory has an address, too, %s, and shows his card', async (_, to, found, name) => {
  const { store, know, find } = aLetter(to);
  const at = { email: 'b.belov@b.ru' };
  know(
    AddressBookType.LDAP,
    {
      ...at,
      id: '5',
      name: 'Глеб Жуков',
      certificates: [aCertificate('valid Gleb', undefined, 'Жуков Глеб')],
    },
    { ...at, id: '6', name: 'B Belov', certificates: [aCertificate('valid', undefined, 'Belov B')] },
  );
  know(AddressBookType.local, { ...boris, ...at, certificates: [aCertificate('valid Boris', at.email)] });
  expect(await find()).toEqual([{ found }]);
  // The person must be the one whose certificate was chosen. `name` is the card's own field: the
  // full name for the directory entry, the first name alone for the user's card.
  expect(selectPersonOf(store.getState(), to)?.name).toBe(name);
});

it('asks before it encrypts for another of those who share an address, and means whoever can read it by the address alone', async () => {
  const { store, know, find } = aLetter('"Ева Белова" <info@b.ru>');
  // Empties emailArr, so that the two cards have nothing in common but the address under test.
  const at = { email: 'info@b.ru', emailArr: [] };
  const ofBoris = { ...boris, ...at, certificates: [aCertificate('valid', 'info@b.ru')] };
  know(AddressBookType.local, { ...eve, ...at, id: '1', certificates: [] }, { ...ofBoris, id: '2' });
  const doubt = 'Для info@b.ru есть только сертификат «Белов Борис» (info@b.ru).';
  expect(await find()).toEqual([{ found: ['valid'], doubt }]);
  // Opens a letter under the same key, so find now sees the address without a name. With nobody
  // named, the one certificate at hand belongs to a rightful holder, and the question falls away.
  store.dispatch(openNewLetter({ key: '1', profileId: 1, To: ['info@b.ru'], encrypt: true }));
  expect(await find()).toEqual([{ found: ['valid'] }]);
});

// The newer entry decides who has the address, so the older certificate is not used although it
// names exactly this address. The newer owner's is for another address, which is why the user is
// asked.
it('asks before whoever had an address reads what is for the one who has it now, though his certificate is for another', async () => {
  const { know, find } = aLetter('director@b.ru');
  const at = { email: 'director@b.ru' };
  know(
    AddressBookType.LDAP,
    {
      ...{ ...at, id: '5', name: 'Petr Kuznetsov', modifyTimeStamp: '20200101000000Z' },
      certificates: [aCertificate('valid Peter', at.email, 'Кузнецов Пётр')],
    },
    {
      ...{ ...at, id: '6', name: 'Белова Ева', modifyTimeStamp: '20260101000000Z' },
      certificates: [ofEve],
    },
  );
  const doubt = 'Для director@b.ru есть только сертификат «Белова Ева» (eve@b.ru).';
  expect(await find()).toEqual([{ found: ['valid Eve'], doubt }]);
});

// The names are spelled in different alphabets and the certificate has no address, so this works
// only if the two spellings are taken for one name.
it('encrypts without a question for the certificate of an entry in Latin letters, also where it names no address', async () => {
  const { know, find } = aLetter();
  const certificates = [aCertificate('valid')];
  know(AddressBookType.LDAP, { id: '5', name: 'Boris Belov', email: 'boris@b.ru', certificates });
  expect(await find()).toEqual([{ found: ['valid'] }]);
});

it('encrypts for each of those who share an address, however he was added', async () => {
  const { store, know, find } = aLetter('maria@b.ru');
  // Both have the same first name, surname and address; the middle name is all that separates
  // them.
  const family = ['Пётр', 'Павел'].map((middleName, place) => ({
    ...{ id: String(place + 1), name: 'Иван', middleName, surname: 'Жуков', email: 'home@b.ru' },
    certificates: [aCertificate(`valid ${middleName}`, undefined, `Жуков Иван ${middleName}`)],
  }));
  const maria = { id: '3', name: 'Мария', surname: 'Жукова', email: 'maria@b.ru' };
  const ofMaria = aCertificate('valid Maria', 'maria@b.ru', 'Жукова Мария');
  know(AddressBookType.local, ...family, { ...maria, certificates: [ofMaria] });
  const add = (...people: string[]) => store.dispatch(addRecipients('1', 'To', people));

  add('"Жуков, Иван Павел (отдел продаж)" <home@b.ru>');
  expect(await find()).toEqual([{ found: ['valid Maria'] }, { found: ['valid Павел'] }]);
  // Of these four, one is a new person. The bare address, in either case, adds nobody beyond those
  // already named, and the repeated name is counted once.
  add('HOME@b.ru', '"Иван Пётр Жуков" <home@b.ru>', '"Иван Павел Жуков" <home@b.ru>', 'home@b.ru');
  const change = { index: '1', type: 'To', entry: 'maria@b.ru' } as const;
  // The changed entry differs in case alone and must still lead to the same card.
  store.dispatch(messagesActions.changeMessageEmails({ ...change, action: 'change', email: 'Maria@b.ru' }));
  const all = await find();
  // Three people, each once, in the order in which they were first added, not in that of their
  // cards.
  expect(all).toEqual(['valid Maria', 'valid Павел', 'valid Пётр'].map((hash) => ({ found: [hash] })));
});

it('encrypts for no certificate that an earlier version has named alone and the store does not hold', async () => {
  const { store, know, find } = aLetter();
  const named = aCertificate('valid', 'boris@b.ru');
  know(AddressBookType.local, { ...boris, certificates: [named] });
  // A saved empty list means that the store holds nothing. Tests that never save one still find
  // certificates on cards, so a list not yet loaded is not the same as an empty one.
  store.dispatch(certificatesActions.saveUserCerts([]));
  expect(await find()).toEqual([{ found: [], fault: 'Сертификата нет в хранилище' }]);
  store.dispatch(certificatesActions.saveUserCerts([named]));
  expect(await find()).toMatchObject([{ found: ['valid'] }]);
});

// The entries come without certificates, so these are loaded by row. The newest has the middle
// place and gets id 3, so taking simply the first or the last would fail.
it('asks a directory, and takes its newest entry for an address', async () => {
  const { know, find } = aLetter();
  const entry = { email: 'boris@b.ru', name: 'Белов Борис' };
  const changed = ['20200101000000Z', '20260101000000Z', '20210101000000Z'];
  know(
    AddressBookType.LDAP,
    ...changed.map((modifyTimeStamp, id) => ({ ...entry, id: String(id + 2), modifyTimeStamp })),
  );
  expect(await find()).toEqual([{ found: ['valid of 3'] }]);
});

// Row 9 is refused by the mocked loader. The recipient then has no certificates and no fault of
// his own, and the failure is reported through the one global error.
it('tells once that the certificates of somebody cannot be read', async () => {
  const { store, know, find } = aLetter();
  know(AddressBookType.LDAP, { email: 'boris@b.ru', name: 'Белов Борис', id: '9' });
  expect(await find()).toEqual([{ found: [] }]);
  expect(store.getState().user.globalErrors).toHaveLength(1);
});

// The recipient is the account's own address in another case. 'named' and 'nameless' are accepted
// although the mock does not call them valid, while the expired one, the revoked one and one of
// another owner are not.
it('encrypts for oneself with what lies in the personal store', async () => {
  const { store, know, find } = aLetter('A@b.ru');
  const atHome = aCertificate('valid at home', 'anna@home.ru', 'Белова Анна');
  const held = [
    aCertificate('named', 'a@b.ru'),
    aCertificate('nameless', undefined, 'Белова Анна'),
    aCertificate('expired', 'a@b.ru'),
    aCertificate('revoked', 'a@b.ru'),
    aCertificate('of Boris'),
    atHome,
  ];
  const published = aCertificate('valid published', 'a@b.ru', 'Белова Анна');
  // The category and the key mark what the user holds himself. The published certificate is saved
  // without them and is not taken until a shared card has it.
  const personal = held.map((one): PkiItem => ({ ...one, category: 'MY', key: 'key' }));
  store.dispatch(certificatesActions.saveUserCerts([...personal, published]));
  expect(await find()).toEqual([{ found: ['named', 'nameless'] }]);
  const emailArr = [{ value: 'a@b.ru' }, { value: 'anna@home.ru' }];
  const card = {
    id: '1',
    name: 'Анна',
    surname: 'Белова',
    email: 'a@b.ru',
    emailArr,
    certificates: [atHome],
  };
  // The card notes the home address as hers, too, and with that the certificate for it counts.
  know(AddressBookType.local, card);
  expect(await find()).toEqual([{ found: ['named', 'nameless', 'valid at home'] }]);
  // The key of what others publish may lie on another computer.
  know(AddressBookType.cardDav, { ...card, id: '2', certificates: [published] });
  expect(await find()).toEqual([{ found: ['named', 'nameless', 'valid at home', 'valid published'] }]);
});

// The user's own certificate comes first, then that of the named person, so both can read the
// letter.
it('encrypts also for whom the letter names where he shares an address with the user', async () => {
  const { store, know, find } = aLetter('"Борис Белов" <a@b.ru>');
  const own = aCertificate('valid own', 'a@b.ru', 'Белова Анна');
  const certificates = [aCertificate('valid', 'boris@b.ru')];
  store.dispatch(
    certificatesActions.saveUserCerts([{ ...own, category: 'MY', key: 'key' }, ...certificates]),
  );
  const emailArr = [{ value: 'boris@b.ru' }, { value: 'a@b.ru' }];
  know(AddressBookType.local, { ...boris, emailArr, certificates });
  expect(await find()).toEqual([{ found: ['valid own', 'valid'] }]);
  // The card no longer lists the address that his certificate names. The name still fits, but now
  // the user is asked, as in the case of an address that the card lacks.
  know(AddressBookType.local, { ...boris, emailArr: [{ value: 'a@b.ru' }], email: 'a@b.ru', certificates });
  const doubt = 'Для a@b.ru есть только сертификат «Белов Борис» (boris@b.ru).';
  expect(await find()).toEqual([{ found: ['valid own', 'valid'], doubt }]);
});

// The sender's certificate passes the check itself but comes back as not meant for encryption,
// which must be enough to leave it out.
it('knows when the certificate of the sender is no good to read his own letter with, be it signed or not', async () => {
  const { store, find } = aLetter();
  const certificate = aCertificate('valid for signatures', 'a@b.ru');
  const [account] = store.getState().mailAccounts.mailAccounts;
  const mailAccountSafetyParams = { certificate, encryptOutgoingForMyself: true };
  const sender = { ...account!, mailAccountSafetyParams } as MailAccountRecord;
  // Saved again with the certificate and under the same id before find runs.
  store.dispatch(mailAccountsActions.saveMailAccount([sender]));
  // Its result does not matter here. It runs for what it leaves in the store, as
  // certificateOfAccount is given nothing but the state and the account.
  await find();
  expect(certificateOfAccount(store.getState(), sender)).toEqual([]);
});
