import { readableText } from '../../../../platform/mail/mime/textOfHtml';
import type { Store } from '../Store';

/**
 * Earlier versions noted what an encrypted letter says with all those of its Message-ID, which a forger chooses: who answered his
 * letter would have sent him that text. Beside their sources they had kept each letter's own.
 */
export function giveOwnTexts(store: Store): void {
  const letters = store.rows<{ id: number; html: string }>(
    `SELECT letter.id, CAST(source.decryptedContent AS TEXT) AS html
     FROM (SELECT messageId FROM Preview WHERE messageId > '' GROUP BY messageId HAVING count(*) > 1) AS repeated
     CROSS JOIN Preview AS letter ON letter.messageId = repeated.messageId
     JOIN Message AS source ON source.previewId = letter.id
     WHERE letter.isEncrypted = 0 AND letter.decryptStatus = 1 AND CAST(source.decryptedContent AS TEXT) <> letter.htmlBody
       AND coalesce(source.decryptedContentPath, '') = ''`,
  );
  store.transaction(() => {
    for (const { id, html } of letters)
      store.run(
        `UPDATE Preview SET htmlBody = @html, plainText = @text, decryptStatus = 0,
           containAttachments = (SELECT count(*) FROM Attachment WHERE previewId = @id AND coalesce(contentId, '') = '')
         WHERE id = @id`,
        { id, html, text: readableText(html) },
      );
  });
}
