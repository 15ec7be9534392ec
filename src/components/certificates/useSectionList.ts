/*
 * Connects the table of certificates to the store. Rows, selection and ticks are read for the open
 * section, and the handlers write back under the same `menuChoosed`, so each section keeps its own
 * selection and ticks.
 */
import { selectSortedCertificates } from '../../store/certificates/lists';
import { certificatesActions } from '../../store/certificates/certificatesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import type { FieldColumn } from '../common/table/column';
import { useListSort } from '../common/table/useListSort';
import { useSelectedRow } from '../common/table/useSelectedRow';

/**
 * Stands outside the hook so that the table gets the same function on every render.
 */
const idOf = ({ id }: PkiItem): string => id!;

/** Returns the props of the `DataTable` that lists the open section. */
export function useSectionList(columns: readonly FieldColumn<PkiItem>[]) {
  const dispatch = useAppDispatch();
  const menuChoosed = useAppSelector(({ certificate }) => certificate.menuChoosed);
  const { certs, ids } = useAppSelector(selectSortedCertificates);
  const selectedId = useAppSelector(({ certificate }) => certificate.selectedCertId[menuChoosed]);
  const ticked = useAppSelector(({ certificate }) => certificate.checkedCertsIds[menuChoosed]);
  const isLoading = useAppSelector(({ certificate }) => certificate.isCertificatesLoading);
  const isBesidePanel = useAppSelector(({ user }) => user.showRightPanel);
  const select = (selectedCertId: string): void =>
    void dispatch(certificatesActions.changeSelectedCertId({ menuChoosed, selectedCertId }));
  // The first column supplies the initial argument for sorting, so `columns` must not be empty.
  const listSort = useListSort(columns, columns[0]!.id);
  // The ids are passed on only once there is a sort; until then the hook gets the empty sort value
  // instead of a list.
  useSelectedRow(listSort.sort && ids, selectedId, select);
  return {
    rows: certs,
    idOf,
    columns,
    isBesidePanel,
    ...listSort,
    selectedId,
    onSelect: ({ id }: PkiItem) => select(id!),
    ticked,
    onTick: (id: readonly string[]) =>
      void dispatch(certificatesActions.addToListOfCheckedCertificates({ menuChoosed, id })),
    isLoading,
  };
}
