/*
 * Offers a button that opens a popover with one row per table column. Switching a column on or
 * off, dragging its row onto another or stepping it with the grip each builds a new column list
 * and dispatches it to be saved. The rows are drawn from the list in the store, so no copy is kept
 * here; local state holds only the open popover's anchor and the dragged column.
 */
import Popover from '@mui/material/Popover';
import { styled } from '@mui/material/styles';
import Switch from '@mui/material/Switch';
import { Columns3Cog } from 'lucide-react';
import { useState } from 'react';
import { type ContactColumn, swapColumns } from '../../../store/contacts/columns';
import { saveColumns } from '../../../store/contacts/tableLayout';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { DragGrip } from '../../common/DragGrip';

const List = styled('ul')(({ theme: { look, typography } }) => ({
  ...typography.body2,
  width: 320,
  margin: 0,
  padding: '4px 0',
  listStyle: 'none',
  '& li': {
    display: 'flex',
    alignItems: 'center',
    gap: 8,
    height: look.size.menuRow,
    paddingLeft: 12,
    '&:hover': { backgroundColor: look.row.hover },
  },
  '& label, & li > span:last-child': {
    flex: 1,
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'space-between',
    height: '100%',
    paddingRight: 16,
  },
  '& label': { cursor: 'pointer' },
}));

const Title = styled('h2')(({ theme: { typography } }) => ({
  ...typography.h6,
  margin: '16px 16px 4px',
}));

/** Lets the user choose the columns of the table and their order. */
export function ContactColumnChooser() {
  const dispatch = useAppDispatch();
  const columns = useAppSelector(({ contacts }) => contacts.columnsSettings);
  // Also tells whether the popover is open: null means closed.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [dragged, setDragged] = useState<number>();

  // Copies the changed column and the array, because objects from the store must not be modified.
  const toggle = (id: number): void => {
    const next = columns.map((one) => (one.id === id ? { ...one, checked: !one.checked } : one));
    dispatch(saveColumns(next));
  };
  // There is no target when a step leads past either end: for the first row and a step of -1,
  // `columns[-1]` is undefined, and nothing is saved.
  const swap = (moved: number, target: number | undefined): void => {
    if (target !== undefined) dispatch(saveColumns(swapColumns(columns, moved, target)));
  };

  // The browser fires no drop on a row unless its dragover event is cancelled, hence
  // `preventDefault`. The column called 'name' gets no switch, so it cannot be hidden here, but it
  // can still be moved.
  const row = ({ id, name, title, checked }: ContactColumn, index: number) => (
    <li
      key={id}
      draggable
      onDragStart={() => setDragged(id)}
      onDragOver={(event) => event.preventDefault()}
      onDrop={() => dragged !== undefined && swap(dragged, id)}
    >
      <DragGrip name={title} onStep={(by) => swap(id, columns[index + by]?.id)} />
      {name === 'name' ? (
        <span>{title}</span>
      ) : (
        <label>
          {title}
          <Switch checked={checked} onChange={() => toggle(id)} />
        </label>
      )}
    </li>
  );

  return (
    <>
      <AppIconButton
        title="Настроить колонки"
        icon={<Columns3Cog />}
        isOn={anchor !== null}
        clickAction={({ currentTarget }) => setAnchor(currentTarget)}
      />
      <Popover
        open={anchor !== null}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
        transformOrigin={{ vertical: 'top', horizontal: 'right' }}
      >
        <Title>Выбор столбцов</Title>
        <List>{columns.map(row)}</List>
      </Popover>
    </>
  );
}
