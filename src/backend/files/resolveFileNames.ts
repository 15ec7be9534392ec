import { readdir } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { SIGNATURE_EXTENSIONS } from '../../shared/files/extensions';
import { isEmptyFolder, isTaken, signaturesBeside } from './exists';
import { hasSignatureExtension } from './extensions';
import { beforeAllExtensions, firstToTry, noteNumber, withoutCounter, withoutExtensions } from './freeNames';
import { shortenBy } from './plainNames';

/** What file systems allow. */
const MAX_BYTES = 255;
/** For so many files it is quicker to read a folder whole than to look for each of their names in it. */
const MANY = 50;

/**
 * The name under which a document is found by its signature in a new place: "договор(1).pdf.sig" may belong to "договор.pdf", and would
 * lie there without it, or beside another "договор(1).pdf". Its own one when the signature does not tell what kind of file it is.
 */
export function documentNameFor(signature: string, document: string): string {
  const name = basename(signature, extname(signature));
  return extname(name) === extname(document) ? name : basename(document);
}

/**
 * Names for files that go from different folders into one place: an archive, or the folder `target`. Those of one folder whose names
 * differ in their extensions alone get one number, since a detached signature is checked against the document of its name.
 * For the same reason too long ones are shortened together, and one that comes without its document does not get the name of
 * another document, when `isOthers` tells whether a signature is detached and not made for that one.
 */
export async function resolveFileNames(
  files: readonly string[],
  target?: string,
  isOthers?: (signature: string, document: string) => Promise<boolean>,
): Promise<string[]> {
  // A Mac writes "й" with other bytes than most programs, and means the same name.
  const paths = files.map((file) => file.normalize());
  // Thousands of files are often unpacked into a new folder: nothing is looked for there.
  const folder = target && (await isEmptyFolder(target)) ? undefined : target;
  const known = folder && paths.length >= MANY ? await foldedNamesIn(folder) : undefined;
  const mayBeThere = (name: string): boolean => known?.has(folded(name)) ?? folder !== undefined;
  const isThere = async (name: string): Promise<boolean> => mayBeThere(name) && isTaken(join(folder!, name));
  const names = paths.map((path) => basename(path));
  const given = new Map<string, string>();
  /** Signatures that come without their documents, by the names of these. */
  const alone = new Map<string, string[]>();
  const isFree = async (name: string, path: string): Promise<boolean> => {
    if (given.has(folded(name)) || (await isThere(name))) return false;
    if (!isOthers) return true;
    // "договор(1).pdf.sig" may be the second one of "договор.pdf" in `folder`. Thousands of files come there one by one: it is not read whole.
    const isWaitedFor = SIGNATURE_EXTENSIONS.some((extension) => mayBeThere(name + extension));
    const waiting = isWaitedFor ? await signaturesBeside(join(folder!, name)) : [];
    const coming = alone.get(folded(name)) ?? [];
    for (const signature of [...coming, ...waiting]) if (await isOthers(signature, path)) return false;
    return true;
  };
  const isBesideStranger = async (path: string, document: string): Promise<boolean> => {
    const there =
      given.get(folded(document)) ?? ((await isThere(document)) ? join(folder!, document) : undefined);
    return there !== undefined && isOthers !== undefined && isOthers(path, there);
  };
  /** Whether nobody else has these names, and neither signatures nor documents come to lie beside strangers. */
  const canTake = async (numbered: readonly string[], sources: readonly string[]): Promise<boolean> => {
    const areFree = await Promise.all(numbered.map((name, index) => isFree(name, sources[index]!)));
    if (areFree.includes(false)) return false;
    const lone = withoutDocuments(numbered, sources);
    const areMisplaced = await Promise.all(lone.map(([path, document]) => isBesideStranger(path, document)));
    return !areMisplaced.includes(true);
  };
  // Thousands of files may have one name: none of its numbers is tried twice.
  const tried = new Map<string, number>();
  // Nor are those that one of the files has lost to others already.
  const firstNumbers = new Map<string, number>();
  const firstNumberOf = (name: string): number => {
    let number = firstNumbers.get(name) ?? 0;
    while (given.has(folded(beforeAllExtensions(name, number)))) number++;
    firstNumbers.set(name, number);
    return number;
  };
  const further = furtherSignatures(paths);
  /** Its document is looked for by the name of a signature. */
  const wantedName = (place: number): string => {
    const own = basename(paths[place]!);
    const document = further.get(place);
    if (document === undefined) return own;
    const isFound = names[document] === basename(paths[document]!) && !given.has(folded(documentOf(own)));
    return isFound ? own : names[document]! + extname(own);
  };
  for (const related of relatives(paths, further)) {
    const places = [...related.values()];
    const sources = places.map((place) => files[place]!);
    const wanted = places.map(wantedName);
    const key = wanted.map(folded).join('/');
    const free = wanted.map(firstNumberOf);
    const there = folder && join(folder, wanted[0]!);
    if (there) free.push(await firstToTry(there));
    let number = Math.max(tried.get(key) ?? 0, ...free);
    while (!(await canTake(numberedAlike(wanted, number), sources))) number++;
    tried.set(key, number + 1);
    if (there) noteNumber(there, number);
    const numbered = numberedAlike(wanted, number);
    places.forEach((place, index) => (names[place] = numbered[index]!));
    numbered.forEach((name, index) => given.set(folded(name), sources[index]!));
    for (const [path, document] of withoutDocuments(numbered, sources))
      alone.set(folded(document), [...(alone.get(folded(document)) ?? []), path]);
  }
  return names;
}

/** What may be a signature and gets its name without its document, each with the name under which that is looked for. */
const withoutDocuments = (
  names: readonly string[],
  sources: readonly string[],
): readonly (readonly [string, string])[] =>
  names.flatMap((name, index) => {
    const document = documentOf(name);
    return document && !names.includes(document) ? [[sources[index]!, document] as const] : [];
  });

function numberedAlike(names: readonly string[], number: number): string[] {
  const bytesOf = (name: string): number => Buffer.byteLength(beforeAllExtensions(name, number));
  const surplus = names.reduce((most, name) => Math.max(most, bytesOf(name) - MAX_BYTES), 0);
  return names.map((name) => beforeAllExtensions(surplus > 0 ? shortenBy(name, surplus) : name, number));
}

/** Most programs take "Акт.pdf" and "акт.PDF" for one file, and Windows leaves out dots and blanks at the end. */
const folded = (name: string): string =>
  name
    .normalize()
    .toLowerCase()
    .replace(/[. ]+$/, '');

const foldedNamesIn = (folder: string): Promise<ReadonlySet<string> | undefined> =>
  readdir(folder).then(
    (names) => new Set(names.map(folded)),
    () => undefined,
  );

const documentOf = (signature: string): string => signature.slice(0, -extname(signature).length);

/**
 * The second and later signatures of a document, such as "договор(1).pdf.sig" for "договор.pdf", with the place of that in the list.
 * Given a number like any other file, they could come to lie beside a stranger's document.
 */
function furtherSignatures(paths: readonly string[]): ReadonlyMap<number, number> {
  const places = new Map(paths.map((path, place) => [path, place]));
  const documentAt = (signature: string) => places.get(documentOf(signature));
  const found = new Map<number, number>();
  for (const [place, path] of paths.entries()) {
    if (!hasSignatureExtension(path)) continue;
    const own = documentAt(path);
    if (own !== undefined && places.get(path) === place) continue;
    const document =
      own ??
      withoutCounter(path)
        .map(documentAt)
        .find((one) => one !== undefined);
    if (document !== undefined) found.set(place, document);
  }
  return found;
}

/** The files that are to share a number: their places in the list by their names. Further signatures come last. */
function relatives(
  paths: readonly string[],
  further: ReadonlyMap<number, number>,
): Iterable<ReadonlyMap<string, number>> {
  const all = new Map<string, Map<string, number>>();
  for (const [place, path] of paths.entries()) {
    if (further.has(place)) continue;
    const [stem, name] = [withoutExtensions(path), folded(basename(path))];
    const related = all.get(stem) ?? new Map<string, number>();
    if (related.has(name)) all.set(`${place}/`, new Map([[name, place]]));
    else all.set(stem, related.set(name, place));
  }
  return [...all.values(), ...[...further.keys()].map((place) => new Map([['', place]]))];
}
