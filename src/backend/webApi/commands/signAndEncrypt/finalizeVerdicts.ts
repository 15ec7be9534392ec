import { trackPendingRevocation } from '../../../../../platform/crypto';
import { ONE_HOUR } from '../../../../constants/time';
import { isRecent } from '../../../../shared/isRecent';
import type { SignerProps } from '../../../../types/signatures';
import type { ApiResultFile } from '../../../../types/webApi';
import { getSignProps } from '../../../crypto/getSignProps';

const isAwaited = ({ isValidSign, isPreliminary }: SignerProps): boolean =>
  isValidSign === true && isPreliminary === true;

/** The user may have left the tab open since yesterday: whoever was revoked meanwhile has not signed validly. */
const isOld = ({ verifyingTime = Date.now() }: SignerProps): boolean => !isRecent(verifyingTime, ONE_HOUR);

/**
 * The results with what holds of their signatures now, when no authority may turn it round any more; `paths` tell where these lie.
 * Whoever calls the order off waits for no authority.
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
      while (path && !over.aborted && signProps?.some((signer) => isAwaited(signer) || isOld(signer))) {
        const document = signProps[0]?.originalFile;
        const checked = await trackPendingRevocation(() => getSignProps(path, '', document));
        signProps = checked.result;
        await Promise.race([checked.settled, isOver]);
      }
      return { ...result, signProps };
    }),
  );
}
