/*
 * Draws a chosen certificate as a chip whose tooltip explains its condition. The saved choice is
 * combined with the current store state, and the result gives the status, the reasons and the
 * facts shown. Signers and recipients are judged differently: a missing private key matters for a
 * signer, while an RSA key or unfitness for encryption matters for a recipient.
 */
import Box from '@mui/material/Box';
import Chip from '@mui/material/Chip';
import { X } from 'lucide-react';
import { isNotRSA, personOf } from '../../../shared/certificates/certificateNames';
import { longTime } from '../../../shared/text/dates';
import { isPast } from '../../../shared/text/isPast';
import { OIDs } from '../../../constants/certificateNames';
import { withStatusOrImportHint } from '../../../store/certificates/withCurrentStatus';
import { selectIsForEncryption } from '../../../store/certificates/lists';
import { useAppSelector } from '../../../store/state';
import type { PkiItem } from '../../../types/pkiItem';
import { CertificateCategoryIcon } from '../../certificateViews/CertificateCategoryIcon';
import { OwnerName } from '../../certificateViews/OwnerName';
import { notValidWord } from '../../certificateViews/verdictOf';
import { Facts } from '../../common/panels/Facts';
import { LightTooltip } from '../../common/text/LightTooltip';
import { type Status, StatusIcon } from '../../common/icons/Status';

interface CertificateChipProps {
  readonly certificate: PkiItem;
  /** The certificate is used for encryption, which does not support RSA keys. */
  readonly isRecipient?: boolean;
  /** Undefined if a web service has set the certificate, so that the user cannot remove it. */
  readonly remove: (() => void) | undefined;
}

/** A chosen certificate. It is red if there are problems, which its tooltip explains. */
export function CertificateChip({ certificate: chosen, isRecipient = false, remove }: CertificateChipProps) {
  // The choice may have been saved long before, so what is shown comes from this combined record.
  // The selector runs again on store changes, which lets an open chip pick up a new status or
  // name.
  const certificate = useAppSelector((state) => withStatusOrImportHint(state, chosen));
  // For a signer the check stops at `isRecipient`, so fitness for encryption is not looked up.
  const isUnfit = useAppSelector((state) => isRecipient && !selectIsForEncryption(state, chosen));
  const { category, status, isUnproven, subjectFriendlyName, notAfter, publicKeyAlgorithm, key } =
    certificate;
  // An unknown algorithm is not held against the certificate; it has to be present and RSA.
  const isForeignKey = isRecipient && publicKeyAlgorithm !== undefined && !isNotRSA(publicKeyAlgorithm);
  const hasExpired = notAfter !== undefined && isPast(notAfter);
  // An empty string means that the key is known to be absent. An undefined `key` says nothing and
  // must not turn the chip red.
  const isKeyLost = !isRecipient && key === '';
  // Compares with `false` because an undefined status means that the check is still running, which
  // is not a problem in itself.
  const isBad = status === false || isForeignKey || isUnfit || isKeyLost;
  // The sign follows the validity of the certificate first and its use second. A valid signer
  // without its key has status true and `isBad` true, so it gets "warning" beside "Сертификат
  // действителен", and the reason below explains the contradiction.
  const [sign, text]: [Status, string] =
    status === undefined
      ? ['working', 'Сертификат проверяется']
      : status
        ? [isBad ? 'warning' : 'good', 'Сертификат действителен']
        : [isUnproven ? 'warning' : 'bad', `Сертификат ${notValidWord(certificate).toLowerCase()}`];
  // Expiry takes the place of the recorded reason, so the two are not listed together. The other
  // reasons can add up, and their texts differ, which lets them serve as React keys.
  const reasons = [
    ...(hasExpired ? ['Истек срок действия сертификата подписи.'] : []),
    ...(status === false && certificate.reason && !hasExpired ? [certificate.reason] : []),
    ...(isKeyLost ? ['На этом компьютере нет его закрытого ключа, подписать не получится.'] : []),
    ...(isForeignKey ? ['Сертификат с RSA алгоритмом открытого ключа'] : []),
    ...(isUnfit ? ['Сертификат не предназначен для шифрования'] : []),
  ];
  // Rows without a value are filtered out before display. An algorithm that `OIDs` does not list
  // is shown by its raw identifier.
  const facts = [
    ['Владелец', subjectFriendlyName],
    ['Использует', personOf(certificate)],
    ['выдан', certificate.organizationName],
    ['Действителен до', longTime(notAfter)],
    ['Алгоритм открытого ключа', OIDs[publicKeyAlgorithm ?? ''] ?? publicKeyAlgorithm],
  ] as const;
  // `Chip` draws its delete icon only if `onDelete` is set, so an undefined `remove` also hides
  // the cross.
  return (
    <LightTooltip
      placement="bottom-start"
      title={
        <Box sx={{ typography: 'body2' }}>
          <Box sx={{ display: 'flex', gap: 1, alignItems: 'center', typography: 'subtitle2' }}>
            <StatusIcon status={sign} />
            {text}
          </Box>
          {reasons.map((reason) => (
            <Box key={reason} sx={{ mt: 0.5, color: 'error.main' }}>
              {reason}
            </Box>
          ))}
          <Box sx={{ mt: 1.5 }}>
            <Facts rows={facts.filter(([, value]) => value)} />
          </Box>
        </Box>
      }
    >
      <Chip
        variant="outlined"
        // Disables the usual tooltip for texts that do not fit, because `LightTooltip` shows the whole name.
        data-tip=""
        color={isBad ? 'error' : 'default'}
        icon={
          <span style={{ display: 'flex' }}>
            <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} size={20} />
          </span>
        }
        label={<OwnerName certificate={certificate} />}
        sx={{ '& .MuiChip-label': isBad ? { textDecoration: 'underline', textUnderlineOffset: '3px' } : {} }}
        deleteIcon={
          <X size={16} role="button" aria-label="Удалить сертификат" data-tip="Удалить сертификат" />
        }
        onDelete={remove}
      />
    </LightTooltip>
  );
}
