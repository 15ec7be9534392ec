import { limitCombiningMarks } from '../text/limitCombiningMarks';

/** A vCard property in the form of version 4.0, also if its card has an older version. */
export interface VCardProperty {
  /** In upper case. */
  readonly name: string;
  /** The "item1" of "item1.EMAIL". Properties with the same group belong together. */
  readonly group?: string;
  /** Keyed by upper-case parameter name. */
  readonly parameters: Readonly<Record<string, readonly string[]>>;
  /** As written in a card: special characters escaped, binary data as a "data:" URL. */
  readonly value: string;
}

/** The properties in their order, without BEGIN, VERSION and END. */
export type VCard = readonly VCardProperty[];

/** RFC 6350: the values of these properties are URIs, in which only commas are escaped (`escapeUriCommas`). */
const URI_PROPERTIES = new Set(
  'CALADRURI CALURI FBURL IMPP KEY LOGO MEMBER PHOTO RELATED SOUND SOURCE UID URL'.split(' '),
);

/** RFC 6350 allows commas in a URI, but some servers cut it off at the first unescaped one. All readers accept the escape. */
export const escapeUriCommas = (address: string): string => address.replace(/,/g, '\\,');

const escape = (text: string): string => text.replace(/\r?\n/g, '\n').replace(/[\\,;\n]/g, escapeOne);
const escapeOne = (character: string): string => (character === '\n' ? '\\n' : `\\${character}`);

const unescape = (value: string): string =>
  limitCombiningMarks(
    value.includes('\\')
      ? value.replace(/\\([\\,;:nN])/g, (_, character: string) => (/n/i.test(character) ? '\n' : character))
      : value,
  );

export function property(
  name: string,
  text: string,
  parameters: VCardProperty['parameters'] = {},
): VCardProperty {
  return { name, parameters, value: URI_PROPERTIES.has(name) ? escapeUriCommas(text) : escape(text) };
}

/** Builds N, ADR and ORG properties. Empty components keep their place. */
export const structuredProperty = (name: string, components: readonly string[]): VCardProperty => ({
  name,
  parameters: {},
  value: components.map(escape).join(';'),
});

export const propertiesOf = (card: VCard, name: string): VCardProperty[] =>
  card.filter((one) => one.name === name);

/** The unescaped value. Components of a structured value stay separated by semicolons. */
export const textOf = ({ value }: VCardProperty): string => unescape(value);

/** The unescaped components of a structured value. An escaped semicolon does not separate them. */
export function componentsOf({ value }: VCardProperty): string[] {
  const components: string[] = [];
  let start = 0;
  for (let i = 0; i < value.length; i++) {
    if (value[i] === '\\') i++;
    else if (value[i] === ';') {
      components.push(unescape(value.slice(start, i)));
      start = i + 1;
    }
  }
  return [...components, unescape(value.slice(start))];
}
