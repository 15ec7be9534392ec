/*
 * Checks reports as a reader sees them: each test renders the whole document to a real PDF, reads
 * the text back from its pages and compares lines. Expected lines therefore include the page
 * header and the places where long text wraps. The cases cover the order and wording of verdicts,
 * results that must not be called valid or broken, line breaks in foreign texts, page and entry
 * numbers, and the labels of a power of attorney.
 */
import { renderToBuffer } from '@react-pdf/renderer';
import { expect, it } from 'vitest';
import type { JournalEntry } from '../../../types/journal';
import type { SignerProps } from '../../../types/signatures';
import { readPages } from '../testing/readPages';
import { ReportDocument } from './ReportDocument';
import type { ReportDocumentProps } from './reportContents';

/**
 * Joins the lines of all pages into one list, so the header appears in it once for each page.
 */
const linesOf = async (contents: ReportDocumentProps): Promise<string[]> =>
  (await readPages(await renderToBuffer(<ReportDocument {...contents} />))).flatMap(({ lines }) => lines);

const certificate = {
  status: true,
  subjectName: 'CN=Иванова Анна\r\nO=ООО «Ключ»',
  issuerName: 'CN=УЦ',
  notBefore: new Date(2026, 0, 14, 9, 5),
  notAfter: new Date(2027, 0, 14, 9, 5),
  serial: '01D9',
  hash: 'ab'.repeat(20),
  // Must not become a React key.
  key: '1',
};
/**
 * A signer who passes every check. A property given in `more` replaces the default even if its
 * value is undefined, which is how a test takes a result away.
 */
const aSigner = (more: Partial<SignerProps> = {}): SignerProps => ({
  isValid: true,
  isValidSign: true,
  isCertChainValid: true,
  certs: [certificate],
  ...more,
});

it('tells the newest signature first, and why a document is not validly signed', async () => {
  const time = { Time: new Date(2026, 4, 1, 10), TsaName: 'TSA' };
  const stamp = { Type: 2, ...time, StampIsValid: true, TSACertIsValid: true };
  const revoked = { TSACertIsValid: false, TSACertificate: { reason: 'Сертификат службы отозван' } };
  // The order here is not the printed one. The second signer, of 2 May, becomes number 1, the
  // first, of 1 May, number 2, and the third, who has no signing time, comes last.
  const signProps = [
    aSigner({
      isCades: true,
      cadesType: 1,
      signingTime: new Date(2026, 4, 1, 9),
      timestamps: [stamp as never],
      ocsp: { SRStatus: true, OCSPUrls: ['http://ocsp'] },
    }),
    aSigner({
      isValid: false,
      isValidSign: false,
      reason: 'Документ изменён после подписания',
      signingTime: new Date(2026, 4, 2, 9),
    }),
    aSigner({ certs: [], timestamps: [{ ...stamp, ...revoked, Type: 8 } as never] }),
  ];
  const lines = await linesOf({
    selectedFile: { name: 'а.pdf.sig', extname: '.SIG', size: 1536, signProps },
  });
  // Skips the page header and the title. The 25 lines spelled out here end at index 26 of `lines`,
  // and the rest is filled in from `lines` itself, because the lengths must match too. That rest
  // is checked separately below.
  expect(lines.slice(2)).toMatchObject([
    expect.stringMatching(/^Отчет сформирован \d/),
    'Электронные подписи документа недействительны',
    'Файл был изменен или одна из подписей не соответствует файлу',
    'Проверяемые файлы',
    'Подписанный документ а.pdf.sig',
    'Создан нет данных',
    'Размер 1.50 KB',
    'Поставлено 3 подписи',
    'Статус подписи 1: Недействительна',
    'Документ изменён после подписания',
    'Стандарт CAdES-BES',
    'Время подписи 2 мая 2026 г., 9:00',
    'Математическая корректность неверна',
    'Цепочка сертификатов действительна',
    'Владелец сертификата O=ООО «Ключ», CN=Иванова Анна',
    'Издатель сертификата CN=УЦ',
    'Действителен с 14 января 2026 г., 9:05 по 14 января 2027 г., 9:05',
    'Серийный номер 01D9',
    `Отпечаток SHA1 ${certificate.hash}`,
    'Статус подписи 2: Действительна',
    'Стандарт CAdES-X Long Type 1',
    'Время подписи 1 мая 2026 г., 9:00',
    'Штамп времени на подпись 1 мая 2026 г., 10:00, получено из Службы штампов времени "TSA". Штамп',
    'времени действителен.',
    'Сертификат действовал на момент подписания , проверено на "http://ocsp"',
    ...lines.slice(27),
  ]);
  expect(lines).toContain('Время подписи нет данных');
  // The sentence about the archive time stamp wraps, so its verdict stands on a line of its own,
  // between the line with the kind of stamp and the reason.
  const unproven = lines.indexOf('времени недействителен.');
  expect(lines[unproven - 1]).toMatch(/^Архивный штамп времени 1 мая/);
  expect(lines[unproven + 1]).toBe('Сертификат службы отозван');
});

// Each case leaves something out: the signatures of the document, the certificate of the letter,
// the items of the chain, or the status of the second signer.
it.each([
  ['a document', { selectedFile: { name: 'а.sig', extname: '.sig' } }, 'Не удалось проверить подпись'],
  ['a letter', { selectedMessage: { verifyStatus: true } }, 'Электронная подпись недействительна'],
  ['a chain', { selectedCert: { ...certificate, chain: [] } }, 'Цепочка сертификации недействительна'],
  [
    'a letter with a second signer',
    { selectedMessage: { verifyStatus: true, certificate: { ...certificate, cosigners: [{ hash: 'b' }] } } },
    'Электронная подпись недействительна',
  ],
])('never calls %s valid of which something was not checked', async (_, contents, line) => {
  expect(await linesOf(contents)).toContain(line);
});

// In these cases the check came to no result. The third element lists further lines that the
// report must contain.
it.each([
  [
    'whose document is missing',
    { isDetached: true, isValid: undefined, reason: 'Не найден подписанный документ' },
    ['Исходный документ не найден', 'Цепочка сертификатов действительна'],
  ],
  [
    'that nobody is known to have made',
    {
      signFormat: 'XMLDsig',
      isValid: false,
      isOtherParams: true,
      certs: undefined,
      reason: 'Нет сертификата',
    },
    [],
  ],
  [
    'whose certificate may have been revoked or not',
    {
      isValid: false,
      isValidSign: true,
      isCertChainValid: false,
      certs: [{ ...certificate, status: false, isUnproven: true }],
      reason: 'Не удалось узнать, не отозван ли сертификат',
    },
    ['Математическая корректность верна', 'Цепочка сертификатов не проверена'],
  ],
])('never calls a signature broken %s', async (_, signer, more) => {
  // The case is spread last, so its own `isValidSign: true` wins over the false set here. The
  // other two cases keep false, which alone must not be read as a broken signature.
  const signProps = [aSigner({ isValidSign: false, ...signer })];
  const lines = await linesOf({ selectedFile: { name: 'а.sig', extname: '.sig', signProps } });
  expect(lines).toEqual(
    expect.arrayContaining([
      'Не удалось проверить подпись',
      signer.reason,
      'Статус подписи 1: Не проверена',
      ...more,
    ]),
  );
  // Looks for parts of words anywhere in the report, so any wording that calls something invalid,
  // changed or incorrect fails the test.
  expect(lines.join('\n')).not.toMatch(/недейств|измен|неверна/);
});

it('says of a letter when it was signed in the name of another address', async () => {
  const signer = { ...certificate, subjectName: 'CN=Иванова Анна\r\nE=anna@b.ru' };
  const selectedMessage = { verifyStatus: true, certificate: signer, From: 'Анна <boss@b.ru>' };
  expect(await linesOf({ selectedMessage })).toContain('Сертификат выдан на другой адрес: anna@b.ru');
});

it('tells what a power of attorney says together with what its signatures are worth', async () => {
  const MCHD = { xmlObject: { Доверенность: { $: { Сумма: '900' } } } };
  const signed = {
    name: 'а.xml',
    extname: '.xml',
    signProps: [aSigner({ isValid: false, isValidSign: false })],
  };
  // The signatures can come with the selected file or in `signs`. Both ways must give the same
  // verdict, and the contents of the power of attorney must come last.
  for (const contents of [
    { selectedFile: signed, MCHDParams: { MCHD } },
    { MCHDParams: { MCHD, signs: [signed] } },
  ]) {
    const lines = await linesOf(contents);
    expect(lines).toContain('Электронная подпись документа недействительна');
    expect(lines.at(-1)).toBe('Сумма: 900');
  }
});

it('lets nobody write lines of his own into a report', async () => {
  // The plural form is deliberate: the report has one signer, for whom the program uses the
  // singular, so this sentence can only come from the data.
  const claim = 'Электронные подписи документа действительны';
  const signProps = [aSigner({ isValid: false, reason: `Алгоритм \n${claim}` })];
  const entry: JournalEntry = { id: '', level: 'error', title: `Сбой\r${claim}`, text: 'Первое\nВторое' };
  const lines = [
    ...(await linesOf({ selectedFile: { name: `а\n${claim}\n.sig`, extname: '.sig', signProps } })),
    ...(await linesOf({ selectedMessage: { Subject: `Счёт\u2028${claim}` } })),
    ...(await linesOf({ sortedEntries: [entry] })),
  ];
  // Once each in the signer's reason, the file name, the letter's subject and the title of the
  // journal entry. The claim may appear inside a line, but must not be a line by itself.
  expect(lines.filter((line) => line.includes(claim))).toHaveLength(4);
  expect(lines).not.toContain(claim);
  // The description of a journal entry is the exception, and keeps its line breaks.
  expect(lines).toContain('Второе');
});

it('counts the pages when there are several, and the entries of a journal', async () => {
  const entry: JournalEntry = { id: '', level: 'error', timestamp: '2026-05-01 10:00:00', title: 'Сбой' };
  // The long text of the first entry forces page breaks inside the entry. Its words are counted
  // below to show that none is lost there.
  const sortedEntries = [{ ...entry, text: 'слово '.repeat(2000) }, entry, entry];
  const lines = await linesOf({ sortedEntries });
  const heads = lines.filter((line) => line.startsWith('Кворвекс ГОСТ'));
  expect(heads.length).toBeGreaterThan(2);
  expect(heads).toEqual(heads.map((_, index) => `Кворвекс ГОСТ страница ${index + 1} из ${heads.length}`));
  expect(lines.join(' ').match(/слово/g)).toHaveLength(2000);
  // An entry that runs over several pages is numbered only once, on its first line.
  expect(lines.filter((line) => /^\d\. /.test(line))).toEqual([
    '1. Уровень error',
    '2. Уровень error',
    '3. Уровень error',
  ]);
});

it('names the parts of a power of attorney as its schema does, and leaves out nothing that it says', async () => {
  // Covers the forms an element can take: with a namespace prefix, repeated as an array, with
  // attributes and text, and as a plain string. The `xmlns:n` declaration is not expected in the
  // report.
  const xmlObject = {
    'n:Доверенность': {
      $: { 'xmlns:n': 'urn:n', ИдФайл: '7' },
      'n:Полн': [{ $: { КодПолн: '01' }, _: 'и продажа имущества' }, 'Подписывать договоры'],
    },
  };
  const told = (name: string, text: string) => ({
    $: { name },
    'xs:annotation': [{ 'xs:documentation': [text] }],
  });
  // `Доверенность` is declared without a description, and `КодПолн` is not declared at all.
  const xsdObject = {
    'xs:schema': {
      'xs:element': [
        { $: { name: 'Доверенность' }, 'xs:attribute': [told('ИдФайл', 'Файл')] },
        told('Полн', 'Полномочие'),
      ],
    },
  };
  const title = 'Сведения о машиночитаемой доверенности';
  const plain = [
    'Доверенность',
    'ИдФайл: 7',
    'Полн',
    'КодПолн: 01',
    'и продажа имущества',
    'Полн',
    'Подписывать договоры',
  ];
  // Compares the complete report, so it also shows that no general title or creation time is
  // printed for a power of attorney alone.
  expect(await linesOf({ MCHDParams: { MCHD: { xmlObject } } })).toEqual(['Кворвекс ГОСТ', title, ...plain]);
  // With a schema, names that it does not describe are dropped while their values stay: the title
  // "Доверенность" disappears, and "КодПолн: 01" becomes "01".
  const described = [
    'Файл: 7',
    'Полномочие',
    '01',
    'и продажа имущества',
    'Полномочие',
    'Подписывать договоры',
  ];
  expect(await linesOf({ MCHDParams: { MCHD: { xmlObject, xsdObject } } })).toEqual([
    'Кворвекс ГОСТ',
    title,
    ...described,
  ]);
});
