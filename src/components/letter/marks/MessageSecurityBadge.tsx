/*
 * Shows the protection icon of a letter and, if the letter is signed or was encrypted, makes it
 * the button of a popover. The popover mounts its content only when it opens, so a new check of
 * the letter starts at that moment and not for each icon on the page. The check is dispatched to
 * the store, and the details are drawn from the `letter` prop. Failed decryption is handled first,
 * then missing certificates, and only then are times and certificates listed.
 */
import { styled } from '@mui/material/styles';
import { Fragment, useEffect, useEffectEvent } from 'react';
import { shortTime } from '../../../shared/text/dates';
import { letterVerdict, signersOf } from '../../../shared/mail/letterVerdict';
import { signingTimeInWords } from '../../../shared/certificates/signingTimeInWords';
import { openSignDetails } from '../../../store/mail/letters/signDetails';
import { needsCheck, verifyOrDecryptMessage } from '../../../store/mail/letters/verifyOrDecryptMessage';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import type { DateOrIso } from '../../../types/fileInfo';
import type { MailMessage } from '../../../types/mailMessage';
import { CertificateCategoryIcon } from '../../certificateViews/CertificateCategoryIcon';
import { Facts } from '../../common/panels/Facts';
import { LinkButton } from '../../common/actions/LinkButton';
import { useTabRoute } from '../../shell/tabPlace';
import { MarkPopover } from './MarkPopover';
import { protectionIconOf, ProtectionIcon } from './ProtectionIcon';
import { VerdictLines } from './VerdictLines';

/**
 * `& > p` reaches the paragraph in `SecurityDetails` only because that component returns a
 * fragment. An element wrapped around its content would take the margin away.
 */
const Body = styled('div')(({ theme: { palette, typography } }) => ({
  ...typography.body2,
  width: 400,
  padding: '0 24px 20px',
  overflowWrap: 'anywhere',
  '& > p': { margin: '0 0 8px' },
  '& .certificate': { display: 'flex', alignItems: 'center', gap: 8, margin: '16px 0 8px', fontWeight: 500 },
  '& dl': { marginBottom: 12, color: palette.text.primary },
}));

const NO_DATA = 'нет данных';
const NOT_OPENED = 'На этом компьютере нет нужного ключа, или письмо повреждено';
const timeInWords = (time?: DateOrIso): string => shortTime(time) || NO_DATA;

/**
 * For unsigned letters, `decryptStatus` decides: with `isDecrypted` true and `decryptStatus`
 * false, the title says that the letter is encrypted, not that it was decrypted.
 */
function titleOf({ isSigned, isDecrypted, decryptStatus }: MailMessage): string {
  if (isSigned) return isDecrypted ? 'Письмо подписано и зашифровано' : 'Письмо подписано';
  return decryptStatus ? 'Письмо расшифровано' : 'Письмо зашифровано';
}

/** Icon that shows how a letter is protected. If it is signed or encrypted, a click opens the details. */
export function MessageSecurityBadge({ letter }: { readonly letter: MailMessage }) {
  const { name } = protectionIconOf(letter, useAppSelector(selectIsProviderMissing));
  const icon = <ProtectionIcon letter={letter} />;
  // `isDecrypted` is also true for letters that could not be opened, so their popover can explain
  // the failure. Hooks must stay above this early return.
  if (!letter.isSigned && !letter.isDecrypted) return icon;
  return (
    <MarkPopover label={`${name}. Посмотреть свойства`} title={titleOf(letter)} icon={icon}>
      {(close) => (
        <Body>
          <SecurityDetails letter={letter} close={close} />
        </Body>
      )}
    </MarkPopover>
  );
}

interface SecurityDetailsProps {
  readonly letter: MailMessage;
  readonly close: () => void;
}

function SecurityDetails({ letter, close }: SecurityDetailsProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  const { id, isSigned, isDecrypted, decryptStatus, certificate, signingTime, verifyTime } = letter;

  // An effect event reads the current letter and provider state without making them dependencies.
  // The effect therefore runs on mounting and for another `id`, but not when the same letter
  // arrives with new fields.
  const check = useEffectEvent(() => {
    if (!isProviderMissing && needsCheck(letter)) void dispatch(verifyOrDecryptMessage(route, letter));
  });
  // Check again, because the stored result may be outdated.
  useEffect(() => check(), [id]);

  const verdict = letterVerdict(letter, isProviderMissing);
  // Comes before anything about signatures. Without a provider, even a letter with a true
  // `decryptStatus` ends here.
  if (isDecrypted && (isProviderMissing || !decryptStatus)) {
    if (letter.isBeingChecked)
      return <VerdictLines verdict={{ status: 'working', text: 'Письмо расшифровывается', reasons: [] }} />;
    // A missing provider takes precedence as the reason, because without it nothing can be said
    // about the key.
    const reasons = [isProviderMissing ? 'Отсутствует криптопровайдер' : NOT_OPENED];
    return <VerdictLines verdict={{ status: 'bad', text: 'Не удалось расшифровать письмо', reasons }} />;
  }
  if (!isSigned && !certificate) return null;
  // With a missing provider, only signed letters that are not encrypted get here, since encrypted
  // ones have returned above. The code below relies on `certificate` being present.
  if (isProviderMissing || !certificate) return <VerdictLines verdict={verdict} />;

  return (
    <>
      {isSigned && <VerdictLines verdict={verdict} />}
      <Facts
        labelWidth={110}
        rows={[
          ['Поставлена', signingTimeInWords(signingTime, certificate, shortTime) || NO_DATA],
          ['Проверена', timeInWords(verifyTime)],
        ]}
      />
      {isDecrypted && !isSigned && <p>Для расшифрования используется сертификат:</p>}
      {signersOf(certificate).map((signer, index) => (
        <Fragment key={index}>
          <div className="certificate">
            <CertificateCategoryIcon
              category={signer.category}
              status={Boolean(signer.status)}
              isUnproven={signer.isUnproven}
              size={24}
            />
            Сертификат подписи
          </div>
          <Facts
            labelWidth={110}
            rows={[
              ['Владелец', signer.subjectFriendlyName],
              ['Выдан', signer.issuerFriendlyName],
              ['Действует до', timeInWords(signer.notAfter)],
            ]}
          />
        </Fragment>
      ))}
      <LinkButton
        onClick={() => {
          // The details open through the store, so they do not depend on this popover, which
          // closes right afterwards.
          dispatch(openSignDetails(letter));
          close();
        }}
      >
        Подробнее
      </LinkButton>
    </>
  );
}
