/*
 * Offers the reload control that fits the open section. Nothing is drawn while the provider is
 * missing. For keys, a click dispatches a container load for the current tab, and any other
 * section gets the shared refresh button.
 */
import { loadContainers } from '../../store/certificates/keyContainers';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { selectIsProviderMissing } from '../../store/user/selectors';
import { RefreshButton } from '../certificateViews/RefreshButton';
import { RefreshIconButton } from '../common/actions/RefreshIconButton';
import { useTabRoute } from '../shell/tabPlace';

/** Button beside the title that reloads the open section. */
export function CertificatesRefreshButton() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  const isAboutKeys = useAppSelector(({ certificate }) => certificate.menuChoosed === 'KEYS');
  const isBusy = useAppSelector(({ certificate }) => certificate.isContainersLoading);
  // The hooks come before these returns, because React needs the same hooks to run on each render.
  if (isProviderMissing) return null;
  if (!isAboutKeys) return <RefreshButton />;
  // Passes `isAsked`, unlike the loads that KeyContainersTable starts by itself.
  return (
    <RefreshIconButton
      isBusy={isBusy}
      clickAction={() => void dispatch(loadContainers(route, { isAsked: true }))}
    />
  );
}
