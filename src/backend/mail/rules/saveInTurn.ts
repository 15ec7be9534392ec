import type { AttachmentsToSave } from '../../database/messages/attachmentsToSave';
import { reportAll } from '../../report';
import { atMostFor, inTurn } from '../../sideBySide';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { dataBase } from '../../singletons';
import { reasonsOf } from '../sending/AutomaticSender';
import type { RuledLetter } from './ruledLetter';
import { saveAttachments } from './saveAttachments';
import { tellRuleErrors } from './tellRuleErrors';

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
/** What has been told of savings that nobody waits for any more. */
const told = new Set<string>();

/** Each folder by itself. */
const save = inTurn(
  ({ folder }: Saving) => folder,
  async ({ id, previewId, folder, isRepeated }) => {
    const letter = dataBase.getPreviewById(previewId);
    try {
      if (letter) await saveAttachments(letter, folder, isRepeated);
    } catch (error) {
      // The user may have deleted it meanwhile, or its account.
      if (dataBase.getPreviewById(previewId)) throw error;
    } finally {
      silent.delete(folder);
      begun.delete(id);
      dataBase.forgetAttachmentsToSave(id);
    }
  },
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
  if (!silent.has(folder) && (await atMostFor(PATIENCE_MS, saving))) return;
  silent.add(folder);
  void tellFailure(idRule, saving);
}

/** Goes on with what a process has left that was killed, or has not outlasted a silent drive. */
export function resumeSaving(): void {
  for (const order of dataBase.getAttachmentsToSave()) {
    if (begun.has(order.id)) continue;
    begun.add(order.id);
    void tellFailure(order.idRule, save({ ...order, isRepeated: true }));
  }
}

/** For savings that nobody waits for; of many letters that fail in one way it tells once. */
async function tellFailure(idRule: string, saving: Promise<unknown>): Promise<void> {
  try {
    await saving;
  } catch (error) {
    const text = reasonsOf(error);
    if (!told.has(text)) {
      told.add(text);
      const about = { service: 'Почта', operation: 'Обработка входящих сообщений' };
      const errors = reportAll(tellRuleErrors(idRule, [text]), about);
      sendMessageToRenderer('routeErrors', { route: '/mail', errors });
    }
  }
  if (begun.size === 0) told.clear();
}
