import type { WorkerRouter } from '../src/backend/backendDriver/WorkerRouter';
import { dataBase } from '../src/backend/singletons';
import type { AttachedFiles } from '../src/types/fileRequests';

type Attachments = AttachedFiles['attachedFiles'];
type Attachment = Attachments[number];

/** The one that is meant. Attachments that were taken out of their letter again have got other ids. */
function findIn(read: Attachments, { id, filename, size }: Attachment): Attachment | undefined {
  const alike = read.filter((one) => one.filename === filename && one.size === size);
  return read.find((one) => one.id === id) ?? (alike.length === 1 ? alike[0] : undefined);
}

/**
 * Gives attachments of a stored letter their contents, which the window has not got. Those of an encrypted letter lie in the
 * memory of the worker that has opened it.
 */
export async function withContents(
  router: Pick<WorkerRouter, 'callBackendApiFromMain'>,
  attachments: Attachments,
): Promise<Attachments> {
  const listed = attachments.filter(({ content, size }) => !content && size);
  const letter = listed[0]?.previewId;
  if (!letter) return attachments;
  const stored = await dataBase.getMessageAttachments(
    letter,
    listed.flatMap(({ id }) => id ?? []),
  );
  const isWhole = listed.every((one) => findIn(stored, one)?.content);
  const read = isWhole
    ? stored
    : ((await router.callBackendApiFromMain('getAttachments', letter))?.result ?? []);
  return attachments.map((one) =>
    listed.includes(one) ? { ...one, content: findIn(read, one)?.content } : one,
  );
}
