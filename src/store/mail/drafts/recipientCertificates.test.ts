/*
 * Checks which certificates an encrypted letter gets for each recipient, and when the user has to
 * be asked first. Most tests open a draft in a real store, fill address books with contacts and
 * then resolve the recipients again after each change. The backend is replaced by a fake check
 * that reads its verdict from the hash of a certificate, so the hashes in the test data are
 * meaningful. Consents are simulated by adding joined agreements to a shared set. A few tests look
 * only at how a recipient's name is shown or at which contact an address leads to.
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
import { choiceOf, resolveRecipientCertificates } from './recipientCertificates';
import { openNewLetter } from './openNewLetter';
import { selectPersonOf, selectShownAs } from './peopleByAddress';
import { addRecipients, certificateOfAccount } from './recipients';

vi.mock('../../requests/requestMain', () => ({ requestMain: () => Promise.resolve() }));
/**
 * The set is hoisted because the factories of `vi.mock` run before ordinary constants of the
 * module exist. Nothing empties it, so an agreement added by one test also holds for the tests
 * after it; use names or hashes of your own when a new test expects a question.
 */
const agreed = vi.hoisted(() => new Set<string>());
vi.mock('../../requests/agreements', () => ({
  isAgreed: (agreement: readonly string[]) => Promise.resolve(agreed.has(agreement.join())),
}));
// Several rules can apply to one hash: `valid for signatures` passes the check and is still not
// for encryption. A hash that fits none, such as `named` or `expired`, gets `data: false` without
// a reason. That makes it not valid, yet it is usable as long as its date has not passed.
vi.mock('../../requests/invokeBackend', () => ({
  // The hash determines the result of the check.
  invokeBackend: async (_: string, { hash = '' }: PkiItem) => ({
    data: hash.startsWith('valid'),
    ...(hash.startsWith('unproven') && { isUnproven: true }),
    ...(hash.startsWith('revoked') && { isRevoked: true, reason: 'Сертификат отозван' }),
    ...(hash.endsWith('signatures') && { isNotForEncryption: true }),
    ...(hash.startsWith('distrusted') && { reason: 'Корневого сертификата нет' }),
  }),
}));
vi.mock('../../requests/contacts', async (original) => ({
  ...(await original<object>()),
  loadLdapContactEmails: (row: number) =>
    Promise.resolve([{ email: row === 1 ? 'peter@b.ru' : 'boris@b.ru' }]),
  loadLdapContactPhones: () => Promise.resolve([]),
  // The row number becomes part of the hash, so a test can tell from the result which entries were
  // read. Row 9 stands for an entry whose certificates cannot be read.
  loadLdapContactCertificates: (row: number) =>
    row === 9
      ? Promise.reject([{ title: 'Не читается' }])
      : Promise.resolve([aCertificate(`valid of ${row}`, 'boris@b.ru')]),
}));

/**
 * Without `email` the subject has no `E=` line, so the certificate names no address and can be
 * matched by its owner's name alone.
 */
function aCertificate(hash: string, email?: string, owner = 'Белов Борис'): PkiItem {
  const subjectName = [`CN=${owner}`, ...(email ? [`E=${email}`] : [])].join('\n');
  // Only the exact hash `expired` gives a past date. A longer one, such as `expired too`, would
  // still be in force.
  const notAfter = hash === 'expired' ? '2020-01-01T00:00:00Z' : '2090-01-01T00:00:00Z';
  return {
    ...{ hash, subjectName, notAfter, subjectFriendlyName: owner },
    publicKeyAlgorithm: hash === 'rsa' ? '1.2.840.113549.1.1.1' : '1.2.643.7.1.1.1.1',
  };
}

const boris = {
  id: '1',
  name: 'Борис',
  middleName: 'Ильич',
  surname: 'Белов',
  email: 'boris@b.ru',
  emailArr: [{ value: 'boris@b.ru' }, { value: 'boris@home.ru' }],
};
/**
 * Her second address is the main one of `boris`. Both contacts are therefore found for a letter to
 * him, and her certificates compete with his.
 */
const eve = {
  id: '2',
  name: 'Ева',
  surname: 'Белова',
  email: 'eve@b.ru',
  emailArr: [{ value: 'boris@b.ru' }],
};
const ofEve = aCertificate('valid Eve', 'eve@b.ru', 'Белова Ева');
const namelessOfEve = aCertificate('valid Eve', undefined, 'Белова Ева');

type Contacts = Parameters<typeof contactsSlice.actions.saveContacts>[0];

function aLetter(to = '"Борис" <boris@b.ru>') {
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice, certificatesSlice]);
  const mailAccountConnectionParams = { mail: 'a@b.ru', name: 'Анна Белова' };
  const account = { id: 1, mailAccountConnectionParams, mailAccountSafetyParams: {} };
  store.dispatch(mailAccountsActions.saveMailAccount([account as MailAccountRecord]));
  store.dispatch(openNewLetter({ key: '1', profileId: 1, To: [to], encrypt: true }));
  const know = (type: AddressBookType, ...contacts: readonly object[]) =>
    store.dispatch(
      contactsSlice.actions.saveContacts({
        type,
        contacts: contacts.map((contact) => ({ ...contact, type })),
      } as unknown as Contacts),
    );
  // Certificates are reduced to their hashes and a doubt to its text. `toEqual` ignores keys that
  // are undefined, so an expectation with `found` alone also asserts that there is no doubt, no
  // choice of candidates and no fault.
  const find = async () =>
    (await store.dispatch(resolveRecipientCertificates('1'))).map(
      ({ certificates, doubt, candidates, fault }) => ({
        found: certificates.map(({ hash }) => hash),
        doubt: doubt?.text,
        candidates,
        fault,
      }),
    );
  return { store, know, find };
}

interface Case {
  readonly own?: readonly PkiItem[];
  /** On the contact of Eve, who has the same address, in an address book that other people can write into. */
  readonly shared?: readonly PkiItem[];
  readonly found: readonly string[];
  /** Expected text after "Для получателя Борис Белов (boris@b.ru) есть только сертификат". */
  readonly doubt?: string;
  readonly fault?: string;
}

/**
 * A revoked, expired or signature-only certificate is dropped first; a doubt can arise only over
 * what is left. With consent cases the best rest wins by points: `valid firm` is stored on the
 * addressee's contact (4) and valid (1), which beats the 1 point of the valid certificate on the
 * other contact. If nothing is left, the first certificate with a reason supplies the fault, so
 * the `expired` one, which has none, is passed over in favour of `revoked`.
 */
const cases: Record<string, Case> = {
  'the only valid certificate of several': {
    own: ['rsa', 'expired', 'revoked', 'distrusted', 'valid for signatures', 'valid'].map((hash) =>
      aCertificate(hash, 'boris@b.ru'),
    ),
    found: ['valid'],
  },
  'a certificate whose revocation cannot be checked': {
    own: [aCertificate('unproven', 'Boris@b.ru')],
    found: ['unproven'],
  },
  'all certificates that name the recipient, whatever address they name': {
    own: [aCertificate('valid', 'boris@home.ru'), aCertificate('valid old', 'boris@club.ru')],
    shared: [aCertificate('valid at work', 'boris@b.ru')],
    found: ['valid', 'valid old', 'valid at work'],
  },
  "the recipient only, though the contact has another person's certificate": {
    own: [aCertificate('valid'), aCertificate('valid Oleg', 'boris@home.ru', 'Гостев Олег')],
    shared: [ofEve, namelessOfEve],
    found: ['valid'],
  },
  'nobody if all certificates have expired or are revoked': {
    own: [aCertificate('expired', 'boris@b.ru'), aCertificate('revoked', 'boris@b.ru')],
    found: [],
    fault: 'Сертификат отозван',
  },
  'another person only with consent': {
    own: [aCertificate('expired', 'boris@b.ru')],
    shared: [ofEve],
    found: ['valid Eve'],
    doubt: '«Белова Ева» (eve@b.ru).',
  },
  'a firm that the certificate names in place of the address only with consent': {
    own: [aCertificate('valid firm', undefined, 'ООО Ромашка')],
    shared: [namelessOfEve],
    found: ['valid firm'],
    doubt: '«ООО Ромашка».',
  },
  'a namesake only with consent': {
    own: [aCertificate('valid', undefined, 'Белов Борис Львович')],
    found: ['valid'],
    doubt: '«Белов Борис Львович».',
  },
  'an untrusted certificate only with consent': {
    own: [aCertificate('distrusted', 'boris@b.ru')],
    found: ['distrusted'],
    doubt: '«Белов Борис». Корневого сертификата нет.',
  },
};

it.each(Object.entries(cases))('encrypts for %s', async (_, { own, shared = [], doubt, ...expected }) => {
  const { know, find } = aLetter();
  // An empty list of certificates counts as already read. If it were undefined, `readPeople` would
  // try to load the details of this contact from the directory.
  know(AddressBookType.cardDav, { ...eve, certificates: shared });
  know(AddressBookType.local, { ...boris, certificates: own });
  const text = doubt && `Для получателя Борис Белов (boris@b.ru) есть только сертификат ${doubt}`;
  expect(await find()).toEqual([{ ...expected, doubt: text }]);
});

it('asks once about a certificate, until the recipient, the certificate or its fault changes', async () => {
  const { store, know, find } = aLetter();
  // Returns the agreement in the same joined form that the mocked `isAgreed` looks up, or
  // undefined if there is nothing to ask. The agreement contains the shown name, the address, the
  // hash and the reason, so changing the hash or the name gives a different key and brings the
  // question back.
  const ask = async (hash: string, name = boris.name) => {
    know(AddressBookType.local, { ...boris, name, certificates: [aCertificate(hash, 'boris@b.ru')] });
    const [found] = await store.dispatch(resolveRecipientCertificates('1'));
    return found?.doubt?.agreement.join();
  };
  agreed.add((await ask('distrusted'))!);
  expect(await ask('distrusted')).toBeUndefined();
  // Consent removes only the doubt; the certificate itself is still used.
  expect(await find()).toEqual([{ found: ['distrusted'] }]);
  expect(await ask('distrusted too')).toContain('distrusted too');
  expect(await ask('distrusted', 'Борис Борисович')).toContain('Борисович');
});

it.each([
  ['Боря', 'Белов Борис', 'boris@b.ru'],
  ['Бухгалтерия', 'Белов Борис', 'boris@b.ru'],
  ['Boris Belov', 'Белов Борис', 'boris@b.ru'],
  ['Борис', 'Белов Борис Ильич'],
  ['Белов Борис Ильич (бухгалтерия)', 'Белов Борис'],
  ['Анна Жукова', 'Белова Анна', 'boris@b.ru'],
  ['ООО «Ромашка»', 'ООО "Ромашка"'],
  [
    'Государственное бюджетное учреждение «Городская больница № 1»',
    'Государственное бюджетное учреждение «Городская больница № 1»',
  ],
])(
  'asks nothing for an ordinary contact: %s with the certificate of %s',
  async (name, owner, email?: string) => {
    for (const type of [AddressBookType.local, AddressBookType.LDAP, AddressBookType.cardDav]) {
      // Each address book gets a new store, so that a contact saved in one round cannot help in
      // the next. The letter has only an address, hence the contact supplies the name. A
      // certificate with the address then fits whatever owner it names, while one without it has
      // to name the contact.
      const { know, find } = aLetter('boris@b.ru');
      know(type, { id: '1', name, email: 'boris@b.ru', certificates: [aCertificate('valid', email, owner)] });
      expect(await find()).toEqual([{ found: ['valid'] }]);
    }
  },
);

it.each([
  ['Глеб', 'Жуков'],
  ['Boris', 'Belov'],
])(
  'asks before the only contact with the address reads a letter for another name: %s %s',
  async (name, surname) => {
    const { local, LDAP, cardDav } = AddressBookType;
    const reader = { ...boris, certificates: [aCertificate('valid', 'boris@b.ru')] };
    // This contact has the right name but no certificates. It must not lend its name to the
    // certificate of the other contact: that one names the address, but also names the very
    // contact it is stored on, so it is taken for that person's and needs consent.
    const addressee = { id: '2', email: 'boris@b.ru', name, surname, certificates: [] };
    const doubt = `Для получателя ${name} ${surname} (boris@b.ru) есть только сертификат «Белов Борис».`;
    // The first book holds the reader, the second the addressee. The pair with one entry leaves
    // the addressee out of all books, so the name is known from the letter alone.
    for (const [ofReader, ofAddressee] of [
      [local],
      [local, cardDav],
      [cardDav, local],
      [LDAP, local],
    ] as const) {
      const { know, find } = aLetter(`"${name} ${surname}" <boris@b.ru>`);
      know(ofReader, reader);
      if (ofAddressee) know(ofAddressee, addressee);
      expect(await find()).toEqual([{ found: ['valid'], doubt }]);
    }
  },
);

it.each([
  ['the person in the letter', '"Иван Павлович Жуков" <home@b.ru>', ['Павлович']],
  ['a person whom the letter calls by more words', '"Белов, Борис Ильич (склад)" <home@b.ru>', ['Борис']],
  ['a person whom only a shared book has', '"Ева Белова" <home@b.ru>', ['Ева']],
  ['nobody before the user chooses, for a name that fits two', '"Иван Жуков" <home@b.ru>', [], 2],
  ['nobody before the user chooses, for a name that fits none', '"Boris Belov" <home@b.ru>', [], 3],
  ['nobody before the user chooses, for the address alone', 'home@b.ru', [], 3],
])('encrypts for %s, if several share the address', async (_, to, found, choices = 0) => {
  const { store, know, find } = aLetter('');
  const at = (id: string, names: object, owner: string, hash: string) => ({
    ...{ id, email: 'home@b.ru', ...names },
    certificates: [aCertificate(hash, 'home@b.ru', owner)].map((one) => ({ ...one, hash: `valid ${hash}` })),
  });
  know(AddressBookType.cardDav, at('1', { name: 'Ева', surname: 'Белова' }, 'Белова Ева', 'Ева'));
  know(
    AddressBookType.local,
    ...['Петрович', 'Павлович'].map((middleName, place) =>
      at(`${place + 2}`, { name: 'Иван', middleName, surname: 'Жуков' }, 'Жуков Иван', middleName),
    ),
    at('4', { name: 'Борис' }, 'Белов Борис', 'Борис'),
  );
  store.dispatch(addRecipients('1', 'To', [to]));
  // `slice(-2)` leaves the two people with the same first name and surname, `slice(-3)` all three.
  // With 0 choices, `slice(-0)` also returns all three, so the loop below runs for the rows
  // without a question, too. The person from the shared book is not offered, because the local
  // book has contacts with this address.
  const people = ['Борис', 'Иван Павлович Жуков', 'Иван Петрович Жуков'].slice(-choices);
  const candidates = choices ? people : undefined;
  expect(await find()).toEqual([{ found: found.map((hash) => `valid ${hash}`), candidates }]);

  // The choice is kept in the draft.
  for (const name of people) {
    const by = `"${name}" <home@b.ru>`;
    // The entry is read from the store in each round, because the round before has replaced it and
    // the old text would no longer be found.
    const entry = store.getState().messages.messageDrafts['1']!.message.To!.at(-1)!;
    store.dispatch(messagesActions.replaceRecipient({ index: '1', entry, by }));
    expect(await find()).toEqual([{ found: [`valid ${/Петрович|Павлович|Борис/.exec(name)![0]}`] }]);
  }
});

it('asks who is meant only if the most trusted address book has several people with the address', async () => {
  const { know, find } = aLetter('boris@b.ru');
  const at = (id: string, name: string) => ({
    ...{ id, name, email: 'boris@b.ru' },
    certificates: [aCertificate(`valid ${id}`, 'boris@b.ru', name)],
  });
  know(AddressBookType.LDAP, at('1', 'Белов Борис Ильич'), at('2', 'Жуков Глеб'));
  expect(await find()).toEqual([{ found: [], candidates: ['Белов Борис Ильич', 'Жуков Глеб'] }]);
  // The two local names differ only in word order and count as one person, so there is no
  // question. The certificate `valid 1` from the directory is added because its contact fits that
  // name with one more word; `valid 2` belongs to somebody else.
  know(AddressBookType.local, at('3', 'Борис Белов'), at('4', 'Белов Борис'));
  expect(await find()).toEqual([{ found: ['valid 3', 'valid 4', 'valid 1'] }]);
});

it('asks once who is meant, until the contacts with the address change', async () => {
  const { know, find } = aLetter('home@b.ru');
  const family = ['Ева', 'Глеб', 'Пётр'].map((name) => ({
    ...{ id: name, name, email: 'home@b.ru' },
    certificates: [aCertificate(`valid ${name}`, 'home@b.ru', name)],
  }));
  know(AddressBookType.local, ...family.slice(0, 2));
  // Candidates are sorted by name, not in the order in which they were saved. The agreement
  // contains the whole list, so this order has to match for consent to be recognised.
  const candidates = ['Глеб', 'Ева'];
  expect(await find()).toEqual([{ found: [], candidates }]);
  // The address in capitals gives the same agreement, since it is compared in lower case. A third
  // contact with the address lengthens the list, which makes it a new question.
  agreed.add(choiceOf('HOME@b.ru', candidates, 'Ева').join());
  expect(await find()).toEqual([{ found: ['valid Ева'] }]);
  know(AddressBookType.local, ...family);
  expect(await find()).toEqual([{ found: [], candidates: [...candidates, 'Пётр'] }]);
});

it('tells people of the same name apart by their certificates', async () => {
  const { store, know, find } = aLetter('info@b.ru');
  const owners = ['Жуков Иван Павлович', 'Жуков Иван Петрович'];
  const family = owners.map((owner, place) => ({
    ...{ id: `${place}`, name: 'Иван', email: 'info@b.ru' },
    certificates: [aCertificate(`valid ${place}`, 'info@b.ru', owner)],
  }));
  know(AddressBookType.local, ...family);
  // The title of both contacts is the same and leads to neither, so the owner named in each
  // certificate is offered instead. Putting that name into the entry has to lead back to the one
  // contact, here the second with `valid 1`.
  expect(await find()).toEqual([{ found: [], candidates: owners }]);
  const by = `"${owners[1]}" <info@b.ru>`;
  store.dispatch(messagesActions.replaceRecipient({ index: '1', entry: 'info@b.ru', by }));
  expect(await find()).toEqual([{ found: ['valid 1'] }]);
});

it.each([
  ['Гостев', 'Олег', 'Жуков Иван Петрович'],
  ['', 'Олег Гостев, ведущий специалист отдела снабжения Жуков Иван Петрович', ''],
  ['', `Олег Гостев${'\u00a0'.repeat(40)}Жуков Иван`, ''],
])(
  'asks before a person reads a letter whose name a shared book hides behind another one: %s %s %s',
  async (surname, name, middleName) => {
    const { know, find } = aLetter('"Олег Гостев" <guest@b.ru>');
    const guest = { id: '1', email: 'guest@b.ru', surname, name, middleName };
    // Neither certificate names an address, so names alone decide. The owner has to fit both the
    // visible title of the contact and the name in the letter. The first certificate fails this
    // and needs consent; the second passes, and then the first is left out without a question.
    const [ofJukov, ofGuest] = ['Жуков Иван Петрович', 'Гостев Олег'].map((owner) =>
      aCertificate(`valid ${owner}`, undefined, owner),
    );
    know(AddressBookType.cardDav, { ...guest, certificates: [ofJukov] });
    expect(await find()).toMatchObject([
      { doubt: expect.stringContaining('«Жуков Иван Петрович»') as string },
    ]);
    know(AddressBookType.cardDav, { ...guest, certificates: [ofJukov, ofGuest] });
    expect(await find()).toEqual([{ found: [ofGuest!.hash] }]);
  },
);

it.each([
  ['eve@b.ru', 'Ева Белова'],
  ['"Белова Ева Львовна" <eve@b.ru>', 'Ева Белова'],
  ['"Ева" <eve@b.ru>', 'Ева Белова'],
  ['"Олег" <eve@b.ru>', 'Олег'],
  ['"БЕЛОВ,  Борис" <eve@b.ru>', 'eve@b.ru (БЕЛОВ,  Борис)'],
  ['"Борис Ильич Белов" <eve@b.ru>', 'eve@b.ru (Борис Ильич Белов)'],
  ['"Борис Белов" <Boris@home.ru>', 'Борис Белов'],
  ['"Борис Белов" <boris@evil.ru>', 'boris@evil.ru (Борис Белов)'],
  ['"Олег" <oleg@b.ru>', 'oleg@b.ru (Олег)'],
  ['oleg@b.ru', 'oleg@b.ru'],
  ['"Борис Белов" <A@b.ru>', 'Борис Белов'],
])('shows a name alone only if it does not hide whose address it is: %s', (entry, shown) => {
  const { store, know } = aLetter();
  know(AddressBookType.cardDav, { id: '1', name: 'Гостев', email: 'eve@b.ru' });
  // The contact gets another `id`, because `1` is already taken by the one in the shared book.
  know(AddressBookType.local, eve, { ...boris, id: '3' });
  expect(selectShownAs(store.getState(), entry)).toBe(shown);
});

it('finds the contact of an address, whatever name a received letter has', () => {
  // The name in the entry is in Latin letters and the contact's in Cyrillic, so only the address
  // can connect them.
  const { store, know } = aLetter();
  know(AddressBookType.local, eve);
  expect(selectPersonOf(store.getState(), '"Eve Belova" <eve@b.ru>')?.name).toBe('Ева');
});

it('encrypts for each of several people who share an address, however they are added', async () => {
  const { store, know, find } = aLetter('maria@b.ru');
  const family = ['Пётр', 'Павел'].map((middleName, place) => ({
    ...{ id: String(place + 1), name: 'Иван', middleName, surname: 'Жуков', email: 'home@b.ru' },
    certificates: [aCertificate(`valid ${middleName}`, undefined, `Жуков Иван ${middleName}`)],
  }));
  const maria = { id: '3', name: 'Мария', surname: 'Жукова', email: 'maria@b.ru' };
  const ofMaria = aCertificate('valid Maria', 'maria@b.ru', 'Жукова Мария');
  know(AddressBookType.local, ...family, { ...maria, certificates: [ofMaria] });
  const add = (...people: string[]) => store.dispatch(addRecipients('1', 'To', people));

  add('"Жуков, Иван Павел" <home@b.ru>');
  expect(await find()).toEqual([{ found: ['valid Maria'] }, { found: ['valid Павел'] }]);
  // Of these four entries only the second brings a new person. The bare address, in either case,
  // and the other word order of a name already present must not add a recipient.
  add('HOME@b.ru', '"Иван Пётр Жуков" <home@b.ru>', '"Иван Павел Жуков" <home@b.ru>', 'home@b.ru');
  const change = { index: '1', type: 'To', entry: 'maria@b.ru' } as const;
  // Only the case of the address changes. The recipient keeps the first place and the certificate,
  // because addresses are compared in lower case.
  store.dispatch(messagesActions.changeMessageEmails({ ...change, action: 'change', email: 'Maria@b.ru' }));
  const all = await find();
  expect(all).toEqual(['valid Maria', 'valid Павел', 'valid Пётр'].map((hash) => ({ found: [hash] })));
});

it('uses no certificate of which a contact has only the name, unless the store has it', async () => {
  const { store, know, find } = aLetter();
  const named = aCertificate('valid', 'boris@b.ru');
  know(AddressBookType.local, { ...boris, certificates: [named] });
  // Even an empty list matters: from here on, a certificate that the store does not have counts as
  // missing. Tests that save no list use the certificates of contacts as they are.
  store.dispatch(certificatesActions.saveUserCerts([]));
  expect(await find()).toEqual([{ found: [], fault: 'Сертификата нет в хранилище' }]);
  store.dispatch(certificatesActions.saveUserCerts([named]));
  expect(await find()).toMatchObject([{ found: ['valid'] }]);
});

it('reads the certificates of a directory when they are needed', async () => {
  const { know, find } = aLetter();
  const entry = { email: 'boris@b.ru', name: 'Белов Борис' };
  // The entries come without `certificates`, which is what makes `readPeople` load them. Both have
  // the same name and so count as one person, whose certificates are all used.
  know(AddressBookType.LDAP, { ...entry, id: '2' }, { ...entry, id: '3' });
  expect(await find()).toEqual([{ found: ['valid of 2', 'valid of 3'] }]);
});

it('reports once that certificates of a directory cannot be read', async () => {
  const { store, know, find } = aLetter();
  know(AddressBookType.LDAP, { email: 'boris@b.ru', name: 'Белов Борис', id: '9' });
  expect(await find()).toEqual([{ found: [] }]);
  // An entry that could not be read is remembered and left out of the further readings, so the
  // repeated attempts must not report it again.
  expect(store.getState().user.globalErrors).toHaveLength(1);
});

it('encrypts a letter to oneself with the personal certificates', async () => {
  const { store, know, find } = aLetter('A@b.ru');
  const atHome = aCertificate('valid at home', 'anna@home.ru', 'Белова Анна');
  // The first names the address, the second no address but the user. The next two do so as well
  // but are expired or revoked. The fifth has another owner, and the last names a different
  // address, so it is left out until a contact with both addresses holds it.
  const held = [
    aCertificate('named', 'a@b.ru'),
    aCertificate('nameless', undefined, 'Белова Анна'),
    aCertificate('expired', 'a@b.ru'),
    aCertificate('revoked', 'a@b.ru'),
    aCertificate('of Boris'),
    atHome,
  ];
  const published = aCertificate('valid published', 'a@b.ru', 'Белова Анна');
  const personal = held.map((one): PkiItem => ({ ...one, category: 'MY', key: 'key' }));
  // The published certificate is saved without the category and key of the personal ones. It has
  // to be in the store, or it would count as missing later, but it is not used until a contact
  // brings it.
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
  know(AddressBookType.local, card);
  expect(await find()).toEqual([{ found: ['named', 'nameless', 'valid at home'] }]);
  // The key of a published certificate may be on another computer of the user.
  know(AddressBookType.cardDav, { ...card, id: '2', certificates: [published] });
  expect(await find()).toEqual([{ found: ['named', 'nameless', 'valid at home', 'valid published'] }]);
});

it('encrypts also for another person with whom the user shares an address', async () => {
  const { store, know, find } = aLetter('"Борис Белов" <a@b.ru>');
  // Expiry does not rule out the certificate of an account, unlike those of contacts; only
  // revocation or a signature-only purpose does.
  const certificate = aCertificate('expired', 'a@b.ru', 'Белова Анна');
  const [account] = store.getState().mailAccounts.mailAccounts;
  // The user still has the key of the account's certificate.
  const sender = { ...account!, mailAccountSafetyParams: { certificate } } as MailAccountRecord;
  store.dispatch(mailAccountsActions.saveMailAccount([sender]));
  expect(await find()).toEqual([{ found: ['expired'] }]);
  const emailArr = [{ value: 'boris@b.ru' }, { value: 'a@b.ru' }];
  know(AddressBookType.local, { ...boris, emailArr, certificates: [aCertificate('valid', 'boris@b.ru')] });
  // The user's own certificate comes first and is no reason to stop looking. The other one names a
  // different address but is stored on the addressee's contact and names him, which is enough.
  expect(await find()).toEqual([{ found: ['expired', 'valid'] }]);
});

it('knows whether the sender can read the letter with the certificate of the account', async () => {
  const { store, find } = aLetter();
  const certificate = aCertificate('valid for signatures', 'a@b.ru');
  const [account] = store.getState().mailAccounts.mailAccounts;
  const mailAccountSafetyParams = { certificate, encryptOutgoingForMyself: true };
  const sender = { ...account!, mailAccountSafetyParams } as MailAccountRecord;
  store.dispatch(mailAccountsActions.saveMailAccount([sender]));
  // The result is not needed, but the call is: it has the account's certificate checked. Without
  // that answer in the store, nothing would tell that this certificate is only for signatures.
  await find();
  expect(certificateOfAccount(store.getState(), sender)).toEqual([]);
});
