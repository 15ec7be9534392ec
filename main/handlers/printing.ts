/*
 * Opens things to be printed as a PDF preview. Documents and signature sheets arrive as finished
 * bytes and go straight to `showPreview`, while letters are first laid out as HTML and turned into
 * a PDF by the shell. Each handler runs inside `reporting`, which gets the title and labels for a
 * failure.
 */
import { pagesOfLetters } from '../../src/backend/print/pagesOfLetters';
import { showPreview } from '../../src/backend/print/showPreview';
import { reporting } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { Handlers, PrintRequests } from '../../src/types/messages';
import type { Application } from '../Application';

const DOCUMENTS = { service: SECTION.documents, operation: 'Печать' };
const MAIL = { service: SECTION.mail, operation: 'Печать' };

export function printHandlers(app: Application): Handlers<PrintRequests> {
  const { shell } = app;
  const title = 'Ошибка при открытии PDF файла';

  return {
    // A request without bytes falls back to an empty array, so `showPreview` gets an array even
    // then.
    printDocument: ({ arrayBuffer = new Uint8Array() }) =>
      reporting({ functionName: 'printDocument', title, ...DOCUMENTS }, () =>
        showPreview(shell, arrayBuffer),
      ),

    printMailSign: (bytes) =>
      reporting({ functionName: 'printMailSign', title, ...MAIL }, () => showPreview(shell, bytes)),

    printMail: (letters) =>
      reporting({ functionName: 'printMail', title: 'Ошибка при открытии PDF-файла', ...MAIL }, async () => {
        // The header is the subject of the first letter, even when several are printed. With an
        // empty list or an empty subject it is a single space.
        const bytes = await shell.printToPdf({
          html: pagesOfLetters(letters),
          header: letters[0]?.subject || ' ',
          footer: 'Распечатано в программе Кворвекс ГОСТ 3',
        });
        await showPreview(shell, bytes);
      }),
  };
}
