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
  /** Errors of attachments that could not be read. The letter is built without them. */
  readonly errorMsgs: readonly ErrorMsg[];
}

/**
 * Builds a letter from what the user has written, without its Bcc recipients. If `folder` is given, attached files are copied
 * there first, so that changes to them cannot make the signed, sent and stored letter differ.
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

/** Throws if a file cannot be read. Its content is read later, piece by piece, as it may be too large for memory. */
async function expectReadable(path: string): Promise<void> {
  const file = await open(path);
  try {
    // Opening a folder succeeds, only reading it fails.
    await file.read(Buffer.alloc(1), 0, 1, 0);
  } finally {
    await file.close();
  }
}

/** Returns the Message-ID with all characters encoded that a header cannot contain, such as those of the computer's name. */
export const encodedMessageId = ({ Message_ID }: MailMessage): string =>
  bareMessageId(Message_ID ?? '').replace(/[^!-~]+/g, encodeURIComponent);

function headerFor(message: MailMessage, account: MailAccountProfile): NewHeader {
  const email = account.email ?? '';
  const isBare = !account.name || BARE_FROM_SMTP_HOSTS.includes(account.smtpServer ?? '');
  return {
    // Whole seconds: the Date header has no milliseconds, and the stored date must match it.
    date: new Date(Math.floor(Date.now() / 1000) * 1000),
    sender: email,
    from: isBare ? email : `${account.name} <${email}>`,
    to: nonEmptyAddresses(message.To),
    cc: nonEmptyAddresses(message.Cc),
    subject: message.Subject ?? '',
    userAgent: 'Quorvex ZODE 3',
    replyTo: [email],
    inReplyTo: idsIn([message.In_Reply_To]),
    references: idsIn(message.References),
    messageID: encodedMessageId(message) || newMessageId(email),
    extraHeaders: {
      'Return-Path': email,
      ...(message.enableReadReport && { 'Disposition-Notification-To': `<${email}>` }),
    },
  };
}

/** Removes empty addresses: the store returns one for a draft without recipients. */
export const nonEmptyAddresses = (addresses: readonly string[] = []): string[] =>
  addresses.filter((address) => address.trim());

const idsIn = (texts: readonly (string | null)[]): string[] =>
  texts.map((text) => bareMessageId(text ?? '')).filter(Boolean);
