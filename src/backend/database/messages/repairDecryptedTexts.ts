import { readableText } from '../../../../platform/mail/mime/textOfHtml';
import type { Store } from '../Store';

/** Stored as the text of a letter that could not be decrypted. */
const SEALED = 'Сообщение зашифровано';

const REPEATED = `SELECT messageId FROM Preview WHERE messageId > '' GROUP BY messageId HAVING count(*) > 1`;

/**
 * Restores letter texts that earlier versions have overwritten. `Message` still has the right ones.
 *
 * - A decrypted text was stored for all letters with the same Message-ID. A forger could choose that Message-ID, and an answer to
 *   the forged letter would quote the secret text.
 * - Letters that were sent encrypted but stored unencrypted lost their text when they were opened without a key.
 */
export function repairDecryptedTexts(store: Store): void {
  // With `Message` first in the join, each letter is found by its id. The other way round, SQLite could sort all texts in memory.
  const letters = store.rows<{ id: number; source: number }>(
    `SELECT letter.id, source.rowid AS source
     FROM Message AS source CROSS JOIN Preview AS letter ON letter.id = source.previewId
     WHERE letter.isEncrypted = 0 AND coalesce(source.decryptedContentPath, '') = ''
       AND ((letter.decryptStatus = 1 AND letter.messageId IN (${REPEATED}))
         OR letter.htmlBody = @SEALED)
       AND CAST(source.decryptedContent AS TEXT) NOT IN (@SEALED, letter.htmlBody)`,
    { SEALED },
  );
  for (const { id, source } of letters) {
    const { html } = store.row<{ html: string }>(
      'SELECT CAST(decryptedContent AS TEXT) AS html FROM Message WHERE rowid = ?',
      source,
    )!;
    store.run(
      `UPDATE Preview SET htmlBody = @html, plainText = @text, decryptStatus = 0,
         containAttachments = (SELECT count(*) FROM Attachment WHERE previewId = @id AND coalesce(contentId, '') = '')
       WHERE id = @id`,
      { id, html, text: readableText(html) },
    );
  }
}
