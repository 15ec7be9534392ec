import { TABLES } from './schema';
import { SEALED_COLUMNS, type SealFunctionName } from './sealedColumns';

/**
 * Wraps each value that a statement writes to a sealed column: "VALUES (?, ?)" becomes "VALUES (?, seal_text(?))". So no caller
 * can write a plain secret to the file or its write-ahead log. Throws if it cannot parse the statement.
 */
export function sealWrites(sql: string): string {
  if (!WRITES_TO_SEALED.test(sql)) return sql;
  const tokens = tokensOf(sql);
  const wraps: Wrap[] = [];
  let table = '';
  tokens.forEach((token, index) => {
    if (token.word === 'into') {
      table = nameAt(tokens, index + 1).name;
      wraps.push(...inserted(tokens, index + 1));
    } else if (token.word === 'update' && tokens[index + 1]?.word !== 'set') {
      const start = tokens[index + 1]?.word === 'or' ? index + 3 : index + 1;
      table = nameAt(tokens, start).name;
    } else if (token.word === 'set') {
      wraps.push(...assigned(tokens, index + 1, table));
    }
  });
  return wraps
    .sort((one, other) => other.start - one.start)
    .reduce(
      (text, { start, end, way }) =>
        `${text.slice(0, start)}${way}(${text.slice(start, end)})${text.slice(end)}`,
      sql,
    );
}

const WRITES_TO_SEALED = new RegExp(
  `\\b(insert|replace|update)\\b[^]*\\b(${Object.keys(SEALED_COLUMNS).join('|')})\\b`,
  'i',
);

interface Token {
  /** In lower case. Quoted names keep their quotation marks, so that the name "set" is not taken for the keyword SET. */
  readonly word: string;
  /** The word in lower case without quotation marks. */
  readonly name: string;
  readonly start: number;
  readonly end: number;
}

interface Wrap {
  readonly start: number;
  readonly end: number;
  readonly way: SealFunctionName;
}

const TOKEN =
  /--[^\n]*|\/\*[^]*?\*\/|'(?:[^']|'')*'|"(?:[^"]|"")*"|`[^`]*`|\[[^\]]*\]|[\p{L}_][\p{L}\p{N}_$]*|\S/gu;

const tokensOf = (sql: string): Token[] =>
  Array.from(sql.matchAll(TOKEN))
    .filter(([text]) => !text.startsWith('--') && !text.startsWith('/*'))
    .map(({ 0: text, index }) => ({
      word: text.toLowerCase(),
      name: text.replace(/^["`[](.*)["`\]]$/s, '$1').toLowerCase(),
      start: index,
      end: index + text.length,
    }));

/** Returns the table name at `index`, without the name of its database, and the index after it. */
function nameAt(tokens: readonly Token[], index: number): { name: string; next: number } {
  const last = tokens[index + 1]?.word === '.' ? index + 2 : index;
  return { name: tokens[last]?.name ?? '', next: last + 1 };
}

const refuse = (): never => {
  throw new Error('Write the values of a sealed column one by one, as VALUES (...) or SET column = ...');
};

function inserted(tokens: readonly Token[], start: number): Wrap[] {
  const { name, next } = nameAt(tokens, start);
  const sealed = SEALED_COLUMNS[name];
  if (!sealed) return [];
  let index = tokens[next]?.word === 'as' ? next + 2 : next;
  const columns = Object.entries(TABLES).find(([table]) => table.toLowerCase() === name)?.[1].columns ?? {};
  let names = Object.keys(columns).map((column) => column.toLowerCase());
  if (tokens[index]?.word === '(') {
    const list = listAt(tokens, index);
    names = list.items.map(({ from }) => tokens[from]?.name ?? '');
    index = list.next;
  }
  if (!names.some((column) => sealed[column])) return [];
  if (tokens[index]?.word !== 'values') refuse();
  const wraps: Wrap[] = [];
  do {
    const list = listAt(tokens, index + 1);
    if (list.items.length !== names.length) refuse();
    list.items.forEach((item, position) => wraps.push(...wrap(tokens, item, sealed[names[position] ?? ''])));
    index = list.next;
  } while (tokens[index]?.word === ',');
  return wraps;
}

const AFTER_ASSIGNMENTS = new Set(['where', 'from', 'returning', 'order', 'limit', 'on', ';']);

function assigned(tokens: readonly Token[], start: number, table: string): Wrap[] {
  const sealed = SEALED_COLUMNS[table];
  if (!sealed) return [];
  return itemsFrom(tokens, start, (word) => AFTER_ASSIGNMENTS.has(word)).items.flatMap(({ from, to }) => {
    if (tokens[from]?.word === '(') refuse();
    return wrap(tokens, { from: from + 2, to }, sealed[tokens[from]?.name ?? '']);
  });
}

/** A part of the statement, as indexes of tokens. `to` is exclusive. */
interface Item {
  readonly from: number;
  readonly to: number;
}

function wrap(tokens: readonly Token[], { from, to }: Item, way: SealFunctionName | undefined): Wrap[] {
  const [first, last] = [tokens[from], tokens[to - 1]];
  return way && first && last ? [{ start: first.start, end: last.end, way }] : [];
}

function listAt(tokens: readonly Token[], index: number): { items: Item[]; next: number } {
  if (tokens[index]?.word !== '(') refuse();
  const { items, end } = itemsFrom(tokens, index + 1, (word) => word === ')');
  return { items, next: end + 1 };
}

/** Splits a list at the commas outside of parentheses. The list ends at the first token for which `isEnd` returns true. */
function itemsFrom(tokens: readonly Token[], start: number, isEnd: (word: string) => boolean) {
  const items: Item[] = [];
  let depth = 0;
  let from = start;
  let index = start;
  for (; index < tokens.length; index++) {
    const word = tokens[index]?.word ?? '';
    if (depth === 0 && isEnd(word)) break;
    if (word === '(') depth++;
    else if (word === ')') depth--;
    else if (word === ',' && depth === 0) {
      items.push({ from, to: index });
      from = index + 1;
    }
  }
  items.push({ from, to: index });
  return { items, end: index };
}
