/**
 * Signs that turn the text after them around, unseen: "договор\u202Efdp.exe" would look like "договорexe.pdf". In the place
 * of each stands one that is seen. For whatever comes from outside and is shown as text; a file's name is a `FileName`.
 */
export const showDirectionMarks = (text: string): string =>
  text.replace(/[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g, '\uFFFD');
