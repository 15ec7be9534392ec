import { noticingAnswers } from '../../../../../platform/crypto';
import type { SignerProps } from '../../../../types/signatures';
import type { ApiResultFile, UploadedApiFile } from '../../../../types/webApi';
import { getSignProps } from '../../../crypto/getSignProps';

const isAwaited = ({ isValidSign, isPreliminary }: SignerProps): boolean =>
  isValidSign === true && isPreliminary === true;

/** What the check of these files has found out, when no authority may turn it round any more. It gives no files back. */
export const lastWord = (
  results: readonly ApiResultFile[],
  sources: readonly UploadedApiFile[],
): Promise<ApiResultFile[]> =>
  Promise.all(
    results.map(async ({ id, signProps }) => {
      const path = sources.find((source) => source.id === id)?.path;
      let known = signProps;
      while (path && known?.some(isAwaited)) {
        const document = known[0]?.originalFile;
        const checked = await noticingAnswers(() => getSignProps(path, '', document));
        known = checked.result;
        await checked.settled;
      }
      return { id, signProps: known };
    }),
  );
