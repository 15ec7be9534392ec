import { shortTime } from '../../shared/dates';
import { isPast } from '../../shared/isPast';
import type { Moment } from '../../types/fileInfo';
import type { PkiItem } from '../../types/pkiItem';
import { OwnerName } from '../certificateViews/OwnerName';
import { verdictOf } from '../certificateViews/verdictOf';
import { StatusIcon } from '../common/Status';
import type { FieldColumn } from '../common/table/column';
import { RowName } from '../common/table/RowName';
import { theme } from '../theme/theme';
import { CertificateSign } from './CertificateSign';
import { KeyContainerTokenIcon } from './KeyContainerTokenIcon';

function GoodUntil({ moment }: { readonly moment: Moment }) {
  if (!isPast(moment)) return shortTime(moment);
  return (
    <span style={{ display: 'flex', alignItems: 'center', gap: 8, color: theme.look.status.bad.textOnTint }}>
      <StatusIcon status="bad" size={16} />
      {shortTime(moment)}
    </span>
  );
}

/** Of every list of certificates in this section. */
export const CERTIFICATE_COLUMNS: readonly FieldColumn<PkiItem>[] = [
  {
    id: 'subjectFriendlyName',
    title: 'Владелец сертификата',
    share: 0.35,
    minWidth: 180,
    cell: (certificate) => {
      const { category, status, isUnproven } = certificate;
      const verdict = category === 'Request' ? 'Запрос создан' : verdictOf(certificate);
      return (
        <RowName icon={<CertificateSign {...{ category, status, isUnproven, verdict }} />}>
          <OwnerName certificate={certificate} />
        </RowName>
      );
    },
  },
  {
    id: 'issuerFriendlyName',
    title: 'Издатель',
    share: 0.3,
    minWidth: 120,
    isQuiet: true,
    cell: ({ issuerFriendlyName }) => issuerFriendlyName,
  },
  {
    id: 'notAfter',
    title: 'Годен до',
    share: 0.2,
    minWidth: 190,
    isQuiet: true,
    besidePanel: false,
    // A request is listed under a certificate of a minute, whose end means nothing.
    cell: ({ notAfter, category }) => notAfter && category !== 'Request' && <GoodUntil moment={notAfter} />,
  },
  {
    id: 'key',
    title: 'Ключевой контейнер',
    share: 0,
    minWidth: 170,
    besidePanel: { title: '', minWidth: 60 },
    cell: ({ key }) => key && <KeyContainerTokenIcon />,
  },
];
