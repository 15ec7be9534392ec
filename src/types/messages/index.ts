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
 * All messages between pages, main process and workers. The tables of handlers, and the list of names that a page may use, are
 * checked against these types.
 */

/** Requests from a page to the main process. */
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

/** Requests from a page or the main process to the backend worker. */
export type WorkerFunctions = AttachmentWorkerFunctions &
  BatchWorkerFunctions &
  CertificateWorkerFunctions &
  ContactWorkerFunctions &
  FileWorkerFunctions &
  MailWorkerFunctions &
  PageWorkerFunctions &
  SettingsWorkerFunctions &
  WebApiWorkerFunctions;

/** Messages to a page that have their own channels. */
export type PageChannels = BatchChannels & FrameChannels;

/** Messages from the workers and the main process to the page that share the channel `COMMON_PUSH`. */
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
