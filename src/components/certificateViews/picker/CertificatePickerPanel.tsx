import { X } from 'lucide-react';
import { Activity, useLayoutEffect } from 'react';
import { closeCertificateInfo } from '../../../store/certificates/certificateInfo';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { tabKey } from '../../../store/user/routes';
import { userActions } from '../../../store/user/userSlice';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { PanelHead } from '../../common/panels/PanelHead';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { useTabRoute } from '../../shell/tabPlace';
import { CertificateInfoPanel } from '../CertificateInfoPanel';
import { useOpenedInfo } from '../useOpenedInfo';
import { PickerContent } from './PickerContent';

const closePicker =
  (route: string): AppThunk =>
  (dispatch, getState) => {
    if (!getState().certificate.settingsCertificatesPanel.showPanel) return;
    dispatch(certificatesActions.changeSettingsCertificatesPanel({ show: false }));
    dispatch(userActions.setShowPersonInfo(false));
    dispatch(closeCertificateInfo(route));
  };

/**
 * Closes the panel when the user switches to another tab. If a web service asks for certificates, the panel opens together with a
 * new tab and must stay open.
 */
const leavePicker =
  (route: string): AppThunk =>
  (dispatch, getState) => {
    const { typeOperation } = getState().certificate.settingsCertificatesPanel;
    if (typeOperation !== `APIExportCerts.${tabKey(route)}`) dispatch(closePicker(route));
  };

/**
 * Panel for choosing certificates, shared by several areas. It is opened with `changeSettingsCertificatesPanel`. The area that
 * opens it defines in its `certificateOwners` what happens when the user ticks a certificate.
 */
export function CertificatePickerPanel() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { showPanel, title } = useAppSelector(({ certificate }) => certificate.settingsCertificatesPanel);
  const shown = useOpenedInfo(route);
  const close = (): void => void dispatch(closePicker(route));

  useLayoutEffect(() => void dispatch(leavePicker(route)), [route, dispatch]);

  const cross = <AppIconButton title="Закрыть" icon={<X />} clickAction={close} />;
  return (
    <TopBarDrawer isOpen={showPanel} close={close} title={title} width={640} hasOwnHead>
      {/* Only hidden while details are shown, so that search and scroll position are kept. */}
      <Activity mode={shown ? 'hidden' : 'visible'}>
        <PanelHead title={title}>{cross}</PanelHead>
        <PickerContent />
      </Activity>
      {shown && <CertificateInfoPanel certForRender={shown} fullRoute={route} closeButton={cross} />}
    </TopBarDrawer>
  );
}
