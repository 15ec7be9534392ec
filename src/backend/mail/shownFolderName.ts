import { decodeFolderPath } from '../../../platform/mail/imap/folderPath';
import { translateFolderNameToRu } from '../../shared/mail/mailFolders';

/** The name that the user sees for a folder, by its path on the server. */
export const shownFolderName = (path: string): string => translateFolderNameToRu(decodeFolderPath(path));
