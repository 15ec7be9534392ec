import { factsDiffer } from '../../../shared/files/factsDiffer';
import { groupByKey } from '../../../shared/lists';
import { withoutDraftProxy } from '../../withoutDraftProxy';
import { reducerOf as by } from '../../reducerOf';
import type { MailMessage } from '../../../types/mailMessage';
import type { PkiItem } from '../../../types/pkiItem';
import type { AttachedFile, ChosenSign, MessageDraft, MessagesState } from '../messagesState';

type State = MessagesState;

/** `index` is the key of the letter's tab. */
interface OfDraft {
  readonly index: string;
}

const changingDraft = <Payload extends OfDraft>(
  change: (draft: MessageDraft, payload: Payload) => Partial<MessageDraft>,
) =>
  by((state: State, payload: Payload) => {
    const draft = state.messageDrafts[payload.index];
    if (draft) state.messageDrafts[payload.index] = { ...draft, ...change(draft, payload) };
  });

const changingMessage = <Payload extends OfDraft>(
  change: (payload: Payload, message: MailMessage) => Partial<MailMessage>,
) =>
  changingDraft<Payload>(({ message }, payload) => ({
    message: { ...message, ...change(payload, message) },
  }));

export type RecipientField = 'To' | 'Cc' | 'Bcc';

export interface EmailsChange extends OfDraft {
  readonly type: RecipientField;
  readonly action: 'add' | 'change' | 'remove';
  /** An address, or a name and the address in angle brackets. */
  readonly email: string;
  /** The recipient that `email` replaces; only for `change`. */
  readonly entry?: string;
}

type ManyEmails = Pick<EmailsChange, 'index' | 'type'> & { readonly emails: readonly string[] };

const addressIn = (entry: string): string => (/<([^<>]*)>\s*$/.exec(entry)?.[1] ?? entry).toLowerCase();

/**
 * Applies a change to a list of recipients without listing an address twice. The recipient who is already listed with the address
 * stays, because that entry may name one of several people who share it.
 */
function changedEmails(list: readonly string[], { action, email, entry }: EmailsChange): readonly string[] {
  const has = (one: string): boolean => addressIn(one) === addressIn(email);
  switch (action) {
    case 'add':
      return list.some(has) ? list : [...list, email];
    case 'change': {
      const isKnown = list.some((one) => one !== entry && has(one));
      return list.flatMap((one) => (one === entry ? (isKnown ? [] : email) : one));
    }
    case 'remove':
      return list.filter((one) => (list.includes(email) ? one !== email : !has(one)));
  }
}

/**
 * Compares path, time and content as well, because different files can have the same name and size, and a file can change under
 * the same path.
 */
const sameFile = (a: AttachedFile, b: AttachedFile): boolean =>
  a.name === b.name &&
  a.size === b.size &&
  a.path === b.path &&
  !factsDiffer({ ...a, path: '' }, { ...b, path: '' }, ['mtime']) &&
  a.contentId === b.contentId &&
  (Boolean(a.path) || a.content === b.content);

/** Key of files that may be equal, so that thousands of files need not all be compared with each other. */
const placeOf = ({ path, name }: AttachedFile): string => `${path}\n${name}`;

/** Reducers for letters being written. The code that opens, saves and sends letters is in the other files of this folder. */
export const draftReducers = {
  saveMessageDraft: by((state: State, { index, draft }: OfDraft & { readonly draft: MessageDraft }) => {
    state.messageDrafts[index] = draft;
  }),
  changeSendSigned: changingDraft<OfDraft & { readonly value: boolean }>((_, { value }) => ({ sign: value })),
  changeSendEncrypted: changingDraft<OfDraft & { readonly value: boolean }>((_, { value }) => ({
    encrypt: value,
  })),
  changeDeliveryReportStatus: changingMessage<OfDraft & { readonly value: boolean }>(({ value }) => ({
    enableDeliveryReport: value,
  })),
  changeReadReportStatus: changingMessage<OfDraft & { readonly value: boolean }>(({ value }) => ({
    enableReadReport: value,
  })),
  saveMessageSubject: changingMessage<OfDraft & { readonly subject: string }>(({ subject }) => ({
    Subject: subject,
  })),
  saveMessageText: changingDraft<OfDraft & { readonly text: string; readonly textHtml: string }>(
    ({ message }, { text, textHtml }) => ({
      message: { ...message, preview: text, content: textHtml },
      isTextSeen: true,
    }),
  ),
  saveSeenQuote: changingDraft<OfDraft & { readonly html: string }>((_, { html }) => ({
    resendContent: html,
    isQuoteSeen: true,
  })),
  /** Stores the ids that the database has given to a saved draft, so that the next save replaces it. */
  saveMessageId: changingMessage<
    OfDraft & { readonly messageId?: string; readonly id?: number; readonly folderId?: number }
  >(({ messageId, id, folderId }, message) => ({
    Message_ID: messageId ?? message.Message_ID,
    id: id ?? message.id,
    Folder_ID: folderId ?? message.Folder_ID,
  })),
  /** Changes the account that sends the letter, and the options that depend on it. */
  changeProfileId: changingDraft<
    OfDraft &
      Pick<MailMessage, 'profileId' | 'enableReadReport' | 'enableDeliveryReport'> &
      Pick<MessageDraft, 'sign' | 'encrypt'>
  >(({ message }, { profileId, enableReadReport, enableDeliveryReport, sign, encrypt }) => ({
    message: { ...message, profileId, enableReadReport, enableDeliveryReport },
    sign,
    encrypt,
  })),
  removeMessageDraftGroupName: changingMessage<OfDraft>(() => ({ groupName: [] })),
  addMessageEmails: changingMessage<ManyEmails>(({ type, emails }, message) => ({
    [type]: [...(message[type] ?? []), ...emails],
  })),
  removeMessageEmails: changingMessage<ManyEmails>(({ type, emails }, message) => {
    const gone = new Set(emails);
    return { [type]: message[type]?.filter((entry) => !gone.has(entry)) };
  }),
  /** Replaces a recipient in all fields. Another recipient with the same address stays. */
  replaceRecipient: changingMessage<OfDraft & { readonly entry: string; readonly by: string }>(
    ({ entry, by: chosen }, { To, Cc, Bcc }) => {
      const replaced = (list: readonly string[]): readonly string[] =>
        list.includes(entry) ? [...new Set(list.map((one) => (one === entry ? chosen : one)))] : list;
      return { To: To && replaced(To), Cc: replaced(Cc), Bcc: replaced(Bcc) };
    },
  ),
  changeMessageEmails: changingMessage<EmailsChange>((change, message) => ({
    [change.type]: changedEmails(message[change.type] ?? [], change),
  })),

  setRecipientsCerts: by(
    (
      state: State,
      { index, mail, cert }: OfDraft & { readonly mail: string; readonly cert: readonly PkiItem[] },
    ) => {
      if (cert.length > 0) state.recipientsCerts[index] = { ...state.recipientsCerts[index], [mail]: cert };
    },
  ),
  removeRecipientsCerts: by((state: State, { index, mail }: OfDraft & { readonly mail: string }) => {
    const { [mail]: _, ...others } = state.recipientsCerts[index] ?? {};
    state.recipientsCerts[index] = others;
  }),

  /**
   * Attaches files, each only once. A file that has changed since it was attached replaces its old entry, which could no longer
   * be sent.
   */
  saveAttachedFiles: by(
    (state: State, { index, data }: OfDraft & { readonly data: readonly AttachedFile[] }) => {
      const attached = withoutDraftProxy(state.attachedFiles[index]) ?? [];
      const known = groupByKey(attached, placeOf);
      const added = data.filter((file) => !known.get(placeOf(file))?.some((one) => sameFile(one, file)));
      const newer = groupByKey(added, placeOf);
      const isOutdated = (file: AttachedFile): boolean =>
        Boolean(file.path && !file.content && !file.contentId) &&
        Boolean(newer.get(placeOf(file))?.some(({ contentId }) => !contentId));
      state.attachedFiles[index] = [...attached.filter((file) => !isOutdated(file)), ...added];
    },
  ),
  deleteAttachedFiles: by(
    (
      state: State,
      {
        index,
        fileIndex,
        filePath,
      }: OfDraft & {
        /** Index of the file. "listed" means all files that the user sees beside the letter; pictures in the text stay. */
        readonly fileIndex?: number | 'all' | 'listed';
        readonly filePath?: string;
      },
    ) => {
      const before = fileIndex === 'all' ? [] : (state.attachedFiles[index] ?? []);
      const attached = fileIndex === 'listed' ? before.filter(({ contentId }) => contentId) : before;
      const others = attached.filter((_, place) => place !== fileIndex);
      const byPath = filePath ? others.findIndex(({ path }) => path === filePath) : -1;
      state.attachedFiles[index] = others.filter((_, place) => place !== byPath);
    },
  ),
  countFilesToCome: by((state: State, { index, count }: OfDraft & { readonly count: number }) => {
    if (count > 0) state.filesToCome[index] = count;
    else delete state.filesToCome[index];
  }),
  /** Keeps the temporary copies of files from being deleted, until it is called without `files`. */
  holdFiles: by((state: State, { index, files }: OfDraft & { readonly files?: readonly AttachedFile[] }) => {
    if (files) state.heldFiles[index] = files;
    else delete state.heldFiles[index];
  }),
  /** Without `params`, the letter gets the default mail signature of its account again. */
  changeChoosedSign: by((state: State, { index, params }: OfDraft & { readonly params?: ChosenSign }) => {
    if (params) state.choosedSign[index] = params;
    else delete state.choosedSign[index];
  }),
};

export function forgetDraft(state: State, index: string): void {
  delete state.messageDrafts[index];
  delete state.attachedFiles[index];
  delete state.recipientsCerts[index];
  delete state.choosedSign[index];
}
