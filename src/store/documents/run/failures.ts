import { baseName } from '../../../shared/files/baseName';
import { causeInWords } from '../../../shared/text/causeInWords';
import type { DocumentFileEntry } from '../../../types/documents';
import type { ErrorMsg } from '../../../types/errors';
import type { ProcessingLine } from '../documentsState';
import { type FileOutcome, hasFailed, type Run } from './run';

/** A document of the run that has failed, and why; or a result, and what is missing beside it. */
export type ResultRow = DocumentFileEntry & {
  readonly failure?: string;
  /** Where it lies, when another file of the list has the same name: a source and its copy. */
  readonly place?: string;
};

/** A row as it goes into another tab: what has failed here is tried anew there. */
export const withoutNotes = ({
  failure: _failure,
  place: _place,
  isCopy: _isCopy,
  signProps,
  ...file
}: ResultRow): DocumentFileEntry => ({
  ...file,
  ...(signProps && !signProps.some(({ verifyError }) => verifyError) && { signProps }),
});

/** Tells files of one name apart, and copies, which may have got a number; `archive` is the documents folder. */
export function withPlaces<Row extends ResultRow>(files: readonly Row[], archive: string): readonly Row[] {
  const counts = new Map<string, number>();
  for (const { name } of files) counts.set(name, (counts.get(name) ?? 0) + 1);
  const placeOf = ({ dirname, fromTmpDir }: ResultRow) =>
    // Folders of the program's own say nothing to the user.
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
  // The one thing that has failed is the archive of them all.
  const failure = run.state === 'finished' ? causeOf(run.result.archive.errors) : undefined;
  return run.order.files.map((file) => ({ ...file, failure }));
}

/** What is missing beside the results of a document, and why. The row names the document already. */
function remarkOn(error: ErrorMsg, id: string): string | undefined {
  const cause = causeInWords(error);
  return cause === error.title ? cause : `${error.title?.replace(`: ${baseName(id)}`, '')}: ${cause}`;
}

/** The remarks on the results of a run, by the id of the main one of each document. */
export const remarksOf = (run: Run): ReadonlyMap<string, string | undefined> =>
  new Map(
    outcomesOf(run).flatMap(({ id, files, errorMsgs: [error] }) => {
      const main = files.find(({ isFinal }) => isFinal);
      return main && error ? [[main.id, remarkOn(error, id)]] : [];
    }),
  );
