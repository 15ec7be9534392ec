import { fieldValue, splitEntity } from '../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';
import { dataBase } from '../../singletons';
import { letterSource } from '../letters/letterSource';

const FIELD = 'X-Quoted-Messages';

/**
 * A draft does not hold the letters that it quotes: they are added when it goes out. Its header names them for the user's other
 * computers.
 */
export function quotedHeader(quotedIds: readonly number[] = []): Readonly<Record<string, string>> {
  const names = quotedIds.map((id) => dataBase.getPreviewById(id)?.messageId ?? '');
  // One that cannot be named would be missing without a word.
  const areNamed = names.length > 0 && names.every((name) => /^[!-;=?-~]+$/.test(name));
  return areNamed ? { [FIELD]: names.map((name) => `<${name}>`).join(' ') } : {};
}

/** The stored letters that a draft of another computer quotes. One that is not here, or cannot be told from others, has the id 0. */
export async function findQuotedLetters(previewId: number): Promise<number[]> {
  const source = await letterSource(previewId);
  if (!source) return [];
  const { fields } = await splitEntity(await wholeOf(source));
  const names = fieldValue(fields, FIELD.toLowerCase()).match(/[^<>\s]+/g) ?? [];
  const accountId = dataBase.getMessagePreviewInfoById(previewId)?.accountId ?? 0;
  return names.map((name) => {
    const letters = dataBase.getLettersNamed(name, accountId);
    // Senders choose Message-IDs.
    const areCopies = new Set(letters.map(({ writing }) => writing)).size === 1;
    return areCopies ? letters[0]!.id : 0;
  });
}
