/*
 * Edits an allowed web service in a tab, with the working copy held in the store under the tab's
 * key. The first page writes each change to that draft, and the new draft comes back through the
 * selector and renders the form again. The second page shows the connection and the server
 * certificate, and can open an issuer in a side panel. The draft from the first render is kept as
 * a baseline for detecting unsaved changes and for saving. After a save, the tab closes only if
 * the save reports success.
 */
import { styled } from '@mui/material/styles';
import { useId, useState } from 'react';
import { haveSameJson } from '../../shared/haveSameJson';
import { certificatesActions } from '../../store/certificates/certificatesSlice';
import { openCertificateInfo } from '../../store/certificates/certificateInfo';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { saveEditedService } from '../../store/webApi/allowedServices';
import { webApiActions } from '../../store/webApi/webApiSlice';
import type { TrustedServiceRecord } from '../../types/trustedService';
import { CertificateInfoPanel } from '../certificateViews/CertificateInfoPanel';
import { useOpenedInfo } from '../certificateViews/useOpenedInfo';
import { DetailsPanel } from '../common/panels/DetailsPanel';
import { DialogButtonRow } from '../common/dialogs/DialogButtonRow';
import { FormPage } from '../common/fields/FormPage';
import { FormSection } from '../common/fields/FormSection';
import { SideBySide, Stacked } from '../common/layout';
import { PageTabs } from '../common/panels/PageTabs';
import { TabPanel } from '../common/panels/TabPanel';
import { useSavedForm } from '../common/fields/useSavedForm';
import { useTabKey, useTabRoute } from '../shell/tabPlace';
import { useCloseTab } from '../shell/useCloseTab';
import { useUnsavedChanges } from '../shell/useUnsavedChanges';
import { SignCertificateEditCard } from '../signProfiles/SignCertificateEditCard';
import { ConnectionSecurityStatus } from './ConnectionSecurityStatus';
import { ResourceCertificateCard } from './ResourceCertificateCard';
import { ServiceAddress } from './ServiceAddress';
import { ServiceOptions } from './ServiceOptions';

/** Has the same vertical padding as the title of a section, so that its content is aligned with the title beside it. */
const InLine = styled('div')({ padding: '6px 0' });

/** Form for the permissions of an allowed web service. */
export function TrustedServiceEditForm() {
  // Both the draft and the changes made in Parameters are addressed by this key, so forms in
  // different tabs do not affect each other.
  const key = useTabKey();
  const draft = useAppSelector(({ webApi }) => webApi.trustedServiceDrafts[key]);
  // A closed tab may be rendered once more after its draft is deleted.
  return draft && <ServiceForm draft={draft} />;
}

function ServiceForm({ draft }: { readonly draft: TrustedServiceRecord }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // Read by the same route that `onOpen` passes to openCertificateInfo below. The panel is
  // rendered on the second page only, so going back to the first one hides it without closing it.
  const opened = useOpenedInfo(route);
  // Given to both the tab row and the panel to tie them together. `useId` keeps it distinct if
  // several such forms are mounted.
  const row = useId();
  const [page, setPage] = useState(0);
  // `useState` ignores its argument after the first render, so this stays the draft as it was on
  // mount while `draft` follows the store. Reading it from the store each time would make the two
  // equal, and no change would be noticed.
  const [begun] = useState(draft);
  // Compared by content, because an edited draft may be a new object that again holds the original
  // values.
  useUnsavedChanges(!haveSameJson(draft, begun));
  const close = useCloseTab();

  // `check` validates nothing: it returns the route whatever the draft contains.
  const { form, button } = useSavedForm({
    check: () => route,
    save: async () => {
      // Gets the route and the baseline, not the current draft. The result must be awaited before
      // closing: on a falsy one the tab stays open, and the user can try again or cancel.
      if (await dispatch(saveEditedService(route, begun))) close();
    },
  });

  return (
    <Stacked sx={{ backgroundColor: 'background.paper' }}>
      <PageTabs
        {...{ row }}
        titles={['Параметры', 'Сведения о ресурсе']}
        value={page}
        onChange={setPage}
        isOfScreen
      />
      <TabPanel as={SideBySide} {...{ row }} index={page}>
        <FormPage
          {...form}
          // The tabs above the form already draw a line.
          sx={{ borderTop: 0 }}
        >
          {page === 0 ? (
            <Parameters draft={draft} />
          ) : (
            <>
              <FormSection title="Статус соединения">
                <InLine>
                  <ConnectionSecurityStatus certificate={draft.certificate} />
                </InLine>
              </FormSection>
              <FormSection title="Сертификат ресурса">
                <InLine>
                  <ResourceCertificateCard
                    service={draft}
                    onOpen={(issuer) => dispatch(openCertificateInfo(route, issuer))}
                  />
                </InLine>
              </FormSection>
            </>
          )}
        </FormPage>
        {page === 1 && opened && (
          <DetailsPanel label="Сертификат">
            <CertificateInfoPanel certForRender={opened} certChain={draft.chain} fullRoute={route} />
          </DetailsPanel>
        )}
      </TabPanel>
      <DialogButtonRow cancelAction={close} {...button} />
    </Stacked>
  );
}

/**
 * The editable page. It keeps no copy of the values, so what it shows is always the draft it was
 * given.
 */
function Parameters({ draft }: { readonly draft: TrustedServiceRecord }) {
  const dispatch = useAppDispatch();
  const key = useTabKey();
  // The record may hold null for "no certificate", while the components below take undefined.
  // Removal goes the other way and writes null to the draft.
  const signCertificate = draft.signCertificate ?? undefined;
  // Takes only the fields that change, such as `{ signCertificate: null }`, and sends them with
  // the tab's key.
  const change = (serviceDraft: Partial<TrustedServiceRecord>): void =>
    void dispatch(webApiActions.changeTrustedServiceDraft({ key, serviceDraft }));
  // Opens a selection panel through the store. No callback is passed, so a choice can reach this
  // form only as a change of the draft. The current certificate is handed over as a list of one,
  // or an empty list if there is none.
  const chooseCertificate = (): void => {
    dispatch(
      certificatesActions.changeSettingsCertificatesPanel({
        show: true,
        title: 'Сертификат подписи',
        typeCertificates: ['MY'],
        addCert: signCertificate ? [signCertificate] : [],
        typeOperation: 'signTrustedService',
      }),
    );
  };
  return (
    <>
      <FormSection title="Общие">
        <InLine>
          <ServiceAddress name={draft.name} />
        </InLine>
      </FormSection>
      <SignCertificateEditCard
        signCertificate={signCertificate}
        openChangeCertificate={chooseCertificate}
        removeSignCert={() => change({ signCertificate: null })}
      />
      <ServiceOptions service={draft} change={change} Section={FormSection} />
    </>
  );
}
