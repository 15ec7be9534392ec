import type { MailFolderEntry } from '../../../store/mail/messagesState';

interface NestedFolder {
  readonly folder: MailFolderEntry;
  /** Name without the name of the parent folder. */
  readonly title: string;
  /** Number of parent folders. */
  readonly level: number;
}

/** Servers separate the name of a folder from that of its parent with one of these characters: "Work/Invoices". */
const DELIMITERS = ['/', '.', '\\', '|'];

/** Nests folders by their names: "A/B" is a child of "A" if it follows "A" or another child of "A" in the list. */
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
