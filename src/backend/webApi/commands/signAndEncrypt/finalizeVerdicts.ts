import { trackPendingRevocation } from '../../../../../platform/crypto';
import { ONE_HOUR } from '../../../../constants/time';
import { isRecent } from '../../../../shared/isRecent';
import type { SignerProps } from '../../../../types/signatures';
import type { ApiResultFile } from '../../../../types/webApi';
import { getSignProps } from '../../../crypto/getSignProps';

const isPending = ({ isValidSign, isPreliminary }: SignerProps): boolean =>
  isValidSign === true && isPreliminary === true;

/** Whether the check is too old. If the tab was left open for long, a certificate may have been revoked since. */
const isOld = ({ verifyingTime = Date.now() }: SignerProps): boolean => !isRecent(verifyingTime, ONE_HOUR);

/**
 * Returns the results with final verdicts on their signatures: repeats old checks, and those that still wait for revocation data.
 * `paths` has the path of each result. Aborting `over` ends the waiting.
 */
export function finalizeVerdicts(
  results: readonly ApiResultFile[],
  paths: readonly (string | undefined)[],
  over: AbortSignal,
): Promise<ApiResultFile[]> {
  const isOver = new Promise((resolve) => over.addEventListener('abort', resolve, { once: true }));
  return Promise.all(
    results.map(async (result, index) => {
      const path = paths[index];
      let { signProps } = result;
      while (path && !over.aborted && signProps?.some((signer) => isPending(signer) || isOld(signer))) {
        const document = signProps[0]?.originalFile;
        const checked = await trackPendingRevocation(() => getSignProps(path, '', document));
        signProps = checked.result;
        await Promise.race([checked.settled, isOver]);
      }
      return { ...result, signProps };
    }),
  );
}
