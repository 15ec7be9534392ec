import { readdir } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { SIGNATURE_EXTENSIONS } from '../../shared/files/extensions';
import { isEmptyFolder, isTaken, signaturesBeside } from './exists';
import { hasSignatureExtension } from './extensions';
import { beforeAllExtensions, firstToTry, noteNumber, withoutCounter, withoutExtensions } from './freeNames';
import { shortenBy } from './plainNames';

/** The maximum length of a file name in most file systems. */
const MAX_BYTES = 255;
/** For this many files, reading the whole folder is faster than looking for each name. */
const MANY = 50;

/**
 * Returns the name that a copy of the document needs beside `signature`: for "договор(1).pdf.sig" it is "договор(1).pdf", even if
 * the document is called "договор.pdf". If the extension does not match, returns the document's own name.
 */
export function documentNameFor(signature: string, document: string): string {
  const name = basename(signature, extname(signature));
  return extname(name) === extname(document) ? name : basename(document);
}

/**
 * Returns names for files that are put together into an archive or into the folder `target`. Files of one folder that differ only
 * in their extensions get the same number, because a detached signature finds its document by name. If `isOthers` says that a
 * signature was made for another document, the two get names that do not match.
 */
export async function resolveFileNames(
  files: readonly string[],
  target?: string,
  isOthers?: (signature: string, document: string) => Promise<boolean>,
): Promise<string[]> {
  // Use one Unicode form, because macOS writes "й" as two characters, and other systems as one.
  const paths = files.map((file) => file.normalize());
  // An empty folder needs no checks for taken names. This is faster when thousands of files are unpacked.
  const folder = target && (await isEmptyFolder(target)) ? undefined : target;
  const known = folder && paths.length >= MANY ? await foldedNamesIn(folder) : undefined;
  const mayBeThere = (name: string): boolean => known?.has(folded(name)) ?? folder !== undefined;
  const isThere = async (name: string): Promise<boolean> => mayBeThere(name) && isTaken(join(folder!, name));
  const names = paths.map((path) => basename(path));
  const given = new Map<string, string>();
  /**
   * Signatures that were named without their documents. The keys are the names of these documents, which no other document may
   * get.
   */
  const alone = new Map<string, string[]>();
  const isFree = async (name: string, path: string): Promise<boolean> => {
    if (given.has(folded(name)) || (await isThere(name))) return false;
    if (!isOthers) return true;
    // `folder` may contain a signature for a document of this name: "договор(1).pdf.sig" can be the second signature of
    // "договор.pdf". Then no other document may be called "договор(1).pdf".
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
  /** Whether all these names are free, and no signature gets a name that matches a document it was not made for. */
  const canTake = async (numbered: readonly string[], sources: readonly string[]): Promise<boolean> => {
    const areFree = await Promise.all(numbered.map((name, index) => isFree(name, sources[index]!)));
    if (areFree.includes(false)) return false;
    const lone = withoutDocuments(numbered, sources);
    const areMisplaced = await Promise.all(lone.map(([path, document]) => isBesideStranger(path, document)));
    return !areMisplaced.includes(true);
  };
  // The next number to try for each group of related names, so that thousands of files with equal names do not all start from 0.
  const tried = new Map<string, number>();
  // For each file name, the first number that no other file has got yet: 2 for "договор.pdf" if the names "договор.pdf" and
  // "договор(1).pdf" are given. The search for a free name starts there.
  const firstNumbers = new Map<string, number>();
  const firstNumberOf = (name: string): number => {
    let number = firstNumbers.get(name) ?? 0;
    while (given.has(folded(beforeAllExtensions(name, number)))) number++;
    firstNumbers.set(name, number);
    return number;
  };
  const further = furtherSignatures(paths);
  /**
   * The name that a file gets if it is free. Usually this is its own name. A further signature, such as "договор(1).pdf.sig", is
   * renamed after its document if that gets another name.
   */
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

/**
 * Returns the signatures whose document is not in `names`, each with the name of that document. Does not check the extensions, so
 * other files may be returned too.
 */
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

/**
 * Turns names that may mean the same file into equal strings. Many systems ignore case, and Windows ignores dots and spaces at
 * the end.
 */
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
 * Finds further signatures of a document, such as "договор(1).pdf.sig" for "договор.pdf". Maps the index of each signature to the
 * index of its document. If they were numbered like other files, their names could match another document.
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

/**
 * Groups the files that must get the same number, such as a document and its signature. Each group maps file names to indexes in
 * `paths`. The signatures in `further` come last, because they are named after their documents.
 */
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
