import type { BatchChannels, BatchWorkerFunctions } from './batches';
import type { CertificateRequests, CertificateWorkerFunctions, RequestFileRequests } from './certificates';
import type { ContactPushes, ContactRequests, ContactWorkerFunctions, VCardRequests } from './contacts';
import type {
  AttachmentRequests,
  AttachmentWorkerFunctions,
  FileRequests,
  FileWorkerFunctions,
  PrintRequests,
} from './files';
import type {
  FrameChannels,
  FramePushes,
  FrameRequests,
  PageWorkerFunctions,
  PreloaderRequests,
  SettingsWorkerFunctions,
  SystemRequests,
  WebApiWorkerFunctions,
} from './frame';
import type { JournalRequests } from './journal';
import type { MailPushes, MailWorkerFunctions } from './mail';
import type { SignatureRequests } from './signatures';
import type { StoreRequests } from './store';

/**
 * Every message between pages, main process and workers. An area joins its own maps here with "&";
 * the tables of handlers and the list of names that a page may use are checked against them.
 */

/** What a page asks of the main process. */
export type PageRequests = CertificateRequests &
  RequestFileRequests &
  AttachmentRequests &
  ContactRequests &
  FileRequests &
  FrameRequests &
  JournalRequests &
  PreloaderRequests &
  PrintRequests &
  SignatureRequests &
  StoreRequests &
  SystemRequests &
  VCardRequests;

/** What a page, or the main process, asks of the backend worker. */
export type WorkerFunctions = AttachmentWorkerFunctions &
  BatchWorkerFunctions &
  CertificateWorkerFunctions &
  ContactWorkerFunctions &
  FileWorkerFunctions &
  MailWorkerFunctions &
  PageWorkerFunctions &
  SettingsWorkerFunctions &
  WebApiWorkerFunctions;

/** What a page hears under a name of its own. */
export type PageChannels = BatchChannels & FrameChannels;

/** What the workers tell the page on the one common push. */
export type CommonPushes = ContactPushes & FramePushes & MailPushes;

export type * from './batches';
export type * from './certificates';
export type * from './contacts';
export type * from './files';
export type * from './frame';
export type * from './journal';
export type * from './mail';
export type * from './signatures';
export type * from './store';
export * from './envelopes';
export * from './maps';
