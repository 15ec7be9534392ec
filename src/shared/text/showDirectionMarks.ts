/**
 * Replaces invisible characters that reverse the text after them, so that the user sees them: "договор\u202Efdp.exe" would look
 * like "договорexe.pdf". Use this for all text from outside; for file names, use the component `FileName`.
 */
export const showDirectionMarks = (text: string): string =>
  text.replace(/[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g, '\uFFFD');
