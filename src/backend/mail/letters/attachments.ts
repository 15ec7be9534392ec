import type { Attachment } from '../../../../platform/mail/mime/readMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { StoredAttachment } from '../../../types/messageAttachment';
import { notYet } from '../notYet';

/**
 * Stores the attachments of a letter that are not stored yet, and how many there are. Those that came out of an encrypted
 * letter (`isDecrypted`) are never written to a file. Gives the failures.
 */
export const saveMessageAttachments = (
  _previewId: number,
  _attachments: readonly Attachment[],
  _isDecrypted: boolean,
  _htmlInlineAttachments: readonly Attachment[],
): Promise<readonly ErrorMsg[]> => notYet('saveMessageAttachments');

/** The attachments of a letter with their contents, read again from the letter itself when one has lost its own. */
export const getAttachments = (_previewId: number): Promise<StoredAttachment[]> => notYet('getAttachments');
