import { readableText } from '../../../../platform/mail/mime/textOfHtml';
import type { Store } from '../Store';

/** Stands in place of a text that could not be had. */
const SEALED = 'Сообщение зашифровано';

const REPEATED = `SELECT messageId FROM Preview WHERE messageId > '' GROUP BY messageId HAVING count(*) > 1`;

/**
 * Earlier versions noted what an encrypted letter says with all those of its Message-ID, which a forger chooses: who answered his
 * letter would have sent him that text. And what somebody had sent encrypted, and kept openly, lost its text when he looked at it, or
 * at its server's copy, without a key. Beside their sources they had kept each letter's own.
 */
export function giveOwnTexts(store: Store): void {
  // The sources come first: they have no index yet, and for a search among them the database would put all texts into the memory.
  const letters = store.rows<{ id: number; source: number }>(
    `SELECT letter.id, source.rowid AS source
     FROM Message AS source CROSS JOIN Preview AS letter ON letter.id = source.previewId
     WHERE letter.isEncrypted = 0 AND coalesce(source.decryptedContentPath, '') = ''
       AND ((letter.decryptStatus = 1 AND letter.messageId IN (${REPEATED}))
         OR letter.htmlBody = @SEALED)
       AND CAST(source.decryptedContent AS TEXT) NOT IN (@SEALED, letter.htmlBody)`,
    { SEALED },
  );
  store.transaction(() => {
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
  });
}
