/** Rules for incoming letters, and automatic mailings. Both are stored in the column `otherParams` of a mail account. */

export interface NamedAddress {
  readonly name?: string;
  readonly email: string;
}

/** A rule for incoming letters. Rules run in the order of the list. */
export interface MailProcessingRule {
  readonly id: string;
  readonly enable: boolean;
  readonly name: string;
  /** The rule has failed, and the user has not seen the failure yet. */
  readonly error?: boolean;
  /** True if one matching condition is enough, false if all of them must match. */
  readonly isAtLeastOne?: boolean;
  readonly conditions: readonly RuleCondition[];
  readonly action: RuleAction;
}

export interface RuleCondition {
  readonly type:
    | 'default'
    | 'sender'
    | 'reciever'
    | 'subject'
    | 'content'
    | 'attachment'
    | 'date'
    | 'size'
    | 'status'
    | 'allIncoming';
  /** Defaults to "contain". */
  readonly matchSeverity?: 'contain' | 'not contain' | '==' | '!=' | '>' | '<';
  readonly value: string;
  readonly contacts: readonly NamedAddress[];
  readonly status?: 'signed' | 'encrypted' | 'containsAttachment';
}

export interface RuleAction {
  readonly moveTo?: boolean;
  readonly moveToFolderId?: number;
  readonly autoReply?: boolean;
  readonly autoReplyMessage?: string;
  readonly autoReplySignId?: string;
  readonly saveAttachments?: boolean;
  readonly saveAttachmentsPath?: string;
  readonly markAsRead?: boolean;
  readonly autoForward?: boolean;
  readonly autoForwardRecipients?: readonly NamedAddress[];
  /** Skips the remaining rules for letters that match this one. */
  readonly finishProcessing?: boolean;
  readonly applyToExisting?: boolean;
}

/** Names of the actions: the boolean properties of `RuleAction`, except `applyToExisting`, which only selects the letters. */
export type RuleActionName = Exclude<
  {
    [Field in keyof RuleAction]-?: NonNullable<RuleAction[Field]> extends boolean ? Field : never;
  }[keyof RuleAction],
  'applyToExisting'
>;

/** An automatic mailing: files from watched folders are sent as attachments. */
export interface MailingSettings {
  readonly id: string;
  readonly enable: boolean;
  readonly name: string;
  readonly foldersPaths: readonly { readonly value: string }[];
  /** May contain the placeholders "[filename]", "[date]" and "[datetime]", like `messageText`. */
  readonly subject: string;
  readonly recipients: readonly NamedAddress[];
  readonly messageText: string;
  /** Id of the mail signature. Here, "default" means no signature, not the default one of the account. */
  readonly messageTextSignId: string;
  readonly enableDeliveryReport: boolean;
  readonly enableReadReport: boolean;
  readonly sentFileActions: 'delete' | 'move';
  readonly folderPathForProcessed: string;
  readonly errorFileActions: 'leave' | 'move' | 'delete';
  readonly folderPathForErrors: string;
  readonly error: boolean;
}
