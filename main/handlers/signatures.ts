/*
 * Checks signatures for the page, either one signature file or several detached signatures of one
 * document. Both handlers go through `check`, which limits how many checks run at once and
 * remembers in `settled` which verdicts are still preliminary. A later request with `isPatient`
 * waits for that promise before it checks again, so the map links one request to the next.
 * Findings that are not exceptions, such as a missing document, become error records next to the
 * data.
 */
import { basename, dirname } from 'node:path';
import { forceRevocationRefresh, trackPendingRevocation } from '../../platform/crypto';
import { limitConcurrencyByKey } from '../../src/backend/concurrency';
import { getSignProps } from '../../src/backend/crypto/getSignProps';
import { failure } from '../../src/backend/failure';
import { getFileInfo, isFileExists } from '../../src/backend/files';
import { storedDocumentOf } from '../../src/backend/mail/letters/storedDocument';
import { report, reportAll, resultOf } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { ErrorMsg } from '../../src/types/errors';
import type { DetachedSignPropsRequest, Handlers, SignatureRequests } from '../../src/types/messages';
import type { SignatureFileInfo, SignerProps } from '../../src/types/signatures';
import type { Application } from '../Application';

const SERVICE = SECTION.documents;
/**
 * Filter for the dialog that picks signatures; paths that come with a request are not tested
 * against it.
 */
const SIGNATURES = { name: 'Файлы подписи', extensions: ['sig', 'sign', 'p7s', 'sgn', 'bin'] };

/**
 * Runs at most 8 checks at once for the files of one folder. A tab may request thousands, and other requests of the page would
 * have to wait for them.
 */
const checkInTurn = limitConcurrencyByKey(
  8,
  (...[signature, , document]) => [signature, document ?? signature].map((path) => dirname(path)).join('\n'),
  getSignProps,
);

/**
 * For each signature file with a preliminary verdict, by its path: a promise that resolves when the pending requests to the CAs
 * have ended.
 */
const settled = new Map<string, Promise<unknown>>();

async function check(
  signature: string,
  document?: string,
  options?: Parameters<typeof getSignProps>[3],
): Promise<SignerProps[]> {
  // The limit counts per pair of folders. For `/a/x.sig` with the document `/b/x` the key is `/a`
  // and `/b` on two lines; without a document it is `/a` twice.
  const checked = await trackPendingRevocation(() => checkInTurn(signature, '', document, options));
  // The entry is keyed by the signature alone, so the latest finished check decides, whichever
  // document it used. A final verdict removes the entry, and a patient request then has nothing to
  // wait for.
  if (checked.result.some(({ isPreliminary }) => isPreliminary)) settled.set(signature, checked.settled);
  else settled.delete(signature);
  return checked.result;
}

export function signatureHandlers(app: Application): Handlers<SignatureRequests> {
  return {
    getSignProps: async ({
      filepath,
      showDialog,
      isPatient,
      isAsked,
      document: known,
      isChosen,
      decrypted,
      isTold,
    }) => {
      const name = basename(filepath);
      // The dialog wins over a path in the request. A path the user chose earlier is kept even if
      // the file is gone, so that the check fails on it and does not quietly take another
      // document. A path that was not chosen counts only if the file exists.
      const document = showDialog
        ? await app.shell.chooseFile({
            title: `Выбор исходного файла для подписи ${name}`,
            startPath: dirname(filepath),
            filters: [{ name: 'Все файлы', extensions: ['*'] }],
          })
        : known && (isChosen || (await isFileExists(known)))
          ? known
          : undefined;
      // Cancelling ends the request before any check, and the empty result leaves the page without
      // new data.
      if (showDialog && document === undefined) return {};
      if (isAsked) forceRevocationRefresh();
      // Must precede the check, which would otherwise start while the CA requests are still open.
      // Without an entry this goes on at once.
      if (isPatient) await settled.get(filepath);
      const title = `Не удалось выбрать исходный файл для подписи ${name}`;
      const task = { functionName: 'getSignProps', title, service: SERVICE, operation: 'Проверка подписи' };
      // The search for a stored document is inside the callback too, so its failure ends in the
      // result like that of the check. It runs only when no document is settled above.
      const result = await resultOf(task, async () =>
        check(filepath, document ?? (await storedDocumentOf(filepath)), {
          others: decrypted,
          isChosen: showDialog || isChosen,
        }),
      );
      // A failed check has no data, so there are no remarks and its own errors are returned
      // untouched.
      const remarks = reportAll(remarksOn(result.data ?? [], name, isTold), task);
      return remarks.length > 0 ? { ...result, errorMsgs: remarks } : result;
    },

    getDetachedSignPropsForFile: async (request) => {
      const { filepath, isPatient } = request;
      // Only paths in the request can be waited for; files picked in the dialog below are not
      // known yet.
      if (isPatient) await Promise.all(request.signPaths?.map((path) => settled.get(path)) ?? []);
      const name = basename(filepath);
      const signPaths =
        request.signPaths ??
        (await app.shell.chooseFiles({
          title: `Выбор подписей для файла ${name}`,
          startPath: dirname(filepath),
          filters: [SIGNATURES],
        }));
      const title = `Не удалось получить свойства откреплённых подписей для файла ${name}`;
      const operation = 'Выбор и проверка откреплённых подписей для файла';
      const task = { functionName: 'getDetachedSignPropsForFile', title, service: SERVICE, operation };
      // Any rejection, for example for one file that does not exist, gives an empty list and a
      // single error for the whole request.
      const { data, errorMsgs } = await checkDetached({ filepath, signPaths }).catch((error: unknown) => ({
        data: [],
        errorMsgs: [report(error, task)],
      }));
      return { data, errorMsgs: reportAll(errorMsgs, task) };
    },
  };
}

/** Returns notices about a check that ended without an error, for example that the signed document was not found. */
function remarksOn(signers: readonly SignerProps[], name: string, isTold = false): ErrorMsg[] {
  // The first signer decides whether the file is detached. An empty list has none and yields no
  // remarks at all.
  const [first] = signers;
  const remark = (title: string, text: string) => [failure({ title, text })];
  if (first?.isDetached && first.originalFile === undefined) {
    if (isTold) return [];
    return remark(`Не удалось найти исходный файл для подписи ${name}`, 'getSignProps: No sign content');
  }
  const isWholeSigned = signers.some(({ isValid }) => isValid);
  // The remark appears only if no signer is valid. With one valid and one partial signature it is
  // left out, and so it is for a signature that is invalid without being partial.
  return !isWholeSigned && signers.some(({ isPartial }) => isPartial)
    ? remark(
        `Подпись охватывает не весь документ ${name}`,
        'getSignProps: В документе есть неподписанные части',
      )
    : [];
}

/** Checks the detached signatures of a document. Returns an error for each file that is no detached signature. */
async function checkDetached({
  filepath,
  signPaths,
}: Required<Pick<DetachedSignPropsRequest, 'filepath' | 'signPaths'>>) {
  // Keeps the order of `signPaths`, whichever check ends first, and rejects as soon as one of them
  // fails.
  const checked = await Promise.all(
    signPaths.map(async (path): Promise<SignatureFileInfo> => {
      const file = await getFileInfo(path);
      return { ...file, signProps: await check(path, filepath) };
    }),
  );
  // A file without signers gives undefined here and so counts as not detached.
  const isDetached = ({ signProps }: SignatureFileInfo) => signProps[0]?.isDetached === true;
  return {
    data: checked.filter(isDetached),
    errorMsgs: checked
      .filter((file) => !isDetached(file))
      .map(({ name }) => {
        const title = `Файл ${name} не является откреплённой подписью`;
        return failure({ title, text: 'getDetachedSignPropsForFile' });
      }),
  };
}
