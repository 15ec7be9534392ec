/*
 * Lists key containers and, when the panel is on, the certificate in the selected one. Selection,
 * ticks and panel state are read from the store under the current `route`, so each tab has its
 * own, while the loading flag and the time of the last store change are common to all tabs. An
 * effect requests the containers, and the rows arrive through `selectSortedContainers`. Clicks and
 * ticks go back to the store as actions, where KeyContainersToolbar reads the ticks.
 */
import { KeyRound } from 'lucide-react';
import { useEffect } from 'react';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { loadContainers } from '../../../store/certificates/keyContainers';
import { selectSortedContainers } from '../../../store/certificates/lists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { KeyContainer } from '../../../types/certificates';
import { CertificateCategoryIcon } from '../../certificateViews/CertificateCategoryIcon';
import { CertificateDetailsView } from '../../certificateViews/CertificateDetailsView';
import { DetailsPanel } from '../../common/panels/DetailsPanel';
import { EmptyList } from '../../common/panels/EmptyList';
import { SideBySide } from '../../common/layout';
import type { FieldColumn } from '../../common/table/column';
import { DataTable } from '../../common/table/DataTable';
import { RowName } from '../../common/table/RowName';
import { useListSort } from '../../common/table/useListSort';
import { useSelectedRow } from '../../common/table/useSelectedRow';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useTabRoute } from '../../shell/tabPlace';
import { KeyContainersToolbar } from './KeyContainersToolbar';

const COLUMNS: readonly FieldColumn<KeyContainer>[] = [
  {
    id: 'friendlyName',
    title: 'Имя контейнера',
    share: 0.7,
    minWidth: 200,
    cell: ({ friendlyName }) => (
      <RowName icon={<CertificateCategoryIcon category="KEYS" />}>{friendlyName}</RowName>
    ),
  },
  {
    id: 'reader',
    title: 'Имя хранилища',
    share: 0.3,
    minWidth: 160,
    isQuiet: true,
    cell: ({ reader }) => reader,
  },
];

/**
 * Kept outside the component, so the table gets the same function on each render.
 */
const idOf = ({ id }: KeyContainer): string => id;

/** Table of the crypto provider's key containers, with its toolbar. */
export function KeyContainersTable() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // The toolbar calls the same selector with the same route, so its "tick all" covers the rows
  // shown here.
  const { containers, ids } = useAppSelector((state) => selectSortedContainers(state, route));
  const selectedId = useAppSelector(({ certificate }) => certificate.selectedContainerId[route]);
  const ticked = useAppSelector(({ certificate }) => certificate.idsOfSelectedContainers[route]);
  const isLoading = useAppSelector(({ certificate }) => certificate.isContainersLoading);
  const isPanelShown = useAppSelector(({ certificate }) => certificate.showPropertyContainerstsPage[route]);

  // Used only as a dependency of the effect below. A new value makes the effect run again,
  // although the load itself is not given the time.
  const changedAt = useAppSelector(({ certificate }) => certificate.storesChangedAt);

  // Reloads the list after each change of the stores, because requests and imports create containers.
  useEffect(() => {
    void dispatch(loadContainers(route));
  }, [dispatch, route, changedAt]);

  // Both a click on a row and `useSelectedRow` select through this function, so the store is the
  // one place that holds the selection.
  const select = (id: string): void =>
    void dispatch(certificatesActions.changeSelectedContainerId({ index: route, id }));
  const listSort = useListSort(COLUMNS, 'friendlyName');
  // While there is no sort yet, the first argument is the falsy `sort` and not the ids, so the
  // hook has no rows to choose from before their order is known.
  useSelectedRow(listSort.sort && ids, selectedId, select);
  return (
    <>
      <KeyContainersToolbar />
      <SideBySide>
        <DataTable
          name="containers"
          label="Ключи"
          columns={COLUMNS}
          rows={containers}
          idOf={idOf}
          {...listSort}
          selectedId={selectedId}
          onSelect={({ id }) => select(id)}
          ticked={ticked}
          onTick={(id) => dispatch(certificatesActions.addToListOfSelectedContainers({ index: route, id }))}
          isLoading={isLoading}
          empty={<EmptyTabPlaceholder tab="containers" />}
        />
        {isPanelShown && (
          <ContainerCertificatePanel container={containers.find(({ id }) => id === selectedId)} />
        )}
      </SideBySide>
    </>
  );
}

/**
 * Tells two empty cases apart. With no container, because none is selected or a reload has removed
 * it, the panel is not drawn at all. With a container that holds no certificate, the panel is
 * drawn with a note saying so.
 */
function ContainerCertificatePanel({ container }: { readonly container: KeyContainer | undefined }) {
  const route = useTabRoute();
  if (!container) return null;
  return (
    <DetailsPanel label="Сертификат">
      {container.certificate ? (
        <CertificateDetailsView certsForRender={container.certificate} fullRoute={route} />
      ) : (
        <EmptyList icon={KeyRound} text="В контейнере отсутствуют сертификаты" />
      )}
    </DetailsPanel>
  );
}
