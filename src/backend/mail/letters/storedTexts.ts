import type { ParsedMessage } from '../../../../platform/mail/parseMessage';
import { dataBase } from '../../singletons';

/** Stands in place of a text that is not to be had, or not to be kept. */
export const ENCRYPTED_TEXT = 'Сообщение зашифровано';

export interface StoredTexts {
  readonly plainText: string;
  readonly htmlBody: string;
  /** The letter came encrypted, and these are its own texts all the same. */
  readonly isDecrypted: boolean;
}

/** What of a letter's text the store keeps: that of an encrypted letter only when its account wants it so. */
export function storedTexts(letter: ParsedMessage, accountId: number): StoredTexts {
  const { isEncrypted, decryptResult, PlainTextRendering: plainText, HtmlRendering: htmlBody } = letter;
  const isDecrypted = isEncrypted && decryptResult && dataBase.getSaveDecryptContent(accountId);
  return isEncrypted && !isDecrypted
    ? { plainText: ENCRYPTED_TEXT, htmlBody: ENCRYPTED_TEXT, isDecrypted }
    : { plainText, htmlBody, isDecrypted };
}
