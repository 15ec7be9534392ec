/*
 * Shows the protection icon of a letter and, if the letter is signed or encrypted, makes it a
 * button for a popover with the state of the signature, its times and the certificate.
 * SecurityBadge holds the anchor and passes a close callback down to SecurityDetails. That
 * component first goes through the cases it cannot describe, from failed decryption to a missing
 * certificate, so everything after them can rely on a certificate. Its last button hands the
 * letter to the user slice and closes the popover.
 */
import Popover from '@mui/material/Popover';
import { styled } from '@mui/material/styles';
import { X } from 'lucide-react';
import { useState } from 'react';
import { isNotRSA } from '../../../shared/certificateNames';
import { isPast } from '../../../shared/isPast';
import { shortTime } from '../../../shared/shortTime';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import { userActions } from '../../../store/user/userSlice';
import type { MailMessage } from '../../../types/mailMessage';
import { CertificateIcon } from '../../certificateViews/CertificateIcon';
import { AppIconButton } from '../../common/AppIconButton';
import { Facts } from '../../common/Facts';
import { LinkButton } from '../../common/LinkButton';
import { PanelHead } from '../../common/PanelHead';
import { StatusIcon } from '../../common/Status';
import { ProtectionIcon } from './ProtectionIcon';

/**
 * Unsetting all styles also removes the browser's focus outline, so keyboard users need the one
 * drawn here.
 */
const Trigger = styled('button')(({ theme: { look } }) => ({
  all: 'unset',
  display: 'flex',
  cursor: 'pointer',
  '&:focus-visible': { outline: `${look.focus.width}px solid ${look.focus.color}` },
}));

const Body = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  width: 400,
  padding: '0 24px 20px',
  overflowWrap: 'anywhere',
  '& > p': { display: 'flex', gap: 8, margin: '0 0 8px' },
  '& > p.bad': { color: look.status.bad.text },
  '& > p.good': { color: look.status.good.text },
  '& .certificate': { display: 'flex', alignItems: 'center', gap: 8, margin: '16px 0 8px', fontWeight: 500 },
  '& dl': { marginBottom: 12, color: palette.text.primary },
}));

const NO_DATA = 'нет данных';
/**
 * An empty time means that none is known; it must not reach shortTime.
 */
const timeInWords = (time: string): string => (time ? shortTime(time) : NO_DATA);

/**
 * The signature is asked about first, so `decryptStatus` affects only the titles of unsigned
 * letters. A signed letter that could not be decrypted is still called signed and encrypted.
 */
function titleOf({ isSigned, isDecrypted, decryptStatus }: MailMessage): string {
  if (isSigned) return isDecrypted ? 'Письмо подписано и зашифровано' : 'Письмо подписано';
  return decryptStatus ? 'Письмо расшифровано' : 'Письмо зашифровано';
}

const Trouble = ({ text }: { readonly text: string }) => (
  <p className="bad">
    <StatusIcon status="bad" />
    {text}
  </p>
);

/** How the letter is protected, by its picture; a click tells more. A letter without protection has nothing to tell. */
export function SecurityBadge({ letter }: { readonly letter: MailMessage }) {
  // The anchor is also the open state: null means closed, an element means open beside it.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // This return must stay below useState, because hooks have to run in the same order on each
  // render, even if the letter changes.
  if (!letter.isSigned && !letter.isDecrypted) return <ProtectionIcon letter={letter} />;
  const close = (): void => setAnchor(null);
  // React events bubble through the component tree, even out of a popover that is mounted
  // elsewhere in the DOM. Without this, clicks in the panel would also reach the click handlers of
  // whatever contains the badge.
  return (
    <span onClick={(event) => event.stopPropagation()}>
      <Trigger
        type="button"
        aria-label="Посмотреть свойства"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        <ProtectionIcon letter={letter} />
      </Trigger>
      <Popover
        open={anchor !== null}
        anchorEl={anchor}
        onClose={close}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
        transformOrigin={{ vertical: 'top', horizontal: 'right' }}
      >
        <PanelHead title={titleOf(letter)}>
          <AppIconButton title="Закрыть" icon={<X />} clickAction={close} />
        </PanelHead>
        <Body>
          <SecurityDetails letter={letter} close={close} />
        </Body>
      </Popover>
    </span>
  );
}

interface SecurityDetailsProps {
  readonly letter: MailMessage;
  readonly close: () => void;
}

function SecurityDetails({ letter, close }: SecurityDetailsProps) {
  const dispatch = useAppDispatch();
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  const { isSigned, isDecrypted, decryptStatus, verifyStatus, certificate, signingTime, verifyTime } = letter;
  // Comes before the signature checks: if the letter could not be opened, that is the only
  // message, even when it is signed.
  if (isDecrypted && (isProviderMissing || !decryptStatus))
    return <Trouble text="Не удалось расшифровать письмо" />;
  // An unsigned letter can still carry a certificate, the one used for decryption, and then the
  // details go on. Without either, the panel consists of its head alone.
  if (!isSigned && !certificate) return null;
  if (isProviderMissing) return <Trouble text="Не удалось проверить подпись" />;
  if (!certificate) return <Trouble text="Сертификат не указан" />;

  // Both the signature and its certificate have to pass. With `verifyStatus` true and
  // `certificate.status` false, the signature is called invalid and the reason follows below.
  const isValid = verifyStatus && Boolean(certificate.status);
  // Affects only the certificate's icon: one that isNotRSA rejects is drawn with a false status,
  // while the verdict above stays as it is.
  const isNational = isNotRSA(certificate.publicKeyAlgorithm ?? '');
  return (
    <>
      {isValid ? (
        <p className="good">
          <StatusIcon status="good" />
          Подпись действительна
        </p>
      ) : (
        <Trouble text="Подпись недействительна" />
      )}
      {!certificate.status && (
        <p className="bad">
          {certificate.reason ?? 'Нет доверия к сертификату подписи. Не установлен корневой сертификат.'}
        </p>
      )}
      {certificate.notAfter && isPast(certificate.notAfter) && (
        <p className="bad">Истек срок действия сертификата подписи.</p>
      )}
      <Facts
        labelWidth={110}
        rows={[
          ['Поставлена', timeInWords(signingTime)],
          ['Проверена', timeInWords(verifyTime)],
        ]}
      />
      {isDecrypted && !isSigned && <p>Для расшифрования используется сертификат:</p>}
      <div className="certificate">
        <CertificateIcon
          category={certificate.category}
          status={Boolean(certificate.status) && isNational}
          size={24}
        />
        Сертификат подписи
      </div>
      <Facts
        labelWidth={110}
        rows={[
          ['Владелец', certificate.subjectFriendlyName],
          ['Выдан', certificate.issuerFriendlyName],
          ['Действует до', certificate.notAfter ? shortTime(certificate.notAfter) : NO_DATA],
        ]}
      />
      <LinkButton
        onClick={() => {
          // The letter is set before the panel is switched on, because store subscribers are
          // notified after each dispatch and would otherwise see the panel with the previous
          // letter.
          dispatch(userActions.setMessageToShow(letter));
          dispatch(userActions.setShowSignDetailsPanel(true));
          close();
        }}
      >
        Подробнее
      </LinkButton>
    </>
  );
}
