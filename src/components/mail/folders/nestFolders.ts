import type { MailFolderEntry } from '../../../store/mail/messagesState';

interface NestedFolder {
  readonly folder: MailFolderEntry;
  /** What its name adds to that of the folder around it. */
  readonly title: string;
  /** How many folders it stands in. */
  readonly level: number;
}

/** Servers name a folder after the one around it, with one of these signs between. */
const DELIMITERS = ['/', '.', '\\', '|'];

/** Folders whose outer folder stands right above them, alone or with others inside it, are shown inside that one. */
export function nestFolders(folders: readonly MailFolderEntry[]): readonly NestedFolder[] {
  const around: string[] = [];
  return folders.map((folder) => {
    const name = folder.decodedName ?? '';
    const isInside = (outer: string): boolean =>
      name.startsWith(outer) && DELIMITERS.includes(name.charAt(outer.length));
    while (around.length > 0 && !isInside(around.at(-1)!)) around.pop();
    const outer = around.at(-1);
    const level = around.length;
    around.push(name);
    return { folder, level, title: outer === undefined ? name : name.slice(outer.length + 1) };
  });
}
