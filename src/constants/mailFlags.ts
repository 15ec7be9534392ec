/** Bit flags of a letter. The database stores their sum. */
export const MessageFlag = {
  MessageFlagNone: 0,
  MessageFlagSeen: 1,
  MessageFlagAnswered: 2,
  MessageFlagFlagged: 4,
  MessageFlagDeleted: 8,
  MessageFlagDraft: 16,
  MessageFlagMDNSent: 32,
  MessageFlagForwarded: 64,
  MessageFlagSubmitPending: 128,
  MessageFlagSubmitted: 256,
} as const;

/** Bit flags of a mail folder. The database stores their sum. */
export const FolderFlag = {
  FolderFlagNone: 0,
  FolderFlagMarked: 1,
  FolderFlagUnmarked: 2,
  FolderFlagNoSelect: 4,
  FolderFlagNoInferiors: 8,
  FolderFlagInbox: 16,
  FolderFlagSentMail: 32,
  FolderFlagStarred: 64,
  FolderFlagAllMail: 128,
  FolderFlagTrash: 256,
  FolderFlagDrafts: 512,
  FolderFlagSpam: 1024,
  FolderFlagImportant: 2048,
  FolderFlagArchive: 4096,
  // Other names of AllMail, Spam and Starred, as in IMAP, and a mask of all flags that tell the kind of a folder.
  FolderFlagAll: 128,
  FolderFlagJunk: 1024,
  FolderFlagFlagged: 64,
  FolderFlagFolderTypeMask: 8176,
} as const;

/** Mail folders with a special purpose, and their flags. If such a folder has to be created, its name here becomes its path. */
export const SPECIAL_FOLDERS = {
  Sent: FolderFlag.FolderFlagSentMail,
  Archive: FolderFlag.FolderFlagArchive,
  Drafts: FolderFlag.FolderFlagDrafts,
  Flagged: FolderFlag.FolderFlagFlagged,
  Junk: FolderFlag.FolderFlagJunk,
  Trash: FolderFlag.FolderFlagTrash,
} as const;

/** Kinds of folders whose letters are not in the list of all incoming mail ("Все входящие"). */
export const NOT_IN_ALL_MAIL =
  FolderFlag.FolderFlagSentMail |
  FolderFlag.FolderFlagTrash |
  FolderFlag.FolderFlagDrafts |
  FolderFlag.FolderFlagSpam;

/** Lists of letters that are not folders on a mail server. When one of them is selected, the folder id is 0. */
export const FolderSubtype = { allMail: 0, localMail: 1, reports: 2 } as const;
export type FolderSubtype = (typeof FolderSubtype)[keyof typeof FolderSubtype];
