/*
 * Joins the handlers of the separate groups, from attachments to the web API, into one table of
 * worker functions. It holds no logic or state of its own; each group keeps its own.
 */
import { joinHandlers } from '../../../shared/joinHandlers';
import type { WorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { attachmentFunctions } from './attachments';
import { batchFunctions } from './batches';
import { certificateFunctions } from './certificates';
import { contactFunctions } from './contacts';
import { fileFunctions } from './files';
import { letterFunctions } from './letters';
import { mailAccountFunctions } from './mailAccounts';
import { mailListFunctions } from './mailLists';
import { mailRuleFunctions } from './mailRules';
import { mailSyncFunctions } from './mailSync';
import { pageFunctions } from './page';
import { sendingFunctions } from './sending';
import { settingsFunctions } from './settings';
import { webApiFunctions } from './webApi';

/**
 * A group belongs to the table only if it is passed here, so a new one needs both an import and an
 * argument.
 */
export const workerFunctions: WorkerHandlers<WorkerFunctions> = joinHandlers(
  attachmentFunctions,
  batchFunctions,
  certificateFunctions,
  contactFunctions,
  fileFunctions,
  letterFunctions,
  mailAccountFunctions,
  mailListFunctions,
  mailRuleFunctions,
  mailSyncFunctions,
  pageFunctions,
  sendingFunctions,
  settingsFunctions,
  webApiFunctions,
);
