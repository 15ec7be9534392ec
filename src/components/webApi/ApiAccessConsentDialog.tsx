/*
 * Shows the pending access question of a web service and sends the user's answer to the store. The
 * choices are collected in a local draft, which is sent only when the user saves; closing or
 * cancelling sends a refusal instead. Two subpages, for the details of the service's certificate
 * and for choosing a signing certificate, take the place of the question for a while. Draft, tab
 * and subpage live in one component, so they outlast these changes.
 */
import Button from '@mui/material/Button';
import { styled } from '@mui/material/styles';
import { type ReactNode, useId, useState } from 'react';
import { readableNames } from '../../shared/text/readableNames';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { answerCommand } from '../../store/webApi/answers';
import { selectDialogQuestion } from '../../store/webApi/questions';
import type { AccessAnswer, ApiQuestion } from '../../types/webApi';
import { ChainCompositionList } from '../certificateViews/ChainCompositionList';
import { DialogFrame } from '../common/dialogs/DialogFrame';
import { Facts } from '../common/panels/Facts';
import { LinkButton } from '../common/actions/LinkButton';
import { PageTabs } from '../common/panels/PageTabs';
import { PanelSection } from '../common/panels/PanelSection';
import { StatusIcon } from '../common/icons/Status';
import { TabPanel } from '../common/panels/TabPanel';
import { SignCertificateEditCard } from '../signProfiles/SignCertificateEditCard';
import { ConnectionSecurityStatus, VerdictLine } from './ConnectionSecurityStatus';
import { serviceCertificateRows } from './serviceCertificateRows';
import { isServiceCertificateValid, whyServiceCertificateInvalid } from './resourceVerdict';
import { ServiceOptions } from './ServiceOptions';
import { ACCESS_TITLE } from './texts';
import { TrustedServiceSignCertificateTable } from './TrustedServiceSignCertificateTable';

/**
 * Shared by the question and both subpages, so that the dialog does not change its width between
 * them.
 */
const WIDTH = 560;

/** Fixed height, so that the dialog keeps its size when the user changes between its tabs. */
const Page = styled('div')(({ theme: { palette, typography } }) => ({
  height: 256,
  maxHeight: '45vh',
  overflowY: 'auto',
  paddingTop: 20,
  display: 'flex',
  flexDirection: 'column',
  gap: 16,
  '& section > h2': { ...typography.caption, margin: 0, color: palette.text.secondary },
}));

/**
 * Given to `ServiceOptions` as its `Section`. `Page` styles the title through the selector
 * `section > h2`, so the heading must stay a direct child of the section.
 */
const Option = ({ title, children }: { readonly title: string; readonly children: ReactNode }) => (
  <section aria-label={title}>
    <h2>{title}</h2>
    {children}
  </section>
);

/** Asks whether a web service may use the program, and for what. */
export function ApiAccessConsentDialog() {
  // The key gives every callback channel a `Consent` of its own. React reads the initial values of
  // `useState` only on mounting, so without the key a following question would start with the
  // choices made for the previous service.
  const question = useAppSelector((state) => selectDialogQuestion(state, 'access'));
  return question && <Consent key={question.callbackChannel} question={question} />;
}

/**
 * The parameters of a positive answer. The draft has exactly this type, so it can be sent as it
 * is.
 */
type Parameters = Extract<AccessAnswer, { action: true }>['params'];

function Consent({ question }: { readonly question: ApiQuestion<'access'> }) {
  const dispatch = useAppDispatch();
  // `before` may be missing. The draft then starts with no signing certificate and with
  // `archivedCopy` off; otherwise these two values are taken from it.
  const { cert, chain, before } = question.question;
  // If the certificate has changed, this may be a different service, so background permissions must be granted again.
  const [params, setParams] = useState<Parameters>({
    signCertificate: before?.signCertificate ?? null,
    archivedCopy: before?.archivedCopy ?? false,
    diagnosticBackgroundMode: false,
    verifySignBackgroundMode: false,
  });
  // Passed to both `PageTabs` and `TabPanel`, which need the same id to belong together.
  const row = useId();
  // Index into the titles of `PageTabs`: 0 shows the connection and the certificate, 1 the
  // options.
  const [tab, setTab] = useState(0);
  /** Subpage shown instead of the question. */
  const [page, setPage] = useState<'certificate' | 'signers'>();
  // Every page uses this for `close`, so closing a subpage also refuses access and does not lead
  // back to the question.
  const refuse = (): void => void dispatch(answerCommand(question, { action: false }));
  // Leaves the subpage without an answer. The draft and the chosen tab stay as they were.
  const back = (): void => setPage(undefined);
  // The draft stores null for "no certificate", but the components below get undefined.
  const signCertificate = params.signCertificate ?? undefined;

  // The check of `cert` also narrows its type for the rows below. Without a certificate, the
  // question itself is shown.
  if (page === 'certificate' && cert) {
    return (
      <DialogFrame isOpen width={WIDTH} close={refuse} back={back} title="Сертификат ресурса">
        <CertificateVerdict certificate={cert} />
        <div style={{ marginTop: 24 }}>
          <PanelSection title="Сведения о сертификате">
            <Facts labelWidth={164} rows={serviceCertificateRows(cert)} />
          </PanelSection>
          <ChainCompositionList certChain={chain.toReversed()} />
        </div>
      </DialogFrame>
    );
  }
  if (page === 'signers') {
    return (
      <DialogFrame isOpen width={WIDTH} close={refuse} back={back} title="Выбрать сертификат подписи">
        <TrustedServiceSignCertificateTable
          chosen={signCertificate}
          choose={(certificate) => {
            // A choice without a certificate is stored as null, which clears the earlier one. The
            // other parameters must be copied, because `setParams` replaces the whole object.
            setParams({ ...params, signCertificate: certificate ?? null });
            // Choosing returns to the question at once, but nothing is sent until the user saves
            // there.
            back();
          }}
        />
      </DialogFrame>
    );
  }
  return (
    <DialogFrame
      isOpen
      isUnexpected
      width={WIDTH}
      close={refuse}
      title={ACCESS_TITLE}
      actions={
        <>
          <Button variant="outlined" onClick={refuse}>
            Отменить
          </Button>
          <Button
            variant="contained"
            onClick={() => dispatch(answerCommand(question, { action: true, params }))}
          >
            Сохранить
          </Button>
        </>
      }
    >
      <b>{readableNames(question.parsedURL.hostname)}</b> запрашивает доступ к Кворвекс ГОСТ. Ресурс сможет
      обращаться к приложению для выполнения различных операций. Настройки ресурса будут сохранены в сетевом
      профиле раздела Документы.
      <PageTabs
        {...{ row }}
        titles={['Сведения о ресурсе', 'Параметры']}
        value={tab}
        onChange={setTab}
        style={{ padding: 0, marginTop: 8 }}
      />
      <TabPanel as={Page} {...{ row }} index={tab}>
        {tab === 0 ? (
          <>
            <ConnectionSecurityStatus certificate={cert} />
            <CertificateVerdict certificate={cert}>
              {cert && (
                <div>
                  <LinkButton onClick={() => setPage('certificate')}>Подробнее</LinkButton>
                </div>
              )}
            </CertificateVerdict>
          </>
        ) : (
          <>
            <SignCertificateEditCard
              signCertificate={signCertificate}
              openChangeCertificate={() => setPage('signers')}
              removeSignCert={() => setParams({ ...params, signCertificate: null })}
            />
            <ServiceOptions
              service={params}
              change={(changes) => setParams({ ...params, ...changes })}
              Section={Option}
            />
          </>
        )}
      </TabPanel>
    </DialogFrame>
  );
}

interface CertificateVerdictProps {
  /**
   * May be empty when the service presents no certificate, so the verdict must cover that case
   * too.
   */
  readonly certificate: ApiQuestion<'access'>['question']['cert'];
  readonly children?: ReactNode;
}

/**
 * Shows the verdict on the question's first tab and again above the certificate details, where it
 * has no children.
 */
function CertificateVerdict({ certificate, children }: CertificateVerdictProps) {
  const isValid = isServiceCertificateValid(certificate);
  const reason = whyServiceCertificateInvalid(certificate);
  // With an invalid certificate, the general verdict comes first and the reason, if there is one,
  // on a line below. Without a certificate, the reason takes the place of the verdict, and the
  // second condition keeps it from appearing twice.
  return (
    <VerdictLine icon={<StatusIcon status={isValid ? 'good' : 'bad'} size={20} />}>
      {isValid ? (
        'Сертификат ресурса действителен'
      ) : (
        <div className="broken">{certificate ? 'Сертификат ресурса недействителен' : reason}</div>
      )}
      {certificate && reason && <div className="reason">{reason}</div>}
      {children}
    </VerdictLine>
  );
}
