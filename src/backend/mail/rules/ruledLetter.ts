import type { MailProcessingRule } from '../../../types/mailRules';
import type { StoredPreview } from '../../../types/messagePreview';
import { dataBase } from '../../singletons';
import { getAttachments } from '../letters/attachments';
import { matchCondition, type MatchedLetter } from './matchCondition';

/** A stored letter with the properties that rule conditions check. */
export type RuledLetter = StoredPreview & MatchedLetter;

export interface LetterOfAccount extends RuledLetter {
  /** The account of the rule. The letter may be in another one. */
  readonly accountId: number;
}

/** Reads a letter with the properties that the conditions of `rules` need. Returns undefined if the letter is deleted. */
export async function readLetter(
  previewId: number,
  rules: readonly MailProcessingRule[],
): Promise<RuledLetter | undefined> {
  const preview = dataBase.getPreviewById(previewId);
  if (!preview) return undefined;
  const asked = new Set(rules.flatMap(({ conditions }) => conditions.map(({ type }) => type)));
  const isNameAsked = asked.has('attachment') && preview.containAttachments;
  return {
    ...preview,
    size: asked.has('size') ? await dataBase.getSourceSize(previewId) : 0,
    attachmentNames: isNameAsked ? await attachmentNames(previewId) : [],
  };
}

async function attachmentNames(previewId: number): Promise<string[]> {
  const listed = dataBase.getAttachesInfo(previewId);
  const attachments = listed.length > 0 ? listed : await getAttachments(previewId);
  return attachments.map(({ filename }) => filename ?? '');
}

/** Whether a rule matches every letter, whatever its other conditions are. */
export const isForAll = ({ conditions }: MailProcessingRule): boolean =>
  conditions.some(({ type }) => type === 'allIncoming');

export function checkMessageAgainstRule(letter: RuledLetter, rule: MailProcessingRule): boolean {
  if (isForAll(rule)) return true;
  const { conditions, isAtLeastOne } = rule;
  return isAtLeastOne
    ? conditions.some((condition) => matchCondition(condition, letter))
    : conditions.every((condition) => matchCondition(condition, letter));
}

/**
 * Reads a letter for a postponed action of a rule. Returns undefined if the letter is deleted or the rule no longer matches it.
 */
export async function readLetterOf(
  rule: MailProcessingRule,
  previewId: number,
): Promise<RuledLetter | undefined> {
  const letter = await readLetter(previewId, [rule]);
  return letter && checkMessageAgainstRule(letter, rule) ? letter : undefined;
}
