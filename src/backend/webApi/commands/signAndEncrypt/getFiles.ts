import { randomUUID } from 'node:crypto';
import { mkdtemp } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { isSuccess } from '../../../../../platform/http/exchange';
import { SECTION } from '../../../../constants/sections';
import { causeInWords, isLocalCause } from '../../../../shared/text/causeInWords';
import { isXmlExtension } from '../../../../shared/files/extensions';
import type { MissingFiles, UploadedApiFile } from '../../../../types/webApi';
import { getSignProps } from '../../../crypto/getSignProps';
import { unzip } from '../../../crypto/unzip';
import { messageOf } from '../../../failure';
import { fillNewFile, getFileInfo, hasSignatureExtension } from '../../../files';
import { getHeaderFields, sendGETRequest } from '../../../httpTransport';
import { report } from '../../../report';
import { limitConcurrencyByKey, forEachConcurrent } from '../../../concurrency';
import { localPath } from '../../localPath';
import { ApiFailure } from '../../ApiFailure';
import { isLocal, type Command } from '../../runningCommands';
import { pinFor } from '../../serviceTransport';
import { invalidParameters, PARAMETERS_METHOD, type ApiFileRef, type Order } from './readOrder';

const LONGEST_FETCH_MS = 30 * 60_000;
const SILENCE_MS = 60_000;
const MAX_FILE_BYTES = 4 * 1024 ** 3;
/** At most 6 downloads from a server at a time, like browsers. Servers may reject more. */
const download = limitConcurrencyByKey(
  6,
  (...[url]: Parameters<typeof sendGETRequest>) => new URL(url).origin,
  sendGETRequest,
);
const FETCHING = { service: SECTION.api, operation: 'Получение файлов' };

export interface Fetched {
  readonly files: readonly UploadedApiFile[];
  readonly missing: readonly MissingFile[];
}

interface MissingFile extends ApiFileRef {
  /** The reason, for the user. */
  readonly why?: string;
}

export const describeMissing = (missing: readonly MissingFile[]): MissingFiles => ({
  names: missing.map(({ name }) => name),
  reasons: [...new Set(missing.flatMap(({ why }) => why ?? []))],
});

/** `what` is shown to the user with the reasons, `message` is sent to the service. */
function nothingFetched(what: string, message: string, missing: readonly MissingFile[]): ApiFailure {
  const { reasons } = describeMissing(missing);
  const isOwnFault = reasons.length > 0 && reasons.every(isLocalCause);
  return new ApiFailure(PARAMETERS_METHOD, message, undefined, [what, ...reasons].join('. '), isOwnFault);
}

/** Returns the files of a command, in the order of its list. Rejects if there are none. */
export async function getFiles(command: Command, order: Order, folder: string): Promise<Fetched> {
  const { archive } = order;
  const fetched = await fetchFiles(command, archive ? [archive] : order.files, folder, order);
  const [first] = fetched.files;
  if (!archive) {
    if (first) return fetched;
    throw nothingFetched(
      'Не удалось получить ни одного файла',
      'Files for operation are not loaded',
      fetched.missing,
    );
  }
  if (!first) {
    throw nothingFetched(
      'Архив с файлами для операций не загружен',
      'Archive with files for operations is not loaded',
      fetched.missing,
    );
  }
  const paths = await unzip(first.path, folder);
  if (paths.length === 0) {
    throw invalidParameters(
      'В архиве веб-сервиса нет ни одного файла',
      'Archive with files for operations is empty',
    );
  }
  const files = paths.map(async (path) => ({ ...(await getFileInfo(path)), id: randomUUID() }));
  return { files: await Promise.all(files), missing: [] };
}

type About = Pick<Order, 'extra' | 'isVerification'>;
type Turn = () => Promise<void>;

/**
 * Downloads several files at a time. Files with the same name are numbered in the order of the list, so that a document and its
 * signature get the same number. Signatures are checked after all downloads, because their documents may come later.
 */
export async function fetchFiles(
  command: Command,
  refs: readonly ApiFileRef[],
  folder: string,
  about: About = { extra: {}, isVerification: false },
): Promise<Fetched> {
  const downloaded: Downloaded[] = [];
  const missing: MissingFile[] = [];
  const fetch = async (ref: ApiFileRef, turn: Turn): Promise<Downloaded | MissingFile> => {
    if (command.over.aborted) return ref;
    try {
      return await getOne(command, ref, folder, about, turn);
    } catch (error) {
      if (command.over.aborted) return ref;
      const title = `Не удалось получить файл «${ref.name}»`;
      const record = report(new Error(messageOf(error)), { functionName: 'fetchFiles', title, ...FETCHING });
      return { ...ref, why: causeInWords({ text: record.text }) };
    }
  };
  await forEachConcurrent(
    refs,
    fetch,
    (one) => void ('file' in one ? downloaded.push(one) : missing.push(one)),
  );
  command.over.throwIfAborted();
  const files: UploadedApiFile[] = [];
  const check = async (one: Downloaded) => (command.over.aborted ? one.file : withSignatures(one, about));
  await forEachConcurrent(downloaded, check, (file) => void files.push(file));
  command.over.throwIfAborted();
  return { files, missing };
}

interface Downloaded {
  readonly file: UploadedApiFile;
  /** The name that the service uses for the file. */
  readonly name: string;
  /** Path of the signed document, if the service has sent it along with a detached signature. */
  readonly content?: string;
}

async function getOne(
  command: Command,
  { id, name, url, urlDetached }: ApiFileRef,
  folder: string,
  { extra: { token } }: About,
  turn: Turn,
): Promise<Downloaded> {
  // A detached signature is matched with the document in the same folder. A folder for each pair prevents a match with another
  // file.
  const place = urlDetached && !isLocal(command) ? await mkdtemp(join(folder, 'pair-')) : folder;
  const get = (from: string, fileName: string) =>
    isLocal(command)
      ? Promise.resolve(localPath(from))
      : getFile(command, withToken(from, token), join(place, fileName), turn);
  const path = await get(url, name);
  const content = urlDetached ? await get(urlDetached, basename(name, extname(name))) : undefined;
  return { file: { ...(await getFileInfo(path)), id }, name, content };
}

async function withSignatures(
  { file, name, content }: Downloaded,
  { isVerification }: About,
): Promise<UploadedApiFile> {
  // Most XML files are not signed, so their signatures are only checked if the command asks for it.
  const isChecked = hasSignatureExtension(file.path) || (isVerification && isXmlExtension(file.extname));
  return isChecked ? { ...file, ...(await checked(file.path, name, content)) } : file;
}

/** If the signatures cannot be checked, the file is still used, and `whyUnchecked` has the reason. */
async function checked(
  path: string,
  name: string,
  content?: string,
): Promise<Pick<UploadedApiFile, 'signProps' | 'whyUnchecked'>> {
  try {
    return { signProps: await getSignProps(path, undefined, content) };
  } catch (error) {
    const title = `Не удалось проверить подпись файла «${name}»`;
    const failed = report(error, { functionName: 'getSignProps', title, ...FETCHING });
    return { whyUnchecked: causeInWords(failed) };
  }
}

/** Downloads a file. Rejects on an error status, or else the error page would be saved as the document. */
const getFile = (command: Command, url: string, path: string, turn: Turn): Promise<string> =>
  fillNewFile(path, async (saveTo) => {
    const { statusCode } = await download(url, getHeaderFields(), {
      pinned: pinFor(url, command),
      signal: command.over,
      timeoutMs: LONGEST_FETCH_MS,
      silenceMs: SILENCE_MS,
      maxBytes: MAX_FILE_BYTES,
      saveTo,
    });
    if (!isSuccess(statusCode)) throw new Error(`${new URL(url).host} отвечает: ${statusCode}`);
    await turn();
  });

export function withToken(url: string, token: unknown): string {
  const address = new URL(url);
  if (!token) return url;
  address.searchParams.set('accessToken', String(token));
  return address.href;
}
