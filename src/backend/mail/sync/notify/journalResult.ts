/*
 * Reports the suberrors of a sync first, then its `logInfo`: as information if the sync succeeded,
 * else as one more failure, which comes last in the returned list. Without `logInfo`, only the
 * suberrors are reported.
 */
import { SECTION } from '../../../../constants/sections';
import type { ErrorMsg } from '../../../../types/errors';
import { logger } from '../../../journal';
import { report, reportAll } from '../../../report';
import type { AccountSyncResult } from '../pop3/fetchMailWithPop3';

/** Writes the result of a sync to the journal. Returns its errors. */
export function journalResult({ result, logInfo }: AccountSyncResult, operation: string): ErrorMsg[] {
  const task = { service: SECTION.mail, operation };
  const failures = reportAll(result.suberrors, task);
  if (logInfo && result.status) logger.info({ ...logInfo, ...task });
  else if (logInfo) failures.push(report(logInfo, task));
  return failures;
}
