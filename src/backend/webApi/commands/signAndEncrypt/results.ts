/*
 * Turns the outcome of a signing or verification command into a JSON-RPC message and delivers it.
 * Results and files that failed to download first become entries, which pair the data for the
 * service with a flag that says whether the result is whole. The same entries then go either to
 * the service by URL or, for a local call, into JSON files in a folder. The flags decide the
 * status in the message but are not sent themselves.
 */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { streamToFile } from '../../../../../platform/files/streamToFile';
import { FileInBase64, jsonWithFiles } from '../../../../../platform/http/jsonWithFiles';
import type { DateOrIso } from '../../../../types/fileInfo';
import type { ApiResultFile } from '../../../../types/webApi';
import { cleanFileName, fillNewFile } from '../../../files';
import { answerService } from '../../answerService';
import { checkRootCertIsMinComSvyaz } from '../../getDataDiagnostics';
import { localPath } from '../../localPath';
import type { Command } from '../../runningCommands';
import type { ApiFileRef, Order } from './readOrder';

/**
 * The key of the list in `params` differs from the method name when signing: `directResults`
 * inside `signAndEncrypt.outDirectResults`. For a verification both use `verifySignResults`.
 */
const listName = ({ isVerification }: Order) => (isVerification ? 'verifySignResults' : 'directResults');
export const resultMethod = ({ isVerification }: Order): string =>
  `signAndEncrypt.${isVerification ? 'verifySignResults' : 'outDirectResults'}`;

type Entry = Awaited<ReturnType<typeof describeResult>>;

/** Describes a result for the service: its first signer and the file. */
async function describeResult({ id, path, signProps }: ApiResultFile, { files, isVerification }: Order) {
  // Files without signatures have one record with `isNotSigned`.
  const [signer, ...others] = (signProps ?? []).filter(({ isNotSigned }) => !isNotSigned);
  const out = path ? new FileInBase64(path) : null;
  // A verification has no result files, so none can be missing.
  const isWhole = isVerification || Boolean(path && (await stat(path)).size > 0);
  const certificate = signer?.certs?.[0];
  // The result of an ordered file goes out under `givenId` even if that is undefined; with `??`
  // the internal id would slip in instead. A result that matches no ordered file keeps its own id.
  const ref = files.find((file) => file.id === id);
  // `signers` holds the first signer alone, but `signValid` covers all of them: with three signers
  // of whom the last is invalid, `signers[0].isValid` is true and `signValid` is false.
  const entry = {
    id: ref ? ref.givenId : id,
    ...(signer && {
      signValid: signer.isValid && others.every(({ isValid }) => isValid),
      signers: [
        {
          isValid: signer.isValid,
          signerCertificate: {
            hash: certificate?.hash,
            issuerFriendlyName: certificate?.issuerFriendlyName,
            issuerName: certificate?.issuerName,
            subjectFriendlyName: certificate?.subjectFriendlyName,
            subjectName: certificate?.subjectName,
            status: certificate?.status,
            serial: certificate?.serial,
            notAfter: timeOf(certificate?.notAfter),
            notBefore: timeOf(certificate?.notBefore),
            rootCAMinComSvyaz: certificate && (await checkRootCertIsMinComSvyaz(certificate)),
          },
        },
      ],
    }),
    out,
  };
  return { entry, isWhole };
}

/**
 * Milliseconds since 1970, or 0 if there is no date.
 */
const timeOf = (moment?: DateOrIso): number => (moment ? new Date(moment).getTime() : 0);

/** Returns an entry for each result, and an empty one for each file that could not be downloaded. */
export const prepareFilesToSend = async (
  results: readonly ApiResultFile[],
  missing: readonly ApiFileRef[],
  order: Order,
): Promise<Entry[]> => [
  ...(await Promise.all(results.map((result) => describeResult(result, order)))),
  ...missing.map(({ givenId }) => ({ entry: { id: givenId, out: null }, isWhole: false })),
];

export const isCompleted = (entries: readonly Entry[]): boolean => entries.every(({ isWhole }) => isWhole);

/**
 * The status covers just the entries passed in: if one of three files is missing, a common message
 * says `Error`, while separate messages say `Completed` twice and `Error` once.
 */
function message(id: string, order: Order, entries: readonly Entry[]) {
  const isDone = isCompleted(entries);
  return jsonWithFiles({
    jsonrpc: '2.0',
    method: resultMethod(order),
    params: {
      id,
      status: isDone ? 'Completed' : 'Error',
      ...(!isDone && { Error: true }),
      [listName(order)]: entries.map(({ entry }) => entry),
    },
  });
}

export async function sendResults(
  command: Command,
  order: Order,
  entries: readonly Entry[],
  url: string,
): Promise<void> {
  await answerService(command, await message(command.id, order, entries), { url });
}

/** Writes the results of a local call to its folder: one file for all, or one for each. */
export async function saveResults(command: Command, order: Order, entries: readonly Entry[]): Promise<void> {
  const { savePath, saveResultsSeparately } = order.localResultParams;
  const folder = localPath(typeof savePath === 'string' && savePath ? savePath : order.uploader);
  if (!folder) return;
  const start = `${order.isVerification ? 'verify' : 'direct'}-result-${command.id}`;
  const save = async (name: string, some: readonly Entry[]) => {
    const { pieces } = await message(command.id, order, some);
    await fillNewFile(join(folder, cleanFileName(`${name}.json`)), (part) =>
      streamToFile(pieces(), part, { flags: 'wx' }),
    );
  };
  if (!saveResultsSeparately) return save(start, entries);
  // Written one after another. For command `7` and entry `a` the name starts as
  // `direct-result-7-a`; an entry without an id gets `archive` in its place.
  for (const one of entries) await save(`${start}-${String(one.entry.id ?? 'archive')}`, [one]);
}
