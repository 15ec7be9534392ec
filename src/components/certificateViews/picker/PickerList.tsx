/*
 * Shows the certificates that can be chosen on this tab and passes ticks up through `toggle`; the
 * ticks themselves belong to the parent. A pick goes through `pick`, which either toggles at once
 * or first asks about an invalid certificate. The arrow in a row opens the details through the
 * store, apart from the choice. Rows, order and loading state come from the store.
 */
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { certificateInWords } from '../../../shared/certificates/certificateNames';
import { withFullStop } from '../../../shared/text/withFullStop';
import { openCertificateInfo } from '../../../store/certificates/certificateInfo';
import {
  pickerOrder,
  selectIsForEncryption,
  selectPickerCertificates,
} from '../../../store/certificates/lists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { PkiItem } from '../../../types/pkiItem';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import type { Column } from '../../common/table/column';
import { DataTable } from '../../common/table/DataTable';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useTabRoute } from '../../shell/tabPlace';
import { CertificateLines } from '../CertificateLines';

/**
 * The title is the same in each row, so `name` adds the owner to tell the buttons apart.
 */
function DetailsButton({ certificate }: { readonly certificate: PkiItem }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  return (
    <AppIconButton
      title="Подробнее"
      name={`Подробнее: ${certificate.subjectFriendlyName ?? ''}`}
      icon={<ChevronRight />}
      clickAction={() => dispatch(openCertificateInfo(route, certificate))}
    />
  );
}

/** Warns if a certificate is for signing only. Many people have another one for encryption that looks the same. */
function RecipientLines({ certificate }: { readonly certificate: PkiItem }) {
  // The remark is visible only on a valid certificate: otherwise `CertificateLines` shows the
  // reason why it is not valid.
  const isFit = useAppSelector((state) => selectIsForEncryption(state, certificate));
  return (
    <CertificateLines
      certificate={certificate}
      remark={isFit ? undefined : 'Не предназначен для шифрования'}
    />
  );
}

/**
 * `CertificateLines` fits this type because its further props are optional.
 */
const columnsWith = (Lines: typeof RecipientLines): readonly Column<PkiItem>[] => [
  {
    id: 'subjectFriendlyName',
    title: 'Владелец сертификата',
    share: 1,
    cell: (certificate) => <Lines certificate={certificate} />,
  },
  {
    id: 'details',
    title: '',
    share: 0,
    minWidth: 54,
    cell: (certificate) => <DetailsButton certificate={certificate} />,
  },
];

/**
 * Both sets are built once, outside the component, so the table gets the same array on each
 * render.
 */
const COLUMNS = columnsWith(CertificateLines);
const RECIPIENT_COLUMNS = columnsWith(RecipientLines);

/**
 * Rows and ticks are matched by this value, so each certificate listed here needs an `id`.
 */
const idOf = ({ id }: PkiItem): string => id!;

interface PickerListProps {
  /** The ticked certificates will be used for encryption. */
  readonly isForRecipients: boolean;
  readonly isTicked: (certificate: PkiItem) => boolean;
  readonly toggle: (certificate: PkiItem) => void;
}

export function PickerList({ isForRecipients, isTicked, toggle }: PickerListProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const certificates = useAppSelector((state) => selectPickerCertificates(state, route));
  const isLoading = useAppSelector(({ certificate }) => certificate.isCertificatesLoading);
  // Sorting is stored by route, and `onSort` writes to the same key, so a change on one tab leaves
  // the others as they are.
  const sort = useAppSelector(({ user }) => pickerOrder(user.sortParams[route]));
  /** An invalid certificate, which is taken only if the user confirms it. */
  const [doubtful, setDoubtful] = useState<PkiItem>();
  // Kept apart from `doubtful`, which stays set when the dialog closes. The text thus keeps its
  // owner and reason, and `successAction` finds the certificate even if the dialog is closed
  // first.
  const [isAsking, setIsAsking] = useState(false);
  const pick = (certificate: PkiItem): void => {
    // Only a certificate with `status` exactly `false`, not unproven and not yet ticked, leads to
    // the question. An undefined status or `isUnproven` is toggled at once, and so is an invalid
    // certificate that is already ticked, because removing it needs no consent.
    if (certificate.status !== false || certificate.isUnproven || isTicked(certificate)) toggle(certificate);
    else {
      setDoubtful(certificate);
      setIsAsking(true);
    }
  };
  return (
    <>
      <DataTable
        name="certificatePicker"
        label="Сертификаты"
        columns={isForRecipients ? RECIPIENT_COLUMNS : COLUMNS}
        rows={certificates}
        idOf={idOf}
        rowHeight={72}
        sort={sort}
        onSort={(data) => dispatch(userActions.changeSortParams({ index: route, data }))}
        ticked={certificates.filter(isTicked).map(idOf)}
        onPick={pick}
        isLoading={isLoading}
        empty={<EmptyTabPlaceholder tab="chooseCertificates" rightPanel />}
      />
      <ConfirmDialog
        showDialog={isAsking}
        closeDialog={() => setIsAsking(false)}
        title="Предупреждение"
        messages={[
          'Выбранный сертификат недействительный.',
          ...(doubtful ? [`Владелец: ${certificateInWords(doubtful)}`] : []),
          ...(doubtful?.reason ? [withFullStop(doubtful.reason)] : []),
          'Использовать сертификат?',
        ]}
        successText="Использовать"
        successAction={() => toggle(doubtful!)}
        failureText="Отмена"
        failureAction={() => {}}
      />
    </>
  );
}
