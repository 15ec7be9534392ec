/** What is done by itself with the letters of a mail account, as its lists in `otherParams` keep it. */

export interface NamedAddress {
  readonly name?: string;
  readonly email: string;
}

/** One rule for incoming letters; the list's order is the order in which rules run. */
export interface MailProcessingRule {
  readonly id: string;
  readonly enable: boolean;
  readonly name: string;
  /** The rule failed lately and the user has not seen it yet. */
  readonly error?: boolean;
  /** One condition is enough; otherwise all must hold. */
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
  /** Absent counts as "contain". */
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
  /** No later rule runs on a letter that this one matched. */
  readonly finishProcessing?: boolean;
  readonly applyToExisting?: boolean;
}

/** What a rule can do with a letter: the boolean fields of `RuleAction`. `applyToExisting` only tells with which letters. */
export type RuleActionName = Exclude<
  {
    [Field in keyof RuleAction]-?: NonNullable<RuleAction[Field]> extends boolean ? Field : never;
  }[keyof RuleAction],
  'applyToExisting'
>;

/** One automatic mailing: the files of watched folders go out as attachments. */
export interface MailingSettings {
  readonly id: string;
  readonly enable: boolean;
  readonly name: string;
  readonly foldersPaths: readonly { readonly value: string }[];
  /** May hold "[filename]", "[date]" and "[datetime]", as the text may. */
  readonly subject: string;
  readonly recipients: readonly NamedAddress[];
  readonly messageText: string;
  /** "default" for none. */
  readonly messageTextSignId: string;
  readonly enableDeliveryReport: boolean;
  readonly enableReadReport: boolean;
  readonly sentFileActions: 'delete' | 'move';
  readonly folderPathForProcessed: string;
  readonly errorFileActions: 'leave' | 'move' | 'delete';
  readonly folderPathForErrors: string;
  readonly error: boolean;
}
