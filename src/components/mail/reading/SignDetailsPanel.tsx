/*
 * Shows the result of checking a letter's signature: the verdict, the signer, the certificate
 * chain and any further signers. The letter comes from `messageToShow` in the store, so the panel
 * needs no props and draws nothing without one. A certificate opened from the chain takes the
 * place of all this, with the same close button. Printing checks the signature again and reports
 * on the result, and saving to the address book can have the letter checked anew. A click outside
 * the panel closes it.
 */
import Box from '@mui/material/Box';
import ClickAwayListener from '@mui/material/ClickAwayListener';
import { Printer, X } from 'lucide-react';
import { subjectRows } from '../../../shared/certificates/certificateNames';
import { longTime } from '../../../shared/text/dates';
import { isPast } from '../../../shared/text/isPast';
import { letterVerdict, signersOf } from '../../../shared/mail/letterVerdict';
import { senderName } from '../../../shared/mail/senderName';
import { signingTimeInWords } from '../../../shared/certificates/signingTimeInWords';
import { openCertificateInfo } from '../../../store/certificates/certificateInfo';
import { closeSignDetails } from '../../../store/mail/letters/signDetails';
import { verifyOrDecryptMessage } from '../../../store/mail/letters/verifyOrDecryptMessage';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import type { DateOrIso } from '../../../types/fileInfo';
import type { MailMessage } from '../../../types/mailMessage';
import type { PkiItem } from '../../../types/pkiItem';
import { CertificateChainList } from '../../certificateViews/CertificateChainList';
import { CertificateInfoPanel } from '../../certificateViews/CertificateInfoPanel';
import { detailRows } from '../../certificateViews/detailRows';
import { SaveToAddressBookMenu } from '../../certificateViews/SaveToAddressBookMenu';
import { useCertificateChain } from '../../certificateViews/useCertificateChain';
import { useOpenedInfo } from '../../certificateViews/useOpenedInfo';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { Facts } from '../../common/panels/Facts';
import { PanelBody } from '../../common/layout';
import { PanelHead } from '../../common/panels/PanelHead';
import { PanelSection } from '../../common/panels/PanelSection';
import { VerdictLines } from '../../letter/marks/VerdictLines';
import { printReport } from '../../printing/printReport';
import { useTabRoute } from '../../shell/tabPlace';

/**
 * Shared by all lists of facts here, so that their values line up from section to section.
 */
const LABELS = 164;
const NO_DATA = 'нет данных';
/**
 * An empty text from `longTime` becomes "нет данных", so a row with a time is never left blank.
 */
const timeInWords = (time?: DateOrIso | null): string => longTime(time) || NO_DATA;

/**
 * Replaces the values that the report does not take: a missing subject or sender becomes an empty
 * string, a `null` date and an empty signing time become undefined. The other fields pass through
 * unchanged.
 */
const reportOf = ({ Subject, From, Date, signingTime, ...letter }: MailMessage) => ({
  ...letter,
  Subject: Subject ?? '',
  From: From ?? '',
  Date: Date ?? undefined,
  signingTime: signingTime || undefined,
});

/** Prints a report on the signature. Checks the signature again first, because its certificate may have been revoked since. */
const print =
  (route: string, letter: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch) => {
    // The report is made from the letter that the check returns, since the one passed in still has
    // the old result. If the check throws, nothing is printed.
    const checked = await dispatch(verifyOrDecryptMessage(route, letter));
    await dispatch(printReport(route, { selectedMessage: reportOf(checked) }));
  };

/** Details of the signature of a letter, with the signer and the certificate chain. */
export function SignDetailsPanel() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const letter = useAppSelector(({ user }) => user.messageToShow);
  const certificate = letter?.certificate;
  // Hooks have to run before the return for a missing letter, so `certificate` may be undefined
  // here. That is also the case for a letter without a certificate.
  const chain = useCertificateChain(certificate, route);
  const opened = useOpenedInfo(route);
  if (!letter) return null;

  const close = (): void => void dispatch(closeSignDetails(route));
  // Used in both views, so that the panel can be closed from either.
  const closeButton = <AppIconButton title="Закрыть" icon={<X />} clickAction={close} />;
  // `ClickAwayListener` needs a single child that can hold a ref, which a fragment cannot.
  // `display: contents` keeps this `div` out of the layout, so the head and the body are laid out
  // as if they were direct children of the surrounding panel.
  return (
    <ClickAwayListener onClickAway={close}>
      <div style={{ display: 'contents' }}>
        {opened ? (
          <CertificateInfoPanel
            isCertFromMailSign
            fullRoute={route}
            certForRender={opened}
            certChain={chain}
            closeButton={closeButton}
          />
        ) : (
          <>
            <PanelHead title="Проверка подписи письма">
              <AppIconButton
                title="Распечатать"
                icon={<Printer size={18} />}
                disabled={letter.isBeingChecked}
                clickAction={() => void dispatch(print(route, letter))}
              />
              {certificate && (
                <SaveToAddressBookMenu
                  certificate={certificate}
                  route={route}
                  refresh={() => void dispatch(verifyOrDecryptMessage(route, letter, { isAsked: true }))}
                />
              )}
              {closeButton}
            </PanelHead>
            <PanelBody>
              <LetterSections letter={letter} />
              {certificate && <SignerSections certificate={certificate} />}
              <CertificateChainList
                chain={chain}
                shown={certificate?.hash}
                onOpen={(one) => dispatch(openCertificateInfo(route, one))}
              />
              {signersOf(certificate)
                .slice(1)
                .map((cosigner, index) => (
                  <SignerSections key={index} certificate={cosigner} />
                ))}
            </PanelBody>
          </>
        )}
      </div>
    </ClickAwayListener>
  );
}

/**
 * Facts about the letter and its signature. They are drawn even without a certificate, while the
 * sections on the signer need one.
 */
function LetterSections({ letter }: { readonly letter: MailMessage }) {
  const { Subject, From, Date, signingTime, verifyTime, verifyStatus, isBeingChecked, checkFailure } = letter;
  const verdict = letterVerdict(letter, useAppSelector(selectIsProviderMissing));
  // Mathematical correctness is stated only after a finished check that has not failed and has
  // found a certificate. Otherwise an unset `verifyStatus` would read as "Не верна" although
  // nothing is known; the row says "нет данных" instead.
  const isKnown = !isBeingChecked && checkFailure === undefined && letter.certificate !== undefined;
  return (
    <>
      <PanelSection title="Письмо">
        <Facts
          labelWidth={LABELS}
          rows={[
            ['Тема', Subject],
            ['От', senderName(From)],
            ['Дата', longTime(Date)],
          ]}
        />
      </PanelSection>
      <PanelSection title="Подпись">
        <VerdictLines verdict={verdict} />
        <Facts
          labelWidth={LABELS}
          rows={[
            ['Поставлена', signingTimeInWords(signingTime, letter.certificate) || NO_DATA],
            ['Проверена', timeInWords(verifyTime)],
            ['Математическая корректность', isKnown ? (verifyStatus ? 'Верна' : 'Не верна') : NO_DATA],
          ]}
        />
      </PanelSection>
    </>
  );
}

/**
 * Drawn for the main signer above the chain and for each further one below it. The main signer is
 * the first in `signersOf`, so the panel skips that entry to avoid showing him twice.
 */
function SignerSections({ certificate }: { readonly certificate: PkiItem }) {
  const { issuerFriendlyName, notBefore, notAfter } = certificate;
  // Shows an end of the validity period, in red if the present moment is on the wrong side of it.
  const time = (moment: DateOrIso | undefined, isWrong: boolean) => (
    <Box component="span" sx={isWrong ? { color: 'error.main' } : undefined}>
      {timeInWords(moment)}
    </Box>
  );
  // The start is wrong while it is still ahead, the end once it has passed: an expired certificate
  // gets a red end only, one not yet valid a red start only. A missing date is not marked, and
  // checking it first is what permits the `!`. The row with the algorithm is picked by its label,
  // so it would vanish if `detailRows` named it differently.
  return (
    <>
      <PanelSection title="Подписчик">
        <Facts labelWidth={LABELS} rows={subjectRows(certificate)} />
      </PanelSection>
      <PanelSection title="Сертификат подписчика">
        <Facts
          labelWidth={LABELS}
          rows={[
            ['Издатель', issuerFriendlyName],
            ['Действителен с', time(notBefore, Boolean(notBefore) && !isPast(notBefore!))],
            ['Действителен до', time(notAfter, Boolean(notAfter) && isPast(notAfter!))],
            ...detailRows(certificate).filter(([label]) => label === 'Алгоритм подписи'),
          ]}
        />
      </PanelSection>
    </>
  );
}
