/** A row of the table `Folder`. */
export interface MailFolder {
  readonly id: number;
  /** The path on the server, in modified UTF-7. */
  readonly name: string | null;
  readonly decodedName: string | null;
  /** Sum of `FolderFlag` bits. */
  readonly flags: number | null;
  readonly accountId: number;
  /** 1 for a folder that exists only on this computer, not on the mail server. */
  readonly local: number | null;
}

/** Kinds of a mail folder. Each name stands for the bit of the same name in `FolderFlag`. */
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

/** A folder with a special purpose, such as Drafts or Trash. The account stores it under its name in `mailDefaultFolders`. */
export interface SpecialFolderInfo {
  /** The `FolderFlag` bit for this purpose. */
  readonly flag: number;
  readonly name: string;
  readonly required: boolean;
  readonly enabled: boolean;
  readonly changed: boolean;
  readonly location: 'server' | 'local';
}
