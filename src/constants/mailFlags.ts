/** Bits of a letter's flags, stored as their sum. */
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

/** Bits of a mail folder's flags, stored as their sum. */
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
  // Second names of three bits, and all bits that tell a folder's kind.
  FolderFlagAll: 128,
  FolderFlagJunk: 1024,
  FolderFlagFlagged: 64,
  FolderFlagFolderTypeMask: 8176,
} as const;

/** The flags of the folders that each account has for one purpose, by their names: a new folder's path is its name. */
export const SPECIAL_FOLDERS = {
  Sent: FolderFlag.FolderFlagSentMail,
  Archive: FolderFlag.FolderFlagArchive,
  Drafts: FolderFlag.FolderFlagDrafts,
  Flagged: FolderFlag.FolderFlagFlagged,
  Junk: FolderFlag.FolderFlagJunk,
  Trash: FolderFlag.FolderFlagTrash,
} as const;

/** The kinds of folders whose letters "Все входящие" leaves out. */
export const NOT_IN_ALL_MAIL =
  FolderFlag.FolderFlagSentMail |
  FolderFlag.FolderFlagTrash |
  FolderFlag.FolderFlagDrafts |
  FolderFlag.FolderFlagSpam;

/** The lists that no server folder stands behind; chosen with folder id 0. */
export const FolderSubtype = { allMail: 0, localMail: 1, reports: 2 } as const;
export type FolderSubtype = (typeof FolderSubtype)[keyof typeof FolderSubtype];
