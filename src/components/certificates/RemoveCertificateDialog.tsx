import Typography from '@mui/material/Typography';
import { useState } from 'react';
import { removeCertificate } from '../../store/certificates/removeCertificate';
import { useAppDispatch, useAppSelector } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import { ConfirmDialog } from '../common/ConfirmDialog';
import { TickLine } from '../common/TickLine';
import { useLast } from '../common/useLast';
import { useTabRoute } from '../shell/tabPlace';

interface RemoveCertificateDialogProps {
  /** A certificate, a request or a revocation list; the dialog is open while there is one. */
  readonly certificate: PkiItem | undefined;
  readonly close: () => void;
}

/** Asks before a row goes, and whether a certificate's private key is to go with it. */
export function RemoveCertificateDialog({ certificate, close }: RemoveCertificateDialogProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const shown = useLast(certificate) ?? {};
  const [isKeyToo, setIsKeyToo] = useState(false);
  // A renewed certificate may need the same key.
  const keySharer = useAppSelector(({ certificate: { userCertsList } }) =>
    userCertsList.find(
      ({ category, key, hash }) => category === 'MY' && key === shown.key && hash !== shown.hash,
    ),
  );
  const isList = shown.type === 'CRL';
  const hasOwnKey = shown.category === 'MY' && Boolean(shown.key);
  const name = shown.subjectFriendlyName || shown.issuerFriendlyName || shown.issuerName;
  return (
    <ConfirmDialog
      showDialog={certificate !== undefined}
      closeDialog={() => {
        setIsKeyToo(false);
        close();
      }}
      title={isList ? 'Удаление списка отзыва' : 'Удаление сертификата'}
      messages={[
        `Вы действительно хотите удалить ${isList ? 'список отзыва' : 'сертификат'} ${name}?`,
        ...(shown.category === 'MY' ? ['Сертификат будет удален из всех разделов, где используется.'] : []),
      ]}
      successText="Удалить"
      successAction={() => void dispatch(removeCertificate(route, shown, isKeyToo))}
      failureText="Отмена"
      failureAction={() => {}}
    >
      {hasOwnKey && (
        <div style={{ marginTop: 8, whiteSpace: 'pre-line' }}>
          <TickLine
            label={'Удалить связанный с сертификатом контейнер\n(не рекомендуется)'}
            checked={isKeyToo}
            disabled={keySharer !== undefined}
            onChange={() => setIsKeyToo(!isKeyToo)}
          />
          {keySharer && (
            <Typography variant="caption" color="textSecondary">
              Контейнер нужен и другому сертификату с тем же ключом.
            </Typography>
          )}
        </div>
      )}
    </ConfirmDialog>
  );
}
