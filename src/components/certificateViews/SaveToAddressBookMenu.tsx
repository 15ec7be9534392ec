import { BookUser, RefreshCw } from 'lucide-react';
import {
  loadCertificatesWithStatuses,
  refreshCertificates,
} from '../../store/certificates/loadCertificatesWithStatuses';
import { invokeBackend } from '../../store/requests/invokeBackend';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../store/state';
import { notifySuccess } from '../../store/user/notifySuccess';
import { notifyFailure } from '../../store/user/notifyFailure';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import type { PkiItem } from '../../types/pkiItem';
import { MoreActionsMenu } from '../common/actions/MoreActionsMenu';
import { RefreshIconButton } from '../common/actions/RefreshIconButton';
import { RefreshButton } from './RefreshButton';

const saveCertificate = (certificate: PkiItem, routeName: string): AppThunk<Promise<void>> =>
  withFailureNotice(routeName, async (dispatch) => {
    const { data, errorMsgs } = await invokeBackend('addCertToAddressBook', certificate);
    dispatch(notifyFailure(routeName, errorMsgs));
    if (!data) return;
    const title = 'Сертификат успешно сохранен в сертификаты “Других пользователей”';
    dispatch(notifySuccess(routeName, { title, operation: 'Сохранение сертификата' }));
    await dispatch(loadCertificatesWithStatuses());
  });

interface SaveToAddressBookMenuProps {
  readonly certificate: PkiItem;
  readonly route: string;
  /** Called by "Обновить", which is a menu entry or a button. By default, all certificates are read again. */
  readonly refresh?: () => void;
}

/**
 * Menu for a certificate from a letter. It offers to save the certificate among those of other users. If the certificate is saved
 * already, there is only a refresh button.
 */
export function SaveToAddressBookMenu({ certificate, route, refresh }: SaveToAddressBookMenuProps) {
  const dispatch = useAppDispatch();
  const isKept = useAppSelector((state) =>
    state.certificate.userCertsList.some(
      ({ hash, category }) => hash === certificate.hash && (category === 'MY' || category === 'AddressBook'),
    ),
  );
  if (isKept) return refresh ? <RefreshIconButton isBusy={false} clickAction={refresh} /> : <RefreshButton />;
  return (
    <MoreActionsMenu
      list={[
        {
          text: 'Сохранить сертификат',
          icon: <BookUser size={18} />,
          action: () => void dispatch(saveCertificate(certificate, route)),
        },
        {
          text: 'Обновить',
          icon: <RefreshCw size={18} />,
          action: refresh ?? (() => dispatch(refreshCertificates())),
        },
      ]}
    />
  );
}
