/** A row of the table `Folder`. */
export interface MailFolder {
  readonly id: number;
  /** The path exactly as the server names it, in modified UTF-7. */
  readonly name: string | null;
  readonly decodedName: string | null;
  /** Sum of `FolderFlag` bits. */
  readonly flags: number | null;
  readonly accountId: number;
  /** 1 for a folder that exists only in the store. */
  readonly local: number | null;
}

/** Kinds of folders by which the store is asked; a switch that is set adds its `FolderFlag` bit. */
export type FolderKinds = Partial<
  Record<
    | 'Marked'
    | 'Unmarked'
    | 'NoSelect'
    | 'NoInferiors'
    | 'Inbox'
    | 'SentMail'
    | 'Starred'
    | 'AllMail'
    | 'Trash'
    | 'Drafts'
    | 'Spam'
    | 'Important'
    | 'Archive'
    | 'Flagged',
    boolean
  >
>;

/** An account's folder for one purpose, kept under its name in `mailDefaultFolders` of the account. */
export interface SpecialFolderInfo {
  /** The `FolderFlag` bit of the purpose. */
  readonly flag: number;
  readonly name: string;
  readonly required: boolean;
  readonly enabled: boolean;
  readonly changed: boolean;
  readonly location: 'server' | 'local';
}
