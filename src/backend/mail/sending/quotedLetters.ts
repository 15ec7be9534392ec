import { fieldValue, splitEntity } from '../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';
import { dataBase } from '../../singletons';
import { letterSource } from '../letters/letterSource';

const FIELD = 'X-Quoted-Messages';

/**
 * Returns a header with the Message-IDs of the letters that a draft quotes. The quotes are added only when the draft is sent,
 * maybe on another computer, which finds the letters by this header.
 */
export function quotedHeader(quotedIds: readonly number[] = []): Readonly<Record<string, string>> {
  const names = quotedIds.map((id) => dataBase.getPreviewById(id)?.messageId ?? '');
  // If one letter has no usable Message-ID, name none: the other computer would leave it out without a warning.
  const areNamed = names.length > 0 && names.every((name) => /^[!-;=?-~]+$/.test(name));
  return areNamed ? { [FIELD]: names.map((name) => `<${name}>`).join(' ') } : {};
}

/**
 * Returns the ids of the stored letters that a draft from another computer quotes. The id is 0 if a letter is missing or
 * ambiguous.
 */
export async function findQuotedLetters(previewId: number): Promise<number[]> {
  const source = await letterSource(previewId);
  if (!source) return [];
  const { fields } = await splitEntity(await wholeOf(source));
  const names = fieldValue(fields, FIELD.toLowerCase()).match(/[^<>\s]+/g) ?? [];
  const accountId = dataBase.getMessagePreviewInfoById(previewId)?.accountId ?? 0;
  return names.map((name) => {
    const letters = dataBase.getLettersByMessageId(name, accountId);
    // Senders choose the Message-IDs, so different letters may have the same one.
    const areCopies = new Set(letters.map(({ writing }) => writing)).size === 1;
    return areCopies ? letters[0]!.id : 0;
  });
}
