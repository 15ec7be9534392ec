import type { DocumentList } from './documentsState';

/** Ids of the files that are visible in the list of each tab, by full route. */
const shown = new Map<string, readonly string[]>();

export const noteOnScreen = (fullRoute: string, ids: readonly string[]): void =>
  void shown.set(fullRoute, ids);

export const rowsOnScreen = (fullRoute: string): readonly string[] => shown.get(fullRoute) ?? [];

/** Yields all files, visible ones first. Calls `idsOnScreen` before each file, because the user may have scrolled. */
export function* onScreenFirst(
  files: DocumentList,
  idsOnScreen: () => readonly string[],
): Generator<DocumentList[number]> {
  const byId = new Map(files.map((file) => [file.id, file]));
  const left = new Set(files);
  const others = left.values();
  while (left.size > 0) {
    const wanted = idsOnScreen()
      .map((id) => byId.get(id))
      .find((file) => file && left.has(file));
    const file = wanted ?? others.next().value!;
    left.delete(file);
    yield file;
  }
}
