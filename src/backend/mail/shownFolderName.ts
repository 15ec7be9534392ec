import { decodeFolderPath } from '../../../platform/mail/imap/folderPath';
import { translateFolderNameToRu } from '../../shared/mail/mailFolders';

/** What the user calls the folder with this path of a server. */
export const shownFolderName = (path: string): string => translateFolderNameToRu(decodeFolderPath(path));
