import type { Tables } from './table';

/** Columns that filters of letters check, apart from texts. Indexes contain them, so that a filter need not read the letters. */
const SHOWN_BY_FILTERS = [
  'isReport',
  'allFlags',
  'isSigned',
  'isEncrypted',
  'containAttachments',
  'localMessage',
] as const;

export const MAIL_TABLES = {
  MailAccount: {
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      email: 'TEXT',
      login: 'TEXT',
      password: 'TEXT',
      name: 'TEXT',
      photo: 'TEXT',
      syncPeriod: 'INTEGER',
      incomeProtocol: 'TEXT',
      imapServer: 'TEXT',
      imapPort: 'INTEGER',
      imapConnectionType: 'INTEGER',
      smtpServer: 'TEXT',
      smtpPort: 'INTEGER',
      smtpConnectionType: 'INTEGER',
      certificate: 'TEXT',
      addSignInfoToLetters: 'INTEGER',
      addElectronicSign: 'INTEGER',
      emailMatchingForIncoming: 'INTEGER',
      emailMatchingForYours: 'INTEGER',
      encryptOutgoingLetters: 'INTEGER',
      encryptOutgoingForMyself: 'INTEGER',
      inDecryptedForm: 'INTEGER',
      inEncryptedForm: 'INTEGER',
      imagesDisplay: 'INTEGER',
      lettersGrouping: 'INTEGER',
      markAsRead: 'INTEGER',
      newLetterNotification: 'INTEGER',
      sendCancel: 'TEXT',
      noticeDelivery: 'INTEGER',
      noticeRead: 'INTEGER',
      sendNoticeRead: 'TEXT',
      signParams: 'TEXT',
      hideReports: 'INTEGER',
      eraseMailFromServer: 'INTEGER DEFAULT 0',
      otherParams: `TEXT DEFAULT '{}'`,
      inactive: 'INTEGER DEFAULT 0',
      errorCount: 'INTEGER DEFAULT 0',
    },
  },
  MailAccountsSignAttach: {
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      mailAccountId: 'INTEGER REFERENCES "MailAccount" ("id") ON DELETE CASCADE ON UPDATE CASCADE',
      signId: 'TEXT',
      contentType: 'TEXT',
      name: 'TEXT',
      content: 'TEXT',
      size: 'INTEGER',
      contentId: 'TEXT',
    },
  },
  Folder: {
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      name: 'TEXT',
      decodedName: 'TEXT',
      flags: 'INTEGER',
      accountId: 'INTEGER NOT NULL REFERENCES "MailAccount" ("id") ON DELETE CASCADE',
      local: 'INTEGER',
    },
  },
  SyncMessage: {
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      folderId: 'INTEGER NOT NULL REFERENCES "Folder" ("id") ON DELETE CASCADE',
      accountId: 'INTEGER NOT NULL REFERENCES "MailAccount" ("id") ON DELETE CASCADE',
      lastUid: 'INTEGER',
      uidValidity: 'INTEGER',
      modSeq: 'INTEGER',
    },
  },
  Preview: {
    columns: {
      id: 'INTEGER NOT NULL CONSTRAINT "PREVIEW_PK" PRIMARY KEY',
      UID: 'INTEGER',
      popUID: 'TEXT',
      folderId: 'INTEGER NOT NULL',
      accountId: 'INTEGER',
      date: 'DATE',
      sender: 'TEXT',
      subject: 'TEXT',
      from: 'TEXT',
      replyTo: 'TEXT',
      to: 'TEXT',
      cc: 'TEXT',
      bcc: 'TEXT',
      messageId: 'TEXT',
      inReplyTo: 'TEXT',
      plainText: 'TEXT',
      htmlBody: 'TEXT',
      tag: 'INTEGER',
      allFlags: 'INTEGER',
      isSigned: 'BOOLEAN',
      verifyStatus: 'BOOLEAN',
      signerCert: 'TEXT',
      signingTime: 'DATE',
      verifyTime: 'DATE',
      isEncrypted: 'BOOLEAN',
      decryptStatus: 'BOOLEAN',
      containAttachments: 'INTEGER',
      enableDeliveryReport: 'BOOLEAN',
      enableReadReport: 'BOOLEAN',
      recipientsOfDeliveryReport: 'TEXT',
      recipientsOfReadReport: 'TEXT',
      sendReadReceipt: 'BOOLEAN',
      threadId: 'INTEGER',
      attachesInfo: 'TEXT',
      localMessage: 'INTEGER DEFAULT 0',
      isReport: 'INTEGER DEFAULT 0',
    },
    indexes: {
      preview_by_threadid: ['threadId'],
      preview_by_folder_and_uid: ['folderId', 'UID'],
      preview_by_date_asc: ['date ASC'],
      preview_by_date_desc: ['date DESC'],
      preview_by_accid_threadid_messageid_inreplyto: ['accountId', 'threadId', 'messageId', 'inReplyTo'],
      preview_by_messageid: ['messageId'],
      preview_by_subject_asc: ['subject ASC'],
      preview_by_subject_desc: ['subject DESC'],
      preview_by_from_asc: ['from ASC'],
      preview_by_from_desc: ['from DESC'],
      preview_by_to_asc: ['to ASC'],
      preview_by_to_desc: ['to DESC'],
      preview_by_folder_if_unread: { columns: ['folderId', 'isReport'], where: 'allFlags & 1 = 0' },
      // Counts, lists and filters read only these indexes until they know which letters to show.
      preview_by_date_and_folder: ['date', 'folderId'],
      preview_by_subject_and_folder: ['subject', 'folderId'],
      preview_by_from_and_folder: ['from', 'folderId'],
      preview_by_to_and_folder: ['to', 'folderId'],
      preview_by_folder_and_subject: ['folderId', 'subject'],
      preview_by_folder_and_from: ['folderId', 'from'],
      preview_by_folder_and_to: ['folderId', 'to'],
      preview_by_folder_and_date: ['folderId', 'date', 'accountId', ...SHOWN_BY_FILTERS],
      preview_by_account_and_date: ['accountId', 'date', 'folderId', ...SHOWN_BY_FILTERS],
      preview_by_date_if_local: { columns: ['date', 'folderId'], where: 'localMessage = 1' },
      preview_by_date_if_report: {
        columns: ['accountId', 'date', 'folderId', 'allFlags'],
        where: 'isReport = 1',
      },
      preview_by_account_and_popuid: {
        columns: ['accountId', 'popUID', 'localMessage'],
        where: 'popUID IS NOT NULL',
      },
      // Covering index for the counts of a conversation, so that the texts of its letters are not read.
      preview_by_thread_counts: ['threadId', 'date', 'messageId', 'allFlags', 'localMessage', 'folderId'],
    },
  },
  /** Letters that were added, changed or deleted since the last update of the search index. */
  PreviewTextChanges: { columns: { previewId: 'INTEGER NOT NULL PRIMARY KEY' } },
  /** Superfluous copies of letters, which lists across folders leave out: see `lists/repeated.ts`. */
  RepeatedPreview: {
    columns: { previewId: 'INTEGER NOT NULL PRIMARY KEY REFERENCES "Preview" ("id") ON DELETE CASCADE' },
  },
  /** Letters whose copy on the server may differ from the stored one: see `messages/unsettledMessages.ts`. */
  UnsettledPreview: {
    columns: {
      previewId: 'INTEGER NOT NULL PRIMARY KEY REFERENCES "Preview" ("id") ON DELETE CASCADE',
      movingTo: 'INTEGER REFERENCES "Folder" ("id") ON DELETE CASCADE',
    },
  },
  /** Flag changes that are not sent to the server yet: see `messages/unsentFlags.ts`. */
  UnsentFlags: {
    columns: {
      previewId: 'INTEGER NOT NULL PRIMARY KEY REFERENCES "Preview" ("id") ON DELETE CASCADE',
      added: 'INTEGER NOT NULL',
      removed: 'INTEGER NOT NULL',
    },
  },
  /** Letters written here that are not uploaded to the server yet: see `messages/unfiledMessages.ts`. */
  UnfiledPreview: {
    columns: {
      previewId: 'INTEGER NOT NULL PRIMARY KEY REFERENCES "Preview" ("id") ON DELETE CASCADE',
      notBefore: 'INTEGER',
    },
  },
  /** Replaced or sent drafts that still have to be deleted on the server: see `messages/replacedDrafts.ts`. */
  ReplacedDraft: {
    columns: {
      folderId: 'INTEGER NOT NULL REFERENCES "Folder" ("id") ON DELETE CASCADE',
      UID: 'INTEGER NOT NULL',
      uidValidity: 'INTEGER NOT NULL',
      messageId: 'TEXT NOT NULL',
      date: 'TEXT',
      previewId: 'INTEGER',
    },
  },
  /** Drafts that are being sent: see `messages/handedOverDrafts.ts`. */
  HandedOverDraft: {
    columns: {
      previewId: 'INTEGER NOT NULL PRIMARY KEY REFERENCES "Preview" ("id") ON DELETE CASCADE',
      isHandedOver: 'INTEGER NOT NULL DEFAULT 1',
    },
  },
  /** Recipients who still have to get their blind copy (bcc) of a sent letter. */
  HiddenCopy: {
    columns: {
      previewId: 'INTEGER NOT NULL REFERENCES "HandedOverDraft" ("previewId") ON DELETE CASCADE',
      recipient: 'TEXT NOT NULL',
    },
    indexes: { hiddencopy_by_preview: ['previewId', 'recipient'] },
  },
  /** Letters that mail rules still have to process: see `messages/lettersForRules.ts`. */
  PreviewForRules: {
    columns: {
      previewId: 'INTEGER NOT NULL PRIMARY KEY REFERENCES "Preview" ("id") ON DELETE CASCADE',
      accountId: 'INTEGER NOT NULL',
      mayWrite: 'INTEGER NOT NULL',
      isBegun: 'INTEGER NOT NULL DEFAULT 0',
    },
  },
  /** Letters whose attachments a rule still has to save: see `messages/attachmentsToSave.ts`. */
  AttachmentsToSave: {
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      previewId: 'INTEGER NOT NULL REFERENCES "Preview" ("id") ON DELETE CASCADE',
      folder: 'TEXT NOT NULL',
      idRule: 'TEXT NOT NULL',
      isBegun: 'INTEGER NOT NULL DEFAULT 0',
    },
    indexes: { attachmentstosave_by_preview: ['previewId'] },
  },
  /** Letters that rules have sent and must not send twice, and letters that rules skip: see `messages/ruleLetters.ts`. */
  LetterOfRule: {
    columns: {
      accountId: 'INTEGER NOT NULL REFERENCES "MailAccount" ("id") ON DELETE CASCADE',
      messageId: 'TEXT NOT NULL',
      recipients: 'TEXT NOT NULL',
      text: 'TEXT NOT NULL',
      sentOn: 'TEXT',
    },
    indexes: { letterofrule_by_message: ['messageId', 'accountId'] },
  },
  /** Letters that a rule must try again to answer, forward or move: see `messages/ruleRetries.ts`. */
  RuleRetry: {
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      previewId: 'INTEGER NOT NULL REFERENCES "Preview" ("id") ON DELETE CASCADE',
      accountId: 'INTEGER NOT NULL REFERENCES "MailAccount" ("id") ON DELETE CASCADE',
      idRule: 'TEXT NOT NULL',
      since: 'INTEGER NOT NULL',
      notBefore: 'INTEGER NOT NULL',
      fromFolder: 'INTEGER',
    },
    indexes: { ruleretry_by_preview: ['previewId'] },
  },
  /**
   * POP3 letters that were deleted here, moved to another account or kept as only copies. They must not be fetched again if their
   * server still has them.
   */
  PopUidMovedAway: {
    columns: {
      accountId: 'INTEGER NOT NULL REFERENCES "MailAccount" ("id") ON DELETE CASCADE',
      popUID: 'TEXT NOT NULL',
      // `messageId` and `date` identify the letter if the server assigns new ids to all letters.
      messageId: 'TEXT',
      date: 'TEXT',
    },
    indexes: { popuidmovedaway_by_account: ['accountId', 'popUID'] },
  },
  ReportsInfo: {
    columns: {
      previewId: 'INTEGER REFERENCES "Preview" ("id") ON DELETE CASCADE',
      targetMessageId: 'TEXT',
      reportDate: 'TEXT',
      deliveryRecipient: 'TEXT',
      readRecipient: 'TEXT',
    },
    indexes: { report_info_by_preview_id: ['previewId'], report_info_by_msg_id: ['targetMessageId'] },
  },
  Message: {
    columns: {
      previewId: 'INTEGER REFERENCES "Preview" ("id") ON DELETE CASCADE',
      content: 'BLOB',
      contentPath: 'TEXT',
      decryptedContent: 'BLOB',
      decryptedContentPath: 'TEXT',
    },
    indexes: {
      message_by_preview: ['previewId'],
      message_by_path: ['contentPath'],
      message_by_decrypted_path: {
        columns: ['decryptedContentPath'],
        where: 'decryptedContentPath IS NOT NULL',
      },
    },
  },
  Attachment: {
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      previewId: 'INTEGER REFERENCES "Preview" ("id") ON DELETE CASCADE',
      contentType: 'TEXT',
      filename: 'TEXT',
      content: 'TEXT',
      contentPath: 'TEXT',
      size: 'INTEGER',
      contentId: 'TEXT',
    },
    indexes: {
      attachment_by_preview: ['previewId'],
      attachment_by_content_id: ['contentId'],
      attachment_by_path: ['contentPath'],
    },
  },
  DraftAttachment: {
    temporary: true,
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      messageId: 'TEXT',
      contentType: 'TEXT',
      filename: 'TEXT',
      content: 'TEXT',
      contentPath: 'TEXT',
      size: 'INTEGER',
      contentId: 'TEXT',
    },
  },
  AttachmentEncryptedContent: {
    temporary: true,
    columns: { attachId: 'INTEGER NOT NULL', content: 'TEXT', size: 'INTEGER', contentId: 'TEXT' },
  },
  Thread: {
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      endId: 'INTEGER NOT NULL',
      latestUpdate: 'DATE',
      threadLength: 'INTEGER',
      unread: 'INTEGER',
      starred: 'INTEGER',
      localMessagesCount: 'INTEGER',
      subject: 'TEXT',
    },
    indexes: {
      thread_by_date: ['latestUpdate'],
      thread_by_endid: ['endId'],
      thread_by_unread: { columns: ['unread'], where: 'unread <> 0' },
      thread_by_date_if_local: { columns: ['latestUpdate'], where: 'localMessagesCount <> 0' },
    },
  },
  ThreadByFolder: {
    columns: {
      threadId: 'INTEGER NOT NULL REFERENCES "Thread" ("id") ON DELETE CASCADE',
      folderId: 'INTEGER NOT NULL',
    },
    indexes: {
      threadbyfolder_by_folder_and_thread: ['folderId', 'threadId'],
      threadbyfolder_by_thread_and_folder: ['threadId', 'folderId'],
    },
  },
  ThreadByContact: {
    columns: {
      threadId:
        'INTEGER NOT NULL CONSTRAINT "FK_ThreadByContact_Thread" REFERENCES "Thread" ("id") ON DELETE CASCADE',
      contactEmail: 'TEXT',
    },
    indexes: { threadbycontact_by_email: ['contactEmail'], threadbycontact_by_thread: ['threadId'] },
  },
  References: {
    columns: {
      previewId: 'INTEGER REFERENCES "Preview" ("id") ON DELETE CASCADE',
      refMessageId: 'TEXT',
    },
    indexes: { ref_by_preview: ['previewId'], ref_by_message_id: ['refMessageId'] },
  },
  ConnectionType: {
    columns: { id: 'INTEGER NOT NULL PRIMARY KEY', type: 'INTEGER', description: 'VARCHAR(512)' },
  },
  Tag: { columns: { id: 'INTEGER NOT NULL PRIMARY KEY', name: 'VARCHAR(50)', color: 'INTEGER' } },
  TagReference: {
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      messageId: 'INTEGER REFERENCES "Preview" ("id")',
      tagId: 'INTEGER REFERENCES "Tag" ("id")',
    },
  },
  MailingFileError: {
    columns: { path: 'TEXT UNIQUE', errorDescription: 'TEXT', date: 'DATE', parentMailing: 'TEXT' },
    indexes: { mailingfileerror_by_path: ['path'] },
  },
  /** Size and modification time of the files in `MailingFileError`: see `accounts/mailingFileErrors.ts`. */
  MailingFileSeen: {
    columns: {
      path: 'TEXT NOT NULL PRIMARY KEY REFERENCES "MailingFileError" ("path") ON DELETE CASCADE',
      size: 'INTEGER NOT NULL',
      modified: 'REAL NOT NULL',
    },
  },
  /** File ids of the folders whose files are mailed: see `accounts/isWatchedDriveDisconnected.ts`. */
  WatchedFolder: { columns: { path: 'TEXT NOT NULL PRIMARY KEY', number: 'TEXT NOT NULL' } },
  /** Folders that were mount points of a drive when a rule last saved attachments there: see `messages/isDriveUnmounted.ts`. */
  MountPoint: { columns: { path: 'TEXT NOT NULL PRIMARY KEY' } },
  /** Files that are being mailed: see `accounts/mailingsUnderWay.ts`. */
  MailingUnderWay: {
    columns: {
      path: 'TEXT NOT NULL PRIMARY KEY',
      size: 'INTEGER NOT NULL',
      modified: 'REAL NOT NULL',
      accountId: 'INTEGER NOT NULL REFERENCES "MailAccount" ("id") ON DELETE CASCADE',
      messageId: 'TEXT NOT NULL',
      mailing: 'TEXT NOT NULL',
    },
  },
} as const satisfies Tables;
