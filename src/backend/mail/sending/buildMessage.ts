import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, open } from 'node:fs/promises';
import { join } from 'node:path';
import {
  newMessageId,
  type NewAttachment,
  type NewHeader,
  type NewMessage,
} from '../../../../platform/mail/mime/composeMessage';
import { bareMessageId } from '../../../../platform/mail/mime/messageId';
import { BARE_FROM_SMTP_HOSTS } from '../../../constants/bareFromSmtpHosts';
import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { MailMessage } from '../../../types/mailMessage';
import type { MessageAttachmentInput } from '../../../types/mailRequests';
import { asErrorMsg } from '../../failure';
import { expectUnchanged } from '../../files';
import { extractDataUrlImages } from './extractDataUrlImages';

export interface BuildResult {
  readonly buildedMessage: NewMessage;
  /** Attachments that could not be read: the letter is without them. */
  readonly errorMsgs: readonly ErrorMsg[];
}

/**
 * Makes a letter out of what the user has written. Of `Bcc` it says nothing. Of a letter that goes out, the folder takes copies of
 * the attached files: what is signed, sent and stored is the same, whatever is written into them meanwhile.
 */
export async function buildMessage(
  message: MailMessage,
  account: MailAccountProfile,
  attaches: readonly MessageAttachmentInput[] = [],
  folder?: string,
): Promise<BuildResult> {
  const errorMsgs: ErrorMsg[] = [];
  const parts: NewAttachment[] = [];
  for (const attachment of attaches)
    try {
      parts.push(await toPart(attachment, folder));
    } catch (error) {
      const title = `Не удалось получить вложение ${attachment.name}`;
      errorMsgs.push(asErrorMsg(error, 'buildMessage', { title }));
    }
  const { html, pictures } = extractDataUrlImages(message.content ?? '');
  const buildedMessage = {
    header: headerFor(message, account),
    htmlBody: html || undefined,
    textBody: message.preview || undefined,
    attachments: parts.filter(({ contentID }) => !contentID),
    relatedAttachments: [...parts.filter(({ contentID }) => contentID), ...pictures],
  };
  return { buildedMessage, errorMsgs };
}

const CHANGED = 'Файл изменился после прикрепления, прикрепите его снова';

async function toPart(
  { name, content, path, attached, contentId }: MessageAttachmentInput,
  folder: string | undefined,
): Promise<NewAttachment> {
  const part = { filename: name, contentID: contentId || undefined };
  if (content || !path) return { ...part, content: Buffer.from(content ?? '', 'base64') };
  if (attached) await expectUnchanged(attached, CHANGED);
  await expectReadable(path);
  if (!folder) return { ...part, file: path };
  const file = join(folder, randomUUID());
  await copyFile(path, file, constants.COPYFILE_FICLONE);
  if (attached) await expectUnchanged(attached, CHANGED);
  return { ...part, file };
}

/** The file itself is read when the letter is written: it may be larger than the memory should be. */
async function expectReadable(path: string): Promise<void> {
  const file = await open(path);
  try {
    // A folder can be opened, and fails only when it is read.
    await file.read(Buffer.alloc(1), 0, 1, 0);
  } finally {
    await file.close();
  }
}

/** It ends in the name of the computer, which may have letters that a header cannot carry. */
export const messageIdOf = ({ Message_ID }: MailMessage): string =>
  bareMessageId(Message_ID ?? '').replace(/[^!-~]+/g, encodeURIComponent);

function headerFor(message: MailMessage, account: MailAccountProfile): NewHeader {
  const email = account.email ?? '';
  const isBare = !account.name || BARE_FROM_SMTP_HOSTS.includes(account.smtpServer ?? '');
  return {
    // Letters name whole seconds.
    date: new Date(Math.floor(Date.now() / 1000) * 1000),
    sender: email,
    from: isBare ? email : `${account.name} <${email}>`,
    to: filledIn(message.To),
    cc: filledIn(message.Cc),
    subject: message.Subject ?? '',
    userAgent: 'Quorvex ZODE 3',
    replyTo: [email],
    inReplyTo: idsIn([message.In_Reply_To]),
    references: idsIn(message.References),
    messageID: messageIdOf(message) || newMessageId(email),
    extraHeaders: {
      'Return-Path': email,
      ...(message.enableReadReport && { 'Disposition-Notification-To': `<${email}>` }),
    },
  };
}

/** A draft without recipients comes back from the store with one that is empty. */
export const filledIn = (addresses: readonly string[] = []): string[] =>
  addresses.filter((address) => address.trim());

const idsIn = (texts: readonly (string | null)[]): string[] =>
  texts.map((text) => bareMessageId(text ?? '')).filter(Boolean);
