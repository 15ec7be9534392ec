import { MailError } from '../../../../platform/mail/connection/MailError';
import { SECTION } from '../../../constants/sections';
import type { AttachmentsToSave } from '../../database/messages/attachmentsToSave';
import { reportAll } from '../../report';
import { atMostFor, inTurn } from '../../sideBySide';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { dataBase } from '../../singletons';
import { reasonsOf } from '../sending/AutomaticSender';
import type { RuledLetter } from './ruledLetter';
import { rulesOf } from './rulesOf';
import { expectFolder, saveAttachments } from './saveAttachments';
import { tellRuleErrors } from './tellRuleErrors';
import { sayingThatItIsTriedAgain, TRIED_AGAIN_AFTER_MS } from './triedAgain';

interface Saving extends AttachmentsToSave {
  /** A process that has ended meanwhile may have begun with it. */
  readonly isRepeated: boolean;
}

/** A folder that takes longer may lie on a network drive that has fallen silent. */
const PATIENCE_MS = 1000;
/** Folders that have taken longer and not answered since. Nobody waits for them. */
const silent = new Set<string>();
/** What this process has begun with, by its id. */
const begun = new Set<number>();
/** What has been told of savings that nobody waits for any more, or that are put off. */
const told = new Set<string>();

/**
 * Folders that are away, by their path, and letters whose server is, by the id of their saving: until when they are left alone,
 * by the time since the start.
 */
const away = new Map<string | number, number>();
const isLeftAlone = (key: string | number): boolean => (away.get(key) ?? 0) > performance.now();
const leaveAlone = (key: string | number) => void away.set(key, performance.now() + TRIED_AGAIN_AFTER_MS);

/** Something is away without which nothing can be saved. */
class PutOff extends Error {}

/** Each folder by itself. What is put off stays noted. */
const save = inTurn(
  ({ folder }: Saving) => folder,
  async ({ id, previewId, folder, isRepeated }) => {
    // A letter before this one has met the same trouble with the folder.
    if (isRepeated && isLeftAlone(folder)) return void begun.delete(id);
    const letter = dataBase.getPreviewById(previewId);
    let isNoted = false;
    try {
      if (letter) await saveAttachments(letter, folder, isRepeated);
    } catch (error) {
      // The user may have deleted it meanwhile, or its account.
      if (!dataBase.getPreviewById(previewId)) return;
      const isFolderAway = folder !== '' && !(await isSuccess(expectFolder(folder)));
      if (!isFolderAway && !(error instanceof MailError)) throw error;
      isNoted = true;
      leaveAlone(isFolderAway ? folder : id);
      throw new PutOff(sayingThatItIsTriedAgain(reasonsOf(error)), { cause: error });
    } finally {
      silent.delete(folder);
      begun.delete(id);
      if (!isNoted) dataBase.forgetAttachmentsToSave(id);
    }
  },
);

const isSuccess = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  );

/**
 * Saves the attachments of a letter to a folder. When that takes long, it goes on by itself, if need be with the next start of
 * the program, and whatever the rules have to do besides is done meanwhile.
 */
export async function saveInTurn(
  letter: RuledLetter & Pick<Saving, 'isRepeated'>,
  folder = '',
  idRule: string,
): Promise<void> {
  if (!letter.containAttachments) return;
  const order = { previewId: letter.id, folder, idRule };
  const id = dataBase.noteAttachmentsToSave(order);
  begun.add(id);
  const saving = save({ ...order, id, isRepeated: letter.isRepeated }).then(() => true);
  try {
    if (!silent.has(folder) && (await atMostFor(PATIENCE_MS, saving))) return;
  } catch (error) {
    // The caller tells of it now, and nobody each time that it is tried again.
    if (error instanceof PutOff) told.add(reasonsOf(error));
    throw error;
  }
  silent.add(folder);
  void tellFailure(idRule, saving);
}

/**
 * Goes on with what a process has left that was killed, or has not outlasted a silent drive, and with what was put off. What no
 * rule saves there any more is forgotten.
 */
export function resumeSaving(): void {
  const waiting = dataBase
    .getAttachmentsToSave()
    .filter(({ id, folder }) => !begun.has(id) && !isLeftAlone(id) && !isLeftAlone(folder));
  if (waiting.length === 0) return;
  const wanted = new Set(
    dataBase
      .getMailAccounts()
      .flatMap(rulesOf)
      .filter(({ enable, action }) => enable && action.saveAttachments)
      .map(({ id, action }) => `${id} ${action.saveAttachmentsPath ?? ''}`),
  );
  for (const order of waiting)
    if (wanted.has(`${order.idRule} ${order.folder}`)) {
      begun.add(order.id);
      void tellFailure(order.idRule, save({ ...order, isRepeated: true }));
    } else dataBase.forgetAttachmentsToSave(order.id);
}

/** For savings that nobody waits for; of many letters that fail in one way it tells once. */
async function tellFailure(idRule: string, saving: Promise<unknown>): Promise<void> {
  try {
    await saving;
  } catch (error) {
    const text = reasonsOf(error);
    if (!told.has(text)) {
      told.add(text);
      const about = { service: SECTION.mail, operation: 'Обработка входящих сообщений' };
      const errors = reportAll(tellRuleErrors(idRule, [text]), about);
      sendMessageToRenderer('routeErrors', { route: '/mail', errors });
    }
  }
  if (begun.size === 0 && dataBase.getAttachmentsToSave().length === 0) told.clear();
}
