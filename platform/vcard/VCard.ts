import { limitCombiningMarks } from '../text/limitCombiningMarks';

/** A property as version 4.0 knows it, whatever the version of the card that it was read from. */
export interface VCardProperty {
  /** In capitals. */
  readonly name: string;
  /** What stands before the name and a dot, and ties properties together. */
  readonly group?: string;
  /** By their names in capitals. */
  readonly parameters: Readonly<Record<string, readonly string[]>>;
  /** As it stands in the card: special characters escaped, binary data as a "data:" address. */
  readonly value: string;
}

/** Its properties in their order; BEGIN, VERSION and END are none. */
export type VCard = readonly VCardProperty[];

/** RFC 6350: their values are addresses. */
const ADDRESSES = new Set(
  'CALADRURI CALURI FBURL IMPP KEY LOGO MEMBER PHOTO RELATED SOUND SOURCE UID URL'.split(' '),
);

/** Not asked for by the standard, but some servers cut a value off at its first bare comma, and all readers take it. */
export const escapeAddress = (address: string): string => address.replace(/,/g, '\\,');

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
  return { name, parameters, value: ADDRESSES.has(name) ? escapeAddress(text) : escape(text) };
}

/** For N, ADR and ORG: the components keep their places, also the empty ones. */
export const structured = (name: string, components: readonly string[]): VCardProperty => ({
  name,
  parameters: {},
  value: components.map(escape).join(';'),
});

export const propertiesOf = (card: VCard, name: string): VCardProperty[] =>
  card.filter((one) => one.name === name);

/** The value as people read it; the components of a structured one stand between semicolons. */
export const textOf = ({ value }: VCardProperty): string => unescape(value);

/** The parts of a structured value; a semicolon inside one of them does not divide it. */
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
