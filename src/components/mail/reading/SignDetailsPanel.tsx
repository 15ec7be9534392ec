import { Printer, X } from 'lucide-react';
import { longTime } from '../../../shared/longTime';
import { closeCertificateInfo, openCertificateInfo } from '../../../store/certificates/certificateInfo';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { PkiItem } from '../../../types/pkiItem';
import { CertificateChain } from '../../certificateViews/CertificateChain';
import { CertificateFacts } from '../../certificateViews/CertificateFacts';
import { CertificateInfoPanel } from '../../certificateViews/CertificateInfoPanel';
import { SaveToAddressBookMenu } from '../../certificateViews/SaveToAddressBookMenu';
import { useCertificateChain } from '../../certificateViews/useCertificateChain';
import { useOpenedInfo } from '../../certificateViews/useOpenedInfo';
import { AppIconButton } from '../../common/AppIconButton';
import { Facts } from '../../common/Facts';
import { PanelBody } from '../../common/layout';
import { PanelHead } from '../../common/PanelHead';
import { PanelSection } from '../../common/PanelSection';
import { printReport } from '../../printing/printReport';
import { useTabRoute } from '../../shell/tabPlace';
import { senderName } from './people';

const timeInWords = (time: string | null): string => (time ? longTime(time) : 'нет данных');

/** The check of a letter's signature in full: the letter, the signature, the signer and who vouches for him. */
export function SignDetailsPanel() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const letter = useAppSelector(({ user }) => user.messageToShow);
  const certificate = letter?.certificate;
  const chain = useCertificateChain(certificate, route);
  const opened = useOpenedInfo(route);
  if (!letter) return null;

  const close = (): void => {
    dispatch(userActions.setShowSignDetailsPanel(false));
    dispatch(userActions.setMessageToShow(undefined));
    dispatch(closeCertificateInfo(route));
  };
  const closeButton = <AppIconButton title="Закрыть" icon={<X />} clickAction={close} />;
  if (opened)
    return (
      <CertificateInfoPanel
        isCertFromMailSign
        fullRoute={route}
        certForRender={opened}
        certChain={chain}
        closeButton={closeButton}
      />
    );

  const { verifyStatus, signingTime, Subject, From, Date } = letter;
  const isValid = verifyStatus && Boolean(certificate?.status);
  const report = {
    verifyStatus,
    certificate,
    Subject: Subject ?? '',
    From: From ?? '',
    Date: Date ?? undefined,
    signingTime: signingTime || undefined,
  };
  return (
    <>
      <PanelHead title="Проверка подписи письма">
        <AppIconButton
          title="Распечатать"
          icon={<Printer size={18} />}
          clickAction={() => void dispatch(printReport(route, { selectedMessage: report }))}
        />
        {certificate && <SaveToAddressBookMenu certificate={certificate} route={route} />}
        {closeButton}
      </PanelHead>
      <PanelBody>
        <PanelSection title="Письмо">
          <Facts
            rows={[
              ['Тема', Subject],
              ['От', senderName(From)],
              ['Дата', Date && longTime(Date)],
            ]}
          />
        </PanelSection>
        <PanelSection title="Подпись">
          <Facts
            rows={[
              [certificate?.subjectFriendlyName ?? 'Подпись', isValid ? 'Действительна' : 'Недействительна'],
              ['Поставлена', timeInWords(signingTime)],
              ['Математическая корректность', verifyStatus ? 'Верна' : 'Не верна'],
              ...(certificate?.reason && !certificate.status
                ? [['Причина', certificate.reason] as const]
                : []),
            ]}
          />
        </PanelSection>
        {certificate && <Signer certificate={certificate} />}
        <CertificateChain
          chain={chain}
          shown={certificate?.hash}
          onOpen={(one) => dispatch(openCertificateInfo(route, one))}
        />
      </PanelBody>
    </>
  );
}

const Signer = ({ certificate }: { readonly certificate: PkiItem }) => (
  <PanelSection title="Подписчик">
    <CertificateFacts certificate={certificate} />
  </PanelSection>
);
