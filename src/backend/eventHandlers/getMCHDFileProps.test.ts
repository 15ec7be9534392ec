/*
 * Checks how `getMCHDFileProps` reads a power of attorney: which schema it picks, what it leaves
 * out and which errors it gives. The tests write XML to one shared file and have it read against
 * the schemas in `XSD_DIR`, which are renewed before each test because some tests spoil or delete
 * them. A document that fits no schema gives entries in `errorMsgs`, whereas one that cannot be
 * parsed or names no encoding makes the promise reject.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import iconv from 'iconv-lite';
import { beforeEach, expect, it } from 'vitest';
import { XSD_DIR } from '../../constants/paths';
import { importXsd } from '../files';
import { getMCHDFileProps } from './getMCHDFileProps';

const file = join(mkdtempSync(join(tmpdir(), 'powers-')), 'мчд.xml');
beforeEach(async () => {
  rmSync(XSD_DIR, { recursive: true, force: true });
  mkdirSync(XSD_DIR, { recursive: true });
  await importXsd();
});

const read = (body: string, encoding = 'UTF-8') => {
  writeFileSync(file, iconv.encode(`<?xml version="1.0" encoding="${encoding}"?>\n${body}`, encoding));
  return getMCHDFileProps(file);
};
/**
 * With the default, a missing tree fails the comparison in the test instead of `JSON.parse`. `$`
 * holds the attributes of an element.
 */
const treeOf = (json = '{}') => JSON.parse(json) as Record<string, { $?: Record<string, string> }>;

const aPower = (end = '2027-01-31') => `<Доверенность>\n<Срок ДатаКонДовер="${end}"/>\n</Доверенность>`;
const NAMESPACE = 'urn://x-artefacts/EMCHD_1';
const SPACED = `<Доверенность xmlns="${NAMESPACE}"><Документ><СвДов ДатаКонДовер="2027-01-31"/></Документ></Доверенность>`;
const OF_TAX_OFFICE = '<Файл ИдФайл="ON_DOVBB_1"><Документ/><Срок/><Документ/></Файл>';

it.each([
  ['a plain power of attorney', 'UTF-8', aPower(), undefined],
  ['a plain power of attorney', 'windows-1251', aPower(), undefined],
  ['one with a namespace', 'windows-1251', SPACED, NAMESPACE],
  ['one for the tax office', 'UTF-8', OF_TAX_OFFICE, undefined],
])('knows the kind of %s in %s', async (_, encoding, body, namespace) => {
  const { data, errorMsgs } = await read(body, encoding);
  expect(errorMsgs).toEqual([]);
  // The pattern finds the first Cyrillic word of the body, which is the name of the root element:
  // `Доверенность` or `Файл`.
  expect(Object.keys(treeOf(data![0]!.xmlObject))).toEqual([/[а-яё]+/i.exec(body)![0]]);
  expect(treeOf(data![0]!.xsdObject)['xs:schema']?.$?.targetNamespace).toBe(namespace);
});

it('reads nothing that stands in the signatures of a power of attorney: anybody can add to them', async () => {
  // `Продажа` and 2099 stand only in what is added, so finding either in the result means that an
  // addition was read.
  const added = '<ds:Added НаимПолн="Продажа" ДатаКонДовер="2099-12-31">Продажа</ds:Added>';
  const signature = (more = '') =>
    `<ds:Signature xmlns:ds="http://www.w3.org/2000/09/xmldsig#" ДатаКонДовер="2099-12-31">${added}${more}</ds:Signature>`;
  const security = `<w:Security xmlns:w="http://docs.oasis-open.org/wss/a">${signature()}<w:a НаимПолн="Продажа"/></w:Security>`;
  const hint = 'xmlns:i="http://www.w3.org/2001/XMLSchema-instance" i:НаимПолн="Продажа"';
  // `replace` changes only the first match: the prefixed attribute goes into `Срок`, and the
  // signatures go before the closing tag of the root.
  const signed = aPower()
    .replace('<Срок', `<Срок ${hint}`)
    .replace('</Д', `${signature(signature())}${security}</Д`);
  // Here the power of attorney itself lies inside a signature, so dropping signatures whole would
  // lose it.
  const enveloped = `<ds:Object>${signed}</ds:Object><ds:Object>${added}</ds:Object>`;
  for (const document of [signed, signature(enveloped)]) {
    const [power] = (await read(document)).data!;
    expect(power!.xmlObject).toContain('"ДатаКонДовер":"2027-01-31"');
    expect(power!.xmlObject).not.toMatch(/Продажа|2099/);
  }
});

it('tells where a power of attorney breaks its schema', async () => {
  const { data, errorMsgs } = await read(aPower('31.01.2027'), 'windows-1251');
  expect(data![0]).not.toHaveProperty('xsdObject');
  expect(errorMsgs).toMatchObject([
    {
      title: 'Файл не соответствует схемам доверенности',
      text: 'ON_EMCHD.xsd, строка 3: Срок: недопустимое значение «31.01.2027» атрибута ДатаКонДовер',
    },
  ]);
});

it('tells at once of a value that is thousands of letters long', async () => {
  // Three characters repeated 10,000 times make a value of 30,000. Work that grows steeply with
  // the length would exceed the time limit of the test.
  const { errorMsgs } = await read(aPower(": '".repeat(10_000)));
  expect(errorMsgs![0]!.text).toContain('недопустимое значение «: ');
});

it('names schemas that are of no use only when no other one fits', async () => {
  // `a.xsd` and `b.xsd` are XML but not schemas, and `a.xsd` names no encoding either.
  writeFileSync(join(XSD_DIR, 'a.xsd'), '<?xml version="1.0"?><a/>');
  writeFileSync(join(XSD_DIR, 'b.xsd'), '<?xml version="1.0" encoding="UTF-8"?><a/>');
  writeFileSync(join(XSD_DIR, 'c.txt'), '');
  // An imported schema fits, so the useless ones go unmentioned.
  expect((await read(aPower())).errorMsgs).toEqual([]);
  const titlesFor = async (body: string) => (await read(body)).errorMsgs?.map(({ title }) => title);
  const unknown = 'Файл не соответствует схемам доверенности';
  // Now both useless schemas are reported after the main error, but `c.txt` is not, as it has
  // another extension.
  expect(await titlesFor('<Иное/>')).toEqual([
    unknown,
    'Не удалось проверить схему a.xsd',
    'Не удалось проверить схему доверенности',
  ]);
  // An empty folder adds an error that names the folder, and the call still resolves.
  rmSync(XSD_DIR, { recursive: true });
  mkdirSync(XSD_DIR);
  expect(await titlesFor('<Иное/>')).toEqual([
    unknown,
    `Не удалось найти схемы доверенностей в папке ${XSD_DIR}`,
  ]);
});

it.each([
  [
    'entities that grow',
    '<!DOCTYPE a [<!ENTITY b "b"><!ENTITY c "&b;&b;">]><Доверенность>&c;</Доверенность>',
  ],
  ['a file that it names', '<!DOCTYPE a [<!ENTITY b SYSTEM "/etc/passwd">]><Доверенность>&b;</Доверенность>'],
  ['elements without end', '<a>'.repeat(100_000) + '</a>'.repeat(100_000)],
  ['elements so deep that the parser would not recover', '<a>'.repeat(1250) + '</a>'.repeat(1250)],
  ['an element that is not closed', '<Доверенность>'],
])('refuses a document with %s, and reads the next one', async (_, body) => {
  // The second read shows that a refused document leaves nothing behind that would spoil the next
  // one.
  await expect(read(body)).rejects.toThrow();
  expect((await read(aPower())).errorMsgs).toEqual([]);
});

it('refuses a document that does not name its encoding', async () => {
  // Written without `read`, which would add the declaration. Even UTF-8, the default of XML, is
  // not assumed.
  writeFileSync(file, aPower());
  await expect(getMCHDFileProps(file)).rejects.toThrow('Не удалось определить кодировку файла мчд.xml');
});
