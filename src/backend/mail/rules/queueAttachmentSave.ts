import { setImmediate as nextTurn } from 'node:timers/promises';
import type { MailProcessingRule } from '../../../types/mailRules';
import type { AttachmentsToSave } from '../../database/messages/attachmentsToSave';
import { dataBase } from '../../singletons';
import { reasonsOf } from '../sending/AutomaticSender';
import type { MatchedByRule } from './performActions';
import { readLetterOf } from './ruledLetter';
import { currentRule } from './rulesOf';
import { throwIfFolderUnavailable, saveAttachments } from './saveAttachments';
import { showRuleErrors } from './showRuleErrors';
import { markRuleAsFailed } from './markRuleAsFailed';
import { withRetryNote, RULE_RETRY_DELAY_MS } from './ruleFailures';

/** Folders for which `saveAllTo` is running. */
const running = new Set<string>();
/** When to retry unreachable folders, in `performance.now()` time. */
const retryAt = new Map<string, number>();

/** Queues the attachments of a letter for saving, without waiting for the drive. The queue survives a restart. */
export function queueAttachmentSave(
  { id: previewId, containAttachments, isRepeated }: MatchedByRule,
  { id: idRule, action: { saveAttachmentsPath: folder = '' } }: MailProcessingRule,
): void {
  if (!containAttachments) return;
  dataBase.noteAttachmentsToSave({ previewId, folder, idRule, isBegun: isRepeated ? 1 : 0 });
  startSaving(folder);
}

/** Continues the jobs that an ended process has left, and retries folders that were unreachable. */
export const resumeAttachmentSaves = (): void => dataBase.getFoldersToSaveTo().forEach(startSaving);

const startSaving = (folder: string): void =>
  void saveAllTo(folder).catch((error: unknown) => console.error('Attachments stay unsaved:', error));

/** Runs the queued jobs for a folder, the oldest first. If the folder is unreachable, they wait some minutes. */
async function saveAllTo(folder: string): Promise<void> {
  if (running.has(folder) || performance.now() < (retryAt.get(folder) ?? 0)) return;
  running.add(folder);
  const told = new Set<string>();
  const tellOnce = (idRule: string, cause: string) => {
    if (!told.has(cause)) showRuleErrors(markRuleAsFailed(idRule, [cause]));
    told.add(cause);
  };
  try {
    for (let job; (job = dataBase.getAttachmentsToSave(folder));) {
      const { cause, isFolderAway } = await save(job);
      if (cause && isFolderAway) {
        if (!retryAt.has(folder)) tellOnce(job.idRule, withRetryNote(cause));
        retryAt.set(folder, performance.now() + RULE_RETRY_DELAY_MS);
        return;
      }
      retryAt.delete(folder);
      if (cause) tellOnce(job.idRule, cause);
      dataBase.forgetAttachmentsToSave(job);
      // Jobs of a disabled rule end without waiting for anything, so thousands of them would block the process.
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

/**
 * Saves the attachments of one letter to the current folder of its rule. Does nothing if the rule is disabled or no longer
 * matches the letter.
 */
async function save(job: AttachmentsToSave): Promise<Outcome> {
  const { previewId, idRule } = job;
  const accounts = dataBase.getMailAccounts();
  const rule = accounts.map((account) => currentRule({ id: idRule }, account.id)).find(Boolean);
  if (!rule?.action.saveAttachments) return {};
  const { saveAttachmentsPath: folder = '' } = rule.action;
  const findObstacle = () => throwIfFolderUnavailable(folder).then(() => undefined, reasonsOf);
  const obstacle = await findObstacle();
  if (obstacle) return { cause: obstacle, isFolderAway: true };
  try {
    const letter = await readLetterOf(rule, previewId);
    dataBase.beginAttachmentsToSave(job);
    if (letter) await saveAttachments(letter, folder, job.isBegun === 1);
    return {};
  } catch (error) {
    // If the user has deleted the letter, there is nothing to report.
    if (!dataBase.getPreviewById(previewId)) return {};
    const newObstacle = await findObstacle();
    return { cause: newObstacle ?? reasonsOf(error), isFolderAway: newObstacle !== undefined };
  }
}
