import type { ParsedMessage } from '../../../../platform/mail/parseMessage';
import { dataBase } from '../../singletons';

/** Replaces the text of an encrypted letter that cannot be decrypted, or whose text must not be stored. */
export const ENCRYPTED_TEXT = 'Сообщение зашифровано';

export interface StoredTexts {
  readonly plainText: string;
  readonly htmlBody: string;
  /** True if the letter is encrypted and these are its decrypted texts. */
  readonly isDecrypted: boolean;
}

/** Returns the texts of a letter as they are stored. Decrypted text is stored only if the settings of the account allow it. */
export function storedTexts(letter: ParsedMessage, accountId: number): StoredTexts {
  const { isEncrypted, decryptResult, PlainTextRendering: plainText, HtmlRendering: htmlBody } = letter;
  const isDecrypted = isEncrypted && decryptResult && dataBase.getSaveDecryptContent(accountId);
  return isEncrypted && !isDecrypted
    ? { plainText: ENCRYPTED_TEXT, htmlBody: ENCRYPTED_TEXT, isDecrypted }
    : { plainText, htmlBody, isDecrypted };
}
