import { type ReactNode, useState } from 'react';
import { certificateInWords } from '../../../shared/certificates/certificateNames';
import { withFullStop } from '../../../shared/text/withFullStop';
import type { PkiItem } from '../../../types/pkiItem';
import { notValidWord } from '../../certificateViews/verdictOf';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { useLastDefined } from '../../common/dialogs/useLastDefined';

/** Asks for confirmation before an invalid certificate is chosen. All others are taken at once. */
export function useInvalidCertificateQuestion(onTaken: (certificate: PkiItem) => void): {
  readonly choose: (certificate: PkiItem) => void;
  readonly question: ReactNode;
} {
  const [doubtful, setDoubtful] = useState<PkiItem>();
  const shown = useLastDefined(doubtful);
  // `reason` says why the certificate is invalid. It is not stored with the settings, because it may be out of date later.
  const take = ({ reason: _, ...certificate }: PkiItem): void => onTaken(certificate);
  return {
    choose: (certificate) =>
      certificate.status === false && !certificate.isUnproven ? setDoubtful(certificate) : take(certificate),
    question: (
      <ConfirmDialog
        showDialog={doubtful !== undefined}
        closeDialog={() => setDoubtful(undefined)}
        title="Предупреждение"
        messages={[
          ...(shown
            ? [
                `Выбранный сертификат ${notValidWord(shown).toLowerCase()}.`,
                `Владелец: ${certificateInWords(shown)}`,
              ]
            : []),
          ...(shown?.reason ? [withFullStop(shown.reason)] : []),
          'Использовать сертификат?',
        ]}
        successText="Добавить"
        successAction={() => take(doubtful!)}
        failureText="Отмена"
        failureAction={() => {}}
      />
    ),
  };
}
