import type { VCardProperty } from './VCard';

/** The part of a line before the value, converted to version 4.0. */
export type Head = Pick<VCardProperty, 'name' | 'group' | 'parameters'> & {
  readonly encoding: 'text' | 'quoted' | 'base64';
  readonly charset?: string;
  /** Only for properties that can hold binary data. */
  readonly mediaType?: string;
};

/** A property whose value is still encoded and split into lines. */
export interface RawProperty {
  readonly head: Head;
  readonly pieces: string[];
}

const BEGIN = /^BEGIN *: *VCARD *$/i;
const END = /^END *: *VCARD *$/i;
const NO_BASE64 = /[^A-Za-z0-9+/=]/;
const AGENT = /^([\w-]+\.)?AGENT *(;[^:]*)?: *$/i;
const isFolded = (line: string): boolean => line[0] === ' ' || line[0] === '\t';

/**
 * Groups the lines of a file into properties and cards. `text` may be undecoded, with one byte per character: a line break can
 * split a multi-byte character, so values can only be decoded after their lines are joined.
 */
export function unfoldLines(text: string, readHead: (bytes: string) => string): RawProperty[][] {
  const heads = new Map<string, Head | undefined>();
  const cards: RawProperty[][] = [];
  let card: RawProperty[] | undefined;
  let last: RawProperty | undefined;
  let isOld = false;
  let assistantEnd = -1;
  const begin = (): void => {
    card = [];
    cards.push(card);
    last = undefined;
    isOld = false;
  };

  const lines = text.split(text.includes('\n') ? '\n' : '\r').map((line) => line.replaceAll('\r', ''));
  const assistants = findAssistants(lines);
  for (const [at, line] of lines.entries()) {
    if (!card) {
      if (BEGIN.test(line.trimStart())) begin();
    } else if (at <= assistantEnd && last) {
      last.pieces.push('\\n', line);
    } else if (END.test(line)) {
      card = undefined;
    } else if (BEGIN.test(line)) {
      const end = assistants.get(at);
      if (last && end !== undefined) {
        last.pieces.push(line);
        assistantEnd = end;
      } else {
        // The END of the previous card is missing.
        begin();
      }
    } else if (last?.head.encoding === 'quoted' && last.pieces.at(-1)!.endsWith('=')) {
      last.pieces.push(last.pieces.pop()!.slice(0, -1), isFolded(line) && !isOld ? line.slice(1) : line);
    } else if (last && isFolded(line)) {
      // In version 2.1, the space at the start of a continuation line belongs to the value. In later versions, it does not.
      last.pieces.push(isOld && last.head.encoding === 'text' ? line : line.slice(1));
    } else if (last?.head.encoding === 'base64' && line !== '' && !NO_BASE64.test(line)) {
      last.pieces.push(line);
    } else if (line !== '') {
      const colon = colonOf(line);
      const headText = line.slice(0, Math.max(colon, 0));
      if (!heads.has(headText)) heads.set(headText, parseHead(readHead(headText)));
      const head = heads.get(headText);
      const value = line.slice(colon + 1);
      if (head?.name === 'VERSION') isOld = value.trim() === '2.1';
      else if (head) card.push((last = { head, pieces: [value] }));
      // Some programs do not escape the line breaks of a value, so a line without a property name continues the last value.
      else last?.pieces.push('\\n', line);
    }
  }
  return cards;
}

/**
 * Finds the cards of assistants, which version 2.1 nests in a person's card (AGENT). Maps the first line number of each to its
 * last. If another card follows at once, the person's card was cut off, and the assistant's card is read as a separate one.
 */
function findAssistants(lines: readonly string[]): ReadonlyMap<number, number> {
  const found = new Map<number, number>();
  let open: number[] = [];
  let before = '';
  let ended: { readonly begin: number; readonly end: number } | undefined;
  for (const [at, line] of lines.entries()) {
    if (line.trim() === '') continue;
    const isBegin = BEGIN.test(line);
    // This line continues the person's card, so the card that has just ended was an assistant's, nested in it.
    if (ended && !isBegin) found.set(ended.begin, ended.end);
    ended = undefined;
    if (isBegin) {
      if (!AGENT.test(before)) open = [];
      open.push(at);
    } else if (END.test(line)) {
      const begin = open.pop();
      if (begin !== undefined && open.length > 0) ended = { begin, end: at };
    }
    before = line;
  }
  return found;
}

/** The first colon outside quotes, or the very first colon if a quote is not closed. */
function colonOf(line: string): number {
  const first = line.indexOf(':');
  let quote = line.indexOf('"');
  let colon = first;
  while (quote >= 0 && quote < colon) {
    const closing = line.indexOf('"', quote + 1);
    if (closing < 0) return first;
    if (colon < closing) colon = line.indexOf(':', closing);
    quote = line.indexOf('"', closing + 1);
  }
  return colon < 0 ? first : colon;
}

/** Parameter names that version 2.1 may leave out: ";BASE64" means ";ENCODING=BASE64". */
const BARE: Readonly<Record<string, string>> = {
  'QUOTED-PRINTABLE': 'ENCODING',
  BASE64: 'ENCODING',
  '8BIT': 'ENCODING',
  '7BIT': 'ENCODING',
  URL: 'VALUE',
  INLINE: 'VALUE',
};

function parseHead(text: string): Head | undefined {
  const [names = '', ...parameterTexts] = splitUnquoted(text, ';');
  const [, group, name] = /^(?:([\w-]+)\.)?([\w-]+) *$/.exec(names) ?? [];
  if (!name) return undefined;
  const parameters = new Map<string, string[]>();
  for (const parameter of parameterTexts) {
    if (parameter === '') continue;
    const equals = parameter.indexOf('=');
    const key =
      equals < 0 ? (BARE[parameter.toUpperCase()] ?? 'TYPE') : parameter.slice(0, equals).toUpperCase();
    const values = splitUnquoted(parameter.slice(equals + 1), ',').map((value) => value.replace(/"/g, ''));
    if (!/^[\w-]+$/.test(key)) continue;
    const known = parameters.get(key);
    if (known) for (const value of values) known.push(value);
    else parameters.set(key, values);
  }
  return modernHead(name.toUpperCase(), group, parameters);
}

function modernHead(name: string, group: string | undefined, parameters: Map<string, string[]>): Head {
  const encoding = parameters.get('ENCODING')?.[0]?.toUpperCase() ?? '';
  const charset = parameters.get('CHARSET')?.[0];
  const types = parameters.get('TYPE') ?? [];
  const format = BINARY[name] && types.find(formatOf);
  const kept = types.filter((type) => type !== format && !isPreferred(type));
  ['ENCODING', 'CHARSET', 'TYPE'].forEach((key) => parameters.delete(key));
  if (kept.length > 0) parameters.set('TYPE', kept);
  if (types.some(isPreferred)) parameters.set('PREF', ['1']);
  return {
    name,
    ...(group && { group }),
    parameters: Object.fromEntries(parameters),
    encoding:
      encoding === 'QUOTED-PRINTABLE' ? 'quoted' : ['B', 'BASE64'].includes(encoding) ? 'base64' : 'text',
    charset,
    mediaType: formatOf(format) ?? BINARY[name],
  };
}

const isPreferred = (type: string): boolean => /^pref$/i.test(type);

/** Properties that can hold binary data, with the media type to assume if the card names none. */
const BINARY: Readonly<Record<string, string>> = {
  PHOTO: 'image/jpeg',
  LOGO: 'image/jpeg',
  SOUND: 'audio/basic',
  KEY: 'application/pkix-cert',
};

const FORMATS: Readonly<Record<string, string>> = {
  JPG: 'image/jpeg',
  JPEG: 'image/jpeg',
  PNG: 'image/png',
  GIF: 'image/gif',
  BMP: 'image/bmp',
  TIFF: 'image/tiff',
  WAVE: 'audio/wav',
  X509: 'application/pkix-cert',
  PGP: 'application/pgp-keys',
};

const formatOf = (type = ''): string | undefined =>
  type.includes('/') ? type.toLowerCase() : FORMATS[type.toUpperCase()];

function splitUnquoted(text: string, mark: string): string[] {
  if (!text.includes('"')) return text.split(mark);
  const parts: string[] = [];
  let start = 0;
  let isQuoted = false;
  for (let i = 0; i < text.length; i++) {
    if (text[i] === '"') isQuoted = !isQuoted;
    else if (text[i] === mark && !isQuoted) {
      parts.push(text.slice(start, i));
      start = i + 1;
    }
  }
  return [...parts, text.slice(start)];
}
