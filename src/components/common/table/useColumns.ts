/*
 * Chooses the columns and widths of a table: widths from the props win over those in the store,
 * and new widths go to `onWidths` if given, or else to the store under the list's name.
 */
import { useMemo } from 'react';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { saveColumnWidths } from '../../../store/user/columnWidths';
import type { ColumnWidths } from '../../../store/user/userState';
import { columnsBesidePanel } from './column';
import type { DataTableProps } from './DataTable';

/**
 * Keeps the reference the same between renders while a list has no widths; a literal `{}` would be
 * a new object each time.
 */
const NO_WIDTHS: ColumnWidths = {};

/** Returns the visible columns and their widths. A list beside a side panel has separate widths. */
export function useColumns<Row>(props: DataTableProps<Row>) {
  const { isBesidePanel = false } = props;
  const dispatch = useAppDispatch();
  const list = isBesidePanel ? `${props.name}:panel` : props.name;
  const storedWidths = useAppSelector(({ user }) => user.columnWidths[list]);
  const columns = useMemo(
    () => (isBesidePanel ? columnsBesidePanel(props.columns) : props.columns),
    [props.columns, isBesidePanel],
  );
  return {
    columns,
    widths: props.widths ?? storedWidths ?? NO_WIDTHS,
    setWidths: props.onWidths ?? ((widths: ColumnWidths) => void dispatch(saveColumnWidths(list, widths))),
  };
}
