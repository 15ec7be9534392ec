import { FolderFlag } from '../../constants';

/** Folders whose letters the list of all mail leaves out. */
export const FOLDERS_LEFT_OUT =
  FolderFlag.FolderFlagSentMail |
  FolderFlag.FolderFlagTrash |
  FolderFlag.FolderFlagDrafts |
  FolderFlag.FolderFlagSpam;

/**
 * The column behind a sort key of the interface. With "asc" or "desc" it names the index of a sorted list:
 * "preview_by_subject_desc".
 */
export function orderFieldKeyToName(key?: string): 'subject' | 'from' | 'date' {
  if (key === 'subjectDataKey') return 'subject';
  return key === 'contactNameDataKey' ? 'from' : 'date';
}
