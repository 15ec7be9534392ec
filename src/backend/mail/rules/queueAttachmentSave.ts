import { setImmediate as nextTurn } from 'node:timers/promises';
import type { MailProcessingRule } from '../../../types/mailRules';
import type { AttachmentsToSave } from '../../database/messages/attachmentsToSave';
import { dataBase } from '../../singletons';
import { reasonsOf } from '../sending/AutomaticSender';
import type { MatchedByRule } from './performActions';
import { readLetterOf } from './ruledLetter';
import { currentRule } from './rulesOf';
import { expectFolder, saveAttachments } from './saveAttachments';
import { showRuleErrors } from './showRuleErrors';
import { tellRuleErrors } from './tellRuleErrors';
import { sayingThatItIsTriedAgain, TRIED_AGAIN_AFTER_MS } from './ruleFailures';

/** Folders whose orders `saveAllTo` is working through. */
const running = new Set<string>();
/** When to retry unreachable folders, in `performance.now()` time. */
const retryAt = new Map<string, number>();

/** Orders the attachments of a letter to be saved, if need be after the next start of the program. Waits for no drive. */
export function queueAttachmentSave(
  { id: previewId, containAttachments, isRepeated }: MatchedByRule,
  { id: idRule, action: { saveAttachmentsPath: folder = '' } }: MailProcessingRule,
): void {
  if (!containAttachments) return;
  dataBase.noteAttachmentsToSave({ previewId, folder, idRule, isBegun: isRepeated ? 1 : 0 });
  startSaving(folder);
}

/** Continues what an ended process has left, and retries folders that were unreachable. */
export const resumeAttachmentSaves = (): void => dataBase.getFoldersToSaveTo().forEach(startSaving);

const startSaving = (folder: string): void =>
  void saveAllTo(folder).catch((error: unknown) => console.error('Attachments stay unsaved:', error));

/** Works through the orders for a folder, the oldest first. If the folder is unreachable, they wait some minutes. */
async function saveAllTo(folder: string): Promise<void> {
  if (running.has(folder) || performance.now() < (retryAt.get(folder) ?? 0)) return;
  running.add(folder);
  const told = new Set<string>();
  const tellOnce = (idRule: string, cause: string) => {
    if (!told.has(cause)) showRuleErrors(tellRuleErrors(idRule, [cause]));
    told.add(cause);
  };
  try {
    for (let order; (order = dataBase.getAttachmentsToSave(folder));) {
      const { cause, isFolderAway } = await save(order);
      if (cause && isFolderAway) {
        if (!retryAt.has(folder)) tellOnce(order.idRule, sayingThatItIsTriedAgain(cause));
        retryAt.set(folder, performance.now() + TRIED_AGAIN_AFTER_MS);
        return;
      }
      retryAt.delete(folder);
      if (cause) tellOnce(order.idRule, cause);
      dataBase.forgetAttachmentsToSave(order);
      // Thousands of orders of a rule that is off now need no waiting, and would block the process.
      await nextTurn();
    }
  } finally {
    running.delete(folder);
  }
}

interface Outcome {
  /** Why the attachments are not saved. */
  readonly cause?: string;
  readonly isFolderAway?: boolean;
}

/** Saves the attachments of one letter where its rule says now. Does nothing if the rule is off or no longer matches the letter. */
async function save(order: AttachmentsToSave): Promise<Outcome> {
  const { previewId, idRule } = order;
  const accounts = dataBase.getMailAccounts();
  const rule = accounts.map((account) => currentRule({ id: idRule }, account.id)).find(Boolean);
  if (!rule?.action.saveAttachments) return {};
  const { saveAttachmentsPath: folder = '' } = rule.action;
  const findObstacle = () => expectFolder(folder).then(() => undefined, reasonsOf);
  const obstacle = await findObstacle();
  if (obstacle) return { cause: obstacle, isFolderAway: true };
  try {
    const letter = await readLetterOf(rule, previewId);
    dataBase.beginAttachmentsToSave(order);
    if (letter) await saveAttachments(letter, folder, order.isBegun === 1);
    return {};
  } catch (error) {
    // The user may have deleted the letter.
    if (!dataBase.getPreviewById(previewId)) return {};
    return { cause: reasonsOf(error), isFolderAway: (await findObstacle()) !== undefined };
  }
}
