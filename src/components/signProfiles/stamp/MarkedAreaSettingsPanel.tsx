/*
 * Shows the stamp settings of the current tab in a drawer. Two flags in the store, kept by route,
 * decide whether it is open and whether it shows the lines of the stamp or the two tabs with
 * geometry and look. The content reads the stamp through useStamp and keeps its preview up to date
 * while it is mounted.
 */
import { useId, useState } from 'react';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { StampPanelSections } from '../../../types/pdfStamp';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { PanelBody } from '../../common/layout';
import { PageTabs } from '../../common/panels/PageTabs';
import { TabPanel } from '../../common/panels/TabPanel';
import { useTabRoute } from '../../shell/tabPlace';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { MarkedAreaSettingsContent } from './MarkedAreaSettingsContent';
import { MarkedAreaSettingsTabs } from './MarkedAreaSettingsTabs';
import { RequisitesSettingsPanelContent } from './RequisitesSettingsPanelContent';
import { useStamp } from './useStamp';
import { useStampPreview } from './useStampPreview';

const WIDTH = 540;

/**
 * Panel for size, position and look of the stamp on signed PDF files. The button "Настроить штамп" opens it with
 * `changeOpenSettingsPanel`.
 */
export function MarkedAreaSettingsPanel() {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  // Undefined for a tab whose settings were never opened. The defaults below then keep the drawer
  // closed.
  const sections = useAppSelector(({ documents }) => documents.pdfViewerParameters[fullRoute]?.openSettings);
  const { showPdfMarkedAreaSettings: isOpen = false, showPdfRequisitesSettings: isOnRequisites = false } =
    sections ?? {};
  const { area } = useStamp();
  const show = (params: StampPanelSections): void => {
    dispatch(documentsActions.changeOpenSettingsPanel({ fullRoute, params }));
  };
  const close = (): void => show({ showPdfMarkedAreaSettings: false });
  return (
    <TopBarDrawer
      isOpen={isOpen}
      close={close}
      title={isOnRequisites ? area.title || 'Моя подпись' : 'Свойства штампа'}
      back={isOnRequisites ? () => show({ showPdfRequisitesSettings: false }) : undefined}
      width={WIDTH}
    >
      <MarkedAreaSettings isOnRequisites={isOnRequisites} />
      <DialogButtonRow cancelAction={close} cancelTitle="Закрыть" />
    </TopBarDrawer>
  );
}

/**
 * Holds the chosen tab for both views, so coming back from the lines of the stamp shows the tab
 * that was left.
 */
function MarkedAreaSettings({ isOnRequisites }: { readonly isOnRequisites: boolean }) {
  // Called before the early return, as hooks must be, so the preview is also updated while the
  // lines are edited.
  useStampPreview();
  const row = useId();
  const [tab, setTab] = useState(0);
  const { area } = useStamp();
  if (isOnRequisites) {
    return (
      <PanelBody>
        <RequisitesSettingsPanelContent />
      </PanelBody>
    );
  }
  // The shared row id links the tab buttons to their panel. Without dimensions there is no area to
  // edit, so a note replaces the content of both tabs.
  return (
    <>
      <PageTabs {...{ row }} titles={['Основное', 'Внешний вид']} value={tab} onChange={setTab} />
      <TabPanel as={PanelBody} {...{ row }} index={tab}>
        {!area.dimensionsDocument ? (
          'Область не размечена'
        ) : tab === 0 ? (
          <MarkedAreaSettingsContent />
        ) : (
          <MarkedAreaSettingsTabs />
        )}
      </TabPanel>
    </>
  );
}
