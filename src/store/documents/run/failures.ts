import { baseName } from '../../../shared/files/baseName';
import { causeInWords } from '../../../shared/text/causeInWords';
import type { DocumentFileEntry } from '../../../types/documents';
import type { ErrorMsg } from '../../../types/errors';
import type { ProcessingLine } from '../documentsState';
import { type FileOutcome, hasFailed, type Run } from './run';

/**
 * Row of a result list. `failure` tells why the document has failed. On a result, it tells what else has failed, such as making
 * the printable form.
 */
export type ResultRow = DocumentFileEntry & {
  readonly failure?: string;
  /** Folder of the file, shown for copies, and if another file in the list has the same name. */
  readonly place?: string;
};

/**
 * Removes the fields that only the result list needs, before files are opened in another tab. Also removes the results of failed
 * checks, so that the other tab repeats them.
 */
export const withoutResultFields = ({
  failure: _failure,
  place: _place,
  isCopy: _isCopy,
  signProps,
  ...file
}: ResultRow): DocumentFileEntry => ({
  ...file,
  ...(signProps && !signProps.some(({ verifyError }) => verifyError) && { signProps }),
});

/** Adds the folder to copies and to files of the same name, to tell them apart. `archive` is the folder of the Archive. */
export function withFolderNames<Row extends ResultRow>(
  files: readonly Row[],
  archive: string,
): readonly Row[] {
  const counts = new Map<string, number>();
  for (const { name } of files) counts.set(name, (counts.get(name) ?? 0) + 1);
  const placeOf = ({ dirname, fromTmpDir }: ResultRow) =>
    // Temp folders mean nothing to the user.
    fromTmpDir ? undefined : dirname === archive ? 'Архив' : dirname;
  return files.map((file) =>
    file.isCopy || counts.get(file.name)! > 1 ? { ...file, place: placeOf(file) } : file,
  );
}

const outcomesOf = (run: Run): readonly FileOutcome[] => (run.state === 'preparing' ? [] : run.outcomes);

const causeOf = ([error]: readonly ErrorMsg[]): string | undefined => error && causeInWords(error);

/** The documents of a run that have failed, each with its reason. */
export function failuresOf(run: Run, { filesError }: ProcessingLine): readonly ResultRow[] {
  const failed = new Map(outcomesOf(run).flatMap((one) => (hasFailed(one) ? [[one.id, one]] : [])));
  if (failed.size > 0) {
    return run.order.files.flatMap((file) => {
      const outcome = failed.get(file.id);
      return outcome ? { ...file, failure: causeOf(outcome.errorMsgs) } : [];
    });
  }
  if (filesError === 0) return [];
  // Only the archive has failed, so all documents count as failed.
  const failure = run.state === 'finished' ? causeOf(run.result.archive.errors) : undefined;
  return run.order.files.map((file) => ({ ...file, failure }));
}

/**
 * Returns what has failed although there is a result, such as making the printable form, and why. Leaves out the name of the
 * document, because the row shows it.
 */
function remarkOn(error: ErrorMsg, id: string): string | undefined {
  const cause = causeInWords(error);
  return cause === error.title ? cause : `${error.title?.replace(`: ${baseName(id)}`, '')}: ${cause}`;
}

/** Returns remarks on the results of a run, by the id of each document's main result. */
export const remarksOf = (run: Run): ReadonlyMap<string, string | undefined> =>
  new Map(
    outcomesOf(run).flatMap(({ id, files, errorMsgs: [error] }) => {
      const main = files.find(({ isFinal }) => isFinal);
      return main && error ? [[main.id, remarkOn(error, id)]] : [];
    }),
  );
