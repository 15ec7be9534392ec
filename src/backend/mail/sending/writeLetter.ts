import { composeMessage, type NewMessage } from '../../../../platform/mail/mime/composeMessage';
import { wholeOf, type LetterSource } from '../../../../platform/mail/mime/LetterSource';
import { unwrapSmime } from '../../../../platform/mail/smime/unwrapSmime';
import { encryptMessage, signMessage } from '../../../../platform/mail/smime/protectMessage';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { SendMessageParams } from '../../../types/mailRequests';
import { asErrorMsg } from '../../failure';
import { buildMessage } from './buildMessage';
import { chooseCertificates, type ChosenCertificates } from './certificates';

interface HiddenCopy {
  readonly recipient: string;
  /** Encrypts the letter for this recipient. Called for one copy at a time, as thousands at once would fill memory or disk. */
  readonly write: (folder: string) => Promise<LetterSource>;
}

const NOTHING: LetterSource = { content: Buffer.from('\r\n') };

/** A letter that is ready to be sent or stored. */
export interface WrittenLetter {
  readonly params: SendMessageParams;
  readonly account: MailAccountProfile;
  readonly message: NewMessage;
  /** The bytes of the letter, signed and encrypted as asked. */
  readonly source: LetterSource;
  /**
   * Separate copies for the Bcc recipients of an encrypted letter. An encrypted letter names the certificates of all its
   * recipients, so a common copy would reveal the Bcc recipients to the others.
   */
  readonly hiddenCopies: readonly HiddenCopy[];
  readonly isSignatureRight: boolean;
}

/**
 * Builds, signs and encrypts a letter for sending. Rejects with an `ErrorMsg`, or a list of them. `isAutomatic` adds the header
 * `Auto-Submitted` (RFC 3834), so that no program answers the letter.
 */
export async function writeLetter(
  params: SendMessageParams,
  account: MailAccountProfile,
  isAutomatic: boolean,
  folder: string,
): Promise<WrittenLetter> {
  const { buildedMessage, errorMsgs: unread } = await buildMessage(
    params.message,
    account,
    params.attaches,
    folder,
  );
  const errorMsgs = [...unread];
  const certificates = await chooseCertificates(params, account, errorMsgs);
  if (errorMsgs.length > 0) throw errorMsgs;
  const message = isAutomatic ? markAsAutomatic(buildedMessage) : buildedMessage;
  try {
    return { params, account, message, ...(await protect(message, certificates, folder)) };
  } catch (error) {
    throw asErrorMsg(error, '', { title: 'Не удалось подписать или зашифровать сообщение' });
  }
}

function markAsAutomatic(message: NewMessage): NewMessage {
  const { header } = message;
  const kind = header.inReplyTo.length > 0 ? 'auto-replied' : 'auto-generated';
  return {
    ...message,
    header: { ...header, extraHeaders: { ...header.extraHeaders, 'Auto-Submitted': kind } },
  };
}

async function protect(
  message: NewMessage,
  { signer, recipients, hidden, policy }: ChosenCertificates,
  folder: string,
): Promise<Pick<WrittenLetter, 'source' | 'hiddenCopies' | 'isSignatureRight'>> {
  const plain = await composeMessage(message, folder);
  const signed = signer ? await signMessage(plain, signer, folder) : plain;
  // Check the signature before encryption: the sender may have no key to decrypt the letter.
  const isSignatureRight =
    signer !== undefined && (await unwrapSmime(await wholeOf(signed), folder)).protection.verifyResult;
  const source = recipients.length > 0 ? await encryptMessage(signed, recipients, policy, folder) : signed;
  const hiddenCopies: HiddenCopy[] = [];
  for (const { recipient, certificates } of hidden) {
    const encryptFor = (letter: LetterSource, place: string) =>
      encryptMessage(letter, certificates, policy, place);
    // Try each certificate now: if one cannot be used, the letter must go to nobody.
    await encryptFor(NOTHING, folder);
    hiddenCopies.push({ recipient, write: (place) => encryptFor(signed, place) });
  }
  return { source, hiddenCopies, isSignatureRight };
}
